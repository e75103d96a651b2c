#include "base/Declared.h"
#include "zeltlite/editors/Editors.h"

// Systems, ports, panels and departments.
std::vector<WindowSpec> siteEditors() {
  // clang-format off
  return {
      DECLARED(WindowSpec, kSystemEditor),
      DECLARED(WindowSpec, kPanelEditor),
      DECLARED(WindowSpec, kPortEditor),
      DECLARED(WindowSpec, kDepartmentEditor),
  };
  // clang-format on
}
