/*
 * Breaks something around a running engine (its database, a panel, the line or the queue) and
 * checks what is stored, sent, confirmed and told in spite of it. The fixtures lay down rows and
 * simulated panels but leave the start to the test, so that a fault can be in place before the
 * first request. A test then acts through the queue, TCommand or the simulated panel, often from
 * inside the panel's heard signal, which is how it hits the moment when a request is on the line.
 * Effects come later than the calls that cause them, so the tests wait with comesTrue before they
 * judge.
 */
#include <gmock/gmock.h>

#include <QThread>

#include "RunningEngine.h"
#include "base/PanelTime.h"
#include "core/records/UserAccess.h"
#include "core/users/StoreUser.h"
#include "core/users/UserGroups.h"
#include "core/work/transfers/Requests.h"
#include "core/work/transfers/UserDownloads.h"

// What goes wrong must be seen, and must stop nothing else.

namespace {

using sim::Fault;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// The first byte is the input's number: 0x0C is 12.
const QByteArray kInput12 = QByteArray::fromHex("0C000100");
// Serves both as the command of a request that carries area records and as the key under which the
// simulated panel keeps them.
constexpr char kAreaCode = 0x31;

// A range of one area, always for panel 3, the one that both fixtures add. A test that needs
// another panel changes the field afterwards.
Command arm(int area) {
  return {.request = RequestType::Arm, .record = RecordType::Area, .panel = 3, .first = area, .last = area};
}

// A time has no field of its own in a command, so its 32-bit stamp travels in the range: the low
// half in first, the high half in last. A stamp of 0x12345678 gives first = 0x5678 (22136) and
// last = 0x1234 (4660). Both halves fit an int without a sign.
Command setClock(int panel, const QDateTime& time) {
  const quint32 stamp = EncodePanelTime1990(time);
  return {.request = RequestType::Download,
          .record = RecordType::Time,
          .panel = panel,
          .first = int(stamp & 0xFFFF),
          .last = int(stamp >> 16)};
}

// One panel, number 3, on a UDP port. The constructor doesn't start the engine, so a test can
// first plant rows, events or faults and then call start().
struct NetworkFaults : testing::Test, RunningEngine {
  NetworkFaults() {
    addUdpPort(1);
    addPanel(3, 1, DialStyle::Udp);
    line.repeatEventsEvery(30ms);
  }
  // A failed assertion in here leaves this function, not the test that called it.
  void start() {
    communications.start(1);
    ASSERT_TRUE(isSettled(3));
  }
  // Takes area 9 as the picture of an unarmed area and compares with it, so no test that uses this
  // may arm area 9.
  bool isArmed(int area) {
    return panel.devices().state(sim::Device::Area, area) != panel.devices().state(sim::Device::Area, 9);
  }
  // Here the INSERT itself fails, unlike with refuseCommitsAfter, where the failure comes at the
  // end of the transaction.
  void refuseEvents() {
    ASSERT_TRUE(QSqlQuery(database->connection())
                    .exec(R"(CREATE TRIGGER FULL BEFORE INSERT ON "ALARM" BEGIN SELECT RAISE(ABORT, 'full'); END)"));
  }
  // The statement succeeds, and the commit fails.
  void refuseCommitsAfter(const QString& change) {
    // The foreign key is deferred, so the row with -7, which has no counterpart in CONFIG, is
    // accepted at once and breaks the transaction when it commits. The change is spliced into the
    // trigger: "INSERT ON ALARM" makes every stored event spoil its own commit.
    for (const QString& sql :
         {QString("CREATE TABLE ORPHAN (ID INTEGER REFERENCES CONFIG DEFERRABLE INITIALLY DEFERRED)"),
          "CREATE TRIGGER FULL AFTER " + change + " BEGIN INSERT INTO ORPHAN VALUES (-7); END"})
      ASSERT_TRUE(QSqlQuery(database->connection()).exec(sql));
  }
  // Both ways of refusing name their trigger FULL, so this ends either of them, and a test can
  // have one at a time. The table ORPHAN stays behind, but nothing fills it without the trigger.
  void refuseNothing() { ASSERT_TRUE(QSqlQuery(database->connection()).exec("DROP TRIGGER FULL")); }

  // Must stay declared before the panel, whose reference is initialised from line.add().
  sim::UdpLine line;
  sim::SimulatedPanel& panel = line.add({.address = 3});
};

// Adds panel 4 on a port and an address of its own, so that one panel can fall silent while the
// other goes on, and user 7, whose place both panels can report.
struct UserOfTwoPanels : NetworkFaults {
  UserOfTwoPanels() {
    addUdpPort(2);
    addPanel(4, 2, DialStyle::Udp);
    otherLine.repeatEventsEvery(30ms);
    database->insert("USERS", {{"SYSTEMNO", 1}, {"DEVICENO", 7}});
  }

  // Comes before the reference below for the same reason as in the base. The separate address
  // keeps the two panels apart on the network.
  sim::UdpLine otherLine{loopback(3)};
  sim::SimulatedPanel& other = otherLine.add({.address = 4});
};

// Whichever kind floods in first, the other doesn't wait for its end.
TEST(UdpTurns, NeitherAnswersNorEventsWaitForTheOthers) {
  constexpr int kFlood = 40;
  // Sends 41 frames: 40 of one kind, then a single one of the other. With isStorm the 40 are
  // events and the last is an answer; without it, the other way round.
  for (const bool isStorm : {false, true}) {
    UdpSockets sockets{QHostAddress::LocalHost};
    UdpTransport transport({.udp = true}, sockets, loopback(2), QString::number(sim::freePort()));
    ASSERT_TRUE(transport.open());
    QList<bool> kinds;
    QObject::connect(&transport, &Transport::received, [&](const PanelFrame& frame) {
      kinds += isEvent(frame);
      // Makes handling slower than arriving, so that a backlog builds up in which the odd frame
      // could get stuck.
      QThread::msleep(2);  // the disk
    });
    QUdpSocket panel;
    ASSERT_TRUE(panel.bind(QHostAddress(loopback(2))));
    sim::PanelFrame event{.code = sim::PanelFrame::Data, .command = 0x0F, .data = QByteArray(12, 1)};
    for (int i = 0; i <= kFlood; ++i) {
      event.sequence = quint8(i);
      // The comparison picks the kind: for i = 0 to 39 it is true in a storm and gives an event,
      // and for i = 40 it turns over.
      panel.writeDatagram(sim::encode((i < kFlood) == isStorm ? event : sim::PanelFrame{}, sim::Wire::Udp),
                          QHostAddress::LocalHost, sim::freePort());
    }
    // More than 40 of the 41 sent must be in, so the odd one is in the list when its position is
    // looked up.
    ASSERT_TRUE(comesTrue([&] { return kinds.size() > kFlood; }));
    // The odd frame was sent last, at position 40, but must be handled among the first 20.
    EXPECT_LT(kinds.indexOf(!isStorm), kFlood / 2);
  }
}

TEST_F(NetworkFaults, AnExceptionIsToldAndTheRestGoesOn) {
  start();
  Engine& engine = *communications.engine();
  // Stands for any error in code that hangs on the engine's signals. It stays connected while the
  // panel returns, so the event and the command below must get through although the slot can throw
  // again.
  const auto thrower = QObject::connect(&engine, &Engine::panelChanged, [] { throw std::logic_error("odd"); });
  panel.vanish();
  ASSERT_TRUE(comesTrue([&] { return shell.said.contains("log: ERROR in the communications : odd"); }));
  panel.comeBack();
  panel.report(0, kInput12);
  site.queue.AddCommand(arm(2));
  EXPECT_TRUE(comesTrue([&] { return events().contains(0) && isArmed(2); }));
  // From here on nothing but the three attempts may speak, since the list is compared as a whole.
  QObject::disconnect(thrower);

  shell.said.clear();
  engine.attempt([] { throw DatabaseError(DatabaseError::Kind::Busy, "busy"); });
  engine.attempt([] { throw DatabaseError(DatabaseError::Kind::DiskFull, "full"); });
  engine.attempt([] { throw DatabaseError(DatabaseError::Kind::Damaged, "torn"); });
  // The busy database is passed over in silence, the full disk is logged, and the damaged file is
  // reported by a way of its own.
  EXPECT_THAT(shell.said, ElementsAre("log: ERROR in the communications : full", "corrupt: torn"));
}

// As where somebody clicks through a site's areas: the queue makes room, and ids change.
TEST_F(NetworkFaults, WhatIsOnTheLineIsSentOnceWhileOthersQueueMore) {
  start();
  // Ten waiting commands for panel 9 with high ids. They are there to be moved when the queue has
  // to make room for more.
  for (int id = 30'000; id < 30'010; ++id)
    database->insert("CMDQUE", {{"SYSTEMNO", 1},
                                {"COMMANDID", id},
                                {"DROVANO", 9},
                                {"DEVTYPE", int(RecordType::Area)},
                                {"REQTYPE", int(RequestType::Arm)}});
  int heard = 0;
  QObject::connect(&panel, &sim::SimulatedPanel::heard, [&](const sim::HostFrame& request) {
    // Counts each sending of the arm command, but reacts to the first alone. Without the limit
    // every repetition would queue ten more.
    if (request.kind != sim::HostFrame::Command || request.command != 0x02 || ++heard > 1) return;
    Command other = arm(1);
    other.panel = 9;
    // Runs while the command for area 2 is on the line, so its row may get another id before its
    // answer is dealt with.
    site.queue.AddCommands(std::vector<Command>(10, other));
  });
  site.queue.AddCommand(arm(2));
  // Counts the rows of panel 3 alone, because those of panel 9 remain in the queue.
  ASSERT_TRUE(comesTrue([&] { return heard > 0 && site.queue.count(1, 3) == 0; }));
  // A second sending would mean that the answer no longer found its row after the ids had changed.
  EXPECT_EQ(heard, 1);
}

TEST_F(NetworkFaults, ARecordTooLongForAFrameIsAFailedCommand) {
  start();
  Row row{{"SYSTEMNO", 1}, {"DROVANTEERNO", 3}, {"DEVICENO", 1}};
  database->insert("FLOORGRP", row);
  // Each floor is a row of the one group 1, so its record grows to 200 entries and can't be put
  // into a frame.
  for (int floor = 1; floor <= 200; ++floor) database->insert("FLRGRPI", row.set("SUBDEVNO", floor).set("TIMEZONE", 1));
  site.queue.AddCommand(
      {.request = RequestType::Download, .record = RecordType::FloorGroup, .panel = 3, .first = 1, .last = 1});
  ASSERT_TRUE(comesTrue([&] { return !failed().isEmpty(); }));
  // Exactly one line: the command fails at once as a whole and is not told again for each retry.
  EXPECT_THAT(failed(),
              ElementsAre(testing::Truly([](const QString& line) { return line.contains("Command Failed"); })));
  // The record that can't be sent must not block what is queued behind it.
  site.queue.AddCommand(arm(2));
  EXPECT_TRUE(comesTrue([&] { return isArmed(2); }));
}

TEST_F(NetworkFaults, OwnEventsAreStoredInAnyYear) {
  start();
  // A second of slack for the comparison with the stored time.
  const QDateTime before = QDateTime::currentDateTime().addSecs(-1);
  // A precondition of the test: a date too early for the panel's clock gives the stamp 0, the same
  // as the four zero bytes that lead the event below.
  ASSERT_EQ(stampOfOwnEvent(QDate(1980, 1, 1).startOfDay()), 0U);
  communications.StoreEvent(3, QByteArray::fromHex("00000000FFC8"));
  // With the stamp 0 the event must be dated by the computer's clock, not by the stamp.
  EXPECT_GE(database->rows("ALARM", {1}).front().dateTime("ALARMDATE"), before);
  EXPECT_THAT(events(), ElementsAre(-201, -200));
}

TEST_F(NetworkFaults, TheSaveErrorStandsUntilEventsAreStoredAgainAndNoneIsLost) {
  start();
  // Set after the start, so the -201 of the panel's first appearance is already stored and the
  // -200 of its silence is the first event to be refused.
  refuseEvents();
  panel.vanish();
  ASSERT_TRUE(comesTrue([&] { return shell.saveError.startsWith("MORVA SAVE ERROR"); }));
  panel.comeBack();
  // The panel is served as usual although nothing can be stored, and its return adds a -201 to the
  // events that wait.
  ASSERT_TRUE(isSettled(3));
  EXPECT_FALSE(shell.saveError.isEmpty() || communications.storesEvents());
  refuseNothing();
  ASSERT_TRUE(comesTrue([&] { return events().size() >= 3; }));
  // The first -201 is from the start, the -200 from the silence and the second -201 from the
  // return. The waiting ones are stored in the order in which they happened.
  EXPECT_THAT(events().first(3), ElementsAre(-201, -200, -201));
  EXPECT_TRUE(shell.saveError.isEmpty() && communications.storesEvents());
}

TEST_F(NetworkFaults, NothingOfATurnWhoseCommitFailsIsConfirmedOrLost) {
  // In place before the start, so that not even the first event of the panel can be committed.
  refuseCommitsAfter("INSERT ON ALARM");
  panel.report(0, kInput12);
  int undone = 0;
  QObject::connect(&*database, &TMyDatabase::rolledBack, &panel, [&] { ++undone; });
  start();  // so it was asked what it is, though that went with the event of its return
  const int before = undone;
  // Signals a report twice more without a new event behind it. The count of 1 at the end shows
  // that repetition adds no second row.
  for (int repetition = 0; repetition < 2; ++repetition) emit panel.reported();
  // Twenty more rollbacks are enough tries to show that the event is neither confirmed nor dropped
  // while the commit fails.
  ASSERT_TRUE(comesTrue([&] { return undone > before + 20; }));
  EXPECT_EQ(panel.confirmedEvents(), 0);
  EXPECT_FALSE(shell.saveError.isEmpty());
  refuseNothing();
  // Once commits succeed, the panel's own event is confirmed and the -201 that was undone with its
  // turn is made up for.
  ASSERT_TRUE(comesTrue([&] { return panel.confirmedEvents() == 1 && events().contains(-201); }));
  EXPECT_EQ(events().count(0), 1);
  EXPECT_TRUE(shell.saveError.isEmpty());
}

TEST_F(NetworkFaults, ACommandIsSentOnlyWhenItsSendingIsCounted) {
  start();
  // Sending a command updates its row in CMDQUE to count the try. With this trigger the count
  // can't be committed.
  refuseCommitsAfter("UPDATE ON CMDQUE");
  int undone = 0;
  QObject::connect(&*database, &TMyDatabase::rolledBack, &panel, [&] { ++undone; });
  site.queue.AddCommand(arm(2));
  // More than five rollbacks show that the sending was really tried. The area must still be
  // unarmed, because a command may leave for the panel only after its count is committed.
  ASSERT_TRUE(comesTrue([&] { return undone > 5; }));
  EXPECT_FALSE(isArmed(2));
  refuseNothing();
  EXPECT_TRUE(comesTrue([&] { return isArmed(2) && site.queue.count(1) == 0; }));
  // The tries that were rolled back use up none of the command's retries.
  EXPECT_THAT(failed(), IsEmpty());
}

TEST_F(NetworkFaults, AQuestionThatStillWaitsAfterARestartNeedsNoSecondId) {
  // The question that the start puts to the panel is already in the queue, under the id 1999, as
  // if left from the last run.
  database->insert("CMDQUE", {{"SYSTEMNO", 1},
                              {"COMMANDID", 1999},
                              {"DROVANO", 3},
                              {"DEVSTRTNO", 0},
                              {"DEVFNSHNO", 0},
                              {"DEVTYPE", int(RecordType::Node)},
                              {"REQTYPE", int(RequestType::GetNodeType)}});
  start();
  EXPECT_THAT(failed(), IsEmpty());
}

TEST_F(NetworkFaults, APanelIsAskedWhatItIsAlsoWhenTheQueueIsClearedMeanwhile) {
  // The -1 keeps the fault up until behave(), so the question can't be answered before the queue
  // is cleared.
  panel.misbehave({.fault = Fault::Deaf, .times = -1, .command = 0x7A});
  communications.start(1);
  // Waits until both commands of the start are queued. Clearing any earlier would miss them.
  ASSERT_TRUE(comesTrue([&] { return site.queue.count(1) == 2; }));
  site.queue.clear(1, CommandQueue::Which::Ordinary);
  panel.behave();
  EXPECT_TRUE(isSettled(3));
  // The cleared question can't have brought this, so the engine must have asked anew.
  EXPECT_TRUE(communications.engine()->panel(3)->node.isKnown());
}

TEST_F(NetworkFaults, APanelThatIsDeadAtTheStartIsMissedOnceAndTriedNoLongerThanNeedBe) {
  // Reads the counter of the first port, which here is the panel's. It tells how often the engine
  // has waited in vain.
  const auto timeOuts = [&] { return communications.SaveState().front().timeOuts; };
  panel.vanish();
  communications.start(1);
  ASSERT_TRUE(comesTrue([&] { return timeOuts() > 5; }));
  // One -200 after more than five time-outs: the silence is told once, not at each try.
  EXPECT_THAT(events(), ElementsAre(-200));
  EXPECT_EQ(shell.lamps[1], PortLamp::Fault);
  const int before = timeOuts();
  site.queue.AddCommand(arm(2));
  ASSERT_TRUE(comesTrue([&] { return !failed().isEmpty(); }));
  // A command to a panel that is known to be silent is given up within three more time-outs
  // instead of going through a full round of retries.
  EXPECT_LT(timeOuts() - before, 4);
}

TEST_F(UserOfTwoPanels, WhatAPanelKeptLeavesAUserInHisNewerRegion) {
  other.vanish();
  // The four leading bytes are the event's time. 0x93 is 147, the same event as the one that panel
  // 3 reports below, and the 04 after the 11 is the region.
  other.report(QByteArray::fromHex("65C4D673931104000700"));  // into region 4, long ago
  start();
  panel.report(147, QByteArray::fromHex("1103000700"));
  // Panel 3's newer event has to be stored first, so that the older one arrives last.
  ASSERT_TRUE(comesTrue([&] { return events().count(147) == 1; }));
  other.comeBack();
  ASSERT_TRUE(comesTrue([&] { return events().count(147) == 2; }));
  // The time of the event decides, not its arrival: the late one from region 4 is stored, but
  // doesn't move him out of region 3.
  EXPECT_EQ(database->find("USERS", {1, 7})->integer("LSTDR_REGION"), 3);
}

// Whatever asks or opens is given up, also behind the download.
TEST_F(NetworkFaults, ADownloadGoesOnWhenThePanelIsBackThatFellSilentInTheMiddle) {
  constexpr int kAreas = 30;
  for (int area = 1; area <= kAreas; ++area)
    database->insert("AREA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 3}, {"DEVICENO", area}});
  start();
  QObject::connect(&panel, &sim::SimulatedPanel::heard, [&, heard = 0](const sim::HostFrame& request) mutable {
    // Reacts to the tenth area alone. Nine have gone through by then and the rest are still to
    // come.
    if (request.kind != sim::HostFrame::Command || request.command != kAreaCode || ++heard != 10) return;
    panel.vanish();
    site.queue.AddCommand(arm(2));
  });
  TCommand areas(site, RecordType::Area);
  areas.DownloadAll(3);
  areas.Upload(3, 0, 1, 1);
  // These are the arm command, the upload that stood behind the download, and one notice that
  // changes wait. The areas themselves are not failures.
  ASSERT_TRUE(comesTrue([&] { return failed().size() == 3; }));
  EXPECT_EQ(failed().filter("change(s) will be sent later. Until then whoever they shut out").size(), 1);
  // Another change for the same silent panel must not raise a second notice, which the last line
  // of the test checks.
  areas.Download(3, 0, 1, 1);  // said already
  const int timeOuts = communications.SaveState().front().timeOuts;
  ASSERT_TRUE(comesTrue([&] { return communications.SaveState().front().timeOuts > timeOuts + 5; }));
  panel.comeBack();
  ASSERT_TRUE(isSettled(3));
  // All 30 must be there, also the tenth, which was lost when the panel fell silent.
  for (int area = 1; area <= kAreas; ++area) EXPECT_TRUE(panel.records().find(kAreaCode, area)) << area;
  EXPECT_EQ(failed().size(), 3);
}

// Each time the panel is away for a while.
TEST_F(NetworkFaults, ARecordThatRestartsThePanelIsGivenUp) {
  for (const int area : {1, 2, 3}) database->insert("AREA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 3}, {"DEVICENO", area}});
  start();
  int restarts = 0;
  QObject::connect(&panel, &sim::SimulatedPanel::heard, [&](const sim::HostFrame& request) {
    // The data of the request begin with the area's number, so this is area 2 and no other.
    if (request.kind != sim::HostFrame::Command || request.command != kAreaCode || !request.data.startsWith(2)) return;
    ++restarts;
    panel.misbehave({});
    panel.vanish();
  });
  TCommand(site, RecordType::Area).DownloadAll(3);
  // The condition also acts: whenever the engine has put the panel off, it lets the panel return,
  // so that the next try can bring it down again. The limit of 10 ends the wait if the record is
  // never given up.
  ASSERT_TRUE(comesTrue([&] {
    if (communications.engine()->panel(3)->isToldToWait) panel.comeBack();
    return site.queue.count(1) == 0 || restarts > 10;
  }));
  // After the fourth time the record is dropped. The message names panel 3 and the range 2-2, and
  // area 3 behind it still arrives.
  EXPECT_EQ(restarts, 4);
  EXPECT_EQ(failed().last(), "failed: DownLoad Areas  :- Max Retries all failed : 3:2-2");
  EXPECT_TRUE(panel.records().find(kAreaCode, 3));
}

// A panel that has just come back tells by its own clock when he passed, and may tell it before that clock is known.
// This one is half an hour behind.
TEST_F(UserOfTwoPanels, WhoPassesAPanelWithASlowClockDuringOrRightAfterARestartIsThere) {
  start();
  ASSERT_TRUE(isSettled(4));
  // Sets the clock 1800 seconds back, the half hour.
  site.queue.AddCommand(setClock(4, QDateTime::currentDateTime().addSecs(-1800)));
  ASSERT_TRUE(comesTrue([&] { return site.queue.count(1) == 0; }));
  // Lies between the slow clock and the right time, and that makes the test bite. If it is 12:00,
  // the row says 11:59 and the panel 11:30; taken as it stands, 11:30 would lose and the user
  // would stay where he was.
  const QDateTime before = QDateTime::currentDateTime().addSecs(-60);
  panel.vanish();
  for (const int region : {4, 5}) {
    // Puts him back to panel 3 for each round, so the second can't pass on what the first one
    // wrote.
    database->update("USERS", {1, 7}, {{"LST_DROVA", 3}, {"LSTDR_TIME", before}, {"LSTDR_HEARD", before}});
    const bool isDuring = region == 4;
    const auto pass = [&] {
      // Data of the same form as in the test above: 11, the region, 00, and the user's 7 with the
      // low byte first.
      other.report(147, QByteArray::fromHex("11") + char(region) + QByteArray::fromHex("000700"));
    };
    communications.stop([] {});
    // For region 4 he passes while the engine is stopped and the panel must keep the event. For
    // region 5 he passes just after it has settled.
    if (isDuring) pass();
    communications.start(1);
    ASSERT_TRUE(isSettled(4));
    if (!isDuring) pass();
    ASSERT_TRUE(comesTrue([&] { return other.waitingEvents() == 0; }));
    EXPECT_EQ(database->find("USERS", {1, 7})->integer("LSTDR_REGION"), region);
  }
}

// After a power cut hundreds of panels may begin at a date of their own. One in another time zone is right.
TEST_F(UserOfTwoPanels, WrongDatesAreToldTogether) {
  start();
  ASSERT_TRUE(isSettled(4));
  // Behind by 25 hours and ahead by 48: more than a day off in either direction.
  for (const int hours : {-25, 48}) {
    for (const int panel : {3, 4})
      site.queue.AddCommand(setClock(panel, QDateTime::currentDateTime().addSecs(hours * 3600)));
    ASSERT_TRUE(comesTrue([&] { return site.queue.count(1) == 0; }));
    panel.report(66, {});  // as if it was set there
    other.report(66, {});
    // Waits for both panels and the queue, so that the first wrong date is dealt with before the
    // next is set.
    ASSERT_TRUE(comesTrue([&] { return panel.waitingEvents() + other.waitingEvents() + site.queue.count(1) == 0; }));
  }
  ASSERT_TRUE(comesTrue([&] { return !shell.said.filter("The date of").isEmpty(); }));
  // Equal counts mean that no message names one panel alone. The wait above makes sure that there
  // is at least one to count.
  EXPECT_EQ(shell.said.filter("The date of Drovanteer 3-4 ").size(), shell.said.filter("The date of").size());
}

TEST_F(NetworkFaults, AWrongPasswordIsToldAndTheRightOneIsUsedAtOnce) {
  database->update("DROVA", {1, 3}, {{"SECPASSWD", "1111111111"}});
  // The description must show up in the failure message below, next to the range.
  database->insert("AREA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 3}, {"DEVICENO", 2}, {"DESCRIPTION", "Vault"}});
  site.queue.AddCommand(arm(2));
  communications.start(1);
  ASSERT_TRUE(comesTrue([&] { return !failed().isEmpty(); }));
  EXPECT_THAT(failed(), ElementsAre("failed: Arm Areas  :- Max Retries all failed (Vault) : 3:2-2"));
  // The engine goes on trying after the command has failed. More than six refusals must still give
  // one message and one -200.
  ASSERT_TRUE(comesTrue([&] { return communications.engine()->panel(3)->refusedLogins > 6; }));
  EXPECT_THAT(events(), ElementsAre(-200));
  EXPECT_EQ(shell.said.filter("password").size(), 1);
  EXPECT_EQ(shell.lamps[1], PortLamp::Fault);

  // The engine is neither restarted nor told of the change, so it must take the password from the
  // database for a later try.
  database->update("DROVA", {1, 3}, {{"SECPASSWD", "5819273642"}});
  ASSERT_TRUE(isSettled(3));
  EXPECT_NE(shell.lamps[1], PortLamp::Fault);
}

TEST_F(NetworkFaults, AnAnswerCountsOnlyForTheRowThatWasSent) {
  start();
  int heard = 0;
  QObject::connect(&panel, &sim::SimulatedPanel::heard, [&](const sim::HostFrame& request) {
    // The first time only, or the repeated request would empty the queue over and over.
    if (request.kind != sim::HostFrame::Command || request.command != 0x02 || ++heard > 1) return;
    // Swaps the row while its command is on the line. The new one may be given the same id, so an
    // id alone can't tell which row the answer belongs to.
    site.queue.removeAll(1);
    site.queue.AddCommand(arm(4));
  });
  site.queue.AddCommand(arm(2));
  ASSERT_TRUE(comesTrue([&] { return heard > 0 && site.queue.count(1) == 0; }));
  // If the answer for area 2 had ended the new row, area 4 would never have been armed.
  EXPECT_TRUE(isArmed(4));
}

// It may be the answer to an earlier question.
TEST_F(NetworkFaults, AnUploadDeletesNothingForANoDataThatIsSaidOnce) {
  database->insert("AREA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 3}, {"DEVICENO", 1}});
  start();
  TCommand areas(site, RecordType::Area);
  areas.DownloadAll(3);
  ASSERT_TRUE(comesTrue([&] { return site.queue.count(1) == 0; }));
  // The first upload is given up before its second answer, and the next one gets its command's id.
  int asked = 0;
  QObject::connect(&panel, &sim::SimulatedPanel::heard, [&](const sim::HostFrame& request) {
    // Takes the upload away as soon as the panel is first asked. What is still to come for it then
    // meets the next upload.
    if (request.command == 0x25 && ++asked == 1) site.queue.removeAll(1);
  });
  for (int upload = 1; upload <= 2; ++upload) {
    // Code 5 is the "No Data" answer. Each round gets one, so neither upload hears it confirmed by
    // a second.
    panel.misbehave({.fault = Fault::Refusal, .command = 0x25, .code = 5});
    areas.UploadAll(3);
    ASSERT_TRUE(comesTrue([&] { return asked >= upload && site.queue.count(1) == 0; }));
  }
  // The panel does have the area. Taking a single "No Data" at its word would have deleted the
  // row.
  EXPECT_EQ(database->rows("AREA", {1}).size(), 1U);
}

// By the time somebody answers again, an empty panel may have taken its place.
TEST_F(NetworkFaults, AnUploadFromASilentPanelIsGivenUpAsAWhole) {
  database->update("ALRMSYS", {1}, {{"COMMANDTIMEOUT", 30}});  // a slow machine takes a while for them all
  // Exists in the database alone. An upload from an empty panel that ran to its end would take it
  // away.
  database->insert("TIMEZONE", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 3}, {"DEVICENO", 1}});
  start();
  panel.vanish();
  for (const RecordType type : {RecordType::Area, RecordType::TimeZone, RecordType::Holiday})
    TCommand(site, type).UploadAll(3);
  // With no request named, these are uploads. There are 600 of them, so that a wait for each would
  // show clearly in the counter below.
  site.queue.AddCommands(std::vector<Command>(600, {.record = RecordType::Input, .panel = 3, .first = 1, .last = 1}));
  ASSERT_TRUE(comesTrue([&] { return !failed().isEmpty(); }));
  const int timeOuts = communications.SaveState().front().timeOuts;
  ASSERT_TRUE(comesTrue([&] { return site.queue.count(1) == 0; }));
  // After the first failure the rest must go together: 100 time-outs are far too few for 600
  // commands that wait one by one.
  EXPECT_LE(communications.SaveState().front().timeOuts, timeOuts + 100) << "each command waited for its own";
  panel.comeBack();
  ASSERT_TRUE(isSettled(3));
  // Even with a panel there again, the uploads that were given up may not finish and clear the
  // time zones.
  EXPECT_TRUE(database->exists("TIMEZONE", {1, 3, 1}));
}

// As after a start with a higher threshold.
TEST_F(NetworkFaults, AnEndToComeOutlastsTheSilenceOfItsPanelWhateverItsId) {
  start();
  panel.vanish();
  // The end in 60 days is queued as a timed command for the panel.
  storeUser(site, {7, {{"GROUPS", QByteArray(12, 0)}, {"END_DATE", QDate::currentDate().addDays(60)}}});
  site.queue.AddCommand({.record = RecordType::Input, .panel = 3, .first = 1, .last = 1});
  // Raised after the command got its id, so the id alone would now count it among the ordinary
  // commands.
  site.session.NonTimedCommandThreshold = 750'000;
  // The upload is given up, which shows that the clearing for a silent panel has taken place. The
  // timed command must have survived it.
  ASSERT_TRUE(comesTrue([&] { return !failed().filter("Upload Input").isEmpty(); }));
  const int timeOuts = communications.SaveState().front().timeOuts;
  ASSERT_TRUE(comesTrue([&] { return communications.SaveState().front().timeOuts > timeOuts + 5; }));
  EXPECT_EQ(site.queue.timedCount(1), 1);
  EXPECT_THAT(failed().filter("Expir"), IsEmpty());
}

// The upload has waited since before, as behind a modem or while Morva was closed.
TEST_F(NetworkFaults, AnEmptyPanelInTheOldOnesPlaceTakesNothingAway) {
  for (const int area : {1, 2}) database->insert("AREA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 3}, {"DEVICENO", area}});
  start();
  TCommand areas(site, RecordType::Area);
  // The panel was never sent an area, so the upload finds none. That is taken for a new panel, not
  // for two deletions.
  areas.UploadAll(3);
  ASSERT_TRUE(isSettled(3));
  EXPECT_EQ(database->rows("AREA", {1, 3}).size(), 2u);

  // Now the panel has area 2, but it was sent just before the upload and so proves nothing about
  // area 1.
  areas.Download(3, 0, 2, 2);
  areas.UploadAll(3);
  ASSERT_TRUE(isSettled(3));
  EXPECT_EQ(database->rows("AREA", {1, 3}).size(), 2u) << "the one that it has was only just sent";

  // This time area 2 was there before the upload was asked for, so the panel is known to hold
  // areas and the missing area 1 is deleted.
  areas.UploadAll(3);
  ASSERT_TRUE(isSettled(3));
  EXPECT_FALSE(database->exists("AREA", {1, 3, 1})) << "one that has areas has no other";
}

TEST_F(NetworkFaults, APanelMakesNobodyVoidThatHasOnlyWhoIsSavedOrSentDuringItsUpload) {
  for (const int user : {5, 7})
    database->insert("USERS", {{"SYSTEMNO", 1}, {"DEVICENO", user}, {"STATUS", "1"}, {"GROUPS", QByteArray(12, 0)}});
  start();
  TCommand users(site, RecordType::User);
  users.UploadAll(3);
  // Saved while the upload runs, so the panel may hold user 7 and lack user 5 without user 5
  // having been deleted there.
  storeUser(site, {7, {{"LAST_NAME", "Smith"}}});
  ASSERT_TRUE(isSettled(3));
  for (const int user : {5, 7}) EXPECT_EQ(database->find("USERS", {1, user})->text("STATUS"), "1") << user;

  panel.vanish();
  storeUser(site, {7, {{"LAST_NAME", "Jones"}}});
  // A count above 0 means that the change has been on the line at least once. The panel may thus
  // have it although no answer came.
  const auto isTried = [&] { return site.queue.next(1, {3}, QDateTime::currentDateTime()).value().sends > 0; };
  ASSERT_TRUE(comesTrue(isTried));
  users.UploadAll(3);
  panel.comeBack();
  ASSERT_TRUE(isSettled(3));
  for (const int user : {5, 7}) EXPECT_EQ(database->find("USERS", {1, user})->text("STATUS"), "1") << user;

  // Third case: the change and the upload are both queued while the engine is stopped and run one
  // after the other at the next start.
  stop(communications);
  storeUser(site, {7, {{"LAST_NAME", "Brown"}}});
  users.UploadAll(3);
  start();
  for (const int user : {5, 7}) EXPECT_EQ(database->find("USERS", {1, user})->text("STATUS"), "1") << user;
}

// His change had waited since before, and is sent first.
TEST_F(UserOfTwoPanels, AnEmptyPanelMakesNobodyVoidWhateverTheOtherHas) {
  constexpr int kOfEmptyPanel = 5, kGone = 6, kChanged = 7, kLast = 8;
  // User 5 has a door on panel 4, which will turn out empty; 6, 7 and 8 have theirs on panel 3.
  for (const auto& [user, panel] : {std::pair(kOfEmptyPanel, 4), {kGone, 3}, {kChanged, 3}, {kLast, 3}}) {
    UserGroups groups;
    groups.set(panel, GroupKind::Door, 5);
    database->upsert("USERS", {{"SYSTEMNO", 1}, {"DEVICENO", user}, {"STATUS", "1"}, {"GROUPS", groups.bytes()}});
  }
  start();
  ASSERT_TRUE(isSettled(4));
  TCommand users(site, RecordType::User);
  // Sends users 7 and 8 but not 6. To panel 3, user 6 is therefore the one who is gone.
  users.Download(3, 0, kChanged, kLast);
  ASSERT_TRUE(isSettled(3));

  // Holds panel 4 back until behave(), so that panel 3 is through with its part first.
  for (const int code : {0x17, 0x1D}) other.misbehave({.fault = Fault::Refusal, .times = -1, .command = quint8(code)});
  users.Download(4, 0, kChanged, kChanged);
  users.UploadAll(0);
  ASSERT_TRUE(comesTrue([&] { return site.queue.count(1, 3) == 1; })) << "its completion waits for the other panel";
  panel.vanish();  // it has answered, so a silent moment changes nothing
  users.Download(3, 0, kLast, kLast);
  const int timeOuts = communications.SaveState().front().timeOuts;
  ASSERT_TRUE(comesTrue([&] { return communications.SaveState().front().timeOuts > timeOuts + 5; }));
  panel.comeBack();
  ASSERT_TRUE(comesTrue([&] { return site.queue.count(1, 3) == 1; }));
  other.behave();
  ASSERT_TRUE(isSettled(4));
  QString statuses;
  for (const int user : {kOfEmptyPanel, kGone, kChanged, kLast})
    statuses += database->find("USERS", {1, user})->text("STATUS");
  // In the order 5, 6, 7, 8: user 5 keeps his 1 because an empty panel proves nothing, user 6 gets
  // the 2 because panel 3 has others but not him, and 7 and 8 stay.
  EXPECT_EQ(statuses, "1211");
}

TEST_F(NetworkFaults, AnEndThatWaitsForAPanelCountsAsAChange) {
  start();
  panel.vanish();
  const QDateTime end = QDateTime::currentDateTime().addSecs(-60);
  database->insert("USERS", {{"SYSTEMNO", 1}, {"DEVICENO", 7}, {"GROUPS", QByteArray(12, 2)}});
  // Already due when it is queued, so it counts as a change that the silent panel still has to
  // get.
  site.queue.AddTimedCommand(
      {.request = RequestType::DownloadUserExpiry, .record = RecordType::User, .panel = 3, .first = 7, .last = 7}, end);
  const auto told = [&] { return failed().filter("change(s) will be sent later"); };
  ASSERT_TRUE(comesTrue([&] { return !told().isEmpty(); }));
  EXPECT_THAT(told().front().toStdString(), HasSubstr(": 1 change(s)"));
}

TEST_F(NetworkFaults, AUserExpiresWhileHisPanelIsAway) {
  const QDateTime end = QDateTime::currentDateTime().addSecs(-60);
  database->insert("USERS", {{"SYSTEMNO", 1},
                             {"DEVICENO", 7},
                             {"STATUS", "1"},
                             {"GROUPS", QByteArray(12, 2)},
                             {"END_DATE", end.date()},
                             {"END_TIME", end.time()}});
  const auto plan = [&](RequestType request, const QDateTime& due) {
    return site.queue.AddTimedCommand(
        {.request = request, .record = RecordType::User, .panel = 3, .first = 7, .last = 7}, due);
  };
  // Due a minute before the expiry. Both are overdue at the start, so the order in which they are
  // worked off matters.
  plan(RequestType::ActivateUser, end.addSecs(-60));
  const int expiry = plan(RequestType::DownloadUserExpiry, end);
  database->insert("USERCMDS", {{"SYSTEMNO", 1}, {"DROVANO", 3}, {"DEVICENO", 7}, {"END_CMD_ID", expiry}});
  const auto status = [&] { return database->find("USERS", {1, 7})->integer("STATUS"); };
  panel.vanish();
  communications.start(1);
  ASSERT_TRUE(comesTrue([&] { return communications.SaveState().front().timeOuts > 5; }));
  // The database shows him as expired without waiting for the panel.
  EXPECT_EQ(status(), 4);
  DownloadUsers(site, 3, 7, 7);  // waits too, and doesn't take the expiry with it
  // A plain download of the same user must leave both timed commands in the queue.
  EXPECT_EQ(site.queue.timedCount(1), 2);

  QList<QByteArray> groups;
  QObject::connect(&panel, &sim::SimulatedPanel::heard, [&](const sim::HostFrame& request) {
    // Gathers two bytes of his groups from each user record that the panel hears.
    if (request.kind == sim::HostFrame::Command && request.command == 0x17) groups += request.data.mid(2, 2);
  });
  panel.comeBack();
  ASSERT_TRUE(comesTrue([&] { return site.queue.timedCount(1) == 0; }));
  EXPECT_FALSE(groups.isEmpty());
  // The row still has groups full of 2, so a single record with another value than zero would have
  // let him in for a moment after his end.
  EXPECT_THAT(groups, testing::Each(QByteArray(2, 0)));
  EXPECT_EQ(status(), 4);
}

struct LineFaults : testing::Test, RunningEngine {
  LineFaults() {
    addSerialPort(1, line);
    addPanel(3, 1, DialStyle::Direct);
  }

  // It has sent an event that nobody got.
  void holdEvent() {
    panel.report(0, kInput12);
    panel.eventFrame();
  }

  // Makes write accessible, so that a test can put a frame on the line that the panel itself
  // didn't send. It must stay before the panel, which is added to it.
  struct : sim::SerialLine {
    using SerialLine::write;
  } line;
  sim::SimulatedPanel& panel = line.add({.address = 3});
};

// The answers to the node and version requests come before any poll is answered.
TEST_F(LineFaults, NoEventFromBeforeTheStartIsConfirmedUnseen) {
  holdEvent();
  QObject::connect(&panel, &sim::SimulatedPanel::heard, [&, polls = 0](const sim::HostFrame& request) mutable {
    // Refuses the first poll, at a time when the panel already takes its old event for sent.
    if (request.kind == sim::HostFrame::Poll && ++polls == 1) panel.misbehave({.fault = Fault::Refusal, .code = 8});
  });
  communications.start(1);
  ASSERT_TRUE(comesTrue([&] { return panel.waitingEvents() == 0; }));
  // No waiting event and no row would mean that it was confirmed without having been read.
  EXPECT_EQ(events().count(0), 1);
}

TEST_F(LineFaults, NoEventIsConfirmedUnseenAfterANeighbourSpoke) {
  communications.start(1);
  ASSERT_TRUE(isSettled(3));
  QObject::connect(&panel, &sim::SimulatedPanel::heard, [&, polls = 0](const sim::HostFrame& request) mutable {
    if (request.kind != sim::HostFrame::Poll || ++polls != 3) return;
    // At the third poll three things meet: a new event, an answer under a wrong address and a
    // further command. What follows on the line must not pass for a confirmation of the event.
    panel.report(0, kInput12);
    panel.misbehave({.fault = Fault::WrongAddress});
    site.queue.AddCommand({.request = RequestType::GetNodeType, .record = RecordType::Node, .panel = 3});
  });
  ASSERT_TRUE(comesTrue([&] { return panel.confirmedEvents() == 1; }));
  EXPECT_EQ(events().count(0), 1);
}

// An answer that was long under way comes before the one that is asked for.
TEST_F(LineFaults, NoEventIsConfirmedUnseenAfterALateAnswer) {
  communications.start(1);
  ASSERT_TRUE(isSettled(3));
  // An event too, but its fifth byte is 01, so it is stored as another kind and can't be mistaken
  // for the 0 that is counted at the end.
  const sim::PanelFrame late{.code = sim::PanelFrame::Data,
                             .address = 3,
                             .command = 0x0F,
                             .data = QByteArray::fromHex("65C4D673010C000100000000")};
  QObject::connect(&panel, &sim::SimulatedPanel::heard, [&, isLate = false](const sim::HostFrame& request) mutable {
    // The flag is spent last, after both other conditions hold. Earlier polls, with no event
    // waiting, leave it unused.
    if (request.kind != sim::HostFrame::Poll || panel.waitingEvents() == 0 || std::exchange(isLate, true)) return;
    line.write(sim::encode(late, sim::Wire::Serial));
  });
  panel.report(0, kInput12);
  ASSERT_TRUE(comesTrue([&] { return panel.waitingEvents() == 0; }));
  EXPECT_EQ(events().count(0), 1);
}

// One kind of record for LateAnswers: how to fill its table, how to know its upload requests, and
// how to make the panel's genuine answers beforehand.
struct UploadCase {
  std::string name;
  RecordType type;
  Row record;
  // The column that gets the numbers 1 to 20.
  QString number;
  const char* asked;         // the request's data begin with this
  const char *first, *last;  // what asks for the first records, and for the last ones
  quint8 node = 0;
};

class LateAnswers : public LineFaults, public testing::WithParamInterface<UploadCase> {};

TEST_P(LateAnswers, TakeNothingForGone) {
  constexpr int kRecords = 20;
  const UploadCase& test = GetParam();
  const QString table = recordType(test.type).table;
  database->insert("DGP", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 3}, {"DEVICENO", 1}, {"POLLDGP", true}, {"DGPTYP", 1}});
  for (int number = 1; number <= kRecords; ++number)
    database->insert(table, Row(test.record).set("SYSTEMNO", 1).set(test.number, number));
  // Some records are deleted and users are marked void instead, so this counts the rows that are
  // neither.
  const auto there = [&] {
    return std::ranges::count_if(database->rows(table, {1}),
                                 [](const Row& row) { return row.text("STATUS") != statusText(UserStatus::Void); });
  };
  communications.start(1);
  ASSERT_TRUE(isSettled(3));
  TCommand records(site, test.type);
  records.DownloadAll(3);
  ASSERT_TRUE(comesTrue([&] { return site.queue.count(1) == 0; }));
  const auto answerTo = [&](const char* request) {
    return panel.records().upload(QByteArray::fromHex(request), test.node);
  };
  // Made from the panel's own records without using the line, so they are right in content and
  // merely come at the wrong time.
  const sim::PanelFrame nothing, ofFirst = answerTo(test.first), ofLast = answerTo(test.last);
  int uploads = 0;
  sim::PanelFrame begin;
  QObject::connect(&panel, &sim::SimulatedPanel::heard, [&](const sim::HostFrame& request) {
    if (request.kind != sim::HostFrame::Command || !request.data.startsWith(QByteArray::fromHex(test.asked))) return;
    // Stray frames come before the first and the third answer: first the one under test, then the
    // first records again. The even requests get none.
    sim::PanelFrame late = ++uploads == 1 ? begin : uploads == 3 ? ofFirst : nothing;
    late.address = 3;
    if (uploads % 2 == 1) line.write(sim::encode(late, sim::Wire::Serial));
  });
  // Three ways to mislead the start of an upload: an empty frame, "No Data", and the last records,
  // after which the first ones would seem to be missing.
  for (const sim::PanelFrame& first : {nothing, sim::PanelFrame{.code = sim::PanelFrame::NoData}, ofLast}) {
    begin = first;
    // The counter picks the stray frame, so each round has to begin at zero.
    uploads = 0;
    records.UploadAll(3);
    ASSERT_TRUE(comesTrue([&] { return site.queue.count(1) == 0; }));
    EXPECT_GT(uploads, 0);
    EXPECT_THAT(failed(), IsEmpty());
    EXPECT_EQ(there(), kRecords);
  }
}

// The requests for the first and the last records differ in one byte, 01 against 12. For the
// macros the request travels inside another one, so what is asked doesn't begin like first and
// last.
INSTANTIATE_TEST_SUITE_P(
    ToUploads, LateAnswers,
    testing::Values(
        UploadCase{"OfAreas", RecordType::Area, {{"DROVANTEERNO", 3}}, "DEVICENO", "31", "310163", "311263"},
        UploadCase{"OfUsers",
                   RecordType::User,
                   {{"GROUPS", QByteArray::fromHex("000000000000020202")}, {"STATUS", "1"}},
                   "DEVICENO",
                   "17",
                   "1701006300",
                   "1712006300"},
        UploadCase{"OfMacros",
                   RecordType::ControllerMacro,
                   {{"DROVANTEERNO", 3}, {"DEVICENO", 1}},
                   "SUBDEVICENO",
                   "807C060025034C",
                   "4C0130",
                   "4C1230",
                   0x80}),
    [](const auto& test) { return test.param.name; });

TEST_F(LineFaults, LateRecordsAreNoAnswerToAnOrder) {
  database->insert("AREA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 3}, {"DEVICENO", 1}, {"EXITTIME", 30}});
  communications.start(1);
  ASSERT_TRUE(isSettled(3));
  TCommand areas(site, RecordType::Area);
  areas.DownloadAll(3);
  ASSERT_TRUE(comesTrue([&] { return site.queue.count(1) == 0; }));
  // Made while the exit time is still 30, so it is an outdated copy when it turns up later.
  sim::PanelFrame late = panel.records().upload(QByteArray::fromHex("310163"), 0);
  late.address = 3;
  QSet<quint8> orders{0x02, quint8(kAreaCode)};
  QObject::connect(&panel, &sim::SimulatedPanel::heard, [&](const sim::HostFrame& request) {
    // Removing the code succeeds once for each of the two orders. Their first sending is lost and
    // met by the old record; the repetition gets through.
    if (request.kind != sim::HostFrame::Command || !orders.remove(request.command)) return;
    panel.misbehave({.fault = Fault::Deaf});
    line.write(sim::encode(late, sim::Wire::Serial));
  });
  database->update("AREA", {1, 3, 1}, {{"EXITTIME", 60}});
  areas.Download(3, 0, 1, 1);
  site.queue.AddCommand(
      {.request = RequestType::Isolate, .record = RecordType::Input, .panel = 3, .first = 12, .last = 12});
  ASSERT_TRUE(comesTrue([&] { return orders.isEmpty() && site.queue.count(1) == 0; }));
  // The stray record was not asked for, so it must neither put the 30 back into the database nor
  // end the download before the panel has the 60.
  EXPECT_EQ(database->find("AREA", {1, 3, 1})->integer("EXITTIME"), 60);
  EXPECT_NE(panel.records().upload(QByteArray::fromHex("310163"), 0).data, late.data);
  EXPECT_NE(panel.devices().state(sim::Device::Input, 12), panel.devices().state(sim::Device::Input, 13));
}

TEST_F(LineFaults, ALateAcknowledgementIsNoAnswerToTheNextCommand) {
  communications.start(1);
  ASSERT_TRUE(isSettled(3));
  QObject::connect(&panel, &sim::SimulatedPanel::heard, [&, lost = 0](const sim::HostFrame& request) mutable {
    // The first loss must be a poll. The second is whatever request comes next, and after that the
    // panel answers normally.
    if (lost == 2 || (lost == 0 && request.kind != sim::HostFrame::Poll)) return;
    panel.misbehave({.fault = Fault::Deaf});
    if (++lost == 1)
      site.queue.AddCommand(arm(2));
    else
      line.write(sim::encode({.address = 3}, sim::Wire::Serial));  // the answer to the poll
  });
  // The command is queued from inside the handler. Waiting for 0 straight away would succeed
  // before it is there.
  ASSERT_TRUE(comesTrue([&] { return site.queue.count(1) == 1; }));
  ASSERT_TRUE(comesTrue([&] { return site.queue.count(1) == 0; }));
  EXPECT_NE(panel.devices().state(sim::Device::Area, 2), panel.devices().state(sim::Device::Area, 9));
}

TEST_F(LineFaults, TheAnswerToATransferThatWasBrokenOffIsNoneToACommand) {
  communications.start(1);
  ASSERT_TRUE(isSettled(3));
  bool isAsked = false;
  QObject::connect(&panel, &sim::SimulatedPanel::heard,
                   [&](const sim::HostFrame& request) { isAsked |= request.command == 0x51; });
  // The order of the faults makes the trap: the answer to 0x51 comes late, while the arm command
  // isn't heard the first time.
  panel.misbehave({.fault = Fault::Slow, .command = 0x51});
  panel.misbehave({.fault = Fault::Deaf, .command = 0x02});
  auto transfer = communications.borrowLine(3);
  transfer->send(QByteArray::fromHex("5108"));
  ASSERT_TRUE(comesTrue([&] { return isAsked; }));
  // Gives the line back with the answer still due, so it arrives when the arm command is waiting
  // for its own.
  transfer.reset();
  site.queue.AddCommand(arm(2));
  ASSERT_TRUE(comesTrue([&] { return site.queue.count(1) == 0; }));
  EXPECT_NE(panel.devices().state(sim::Device::Area, 2), panel.devices().state(sim::Device::Area, 9));
}

TEST_F(LineFaults, NoDataToADescriptionUploadIsNoReasonToPause) {
  communications.start(1);
  ASSERT_TRUE(isSettled(3));
  panel.misbehave({.fault = Fault::Refusal, .times = -1, .command = 0x25, .code = 5});
  site.queue.AddCommand(
      {.request = RequestType::UploadDescription, .record = RecordType::Area, .panel = 3, .first = 1, .last = 1});
  ASSERT_TRUE(comesTrue([&] { return !failed().isEmpty(); }));
  EXPECT_THAT(failed().front().toStdString(), HasSubstr("No Data"));
  // The refusal ends this one command and doesn't make the engine treat the panel as out of step.
  EXPECT_THAT(shell.said.filter("Re-Sync"), IsEmpty());
}

// The panel is asked whether he is gone, and "No Data" says so.
TEST_F(LineFaults, AUserWhoWasDeletedAtThePanelIsNoFailedCommand) {
  database->insert("USERS", {{"SYSTEMNO", 1}, {"DEVICENO", 7}, {"STATUS", "1"}, {"GROUPS", QByteArray(9, 5)}});
  communications.start(1);
  ASSERT_TRUE(isSettled(3));
  panel.misbehave({.fault = Fault::Refusal, .times = -1, .command = 0x25, .code = 5});
  panel.report(205, QByteArray::fromHex("0100000700"));
  // Of the nine bytes the last three belong to panel 3 and are cleared, since he was deleted at
  // that panel alone.
  EXPECT_TRUE(comesTrue([&] { return database->find("USERS", {1, 7})->bytes("GROUPS").endsWith(QByteArray(3, 0)); }));
  EXPECT_THAT(failed(), IsEmpty());
}

}  // namespace
