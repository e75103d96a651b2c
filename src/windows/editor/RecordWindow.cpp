#include "windows/editor/RecordWindow.h"

#include <QWidget>

#include "windows/Workspace.h"
#include "windows/dialogs/Questions.h"

bool OpenEditorByName(Workspace& workspace, const QString& table, int panel) {
  const QString key = workspace.editorOf(table.isEmpty() ? "TxtWrd" : table);
  if (key.isEmpty()) {
    showInformation(nullptr, "Unknown Database Table Name: " + table);
    return false;
  }
  auto* editor = dynamic_cast<RecordWindow*>(workspace.open(key));
  if (editor) editor->New1Click(panel);
  return editor != nullptr;
}
