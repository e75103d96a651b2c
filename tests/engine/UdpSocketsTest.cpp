#include <gmock/gmock.h>
#include <sys/socket.h>

#include <QCoreApplication>
#include <QSocketNotifier>
#include <QThread>
#include <atomic>
#include <thread>

#include "RunningEngine.h"
#include "panel/engine/links/UdpTransport.h"

namespace {

// Does what the kernel does with a datagram whose checksum is wrong: it has been announced, and then isn't there.
struct FirstDatagramVanishes : QObject {
  FirstDatagramVanishes() { QCoreApplication::instance()->installEventFilter(this); }

  bool eventFilter(QObject* watched, QEvent* event) override {
    if (event->type() != QEvent::SockAct || socket >= 0) return false;
    socket = int(static_cast<QSocketNotifier*>(watched)->socket());
    ::recv(socket, nullptr, 0, MSG_DONTWAIT);
    return false;
  }
  bool isAllRead() const { return ::recv(socket, nullptr, 0, MSG_DONTWAIT | MSG_PEEK) < 0; }

  int socket = -1;
};

// A panel on the network, and the computer's way to it.
struct UdpSocketsTest : testing::Test {
  UdpSocketsTest() { EXPECT_TRUE(panel.bind(theirs) && transport.open()); }

  void sendEvent(int copies = 1, int number = 0) {
    const sim::PanelFrame event{.code = sim::PanelFrame::Data,
                                .address = number,
                                .sequence = sequence++,
                                .command = 0x0F,
                                .data = QByteArray(12, 1)};
    while (copies-- > 0) panel.writeDatagram(sim::encode(event, sim::Wire::Udp), own, port);
  }

  const QHostAddress own = QHostAddress::LocalHost, theirs{loopback(2)};
  const quint16 port = sim::freePort();
  QUdpSocket panel;
  quint8 sequence = 0;
  UdpSockets sockets{own};
  UdpTransport transport{{.udp = true}, sockets, theirs.toString(), QString::number(port)};
};

TEST_F(UdpSocketsTest, ListenOnAfterADatagramThatWasNotThere) {
  FirstDatagramVanishes kernel;
  panel.writeDatagram("damaged", own, port);
  ASSERT_TRUE(comesTrue([&] { return kernel.socket >= 0; }));
  panel.writeDatagram("whole", own, port);
  EXPECT_TRUE(comesTrue([&] { return kernel.isAllRead(); }));
}

// The panel sends it again, to whoever has the line then.
TEST_F(UdpSocketsTest, DeliverNothingToAClosedPort) {
  int events = 0, turns = 0;
  QObject::connect(&transport, &Transport::received, [&] { ++events; });
  QObject::connect(&sockets, &UdpSockets::turnEnds, [&] { ++turns; });
  for (const bool isOpen : {true, false}) {
    sendEvent();
    sockets.afterAnswers(transport, [] {});  // takes what has arrived
    if (!isOpen) transport.close();
    const int before = turns;
    ASSERT_TRUE(comesTrue([&] { return turns >= before + 2; }));
    EXPECT_EQ(events, 1) << isOpen;
  }
}

TEST_F(UdpSocketsTest, LeaveTheProgramItsTimeInAFlood) {
  std::vector<std::unique_ptr<UdpTransport>> transports;  // many, so that reading takes longer than sending
  for (int i = 0; i < 300; ++i) {
    transports.push_back(
        std::make_unique<UdpTransport>(FrameFormat{.udp = true}, sockets, theirs.toString(), QString::number(port)));
    ASSERT_TRUE(transports.back()->open());
  }
  std::atomic<bool> isFlooding = true, isOver = false;
  std::thread flood([&] {
    QUdpSocket flooding;
    flooding.bind(theirs);
    for (const QDeadlineTimer longest(5s); !isOver && !longest.hasExpired();)
      flooding.writeDatagram(QByteArray(200, 'x'), own, port);
    isFlooding = false;
  });
  QTest::qWait(300);
  EXPECT_TRUE(isFlooding);
  isOver = true;
  flood.join();
}

// The others need the rest. It has them again as soon as its events are handed over, or thrown away.
TEST_F(UdpSocketsTest, GiveAPanelFiftyPlacesAtMost) {
  int events = 0, most = 0, turns = 0;
  QObject::connect(&transport, &Transport::received, [&] { ++events; });
  QObject::connect(&sockets, &UdpSockets::turnEnds, [&] {
    ++turns;
    most = std::max(most, std::exchange(events, 0));
  });
  for (const bool isOpen : {true, false}) {
    for (int i = 0; i < 200; ++i) sendEvent();
    sockets.afterAnswers(transport, [] {});  // takes what has arrived
    if (!isOpen) transport.close();
    ASSERT_TRUE(comesTrue([&, before = turns] { return turns >= before + 2; }));
    EXPECT_THAT(most, testing::AllOf(testing::Gt(0), testing::Le(50)));
  }
  ASSERT_TRUE(transport.open());
  most = 0;
  sendEvent();
  EXPECT_TRUE(comesTrue([&] { return most > 0; }));
}

// Whoever floods can do so under the numbers of many panels.
TEST_F(UdpSocketsTest, LeaveRoomForOtherAddresses) {
  int events = 0;
  QObject::connect(&transport, &Transport::received, [&] { ++events; });
  for (int number = 1; number <= 200; ++number) {
    for (int i = 0; i < 20; ++i) sendEvent(1, number);
    sockets.afterAnswers(transport, [] {});  // takes what has arrived
  }
  ASSERT_TRUE(comesTrue([&, before = 0]() mutable { return events > 0 && std::exchange(before, events) == events; }));
  EXPECT_EQ(events, 2000);
}

// As by a loop in the network.
TEST_F(UdpSocketsTest, HearTheNextEventOfAPanelWhoseLastOneIsCopiedWithoutEnd) {
  int last = -1;
  QObject::connect(&transport, &Transport::received, [&](const PanelFrame& frame) { last = *frame.sequence; });
  sendEvent(200);
  sendEvent();
  sockets.afterAnswers(transport, [] {});  // takes what has arrived
  EXPECT_TRUE(comesTrue([&] { return last == 1; }));
}

// On a distant server an event takes longer than a turn, and a commit for each would double that.
TEST_F(UdpSocketsTest, HandOverSeveralEventsAtOnceHoweverLongTheyTake) {
  int events = 0, most = 0;
  QObject::connect(&transport, &Transport::received, [&] {
    ++events;
    QThread::msleep(50);
  });
  QObject::connect(&sockets, &UdpSockets::turnEnds, [&] { most = std::max(most, std::exchange(events, 0)); });
  for (int i = 0; i < 4; ++i) sendEvent();
  sockets.afterAnswers(transport, [] {});  // takes what has arrived
  EXPECT_TRUE(comesTrue([&] { return most == 4; }));
}

}  // namespace
