#pragma once

#include "zeltlite/monitoring/AlarmTable.h"

class Workspace;

// The window of pending alarms. It comes forward when there is a new one, and closes after the last.
class TAlarmDlg : public AlarmTable {
  Q_OBJECT

 public:
  explicit TAlarmDlg(Workspace& workspace);

 private:
  void alarmsChanged();
  void alarmAdded();

  Workspace& workspace_;
  bool hadAlarms_;
};
