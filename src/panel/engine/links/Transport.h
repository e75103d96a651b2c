#pragma once

#include <QObject>

#include "panel/codecs/PanelFrame.h"

// Panels report in frames of their own; all others are answers.
inline bool isEvent(const PanelFrame& frame) {
  constexpr quint8 kEvent = 0x0F;
  return frame.code == RC_Data && frame.command == kEvent;
}

// The way to the panels of one port. It carries frames; what they mean is the port's business.
class Transport : public QObject {
  Q_OBJECT

 public:
  explicit Transport(const FrameFormat& format) : parser_(format) {}

  virtual bool open() = 0;  // false: not now; error() tells why
  virtual void close() = 0;
  virtual bool isOpen() const = 0;
  virtual QString error() const = 0;
  virtual void write(const QByteArray& bytes) = 0;
  virtual bool hasUnreadAnswer() { return false; }  // it came in time, but this program was slow

 signals:
  void received(const PanelFrame& frame);
  void unsent(const QString& why);  // this frame is lost; the next may go
  void broken();                    // the port can't be used any more until it is opened anew

 protected:
  void parse(QByteArrayView bytes) {
    for (const char byte : bytes)
      if (const auto frame = parser_.ReceiveByte(quint8(byte))) emit received(*frame);
  }

  PanelFrameParser parser_;
};
