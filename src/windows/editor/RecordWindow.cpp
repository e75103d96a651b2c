/*
 * Finds a table's editor through the workspace and opens it on a new record, with a blank table
 * name standing for "TxtWrd".
 */
#include "windows/editor/RecordWindow.h"

#include <QWidget>

#include "windows/Workspace.h"
#include "windows/dialogs/Questions.h"

static QString editorKey(const Workspace& workspace, const QString& table) {
  return workspace.editorOf(table.isEmpty() ? "TxtWrd" : table);
}

// A table without an editor passes; OpenEditorByName is what reports it.
bool mayOpenEditorOf(const Workspace& workspace, const QString& table) {
  const QString key = editorKey(workspace, table);
  return key.isEmpty() || workspace.allowed(key);
}

bool OpenEditorByName(Workspace& workspace, const QString& table, int panel) {
  const QString key = editorKey(workspace, table);
  if (key.isEmpty()) {
    showInformation(nullptr, "Unknown Database Table Name: " + table);
    return false;
  }
  // Null too if the opened window is no RecordWindow; then false, without a message.
  auto* editor = dynamic_cast<RecordWindow*>(workspace.open(key));
  if (editor) editor->New1Click(panel);
  return editor != nullptr;
}
