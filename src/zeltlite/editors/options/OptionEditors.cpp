#include "base/Declared.h"
#include "zeltlite/editors/Editors.h"

// Timers, system options, the battery test, event flags, the printer and password attempts.
std::vector<WindowSpec> optionEditors() {
  // clang-format off
  return {
      DECLARED(WindowSpec, kTimerEditor),
  };
  // clang-format on
}
