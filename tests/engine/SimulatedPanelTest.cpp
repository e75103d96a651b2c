#include <gtest/gtest.h>

#include <QSerialPort>
#include <QSignalSpy>

#include "panel/SerialLine.h"
#include "panel/codecs/PanelFrame.h"

namespace {

const QByteArray kLogin = QByteArray::fromHex("01018591726324");

struct Case {
  std::string name;
  bool udp;
  int address;
  QByteArray route;
};

struct Routes : TCommsInfo {
  int GetComputerAddress(const QString& route) const override { return route == "1234" ? 7 : -1; }
  QString GetRouteAddress(int panel) const override { return panel == 7 ? "1234" : ""; }
};

// Both ends write and read frames by code of their own, so they must agree on every byte.
class BothEnds : public testing::TestWithParam<Case> {
 protected:
  PanelFrame exchange(const HostFrame& request) {
    const auto wire = GetParam().udp ? sim::Wire::Udp : sim::Wire::Serial;
    sim::HostFrameReader reader(wire);
    const auto heard = reader.read(request.toWire(format_, 0x5E));
    EXPECT_EQ(heard.size(), 1U);
    PanelFrame reply;
    for (const QByteArray& piece : panel_.answer(heard.at(0), wire))
      for (const char byte : piece)
        if (const auto frame = parser_.ReceiveByte(quint8(byte))) reply = *frame;
    return reply;
  }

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
  EXPECT_EQ(loggedIn.sequence, GetParam().udp ? std::optional<quint8>(0x5E) : std::nullopt);

  const PanelFrame node = exchange({.type = MessageType::Data, .panel = address, .payload = "\x7A"});
  EXPECT_EQ(node.data, QByteArray::fromHex("100003010007"));

  if (GetParam().udp) return;
  panel_.report(0x5E, "\x5E\xFF");
  EXPECT_EQ(exchange({.panel = address}).data.sliced(4, 3), "\x5E\x5E\xFF");
  EXPECT_EQ(exchange({.panel = address}).command, 0x0F) << "an event that wasn't confirmed comes again";
  EXPECT_EQ(exchange({.panel = address, .acknowledge = true}).code, RC_Ack);
}

INSTANTIATE_TEST_SUITE_P(Lines, BothEnds,
                         testing::Values(Case{"Serial", false, 1}, Case{"SerialHighest", false, 1023},
                                         Case{"SerialRoute", false, 7, "1234"}, Case{"Udp", true, 378},
                                         Case{"UdpHighest", true, 1023}),
                         [](const auto& test) { return test.param.name; });

// Waits until the port has delivered a text.
bool hears(QSerialPort& port, const QByteArray& text) {
  QByteArray heard;
  while (!heard.contains(text)) {
    QSignalSpy ready(&port, &QSerialPort::readyRead);
    if (port.bytesAvailable() == 0 && !ready.wait(5000)) return false;
    heard += port.readAll();
  }
  return true;
}

TEST(SimulatedModem, DialsEscapesAndHangsUp) {
  using namespace std::chrono_literals;
  sim::ModemLine line({.connect = 1ms, .guard = 20ms});
  line.add();
  line.nextCalls({sim::ModemLine::Call::Busy});
  QSerialPort port(line.path());
  ASSERT_TRUE(port.open(QIODevice::ReadWrite)) << port.errorString().toStdString();

  port.write("ATE1Q0X1V1\r");
  EXPECT_TRUE(hears(port, "OK"));
  port.write("ATDT5551234\r");
  EXPECT_TRUE(hears(port, "BUSY"));
  port.write("ATDT5551234\r");
  EXPECT_TRUE(hears(port, "CONNECT"));

  port.write(HostFrame{.type = MessageType::Heartbeat, .panel = 1}.toWire({}));
  EXPECT_TRUE(hears(port, "\x5E\x49"));  // log in first

  QTimer::singleShot(30ms, &port, [&] { port.write("+++"); });
  EXPECT_TRUE(hears(port, "OK"));
  port.write("ATH0\r");
  EXPECT_TRUE(hears(port, "OK"));
  EXPECT_FALSE(line.isConnected());
}

}  // namespace
