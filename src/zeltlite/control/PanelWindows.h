#pragma once

#include <vector>

#include "windows/WindowRegistry.h"

// The windows that look after panels themselves: clock, version, password, firmware.
std::vector<WindowSpec> panelWindows();
