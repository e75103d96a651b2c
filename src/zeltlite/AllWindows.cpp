#include "zeltlite/AllWindows.h"

#include "zeltlite/control/ControlKinds.h"
#include "zeltlite/monitoring/MonitoringWindows.h"

WindowRegistry allWindows() {
  WindowRegistry windows;
  windows.add(controlWindows());
  windows.add(monitoringWindows());
  return windows;
}
