/*
 * Gathers the window lists of the program's areas into one registry, which is returned by value; a
 * new list must be added here to be in it.
 */
#include "zeltlite/AllWindows.h"

#include "zeltlite/control/ControlKinds.h"
#include "zeltlite/control/PanelWindows.h"
#include "zeltlite/editors/Editors.h"
#include "zeltlite/maps/MapWindows.h"
#include "zeltlite/monitoring/MonitoringWindows.h"
#include "zeltlite/shell/ShellWindows.h"

WindowRegistry allWindows() {
  WindowRegistry windows;
  windows.add(shellWindows());
  windows.add(controlWindows());
  windows.add(panelWindows());
  windows.add(monitoringWindows());
  windows.add(mapWindows());
  windows.add(editorWindows());
  return windows;
}
