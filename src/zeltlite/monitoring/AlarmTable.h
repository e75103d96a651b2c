#pragma once

#include "windows/lists/RowTable.h"

class Workspace;

// The alarms that nobody has dealt with yet, the newest first. Choosing one opens the acknowledgement window on it.
class AlarmTable : public RowTable {
 public:
  explicit AlarmTable(Workspace& workspace);

 protected:
  Workspace& workspace_;
};
