#pragma once

#include <QTimer>

#include "windows/lists/RowTable.h"

class Workspace;

// The live event log, the newest event first.
class TEventLogDlg : public RowTable {
  Q_OBJECT

 public:
  explicit TEventLogDlg(Workspace& workspace);

 protected:
  void contextMenuEvent(QContextMenuEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;

 private:
  bool isCardEvent() const;

  Workspace& workspace_;
  QTimer newEvents_;
};
