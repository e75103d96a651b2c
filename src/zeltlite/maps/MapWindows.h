#pragma once

#include <QRect>
#include <vector>

#include "windows/WindowRegistry.h"
#include "windows/Workspace.h"

// The window that shows site maps, which the menu opens on the first one, and the window that makes them.
std::vector<WindowSpec> mapWindows();

// At the start. A window that an alarm has opened already stays on that alarm.
void showDefaultMap(Workspace& workspace);

void ShowDeviceOnMap(Workspace& workspace, Opening opening);  // the icon of the current alarm
QRect alarmOnScreen(Workspace& workspace);                    // that icon; nothing when no map shows it
