/*
 * Checks how events are numbered, worded and announced. New events get negative numbers that fall
 * from -1 in each system separately. The signal for an alarm has to wait for the commit, and two
 * connections writing at once may neither lose an event nor use a number twice.
 */
#include "core/site/events/EventLog.h"

#include <gtest/gtest.h>

#include <QSignalSpy>
#include <QThread>

#include "core/site/TDataModule1.h"
#include "support/TestDatabase.h"
#include "support/ToldShell.h"

namespace {

struct EventLogTest : testing::Test {
  TestDatabase database;
  ToldShell shell;
  TDataModule1 site{*database, shell};
  // Refers into site, so it has to stay declared after it.
  EventLog& events = site.events;

  QString text(int number) { return database->find("ALARM", {1, number})->text("ALARMDETAILS"); }
};

TEST_F(EventLogTest, NumbersFallInEverySystemByItself) {
  EXPECT_EQ(events.AddSystemEvent("Logged in"), -1);
  EXPECT_EQ(events.append({{"SYSTEMNO", 2}, {"ALARMDETAILS", "Elsewhere"}}), -1);
  EXPECT_EQ(events.AddInternalEvent(RecordType::User, 300, "Changed"), -2);
  const Row event = database->find("ALARM", {1, -2}).value();
  // The number is split into two bytes: 300 = 1 * 256 + 44, low byte in DATA5 and high byte in
  // DATA6.
  EXPECT_EQ(event.integer("DATA5"), 44);
  EXPECT_EQ(event.integer("DATA6"), 1);
}

TEST_F(EventLogTest, OperatorEventsNameTheirPanel) {
  database->insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 5}, {"DESCRIPTION", "Lobby"}});
  EXPECT_EQ(text(events.AddOperatorEvent(0, "MODEM BUSY")), "MODEM BUSY");
  EXPECT_EQ(text(events.AddOperatorEvent(5, "MODEM BUSY")), "DrovaNo 5 (Lobby) - MODEM BUSY");
  EXPECT_EQ(text(events.AddOperatorEvent(6, "MODEM BUSY")), "DrovaNo 6 - MODEM BUSY");
}

TEST_F(EventLogTest, AnAlarmIsNewsOnlyWhenItIsOnDisk) {
  QSignalSpy alarms(&events, &EventLog::stored);
  {
    Transaction transaction(*database);
    // The transaction ends without a commit, so this alarm may never be announced, not even by the
    // later commit.
    events.AddInternalAlarm("Undone");
  }
  EXPECT_EQ(alarms.size(), 0);
  Transaction transaction(*database);
  const int number = events.AddInternalAlarm("Disk full");
  EXPECT_EQ(alarms.size(), 0);
  transaction.commit();
  ASSERT_EQ(alarms.size(), 1);
  EXPECT_EQ(alarms[0][1], number);
  EXPECT_EQ(database->find("ALARMAC", {1, number})->integer("DEVTYPE"), -1);
}

TEST_F(EventLogTest, TwoProgramsAtOnceLoseNoEventAndShareNoNumber) {
  constexpr int kEvents = 40;
  const auto store = [this] {
    // Each thread opens its own connection, because a Qt database connection may be used only in
    // the thread that made it.
    TMyDatabase connection(database.alias());
    ToldShell told;
    TDataModule1 program(connection, told);
    for (int stored = 0; stored < kEvents;) {
      try {
        Transaction transaction(connection);  // as the engine does it, with what else belongs to the event
        program.events.AddSystemEvent("Event");
        transaction.commit();
        // Counted only after the commit. When the database is busy, the transaction is undone as
        // the exception leaves the block, and the loop tries the same event again.
        ++stored;
      } catch (const DatabaseError& error) {  // on a slow disk; the panel then sends the event again
        if (error.kind() != DatabaseError::Kind::Busy) throw;
      }
    }
  };
  const std::unique_ptr<QThread> other(QThread::create(store));
  other->start();
  store();
  other->wait();
  EXPECT_EQ(database->rows("ALARM", {1}).size(), 2 * kEvents);
  // With 80 rows and -80 as the lowest number, the numbers have no gaps.
  EXPECT_EQ(database->rows("ALARM", {1}).front().integer("ALARMNUMBER"), -2 * kEvents);
}

}  // namespace
