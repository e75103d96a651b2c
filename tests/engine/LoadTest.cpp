/*
 * Puts the engine under load with dozens of simulated panels and checks three things: events are
 * neither lost nor doubled while panels vanish, urgent work overtakes a long round of commands,
 * and the event loop keeps turning when many panels fail at once. The last two slow the database
 * down by sleeping in the handler of its written signal.
 */
#include <gmock/gmock.h>

#include <QThread>
#include <set>

#include "RunningEngine.h"
#include "panel/LoadRun.h"

namespace {

TEST(Load, NoEventIsLostOrStoredTwiceWhilePanelsComeAndGo) {
  constexpr int kPanels = 40;
  RunningEngine engine;
  std::vector<std::unique_ptr<sim::UdpLine>> lines;
  for (int panel = 1; panel <= kPanels; ++panel) {
    engine.addUdpPort(panel);
    engine.addPanel(panel, panel, DialStyle::Udp);
    lines.push_back(std::make_unique<sim::UdpLine>(loopback(1 + panel)));
    lines.back()->add({.address = panel});
    lines.back()->repeatEventsEvery(200ms);
  }
  engine.communications.start(1);

  sim::LoadRun load(lines, {.eventsASecond = 200, .vanishEvery = 50ms, .vanishFor = 300ms, .duration = 2s});
  // Empty means still running, which keeps an unfinished run apart from one that finished without
  // delivering.
  std::optional<bool> isDelivered;
  QObject::connect(&load, &sim::LoadRun::finished, [&](bool delivered) { isDelivered = delivered; });
  ASSERT_TRUE(comesTrue([&] { return isDelivered.has_value(); }));
  EXPECT_TRUE(*isDelivered) << load.summary().toStdString();

  std::multiset<int> stored;
  // DATA5 is the low byte: 0x34 and 0x12 give 0x1234. The multiset keeps duplicates and the set
  // drops them, so equal sizes mean that no event was stored twice.
  for (const Row& event : engine.database->rows("ALARM", {1}))
    if (!event.integer("INTERNAL")) stored.insert(event.integer("DATA5") | event.integer("DATA6") << 8);
  EXPECT_EQ(int(stored.size()), load.reported());
  EXPECT_EQ(std::set<int>(stored.begin(), stored.end()).size(), stored.size());
}

TEST(Load, NeitherALinesAlarmNorAnOperatorsCommandWaitsForALongRound) {
  constexpr int kPanels = 60;
  Timings patient = inAHurry();
  patient.second = 1s;
  RunningEngine engine(patient);
  std::vector<std::unique_ptr<sim::UdpLine>> lines;
  std::vector<Command> transfer;
  for (int panel = 1; panel <= kPanels; ++panel) {
    engine.addUdpPort(panel);
    engine.addPanel(panel, panel, DialStyle::Udp);
    lines.push_back(std::make_unique<sim::UdpLine>(loopback(1 + panel)));
    lines.back()->add({.address = panel});
    if (panel < kPanels) transfer.push_back({.record = RecordType::Area, .panel = panel, .first = 1, .last = 1});
  }
  sim::SerialLine line;
  sim::SimulatedPanel& polled = line.add({.address = kPanels + 1});
  engine.addSerialPort(kPanels + 1, line);
  engine.addPanel(kPanels + 1, kPanels + 1, DialStyle::Direct);
  engine.communications.start(1);
  for (int panel = 1; panel <= kPanels + 1; ++panel) ASSERT_TRUE(engine.isSettled(panel));

  CommandQueue& queue = engine.site.queue;
  queue.AddCommands(transfer);
  // The transfer holds one command each for panels 1 to 59. This is the id of the one for panel
  // 59, remembered to see later whether the round had got that far.
  const int lastOfRound = queue.next(1, {kPanels - 1}, QDateTime::currentDateTime()).value().id;
  for (const int panel : {kPanels, kPanels + 1})
    queue.AddCommand({.request = RequestType::Arm, .record = RecordType::Area, .panel = panel, .first = 1, .last = 1});
  polled.report(0, QByteArray::fromHex("0C000100"));
  // Serves as the connection's context: it is destroyed before the engine, which ends the slowing
  // down. Each write blocks for 15 ms.
  const QObject slowDisk;
  QObject::connect(&*engine.database, &TMyDatabase::written, &slowDisk, [] { QThread::msleep(15); });

  ASSERT_TRUE(comesTrue(
      [&] { return queue.count(1, kPanels) + queue.count(1, kPanels + 1) == 0 && engine.events().contains(0); }));
  // Still queued and never sent means that both arm commands and the polled panel's event were
  // dealt with before the round ended.
  const auto last = queue.find(1, lastOfRound);
  EXPECT_TRUE(last && last->sends == 0) << "they came only after the round";
  EXPECT_THAT(engine.failed(), testing::IsEmpty());
}

// Another workplace takes over from a program that stands still.
TEST(Load, TheProgramGoesOnWhileItMissesAllPanelsOfANetworkPortThatIsTaken) {
  constexpr int kPanels = 60;
  RunningEngine engine;
  QUdpSocket otherProgram;
  // DontShareAddress keeps the port exclusive, so the engine cannot bind it.
  ASSERT_TRUE(otherProgram.bind(engine.options.ownAddress, sim::freePort(), QUdpSocket::DontShareAddress));
  for (int panel = 1; panel <= kPanels; ++panel) {
    engine.addUdpPort(panel);
    engine.addPanel(panel, panel, DialStyle::Udp);
  }
  int inOneGo = 0, most = 0;
  QTimer others;
  // The timer fires only when the event loop gets its turn, so inOneGo counts the ALARM writes
  // made without a break. At 5 ms per write, 60 in one go would hold up the program for 300 ms;
  // the test demands fewer than 30.
  QObject::connect(&others, &QTimer::timeout, [&] { inOneGo = 0; });
  others.start(1ms);
  QObject::connect(&*engine.database, &TMyDatabase::written, &others, [&](const QString& table) {
    if (table == "ALARM") most = std::max(most, ++inOneGo);
    QThread::msleep(5);  // the server
  });
  engine.communications.start(1);
  ASSERT_TRUE(comesTrue([&] { return engine.events().size() == kPanels; }));
  EXPECT_LT(most, kPanels / 2);
}

}  // namespace
