/*
 * Holds the simulated panel and modem against the program's own frame classes. A request goes from
 * HostFrame to bytes and through the simulator's reader to the panel; the answer comes back
 * through PanelFrameParser, so a difference in either direction shows. The talks go further and
 * compare answers byte for byte, and the last test drives the modem through a QSerialPort. A panel
 * that hasn't had the login asks for it, so the login comes before any request for data.
 */
#include <gtest/gtest.h>

#include <QSerialPort>
#include <QSignalSpy>

#include "panel/SerialLine.h"
#include "panel/codecs/PanelFrame.h"

namespace {

const QByteArray kLogin = QByteArray::fromHex("01018591726324");

struct LineCase {
  std::string name;
  bool udp;
  int address;
  QByteArray route;
};

void PrintTo(const LineCase& test, std::ostream* out) {
  *out << test.name;
}

// Both directions must mirror each other: panel 7 is written as route 1234, and 1234 is read back
// as 7.
struct Routes : TCommsInfo {
  int GetComputerAddress(const QString& route) const override { return route == "1234" ? 7 : -1; }
  QString GetRouteAddress(int panel) const override { return panel == 7 ? "1234" : ""; }
};

// Both ends write and read frames by code of their own, so they must agree on every byte.
class BothEnds : public testing::TestWithParam<LineCase> {
 protected:
  PanelFrame exchange(const HostFrame& request) {
    const auto wire = GetParam().udp ? sim::Wire::Udp : sim::Wire::Serial;
    sim::HostFrameReader reader(wire);
    const auto heard = reader.read(request.toWire(format_, 0x5E));
    EXPECT_EQ(heard.size(), 1U);
    PanelFrame reply;
    // An answer may come in several pieces. The parser keeps its state from one to the next and
    // yields a frame when it is complete; of several frames the last one is returned.
    for (const QByteArray& piece : panel_.answer(heard.at(0), wire))
      for (const char byte : piece)
        if (const auto frame = parser_.ReceiveByte(quint8(byte))) reply = *frame;
    return reply;
  }

  // Declared in the order of dependence: format_ points to routes_, and parser_ is made from
  // format_.
  Routes routes_;
  const FrameFormat format_{.udp = GetParam().udp, .routes = &routes_};
  PanelFrameParser parser_{format_};
  sim::SimulatedPanel panel_{{.address = GetParam().address, .route = GetParam().route}};
};

TEST_P(BothEnds, LogInPollAndFetchAnEvent) {
  const int address = GetParam().address;
  EXPECT_EQ(exchange({.type = MessageType::Heartbeat, .panel = address}).code, RC_Reconnect);

  const PanelFrame loggedIn = exchange({.type = MessageType::Data, .panel = address, .payload = kLogin});
  EXPECT_EQ(loggedIn.code, RC_Ack);
  EXPECT_EQ(loggedIn.panel, address);
  EXPECT_TRUE(loggedIn.intact);
  // 0x5E is the number that exchange sends along. UDP brings it back; a serial answer has none.
  EXPECT_EQ(loggedIn.sequence, GetParam().udp ? std::optional<quint8>(0x5E) : std::nullopt);

  const PanelFrame node = exchange({.type = MessageType::Data, .panel = address, .payload = "\x7A"});
  EXPECT_EQ(node.data, QByteArray::fromHex("100003010007"));

  if (GetParam().udp) return;
  // With type 0x5E and data 5E FF the byte 0x5E stands twice in a row. The three bytes from offset
  // 4 must still read 5E 5E FF.
  panel_.report(0x5E, "\x5E\xFF");
  EXPECT_EQ(exchange({.panel = address}).data.sliced(4, 3), "\x5E\x5E\xFF");
  EXPECT_EQ(exchange({.panel = address}).command, 0x0F) << "an event that wasn't confirmed comes again";
  EXPECT_EQ(exchange({.panel = address, .acknowledge = true}).code, RC_Ack);
}

INSTANTIATE_TEST_SUITE_P(Lines, BothEnds,
                         testing::Values(LineCase{"Serial", false, 1}, LineCase{"SerialHighest", false, 1023},
                                         LineCase{"SerialRoute", false, 7, "1234"}, LineCase{"Udp", true, 378},
                                         LineCase{"UdpHighest", true, 1023}),
                         [](const auto& test) { return test.param.name; });

// Requests and answers in hexadecimal, one after the other: command byte, then data without its length.
struct Talk {
  std::string name;
  PanelModel model;
  std::vector<std::pair<QByteArray, QByteArray>> exchanges;
};

void PrintTo(const Talk& test, std::ostream* out) {
  *out << test.name;
}

class Conversation : public testing::TestWithParam<Talk> {};

TEST_P(Conversation, IsAnsweredByteForByte) {
  // One panel serves the whole talk, since answers depend on what was written before: once 33 03
  // has removed the record 33 03 85, the request 25 33 01 20 gives only 330481.
  sim::SimulatedPanel panel({.model = GetParam().model});
  const auto ask = [&](const QByteArray& payload) {
    sim::HostFrameReader reader(sim::Wire::Serial);
    const auto heard = reader.read(HostFrame{.type = MessageType::Data, .payload = payload}.toWire({}));
    PanelFrameParser parser({});
    const QByteArray answer = panel.answer(heard.at(0), sim::Wire::Serial).at(0);
    // Data is returned as the hexadecimal text of command and data, any other answer as its
    // decimal code, such as 1 for an acknowledgement.
    for (const char byte : answer)
      if (const auto frame = parser.ReceiveByte(quint8(byte)))
        return frame->code == RC_Data ? (char(frame->command) + frame->data).toHex() : QByteArray::number(frame->code);
    return QByteArray("nothing");
  };
  EXPECT_EQ(ask(kLogin), "1");
  // fromHex skips the blanks in a request. Answers are compared as text, so they must be written
  // in small letters without blanks.
  for (const auto& [request, answer] : GetParam().exchanges)
    EXPECT_EQ(ask(QByteArray::fromHex(request)), answer) << request.toStdString();
}

const std::vector<Talk> kTalks{
    {"Records",
     PanelModel::Drovanteer10,
     {{"33 03 85", "1"},
      {"33 04 81", "1"},
      {"25 33 01 20", "7d330203850481"},
      {"25 33 04 20", "330481"},
      {"33 03", "1"},
      {"25 33 01 20", "330481"},
      {"25 33 05 20", "1"},
      {"3B 2C 01 04 47", "1"},
      {"25 3B 01 00 FF 03", "3b2c010447"},
      {"35 01 02 03", "1"},
      {"25 35", "35010203"},
      {"22 00", "7"}}},
    {"Descriptions",
     PanelModel::Drovanteer10,
     {{"98 31 02 00 04 48 61 6C 6C", "1"},
      {"25 98 31 01 00 63 00",
       "98310200"
       "0448616c6c"
       "630000"},
      {"98 31 02 00", "1"},
      {"25 98 31 01 00 02 00", "9831020000"}}},
    {"CommunicationPathsComeInParts",
     PanelModel::Drovanteer10,
     {{"40 00 03 01 02", "1"},
      {"40 02 03 0D B9 0B", "1"},
      {"40 01 02 03", "1"},
      {"25 40 02 03 03", "4002030db90b"},
      {"25 40", "40010203"},
      {"40 00 03", "1"},
      {"25 40 02 03 03", "1"}}},
    {"DoorsBehindExpanders",
     PanelModel::V8,
     {{"7E 21 7C 05 00 28 02 11 07", "1"},
      {"7E 21 7C 06 00 25 03 28 11 14", "281107"},
      {"25 28 11 14", "1"},
      {"7E 21 7C 04 00 68 01 11", "69110000"}}},
    {"Control",
     PanelModel::Drovanteer10,
     {{"60 01 03", "6101000000"},
      {"02 06 02", "1"},
      {"60 01 03", "6101008000"},
      {"02 05 02", "1"},
      {"60 02 02", "610200"},
      {"02 03 05 00", "1"},
      {"09 04 00 06 00", "0a0400606760"},
      {"04 02 01", "1"},
      {"68 01", "69010200"},
      {"03 02 2C 01", "1"},
      {"66 2C 01 2D 01", "672c010100"},
      {"07 01 10", "1"},
      {"64 10 11", "6510050000010000"},
      {"0D 04 03 7F 00 0A 00", "1"},
      {"0B 04 04", "0c040a007f0008"},
      {"25 44",
       "4400000005"
       "00e803"},
      {"25 46",
       "4600000002"
       "00e803"}}},
};

INSTANTIATE_TEST_SUITE_P(Panel, Conversation, testing::ValuesIn(kTalks),
                         [](const auto& test) { return test.param.name; });

// Waits until the port has delivered a text.
bool hears(QSerialPort& port, const QByteArray& text) {
  QByteArray heard;
  // The text can arrive in pieces, so they are gathered. Whatever follows it in the same read is
  // dropped, and the next call can only find what comes later.
  while (!heard.contains(text)) {
    QSignalSpy ready(&port, &QSerialPort::readyRead);
    // Bytes that lie there already may bring no further readyRead, so they are read without
    // waiting. Five seconds limit a single wait, not the whole text.
    if (port.bytesAvailable() == 0 && !ready.wait(5000)) return false;
    heard += port.readAll();
  }
  return true;
}

TEST(SimulatedModem, DialsEscapesAndHangsUp) {
  using namespace std::chrono_literals;
  sim::ModemLine line({.connect = 1ms, .guard = 20ms});
  line.add();
  // Only the first call is busy; the same number dialled again gets through.
  line.nextCalls({sim::ModemLine::Call::Busy});
  QSerialPort port(line.path());
  ASSERT_TRUE(port.open(QIODevice::ReadWrite)) << port.errorString().toStdString();

  port.write("ATE1Q0V1\r");
  EXPECT_TRUE(hears(port, "OK"));
  port.write("ATDT5551234\r");
  EXPECT_TRUE(hears(port, "BUSY"));
  port.write("ATDT5551234\r");
  EXPECT_TRUE(hears(port, "CONNECT"));

  port.write(HostFrame{.type = MessageType::Heartbeat, .panel = 1}.toWire({}));
  EXPECT_TRUE(hears(port, "\x5E\x49"));  // log in first

  // A modem takes +++ for an escape only after silence. The 30ms here are longer than the guard
  // time of 20ms; sent at once, it would pass as data.
  QTimer::singleShot(30ms, &port, [&] { port.write("+++"); });
  EXPECT_TRUE(hears(port, "OK"));
  port.write("ATH0\r");
  EXPECT_TRUE(hears(port, "OK"));
  EXPECT_FALSE(line.isConnected());
}

}  // namespace
