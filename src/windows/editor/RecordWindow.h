#pragma once

#include <QString>

class Workspace;

// A record editor as other windows use it.
class RecordWindow {
 public:
  virtual ~RecordWindow() = default;

  virtual void New1Click(int panel = 0) = 0;           // 0: on the panel that is shown
  virtual void FindRecord(int panel, int number) = 0;  // or a new record with this key
};

// False when the table has an editor that is forbidden to the operator.
bool mayOpenEditorOf(const Workspace& workspace, const QString& table);

// Opens the editor of a table, the way that search lists call it, on a new record of the panel. False when there is
// none. A list without a table is one of text words.
bool OpenEditorByName(Workspace& workspace, const QString& table, int panel = 0);
