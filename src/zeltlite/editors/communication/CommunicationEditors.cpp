#include "base/Declared.h"
#include "zeltlite/editors/Editors.h"

// Comm devices, comm paths, V8 communications, IP and the panel link.
std::vector<WindowSpec> communicationEditors() {
  // clang-format off
  return {
  };
  // clang-format on
}
