#pragma once

#include "panel/engine/links/TSerialPort.h"

// A modem. Between calls it speaks in lines of text, during a call it carries frames.
class ModemTransport : public TSerialPort {
  Q_OBJECT

 public:
  using TSerialPort::TSerialPort;

  void setInCall(bool isInCall);

 signals:
  void said(const QString& line);  // during a call only that the carrier is gone

 protected:
  void arrived(const QByteArray& bytes) override;

 private:
  bool isInCall_ = false;
  QByteArray text_;
};
