#include "core/work/UsbPanels.h"

#include <algorithm>

#include "core/records/CommsModes.h"
#include "core/records/Panels.h"
#include "database/TMyDatabase.h"

static bool isOnUsb(const Row& panel) {
  return DialStyle(panel.integer("MODE")) == DialStyle::Usb;
}

bool HasUsbDrova(TMyDatabase& database, int system) {
  return OtherUsbDrovaExists(database, system, 0);
}

bool OtherUsbDrovaExists(TMyDatabase& database, int system, int panel) {
  return std::ranges::any_of(panels(database, system),
                             [panel](const Row& row) { return isOnUsb(row) && row.integer("DROVANTEERNO") != panel; });
}

bool UsbDrovaOnComPort(TMyDatabase& database, int system, int com) {
  const Rows ports = database.rows("PORTS", {system});
  return std::ranges::any_of(panels(database, system), [&](const Row& panel) {
    return isOnUsb(panel) && std::ranges::any_of(ports, [&](const Row& port) {
             return port.integer("DEVICENO") == panel.integer("PORT") &&
                    CommsMode(port.integer("COMMSMODE")) == CommsMode::Usb && comNumber(port) == com;
           });
  });
}

void UpdateUsbPorts(TMyDatabase& database, int system, int com) {
  database.execute("PORTS", R"(UPDATE "PORTS" SET "COMMSPORT" = ? WHERE "SYSTEMNO" = ? AND "COMMSMODE" = ?)",
                   {com - 1, system, int(CommsMode::Usb)});
}
