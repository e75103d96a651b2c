#pragma once

#include "database/Row.h"

class TMyDatabase;

enum class PanelUse { Any, InUse };  // in use: the panel's MODE is above 0

// The rows of DROVA of a system in number order; panel 0 means all of them.
Rows panels(TMyDatabase& database, int system, int panel = 0, PanelUse use = PanelUse::Any);

// The COM number of a row of PORTS, which keeps it less one; 0: the port has none.
inline int comNumber(const Row& port) {
  return port.integer("COMMSPORT", -1) + 1;
}
