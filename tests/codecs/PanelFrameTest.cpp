/*
 * Checks how frames are written for the wire and read back from it, over serial lines, UDP and
 * routes. HostFrame::toWire() is held against fixed bytes, PanelFrameParser is fed one byte at a
 * time, and one test sends the output of the first through the second. A FrameFormat chooses the
 * variant, and writer and parser must use the same one. The parser keeps its state between bytes,
 * so damage in one frame is judged by what becomes of the next.
 */
#include "panel/codecs/PanelFrame.h"

#include <gtest/gtest.h>

#include "base/ByteWriter.h"

namespace {

QByteArray hex(const char* text) {
  return QByteArray::fromHex(text);
}

// Knows two routes in both directions, "1234" for panel 9 and "7" for panel 3. For others it gives
// -1 or an empty text, which shows what happens without a route.
struct Route : TCommsInfo {
  int GetComputerAddress(const QString& route) const override { return route == "1234" ? 9 : route == "7" ? 3 : -1; }
  QString GetRouteAddress(int panel) const override { return panel == 9 ? "1234" : panel == 3 ? "7" : ""; }
};

// Uses one parser for the whole wire. A frame appears with the byte that completes it, so one that
// is cut off at the end gives none.
std::vector<PanelFrame> parse(const QByteArray& wire, const FrameFormat& format = {}) {
  PanelFrameParser parser(format);
  std::vector<PanelFrame> frames;
  for (const char byte : wire)
    if (auto frame = parser.ReceiveByte(quint8(byte))) frames.push_back(*frame);
  return frames;
}

const FrameFormat kSerial;
const FrameFormat kUdp{.udp = true};
const QByteArray kLogin = hex("01 01 85 91 72 63 24");

TEST(PanelFrame, HostFramesGoOnTheWire) {
  struct Case {
    const char* wire;
    HostFrame frame;
    FrameFormat format = kSerial;
    quint8 sequence = 0;
  };
  // In a data frame the length follows the command and doesn't count it: the seven bytes of kLogin
  // go out as 01 06 01 85 and so on, and a lone 7A as 7A 00.
  const Case cases[] = {
      {"5E 63 00 29 40", {MessageType::Poll, 1}},
      {"5E 73 00 24 80", {MessageType::Poll, 1, true}},
      {"5E 63 01 E8 80", {MessageType::Poll, 5}},
      {"5E 64 00 2B 70", {MessageType::Heartbeat, 1}},
      {"5E 60 00 7A 00 3D 44", {MessageType::Data, 1, false, hex("7A")}},
      {"5E 60 00 01 06 01 85 91 72 63 24 BC 76", {MessageType::Data, 1, false, kLogin}},
      {"5E 60 80 00 01 01 06 01 85 91 72 63 24 8F 1F", {MessageType::Data, 1, false, kLogin}, kUdp, 1},
      {"5E 73 80 00 09 DB 4E", {MessageType::Poll, 1, true}, kUdp, 9},
  };
  for (const Case& wanted : cases)
    EXPECT_EQ(wanted.frame.toWire(wanted.format, wanted.sequence).toHex(' '), hex(wanted.wire).toHex(' '));
}

// The address has ten bits: the second byte holds the panel divided by 4, and the top two bits of
// the header hold the rest. Panel 1023 is 255 * 4 + 3, which gives E3 FF.
TEST(PanelFrame, AddressesAndRoutes) {
  const Route routes;
  const FrameFormat routed{.routes = &routes};
  const FrameFormat zero{.zeroPanel = 5};
  const auto start = [](const HostFrame& frame, const FrameFormat& format, int bytes) {
    return frame.toWire(format, 2).left(bytes).toHex(' ');
  };
  EXPECT_EQ(start({.panel = 5}, zero, 3), "5e 23 00");
  EXPECT_EQ(start({.panel = 1023}, kSerial, 3), "5e e3 ff");
  // Over UDP the address byte has its top bit set and the bit that stood there moves to the next
  // byte, before the sequence: 300 / 4 is 4B, sent as CB 00, and FF is sent as FF 01.
  EXPECT_EQ(start({.panel = 1023}, kUdp, 5), "5e e3 ff 01 02");
  EXPECT_EQ(start({.panel = 300}, kUdp, 5), "5e 23 cb 00 02");
  // Route digits fill half bytes after a leading 0, with F for unused ones: "1234" is 01 23 4F.
  // The header behind it has no address bits.
  EXPECT_EQ(start({.panel = 9}, routed, 6), "5e 08 01 23 4f 23");
  EXPECT_EQ(start({.panel = 3}, routed, 6), "5e 08 07 ff ff 23");
  EXPECT_EQ(start({.panel = 4}, routed, 3), "5e 23 01");
  EXPECT_THROW(HostFrame{.panel = 1024}.toWire(kSerial), RangeError);
  // 257 bytes are a command and 256 bytes of data, one more than the length byte can tell.
  EXPECT_THROW((HostFrame{MessageType::Data, 1, false, QByteArray(257, 'x')}.toWire(kSerial)), RangeError);
}

TEST(PanelFrame, PanelFramesAreRead) {
  struct Case {
    const char* wire;
    quint8 code;
    const char* commandAndData = "";
    FrameFormat format = kSerial;
    int sequence = -1;
  };
  const Case cases[] = {
      {"5E 41 00 31 E0", RC_Ack},
      {"5E 45 00 33 20", RC_NoData},
      {"5E 40 00 7A 06 10 00 03 01 00 07 81 5E FF", RC_Data, "7A 10 00 03 01 00 07"},
      {"5E 40 00 0F 0C 65 C4 D6 73 00 0C 00 01 00 00 00 00 90 38", RC_Data, "0F 65 C4 D6 73 00 0C 00 01 00 00 00 00"},
      {"5E 41 00 00 01 D5 D8", RC_Ack, "", kUdp, 1},
  };
  for (const Case& wanted : cases) {
    // Bytes before the sync and after the frame must neither spoil it nor make another one.
    const auto frames = parse(hex("00 12") + hex(wanted.wire) + hex("33"), wanted.format);
    ASSERT_EQ(frames.size(), 1u) << wanted.wire;
    const PanelFrame& frame = frames.front();
    EXPECT_TRUE(frame.intact) << wanted.wire;
    EXPECT_EQ(frame.code, wanted.code);
    EXPECT_EQ(frame.panel, 1);
    EXPECT_FALSE(frame.fromComputer);
    EXPECT_EQ(frame.sequence ? *frame.sequence : -1, wanted.sequence);
    const QByteArray content = hex(wanted.commandAndData);
    EXPECT_EQ(frame.command, content.isEmpty() ? 0 : quint8(content[0]));
    EXPECT_EQ(frame.data, content.mid(1));
  }
}

// What we send comes back as sent on a line with an echo: every byte value, stuffing and all addresses.
TEST(PanelFrame, EveryByteAndAddressSurvives) {
  QByteArray payload;
  // The first of the 256 bytes becomes the command, which leaves 255 bytes of data, the most that
  // fits.
  for (int byte = 0; byte < 256; ++byte) payload.append(char(byte));
  for (const FrameFormat& format : {kSerial, kUdp}) {
    // 376 is 4 * 0x5E, so on a serial line its address byte equals the sync byte and has to be
    // stuffed. The sequence 0x5E does the same over UDP.
    for (const int panel : {1, 94, 255, 376, 512, 1023}) {
      const auto frames = parse(HostFrame{MessageType::Data, panel, false, payload}.toWire(format, 0x5E), format);
      ASSERT_EQ(frames.size(), 1u);
      EXPECT_TRUE(frames[0].intact && frames[0].fromComputer);
      EXPECT_EQ(frames[0].panel, panel);
      EXPECT_EQ(char(frames[0].command) + frames[0].data, payload);
    }
  }
}

TEST(PanelFrame, DamageIsNoticed) {
  const QByteArray ack = hex("5E 41 00 31 E0");
  const QByteArray event = hex("5E 40 00 0F 0C 65 C4 D6 73 00 0C 00 01 00 00 00 00 90 38");

  const auto bad = parse(hex("5E 41 00 31 E1"));
  ASSERT_EQ(bad.size(), 1u);
  EXPECT_FALSE(bad[0].intact);

  // A frame cut off by the next one is dropped, and the next one counts.
  for (int cut = 2; cut < event.size(); ++cut) {
    const auto frames = parse(event.left(cut) + ack);
    ASSERT_EQ(frames.size(), 1u) << cut;
    EXPECT_TRUE(frames[0].intact && frames[0].code == RC_Ack) << cut;
  }

  // After two syncs the second one is a header byte.
  const auto twice = parse(hex("5E 5E 41 00 31") + ack);
  ASSERT_EQ(twice.size(), 2u);
  EXPECT_FALSE(twice[0].intact);
  EXPECT_TRUE(twice[1].intact);

  // A data frame without data ends after its length byte.
  const QByteArray empty = HostFrame{MessageType::Data, 1, false, hex("7A")}.toWire(kSerial);
  // If the parser waited for data after a length of 0, it would swallow the acknowledgement and
  // give fewer frames.
  EXPECT_EQ(parse(empty + ack).size(), 2u);
}

TEST(PanelFrame, RepliesByRoute) {
  const Route routes;
  struct Case {
    const char* route;
    const char* text;
    int panel;
  };
  for (const Case& wanted : {Case{"01 23 4F", "1234", 9}, Case{"07 FF FF", "7", 3}, Case{"00 FF FF", "0", -1},
                             Case{"0F FF FF", "", -1}, Case{"FF FF FF", "", -1}}) {
    QByteArray frame = hex("10") + hex(wanted.route) + hex("01");
    // The checksum covers the bytes after the sync, and its low byte goes first.
    const quint16 crc = panelCrc(frame);
    frame.append(char(crc)).append(char(crc >> 8));
    const auto frames = parse(hex("5E") + frame, {.routes = &routes});
    ASSERT_EQ(frames.size(), 1u);
    EXPECT_TRUE(frames[0].intact);
    EXPECT_EQ(frames[0].code, RC_Ack);
    EXPECT_EQ(frames[0].route, wanted.text);
    EXPECT_EQ(frames[0].panel, wanted.panel);
  }
}

}  // namespace
