/*
 * Kills a real engine process again and again while a simulated panel keeps reporting, then
 * compares the stored events with the reported ones. The test program starts itself as that
 * process: the parent holds panel, line and database, and the child, recognised by an environment
 * variable, runs just the engine on the same database.
 */
#include <gmock/gmock.h>

#include <QProcess>
#include <QRandomGenerator>

#include "RunningEngine.h"

namespace {

constexpr char kDatabase[] = "KILLED_ENGINE_DATABASE";

// The program that the test starts and kills: its own, told by the environment.
void runUntilKilled() {
  DatabaseAlias alias;
  alias.database = qEnvironmentVariable(kDatabase);
  TMyDatabase database(alias);
  ToldShell shell;
  TDataModule1 site(database, shell);
  TCommunications communications(site, {.ownAddress = QHostAddress::LocalHost, .timings = inAHurry()});
  communications.start(1);
  QCoreApplication::exec();
}

TEST(KilledEngine, LosesNoEvent) {
  if (qEnvironmentVariableIsSet(kDatabase)) return runUntilKilled();
  constexpr int kKills = 15;
  RunningEngine site;  // its own engine never starts
  site.addUdpPort(1);
  site.addPanel(1, 1, DialStyle::Udp);
  sim::UdpLine line;
  line.repeatEventsEvery(20ms);
  sim::SimulatedPanel& panel = line.add();

  int reported = 0;
  // Adding 0x1000 keeps the number at four hex digits, thus two bytes: the first event is 0x1001,
  // sent as 10 01 and put together again below from DATA2 and DATA3.
  const auto report = [&] { panel.report(0, QByteArray::fromHex(QByteArray::number(++reported + 0x1000, 16))); };
  QTimer reporting;
  QObject::connect(&reporting, &QTimer::timeout, report);
  reporting.start(2ms);

  QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
  environment.insert(kDatabase, site.database.alias().database);
  for (int kill = 0; kill <= kKills; ++kill) {
    QProcess program;
    program.setProcessEnvironment(environment);
    program.start(QCoreApplication::applicationFilePath(), {"--gtest_filter=KilledEngine.*"});
    const int before = panel.confirmedEvents();
    // A fresh confirmation proves that this child is at work before it is killed.
    ASSERT_TRUE(comesTrue([&] { return panel.confirmedEvents() > before; }));
    if (kill == kKills) {
      // The last of the 16 runs may empty the panel's queue, so nothing reported is still
      // outstanding when the rows are counted.
      reporting.stop();
      ASSERT_TRUE(comesTrue([&] { return panel.waitingEvents() == 0; }));
    }
    QTest::qWait(QRandomGenerator::global()->bounded(40));
    program.kill();
    program.waitForFinished();
  }

  QMap<int, int> stored;
  for (const Row& event : site.database->rows("ALARM", {1}))
    if (!event.integer("INTERNAL")) ++stored[event.integer("DATA2") << 8 | event.integer("DATA3")];
  EXPECT_EQ(stored.size(), reported);
  int repeated = 0;
  for (const int times : stored) repeated += times - 1;
  EXPECT_LE(repeated, kKills) << "only the event that was under way when the program was killed can come twice";
}

}  // namespace
