#pragma once

#include <QWidget>
#include <set>

#include "database/Row.h"

class QCheckBox;
class QTreeWidget;
class QTreeWidgetItem;
class Workspace;

// "Security Menu": the operators and what each may do. Nobody can give a right that he lacks, or touch an operator who
// may do more than he.
class TSecurityFrm : public QWidget {
  Q_OBJECT

 public:
  static constexpr int kHelp = 70;

  explicit TSecurityFrm(Workspace& workspace);

  QSize sizeHint() const override { return {700, 520}; }

 private:
  void createToolbar();
  void loadOperators(int select);
  void showRights();
  void move(int by);
  void toggle(QTreeWidgetItem* right);
  void setPins(bool mayView);
  void add();
  void edit();
  void remove();

  int viewer() const;
  int selected() const;
  bool isStillThere();
  bool CanEditOperator(int user) const;
  QString CanChangeMenuState(int user, int cmd, bool enable) const;  // why not; empty: it can
  bool isEnabled(int user, const QString& menuItem) const;
  bool isNameTaken(const QString& name, int except) const;

  Workspace& workspace_;
  QTreeWidget* operators_;
  QTreeWidget* rights_;
  QCheckBox* pins_;
  std::set<int> takenFromSelf_;  // rights; his own row is selected at first, so a slip must be undone
};
