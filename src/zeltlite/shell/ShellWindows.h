#pragma once

#include <vector>

#include "windows/WindowRegistry.h"

// The main program's own dialogs: operators, preferences, systems and the like.
std::vector<WindowSpec> shellWindows();
