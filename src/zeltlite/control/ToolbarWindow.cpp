#include "zeltlite/control/ToolbarWindow.h"

#include <QToolButton>

ToolbarWindow::ToolbarWindow(Workspace& workspace, std::initializer_list<EditorCommand> more)
    : EditorWindow(workspace) {
  using enum EditorCommand;
  for (const EditorCommand command : {Search, Print, New, Save, Cancel, Delete, Upload, Download}) {
    button(command)->setParent(this);
    button(command)->setVisible(std::ranges::find(more, command) != more.end());
  }
}

bool ToolbarWindow::isAllowed(EditorCommand command) const {
  return button(command)->isVisibleTo(this);
}
