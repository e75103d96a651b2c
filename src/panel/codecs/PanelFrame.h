#pragma once

#include <QByteArray>
#include <QString>
#include <optional>

// The byte format in which the computer and the panels talk, the same on serial lines, modems and UDP:
//   sync 5E, header, [command, length, data], CRC-16 low byte first
// Every later 5E is followed by FF. On UDP the header also holds a sequence byte, and a frame is one datagram.

// What a frame of the computer is: bits 0 to 3 of its header.
enum class MessageType : quint8 { Data = 0, Poll = 3, Heartbeat = 4 };

// What a frame of a panel is.
enum ReplyCode : quint8 {
  RC_Data = 0,  // command, length and data follow
  RC_Ack = 1,
  RC_BufferFull = 2,
  RC_CommandFailed = 3,
  RC_Undefined = 4,
  RC_NoData = 5,
  RC_CommandNotSupported = 7,
  RC_ImmediateRetry = 8,
  RC_Reconnect = 9  // the panel wants a login
};

inline constexpr int kHighestPanelAddress = 1023;

// Panels behind other panels are reached by a route: one to five decimal digits.
class TCommsInfo {
 public:
  virtual ~TCommsInfo() = default;
  virtual int GetComputerAddress(const QString& route) const = 0;  // the panel with this route; -1: none
  virtual QString GetRouteAddress(int panel) const = 0;            // empty: reached directly
};

// How frames look on one line.
struct FrameFormat {
  bool udp = false;
  std::optional<int> zeroPanel;  // the line's only panel when it is spoken to as panel 0
  const TCommsInfo* routes = nullptr;
};

struct HostFrame {
  MessageType type = MessageType::Poll;
  int panel = 1;
  bool acknowledge = false;  // the panel's last event is stored: it may forget it
  QByteArray payload;        // of a data message: command byte and data

  // As it goes on the wire. A RangeError when the panel's number or the payload doesn't fit a frame. The sequence byte
  // is for UDP alone.
  QByteArray toWire(const FrameFormat& format, quint8 sequence = 0) const;
};

struct PanelFrame {
  quint8 code = RC_Ack;
  int panel = 0;              // -1: came by a route that no panel has
  bool fromComputer = false;  // our own frame, echoed by the line
  std::optional<quint8> sequence;
  quint8 command = 0;
  QByteArray data;
  QString route;

  bool intact = true;  // false: the CRC is wrong, and so may be everything else
  QByteArray bytes;    // all that came after the sync, for the log of the port

  bool isRouted() const;
};

// Finds the frames in what a line delivers, in pieces of any size. A frame cut off by the next sync is dropped.
class PanelFrameParser {
 public:
  explicit PanelFrameParser(const FrameFormat& format) : format_(format) {}

  std::optional<PanelFrame> ReceiveByte(quint8 byte);
  void reset() { inFrame_ = heldSync_ = false; }

 private:
  std::optional<PanelFrame> add(quint8 byte);
  qsizetype headerSize() const;
  bool isComplete() const;
  PanelFrame decode() const;

  FrameFormat format_;
  QByteArray frame_;  // without sync and stuffing
  bool inFrame_ = false;
  bool heldSync_ = false;  // a 5E whose next byte tells what it is
};

// CRC-16 with the reflected polynomial A001 and initial value FFFF.
quint16 panelCrc(QByteArrayView bytes);
