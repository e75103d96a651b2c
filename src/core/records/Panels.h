#pragma once

#include <algorithm>
#include <iterator>

#include "database/Row.h"

class TMyDatabase;

enum class PanelUse { Any, InUse };  // in use: the panel's MODE is above 0

// The rows of DROVA of a system in number order; panel 0 means all of them.
Rows panels(TMyDatabase& database, int system, int panel = 0, PanelUse use = PanelUse::Any);

// The other systems that have panels of this one, as a copy and its original do. No two panels are described alike.
QList<int> systemsWithSamePanels(TMyDatabase& database, int system);

// The COM number of a row of PORTS, which keeps it less one; 0: the port has none.
inline int comNumber(const Row& port) {
  return port.integer("COMMSPORT", -1) + 1;
}

// Its BAUDRATE is the place of the rate in this list.
inline constexpr int kBaudRates[] = {300, 600, 1200, 2400, 4800, 9600, 19200, 38400, 57600, 115200};

inline int baudRate(const Row& port) {
  return kBaudRates[std::clamp<int>(port.integer("BAUDRATE"), 0, std::size(kBaudRates) - 1)];
}
