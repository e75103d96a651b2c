/*
 * Files each kind of window under its key, and the first one added for a table also as that
 * table's editor.
 */
#include "windows/WindowRegistry.h"

#include "windows/editor/EditorSpec.h"

static QString editedTable(const WindowSpec& window) {
  if (!window.editor) return window.table;
  // A table named by the editor goes before its record type's.
  return window.editor->table.isEmpty() ? recordType(window.editor->recordType).table : window.editor->table;
}

void WindowRegistry::add(const WindowSpec& window) {
  windows_.insert(window.key, window);
  const QString table = editedTable(window).toUpper();
  if (!table.isEmpty() && !editors_.contains(table)) editors_.insert(table, window.key);
}
