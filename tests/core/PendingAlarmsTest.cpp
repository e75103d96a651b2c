/*
 * Exercises the pending alarms of a site, from appending an event through acknowledging it to the
 * response in the log and the reset command for the panel. The fixture holds one database, shell
 * and site, and the tests append through the event log and read the results back from the tables.
 * They call refresh() to have new alarms announced, while acknowledge() takes alarms off the list
 * by itself. Long lists are worked off from the event loop, so those tests wait for the end.
 */
#include "core/site/events/PendingAlarms.h"

#include <gtest/gtest.h>

#include <QCoreApplication>

#include "core/site/TDataModule1.h"
#include "core/site/events/AlarmedDevices.h"
#include "support/TestServer.h"
#include "support/ToldShell.h"
#include "support/Waiting.h"

namespace {

struct PendingAlarmsTest : testing::Test {
  TestDatabase database;
  ToldShell shell;
  TDataModule1 site{*database, shell};
  PendingAlarms& alarms = site.alarms;

  // Returns the number the log gave the event, by which it is acknowledged later. Time and text
  // are the same for each alarm, so only number, panel, device and type tell them apart.
  int alarm(int panel, int device, RecordType type = RecordType::Input) {
    return site.events.append({{"DROVANTEERNO", panel},
                               {"DEVNO", device},
                               {"DEVTYPE", int(type)},
                               {"ALARMDATE", QDateTime(QDate(2026, 3, 9), QTime(7, 5))},
                               {"ALARMDETAILS", "Window broken"},
                               {"DATA1", 5}},
                              true);
  }
  Rows queue() { return database->rows("CMDQUE", {1}); }
};

TEST_F(PendingAlarmsTest, AcknowledgingLogsTheResponseAndAsksThePanelToResetTheInput) {
  site.session.OperatorName = "Guard";
  const int number = alarm(3, 12);
  alarms.storeResponse(1, number, {}, "Guard sent");
  // No alarm has the number 4711. It is passed over and adds neither a log row nor a command.
  alarms.acknowledge({number, 4711}, true);

  EXPECT_TRUE(alarms.isEmpty());
  const Rows log = database->rows("ALARM", {1});
  // Rows come newest first: log[0] is the response that acknowledging adds, log[1] the alarm
  // itself, which stays and carries the action too.
  ASSERT_EQ(log.size(), 2u);
  EXPECT_EQ(log[0].text("ALARMDETAILS"), "Alarm Response (09/03/2026 07:05:00) : Window broken");
  EXPECT_EQ(log[0].text("USERNAME"), "GUARD");
  EXPECT_EQ(log[0].text("ACTION"), "Guard sent");
  EXPECT_EQ(log[0].integer("DATA1"), 5);
  EXPECT_GT(log[0].dateTime("ALARMDATE"), log[1].dateTime("ALARMDATE"));
  EXPECT_EQ(log[1].text("ACTION"), "Guard sent");

  ASSERT_EQ(queue().size(), 1u);
  EXPECT_EQ(queue()[0].integer("REQTYPE"), int(RequestType::ResetAcknowledge));
  EXPECT_EQ(queue()[0].integer("DEVSTRTNO"), 12);
}

TEST_F(PendingAlarmsTest, OnlyInputsThatTheModelHasAreResetAndEachOnce) {
  database->insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"NODETYPE", 1}});
  // Panel 1 is a V8 by its node type 1 and keeps input 256 but not 257. Panel 2 has no row, counts
  // as node type 2 and keeps 257, but neither 1009 nor 0. The door needs no reset, and the second
  // alarm of input 256 adds no second command.
  const std::vector<int> all{alarm(1, 256),  alarm(1, 257), alarm(2, 257),
                             alarm(2, 1009), alarm(2, 0),   alarm(2, 4, RecordType::Door),
                             alarm(1, 256)};
  alarms.acknowledge(all, true);
  std::vector<std::pair<int, int>> reset;
  for (const Row& row : queue()) reset.emplace_back(row.integer("DROVANO"), row.integer("DEVSTRTNO"));
  EXPECT_EQ(reset, (std::vector<std::pair<int, int>>{{1, 256}, {2, 257}}));
}

TEST_F(PendingAlarmsTest, DeviceStaysPendingWhileItHasAnotherAlarm) {
  const int first = alarm(3, 12);
  const int second = alarm(3, 12);
  alarms.acknowledge({first}, false);
  EXPECT_EQ(firstAlarmOf(site, {3, 12, int(RecordType::Input)}), second);
  // The type belongs to the key, so door 12 isn't input 12; 0 means that nothing is pending.
  EXPECT_EQ(firstAlarmOf(site, {3, 12, int(RecordType::Door)}), 0);
  alarms.acknowledge({second}, false);
  EXPECT_EQ(firstAlarmOf(site, {3, 12, int(RecordType::Input)}), 0);
}

TEST_F(PendingAlarmsTest, TellsNewAlarmsFromOnesThatWentAway) {
  int added = 0;
  QObject::connect(&alarms, &PendingAlarms::added, [&] { ++added; });
  alarms.refresh();
  EXPECT_EQ(added, 0);
  const int first = alarm(3, 12);
  const int second = alarm(3, 13);
  alarms.refresh();
  // Two new alarms found by one refresh are announced once.
  EXPECT_EQ(added, 1);
  alarms.acknowledge({second}, false);
  EXPECT_EQ(added, 1);
  // This brings the count back to the 2 it had at the last signal, so the count alone couldn't
  // tell that an alarm is new.
  alarm(3, 14);
  alarms.refresh();
  EXPECT_EQ(added, 2);
  EXPECT_EQ(alarms.count(), 2);
  EXPECT_EQ(alarms.numbers().back(), first);
}

TEST_F(PendingAlarmsTest, AnAlarmStaysNewWhileAWindowFailsToShowIt) {
  int added = 0;
  bool isServerAway = true;
  QObject::connect(&alarms, &PendingAlarms::changed, [&] {
    if (isServerAway) throw DatabaseError(DatabaseError::Kind::NoAnswer, "The server is gone");
  });
  QObject::connect(&alarms, &PendingAlarms::added, [&] { ++added; });
  alarm(3, 12);
  // The exception of the slot passes through refresh(). If the alarm counted as known from then
  // on, nobody would ever be told of it.
  EXPECT_THROW(alarms.refresh(), DatabaseError);
  isServerAway = false;
  alarms.refresh();
  EXPECT_EQ(added, 1);
}

TEST_F(PendingAlarmsTest, ChangesOfOtherRecordsHideNoNewAlarm) {
  int added = 0;
  QObject::connect(&alarms, &PendingAlarms::added, [&] { ++added; });
  const int dealtWith = alarm(3, 12);
  alarms.refresh();
  alarm(3, 13);
  site.refresh.Send();
  QCoreApplication::processEvents();
  // This changes the list while the alarm of input 13 is still unannounced. It must not pass for
  // known, so the next refresh raises the signal a second time.
  alarms.acknowledge({dealtWith}, false);
  EXPECT_EQ(added, 1);
  alarms.refresh();
  EXPECT_EQ(added, 2);
}

TEST_F(PendingAlarmsTest, OthersAreStoredWhileThousandsAreAcknowledged) {
  constexpr int kAlarms = 5000, kInputs = 50;
  {
    Transaction transaction(*database);
    for (int i = 0; i < kAlarms; ++i) alarm(3, 1 + i % kInputs);
    transaction.commit();
  }
  alarms.refresh();
  bool isDone = false;
  alarms.acknowledge(alarms.numbers(), true, [&] { isDone = true; });
  // acknowledge() returns before the work is done. The alarm stored now falls between its steps
  // and must stay pending.
  EXPECT_FALSE(isDone);
  const int late = alarm(4, 1);
  ASSERT_TRUE(comesTrue([&] { return isDone; }));
  EXPECT_EQ(alarms.count(), 1);
  EXPECT_EQ(alarms.newest(), late);
  // 5000 alarms, 5000 responses and the late one make 10,001 rows. The 50 inputs had 100 alarms
  // each but get one reset each.
  EXPECT_EQ(database->rows("ALARM", {1}).size(), 2u * kAlarms + 1);
  EXPECT_EQ(queue().size(), size_t(kInputs));
}

// Until they are gone no other alarm is stored, and each statement may take long.
TEST(PendingAlarmsOnServer, ManyAreAcknowledgedWithFewStatements) {
  constexpr int kAlarms = 230;
  TestServer server;
  TMyDatabase database(server.alias());
  ToldShell shell;
  TDataModule1 site(database, shell);
  std::vector<int> numbers;
  {
    Transaction transaction(database);
    for (int input = 1; input <= kAlarms; ++input)
      numbers.push_back(site.events.append(
          {{"DROVANTEERNO", 3}, {"DEVNO", input}, {"DEVTYPE", 0}, {"ALARMDETAILS", QString::number(input)}}, true));
    transaction.commit();
  }
  int statements = 0;
  QObject::connect(&database, &TMyDatabase::written, &site.refresh, [&] { ++statements; });
  site.alarms.acknowledge(numbers, true);
  ASSERT_TRUE(comesTrue([&] { return site.alarms.isEmpty(); }));
  // Fewer than 46 statements have to write 230 responses and 230 commands, so rows must be written
  // many at a time.
  EXPECT_LT(statements, kAlarms / 5);
  EXPECT_EQ(site.queue.count(1), kAlarms);
  const Rows log = database.rows("ALARM", {1});  // the newest first
  ASSERT_EQ(log.size(), 2 * kAlarms);
  // The responses keep the order of the alarms, and numbers count downwards: row 0 answers input
  // 230 and has number -460, row 229 answers input 1 and has -231.
  for (int i = 0; i < kAlarms; ++i) {
    EXPECT_TRUE(log[size_t(i)].text("ALARMDETAILS").endsWith(" : " + QString::number(kAlarms - i)));
    EXPECT_EQ(log[size_t(i)].integer("ALARMNUMBER"), i - 2 * kAlarms);
  }
}

}  // namespace
