#pragma once

#include <QElapsedTimer>

#include "windows/lists/RowTable.h"

class Workspace;

// The alarms that nobody has dealt with yet, the newest first. Choosing one opens the acknowledgement window on it.
class AlarmTable : public RowTable {
 public:
  explicit AlarmTable(Workspace& workspace);

 protected:
  void keyPressEvent(QKeyEvent* event) override;

  Workspace& workspace_;

 private:
  QElapsedTimer typed_;  // since a letter went on to the response
};
