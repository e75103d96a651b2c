#pragma once

#include "windows/WindowRegistry.h"

// Every window of the main program.
WindowRegistry allWindows();
