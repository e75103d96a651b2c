#pragma once

#include <set>

#include "zeltlite/control/ToolbarWindow.h"

class QLabel;
class QLineEdit;
class RowTable;

// Sends a panel a new security password. It only reports what became of it: the password is stored when the panel
// acknowledges it, whether or not this window is still open.
class TSecCode : public ToolbarWindow {
  Q_OBJECT

 public:
  explicit TSecCode(Workspace& workspace);

  bool mayClose() override { return true; }

 private:
  bool finishEdit() override { return true; }
  void carryOut(EditorCommand command) override;
  void focusColumn(const QString& column) override;

  void send();
  void ParseResponse(const QByteArray& reply);
  void noticeGivenUp();
  void report(int panel, const QString& outcome);
  void showOutcome();
  int shownPanel() const;

  RowTable* panels_;
  QLineEdit* Password;
  QLabel* pStatus;
  std::set<int> awaited_;
  QHash<int, QString> outcomes_;  // by panel
};
