#pragma once

#include <QDeadlineTimer>
#include <QTimer>

#include "zeltlite/monitoring/AlarmTable.h"

class Workspace;

// The window of pending alarms. It comes forward when there is a new one, and closes after the last.
class TAlarmDlg : public AlarmTable {
  Q_OBJECT

 public:
  explicit TAlarmDlg(Workspace& workspace);

 protected:
  void keyPressEvent(QKeyEvent* event) override;

 private:
  void readsOn();
  void alarmsChanged();
  void alarmAdded();
  void showNewest();
  void OpenAlarmResponse();

  bool hadAlarms_;
  bool isOnNewest_ = true;  // until the operator goes to another
  QDeadlineTimer reads_;    // since his last key or click here
  QTimer toNewest_;         // since an alarm came in above those in sight
};
