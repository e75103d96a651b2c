#pragma once

#include <QString>

// Ports are known by their COM numbers everywhere in the suite; the settings' group "Ports" tells which device each one
// is: "COM 3": "/dev/ttyUSB0". Without an entry COM 1 is /dev/ttyS0, COM 2 /dev/ttyS1 and so on.
QString comPortDevice(int com);

// The number of a device; one that has none yet gets the next free number and keeps it.
int comPortOf(const QString& device);
