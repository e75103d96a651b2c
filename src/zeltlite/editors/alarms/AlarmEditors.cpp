#include "base/Declared.h"
#include "zeltlite/editors/Editors.h"

// Areas with their groups and links, the vault, inputs, shunts, alarm groups, user categories and auto access.
std::vector<WindowSpec> alarmEditors() {
  // clang-format off
  return {
      DECLARED(WindowSpec, kVaultEditor),
      DECLARED(WindowSpec, kAreaEditor),
      DECLARED(WindowSpec, kInputEditor),
      DECLARED(WindowSpec, kAreaGroupEditor),
      DECLARED(WindowSpec, kAreaLinkEditor),
      DECLARED(WindowSpec, kInputShuntEditor),
      DECLARED(WindowSpec, kAlarmGroupEditor),
      DECLARED(WindowSpec, kUserCategoryEditor),
      DECLARED(WindowSpec, kAutoAccessEditor),
  };
  // clang-format on
}
