#include "base/Declared.h"
#include "zeltlite/editors/Editors.h"

// Time zones, soft time zones, holidays, holiday types and the clock correction.
std::vector<WindowSpec> scheduleEditors() {
  // clang-format off
  return {
      DECLARED(WindowSpec, kClockEditor),
      DECLARED(WindowSpec, kTimeZoneEditor),
      DECLARED(WindowSpec, kSoftTimeZoneEditor),
      DECLARED(WindowSpec, kHolidayEditor),
      DECLARED(WindowSpec, kHolidayTypeEditor),
  };
  // clang-format on
}
