#pragma once

#include <QObject>
#include <functional>
#include <optional>

#include "machine/devices/TUsbClass.h"
#include "machine/devices/UsbRestart.h"

class Workspace;

// Follows the panel's USB plug: writes the COM number that it gets into the ports table and lets the communications go
// on there.
class UsbPanelLink : public QObject {
  Q_OBJECT

 public:
  UsbPanelLink(Workspace& workspace, QObject* parent);

  void UsbArrival(const QString& friendlyName, const QString& description);
  void UsbRemoval(const QString& friendlyName, const QString& description);

  std::function<int()> pluggedCom = GetUsbDrovanteerComPort;
  std::function<bool(int com)> opens = IsPortPresent;
  UsbRestart::Switch switchDevice = RestartUsbDevice;

 private:
  void takePluggedPanel(int system);

  Workspace& workspace_;
  std::optional<UsbRestart> restart_;
};
