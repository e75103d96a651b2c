#pragma once

#include <initializer_list>

#include "windows/editor/EditorWindow.h"

// Has some of the editors' buttons and keys, and edits no record.
class ToolbarWindow : public EditorWindow {
 public:
  void New1Click(int /*panel*/) override {}
  void FindRecord(int /*panel*/, int /*number*/) override {}

 protected:
  // It moves and has help in any case.
  ToolbarWindow(Workspace& workspace, std::initializer_list<EditorCommand> more);

  bool isAllowed(EditorCommand command) const override;
};
