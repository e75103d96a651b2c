#pragma once

#include <QSerialPort>
#include <QSocketNotifier>
#include <optional>

#include "panel/engine/links/Transport.h"

// A serial port: a cable, a modem's port, or the USB link of a panel.
class TSerialPort : public Transport {
  Q_OBJECT

 public:
  TSerialPort(const FrameFormat& format, const QString& device, int baudRate);

  void setDevice(const QString& device) { port_.setPortName(device); }
  bool open() override;
  void close() override;
  bool isOpen() const override { return port_.isOpen(); }
  QString error() const override { return port_.portName().isEmpty() ? "no COM number" : port_.errorString(); }
  void write(const QByteArray& bytes) override { port_.write(bytes); }
  void afterReceiving(std::function<void()> then) override {
    port_.waitForReadyRead(0);  // which doesn't wait, but reads
    then();
  }

 protected:
  virtual void arrived(const QByteArray& bytes) { parse(bytes); }

 private:
  QSerialPort port_;
  std::optional<QSocketNotifier> gone_;
};
