#pragma once

// The commands of a record editor, in the order of its toolbar.
enum class EditorCommand { Search, Print, New, Save, Cancel, Delete, First, Prior, Next, Last, Upload, Download, Help };
