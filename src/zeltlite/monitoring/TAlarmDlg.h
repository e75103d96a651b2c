#pragma once

#include "zeltlite/monitoring/AlarmTable.h"

class Workspace;

// The window of pending alarms. It comes forward with each new one, at its top, and closes after the last. While the
// first row is the current one, the newest alarm takes its place; any other that the operator has chosen stays current.
class TAlarmDlg : public AlarmTable {
  Q_OBJECT

 public:
  explicit TAlarmDlg(Workspace& workspace);

 private:
  void alarmsChanged();
  void alarmAdded();
  void showNewest();
  void bringProgramToFront();
  void OpenAlarmResponse();
};
