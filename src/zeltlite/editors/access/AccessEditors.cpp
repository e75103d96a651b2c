#include "base/Declared.h"
#include "zeltlite/editors/Editors.h"

// Doors, regions, controllers and their macros, lifts, floors, door and floor groups, and users.
std::vector<WindowSpec> accessEditors() {
  // clang-format off
  return {
      DECLARED(WindowSpec, kRegionEditor),
      DECLARED(WindowSpec, kControllerEditor),
      DECLARED(WindowSpec, kControllerMacroEditor),
      DECLARED(WindowSpec, kLiftEditor),
      DECLARED(WindowSpec, kFloorEditor),
      DECLARED(WindowSpec, kDoorGroupEditor),
      DECLARED(WindowSpec, kFloorGroupEditor),
      DECLARED(WindowSpec, kDoorEditor),
      DECLARED(WindowSpec, kUserEditor),
      DECLARED(WindowSpec, kUserJournal),
      DECLARED(WindowSpec, kRawCardUpdate),
  };
  // clang-format on
}
