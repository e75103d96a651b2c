#include "zeltlite/AllWindows.h"

WindowRegistry allWindows() {
  WindowRegistry windows;
  // Each folder adds its list here, such as windows.add(controlWindows()).
  return windows;
}
