#pragma once

#include <QObject>
#include <functional>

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

  // When all that has arrived by now has been received: an answer may have come in time while this program was slow.
  virtual void afterReceiving(std::function<void()> then) { then(); }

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
