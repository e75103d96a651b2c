#include "base/Declared.h"
#include "zeltlite/editors/Editors.h"

// Arming stations, expanders, relays, macros, automation zones, text words and event descriptions.
std::vector<WindowSpec> deviceEditors() {
  // clang-format off
  return {
      DECLARED(WindowSpec, kAutomationZoneEditor),
      DECLARED(WindowSpec, kEventDescriptionEditor),
      DECLARED(WindowSpec, kRelayEditor),
      DECLARED(WindowSpec, kArmingStationEditor),
      DECLARED(WindowSpec, kExpanderEditor),
      DECLARED(WindowSpec, kMacroEditor),
      DECLARED(WindowSpec, kTextWordEditor),
  };
  // clang-format on
}
