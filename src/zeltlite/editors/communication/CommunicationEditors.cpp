#include "base/Declared.h"
#include "zeltlite/editors/Editors.h"

// Comm devices, comm paths, V8 communications, IP and the panel link.
std::vector<WindowSpec> communicationEditors() {
  // clang-format off
  return {
      DECLARED(WindowSpec, kCommDeviceEditor),
      DECLARED(WindowSpec, kCommPathEditor),
      DECLARED(WindowSpec, kV8CommunicationsEditor),
      DECLARED(WindowSpec, kIpConfigurationEditor),
      DECLARED(WindowSpec, kPanelLinkEditor),
      DECLARED(WindowSpec, kLinkRelayEditor),
      DECLARED(WindowSpec, kRasLedsEditor),
      DECLARED(WindowSpec, kEventMapEditor),
  };
  // clang-format on
}
