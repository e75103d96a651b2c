/*
 * Stores panel events through the event store and checks what ends up in the log (ALARM), among
 * the open alarms (ALARMAC) and in the users' last passages. New events get ever lower negative
 * numbers, so lists ordered by number begin with the newest. The tests cover a full disk, shared
 * commits, repetitions after a restart, the size limit of the log, and passages told late or by
 * wrong clocks. A new EventStore on the same database plays the part of a restarted program. The
 * last test does this on a real server that is paused in the middle of a commit.
 */
#include "panel/engine/events/EventStore.h"

#include <gmock/gmock.h>

#include <thread>

#include "base/ByteWriter.h"
#include "base/PanelTime.h"
#include "core/site/TDataModule1.h"
#include "support/TestServer.h"
#include "support/ToldShell.h"
#include "support/Waiting.h"

namespace {

// Size limits are given as multiples of this, so a limit of 5 * kEventBytes leaves room for five
// events.
constexpr int kEventBytes = 340;

class EventStoreTest : public testing::Test {
 protected:
  // With 0 no full disk is reported, which would otherwise add an alarm and shift the numbers.
  // Tests that want a full disk save 100 instead.
  EventStoreTest() {
    database_->execute("CONFIG", R"(UPDATE "CONFIG" SET "DATA" = '0' WHERE "DESCRIPTION" = 'DiskFree')");
  }

  // Four bytes of time, type 0 and the input. The time is the same in every call, so storing one
  // input twice gives two identical records, just as when a panel repeats itself.
  bool store(EventStore& store, int input) {
    return store.StoreEvent(1, QByteArray::fromHex("65C4D67300") + char(input));
  }
  // The oldest event is the last in the list, because the numbers go down: after three events it
  // is -3, -2, -1.
  QList<int> numbers(const QString& table) {
    QList<int> numbers;
    for (const Row& row : database_->rows(table, {1})) numbers += row.integer("ALARMNUMBER");
    return numbers;
  }

  TestDatabase database_;
  ToldShell shell_;
  TDataModule1 site_{*database_, shell_};
};

TEST_F(EventStoreTest, AFullDiskIsToldOnceAfterEachLoadOfThePreferences) {
  TMorvaPreferences{.DiskFree = 100}.Save(*database_);
  for (const bool loads : {true, false, true}) {
    if (loads) site_.preferences.Load(*database_);
    database_->remove("ALARM", {});
    database_->remove("ALARMAC", {});
    QObject listener;
    int alarms = 0;
    // The listener lives for one turn of the loop, and the connection ends with it, so the count
    // starts afresh each time.
    QObject::connect(&site_.events, &EventLog::stored, &listener, [&](int, int, bool isAlarm) { alarms += isAlarm; });
    SharedCommit commits(site_.database);
    EventStore events(site_, commits, 1000 * kEventBytes);
    ASSERT_TRUE(store(events, 1));
    // After a load there are two alarms, the event and the word on the disk. Without a load the
    // word has already been given, and only the event is left.
    EXPECT_EQ(alarms, loads ? 2 : 1);
  }
}

TEST_F(EventStoreTest, AFullDiskIsToldAgainWhenTheFirstWordWasNotStored) {
  TMorvaPreferences{.DiskFree = 100}.Save(*database_);
  site_.preferences.Load(*database_);
  SharedCommit commits(site_.database);
  {
    EventStore events(site_, commits, 1000 * kEventBytes);
    // This transaction is not committed and ends with the block, which takes back the event and
    // the word on the disk along with it. Only then can the second store show that the word is
    // given again, without the preferences being loaded anew.
    Transaction refused(*database_);
    ASSERT_TRUE(store(events, 1));
  }
  EventStore events(site_, commits, 1000 * kEventBytes);
  ASSERT_TRUE(store(events, 1));
  EXPECT_EQ(numbers("ALARMAC").size(), 2);
}

TEST_F(EventStoreTest, TheAlarmsOfATurnShareOneCommitAndAreToldAfterIt) {
  SharedCommit commits(site_.database);
  EventStore events(site_, commits, 1000 * kEventBytes);
  QString order;
  const QObject listener;
  QObject::connect(&site_.events, &EventLog::stored, &listener, [&] { order += "told "; });
  QObject::connect(&*database_, &TMyDatabase::committed, &listener, [&] { order += "commit "; });
  commits.beginTurn();
  for (int input = 1; input <= 3; ++input) ASSERT_TRUE(store(events, input));
  // Until the turn ends there must be neither a commit nor a message, or a window could hear of an
  // alarm that is not yet in the database.
  EXPECT_EQ(order, "");
  commits.endTurn();
  EXPECT_EQ(order.count("commit"), 1);
  EXPECT_EQ(order.count("told"), 3);
}

TEST_F(EventStoreTest, AnAlarmCountsAsStoredThoughTheWindowThatHearsOfItFails) {
  // Throws from the call by which the shell hears of a new alarm, at a point where the alarm
  // itself is already stored.
  struct : ToldShell {
    void ResetAlarmNotify() override { throw DatabaseError(DatabaseError::Kind::NoAnswer, "The server is gone"); }
  } shell;
  TDataModule1 site(*database_, shell);
  SharedCommit commits(site.database);
  EventStore events(site, commits, 1000 * kEventBytes);
  EXPECT_TRUE(store(events, 1)) << "or the panel sends it again";
  EXPECT_EQ(numbers("ALARM"), QList{-1});
}

TEST_F(EventStoreTest, AfterARestartOnlyAPanelsLastEventIsTakenForARepetition) {
  SharedCommit commits(site_.database);
  // Plays a restart: a new store expects repetitions, logs its own event and then gets the inputs.
  // It returns how many of these were added, so the one own event is subtracted.
  const auto addedAfterRestart = [&](const QList<int>& inputs) {
    const qsizetype before = numbers("ALARM").size();
    EventStore events(site_, commits, 1000 * kEventBytes);
    events.expectRepetitions();
    events.storeOwnEvent(1, QByteArray::fromHex("65C4D673FFC9"));  // it is back
    for (const int input : inputs) EXPECT_TRUE(store(events, input));
    return numbers("ALARM").size() - before - 1;
  };
  // After 1 and 2, a single 2 repeats the last event and adds nothing. In the second 1, 2 the 1
  // differs from the last event, which was 2, so it is new, and so is the 2 that follows it.
  EXPECT_EQ(addedAfterRestart({1, 2}), 2);
  EXPECT_EQ(addedAfterRestart({2}), 0);
  EXPECT_EQ(addedAfterRestart({2, 2}), 1) << "the second follows a confirmation";
  EXPECT_EQ(addedAfterRestart({1, 2}), 2);
  // The last entry is the oldest open alarm, not the one that the panel is about to repeat.
  site_.alarms.acknowledge({numbers("ALARMAC").last()}, false);
  EXPECT_EQ(addedAfterRestart({2}), 0) << "another alarm has been dealt with";
  database_->insert("INPUTS", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"DEVICENO", 2}, {"DESCRIPTION", "Window"}});
  EXPECT_EQ(addedAfterRestart({2}), 0) << "its text is another one now";
  // With no alarm open any more, the same record counts as a new event.
  database_->remove("ALARMAC", {1});
  EXPECT_EQ(addedAfterRestart({2}), 1) << "an alarm that has been dealt with";
}

TEST_F(EventStoreTest, AFullDiskPushesOutNoAlarmOfTheLastDay) {
  TMorvaPreferences{.DiskFree = 100}.Save(*database_);
  SharedCommit commits(site_.database);
  EventStore events(site_, commits, 1000 * kEventBytes);
  for (int input = 1; input <= 2; ++input) ASSERT_TRUE(store(events, input));
  // Two inputs and the word on the full disk make three alarms, and all of them stay because they
  // are of today.
  EXPECT_EQ(numbers("ALARMAC"), (QList<int>{-3, -2, -1}));
  // Once the oldest alarm is two days old, the next event may push it out, and -1 is gone from the
  // log.
  database_->update("ALARMAC", {1, -1}, {{"ALARMDATE", QDateTime::currentDateTime().addDays(-2)}});
  ASSERT_TRUE(store(events, 3));
  EXPECT_EQ(numbers("ALARM"), (QList<int>{-4, -3, -2}));
}

TEST_F(EventStoreTest, APassageThatAPanelKeptDoesNotTakeAUserBack) {
  // A passage with the type left out is of type 147, which leads into a region; 146 does not.
  struct Passage {
    int panel, minutesAgo, type = 147;
  };
  constexpr int kReturned = 2, kReturnedToo = 4, kWithoutRegion = 146;
  // Each case holds two passages in the order in which they arrive, whether the second one sets
  // the region, and the panel that must stand as the last one. In the first case panel 1 tells of
  // 5 minutes ago and panel 2, just returned, of 30 minutes ago, so region 3 and panel 1 remain.
  // In the last case region and door part: the region comes from the second passage, the door from
  // the newer first one.
  const std::tuple<Passage, Passage, bool, int, const char*> cases[] = {
      {{1, 5}, {kReturned, 30}, false, 1, "he has gone on"},
      {{kReturnedToo, 30}, {kReturned, 5}, true, kReturned, "it is the newer one"},
      {{kReturnedToo, 5}, {kReturned, 30}, false, kReturnedToo, "it is the older one"},
      {{1, 5}, {3, 60}, true, 3, "told at once, by a slow clock"},
      {{1, 60}, {kReturned, 5}, false, 1, "the first was told at once, by a slow clock"},
      {{kReturned, 5}, {kReturned, 60}, true, kReturned, "the clock was set back"},
      {{1, 5, kWithoutRegion}, {kReturned, 30}, true, 1, "the newer door leads to no region"}};
  // Runs the cases twice. Without a record in USERS, the passage of user 7 is kept in PASSAGES,
  // under the same rules.
  for (const char* table : {"USERS", "PASSAGES"})
    for (const auto& [first, second, counts, lastDoor, why] : cases) {
      for (const char* old : {"USERS", "PASSAGES"}) database_->remove(old, {1});
      if (table == QString("USERS")) database_->insert(table, {{"SYSTEMNO", 1}, {"DEVICENO", 7}});
      SharedCommit commits(site_.database);
      EventStore events(site_, commits, 1000 * kEventBytes);
      const auto enter = [&](const Passage& passage, int region) {
        const quint32 stamp = EncodePanelTime1990(QDateTime::currentDateTime().addSecs(-60 * passage.minutesAgo));
        return events.StoreEvent(
            passage.panel,
            ByteWriter().number(stamp, 4).byte(passage.type).byte(17).byte(region).byte(0).word(7).data());
      };
      // Only panels 2 and 4 have been away. Panels 1 and 3 count as telling at once, so an old
      // time from them means a slow clock.
      for (const int panel : {kReturned, kReturnedToo}) events.panelReturned(panel);
      ASSERT_TRUE(enter(first, 3) && enter(second, 4));
      const Row user = *database_->find(table, {1, 7});
      EXPECT_EQ(user.integer("LSTDR_REGION"), counts ? 4 : 3) << table << ": " << why;
      EXPECT_EQ(user.integer("LST_DROVA"), lastDoor) << table << ": " << why;
    }
}

// The muster list goes by it.
TEST_F(EventStoreTest, APassageHasTheTimeOfThisComputerWhereThePanelsClockIsWrong) {
  database_->insert("USERS", {{"SYSTEMNO", 1}, {"DEVICENO", 7}});
  constexpr int kMinute = 60;
  // The clock is 90 minutes slow, right or 90 minutes fast, and the passage is told at once or
  // half an hour late.
  for (const int ahead : {-90 * kMinute, 0, 90 * kMinute})
    for (const int ago : {0, 30 * kMinute}) {
      SharedCommit commits(site_.database);
      EventStore events(site_, commits, 1000 * kEventBytes);
      const QDateTime moment = QDateTime::currentDateTime().addSecs(-ago);
      // A passage told late is plausible only from a panel that was away; from another one the old
      // time would be put down to its clock.
      if (ago > 0) events.panelReturned(1);
      events.clockShows(1, QDateTime::currentDateTime().addSecs(ahead));
      // The stamp has the same error as the clock. For 90 minutes fast and 30 minutes ago it reads
      // 60 minutes ahead; less the 90 that clockShows reveals, this gives 30 minutes ago again.
      const quint32 stamp = EncodePanelTime1990(moment.addSecs(ahead));
      ASSERT_TRUE(events.StoreEvent(1, ByteWriter().number(stamp, 4).byte(147).byte(17).word(3).word(7).data()));
      const Row user = *database_->find("USERS", {1, 7});
      for (const char* field : {"LSTDR_TIME", "LSTDR_HEARD"})
        EXPECT_LT(std::abs(user.dateTime(field).secsTo(moment)), kMinute) << field << ' ' << ahead << ' ' << ago;
    }
}

// As when summer time has ended, and nobody has set the panels' clocks yet.
TEST_F(EventStoreTest, WrongClocksTakeNobodyBack) {
  database_->insert("USERS", {{"SYSTEMNO", 1}, {"DEVICENO", 7}});
  // Errors of the two panels' clocks in minutes, the first for panel 1 and the second for panel 2.
  for (const auto& [firstAhead, secondAhead] : {std::pair(60, 60), {-60, -60}, {2, 0}, {-90, 0}, {0, 45}, {0, -45}}) {
    SharedCommit commits(site_.database);
    EventStore events(site_, commits, 1000 * kEventBytes);
    // Sends a passage of user 7 as the panel's own clock would stamp it, minutes from now plus the
    // clock's error, and returns the region that the user is in afterwards.
    const auto regionAfter = [&](int panel, int region, int minutes) {
      const int ahead = panel == 1 ? firstAhead : secondAhead;
      const quint32 stamp = EncodePanelTime1990(QDateTime::currentDateTime().addSecs(60 * (minutes + ahead)));
      EXPECT_TRUE(
          events.StoreEvent(panel, ByteWriter().number(stamp, 4).byte(147).byte(17).word(region).word(7).data()));
      return database_->find("USERS", {1, 7})->integer("LSTDR_REGION");
    };
    // Puts the user back into region 0, as the pair before has left him in region 4.
    EXPECT_EQ(regionAfter(2, 0, 0), 0);
    EXPECT_EQ(regionAfter(1, 3, 0), 3);
    events.panelReturned(2);
    events.clockShows(2, QDateTime::currentDateTime().addSecs(60 * secondAhead));
    // Panel 2 tells of a passage from half an hour ago after panel 1 has told of a later one, so
    // region 3 must stay whatever the clocks say.
    EXPECT_EQ(regionAfter(2, 0, -30), 3) << firstAhead << ' ' << secondAhead;
    // One minute ahead makes this passage newer beyond doubt, so it counts.
    EXPECT_EQ(regionAfter(2, 4, 1), 4) << firstAhead << ' ' << secondAhead;
  }
}

// On a busy line its clock may be known late.
TEST_F(EventStoreTest, APanelThatTellsItsClockLateTakesNobodyBack) {
  // A returned panel counts as having caught up once it has paused for this long. The short time
  // keeps the test quick.
  constexpr std::chrono::milliseconds kPause(100);
  database_->insert("USERS", {{"SYSTEMNO", 1}, {"DEVICENO", 7}});
  SharedCommit commits(site_.database);
  EventStore events(site_, commits, 1000 * kEventBytes, LatePassages(kPause));
  events.panelReturned(1);
  for (const int region : {3, 4}) {
    const quint32 stamp = EncodePanelTime1990(QDateTime::currentDateTime());
    ASSERT_TRUE(events.StoreEvent(1, ByteWriter().number(stamp, 4).byte(147).byte(17).word(region).word(7).data()));
    // Region 4 is told only after the panel has caught up from region 3, so the two passages fall
    // into different phases.
    ASSERT_TRUE(comesTrue([&] { return !events.isCatchingUp(1); }));
  }
  // Learning the clock now may correct the times of the earlier passages, but it must not bring
  // region 3 back.
  events.clockShows(1, QDateTime::currentDateTime());
  EXPECT_EQ(database_->find("USERS", {1, 7})->integer("LSTDR_REGION"), 4);
}

TEST_F(EventStoreTest, PanelsWhoseClocksAreRightTakeNobodyBackWhenTheyTellThem) {
  constexpr int kIntoRegion = 147, kWithoutRegion = 146;
  database_->insert("USERS", {{"SYSTEMNO", 1}, {"DEVICENO", 7}});
  SharedCommit commits(site_.database);
  EventStore events(site_, commits, 1000 * kEventBytes);
  for (const int panel : {1, 2}) events.panelReturned(panel);
  const auto passes = [&](int panel, int minutesAgo, int type, int region) {
    const quint32 stamp = EncodePanelTime1990(QDateTime::currentDateTime().addSecs(-60 * minutesAgo));
    return events.StoreEvent(panel, ByteWriter().number(stamp, 4).byte(type).byte(17).word(region).word(7).data());
  };
  // Arrival differs from the order of time: region 5 is 20 minutes old, region 3 is 30 minutes old
  // and the passage without a region is the newest. By region, 5 is therefore the last one.
  ASSERT_TRUE(passes(2, 20, kIntoRegion, 5) && passes(1, 30, kIntoRegion, 3) && passes(1, 10, kWithoutRegion, 0));
  // When the clocks prove right, the passages are weighed again, and neither of them may bring
  // back region 3 or clear region 5.
  for (const int panel : {2, 1}) events.clockShows(panel, QDateTime::currentDateTime());
  EXPECT_EQ(database_->find("USERS", {1, 7})->integer("LSTDR_REGION"), 5);
}

// News don't keep it from having caught up, however fast they come.
TEST(LatePassagesTest, APanelThatWasAwayCatchesUpUntilItTellsNews) {
  constexpr std::chrono::milliseconds kPause(300);
  LatePassages passages(kPause);
  const auto isCatchingUpAfter = [&](int minutesAgo) {
    passages.reported(1, QDateTime::currentDateTime().addSecs(-60 * minutesAgo));
    return passages.isCatchingUp(1);
  };
  EXPECT_FALSE(isCatchingUpAfter(30)) << "it was never away, so its clock is slow";
  passages.panelReturned(1);
  // The clock is 10 minutes slow, so a passage stamped 10 minutes ago has just happened, while one
  // stamped 30 minutes ago is really 20 minutes old.
  passages.clockShows(1, QDateTime::currentDateTime().addSecs(-60 * 10));
  // Where this program stands still for long, the panel has paused.
  for (QDeadlineTimer end(3 * kPause), pause(kPause); !end.hasExpired() && !pause.hasExpired(); QThread::msleep(10)) {
    // Old passages every 10 ms for up to three pauses keep the panel catching up, as each of them
    // starts the pause again. If this thread stalls for longer than a pause, the panel may rightly
    // count as done, and the test lets that pass.
    ASSERT_TRUE(isCatchingUpAfter(30) || pause.hasExpired());
    pause.setRemainingTime(kPause);
  }
  // From here on the reports are news. They keep coming while this waits, yet the pause must run
  // out all the same.
  EXPECT_TRUE(comesTrue([&] { return !isCatchingUpAfter(10); }));
}

TEST_F(EventStoreTest, ACardThatWasTurnedAwayWhileThePanelWasAwayIsNotTaught) {
  // The teaching device is 17, the same door that the card events below end with.
  database_->insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"KVZTEACHDEVICE", 17}, {"NODETYPE", 2}});
  shell_.teaches = true;
  SharedCommit commits(site_.database);
  EventStore events(site_, commits, 1000 * kEventBytes);
  events.panelReturned(1);
  const auto taughtAfter = [&](int minutesAgo) {
    constexpr int kUnknownCard = 75;
    const quint32 stamp = EncodePanelTime1990(QDateTime::currentDateTime().addSecs(-60 * minutesAgo));
    const QByteArray card = QByteArray::fromHex("0600AC020000");
    EXPECT_TRUE(events.StoreEvent(1, ByteWriter().number(stamp, 4).byte(kUnknownCard).bytes(card).byte(17).data()));
    return shell_.said.filter("taught: ").size();
  };
  // A card from half an hour ago was shown while the panel was away, so it is not taught. The same
  // card shown now is.
  EXPECT_EQ(taughtAfter(30), 0);
  EXPECT_EQ(taughtAfter(0), 1);
}

TEST_F(EventStoreTest, ARestartForgetsNobodyWhoHasGoneOn) {
  database_->insert("USERS", {{"SYSTEMNO", 1}, {"DEVICENO", 7}});
  // Each call builds its own store, so what is known of earlier passages has to come from the
  // database.
  const auto enter = [&](int panel, int minutesAgo, int region) {
    SharedCommit commits(site_.database);
    EventStore events(site_, commits, 1000 * kEventBytes);
    events.panelReturned(panel);
    const quint32 stamp = EncodePanelTime1990(QDateTime::currentDateTime().addSecs(-60 * minutesAgo));
    EXPECT_TRUE(
        events.StoreEvent(panel, ByteWriter().number(stamp, 4).byte(149).byte(17).byte(region).byte(0).word(7).data()));
    return database_->find("USERS", {1, 7})->integer("LSTDR_REGION");
  };
  // Makes the passages alarms too, so that there is something to acknowledge further down.
  database_->update("ALARMCD", {149, 0, 0}, {{"ISALARM", "T"}});
  EXPECT_EQ(enter(1, 40, 3), 3);
  // 50 minutes ago is older than the 40 of the first passage, so region 3 stays even though a new
  // store is at work.
  EXPECT_EQ(enter(2, 50, 4), 3);
  site_.alarms.acknowledge({-1, -2}, false);  // which is logged with the time of now
  // The acknowledgements bear the present time but are no passages. If they were taken for one,
  // this passage of 30 minutes ago would seem too old.
  EXPECT_EQ(enter(2, 30, 5), 5);
}

// But for the one that an operator is dealing with.
TEST_F(EventStoreTest, TheOldestEventsMakeRoom) {
  SharedCommit commits(site_.database);
  EventStore events(site_, commits, 5 * kEventBytes);
  for (int input = 1; input <= 8; ++input) ASSERT_TRUE(store(events, input));
  // Eight events with room for five leave -8 to -4; -1 to -3 have gone from the log and from the
  // open alarms alike.
  EXPECT_EQ(numbers("ALARM"), (QList<int>{-8, -7, -6, -5, -4}));
  EXPECT_EQ(numbers("ALARMAC"), numbers("ALARM"));
  site_.alarms.setCurrent(-4);
  ASSERT_TRUE(store(events, 9));
  // The current alarm is spared, so the log holds six events for the moment.
  EXPECT_EQ(numbers("ALARM"), (QList<int>{-9, -8, -7, -6, -5, -4}));
  database_->remove("ALARMAC", {1, -4});
  ASSERT_TRUE(store(events, 10));
  // With -4 no longer open, it goes at the next event, and -5 is now the oldest.
  EXPECT_EQ(numbers("ALARM").last(), -5) << "he has dealt with it";
}

TEST_F(EventStoreTest, APurgeOfAFullLogLeavesRoomForTheAlarmsThatItSpares) {
  SharedCommit commits(site_.database);
  EventStore events(site_, commits, 5 * kEventBytes);
  for (int input = 1; input <= 6; ++input) ASSERT_TRUE(store(events, input));
  // These two are no longer open, but they remain in the log until the purge below.
  for (const int answered : {-4, -5}) database_->remove("ALARMAC", {1, answered});
  ASSERT_TRUE(store(events, 7));
  ASSERT_EQ(numbers("ALARM"), (QList<int>{-7, -6, -5, -4, -3}));
  // Leaves -7, -6 and -3, which makes room for two more events before anything has to go.
  for (const int purged : {-4, -5}) database_->remove("ALARM", {1, purged});
  for (int input = 8; input <= 9; ++input) ASSERT_TRUE(store(events, input));
  // The open alarm -3 is still there, since five events fit. Only the tenth event pushes it out.
  EXPECT_EQ(numbers("ALARM"), (QList<int>{-9, -8, -7, -6, -3}));
  ASSERT_TRUE(store(events, 10));
  EXPECT_EQ(numbers("ALARM"), (QList<int>{-10, -9, -8, -7, -6})) << "it is full again";
}

// A repair may have lost them.
TEST_F(EventStoreTest, EventsAreStoredWithoutAnyPreferences) {
  // No preference is left, not even DiskFree, and the size limit must work all the same.
  database_->execute("CONFIG", R"(DELETE FROM "CONFIG" WHERE "ID" > 0)");
  SharedCommit commits(site_.database);
  EventStore events(site_, commits, 2 * kEventBytes);
  for (int input = 1; input <= 3; ++input) ASSERT_TRUE(store(events, input));
  EXPECT_EQ(numbers("ALARM"), (QList<int>{-3, -2}));
}

TEST_F(EventStoreTest, AnAlarmThatTheLogLostGoesBackIntoIt) {
  SharedCommit commits(site_.database);
  EventStore events(site_, commits, 1'000'000);
  ASSERT_TRUE(store(events, 1));
  // An open alarm without its counterpart in the log. It has the number that the next event would
  // otherwise get.
  database_->insert("ALARMAC", {{"SYSTEMNO", 1}, {"ALARMNUMBER", -2}, {"ALARMDETAILS", "Holdup"}});
  ASSERT_TRUE(store(events, 2));
  // The lost alarm goes back under its own number -2, and the new event takes -3 instead of
  // clashing with it.
  EXPECT_EQ(numbers("ALARM"), (QList<int>{-3, -2, -1}));
  EXPECT_EQ(database_->find("ALARM", {1, -2})->text("ALARMDETAILS"),
            "Alarm retrieved in fixing db corruption : Holdup");
  EXPECT_EQ(numbers("ALARMAC"), (QList<int>{-3, -2, -1}));
  EXPECT_EQ(shell_.said.filter("window: A conflict was detected").size(), 1);
}

TEST(EventStoreOnServer, AnEventWhoseCommitGotNoAnswerIsStoredOnce) {
  TestServer server;
  TMyDatabase database(server.alias());
  ToldShell shell;
  // As in the fixture above, which this test does without because it needs a database on a server.
  database.execute("CONFIG", R"(UPDATE "CONFIG" SET "DATA" = '0' WHERE "DESCRIPTION" = 'DiskFree')");
  TDataModule1 site(database, shell);
  SharedCommit commits(site.database);
  EventStore events(site, commits, 1'000'000);
  const QByteArray alarm = QByteArray::fromHex("65C4D6730001");
  // The alarm's commit dawdles, and the server is paused in the midst of it.
  database.execute("ALARM", R"(CREATE SEQUENCE "SLOW")");
  // Delays only the first commit that finds an open alarm. A sequence is not rolled back with its
  // transaction, so it gives 1 once and higher numbers afterwards, and later commits pass without
  // delay.
  database.execute("ALARM", R"(CREATE TRIGGER "DAWDLE" ON TRANSACTION COMMIT AS DECLARE "END" TIMESTAMP; BEGIN
                                 IF (NOT EXISTS (SELECT 1 FROM "ALARMAC")) THEN EXIT;
                                 IF (GEN_ID("SLOW", 1) > 1) THEN EXIT;
                                 "END" = DATEADD(4 SECOND TO CAST('NOW' AS TIMESTAMP));
                                 WHILE (CAST('NOW' AS TIMESTAMP) < "END") DO BEGIN END
                               END)");
  std::jthread pause;
  // The pause begins half a second after the alarm is written, well within the four seconds of its
  // commit. It runs in a thread of its own because this one is waiting for the server's answer.
  const auto pausing = QObject::connect(&database, &TMyDatabase::written, [&](const QString& table) {
    if (table != "ALARMAC") return;
    pause = std::jthread([&] {
      std::this_thread::sleep_for(std::chrono::milliseconds(500));
      server.pause();
    });
  });
  // Without an answer the event must not count as stored, so that the panel sends it again.
  EXPECT_FALSE(events.StoreEvent(1, alarm));
  // Otherwise the next attempt would pause the server once more.
  QObject::disconnect(pausing);
  // Resuming before the pause has taken place would leave the server paused for good.
  pause.join();
  server.resume();
  ASSERT_TRUE(comesTrue([&] { return events.StoreEvent(1, alarm); }));
  // Whichever way the unanswered commit ended, the repeated event must leave exactly one row.
  EXPECT_EQ(database.rows("ALARM", {1}).size(), 1u);
  // The panels are watched anew just when the server falls silent again.
  EventStore next(site, commits, 1'000'000);
  server.pause();
  // The store could not read the last events, but it has to remember that repetitions are expected
  // and make up for it when the server answers again.
  EXPECT_THROW(next.expectRepetitions(), DatabaseError);
  server.resume();
  ASSERT_TRUE(comesTrue([&] { return next.StoreEvent(1, alarm); }));
  EXPECT_EQ(database.rows("ALARM", {1}).size(), 1u);
}

}  // namespace
