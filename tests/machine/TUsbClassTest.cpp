/*
 * Checks how a USB device's properties become its display name, and when a COM port counts as
 * present, with Ports entries giving the numbers.
 */
#include "machine/devices/TUsbClass.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <stdlib.h>
#include <unistd.h>

#include <QMap>

#include "machine/Settings.h"
#include "machine/devices/ComPorts.h"

TEST(TUsbClass, NamesPanelsAndOthers) {
  Settings().setText("Ports", "COM 7", "/dev/ttyACM3");
  QMap<QString, QString> properties{
      {"DEVNAME", "/dev/ttyACM3"}, {"ID_VENDOR_ID", "1560"}, {"ID_MODEL_ID", "1420"}, {"ID_MODEL", "Com_Port"}};
  // Looks into the map at each call, so the changes below take effect.
  const auto property = [&](const char* name) { return properties.value(name); };
  EXPECT_EQ(TUsbClass::describe(property).friendlyName, "Drovanteer Com Port (COM7)");
  EXPECT_EQ(TUsbClass::describe(property).description, "Drovanteer Com Port");

  properties["ID_MODEL_ID"] = "1421";
  properties["ID_MODEL"] = "USB_Modem";
  EXPECT_EQ(TUsbClass::describe(property).friendlyName, "USB Modem (COM7)");
}

TEST(Ports, ArePresentWhenTheyOpen) {
  // A pseudoterminal stands for a serial port: its other end opens while the master is open.
  // /dev/null opens too but is no terminal.
  const int master = posix_openpt(O_RDWR | O_NOCTTY);
  ASSERT_EQ(grantpt(master) | unlockpt(master), 0);
  Settings().setText("Ports", "COM 8", ptsname(master));
  Settings().setText("Ports", "COM 9", "/dev/null");
  EXPECT_TRUE(IsPortPresent(8));
  EXPECT_FALSE(IsPortPresent(9));
  close(master);
  EXPECT_FALSE(IsPortPresent(8));
}
