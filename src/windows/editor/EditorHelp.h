#pragma once

#include <QString>

struct EditorSpec;

// What an editor can tell of itself on its help page, as Markdown: its fields and what they take, its keys, and what
// reaches the panel.
QString editorHelp(const EditorSpec& spec);
