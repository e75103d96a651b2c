#include "zeltlite/shell/UsbPanelLink.h"

#include <QRegularExpression>

#include "core/site/PanelCommunications.h"
#include "core/site/TDataModule1.h"
#include "core/work/UsbPanels.h"
#include "windows/Workspace.h"

// The COM number of a panel's plug; 0 for any other device.
static int comOf(const QString& friendlyName) {
  static const QRegularExpression name(R"(Drovanteer Com Port \(COM(\d+)\))");
  return name.match(friendlyName).captured(1).toInt();
}

UsbPanelLink::UsbPanelLink(Workspace& workspace, QObject* parent) : QObject(parent), workspace_(workspace) {
  auto* watcher = new TUsbClass(this);
  connect(watcher, &TUsbClass::OnArrival, this, &UsbPanelLink::UsbArrival);
  connect(watcher, &TUsbClass::OnRemoval, this, &UsbPanelLink::UsbRemoval);
  connect(&workspace.communications(), &PanelCommunications::started, this, &UsbPanelLink::takePluggedPanel);
}

// It may have come while nobody followed the plug for this system. One that hangs is restarted, and arrives anew.
void UsbPanelLink::takePluggedPanel(int system) {
  TMyDatabase& database = workspace_.site().database;
  if (!HasUsbDrova(database, system)) return;
  const int com = pluggedCom();
  if ((com < 1 || !opens(com)) && !(restart_ && restart_->isRunning())) restart_.emplace(switchDevice);
  if (com < 1 || UsbDrovaOnComPort(database, system, com)) return;
  workspace_.communications().usbArrived(com);
  UpdateUsbPorts(database, system, com);
}

void UsbPanelLink::UsbArrival(const QString& friendlyName, const QString& description) {
  const int com = comOf(friendlyName);
  if (!com || !(description.contains("Drovanteer Com Port") || description.contains("Drovanteer V10 Serial"))) return;
  if (!workspace_.lineRefusal().isEmpty()) return;  // the ports are those of another computer
  TDataModule1& site = workspace_.site();
  UpdateUsbPorts(site.database, site.system(), com);
  if (!UsbDrovaOnComPort(site.database, site.system(), com) || !site.session.GlobalSystemLive) return;
  workspace_.communications().usbArrived(com);
}

void UsbPanelLink::UsbRemoval(const QString& friendlyName, const QString&) {
  if (const int com = comOf(friendlyName))
    workspace_.communications().usbRemoved(com);
  else if (friendlyName.contains("Modem"))
    workspace_.communications().HangupModem();
}
