#include "panel/engine/links/TSerialPort.h"

TSerialPort::TSerialPort(const FrameFormat& format, const QString& device, int baudRate) : Transport(format) {
  port_.setPortName(device);
  port_.setBaudRate(baudRate);
  connect(&port_, &QSerialPort::readyRead, this, [this] { arrived(port_.readAll()); });
  // A port that was unplugged reports errors without end until it is closed; closing it here, inside its own signal,
  // would pull the ground from under it.
  connect(
      &port_, &QSerialPort::errorOccurred, this,
      [this](QSerialPort::SerialPortError error) {
        if (error == QSerialPort::ResourceError && port_.isOpen()) emit broken();
      },
      Qt::QueuedConnection);
}

bool TSerialPort::open() {
  if (port_.portName().isEmpty()) return false;
  if (!port_.isOpen() && !port_.open(QIODevice::ReadWrite)) return false;
  parser_.reset();
  // Qt notices only at the next write that an adapter is gone, and while its port is held, it comes back under another
  // name. A question to the port fails, and so tells.
  gone_.emplace(port_.handle(), QSocketNotifier::Exception);
  connect(&*gone_, &QSocketNotifier::activated, this, [this] {
    gone_->setEnabled(false);
    port_.pinoutSignals();
  });
  return true;
}

void TSerialPort::close() {
  gone_.reset();
  port_.close();
}
