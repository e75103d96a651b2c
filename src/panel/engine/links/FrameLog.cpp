#include "panel/engine/links/FrameLog.h"

#include <algorithm>

#include "panel/codecs/PanelFrame.h"

namespace {

// Logins, users, security codes and communication options; and the wrappers in which all of them can travel.
constexpr quint8 kSecret[] = {0x01, 0x17, 0x1D, 0x37, 0x40, 0x4A, 0x80, 0x7D, 0x7E};

QString content(quint8 command, QByteArrayView data) {
  const bool isSecret = std::ranges::find(kSecret, command) != std::end(kSecret);
  return QString(" command %1, %2 bytes").arg(command, 2, 16, QChar('0')).arg(data.size()) +
         (isSecret ? QString() : ": " + QString::fromLatin1(data.toByteArray().toHex(' ')));
}

}  // namespace

QString loggable(const HostFrame& frame) {
  const QString head = QString("to %1%2").arg(frame.panel).arg(frame.acknowledge ? " Ack" : "");
  switch (frame.type) {
    case MessageType::Poll:
      return head + " poll";
    case MessageType::Heartbeat:
      return head + " heartbeat";
    case MessageType::Data:
      break;
  }
  return head + content(quint8(frame.payload.at(0)), QByteArrayView(frame.payload).sliced(1));
}

QString loggable(const PanelFrame& frame) {
  const QString head = QString("from %1%2").arg(frame.panel).arg(frame.intact ? "" : " BAD CRC");
  if (frame.code != RC_Data) return head + QString(" code %1").arg(frame.code);
  return head + (frame.intact ? content(frame.command, frame.data) : QString());
}
