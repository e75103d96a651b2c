/*
 * Turns udev events for USB serial ports into signals, and finds, probes and switches the panel.
 * The constructor opens a monitor and ties its descriptor to the Qt event loop. A wake-up then
 * runs OnDeviceChange(), which reads one device, has describe() name it and emits a signal. The
 * free functions at the end need no object: they ask the system anew on each call.
 */
#include "machine/devices/TUsbClass.h"

#include <fcntl.h>
#include <libudev.h>
#include <unistd.h>

#include <QDir>
#include <QSerialPortInfo>
#include <QSocketNotifier>

#include "machine/devices/ComPorts.h"

namespace {

// Hexadecimal text, as udev and sysfs give it. Qt gives numbers instead, so
// GetUsbDrovanteerComPort() parses these with base 16: "1560" becomes 5472.
const QString kVendor = "1560", kProduct = "1420";

template <typename T, T* (*release)(T*)>
struct Release {
  void operator()(T* object) const { release(object); }
};
using Udev = std::unique_ptr<udev, Release<udev, udev_unref>>;
using UdevDevice = std::unique_ptr<udev_device, Release<udev_device, udev_device_unref>>;

QByteArray content(const QString& path) {
  QFile file(path);
  return file.open(QFile::ReadOnly) ? file.readAll().trimmed() : QByteArray();
}

}  // namespace

TUsbClass::TUsbClass(QObject* parent) : QObject(parent) {
  const Udev system(udev_new());
  // "udev" delivers events after the udev rules have run. Straight from the kernel they would lack
  // properties such as ID_BUS.
  monitor_ = system ? udev_monitor_new_from_netlink(system.get(), "udev") : nullptr;
  if (!monitor_) return;
  udev_monitor_filter_add_match_subsystem_devtype(monitor_, "tty", nullptr);
  if (udev_monitor_enable_receiving(monitor_) < 0) return;
  const auto notifier = new QSocketNotifier(udev_monitor_get_fd(monitor_), QSocketNotifier::Read, this);
  connect(notifier, &QSocketNotifier::activated, this, &TUsbClass::OnDeviceChange);
}

TUsbClass::~TUsbClass() {
  udev_monitor_unref(monitor_);
}

void TUsbClass::OnDeviceChange() {
  const UdevDevice device(udev_monitor_receive_device(monitor_));
  if (!device) return;
  const auto property = [&](const char* name) {
    // A missing property comes as a null pointer, which becomes an empty string and so matches
    // nothing below.
    return QString::fromUtf8(udev_device_get_property_value(device.get(), name));
  };
  if (property("ID_BUS") != "usb") return;
  const auto [description, friendlyName] = describe(property);
  const QByteArrayView action = udev_device_get_action(device.get());
  if (action == "add") emit OnArrival(friendlyName, description);
  if (action == "remove") emit OnRemoval(friendlyName, description);
}

TUsbClass::Names TUsbClass::describe(const std::function<QString(const char*)>& property) {
  const bool panel = property("ID_VENDOR_ID") == kVendor && property("ID_MODEL_ID") == kProduct;
  const QString description = panel ? "Drovanteer Com Port" : property("ID_MODEL").replace('_', ' ');
  return {description, QString("%1 (COM%2)").arg(description).arg(comPortOf(property("DEVNAME")))};
}

int GetUsbDrovanteerComPort() {
  int com = -1;
  for (const QSerialPortInfo& port : QSerialPortInfo::availablePorts())
    if (port.vendorIdentifier() == kVendor.toUShort(nullptr, 16) &&
        port.productIdentifier() == kProduct.toUShort(nullptr, 16))
      com = comPortOf(port.systemLocation());
  return com;
}

bool IsPortPresent(int com) {
  // Without O_NONBLOCK the open could wait for a modem's carrier; without O_NOCTTY the port could
  // become this program's controlling terminal.
  const int port = open(comPortDevice(com).toLocal8Bit().constData(), O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC);
  if (port < 0) return false;
  const bool answers = isatty(port);  // a port that the system only reserves opens, but isn't there
  close(port);
  return answers;
}

bool RestartUsbDevice(bool enable) {
  const QDir devices("/sys/bus/usb/devices");
  bool done = false;
  for (const QString& name : devices.entryList(QDir::Dirs | QDir::NoDotAndDotDot)) {
    const QDir device(devices.filePath(name));
    // This folder also lists interfaces, such as "1-2:1.0", which have no idVendor. content()
    // gives nothing for them, and they are passed over.
    if (content(device.filePath("idVendor")) != kVendor || content(device.filePath("idProduct")) != kProduct) continue;
    QFile authorized(device.filePath("authorized"));
    // Unbuffered, so that the count is the kernel's own answer. Every matching device is switched,
    // and one success is enough for true.
    done |= authorized.open(QFile::WriteOnly | QFile::Unbuffered) && authorized.write(enable ? "1" : "0") == 1;
  }
  return done;
}
