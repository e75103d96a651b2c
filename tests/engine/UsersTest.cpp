/*
 * Follows a user from the database into two simulated panels and back, and checks who is let in at
 * each moment. Changes go through storeUser or deleteUser into the command queue, from there to
 * the panels, and uploads bring the panels' records back into the database. Start and end dates
 * work through timed commands, which wait in the same queue until they are due and are counted
 * apart. Tests often write to the database or a panel directly, past this path, to create a state
 * in which the two sides disagree. The second fixture blocks the queue with a transfer, to see
 * which commands are let ahead.
 */
#include <gmock/gmock.h>

#include "RunningEngine.h"
#include "core/records/UnseenRecords.h"
#include "core/records/UserAccess.h"
#include "core/users/Cards.h"
#include "core/users/StoreUser.h"
#include "core/users/UserGroups.h"
#include "core/work/transfers/Requests.h"
#include "machine/secrets/layoututil.h"
#include "panel/engine/commands/TimedUsers.h"

namespace {

// The two numbers serve as panel number, as port number, as NODETYPE and, less one, as index into
// lines. They can't be renumbered freely.
constexpr int kV8 = 1, kNewer = 2, kUser = 7;
constexpr quint8 kUserWithCard = 0x1D;

// One user on a V8 panel and a newer one, both with a memory module. The parameter: the option to send dates.
struct UsersInPanels : testing::TestWithParam<bool>, RunningEngine {
  sim::UdpLine lines[2] = {sim::UdpLine(), sim::UdpLine(loopback(3))};
  std::map<int, sim::SimulatedPanel*> panels;

  void SetUp() override {
    database->update("ALRMSYS", {1}, {{"SENDSTARTENDTIMETOPANEL", GetParam() ? "T" : "F"}});
    for (const int panel : {kV8, kNewer}) {
      const PanelModel model = panel == kV8 ? PanelModel::V8 : PanelModel::Drovanteer10;
      panels[panel] = &lines[panel - 1].add({.address = panel, .model = model});
      addUdpPort(panel);
      addPanel(panel, panel, DialStyle::Udp, {{"NODETYPE", panel}, {"KVZINSTALLED", true}, {"KVZFORMAT", "26WIEG"}});
      // The groups that makeUser hands out, door group 5 and alarm group 11, are entered for both
      // panels.
      for (const auto& [table, group] : {std::pair("DOORGRP", 5), {"ALRMGRP", 11}})
        database->upsert(table, {{"SYSTEMNO", 1}, {"DROVANTEERNO", panel}, {"DEVICENO", group}});
    }
    communications.start(1);
    ASSERT_TRUE(isSettled(kV8) && isSettled(kNewer));
  }

  void save(const UserChange& change) {
    storeUser(site, change);
    carryOut();
  }
  // count leaves out commands that wait for their time, so a user with an end date doesn't hold
  // this up. Any failure that the shell was told of makes the test fail here.
  void carryOut() {
    ASSERT_TRUE(comesTrue([&] { return site.queue.count(1) == 0; }));
    EXPECT_THAT(failed(), testing::IsEmpty());
  }
  void makeUser() {
    UserChange change{kUser, {{"LAST_NAME", "Smith"}, {"PINCARDNO", EncodeOperatorPassword("4711")}}};
    UserGroups groups;
    // GROUPS holds the groups of all panels in one value, while cards are kept for each panel and
    // built by the card format in its record.
    for (const int panel : {kV8, kNewer}) {
      groups.set(panel, GroupKind::Door, 5);
      groups.set(panel, GroupKind::Alarm, 11);
      change.cards[panel] = cardOfNumbers(*database->find("DROVA", {1, panel}), "12", "345");
    }
    change.fields.set("GROUPS", groups.bytes());
    save(change);
  }
  // Puts a timed command into the queue without changing the user, and returns the number of its
  // row so that a test can alter it.
  int planOnV8(RequestType request, const QDateTime& due) {
    return site.queue.AddTimedCommand(
        {.request = request, .record = RecordType::User, .panel = kV8, .first = kUser, .last = kUser}, due);
  }
  // Reads the panel's own memory. A user who isn't there gives an empty text, which differs from
  // one whose groups are zero.
  QByteArray held(int panel) { return panels[panel]->records().find(kUserWithCard, kUser).value_or(QByteArray()); }
  // The groups stand in bytes 2 to 4 of the record. Door group 5 and alarm group 11 read 05000a
  // there, the alarm group being one lower; 000000 lets him in nowhere.
  QByteArray groupsIn(int panel) { return held(panel).mid(2, 3).toHex(); }

  void expectUploadChangesNothing() {
    const auto stored = [&] {
      Rows rows = database->rows("USERSCARDS", {1});
      const Row user = *database->find("USERS", {1, kUser});
      for (const char* field : {"GROUPS", "STATUS", "PINCARDNO", "LAST_NAME", "DESCRIPTION", "START_DATE", "END_DATE"})
        rows.push_back({{field, user.value(field)}});
      return rows;
    };
    const Rows before = stored();
    // An upload reads back what the panels hold. Groups taken from a panel because of a status or
    // a date must not be mistaken for a change made there, so the stored user and his cards must
    // stay as they are.
    TCommand(site, RecordType::User).UploadAll(0);
    carryOut();
    EXPECT_TRUE(stored() == before);
  }
};

TEST_P(UsersInPanels, ACardOpensUntilItIsLostAndADeletedUserIsGone) {
  makeUser();
  for (const int panel : {kV8, kNewer}) {
    // User 7 comes first, then the groups as 05 00 0a. The PIN 4711 stands as 74 11, with the
    // lower half of each byte read first.
    EXPECT_EQ(held(panel).left(12).toHex(' '), "07 00 05 00 0a 00 74 11 00 00 00 04");
    QStringList raw;
    // The panel holds the card number with its lowest byte first, so prepending turns the seven
    // bytes round into the order that BuildRawCard26 gives.
    for (const char byte : held(panel).mid(12, 7)) raw.prepend(QString::number(quint8(byte)));
    EXPECT_EQ(raw.join('.'), BuildRawCard26({12, 345}));
  }
  expectUploadChangesNothing();

  const Row lost{{"STATUS", int(CardStatus::Lost)}};
  save({kUser, {{"END_DATE", QDate(2050, 1, 1)}}, {{kV8, lost}, {kNewer, lost}}});
  EXPECT_EQ(groupsIn(kV8) + groupsIn(kNewer), "000000000000");
  expectUploadChangesNothing();

  deleteUser(site, kUser);
  carryOut();
  EXPECT_EQ(held(kV8) + held(kNewer), "");
  // The end in 2050 had left timed commands waiting. They must go with the user, or they would
  // later hit whoever gets his number.
  EXPECT_EQ(site.queue.timedCount(1), 0);
}

TEST_P(UsersInPanels, WhoIsUploadedOnlyAfterHisPassageIsWhereItLed) {
  makeUser();
  for (const char* table : {"USERS", "USERSCARDS"}) database->remove(table, {1, kUser});  // as if made at a keypad
  const auto pass = [&](int type, const char* data) {
    panels[kNewer]->report(type, QByteArray::fromHex(data));
    ASSERT_TRUE(comesTrue([&] { return events().count(type) == 1; }));
  };
  // The passages come while the database doesn't know the user. The first is at door 0x11 in
  // region 3, the second at door 0x12, which is 18, without a region. So region 3 and door 18 are
  // expected: a door without regions leaves the region as it was.
  pass(147, "1103000700");
  pass(146, "1200000700");  // a door without regions
  // The restart shows that the passages of an unknown user are kept in the database and not just
  // in memory. Once he is uploaded they are used up and removed.
  communications.stop([] {});
  ASSERT_TRUE(comesTrue([&] { return !communications.isRunning(); }));
  communications.start(1);
  ASSERT_TRUE(isSettled(kV8) && isSettled(kNewer));
  TCommand(site, RecordType::User).UploadAll(0);
  carryOut();
  const Row user = *database->find("USERS", {1, kUser});
  EXPECT_EQ(user.text("LSTDR_REGION") + '/' + user.text("LST_DOOR"), "3/18");
  EXPECT_FALSE(database->exists("PASSAGES", {}));
}

// The clock can't be moved, so each moment is set near when the one before has been seen.
TEST_P(UsersInPanels, GroupsComeAtTheStartAndGoAtTheEnd) {
  // With the option on, the newer panel is told the dates and keeps the groups 05000a throughout,
  // while V8 gets zeros outside the term. With it off, both depend on the program and are given
  // zeros.
  const QByteArray outside = GetParam() ? "00000005000a" : "000000000000";
  const auto groups = [&] { return groupsIn(kV8) + groupsIn(kNewer); };
  const auto at = [](const QString& which, int seconds) {
    const QDateTime moment = QDateTime::currentDateTime().addSecs(seconds);
    return UserChange{kUser, {{which + "_DATE", moment.date()}, {which + "_TIME", moment.time()}}};
  };
  makeUser();
  save(at("START", 3600));
  EXPECT_EQ(groups(), outside);
  expectUploadChangesNothing();
  save(at("START", 2));
  EXPECT_TRUE(comesTrue([&] { return groups() == "05000a05000a"; }));
  save(at("END", 2));
  // The timed commands must be gone as well, not only their effect be seen.
  EXPECT_TRUE(comesTrue([&] { return groups() == outside && site.queue.timedCount(1) == 0; }));
}

// Such a command is left over when an upload, not a save, has made him void.
TEST_P(UsersInPanels, AnActivationLeavesAVoidUserVoid) {
  makeUser();
  // Written past storeUser, so V8 still holds 05000a at this point. The activation must send the
  // user as he is in the database, and that empties his groups.
  database->update("USERS", {1, kUser}, {{"STATUS", statusText(UserStatus::Void)}});
  planOnV8(RequestType::ActivateUserKvz, QDateTime::currentDateTime().addSecs(1));
  ASSERT_TRUE(comesTrue([&] { return site.queue.timedCount(1) == 0; }));
  EXPECT_EQ(groupsIn(kV8), "000000");

  site.queue.AddTimedCommand(
      {.request = RequestType::ActivateUser, .record = RecordType::User, .panel = 9, .first = kUser, .last = kUser},
      QDateTime::currentDateTime().addDays(1));
  // Passing a moment two days ahead makes the command planned for tomorrow count as due, without
  // waiting for it.
  TimedUsers(site, 1).changeStatus(QDateTime::currentDateTime().addDays(2));
  EXPECT_EQ(statusOf(*database->find("USERS", {1, kUser})), UserStatus::Void);
}

TEST_P(UsersInPanels, TheTermOfThousandsEndsInStepsAndForAllOfThem) {
  constexpr int kUsers = 5000, kPanelOutOfUse = 9;
  const QDateTime end = QDateTime::currentDateTime().addDays(2);
  const auto plan = [&](RequestType request, int user, const QDateTime& due) {
    site.queue.AddTimedCommand(
        {.request = request, .record = RecordType::User, .panel = kPanelOutOfUse, .first = user, .last = user}, due);
  };
  Transaction transaction(*database);
  for (int user = 1; user <= kUsers; ++user) {
    database->insert("USERS", {{"SYSTEMNO", 1}, {"DEVICENO", user}});
    plan(RequestType::DownloadUserExpiry, user, end);
  }
  // User 1 also has an activation that is due a day before his end. Both are due at the moment
  // tested, and the later one must win, or he would be Active in the end.
  plan(RequestType::ActivateUser, 1, end.addDays(-1));
  transaction.commit();

  const auto expired = [&] {
    return int(database->select("USERS", R"(SELECT "DEVICENO" FROM "USERS" WHERE "STATUS" = '4')").size());
  };
  TimedUsers timed(site, 1);
  timed.changeStatus(end);
  // One call must not treat all 5000, since that would hold up the program for too long.
  EXPECT_LT(expired(), kUsers);
  // The number of further calls is only an upper limit; a step that treats at least one user gets
  // through.
  for (int step = 0; step < kUsers; ++step) timed.changeStatus(end);
  EXPECT_EQ(expired(), kUsers);
}

// New dates make an Expired user Active again, but not a Lost one.
TEST_P(UsersInPanels, ALostUserIsStillLostAfterHisEnd) {
  makeUser();
  const QDateTime end = QDateTime::currentDateTime().addSecs(2);
  save({kUser, {{"STATUS", statusText(UserStatus::Lost)}, {"END_DATE", end.date()}, {"END_TIME", end.time()}}});
  ASSERT_TRUE(comesTrue([&] { return site.queue.timedCount(1) == 0; }));
  EXPECT_EQ(statusOf(*database->find("USERS", {1, kUser})), UserStatus::Lost);
}

TEST_P(UsersInPanels, AnEndThatWasPutOffDoesNotComeFromAPanelOutOfUse) {
  const QDate today = QDate::currentDate();
  makeUser();
  save({kUser, {{"END_DATE", today.addDays(2)}}});
  // With V8 out of use, the command for the first end can stay behind in the queue. The new end
  // lies two days later.
  database->update("DROVA", {1, kV8}, {{"MODE", 0}});
  save({kUser, {{"END_DATE", today.addDays(4)}}});
  const auto statusAfter = [&](int days) {
    TimedUsers(site, 1).changeStatus(today.addDays(days).startOfDay());
    return statusOf(*database->find("USERS", {1, kUser}));
  };
  // On day 3 the old end, day 2, has passed and the new one, day 4, has not. A left-over command
  // must not make him Expired.
  EXPECT_EQ(statusAfter(3), UserStatus::Active);
  EXPECT_EQ(statusAfter(5), UserStatus::Expired);
}

// Whether it is away, or only doesn't answer this. The upload behind the change tells him as he was.
TEST_P(UsersInPanels, APanelThatMissedItLearnsOfALostCardAndADeletedUser) {
  sim::SimulatedPanel& panel = *panels[kNewer];
  for (const bool isAway : {true, false}) {
    const auto changeUnheard = [&](const std::function<void()>& change) {
      shell.said.clear();
      // Four unheard tries are enough for the command to fail; after that the panel hears again.
      // vanish instead lasts until comeBack.
      isAway ? panel.vanish() : panel.misbehave({.fault = sim::Fault::Deaf, .times = 4, .command = kUserWithCard});
      change();
      // This upload reads the user as the panel still knows him, with a valid card or not yet
      // deleted. It must not undo the change in the database.
      TCommand(site, RecordType::User).Upload(kNewer, 0, kUser, kUser);
      ASSERT_TRUE(comesTrue([&] { return !failed().isEmpty(); }));
      EXPECT_THAT(failed().first().toStdString(), testing::HasSubstr("will be sent later"));
      panel.comeBack();
      // The change that failed is put off as a timed command, so both counts must reach zero
      // before the panel is up to date.
      ASSERT_TRUE(comesTrue([&] { return site.queue.count(1) + site.queue.timedCount(1) == 0; }));
      shell.said.clear();
    };
    makeUser();
    changeUnheard([&] { storeUser(site, {kUser, {}, {{kNewer, {{"STATUS", int(CardStatus::Lost)}}}}}); });
    EXPECT_EQ(groupsIn(kNewer), "000000");
    changeUnheard([&] { deleteUser(site, kUser); });
    EXPECT_EQ(held(kNewer), "");
    EXPECT_FALSE(database->exists("USERS", {1, kUser}));
  }
}

TEST_P(UsersInPanels, AnUnheardDeletionOfAllIsRepeatedBeforeTheOthersFollow) {
  constexpr int kLeaver = 9;
  makeUser();
  QByteArray leaver = held(kNewer);
  // The record begins with the user number, so changing its first byte makes a second user 9 whom
  // only the panel knows.
  leaver[0] = kLeaver;
  panels[kNewer]->records().write(kUserWithCard, leaver);
  ASSERT_TRUE(panels[kNewer]->records().find(kUserWithCard, kLeaver));
  panels[kNewer]->misbehave({.fault = sim::Fault::Deaf, .times = 4, .command = kUserWithCard});
  TCommand(site, RecordType::User).DownloadAll(0);
  carryOut();
  // A download of all deletes the panel's users first. If the others were sent before the deletion
  // got through, its repetition would wipe them out again, so both checks are needed: 9 is gone
  // and 7 is there.
  EXPECT_FALSE(panels[kNewer]->records().find(kUserWithCard, kLeaver));
  EXPECT_EQ(groupsIn(kNewer), "05000a");
}

TEST_P(UsersInPanels, AnUploadAheadOfAnActivationThatIsDueTakesNoGroups) {
  makeUser();
  save({kUser, {{"START_DATE", QDate(2050, 1, 1)}}});
  // The save has taken his groups from the panel. Now his start lies in the past, but the
  // activation that would bring the groups back hasn't run yet.
  database->update("USERS", {1, kUser}, {{"START_DATE", QDate(2020, 1, 1)}});
  planOnV8(RequestType::ActivateUserKvz, QDateTime::currentDateTime());
  TCommand(site, RecordType::User).Upload(kV8, 0, kUser, kUser);
  // The upload finds a user without groups in the panel. Were that stored, the activation would
  // have nothing left to send.
  EXPECT_TRUE(comesTrue([&] { return groupsIn(kV8) == "05000a"; }));
}

TEST_P(UsersInPanels, AnEndThatGetsNoAnswerIsSentAgain) {
  makeUser();
  const QDateTime end = QDateTime::currentDateTime();
  database->update("USERS", {1, kUser}, {{"END_DATE", end.date()}, {"END_TIME", end.time()}});
  const int id = planOnV8(RequestType::DownloadUserExpiryKvz, end);
  // The row now looks as if it had been tried four times already. Such an end must not be given
  // up, or the user would be let in for good.
  database->update("CMDQUE", {1, id}, {{"TRANSCOUNT", 4}});
  EXPECT_TRUE(comesTrue([&] { return groupsIn(kV8) == "000000"; }));
}

// As where a panel was deleted and added again, or where only one that is told dates still knows them. While another
// panel is away an upload of all has no end.
TEST_P(UsersInPanels, WhoeverIsUploadedExpires) {
  makeUser();
  save({kUser, {{"END_DATE", QDate(2050, 1, 1)}}});
  // Counted while everything is in order; after the upload as many timed commands must be there
  // again.
  const int planned = site.queue.timedCount(1);
  // With the option on, V8 loses its command and the database loses the date, which only the newer
  // panel still knows. With it off, the newer panel loses its command and V8 is away.
  site.queue.removeAll(1, GetParam() ? kV8 : kNewer);
  if (GetParam())
    database->update("USERS", {1, kUser}, {{"END_DATE", QVariant()}});
  else
    panels[kV8]->vanish();
  TCommand(site, RecordType::User).UploadAll(0);
  EXPECT_TRUE(comesTrue([&] { return site.queue.timedCount(1) == planned; }));
  if (!GetParam()) return;

  // A backup brought back other dates.
  carryOut();
  database->update("USERS", {1, kUser}, {{"END_DATE", QDate(2040, 1, 1)}});
  // Database and queue agree on 2040, but the panel still holds 2050. The upload must bring the
  // panel's date into the user and also move the command.
  database->execute("CMDQUE", R"(UPDATE "CMDQUE" SET "SENDDATETIME" = ?)", {QDate(2040, 1, 1).startOfDay()});
  TCommand(site, RecordType::User).UploadAll(0);
  carryOut();
  EXPECT_EQ(database->rows("CMDQUE", {1}).at(0).dateTime("SENDDATETIME").date().year(), 2050);
}

// An answer holds only a few users.
TEST_P(UsersInPanels, OtherNamesAreToldOnceForAnUpload) {
  constexpr int kLast = 30;
  UserGroups groups;
  for (const int panel : {kV8, kNewer}) groups.set(panel, GroupKind::Door, 5);
  for (int user = 1; user <= kLast; ++user)
    storeUser(site, {user, {{"LAST_NAME", "Smith"}, {"GROUPS", groups.bytes()}}});
  carryOut();
  database->execute("USERS", R"(UPDATE "USERS" SET "LAST_NAME" = 'Hill')", {});
  // Puts the mark of what hasn't been seen on this panel back to its first state, so that the
  // upload compares the names again.
  database->update("DROVA", {1, kNewer}, {{"UNSEEN", unseenAtFirst()}});
  shell.said.clear();
  TCommand(site, RecordType::User).UploadAll(kNewer);
  carryOut();
  const QStringList told = shell.said.filter("other names");
  // The 30 users come in several answers, yet there must be a single message that names each of
  // them once.
  ASSERT_EQ(told.size(), 1);
  EXPECT_EQ(told[0].count("(Smith, not Hill)"), kLast);
}

// A save or a download asks first, for it would replace them.
TEST_P(UsersInPanels, WhoeverWasTaughtAtAPanelIsUnknownUntilAnUpload) {
  const auto isUnseenOn = [&](int panel) { return isUnseen(*database->find("DROVA", {1, panel}), RecordType::User); };
  const auto carryOutUpload = [&] {
    TCommand(site, RecordType::User).UploadAll(kV8);
    carryOut();
    return isUnseenOn(kV8);
  };
  EXPECT_FALSE(carryOutUpload());
  for (const quint8 event : {203, 204, 205}) {  // added, changed, deleted
    panels[kV8]->report(event, QByteArray::fromHex("3900010000"));
    EXPECT_TRUE(comesTrue([&] { return isUnseenOn(kV8); })) << event;
    // Each event marks the users of V8 as unseen, and the upload takes the mark away again, so the
    // next event is tested from a clean start.
    EXPECT_FALSE(carryOutUpload());
  }
  EXPECT_FALSE(isUnseenOn(kNewer));
}

// All panels have all users, so an upload doesn't tell that one of them has lost him.
TEST_P(UsersInPanels, WhoeverWasDeletedAtAPanelIsNotLetInThereByHisNextSave) {
  makeUser();
  const auto deleteAt = [&](int panel) {
    // A record of nothing but the number deletes the user in the panel.
    panels[panel]->records().write(kUserWithCard, QByteArray::fromHex("0700"));
    // The two types order the event data differently: on V8 the user number 07 comes first, on the
    // newer panel it comes last.
    panels[panel]->report(205, QByteArray::fromHex(panel == kV8 ? "0700010000" : "0100000700"));
    ASSERT_TRUE(comesTrue([&] { return panels[panel]->waitingEvents() == 0; }));
    carryOut();
    TCommand(site, RecordType::User).UploadAll(0);
    carryOut();
    save({kUser, {{"LAST_NAME", QString("Smith %1").arg(panel)}}});
  };
  deleteAt(kNewer);
  // The save sends him to both panels, but where he was deleted he arrives without groups.
  EXPECT_EQ(groupsIn(kV8) + groupsIn(kNewer), "05000a000000");
  deleteAt(kV8);
  EXPECT_EQ(groupsIn(kV8) + groupsIn(kNewer), "000000000000");
  // Made Active again, he is let in at V8 only: its groups outlived the deletion there, those for
  // the newer panel did not.
  save({kUser, {{"STATUS", statusText(UserStatus::Active)}}});
  EXPECT_EQ(groupsIn(kV8) + groupsIn(kNewer), "05000a000000");
}

TEST_P(UsersInPanels, AnUploadVoidsOnlyThoseWhomNoPanelLetsIn) {
  makeUser();  // an upload that brings nobody makes nobody void
  constexpr int kFirst = 101, kLost = 102, kOfOtherPanel = 103, kSaved = 104, kLast = 2200;
  UserGroups groups;
  groups.set(kV8, GroupKind::Door, 5);
  Transaction transaction(*database);
  for (int user = kFirst; user <= kLast; ++user)
    database->insert("USERS", {{"SYSTEMNO", 1}, {"DEVICENO", user}, {"STATUS", user == kLost ? "3" : "1"}});
  database->update("USERS", {1, kOfOtherPanel},
                   {{"GROUPS", groups.bytes()}, {"FIRST_NAME", "Ann"}, {"LAST_NAME", "Miller"}});
  transaction.commit();
  const auto statuses = [&] {
    QString all;
    for (const int user : {kFirst, kLost, kOfOtherPanel, kSaved, kLast})
      all += database->find("USERS", {1, user})->text("STATUS");
    return all;
  };
  TCommand(site, RecordType::User).UploadAll(kNewer);
  // Saved while the upload is still under way. Whoever is changed meanwhile must not become Void
  // by what was read before.
  save({kSaved, {{"PHONE", "12"}}});
  // One digit each for 101 to 104 and 2200: 2 is Void, 3 is Lost and 1 is Active. 103 stays Active
  // because his group belongs to V8, which this upload didn't ask.
  EXPECT_EQ(statuses(), "23112");
  const auto told = [&] { return shell.said.filter("Void").join('\n').toStdString(); };
  // Of the 2100 users from 101 to 2200 three are spared, which leaves 2097. Ten are listed, so
  // 2087 more remain.
  EXPECT_THAT(told(), testing::HasSubstr(": 101, 105, 106, 107, 108, 109, 110, 111, 112, 113 and 2087 more."));
  TCommand(site, RecordType::User).UploadAll(0);
  carryOut();
  // Now V8 has been asked too and doesn't hold 103 either, so he becomes Void; 102 is still Lost.
  EXPECT_EQ(statuses(), "23212");
  EXPECT_THAT(told(), testing::HasSubstr(": 103 (Ann Miller)."));
  EXPECT_EQ(shell.said.filter("Void").size(), 2) << "one line for each upload";
}

// The panels have no room for the first command of a transfer, so that it stands until they are told to go on.
struct UsersBehindATransfer : UsersInPanels {
  void SetUp() override {
    UsersInPanels::SetUp();
    makeUser();
    for (const auto& [number, panel] : panels) {
      // Refuses without end, but only requests for this kind of record. Other commands would be
      // answered, so whether they get through depends on their place in the queue.
      panel->misbehave(
          {.fault = sim::Fault::Refusal, .times = -1, .command = 0x25, .data = QByteArray(1, char(kUserWithCard))});
      site.queue.AddCommands(
          std::vector<Command>(12, {.record = RecordType::User, .panel = number, .first = 900, .last = 900}));
    }
  }
  // The groups in V8 come first, then those in the newer panel, joined into one text.
  bool comeToHold(const QByteArray& groups) {
    return comesTrue([&] { return groupsIn(kV8) + groupsIn(kNewer) == groups; });
  }
  void goOn() {
    for (const auto& [number, panel] : panels) panel->behave();
    ASSERT_TRUE(comesTrue([&] { return site.queue.count(1) == 0; }));
  }
  // Commands that may pass the transfer are marked with kAhead in DATASTR.
  int waitingAhead() {
    return int(
        std::ranges::count(database->rows("CMDQUE", {1}), kAhead, [](const Row& row) { return row.text("DATASTR"); }));
  }
  static UserChange cardsAre(CardStatus status) {
    const Row card{{"STATUS", int(status)}};
    return {kUser, {}, {{kV8, card}, {kNewer, card}}};
  }
};

TEST_P(UsersBehindATransfer, ALostCardGoesAheadAndNothingOlderBringsItBack) {
  // The download is queued while the card is still valid, so it would send the groups if it used
  // what was true then.
  TCommand(site, RecordType::User).DownloadAll(0);
  storeUser(site, cardsAre(CardStatus::Lost));
  ASSERT_TRUE(comeToHold("000000000000"));
  for (const auto& [number, panel] : panels)
    QObject::connect(panel, &sim::SimulatedPanel::heard,
                     [=, this, number = number] { EXPECT_NE(groupsIn(number), "05000a"); });
  goOn();
  EXPECT_EQ(groupsIn(kV8) + groupsIn(kNewer), "000000000000");
}

TEST_P(UsersBehindATransfer, AnExpiryGoesAheadAndIsSentOnce) {
  const QDateTime end = QDateTime::currentDateTime().addSecs(1);
  database->update("USERS", {1, kUser}, {{"END_DATE", end.date()}, {"END_TIME", end.time()}});
  planOnV8(RequestType::DownloadUserExpiryKvz, end);
  // Only V8 had an expiry planned, so its groups go and the newer panel keeps 05000a.
  EXPECT_TRUE(comeToHold("00000005000a"));
  EXPECT_TRUE(comesTrue([&] { return site.queue.timedCount(1) == 0; }));
}

TEST_P(UsersBehindATransfer, WhoeverGetsAnotherGroupLosesTheOldOne) {
  UserGroups groups(database->find("USERS", {1, kUser})->bytes("GROUPS"));
  for (const int panel : {kV8, kNewer}) {
    database->insert("DOORGRP", {{"SYSTEMNO", 1}, {"DROVANTEERNO", panel}, {"DEVICENO", 6}});
    groups.set(panel, GroupKind::Door, 6);
  }
  storeUser(site, {kUser, {{"GROUPS", groups.bytes()}}});
  // Waiting behind the transfer would leave him the doors of group 5 for as long, so a change of
  // group goes ahead like a loss.
  EXPECT_TRUE(comeToHold("06000a06000a"));
}

TEST_P(UsersBehindATransfer, ADeletionGoesAheadAndSparesTheNextHolderOfTheNumber) {
  const Row user{{"GROUPS", database->find("USERS", {1, kUser})->value("GROUPS")}};
  deleteUser(site, kUser);
  ASSERT_TRUE(comeToHold(""));
  // The number is given to a new user while the transfer still blocks the queue. Nothing left of
  // the deletion may strike him when the queue moves on.
  storeUser(site, {kUser, user});
  goOn();
  EXPECT_EQ(groupsIn(kV8) + groupsIn(kNewer), "05000a05000a");
}

TEST_P(UsersBehindATransfer, ALostCardOfAnotherWorkplaceOutlastsARestartAndAnAbsentPanel) {
  communications.stop([] {});
  panels[kNewer]->vanish();
  // A second connection and data module play the other workplace. The running engine can learn of
  // its change only through the database.
  TMyDatabase otherDatabase(database.alias());
  TDataModule1 other(otherDatabase, shell);
  storeUser(other, cardsAre(CardStatus::Lost));
  communications.start(1);
  ASSERT_TRUE(comesTrue([&] { return failed().size() >= 2; })) << "the commands behind it fail as ever";
  panels[kNewer]->comeBack();
  EXPECT_TRUE(comeToHold("000000000000"));
}

// Nobody else: the group by which he is let in may wait behind the transfer.
TEST_P(UsersBehindATransfer, OnlyWhoeverLosesSomethingGoesAhead) {
  for (const int panel : {kV8, kNewer}) TCommand(site, RecordType::DoorGroup).Download(panel, 0, 5, 5);
  UserGroups groups(database->find("USERS", {1, kUser})->bytes("GROUPS"));
  // Returns how many commands the change has put ahead of the transfer, one for each panel
  // concerned.
  const auto goAhead = [&](const UserChange& change) {
    const int before = waitingAhead();
    storeUser(site, change);
    return waitingAhead() - before;
  };
  const auto card = [&](const char* number) {
    return std::map<int, Row>{{kV8, cardOfNumbers(*database->find("DROVA", {1, kV8}), "12", number)}};
  };
  EXPECT_EQ(goAhead({8, {{"GROUPS", groups.bytes()}}}), 0) << "a new user";
  EXPECT_EQ(goAhead({8, {}, card("1")}), 0) << "his first card";
  // The card is recorded for V8 only, but both panels knew the old one, so both must be told.
  EXPECT_EQ(goAhead({kUser, {}, card("2")}), 2) << "another card in the place of one that both panels had";
  groups.set(kNewer, GroupKind::Alarm, 0);
  EXPECT_EQ(goAhead({kUser, {{"GROUPS", groups.bytes()}}}), 1) << "a group less";
  EXPECT_EQ(goAhead(cardsAre(CardStatus::Lost)), 2);
  const Row isVoid{{"STATUS", statusText(UserStatus::Void)}};
  // A change that is one of many waits its turn. Line for line the same change made alone goes
  // ahead to both panels, as the last check shows.
  EXPECT_EQ(goAhead({.number = 8, .fields = isVoid, .isOneOfMany = true}), 0);
  // He has to be Active again first, else the next change would take nothing from him.
  storeUser(site, {8, {{"STATUS", statusText(UserStatus::Active)}}});
  EXPECT_EQ(goAhead({8, isVoid}), 2);
}

// It takes minutes until a thousand panels are told.
TEST_P(UsersBehindATransfer, OnlyPanelsThatLetHimInAreToldAhead) {
  constexpr int kLeaver = 8;
  UserGroups groups;
  groups.set(kNewer, GroupKind::Alarm, 5);
  // Inserted directly, so that no commands come from creating him and only the loss and the
  // deletion are counted.
  database->insert("USERS", {{"SYSTEMNO", 1}, {"DEVICENO", kLeaver}, {"STATUS", "1"}, {"GROUPS", groups.bytes()}});
  storeUser(site, {kLeaver, {{"STATUS", statusText(UserStatus::Lost)}}});
  deleteUser(site, kLeaver);
  QList<int> told;
  for (const Row& command : database->rows("CMDQUE", {1}))
    if (command.text("DATASTR") == kAhead) told += command.integer("DROVANO");
  // One command for the loss and one for the deletion, both to the newer panel. V8 gave him no
  // group, so it can wait.
  EXPECT_EQ(told, QList({kNewer, kNewer}));
}

// The derived fixture needs its own line here. It runs without the dates option only, while the
// tests of UsersInPanels run with both settings.
INSTANTIATE_TEST_SUITE_P(WithoutDates, UsersBehindATransfer, testing::Values(false));
INSTANTIATE_TEST_SUITE_P(DatesOption, UsersInPanels, testing::Bool());

}  // namespace
