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

TEST(UdpSockets, ListenOnAfterADatagramThatWasNotThere) {
  const QHostAddress own(loopback(1)), theirs(loopback(2));
  QUdpSocket panel;
  ASSERT_TRUE(panel.bind(theirs));
  const quint16 port = panel.localPort();
  UdpSockets sockets(own);
  UdpTransport transport({}, sockets, theirs.toString(), QString::number(port));
  ASSERT_TRUE(transport.open());

  FirstDatagramVanishes kernel;
  panel.writeDatagram("damaged", own, port);
  ASSERT_TRUE(comesTrue([&] { return kernel.socket >= 0; }));
  panel.writeDatagram("whole", own, port);
  EXPECT_TRUE(comesTrue([&] { return kernel.isAllRead(); }));
}

// The panel sends it again, to whoever has the line then.
TEST(UdpSockets, DeliverNothingToAClosedPort) {
  const QHostAddress own(loopback(1)), theirs(loopback(2));
  QUdpSocket panel;
  ASSERT_TRUE(panel.bind(theirs));
  UdpSockets sockets(own);
  UdpTransport transport({.udp = true}, sockets, theirs.toString(), QString::number(panel.localPort()));
  ASSERT_TRUE(transport.open());
  int events = 0, turns = 0;
  QObject::connect(&transport, &Transport::received, [&] { ++events; });
  QObject::connect(&sockets, &UdpSockets::turnEnds, [&] { ++turns; });
  const sim::PanelFrame event{.code = sim::PanelFrame::Data, .command = 0x0F, .data = QByteArray(12, 1)};
  for (const bool isOpen : {true, false}) {
    panel.writeDatagram(sim::encode(event, sim::Wire::Udp), own, panel.localPort());
    sockets.afterAnswers(transport, [] {});  // takes what has arrived
    if (!isOpen) transport.close();
    const int before = turns;
    ASSERT_TRUE(comesTrue([&] { return turns >= before + 2; }));
    EXPECT_EQ(events, 1) << isOpen;
  }
}

TEST(UdpSockets, LeaveTheProgramItsTimeInAFlood) {
  const QHostAddress own(loopback(1)), theirs(loopback(2));
  constexpr quint16 kPort = 3001;
  UdpSockets sockets(own);
  std::vector<std::unique_ptr<UdpTransport>> transports;  // many, so that reading takes longer than sending
  for (int i = 0; i < 300; ++i) {
    transports.push_back(std::make_unique<UdpTransport>(FrameFormat{.udp = true}, sockets, theirs.toString(), "3001"));
    ASSERT_TRUE(transports.back()->open());
  }
  std::atomic<bool> isFlooding = true, isOver = false;
  std::thread flood([&] {
    QUdpSocket panel;
    panel.bind(theirs, kPort);
    for (const QDeadlineTimer longest(5s); !isOver && !longest.hasExpired();)
      panel.writeDatagram(QByteArray(200, 'x'), own, kPort);
    isFlooding = false;
  });
  QTest::qWait(300);
  EXPECT_TRUE(isFlooding);
  isOver = true;
  flood.join();
}

// On a distant server an event takes longer than a turn, and a commit for each would double that.
TEST(UdpSockets, HandOverSeveralEventsAtOnceHoweverLongTheyTake) {
  const QHostAddress own(loopback(1)), theirs(loopback(2));
  QUdpSocket panel;
  ASSERT_TRUE(panel.bind(theirs));
  UdpSockets sockets(own);
  UdpTransport transport({.udp = true}, sockets, theirs.toString(), QString::number(panel.localPort()));
  ASSERT_TRUE(transport.open());
  int events = 0, most = 0;
  QObject::connect(&transport, &Transport::received, [&] {
    ++events;
    QThread::msleep(50);
  });
  QObject::connect(&sockets, &UdpSockets::turnEnds, [&] { most = std::max(most, std::exchange(events, 0)); });
  const sim::PanelFrame event{.code = sim::PanelFrame::Data, .command = 0x0F, .data = QByteArray(12, 1)};
  for (int i = 0; i < 4; ++i) panel.writeDatagram(sim::encode(event, sim::Wire::Udp), own, panel.localPort());
  sockets.afterAnswers(transport, [] {});  // takes what has arrived
  EXPECT_TRUE(comesTrue([&] { return most == 4; }));
}

}  // namespace
