/*
 * Saves, deletes, uploads and copies users of a small site, and checks the cards, journal entries
 * and panel commands that follow. Most tests go through storeUser, which refuses a change or
 * stores it and queues ordinary commands for now and timed ones for the start and end of a user's
 * term. Tests that need a state which a save wouldn't produce write to the tables directly. A
 * large group is about timed commands that were lost: a mark says since when,
 * renewLostTimedCommands starts the work, and the test waits until the mark is gone.
 */
#include <gmock/gmock.h>

#include "core/records/UserAccess.h"
#include "core/site/Marks.h"
#include "core/site/TDataModule1.h"
#include "core/site/queue/UploadMarks.h"
#include "core/systems/SystemWork.h"
#include "core/users/Cards.h"
#include "core/users/RawCardUpdate.h"
#include "core/users/StoreUser.h"
#include "core/users/UserFunctions.h"
#include "core/users/UserGroups.h"
#include "core/users/UserUpload.h"
#include "core/work/CommunicationsClaim.h"
#include "core/work/RepairReport.h"
#include "core/work/transfers/LostTimedCommands.h"
#include "core/work/transfers/UnknownRecords.h"
#include "core/work/transfers/UserDownloads.h"
#include "machine/secrets/layoututil.h"
#include "support/Backups.h"
#include "support/InTimeZone.h"
#include "support/StoppedCommunications.h"
#include "support/TestDatabase.h"
#include "support/ToldShell.h"
#include "support/Waiting.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// These are also the panel numbers in keys and texts: "2.7" is user 7 on the newer panel.
constexpr int kPlain = 1, kNewer = 2, kUnused = 3;

// Gives an empty text if nothing was refused. Errors other than a UserRefusal pass through and
// fail the test.
std::string refusalOf(const std::function<void()>& work) try {
  work();
  return {};
} catch (const UserRefusal& refusal) {
  return refusal.what();
}

// A V8 panel without a memory module, and two newer ones of which one isn't in use. All have door group 5.
struct UsersTest : testing::Test {
  TestDatabase database;
  ToldShell shell;
  // Built from the two members above, so it has to stay behind them.
  TDataModule1 site{*database, shell};

  UsersTest() {
    // The journal notes this name with a change.
    site.session.OperatorName = "Ann";
    database->insert("ALRMSYS", {{"SYSTEMNO", 1}});
    for (const int panel : {kPlain, kNewer, kUnused}) {
      database->insert("DROVA", {{"SYSTEMNO", 1},
                                 {"DROVANTEERNO", panel},
                                 {"NODETYPE", panel == kPlain ? 1 : 2},
                                 {"MODE", int(panel != kUnused)},
                                 {"KVZINSTALLED", panel != kPlain},
                                 {"KVZFORMAT", "26WIEG"}});
      database->insert("DOORGRP", {{"SYSTEMNO", 1}, {"DROVANTEERNO", panel}, {"DEVICENO", 5}});
    }
    // Only the plain panel has a site code of its own, and its cards are made from that and the
    // user's number: "77/7" for user 7.
    database->insert("SYSOPT", {{"SYSTEMNO", 1}, {"DROVANTEERNO", kPlain}, {"SITECODEA", "77"}});
  }

  // The panel must exist, as the result isn't checked.
  Row panel(int number) { return *database->find("DROVA", {1, number}); }
  // The key is system, user, record type and panel. Type 0 is a card in use, as void cards of
  // removed panels have type 1. A missing card gives an empty row.
  Row card(int user, int panel) { return database->find("USERSCARDS", {1, user, 0, panel}).value_or(Row()); }
  QString pinOn(int user, int panel) { return DecodeOperatorPassword(card(user, panel).text("PINCARDNO")); }
  // Built for the format of the newer panel, whichever panel the card is given to later.
  Row numbered(int siteCode, int number) {
    return cardOfNumbers(panel(kNewer), QString::number(siteCode), QString::number(number));
  }

  // Gives a user one door group on these panels, and a PIN in the scrambled form in which it is
  // stored. Group 5 exists on the three panels, so another number is a way to get a refusal.
  static Row withDoors(std::initializer_list<int> panels, const QString& pin = {}, int group = 5) {
    UserGroups groups;
    for (const int panel : panels) groups.set(panel, GroupKind::Door, group);
    return {{"GROUPS", groups.bytes()}, {"PINCARDNO", EncodeOperatorPassword(pin)}};
  }
  // As another program may have stored it: without cards.
  void openDoorsToAll() {
    database->execute("USERS", R"(UPDATE "USERS" SET "GROUPS" = ?)", {withDoors({kPlain, kNewer}).value("GROUPS")});
  }
  std::string refusal(const UserChange& change) {
    return refusalOf([&] { storeUser(site, change); });
  }

  // A command with a send time is a timed one. The text is panel, first user and description, as
  // in "1.7 DownLoad Users".
  QStringList queued(bool timed) {
    QStringList commands;
    for (const Row& row : database->rows("CMDQUE", {1}))
      if (row.isNothing("SENDDATETIME") != timed)
        commands += row.text("DROVANO") + '.' + row.text("DEVSTRTNO") + ' ' + row.text("DESCRIPTION").trimmed();
    return commands;
  }

  // The panels and users whose starts and ends a system queues when it becomes the current one.
  QStringList termsQueuedBy(int system) {
    site.session.GlobalSystemNo = system;
    renewLostTimedCommands(site);
    // The commands are queued in the background, and the mark goes when that is done. Reading the
    // table earlier would give a part of them.
    EXPECT_TRUE(comesTrue([&] { return !timedCommandsLostSince(*database, system); }));
    QStringList terms;
    for (const Row& timed : database->rows("USERCMDS", {system}))
      terms += timed.text("DROVANO") + '.' + timed.text("DEVICENO");
    return terms;
  }
};

TEST_F(UsersTest, ASaveMakesCardsJournalAndDownloads) {
  Row fields = withDoors({kPlain}, "4711");
  fields.set("FIRST_NAME", "Jo").set("LAST_NAME", "Smith").set("PICTURE", QByteArray("jpeg"));
  fields.set("END_DATE", QDate(2050, 1, 2)).set("END_TIME", QTime(17, 30)).set("LST_REGIONSTR", "Hall");
  // Only the newer panel is given a card here. The plain one gets its card because the user has a
  // door group there.
  storeUser(site, {7, fields, {{kNewer, numbered(12, 345)}}, {{"FIELDDESCRIPTION2", "Locker 4"}}});
  const Row user = *database->find("USERS", {1, 7});
  // Behind the description stand the status and the layout code, both 1.
  EXPECT_EQ(user.text("DESCRIPTION").trimmed() + user.text("STATUS") + user.text("LAYOUTCODE"), "SmithJ11");
  EXPECT_EQ(card(7, kPlain).text("SITECODE") + '/' + card(7, kPlain).text("CARDNO"), "77/7");
  EXPECT_EQ(pinOn(7, kPlain) + pinOn(7, kNewer), "47114711");
  // A user's cards are told apart by this number, so two panels must not get the same one.
  EXPECT_NE(card(7, kPlain).integer("CARDID"), card(7, kNewer).integer("CARDID"));
  // He has neither doors nor a card on the third panel, so nothing is made for it.
  EXPECT_TRUE(card(7, kUnused).isEmpty());
  EXPECT_THAT(queued(false), ElementsAre("1.7 DownLoad Users", "2.7 DownLoad Users"));

  // A PIN that a panel has of its own stays until the user's is changed.
  database->update("USERSCARDS", {1, 7, 0, kPlain}, {{"PINCARDNO", EncodeOperatorPassword("1")}});
  // Saves the same PIN once more, which is no change, so the panel's own PIN stays. Saving only a
  // phone number leaves it alone too.
  storeUser(site, {7, fields});
  storeUser(site, {7, {{"PHONE", "12"}}});
  EXPECT_EQ(pinOn(7, kPlain), "1");
  storeUser(site, {7, {{"PINCARDNO", EncodeOperatorPassword("0815")}}});
  EXPECT_EQ(pinOn(7, kPlain) + pinOn(7, kNewer), "08150815");

  const Rows journal = database->rows("USRJRNL", {1, 7});
  // Four saves leave three entries, because the second one changed nothing.
  ASSERT_EQ(journal.size(), 3u);
  EXPECT_EQ(journal[0].bytes("PICTURE"), "jpeg");
  // The picture stands only in the entry of the save that brought it, while texts such as the
  // region are repeated.
  EXPECT_TRUE(journal[1].isNothing("PICTURE"));
  EXPECT_EQ(journal[1].text("OPERATORNAME") + journal[1].text("PHONE") + journal[1].text("LSTDR_REGIONSTR"),
            "Ann12Hall");
  // The journal has the end in two columns that are both date and time. The date is taken from one
  // and the time from the other.
  EXPECT_EQ(QDateTime(journal[1].dateTime("END_DATE").date(), journal[1].dateTime("END_TIME").time()), endOf(user));
}

TEST_F(UsersTest, ANewUserIsWherePanelsHaveSeenHisNumber) {
  const QDateTime heard({2024, 1, 2}, {8, 0});
  // The newer panel has heard number 7 before there was a user of that number.
  database->insert(
      "PASSAGES",
      {{"SYSTEMNO", 1}, {"DEVICENO", 7}, {"LSTDR_REGION", 3}, {"LST_DROVA", kNewer}, {"LSTDR_HEARD", heard}});
  // The empty region among the fields must not wipe out the one that was heard. The passage then
  // moves into the user's record and is gone from its own table.
  storeUser(site, {7, {{"LAST_NAME", "Smith"}, {"LSTDR_REGION", QVariant()}}});
  const Row user = *database->find("USERS", {1, 7});
  EXPECT_EQ(user.text("LAST_NAME") + user.text("LSTDR_REGION") + user.text("LST_DROVA"), "Smith32");
  EXPECT_EQ(user.dateTime("LSTDR_HEARD"), heard);
  EXPECT_FALSE(database->exists("PASSAGES", {}));
}

TEST_F(UsersTest, NoTwoUsersOfAPanelShareACardOrPin) {
  storeUser(site, {7, withDoors({kPlain}, "4711").set("LAST_NAME", "Smith"), {{kNewer, numbered(12, 345)}}});
  // Empties the queue, so that the check below shows that refused saves queue nothing.
  site.queue.removeAll(1);
  EXPECT_THAT(refusal({8, {}, {{kNewer, numbered(12, 345)}}}), HasSubstr("belongs to user 7 (Smith)"));
  EXPECT_EQ(refusal({8, withDoors({kPlain}, "4711")}), "This PIN can't be used on Drovanteer 1. Choose another one.");
  EXPECT_EQ(refusal({8, withDoors({kPlain}, "", 6)}), "Drovanteer 1 has no Door Group 6.");
  // A refusal leaves nothing half done: neither a user nor a journal entry.
  EXPECT_FALSE(database->exists("USERS", {1, 8}) || database->exists("USRJRNL", {1, 8}));
  EXPECT_THAT(queued(false), IsEmpty());

  // Elsewhere, or where the PIN doesn't go, both are free; but not on a panel that is added later.
  EXPECT_EQ(refusal({8, withDoors({kUnused}, "4711"), {{kUnused, numbered(12, 345)}}}), "");
  // User 1001 may have the PIN on panel 1, which has no module, but not on panel 2, where the card
  // of user 7 already has it.
  EXPECT_EQ(refusal({1001, withDoors({kPlain}, "4711")}), "");
  EXPECT_THAT(refusal({1001, withDoors({kPlain, kNewer}, "4711")}), HasSubstr("Drovanteer 2"));

  // A card that is marked as reassigned no longer holds its number, so user 9 can have it. After
  // that user 7 can't make his card active again.
  database->update("USERSCARDS", {1, 7, 0, kNewer}, {{"STATUS", int(CardStatus::ReAssigned)}});
  EXPECT_EQ(refusal({9, {}, {{kNewer, numbered(12, 345)}}}), "");
  EXPECT_THAT(refusal({7, {}, {{kNewer, {{"STATUS", int(CardStatus::Active)}}}}}), HasSubstr("user 9"));
}

TEST_F(UsersTest, ScrambledPinsThatDifferInCaseAreDifferent) {
  storeUser(site, {7, withDoors({kNewer}).set("PINCARDNO", "abc")});
  // User 8 is the one who asks, so the PIN of user 7 counts as somebody else's. A comparison that
  // ignores case would take "ABC" for the same PIN.
  EXPECT_TRUE(isPinTaken(*database, panel(kNewer), "abc", 8));
  EXPECT_FALSE(isPinTaken(*database, panel(kNewer), "ABC", 8));
}

// Both panels are given a card for each user then, as in a copied system.
TEST_F(UsersTest, APinThatWasFreeElsewhereIsNotTakenAlong) {
  // The PINs of the five users on one panel, in this order, with nothing between the strokes where
  // there is none.
  const auto pins = [this](int number) {
    QStringList all;
    for (const int user : {7, 8, 1001, 1002, 1003}) all += pinOn(user, number);
    return all.join('/');
  };
  storeUser(site, {7, withDoors({kPlain}, "4711")});
  storeUser(site, {8, withDoors({kNewer}, "4711")});
  storeUser(site, {1001, withDoors({kPlain}, "4711")});
  storeUser(site, {1002});
  storeUser(site, {1003, withDoors({kPlain}, "0815")});
  openDoorsToAll();
  for (const int number : {kPlain, kNewer}) BuildUserCards(*database, panel(number));
  // On panel 1 user 7 has 4711, so user 8 goes without. User 1001 may share it there, and 1002,
  // who has none of his own, gets the one made from his number.
  EXPECT_EQ(pins(kPlain), "4711//4711/" + PinCardNumber(1002) + "/0815");
  // On panel 2 user 8 had it first, so 7 and 1001 go without.
  EXPECT_EQ(pins(kNewer), "/4711///0815");

  database->update("DROVA", {1, kPlain}, {{"KVZINSTALLED", true}});
  // With a module the PIN of 1001 does collide with that of user 7. He loses it and is reported.
  // The PIN made for 1002 goes too, but without a report.
  EXPECT_THAT(takeCardsIntoModule(*database, panel(kPlain)), ElementsAre(1001));
  EXPECT_EQ(pins(kPlain), "4711////0815");
}

TEST_F(UsersTest, ThePresentSiteCodeGoesIntoAModule) {
  storeUser(site, {7, withDoors({kPlain})});
  // The card was made with 77. Moving it into the module takes the code that the panel has now,
  // without its leading zeros.
  database->update("SYSOPT", {1, kPlain}, {{"SITECODEA", "000042"}});
  takeCardsIntoModule(*database, panel(kPlain));
  EXPECT_EQ(card(7, kPlain).text("SITECODE") + '/' + card(7, kPlain).text("CARDNO"), "42/7");
}

TEST_F(UsersTest, CardsFitTheirPanelsFormat) {
  // A missing second text means raw data, and an empty one a missing card number: the test is for
  // null, so "12" with "" is still taken as numbers and refused.
  const auto shown = [](const char* format, const QString& first, const QString& second = {}) -> QString {
    const Row panel{{"KVZFORMAT", format}};
    try {
      const Row card = second.isNull() ? cardOfRawData(panel, first) : cardOfNumbers(panel, first, second);
      return card.text("RAWCARDDATA") + ' ' + card.text("SITECODE") + ' ' + card.text("CARDNO");
    } catch (const UserRefusal&) {
      return "refused";
    }
  };
  const QString raw = BuildRawCard26({12, 345});
  EXPECT_EQ(shown("26WIEG", "012", "345"), raw + " 12 345");
  // A leading zero is dropped, so the same card has one spelling and can be compared as text.
  EXPECT_EQ(shown("26WIEG", '0' + raw), raw + " 12 345");
  // In these formats the raw data isn't taken apart into site code and number.
  EXPECT_EQ(shown("C_36BIT", "36.01.2.3.4.5.6"), "36.1.2.3.4.5.6 <undefined> <undefined>");
  EXPECT_EQ(shown("0USRDEF", "40.1.2.3.4.5.6"), "40.1.2.3.4.5.6 <undefined> <undefined>");
  EXPECT_EQ(shown("26WIEG", "0.0.0.0.0.0.00"), "  ");
  // In turn: a length of 27 bits, a byte too few, a byte over 255, an empty one and one too many.
  for (const char* wrong : {"27.1.2.3.4.5.6", "26.1.2.3.4.5", "26.1.2.3.4.5.256", "26.1.2..4.5.6", "26.1.2.3.4.5.6.7"})
    EXPECT_EQ(shown("26WIEG", wrong), "refused") << wrong;
  // A 26-bit card has eight bits for the site code, so 255 is the highest.
  EXPECT_EQ(shown("26WIEG", "256", "1"), "refused");
  EXPECT_EQ(shown("26WIEG", "12", ""), "refused");
  EXPECT_EQ(shown("C_36BIT", "12", "1"), "refused");
}

TEST_F(UsersTest, TimedCommandsGoToPanelsThatDoNotKnowThePeriod) {
  const QDate today = QDate::currentDate();
  // A save replaces the user's earlier timed commands, so the list shows what belongs to the
  // latest status alone. It is sorted because the order in the queue doesn't matter here.
  const auto saveAs = [&](UserStatus status) {
    storeUser(site,
              {7, {{"STATUS", statusText(status)}, {"START_DATE", today.addDays(2)}, {"END_DATE", today.addDays(9)}}});
    QStringList commands = queued(true);
    commands.sort();
    return commands;
  };
  const char *activation = "1.7 Activate User", *expiry = "1.7 Cancel Expired User";
  // A Lost user gets no activation, only the end of his term, and that on both panels.
  EXPECT_THAT(saveAs(UserStatus::Lost), ElementsAre(expiry, "2.7 Cancel Expired User (KVZ)"));
  // From here on the newer panel is sent the term itself, so only the plain one needs commands for
  // it.
  database->update("ALRMSYS", {1}, {{"SENDSTARTENDTIMETOPANEL", "T"}});
  EXPECT_THAT(saveAs(UserStatus::Active), ElementsAre(activation, expiry));
  EXPECT_THAT(saveAs(UserStatus::Void), ElementsAre(expiry));
  // An Expired user needs an activation on the newer panel all the same.
  EXPECT_THAT(saveAs(UserStatus::Expired), ElementsAre(activation, expiry, "2.7 Activate User (KVZ)"));

  site.queue.removeAll(1);
  Transaction transaction(site.database);
  // Each call does a part of the work and returns false at the end. After the queue was emptied,
  // the same three commands come back, without an ordinary one.
  for (TimedCommandsOfAll all(site, QDateTime::currentDateTime()); all.queueMore();) {
  }
  transaction.commit();
  EXPECT_EQ(queued(true).size(), 3);
  EXPECT_THAT(queued(false), IsEmpty());
}

// Else he would keep his groups for good.
TEST_F(UsersTest, AnEndThatIsJustOverIsStillToldByAComputerWhoseClockIsBehind) {
  // Two minutes ago. Date and time are both taken from this moment, so it also works just after
  // midnight.
  const QDateTime end = QDateTime::currentDateTime().addSecs(-120);
  const auto saveAs = [&](UserStatus status) {
    storeUser(site, {7, {{"STATUS", statusText(status)}, {"END_DATE", end.date()}, {"END_TIME", end.time()}}});
    return queued(true);
  };
  EXPECT_THAT(saveAs(UserStatus::Expired), IsEmpty());
  // The end is over already, but a user who is stored as Active still gets his cancellation
  // queued.
  EXPECT_THAT(saveAs(UserStatus::Active), ElementsAre("1.7 Cancel Expired User", "2.7 Cancel Expired User (KVZ)"));
}

TEST_F(UsersTest, WhoExpiredAtHisEndIsLetInByALaterOne) {
  const auto on = [](const char* field, int days) { return Row{{field, QDate::currentDate().addDays(days)}}; };
  // Values of the second row win, which lets a case replace a single field.
  const auto with = [](Row row, const Row& more) {
    row.merge(more);
    return row;
  };
  const Row expired{{"STATUS", statusText(UserStatus::Expired)}}, lost{{"STATUS", statusText(UserStatus::Lost)}};
  const Row ended = with(expired, on("END_DATE", -1)), later = on("END_DATE", 30);
  // An Expired user becomes Active only if his old end was over, the change brings a different end
  // that isn't, or none, and it names no status. A case is its name, the stored user, the change
  // and the expected status.
  const std::tuple<const char*, Row, Row, UserStatus> cases[] = {
      {"a later end", ended, later, UserStatus::Active},
      {"no end any more", ended, {{"END_DATE", QVariant()}}, UserStatus::Active},
      {"a term to come", ended, with(later, on("START_DATE", 9)), UserStatus::Active},
      {"an end that is over too", with(expired, on("END_DATE", -9)), on("END_DATE", -1), UserStatus::Expired},
      {"no other end", ended, {{"PHONE", "12"}}, UserStatus::Expired},
      {"expired by an operator", with(expired, on("END_DATE", 9)), later, UserStatus::Expired},
      {"expired without an end", expired, later, UserStatus::Expired},
      {"with a status", ended, with(later, expired), UserStatus::Expired},
      {"lost", with(lost, on("END_DATE", -1)), later, UserStatus::Lost},
  };
  for (const auto& [name, before, change, status] : cases) {
    database->remove("USERS", {1, 7});
    // Put into the table directly, so that the user starts with exactly this status and end and no
    // earlier save has acted on them.
    database->insert("USERS", with(before, {{"SYSTEMNO", 1}, {"DEVICENO", 7}}));
    storeUser(site, {7, change});
    EXPECT_EQ(statusOf(*database->find("USERS", {1, 7})), status) << name;
  }
}

// Midnight of 6 September 2026 in Chile, where the clock goes from there to 01:00.
TEST_F(UsersTest, APeriodAlsoHoldsAtAnHourThatSummerTimeLeavesOut) {
  const InTimeZone zone("America/Santiago");
  const QDateTime change = QDate(2026, 9, 6).startOfDay();
  // One second before the change and the moment itself. At that moment a term that starts then
  // holds already, and one that ends then is over.
  for (const int seconds : {-1, 0}) {
    const QDateTime now = change.addSecs(seconds);
    EXPECT_EQ(getsGroups({{"STATUS", "1"}, {"START_DATE", change.date()}}, {}, false, now), seconds == 0);
    EXPECT_EQ(getsGroups({{"STATUS", "1"}, {"END_DATE", change.date()}}, {}, false, now), seconds != 0);
  }
}

TEST_F(UsersTest, InTheHourThatComesTwiceAPeriodGoesByTheFirst) {
  // Each case has the time that the clock shows twice, and the first moment when it does, in UTC.
  // In Berlin 2:30 is first shown in summer time, two hours ahead, so at 0:30 UTC. At Lord Howe
  // the clock goes back by only half an hour.
  const std::tuple<const char*, QDateTime, QDateTime> cases[] = {
      {"Europe/Berlin", {{2027, 10, 31}, {2, 30}, Qt::UTC}, {{2027, 10, 31}, {0, 30}, Qt::UTC}},
      {"America/Havana", {{2027, 11, 7}, {0, 0}, Qt::UTC}, {{2027, 11, 7}, {4, 0}, Qt::UTC}},
      {"Australia/Lord_Howe", {{2027, 4, 4}, {1, 45}, Qt::UTC}, {{2027, 4, 3}, {14, 45}, Qt::UTC}}};
  for (const auto& [name, shown, first] : cases) {
    const InTimeZone zone(name);
    // January and July lie on either side of the change, so the result must not depend on which
    // offset was used last.
    for (const int month : {1, 7}) {
      SCOPED_TRACE(name + std::to_string(month));
      // The moment is given as a distance from the first showing. A start counts from that second
      // on, and an end is over at it.
      const auto isLetIn = [&](const char* limit, int seconds) {
        const QDateTime now = first.addSecs(seconds).toLocalTime();
        const Row user{
            {"STATUS", "1"}, {QString(limit) + "_DATE", shown.date()}, {QString(limit) + "_TIME", shown.time()}};
        QDate(2027, month, 1).startOfDay().toSecsSinceEpoch();  // the system reads the next time by its offset
        return getsGroups(user, {}, false, now);
      };
      EXPECT_FALSE(isLetIn("START", -1));
      EXPECT_TRUE(isLetIn("START", 0));
      EXPECT_TRUE(isLetIn("END", -1));
      EXPECT_FALSE(isLetIn("END", 0));
    }
  }
}

TEST_F(UsersTest, LostTimedCommandsComeBackWithThoseThatFellDueMeanwhile) {
  const QDate today = QDate::currentDate();
  // User 7 ended 20 days ago and user 8 twelve, and 900 ends in nine days. User 9, below, started
  // ten days ago.
  for (const auto& [user, end] : {std::pair(7, -20), {8, -12}, {900, 9}})
    storeUser(site, {user, withDoors({kPlain}).set("END_DATE", today.addDays(end))});
  storeUser(site, {9, withDoors({kPlain}).set("START_DATE", today.addDays(-10))});
  site.queue.removeAll(1);
  renewLostTimedCommands(site);
  EXPECT_THAT(queued(true), IsEmpty()) << "not without the mark";

  // In general the panels had been told up to nine days ago, but panel 1 only up to twelve. So it
  // lacks the end of 8 and the start of 9, but not the end of 7, and panel 2 lacks only what is
  // still to come.
  ToldUntil told = today.addDays(-9).startOfDay();
  told.ofPanels[kPlain] = today.addDays(-12).startOfDay();  // it was away then
  markTimedCommandsLost(*database, 1, told);
  // A second loss with a later date must not shorten the first one, or what fell due between the
  // two would be forgotten.
  markTimedCommandsLost(*database, 1, today.startOfDay());
  renewLostTimedCommands(site);
  ASSERT_TRUE(comesTrue([&] { return !timedCommandsLostSince(*database, 1); }));
  EXPECT_THAT(queued(true),
              testing::UnorderedElementsAre("1.8 Cancel Expired User", "1.9 Activate User", "1.900 Cancel Expired User",
                                            "2.900 Cancel Expired User (KVZ)"));
}

TEST_F(UsersTest, TimedCommandsThatARepairHasLostComeBack) {
  const QDate today = QDate::currentDate();
  for (const auto& [user, end] : {std::pair(7, -20), {8, -3}, {900, 9}})
    storeUser(site, {user, withDoors({kPlain}).set("END_DATE", today.addDays(end))});
  // The program was last running ten days ago. So the end three days ago hasn't been told to
  // anyone, while that of 20 days ago has.
  Marks(*database).set(kMarkOfClock, "1", today.addDays(-10).startOfDay().toUTC().toString(Qt::ISODate));
  const QStringList waiting = queued(true);
  // Takes the timed commands of one panel away, as a damaged table might. The repair report below
  // is what leads to their return.
  database->execute("CMDQUE", R"(DELETE FROM "CMDQUE" WHERE "SENDDATETIME" IS NOT NULL AND "DROVANO" = ?)", {kNewer});
  logRepair(*database, {.oldFile = {}, .losses = {{"CMDQUE", 1}}});
  renewLostTimedCommands(site);
  ASSERT_TRUE(comesTrue([&] { return !timedCommandsLostSince(*database, 1); }));
  // What was waiting before the loss is back, without doubles, and user 8 is added on both panels.
  EXPECT_THAT(queued(true), testing::UnorderedElementsAreArray(
                                waiting + QStringList{"1.8 Cancel Expired User", "2.8 Cancel Expired User (KVZ)"}));
}

// Which his panel, that is away since then, hasn't been told yet.
TEST_F(UsersTest, ALostEndInTheHourThatComesTwiceComesBack) {
  const InTimeZone zone("Europe/Berlin");
  // 0:30 UTC is the first of the two times that clocks in Berlin show 2:30 on that day.
  const QDateTime end = QDateTime({2026, 10, 25}, {0, 30}, Qt::UTC).toLocalTime();
  storeUser(site, {7, withDoors({kPlain}).set("END_DATE", end.date()).set("END_TIME", end.time())});
  const RequestType expiry = RequestType::DownloadUserExpiry;
  // This waiting command is the only sign that panel 1 hasn't been told, as the clock's mark is
  // already in December.
  site.queue.AddTimedCommand({.request = expiry, .record = RecordType::User, .panel = kPlain, .first = 7, .last = 7},
                             end);
  Marks(*database).set(kMarkOfClock, "1", "2026-12-01T12:00:00Z");
  // Has to be read before the queue is emptied, since the waiting commands are part of the answer.
  const ToldUntil told = *toldUntil(*database, 1);
  site.queue.removeAll(1);
  markTimedCommandsLost(*database, 1, told);
  renewLostTimedCommands(site);
  ASSERT_TRUE(comesTrue([&] { return !timedCommandsLostSince(*database, 1); }));
  EXPECT_THAT(queued(true), ElementsAre("1.7 Cancel Expired User"));
}

TEST_F(UsersTest, TheUsersOfACopiedSystemExpireOnceItIsTheCurrentOne) {
  const QDate today = QDate::currentDate();
  // Ends 6, 20 and 3 days ago and one in nine days. The clock's mark is four days old, and panel 1
  // still has a command waiting from six days ago.
  for (const auto& [user, end] : {std::pair(6, -6), {7, -20}, {8, -3}, {900, 9}})
    storeUser(site, {user, withDoors({kPlain}).set("END_DATE", today.addDays(end))});
  Marks(*database).set(kMarkOfClock, "1", today.addDays(-4).startOfDay().toUTC().toString(Qt::ISODate));
  site.queue.AddTimedCommand(
      {.request = RequestType::DownloadUserExpiry, .record = RecordType::User, .panel = kPlain, .first = 6, .last = 6},
      today.addDays(-6).startOfDay());
  const auto copy = [&](LongJob::Worker& worker) {
    SystemWork::copy(worker, std::make_unique<SnapshotSource>(database.alias(), Place{1}),
                     {.target = {2}, .asOf = today.addDays(-10).startOfDay()});
  };
  ASSERT_TRUE(runJob(database.alias(), copy).succeeded());
  // Panel 2 has been told up to the clock's mark, so the end of 6 isn't repeated there. If the
  // date of the copy, ten days ago, decided, "2.6" would be in the list too.
  EXPECT_THAT(termsQueuedBy(2), ElementsAre("1.6", "1.8", "1.900", "2.8", "2.900")) << "panel 1 was away when 6 ended";
}

// One system of these panels is active, and another one later.
struct UsersOfACopy : UsersTest {
  // The flag is first taken from all systems, so that exactly one is live. Noting the activation
  // then settles what this system still has to tell the panels.
  void activate(int system) {
    StoppedCommunications panels;
    database->execute("ALRMSYS", R"(UPDATE "ALRMSYS" SET "LIVESYSTEM" = 'F')");
    database->update("ALRMSYS", {system}, {{"LIVESYSTEM", true}});
    CommunicationsClaim(site, panels).noteActivation(system);
  }
  // Days are counted from today, so a negative number is an end that is over.
  void store(int user, int days) {
    storeUser(site, {user, withDoors({kPlain}).set("END_DATE", QDate::currentDate().addDays(days))});
  }
  void copy(const QDateTime& asOf = QDateTime::currentDateTime()) {
    const auto copy = [&](LongJob::Worker& worker) {
      SystemWork::copy(worker, std::make_unique<SnapshotSource>(database.alias(), Place{1}),
                       {.target = {2}, .asOf = asOf});
    };
    ASSERT_TRUE(runJob(database.alias(), copy).succeeded());
  }
  // Notes when a system last ran. Up to then its panels count as told, apart from those with
  // commands still waiting.
  void ran(int system, const QDateTime& last) {
    Marks(*database).set(kMarkOfClock, QString::number(system), last.toUTC().toString(Qt::ISODate));
  }
  // A negative number of days lies ahead.
  static QDateTime ago(int days) { return QDateTime::currentDateTime().addDays(-days); }
  // Since the other one is active. What was to come within nine days has fallen due.
  void letAWeekPass() {
    ran(1, ago(7));
    // Moves the due commands of both systems to four days ago: an end in three days is then
    // overdue, and one in nine days stays as it is.
    database->execute("CMDQUE", R"(UPDATE "CMDQUE" SET "SENDDATETIME" = ? WHERE "SENDDATETIME" BETWEEN ? AND ?)",
                      {ago(4), ago(7), ago(-8)});
  }
};

TEST_F(UsersOfACopy, WhatItHasToldThePanelsIsNotToldAgainByTheOriginal) {
  // The third panel is in use in the original but not in the copy, so the copy can't have told it
  // anything.
  database->update("DROVA", {1, kUnused}, {{"MODE", 1}});
  store(7, 3);
  store(9, 9);
  copy();
  database->update("DROVA", {2, kUnused}, {{"MODE", 0}});  // as in a copy for tests
  // Stored after the copy was made, so only the original knows user 8.
  store(8, 3);
  activate(2);
  letAWeekPass();
  constexpr int kClockWasAhead = 30;
  // The copy's last run lies 30 days ahead. Taken at its word, it would make the end of user 9
  // count as told too.
  ran(2, ago(-kClockWasAhead));
  // A command that has waited for five days shows that panel 1 was away while the copy ran.
  database->insert("CMDQUE", {{"SYSTEMNO", 2}, {"COMMANDID", 500'000}, {"DROVANO", kPlain}, {"SENDDATETIME", ago(5)}});
  activate(1);
  EXPECT_THAT(queued(true).filter(".7 "),
              testing::UnorderedElementsAre("1.7 Cancel Expired User", "3.7 Cancel Expired User (KVZ)"))
      << "the copy has told panel 2, and he may have another end by now; panel 1 was away";
  // Two for user 7, and three each for 8 and 9 on the three panels.
  EXPECT_EQ(queued(true).size(), 8) << "8 is unknown to the copy, and 9 ends later";
  EXPECT_EQ(database->rows("USERCMDS", {1}).size(), 8u);
}

TEST_F(UsersOfACopy, WhatTheOriginalHasToldThePanelsIsNotToldAgainByACopyThatWasLookedInto) {
  activate(1);
  store(7, 3);
  copy();
  // Looking into the copy makes it the current system, and it then queues the end of user 7 for
  // both panels although it isn't active.
  site.session.GlobalSystemNo = 2;
  renewLostTimedCommands(site);
  ASSERT_TRUE(comesTrue([&] { return !timedCommandsLostSince(*database, 2); }));
  EXPECT_EQ(database->rows("CMDQUE", {2}).size(), 2u);
  letAWeekPass();
  // The original has told everything: its queue is empty and it ran until now. On activation the
  // copy must drop its own two commands instead of sending them a second time.
  database->execute("CMDQUE", R"(DELETE FROM "CMDQUE" WHERE "SYSTEMNO" = 1)");
  ran(1, ago(0));
  activate(2);
  EXPECT_EQ(database->rows("CMDQUE", {2}).size(), 0u);
}

// Panel 1 was away when 7 ended.
TEST_F(UsersOfACopy, UnderANumberThatAnEarlierOneHadItStillTellsWhatAPanelLacks) {
  store(7, -3);
  site.queue.AddTimedCommand(
      {.request = RequestType::DownloadUserExpiry, .record = RecordType::User, .panel = kPlain, .first = 7}, ago(4));
  // The mark of an earlier system 2 is still there and lies 30 days back or ahead. Neither may be
  // taken for that of the copy.
  for (const int earlier : {30, -30}) {  // or with a clock that was ahead
    ran(1, ago(0));
    ran(2, ago(earlier));
    copy();
    activate(2);
    // Panel 2 was told while system 1 ran, and only panel 1 still has a command waiting.
    EXPECT_THAT(termsQueuedBy(2), ElementsAre("1.7"));
    // Makes number 2 free for the second round. The mark of its last run stays behind and is set
    // anew there.
    for (const char* table : {"ALRMSYS", "CMDQUE", "USERCMDS"})
      database->execute(table, QString(R"(DELETE FROM "%1" WHERE "SYSTEMNO" = 2)").arg(table));
    activate(1);
  }
}

TEST_F(UsersOfACopy, WhatASystemHasToldIsNotToldAgainWhenItIsImportedInItsOldPlace) {
  store(7, -10);
  // By the mark of system 1 alone, 30 days old, the end ten days ago would be queued. System 2
  // itself ran until now, and that is what counts for a system that returns to its old number.
  ran(1, ago(30));
  ran(2, ago(0));
  copy(ago(1));
  activate(2);
  EXPECT_THAT(termsQueuedBy(2), IsEmpty());
}

TEST_F(UsersOfACopy, ThatRanInBetweenItHasNotToldAPanelThatWasAway) {
  copy();
  // Stored after the copy, so the copy doesn't know of this end.
  store(7, -4);
  ran(1, ago(0));
  ran(2, ago(2));
  ToldUntil told = ago(0);
  // Panel 1 has its own date, six days ago, which lies before the end. The last run of system 2
  // comes after that end and must still not make it count as told.
  told.ofPanels[kPlain] = ago(6);
  markTimedCommandsLost(*database, 1, told);
  renewLostTimedCommands(site);
  ASSERT_TRUE(comesTrue([&] { return !timedCommandsLostSince(*database, 1); }));
  EXPECT_THAT(queued(true), ElementsAre("1.7 Cancel Expired User"));
}

// The version before wrote the time of the starts, that of the ends and when it did.
TEST_F(UsersTest, EndsThatAnOlderVersionHasNotedAsLostComeBack) {
  const auto daysAgo = [](int days) { return QDateTime::currentDateTime().addDays(-days).toString(Qt::ISODate); };
  storeUser(site, {7, withDoors({kPlain}).set("END_DATE", QDate::currentDate().addDays(-10))});
  // The middle time, 20 days ago, is the one for the ends. The end ten days ago lies after it and
  // has to come back for both panels.
  database->insert("CONFIG", {{"ID", -101}, {"DATA", QStringList{daysAgo(0), daysAgo(20), daysAgo(0)}.join(' ')}});
  renewLostTimedCommands(site);
  ASSERT_TRUE(comesTrue([&] { return !timedCommandsLostSince(*database, 1); }));
  EXPECT_THAT(queued(true), ElementsAre("1.7 Cancel Expired User", "2.7 Cancel Expired User (KVZ)"));
}

TEST_F(UsersTest, ADeletedUserLeavesOnlyHisJournal) {
  for (const int user : {7, 8})
    storeUser(site, {user, withDoors({kPlain}).set("END_DATE", QDate(2050, 1, 1)), {}, {{"FIELDDESCRIPTION1", "x"}}});
  // Only ordinary commands are cleared. The timed ones stay, so the test can see that the deletion
  // removes those of user 7 and keeps those of user 8.
  site.queue.removeAll(1, 0, CommandQueue::Which::Ordinary);
  deleteUser(site, 7);
  for (const char* table : {"USERS", "USERSCARDS", "USRDEINF"}) EXPECT_FALSE(database->exists(table, {1, 7})) << table;
  // Both panels are told, though he had doors only on the first.
  EXPECT_THAT(queued(false), ElementsAre("1.7 Delete Users", "2.7 Delete Users"));
  EXPECT_THAT(queued(true),
              ElementsAre("1.8 Cancel Expired User", "2.8 Cancel Expired User (KVZ)", "1.7 Urgent Download of User"));
  // The two that remain belong to user 8.
  EXPECT_EQ(database->rows("USERCMDS", {1}).size(), 2u);
  // His last journal entry shows him as Void, as there is no user record left to tell it.
  EXPECT_EQ(statusOf(database->rows("USRJRNL", {1, 7}).back()), UserStatus::Void);
  EXPECT_NE(refusalOf([&] { deleteUser(site, 0); }), "");
}

TEST_F(UsersTest, NothingChangesThatThePanelsCannotBeTold) {
  storeUser(site, {7});
  // The highest number that an ordinary command may have is already used, so no further one can be
  // queued.
  site.session.NonTimedCommandThreshold = database->rows("CMDQUE", {1}).back().integer("COMMANDID");
  EXPECT_THAT(refusal({7, {{"STATUS", statusText(UserStatus::Lost)}}}), HasSubstr("no room"));
  EXPECT_THAT(refusalOf([&] { deleteUser(site, 7); }), HasSubstr("no room"));
  // The refused save and the refused deletion have both left the user as he was.
  EXPECT_EQ(statusOf(*database->find("USERS", {1, 7})), UserStatus::Active);
}

TEST(UserGroups, AMergeTakesAwayOnlyTheSameGroup) {
  const auto of = [](const char* hex) { return UserGroups(QByteArray::fromHex(hex)); };
  // Arguments are what the user has, what is taken away and what is added. On panel 1 the 01 is
  // taken away, 02 stays because 09 is another group, and 03 gives way to 05. On panel 2 the 06
  // stays at first, as 07 is another group, and is then replaced by 09.
  EXPECT_EQ(MergeUserGroups(of("010203 040506"), of("010900 000807"), of("000005 000809")), of("000205 040509"));
}

TEST_F(UsersTest, TheUsersOfAGroupAreFound) {
  for (const int user : {7, 8, 9}) storeUser(site, {user, withDoors({user == 8 ? kPlain : kNewer})});
  EXPECT_THAT(usersInGroup(*database, 1, {kNewer}, GroupKind::Door, 5, 10), ElementsAre(7, 9));
  // The last argument limits the result: user 9 would belong here as well, but two are enough.
  EXPECT_THAT(usersInGroup(*database, 1, {kPlain, kNewer}, GroupKind::Door, 5, 2), ElementsAre(7, 8));
  // The kind counts too, so a door group 5 isn't taken for a floor group 5.
  EXPECT_THAT(usersInGroup(*database, 1, {kNewer}, GroupKind::Floor, 5, 10), IsEmpty());
}

TEST_F(UsersTest, RawDataIsBuiltAnewForAnotherFormat) {
  database->update("DROVA", {1, kNewer}, {{"KVZFORMAT", "34HUGHS"}});
  storeUser(site, {1, {}, {{kNewer, numbered(12, 1)}}});
  // A site code of 300 fits the longer format but not the 26 bits that come later, which end at
  // 255.
  storeUser(site, {2, {}, {{kNewer, numbered(300, 2)}}});
  storeUser(site, {3, {}, {{kNewer, numbered(12, 3)}}});
  // This user already has, as raw data, what the card of user 3 would become in the new format.
  storeUser(site, {4, {}, {{kNewer, cardOfRawData({}, BuildRawCard26({12, 3}))}}});
  storeUser(site, {5, withDoors({kPlain, kNewer})});
  database->update("DROVA", {1, kNewer}, {{"KVZFORMAT", "26WIEG"}});
  site.queue.removeAll(1);

  RawCardUpdate update(site, 0);
  while (update.updateNextUser()) continue;
  // Only user 1 can be converted. User 3 keeps his old raw data, because two cards on a panel must
  // not be the same.
  EXPECT_EQ(std::pair(update.changed(), update.left()), std::pair(1, 3));
  EXPECT_EQ(rawDataOf(card(1, kNewer)), BuildRawCard26({12, 1}));
  EXPECT_EQ(rawDataOf(card(3, kNewer)), BuildRawCard34({12, 3}));
  // Nothing is sent for users whose cards stay as they are.
  EXPECT_THAT(queued(false), ElementsAre("2.1 DownLoad Users"));
  EXPECT_EQ(database->rows("USRJRNL", {1, 1}).size(), 2u);
}

TEST_F(UsersTest, WorkOnAllUsersLeavesRoomToTakeAwayALostCard) {
  storeUser(site, {7, {{"END_DATE", QDate(2050, 1, 1)}}});
  // Set only after the user is stored. Work on all users has to stop well before the numbers run
  // out, with a message of its own, so that single changes can still be queued.
  site.session.NonTimedCommandThreshold = 180'000;
  RawCardUpdate update(site, 0);
  int next = 1;
  EXPECT_THAT(refusalOf([&] { update.updateNextUser(); }), HasSubstr("Too many commands"));
  EXPECT_THAT(refusalOf([&] { downloadNextUserWithDates(site, next); }), HasSubstr("Too many commands"));
}

TEST_F(UsersTest, BuildingCardsKeepsWhatUsersHave) {
  // User 1 has the card that would be made for user 1001, who must therefore go without raw data
  // on that panel.
  storeUser(site, {1, {}, {{kNewer, cardOfRawData({}, BuildRawCard26({0, 1001}))}}});
  storeUser(site, {1001});
  storeUser(site, {1002, {{"PINCARDNO", EncodeOperatorPassword("4711")}}});
  storeUser(site, {1003, {}, {{kNewer, numbered(12, 1003)}}});
  // Storing a card without raw data takes the card away. Building cards later must not give it
  // back.
  storeUser(site, {1003, {}, {{kNewer, cardOfRawData({}, {})}}});
  openDoorsToAll();
  // Stored after the doors were opened to all, so he has a group on the newer panel only.
  storeUser(site, {1004, withDoors({kNewer})});
  for (const int number : {kPlain, kNewer}) BuildUserCards(*database, panel(number));
  // User 1 gets no PIN from his number, 1001 does, and 1002 keeps his own.
  EXPECT_EQ(pinOn(1, kPlain) + '/' + pinOn(1001, kPlain) + '/' + pinOn(1002, kPlain),
            '/' + PinCardNumber(1001) + "/4711");
  // The card for the newer panel came first, so this one has the number 2.
  EXPECT_EQ(card(1, kPlain).text("SITECODE") + '/' + card(1, kPlain).text("CARDID"), "77/2");
  EXPECT_EQ(rawDataOf(card(1, kNewer)), BuildRawCard26({0, 1001}));
  EXPECT_EQ(rawDataOf(card(1001, kNewer)), "");
  // A built card has site code 0 and the user's number.
  EXPECT_EQ(rawDataOf(card(1002, kNewer)), BuildRawCard26({0, 1002}));
  EXPECT_EQ(rawDataOf(card(1003, kNewer)), "") << "it was taken away";
  EXPECT_TRUE(card(1004, kPlain).isEmpty()) << "a site may have a thousand panels that he never enters";
}

TEST_F(UsersTest, CardsOfARemovedPanelBecomeVoidEachTime) {
  const Row removed = panel(kNewer);
  for (const int number : {1, 2}) {
    // The panel is put back for the second round, so the same user gets a new card there and loses
    // it again.
    database->upsert("DROVA", removed);
    storeUser(site, {7, withDoors({kPlain}), {{kNewer, numbered(12, number)}}});
    database->remove("DROVA", {1, kNewer});
    MarkCardsOfRemovedPanels(*database, 1);
  }
  const Rows cards = database->rows("USERSCARDS", {1, 7});
  ASSERT_EQ(cards.size(), 2u);
  EXPECT_EQ(cards[0].text("RECTYPE") + cards[0].text("STATUS"), "01");
  // Type 1, status 5 and card number 2: the second void card has replaced the first, whose key was
  // the same.
  EXPECT_EQ(cards[1].text("RECTYPE") + cards[1].text("STATUS") + cards[1].text("CARDNO"), "152");

  database->upsert("DROVA", removed);
  EXPECT_EQ(refusal({8, {}, {{kNewer, numbered(12, 2)}}}), "") << "a card that nobody has on the new panel";
}

// The others would wait for a call to each panel behind a modem.
TEST_F(UsersTest, OfAllPanelsCompletionsTheFirstServesForAll) {
  // The tag stands for a user whom the upload hasn't found. User 7 still has it at the end and
  // becomes Void.
  database->upsert("USERS", {{"SYSTEMNO", 1}, {"DEVICENO", 7}, {"STATUS", "1"}, {"TAG", true}});
  database->upsert("USERS", {{"SYSTEMNO", 1}, {"DEVICENO", 8}, {"STATUS", "1"}, {"TAG", false}});
  for (const int panel : {kPlain, kNewer})
    site.queue.AddCommand({.request = RequestType::UploadComplete, .record = RecordType::User, .panel = panel});
  for (const int panel : {kPlain, kNewer}) noteUsersFound(*database, 1, panel);
  // Completing the one of panel 2 takes that of panel 1 out of the queue as well.
  completeUserUpload(site, site.queue.next(1, {kNewer}, QDateTime::currentDateTime()).value());
  EXPECT_EQ(statusOf(*database->find("USERS", {1, 7})), UserStatus::Void);
  EXPECT_EQ(site.queue.count(1), 0);
}

TEST_F(UsersTest, ACompletedUploadRemovesItsOwnCommandWhenAnotherWorkplaceHasJustMadeRoom) {
  site.queue.AddCommands({{.request = RequestType::UploadComplete, .record = RecordType::User, .panel = kPlain},
                          {.request = RequestType::Delete, .record = RecordType::User, .panel = kNewer, .first = 8}});
  const QueuedCommand completion = site.queue.next(1, {kPlain}, QDateTime::currentDateTime()).value();
  // Moves both commands down by one number, the lower one first so that its place is free for the
  // next. The number that the test still holds now belongs to the deletion, which must not be
  // removed in its stead.
  for (const int id : {completion.id, completion.id + 1}) database->update("CMDQUE", {1, id}, {{"COMMANDID", id - 1}});
  completeUserUpload(site, completion);
  EXPECT_THAT(site.queue.usersToDelete(1), ElementsAre(8));
  EXPECT_EQ(site.queue.count(1), 1);
}

TEST_F(UsersTest, AnUploadMakesNobodyVoidWhomOnlyAPanelOutOfUseLetsIn) {
  // Neither of them is found by the upload. The panel that lets user 7 in is out of use and can't
  // have been asked, so nothing is known about him.
  for (const auto& [user, panel] : {std::pair(7, kUnused), {8, kPlain}})
    database->upsert("USERS", {{"SYSTEMNO", 1},
                               {"DEVICENO", user},
                               {"STATUS", "1"},
                               {"GROUPS", withDoors({panel}).value("GROUPS")},
                               {"TAG", true}});
  site.queue.AddCommand({.request = RequestType::UploadComplete, .record = RecordType::User, .panel = kPlain});
  noteUsersFound(*database, 1, kPlain);
  completeUserUpload(site, site.queue.next(1, {kPlain}, QDateTime::currentDateTime()).value());
  EXPECT_EQ(statusOf(*database->find("USERS", {1, 7})), UserStatus::Active);
  EXPECT_EQ(statusOf(*database->find("USERS", {1, 8})), UserStatus::Void);
}

// The lost card opened the other buildings again as soon as he was Active.
TEST_F(UsersTest, AnotherCardReplacesAllThatALostUserHadAndTheOldOneOpensNowhere) {
  database->update("DROVA", {1, kUnused}, {{"MODE", 1}});
  // Saves and sums up the result: card number on panels 2 and 3, card status on panels 1 and 3,
  // and the user's status. The status on panel 2 isn't shown.
  const auto save = [&](const Row& fields, const std::map<int, Row>& cards) {
    storeUser(site, {7, fields, cards});
    const auto status = [&](int panel) { return cardStatusName(CardStatus(card(7, panel).integer("STATUS"))); };
    return QStringList{card(7, kNewer).text("CARDNO"), card(7, kUnused).text("CARDNO"), status(kPlain), status(kUnused),
                       database->find("USERS", {1, 7})->text("STATUS")}
        .join(' ')
        .toStdString();
  };
  const Row lost{{"STATUS", "3"}}, active{{"STATUS", "1"}};
  save(withDoors({kPlain, kNewer, kUnused}), {{kNewer, numbered(12, 1)}, {kUnused, numbered(12, 1)}});
  const Row shutOut{{"STATUS", int(CardStatus::Disabled)}};
  // The new number also goes to panel 3, but being shut out there isn't lifted by it.
  EXPECT_EQ(save({}, {{kNewer, numbered(12, 7)}, {kUnused, shutOut}}), "7 7 Active Disabled 1");
  save({}, {{kUnused, {{"STATUS", int(CardStatus::Active)}}}});
  // Now the card is shut out on the panel where it is given, and that must not spread to panel 3.
  Row next = numbered(12, 8);
  next.merge(shutOut);
  EXPECT_EQ(save({}, {{kNewer, next}}), "8 8 Active Active 1") << "he is shut out of one panel only";
  EXPECT_EQ(save({}, {{kNewer, numbered(12, 2)}}), "2 2 Active Active 1") << "the old one may be lost";
  EXPECT_EQ(save(lost, {}), "2 2 Active Active 3");
  // The plain panel makes its card from site code and user number and can't take the new one, so
  // its card becomes Lost. Panel 3 can, and stays Active.
  EXPECT_EQ(save({}, {{kNewer, numbered(12, 3)}}), "3 3 Lost Active 3");
  EXPECT_EQ(save(lost, {{kNewer, numbered(12, 4)}}), "4 4 Lost Active 3") << "as the operator has chosen";

  // User 8 now has number 5 on panel 3. The new card can't go there, so the old number 4 stays and
  // is made Lost.
  storeUser(site, {8, withDoors({kUnused}), {{kUnused, numbered(12, 5)}}});
  EXPECT_EQ(save(active, {{kNewer, numbered(12, 5)}}), "5 4 Lost Lost 1") << "it is somebody else's there";
  EXPECT_EQ(save({}, {{kNewer, numbered(12, 9)}}), "9 4 Lost Lost 1") << "there he had lost another one before";

  // 77/7 is what the plain panel has by itself, so for now the user has the same card there and on
  // panel 2.
  storeUser(site, {7, {}, {{kPlain, {{"STATUS", int(CardStatus::Active)}}}, {kNewer, numbered(77, 7)}}});
  EXPECT_EQ(save({}, {{kNewer, numbered(12, 9)}}), "9 4 Lost Lost 1") << "it can't take the next one";
  // With the earlier card back on panel 2, its twin on panel 1 is Active again.
  EXPECT_EQ(save({}, {{kNewer, numbered(77, 7)}}), "7 4 Active Lost 1") << "that was only for a day";
  save({}, {{kNewer, numbered(12, 9)}});

  // The formats differ from here on, so the raw data differs too. Site code and number are the
  // same, and the card on panel 3 therefore isn't taken for a lost one.
  database->update("DROVA", {1, kUnused}, {{"KVZFORMAT", "27PELAR"}});
  const Row inOtherFormat = cardOfNumbers(panel(kUnused), "12", "10").set("STATUS", int(CardStatus::Active));
  save({}, {{kNewer, inOtherFormat}, {kUnused, inOtherFormat}});
  EXPECT_EQ(save({}, {{kNewer, numbered(12, 10)}}), "10 10 Lost Active 1") << "it is the same one";
}

TEST_F(UsersTest, WhoeverAPanelAlreadyHadExpiresThereToo) {
  storeUser(site, {7, withDoors({kPlain}).set("END_DATE", QDate(2050, 1, 1))});
  storeUser(site, {8, withDoors({kPlain}).set("START_DATE", QDate(2050, 1, 1))});
  database->update("USERS", {1, 8}, {{"START_DATE", QDate(2020, 1, 1)}});        // due, but the panel is away
  // Leaves panel 2 without any commands, while those of panel 1 keep waiting.
  site.queue.removeAll(1, kNewer);                                               // as of one that was just added
  moveTimedCommands(site, 8);                                                    // an upload has brought that start
  storeUser(site, {6, withDoors({kPlain}).set("END_DATE", QDate(2021, 1, 1))});  // and this end, of another panel
  markTimedCommandsLost(*database, 1, QDateTime::currentDateTime());
  site.queue.AddCommand({.request = RequestType::UploadComplete, .record = RecordType::User, .panel = kNewer});
  // Once the upload is completed, panel 2 gets the end of user 7, which is still to come, but not
  // the terms of 6 and 8, which are over.
  completeUserUpload(site, site.queue.next(1, {kNewer}, QDateTime::currentDateTime()).value());
  ASSERT_TRUE(comesTrue([&] { return !timedCommandsLostSince(*database, 1); }));
  EXPECT_THAT(queued(true), testing::UnorderedElementsAre("1.6 Cancel Expired User", "1.7 Cancel Expired User",
                                                          "1.8 Activate User", "2.7 Cancel Expired User (KVZ)"));

  // Another panel has been away since yesterday, or Morva ended.
  const QStringList before = queued(true);
  const QDateTime yesterday = QDateTime::currentDateTime().addDays(-1);
  // The start of user 9 falls into the time since yesterday, but his status must keep him from
  // being activated.
  storeUser(site, {9, withDoors({kPlain}).set("START_DATE", QDate::currentDate()).set("STATUS", "4")});
  markTimedCommandsLost(*database, 1, yesterday);
  renewLostTimedCommands(site);
  // No panel needs its users sent anew because of this loss.
  EXPECT_THAT(panelsWithUnseen(site, {{RecordType::User}}), IsEmpty());
  ASSERT_TRUE(comesTrue([&] { return !timedCommandsLostSince(*database, 1); }));
  EXPECT_EQ(queued(true), before) << "nobody lets in again who was made Expired meanwhile";
}

TEST_F(UsersTest, AStartIsAWaitingChangeOnlyWhenItIsDue) {
  // The order matters: the command for tomorrow has to be checked while it is alone in the queue,
  // since the one of yesterday stays there and counts as waiting.
  for (const int days : {1, -1}) {
    site.queue.AddTimedCommand(
        {.request = RequestType::ActivateUser, .record = RecordType::User, .panel = kPlain, .first = 7, .last = 7},
        QDateTime::currentDateTime().addDays(days));
    EXPECT_EQ(site.queue.isChangeWaiting(1, RecordType::User, kPlain, 7), days < 0);
  }
}

}  // namespace
