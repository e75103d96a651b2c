/*
 * Builds the frames that go to a panel and takes apart those that a line delivers. toWire() puts
 * header, content and CRC together and only then adds sync and stuffing. PanelFrameParser undoes
 * this byte by byte: it removes the stuffing, collects the frame, works out from the header how
 * long it must be, and decodes it when the last byte is there. Both directions depend on the
 * FrameFormat, which decides the header's length.
 */
#include "panel/codecs/PanelFrame.h"

#include "base/ByteReader.h"
#include "base/ByteWriter.h"

namespace {

constexpr quint8 kSync = 0x5E;
constexpr quint8 kStuffing = 0xFF;
constexpr quint8 kRouteToPanel = 0x08;
constexpr quint8 kRouteFromPanel = 0x10;
constexpr int kRouteBytes = 3;
constexpr int kCrcBytes = 2;

constexpr quint8 kTypeBits = 0x0F;
constexpr quint8 kAcknowledge = 0x10;
constexpr quint8 kFromComputer = 0x20;
constexpr quint8 kUdpAddressBits = 0x7F;

// The route 1234 travels as 01 23 4F: a zero, the digits, then F.
QByteArray packedRoute(const QString& route) {
  return QByteArray::fromHex(('0' + route.toLatin1()).leftJustified(2 * kRouteBytes, 'F', true));
}

QString routeText(QByteArrayView packed) {
  // toHex() writes small letters, but the filler is sought as F. 01 23 4F becomes 01234F, then
  // 01234, and without the leading zero 1234.
  QByteArray digits = packed.toByteArray().toHex().toUpper();
  while (digits.endsWith('F')) digits.chop(1);
  return QString::fromLatin1(digits.mid(1));
}

}  // namespace

quint16 panelCrc(QByteArrayView bytes) {
  quint16 crc = 0xFFFF;
  for (const char byte : bytes) {
    // Without the cast a char from 0x80 up could be negative and would change the upper byte too.
    crc ^= quint8(byte);
    for (int bit = 0; bit < 8; ++bit) crc = crc & 1 ? crc >> 1 ^ 0xA001 : crc >> 1;
  }
  return crc;
}

QByteArray HostFrame::toWire(const FrameFormat& format, quint8 sequence) const {
  if (panel < 0 || panel > kHighestPanelAddress)
    throw RangeError("Panel " + std::to_string(panel) + " has no address: the highest is 1023");
  const int address = format.zeroPanel ? 0 : panel;
  const quint8 flags = quint8(type) | kFromComputer | (acknowledge ? kAcknowledge : 0);

  ByteWriter frame;
  const QString route = format.routes ? format.routes->GetRouteAddress(panel) : QString();
  if (!route.isEmpty()) {
    frame.byte(kRouteToPanel).bytes(packedRoute(route)).byte(flags);
  } else {
    // The two low address bits share this byte with the flags: a direct poll of panel 5 without
    // acknowledgement starts with 63 01.
    frame.low(flags | address << 6, 1);
    // On UDP the top bit of the second byte is always set, so address bit 9 travels in the third:
    // panel 300 gives CB 00 there.
    if (format.udp)
      frame.byte(address >> 2 | 0x80).byte(address >> 9).byte(sequence);
    else
      frame.byte(address >> 2);
  }
  if (type == MessageType::Data) frame.byte(quint8(payload.at(0))).byte(payload.size() - 1).bytes(payload.sliced(1));
  // Counted before stuffing, as the parser checks it with the stuffing removed.
  frame.word(panelCrc(frame.data()));

  QByteArray wire(1, char(kSync));
  for (const char byte : frame.data()) {
    wire.append(byte);
    if (quint8(byte) == kSync) wire.append(char(kStuffing));
  }
  return wire;
}

bool PanelFrame::isRouted() const {
  return bytes.startsWith(char(kRouteFromPanel));
}

std::optional<PanelFrame> PanelFrameParser::ReceiveByte(quint8 byte) {
  if (heldSync_) {
    heldSync_ = false;
    // Any other byte is already the first of a new frame. A CRC that ends in 5E completes its
    // frame only with this FF.
    if (byte == kStuffing) return add(kSync);
    frame_.clear();
    inFrame_ = true;
    return add(byte);
  }
  if (byte == kSync) {
    heldSync_ = true;
    return std::nullopt;
  }
  return add(byte);
}

std::optional<PanelFrame> PanelFrameParser::add(quint8 byte) {
  if (!inFrame_) return std::nullopt;
  frame_.append(char(byte));
  if (!isComplete()) return std::nullopt;
  inFrame_ = false;
  return decode();
}

qsizetype PanelFrameParser::headerSize() const {
  if (quint8(frame_[0]) == kRouteFromPanel) return 1 + kRouteBytes + 1;
  return format_.udp ? 4 : 2;
}

bool PanelFrameParser::isComplete() const {
  const qsizetype header = headerSize();
  if (frame_.size() < header + kCrcBytes) return false;
  const bool isRouted = quint8(frame_[0]) == kRouteFromPanel;
  const quint8 code = quint8(frame_[isRouted ? header - 1 : 0]) & kTypeBits;
  // Index header + 1 exists, as at least two bytes follow the header by now. A direct data frame
  // with 3 data bytes takes 2 + 5 + 2 = 9.
  const qsizetype content = code == RC_Data ? 2 + quint8(frame_[header + 1]) : 0;
  return frame_.size() == header + content + kCrcBytes;
}

PanelFrame PanelFrameParser::decode() const {
  PanelFrame frame;
  frame.bytes = frame_;
  frame.intact = panelCrc(QByteArrayView(frame_).chopped(kCrcBytes)) ==
                 ByteReader(QByteArrayView(frame_).last(kCrcBytes)).word().value_or(0);

  ByteReader reader(frame_);
  int flags = reader.byte().value_or(0);
  if (flags == kRouteFromPanel) {
    frame.route = routeText(reader.bytes(kRouteBytes).value_or(QByteArrayView()));
    frame.panel = format_.routes ? format_.routes->GetComputerAddress(frame.route) : 1;
    flags = reader.byte().value_or(0);
  } else if (format_.udp) {
    const int low = reader.byte().value_or(0);
    const int high = reader.byte().value_or(0);
    frame.panel = flags >> 6 | (low & kUdpAddressBits) << 2 | high << 9;
    frame.sequence = reader.byte();
  } else {
    frame.panel = flags >> 6 | reader.byte().value_or(0) << 2;
  }
  // Comes last, so that it replaces whatever address the header or a route gave.
  if (format_.zeroPanel) frame.panel = *format_.zeroPanel;
  frame.code = flags & kTypeBits;
  frame.fromComputer = flags & kFromComputer;
  if (frame.code == RC_Data) {
    frame.command = reader.byte().value_or(0);
    frame.data = reader.bytes(reader.byte().value_or(0)).value_or(QByteArrayView()).toByteArray();
  }
  return frame;
}
