#pragma once

#include <vector>

#include "windows/WindowRegistry.h"

// Every record editor, for the list of all windows.
std::vector<WindowSpec> editorWindows();

// Those of each room. An editor has a line in the list of its room: DECLARED(WindowSpec, kRelayEditor),
std::vector<WindowSpec> siteEditors();
std::vector<WindowSpec> alarmEditors();
std::vector<WindowSpec> deviceEditors();
std::vector<WindowSpec> accessEditors();
std::vector<WindowSpec> scheduleEditors();
std::vector<WindowSpec> optionEditors();
std::vector<WindowSpec> communicationEditors();
