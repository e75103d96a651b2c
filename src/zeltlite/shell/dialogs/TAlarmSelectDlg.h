#pragma once

#include <QWidget>

#include "database/Row.h"

class QTreeWidget;
class QTreeWidgetItem;
class Workspace;

// "Alarm Selection": which kinds of events count as alarms. A change can be undone until another
// one is selected.
class TAlarmSelectDlg : public QWidget {
  Q_OBJECT

 public:
  static constexpr int kHelp = 71;

  explicit TAlarmSelectDlg(Workspace& workspace);

 private:
  void toggle(QTreeWidgetItem* item);
  void find(const QString& text);
  void UndoClick();

  Workspace& workspace_;
  Rows codes_;
  QTreeWidget* list_;
  QTreeWidgetItem* changed_ = nullptr;  // what Undo takes back
};
