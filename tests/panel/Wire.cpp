/*
 * Translates between bytes on the wire and frames, from the panel's end. HostFrameReader strips
 * sync and stuffing bytes, gathers a body until wholeSize() says it is complete, checks its sum
 * and decodes it; encode() goes the other way. The reader keeps its state between calls, so a
 * frame may arrive in any number of pieces.
 */
#include "panel/Wire.h"

namespace sim {
namespace {

constexpr char kSync = 0x5E;
constexpr char kStuffing = char(0xFF);
constexpr char kRouteToPanel = 0x08;
constexpr char kRouteToComputer = 0x10;
constexpr int kRouteBytes = 3;
constexpr int kCheckSumBytes = 2;

bool isRouted(const QByteArray& body) {
  return body.startsWith(kRouteToPanel);
}

int headSize(const QByteArray& body, Wire wire) {
  if (isRouted(body)) return 1 + kRouteBytes + 1;
  return wire == Wire::Udp ? 4 : 2;
}

quint8 firstHeaderByte(const QByteArray& body) {
  return quint8(body[isRouted(body) ? 1 + kRouteBytes : 0]);
}

// How long the frame will be; 0 while that can't be told yet.
qsizetype wholeSize(const QByteArray& body, Wire wire) {
  const int head = headSize(body, wire);
  if (body.size() < head) return 0;
  if ((firstHeaderByte(body) & 0x0F) != HostFrame::Command) return head + kCheckSumBytes;
  // On a serial line a command with 3 bytes of data has 2 + 2 + 3 + 2 = 9 bytes.
  return body.size() < head + 2 ? 0 : head + 2 + quint8(body[head + 1]) + kCheckSumBytes;
}

HostFrame decoded(const QByteArray& body, Wire wire) {
  const quint8 first = firstHeaderByte(body);
  HostFrame frame;
  frame.kind = first & 0x0F;
  frame.acknowledges = first & 0x10;
  if (isRouted(body)) {
    frame.route = body.mid(1, kRouteBytes);
  } else if (wire == Wire::Serial) {
    frame.address = first >> 6 | quint8(body[1]) << 2;
  } else {
    // Two, seven and eight bits of the address, lowest first; the top bit of the second byte isn't
    // part of it.
    frame.address = first >> 6 | (quint8(body[1]) & 0x7F) << 2 | quint8(body[2]) << 9;
    frame.sequence = quint8(body[3]);
  }
  if (frame.kind == HostFrame::Command) {
    const int head = headSize(body, wire);
    frame.command = quint8(body[head]);
    frame.data = body.mid(head + 2, quint8(body[head + 1]));
  }
  return frame;
}

}  // namespace

quint16 checkSum(QByteArrayView bytes) {
  quint16 sum = 0xFFFF;
  for (const char byte : bytes) {
    sum ^= quint8(byte);
    // The usual CRC-16 with the reflected polynomial A001, lowest bit first.
    for (int bit = 0; bit < 8; ++bit) sum = sum & 1 ? sum >> 1 ^ 0xA001 : sum >> 1;
  }
  return sum;
}

QByteArray encode(const PanelFrame& frame, Wire wire) {
  QByteArray body;
  if (!frame.route.isEmpty()) {
    body = kRouteToComputer + frame.route + char(frame.code);
  } else {
    body += char(frame.code | (frame.address & 3) << 6);
    if (wire == Wire::Serial) {
      body += char(frame.address >> 2);
    } else {
      body += char((frame.address >> 2 & 0x7F) | 0x80);
      body += char(frame.address >> 9);
      body += char(frame.sequence);
    }
  }
  if (frame.code == PanelFrame::Data) body += char(frame.command) + QByteArray(1, char(frame.data.size())) + frame.data;
  const quint16 sum = checkSum(body);
  // Low byte first, which is what makes the sum over a whole frame 0.
  body += char(sum);
  body += char(sum >> 8);
  // Stuffed last, so the sum covers the plain bytes. A 5E in the body or sum goes out as 5E FF.
  return kSync + body.replace(kSync, QByteArray{}.append(kSync).append(kStuffing));
}

std::vector<HostFrame> HostFrameReader::read(QByteArrayView bytes) {
  std::vector<HostFrame> frames;
  for (const char byte : bytes) {
    // A sync byte without stuffing starts afresh, even in the middle of a frame; the unfinished
    // one is dropped and not counted as broken.
    if (syncHeld_ && byte != kStuffing) {
      inFrame_ = true;
      body_.clear();
      raw_ = QByteArray(1, kSync);
    }
    if (byte == kSync) {
      syncHeld_ = true;
      continue;
    }
    if (syncHeld_ && byte == kStuffing) {
      raw_ += kSync;
      raw_ += kStuffing;
      take(kSync, frames);
    } else {
      raw_ += byte;
      take(byte, frames);
    }
    syncHeld_ = false;
  }
  return frames;
}

void HostFrameReader::take(quint8 byte, std::vector<HostFrame>& frames) {
  if (!inFrame_) return;
  body_ += char(byte);
  // Asked after each byte. The size is 0 until the head, and a command's length, have arrived,
  // which a body with a byte in it can't equal.
  if (body_.size() != wholeSize(body_, wire_)) return;
  inFrame_ = false;
  // A check sum over a frame and its own check sum is 0.
  if (checkSum(body_) != 0) {
    ++broken_;
    return;
  }
  frames.push_back(decoded(body_, wire_));
  frames.back().raw = raw_;
}

}  // namespace sim
