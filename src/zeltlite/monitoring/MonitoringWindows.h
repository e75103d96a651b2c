#pragma once

#include <vector>

#include "windows/WindowRegistry.h"

// The windows in which the operator watches the site.
std::vector<WindowSpec> monitoringWindows();
