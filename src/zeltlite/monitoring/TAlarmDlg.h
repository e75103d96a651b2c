#pragma once

#include "windows/lists/RowTable.h"

class Workspace;

// The alarms that nobody has dealt with yet, the newest first.
class TAlarmDlg : public RowTable {
  Q_OBJECT

 public:
  explicit TAlarmDlg(Workspace& workspace);

 private:
  void alarmsChanged();
  void alarmAdded();

  Workspace& workspace_;
  bool hadAlarms_;
};
