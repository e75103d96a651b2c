#include "core/work/UsbPanels.h"

#include <algorithm>

#include "core/records/Panels.h"
#include "database/TMyDatabase.h"

constexpr int kUsb = 5;  // MODE of a panel, COMMSMODE of a port

bool HasUsbDrova(TMyDatabase& database, int system) {
  return OtherUsbDrovaExists(database, system, 0);
}

bool OtherUsbDrovaExists(TMyDatabase& database, int system, int panel) {
  return std::ranges::any_of(panels(database, system), [panel](const Row& row) {
    return row.integer("MODE") == kUsb && row.integer("DROVANTEERNO") != panel;
  });
}

bool UsbDrovaOnComPort(TMyDatabase& database, int system, int com) {
  const Rows ports = database.rows("PORTS", {system});
  return std::ranges::any_of(panels(database, system), [&](const Row& panel) {
    return panel.integer("MODE") == kUsb && std::ranges::any_of(ports, [&](const Row& port) {
             return port.integer("DEVICENO") == panel.integer("PORT") && port.integer("COMMSMODE") == kUsb &&
                    comNumber(port) == com;
           });
  });
}

void UpdateUsbPorts(TMyDatabase& database, int system, int com) {
  database.execute("PORTS", R"(UPDATE "PORTS" SET "COMMSPORT" = ? WHERE "SYSTEMNO" = ? AND "COMMSMODE" = ?)",
                   {com - 1, system, kUsb});
}
