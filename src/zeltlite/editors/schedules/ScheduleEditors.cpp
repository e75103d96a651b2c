#include "base/Declared.h"
#include "zeltlite/editors/Editors.h"

// Time zones, soft time zones, holidays, holiday types and the clock correction.
std::vector<WindowSpec> scheduleEditors() {
  // clang-format off
  return {
      DECLARED(WindowSpec, kTimeZoneEditor),
  };
  // clang-format on
}
