#pragma once

#include <QObject>
#include <functional>

struct udev_monitor;

// Watches serial ports that come and go with a USB plug: panels and modems.
//
// Both texts describe the device. A panel is a "Drovanteer Com Port", its friendly name "Drovanteer Com Port (COM7)";
// any other is named as it calls itself.
class TUsbClass : public QObject {
  Q_OBJECT

 public:
  explicit TUsbClass(QObject* parent = nullptr);
  ~TUsbClass() override;

  // What a device is called, by the properties that the system knows of it.
  struct Names {
    QString description, friendlyName;
  };
  static Names describe(const std::function<QString(const char*)>& property);

 signals:
  void OnArrival(const QString& friendlyName, const QString& description);
  void OnRemoval(const QString& friendlyName, const QString& description);

 private:
  void OnDeviceChange();

  udev_monitor* monitor_ = nullptr;
};

// The COM number of the panel on a USB plug; -1 when there is none. Of several the last one counts.
int GetUsbDrovanteerComPort();

// Whether a port can be opened. One that another program holds can't.
bool IsPortPresent(int com);

// Switches the panel's USB device off or on, as if it were unplugged and plugged in. False when this user may not.
bool RestartUsbDevice(bool enable);
