#pragma once

#include <vector>

#include "windows/WindowRegistry.h"

// Every record editor, for the list of all windows.
std::vector<WindowSpec> editorWindows();
