#include "base/Declared.h"
#include "zeltlite/editors/Editors.h"

// Doors, regions, controllers and their macros, lifts, floors, door and floor groups, and users.
std::vector<WindowSpec> accessEditors() {
  // clang-format off
  return {
  };
  // clang-format on
}
