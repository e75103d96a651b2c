#include "base/Declared.h"
#include "zeltlite/editors/Editors.h"

// Timers, system options, the battery test, event flags, the printer and password attempts.
std::vector<WindowSpec> optionEditors() {
  // clang-format off
  return {
      DECLARED(WindowSpec, kTimerEditor),
      DECLARED(WindowSpec, kSystemOptionsEditor),
      DECLARED(WindowSpec, kCustomRasEditor),
      DECLARED(WindowSpec, kNextServiceEditor),
      DECLARED(WindowSpec, kAutoResetEditor),
      DECLARED(WindowSpec, kBatteryTestEditor),
      DECLARED(WindowSpec, kEventFlagsEditor),
      DECLARED(WindowSpec, kAlarmPrinterEditor),
      DECLARED(WindowSpec, kPasswordAttemptsEditor),
  };
  // clang-format on
}
