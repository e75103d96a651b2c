#include "machine/devices/ComPorts.h"

#include <QFileInfo>

#include "machine/Settings.h"

namespace {

const QString kPorts = "Ports";

QString entry(int com) {
  return QString("COM %1").arg(com);
}

}  // namespace

QString comPortDevice(int com) {
  return Settings().text(kPorts, entry(com), QString("/dev/ttyS%1").arg(com - 1));
}

int comPortOf(const QString& device) {
  Settings settings;
  for (const QString& name : settings.names(kPorts))
    if (settings.text(kPorts, name) == device) return name.section(' ', -1).toInt();
  int com = 1;
  while (!settings.text(kPorts, entry(com)).isEmpty() || QFileInfo::exists(comPortDevice(com))) {
    if (comPortDevice(com) == device) return com;
    ++com;
  }
  settings.setText(kPorts, entry(com), device);
  return com;
}
