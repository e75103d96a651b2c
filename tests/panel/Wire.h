#pragma once

#include <QByteArray>
#include <vector>

// The wire as the panel's end sees it. Written from the protocol alone and sharing no code with the engine, so that a
// mistake in either end shows.
namespace sim {

enum class Wire { Serial, Udp };

// What the computer sends.
struct HostFrame {
  enum Kind : quint8 { Command = 0, Poll = 3, Heartbeat = 4 };

  quint8 kind = Poll;
  bool acknowledges = false;  // the computer has stored the last event
  int address = 0;
  QByteArray route;     // three packed bytes; empty: the panel is addressed by its number
  quint8 sequence = 0;  // UDP only
  quint8 command = 0;   // of a Command, as is the data
  QByteArray data;
  QByteArray raw;  // as it came, from the sync byte on
};

// What a panel sends. Only Data carries a command byte and data.
struct PanelFrame {
  enum Code : quint8 {
    Data = 0,
    Ack,
    BufferFull,
    CommandFailed,
    Undefined,
    NoData,
    NotSupported = 7,
    ImmediateRetry,
    Reconnect
  };

  quint8 code = Ack;
  int address = 0;
  QByteArray route;
  quint8 sequence = 0;
  quint8 command = 0;
  QByteArray data;
};

quint16 checkSum(QByteArrayView bytes);
QByteArray encode(const PanelFrame& frame, Wire wire);

// Finds the computer's frames in a stream of bytes. What is broken is dropped, as a panel does.
class HostFrameReader {
 public:
  explicit HostFrameReader(Wire wire) : wire_(wire) {}

  std::vector<HostFrame> read(QByteArrayView bytes);
  int broken() const { return broken_; }

 private:
  void take(quint8 byte, std::vector<HostFrame>& frames);

  Wire wire_;
  QByteArray body_;  // of the frame under way: unstuffed, without the sync byte
  QByteArray raw_;
  bool inFrame_ = false;
  bool syncHeld_ = false;  // the byte that comes next tells a sync byte from a stuffed data byte
  int broken_ = 0;
};

}  // namespace sim
