/*
 * Tests the queue of commands that wait in the table CMDQUE for their panels. The kind of command
 * picks a range of ids, low ids go first, and ids above session.NonTimedCommandThreshold are for
 * timed commands, which wait until they are due. Tests add commands, ask next what some panels get
 * at a given time, and call remove for what was sent, as next takes nothing out. Further sites on
 * the same database act as other workplaces or a later start, often with a higher threshold, so
 * ids have to move while order and links stay intact.
 */
#include "core/site/queue/CommandQueue.h"

#include <gtest/gtest.h>

#include <QSignalSpy>

#include "core/records/CommsModes.h"
#include "core/site/TDataModule1.h"
#include "core/site/queue/HeldControls.h"
#include "core/work/transfers/UserDownloads.h"
#include "database/engines/Connection.h"
#include "support/InTimeZone.h"
#include "support/TestDatabase.h"
#include "support/ToldShell.h"
#include "support/Waiting.h"

namespace {

struct CommandQueueTest : testing::Test {
  TestDatabase database;
  ToldShell shell;
  // The site works on the database and the shell, so both are declared before it and outlive it.
  TDataModule1 site{*database, shell};
  CommandQueue& queue = site.queue;

  void addPanels(const std::vector<int>& panels) {
    for (const int panel : panels) database->insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", panel}});
  }
};

TEST_F(CommandQueueTest, KindOfCommandDecidesTheIdAndLowIdsComeFirst) {
  addPanels({3, 4});
  // Asking for the next id reserves nothing, so these questions do not influence each other or the
  // commands added below.
  EXPECT_EQ(queue.NextCommandId({.request = RequestType::Upload}), 140'000);
  EXPECT_EQ(queue.NextCommandId({.request = RequestType::Status}), 100'000);
  EXPECT_EQ(queue.NextCommandId({.request = RequestType::Arm}), 2'000);
  EXPECT_EQ(queue.NextCommandId({.request = RequestType::HangupConnection}), 1);
  // The record counts too: with SecurityPassword the same request leaves the front and lines up
  // with the controls from 2'000.
  EXPECT_EQ(queue.NextCommandId({.request = RequestType::HangupConnection, .record = RecordType::SecurityPassword}),
            2'000);

  queue.AddCommand({.request = RequestType::Upload, .panel = 3});
  queue.AddCommand({.request = RequestType::Arm, .record = RecordType::Area, .panel = 3, .first = 1, .last = 1});
  // Arm was queued last but gets an id from 2'000 on, well below the 140'000 of the upload, and so
  // is sent first.
  const auto next = queue.next(1, {3}, QDateTime::currentDateTime());
  ASSERT_TRUE(next);
  EXPECT_EQ(next->request, RequestType::Arm);
  EXPECT_EQ(next->description, "Arm Areas ");
  queue.remove(1, next->id);
  EXPECT_EQ(queue.next(1, {3}, QDateTime::currentDateTime())->request, RequestType::Upload);
  EXPECT_FALSE(queue.next(1, {4}, QDateTime::currentDateTime()));
}

TEST_F(CommandQueueTest, WhoeverLosesARightIsSentAheadOfAllButTheOperatorsCommands) {
  addPanels({3, 4});
  const QDateTime now = QDateTime::currentDateTime();
  const auto plan = [&](RequestType request, int panel, const QDateTime& due) {
    queue.AddTimedCommand({.request = request, .record = RecordType::User, .panel = panel, .first = 5, .last = 5}, due);
  };
  queue.AddCommand({.request = RequestType::Download, .panel = 4, .description = "Transfer"});
  plan(RequestType::ActivateUser, 4, now.addSecs(-60));
  plan(RequestType::DownloadUserExpiry, 4, now.addSecs(-60));
  plan(RequestType::DownloadUserExpiryKvz, 4, now.addDays(1));
  // The queue has been asked once before the urgent command arrives, so what it learned here must
  // not hide that command afterwards.
  EXPECT_TRUE(queue.next(1, {4, 3}, now));
  queue.AddCommand(urgentDownload(7, 3));
  // Panel 3 has nothing but the urgent download, which has to be handed out even at a time before
  // it was queued.
  EXPECT_TRUE(queue.next(1, {3}, now.addDays(-1))) << "by a clock that is behind";
  queue.AddCommand({.request = RequestType::Status, .panel = 3, .description = "Status"});
  queue.AddCommand({.request = RequestType::Arm, .panel = 3, .description = "Arm"});
  QStringList sent;
  // The loop ends although one command is left, because DownloadUserExpiryKvz is not due until
  // tomorrow.
  while (const auto command = queue.next(1, {4, 3}, now)) {
    sent += command->describe().trimmed();
    queue.remove(1, command->id);
  }
  // The withdrawals for users 7 and 5 pass Status and Transfer despite being queued as urgent or
  // timed. ActivateUser gives a right instead of taking one, so it waits behind the ordinary
  // commands even though it is overdue.
  EXPECT_EQ(sent.join(", "),
            "Arm, Urgent Download of User, Download User Expiry Users, Status, Transfer, Activate User Users");
}

TEST_F(CommandQueueTest, ALostCardGoesAheadAlsoWhileTheTimedCommandsAreCleared) {
  addPanels({3});
  const QDateTime now = QDateTime::currentDateTime();
  queue.AddCommand({.panel = 3});
  // Urgent downloads are cleared along with the timed commands, and 20'000 of them are enough that
  // the clearing is still under way when the next one arrives.
  queue.AddCommands(std::vector<Command>(20'000, urgentDownload(6, 3)));
  queue.clear(1, CommandQueue::Which::Timed);
  queue.AddCommand(urgentDownload(7, 3));
  ASSERT_TRUE(queue.isClearing());
  // The cleared downloads for user 6 may still be in the table, but must not be offered any more.
  // The new one for user 7 has to be told apart from them and also passes the ordinary command.
  EXPECT_EQ(queue.next(1, {3}, now)->first, 7);
  queue.finishClearing();
  EXPECT_EQ(queue.next(1, {3}, now)->first, 7);
}

TEST_F(CommandQueueTest, WhoeverLosesARightIsLetInUntilHisPanelIsTold) {
  database->insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 3}, {"MODE", int(DialStyle::MultiRing)}});
  const Command end{.request = RequestType::DownloadUserExpiry, .record = RecordType::User, .panel = 3};
  const QDateTime now = QDateTime::currentDateTime();
  queue.AddTimedCommand(end, now.addDays(1));
  EXPECT_FALSE(queue.isAnyUserWaiting(1));
  // Adding the same timed command again changes its due time instead of queueing a second one, so
  // the user's end is now due and he counts as waiting.
  queue.AddTimedCommand(end, now);
  EXPECT_TRUE(queue.isAnyUserWaiting(1));
  queue.removeAll(1);
  queue.AddCommand(urgentDownload(7, 3));
  EXPECT_TRUE(queue.isAnyUserWaiting(1));
}

TEST_F(CommandQueueTest, HeldControlsOutlastAClearedQueueAndEachAnswerSettlesItsOwn) {
  addPanels({3});
  // Queues a control for the door, holds it, and returns what is held by then, so the second call
  // returns the doors 1 and 2.
  const auto open = [&](int door) {
    queue.AddCommand({.request = RequestType::Open, .record = RecordType::Door, .panel = 3, .first = door});
    holdControls(site);
    return heldControls(site);
  };
  const std::vector<QueuedCommand> first = open(1);
  queue.AddTimedCommand({.panel = 3}, QDateTime::currentDateTime());
  queue.clear(1, CommandQueue::Which::Timed);
  queue.finishClearing();
  EXPECT_EQ(queue.timedCount(1), 0);
  const std::vector<QueuedCommand> both = open(2);
  ASSERT_EQ(both.size(), 2);

  // Each question settles the commands that it named.
  settleHeldControls(site, first, true);
  // Door 1 is in this list as well, but the first answer has already let it go. The refusal may
  // therefore drop just door 2, and door 1 remains to be sent.
  settleHeldControls(site, both, false);
  EXPECT_TRUE(heldControls(site).empty());
  EXPECT_EQ(queue.waitingControls(1), 1);
  EXPECT_EQ(queue.next(1, {3}, QDateTime::currentDateTime())->first, 1);
}

TEST_F(CommandQueueTest, ANewCommandGoesBehindThoseOfItsKind) {
  queue.AddCommands({{.panel = 1}, {.panel = 2}, {.panel = 1}});
  queue.remove(1, 140'000);
  // The ids were 140'000 to 140'002. The freed place at the front is not given to a new command,
  // which would otherwise overtake the two that wait.
  EXPECT_EQ(queue.NextCommandId({}), 140'003);
  EXPECT_EQ(queue.count(1, 1), 1);
  EXPECT_EQ(queue.count(1), 2);
}

TEST(CommandQueueOnFirebird, ManyCommandsAtOnceAreStoredLikeOne) {
  TestDatabase database(DatabaseAlias::Engine::Firebird);
  ToldShell shell;
  TDataModule1 site(*database, shell);
  const Command command{.request = RequestType::Download, .panel = 2, .master = 3, .first = 4, .last = 5, .data = "6"};
  site.queue.AddCommand(command);
  // A batch of 120 goes another way into the table than a single command may, so its rows are
  // compared field by field with the single one.
  site.queue.AddCommands(std::vector(120, command));
  Rows rows = database->rows("CMDQUE");
  ASSERT_EQ(rows.size(), 121);
  Row expected = rows.front();
  // The rows must differ in nothing but the id, which has to run on without a gap from 140'000 to
  // 140'120.
  for (int id = 140'000; const Row& row : rows) EXPECT_EQ(row, expected.set("COMMANDID", id++));
}

TEST_F(CommandQueueTest, ABatchThatDoesNotFitIsRefusedWholeWithOneLine) {
  // The threshold itself is not given to an ordinary command, so there is room for three: 140'000
  // to 140'002.
  site.session.NonTimedCommandThreshold = 140'003;
  queue.AddCommand({.panel = 1});
  EXPECT_FALSE(
      queue.AddCommands({{.request = RequestType::Arm, .panel = 1}, {.panel = 1}, {.panel = 1}, {.panel = 1}}));
  EXPECT_EQ(database->rows("CMDQUE").size(), 1);
  ASSERT_EQ(shell.said.size(), 1);
  EXPECT_TRUE(shell.said[0].startsWith("failed: Non-Timed command threshold exceeded 1.1.0->0 :"));
  EXPECT_TRUE(shell.said[0].contains("CmdThreshold"));
  // Two more fill the range exactly up to 140'002, which shows that the refused batch has used up
  // no ids.
  EXPECT_TRUE(queue.AddCommands({{.panel = 1}, {.panel = 1}}));

  // Status commands have the ids from 100'000 up to the start of the next range at 140'000, which
  // makes 40'000 places.
  EXPECT_FALSE(queue.AddCommands(std::vector<Command>(40'001, {.request = RequestType::Status, .panel = 1})));
  EXPECT_TRUE(shell.said.back().endsWith("(40001 commands refused; at most 40000 of this kind can wait)"));
}

// What waits for it stays below all that comes and goes for the others.
TEST_F(CommandQueueTest, APanelThatIsAwayForWeeksLeavesRoomForTheOthers) {
  constexpr int kRoom = 20, kAway = 1, kThere = 2, kChanges = 15;
  site.session.NonTimedCommandThreshold = 140'000 + kRoom;
  for (int change = 1; change <= kChanges; ++change) {
    // Fifteen rounds of three commands would need 45 ids where 20 exist. They fit because the
    // places of sent commands are used again: the last round needs 14 + 3 = 17.
    ASSERT_TRUE(queue.AddCommands({{.panel = kThere}, {.panel = kThere}, {.panel = kAway, .first = change}})) << change;
    while (const auto sent = queue.next(1, {kThere}, QDateTime::currentDateTime())) queue.remove(1, sent->id);
  }
  EXPECT_EQ(queue.count(1), kChanges);
  for (int change = 1; change <= kChanges; ++change) {
    const auto next = queue.next(1, {kAway}, QDateTime::currentDateTime());
    ASSERT_TRUE(next);
    // Moving commands down to make room must not change their order, or an older change would
    // overwrite a newer one at the panel.
    EXPECT_EQ(next->first, change);
    queue.remove(1, next->id);
  }
}

TEST_F(CommandQueueTest, ManyThatWaitForAPanelLeaveRoomWhereThoseForOthersWere) {
  constexpr int kWaiting = 100'001, kSent = 15'000;
  // Both batches fill the range to its last id, so the next command has no place until those that
  // wait have moved down.
  site.session.NonTimedCommandThreshold = 140'000 + kSent + kWaiting;
  ASSERT_TRUE(queue.AddCommands(std::vector<Command>(kSent, {.panel = 1})));
  ASSERT_TRUE(queue.AddCommands(std::vector<Command>(kWaiting, {.panel = 2})));
  queue.removeAll(1, 1);
  // The 15'000 places freed in front are closed up, and the next id follows directly on the
  // 100'001 commands that are left.
  EXPECT_EQ(queue.NextCommandId({}), 140'000 + kWaiting);
}

// Another workplace puts its commands behind the last one that is left, and moves them down when it makes room.
TEST_F(CommandQueueTest, ClearingLeavesWhatAnotherWorkplaceQueuesMeanwhile) {
  constexpr int kWaiting = 30'000, kSent = 4;
  addPanels({3});
  TMyDatabase other(database.alias());
  TDataModule1 second{other, shell};
  for (TDataModule1* each : {&site, &second})
    each->session.NonTimedCommandThreshold = 160'000 + 2 * kWaiting + CommandQueue::kLeftToOthers;
  // The commands for kSent come first and also alternate with those for panel 3. Deleting them
  // leaves a wide gap at the front and single gaps between the others, into which makeRoom can
  // move commands.
  std::vector<Command> commands(kWaiting, {.panel = kSent});
  for (int input = 1; input <= kWaiting; ++input) commands.push_back({.panel = input % 2 ? 3 : kSent, .first = input});
  for (int user = 1; user <= kWaiting; ++user) commands.push_back(urgentDownload(user, user % 2 ? 3 : kSent));
  ASSERT_TRUE(queue.AddCommands(commands));
  // The rows go by plain SQL and not through remove, as if they had been sent elsewhere.
  database->execute("CMDQUE", R"(DELETE FROM "CMDQUE" WHERE "DROVANO" = ?)", {kSent});

  queue.clear(1, CommandQueue::Which::All);
  ASSERT_TRUE(queue.isClearing());
  size_t queued = 0;
  // Each save queues 300 ordinary commands and one urgent download, which makes 40 times 301, or
  // 12'040 in all.
  for (int save = 0; save < 40; ++save, queued += 301) {
    std::vector<Command> ofSave(300, {.panel = 3, .first = 7});
    ofSave.push_back(urgentDownload(7, 3));
    ASSERT_TRUE(second.queue.AddCommands(ofSave));
    // Making room goes in portions and returns true as long as there is more to do. It may bring
    // new commands down among the ids that the first site is clearing, and they must survive
    // there.
    while (second.queue.makeRoom())
      ;
  }
  queue.finishClearing();
  // The table must hold exactly what the second site queued: fewer rows mean that new commands
  // were cleared, more that old ones were left.
  EXPECT_EQ(database->rows("CMDQUE", {1}).size(), queued);
}

TEST_F(CommandQueueTest, ClearingTheOrdinaryOnesAfterAStartWithAHigherThresholdLeavesTheEndsOfUsers) {
  const Command end{.request = RequestType::DownloadUserExpiry, .record = RecordType::User, .panel = 3, .first = 5};
  // With the usual threshold a timed id starts at 500'001. The site below sets its threshold to
  // 750'000, so by its number alone this end would pass for an ordinary command.
  queue.AddTimedCommand(end, QDateTime::currentDateTime().addDays(9));
  queue.AddCommand({.panel = 3});
  TDataModule1 started{*database, shell};
  started.session.NonTimedCommandThreshold = 750'000;
  started.queue.clear(1, CommandQueue::Which::Ordinary);
  started.queue.finishClearing();
  EXPECT_EQ(started.queue.count(1), 0);
  // The end of the user must be left. If it were cleared as ordinary, he would keep his access
  // after the day it should stop.
  EXPECT_EQ(started.queue.timedCount(1), 1);
}

// One case for MakingRoom. The first waiting commands are for a panel that is away, and howMany
// saves follow, each with one command for each panel. With areOfLongWork room is made before a
// save in steps of its own, otherwise within the save.
struct Saves {
  const char* name;
  int panels, waiting, howMany, each;  // all but one panel get their commands after so many
  bool areOfLongWork;
};

struct MakingRoom : CommandQueueTest, testing::WithParamInterface<Saves> {};

// As on a large site, when some panels have been away for weeks: no alarm is stored while ids change.
TEST_P(MakingRoom, TakesALittleAtATime) {
  constexpr int kRoom = 40'000, kAway = 1;
  const auto [_, panels, waiting, saves, each, areOfLongWork] = GetParam();
  site.session.NonTimedCommandThreshold = 140'000 + kRoom + CommandQueue::kLeftToOthers;
  std::vector<Command> commands;
  for (int change = 1; change <= waiting; ++change) {
    // The two kinds alternate, so removing those of the last panel frees each second id instead of
    // one block.
    commands.push_back({.panel = kAway, .first = change});
    commands.push_back({.panel = panels});
  }
  ASSERT_TRUE(queue.AddCommands(commands));
  queue.removeAll(1, panels);
  int statements = 0, most = 0;
  // Keeps the highest number of writes seen since the last reset, so the largest single step
  // counts and not their sum.
  QObject::connect(&*database, &TMyDatabase::written, &site.refresh, [&] { most = std::max(most, ++statements); });
  commands.resize(panels);
  for (int save = 1; save <= saves; ++save) {
    for (int panel = 1; panel <= panels; ++panel) commands[panel - 1] = {.panel = panel, .first = waiting + save};
    // The count starts anew before each call of makeRoom, so each portion is measured alone, and
    // the last reset also covers AddCommands below. Without long work the body runs once and
    // makeRoom is not called.
    do statements = 0;
    while (areOfLongWork && queue.makeRoom());
    ASSERT_TRUE(queue.hasRoomForMany(RecordType::User) && queue.AddCommands(commands)) << save;
    // A count that starts this low cannot reach the maximum, which keeps the deletion below out of
    // the measurement.
    statements = INT_MIN;
    // Now and then the other panels get their commands, while those of panel kAway pile up by one
    // with each save.
    if (save % each == 0) database->execute("CMDQUE", R"(DELETE FROM "CMDQUE" WHERE "DROVANO" > ?)", {kAway});
  }
  // Without makeRoom beforehand, a save may have to move a portion and write its own rows in one
  // go, so its limit is higher by the number of panels, 1060 for 60.
  EXPECT_LE(most, areOfLongWork ? 1000 : 1000 + panels);
  int before = 0;
  for (const Row& row : database->select(
           "CMDQUE", R"(SELECT "DEVSTRTNO" FROM "CMDQUE" WHERE "DROVANO" = ? ORDER BY "COMMANDID")", {kAway}))
    EXPECT_EQ(row.integer("DEVSTRTNO"), ++before);
  EXPECT_EQ(before, waiting + saves);
}

INSTANTIATE_TEST_SUITE_P(, MakingRoom,
                         testing::Values(Saves{"BehindAFewSaves", 60, 9'000, 500, 20, false},
                                         Saves{"BetweenThoseOfLongWork", 1000, 13'000, 30, 5, true}),
                         [](const auto& info) { return info.param.name; });

// No alarm is stored meanwhile, and each statement may take long.
TEST(CommandQueueOnServer, MakesRoomBetweenThoseThatWaitWithFewStatements) {
  constexpr int kCommands = 6000;
  TestDatabase database(DatabaseAlias::Engine::Firebird);
  ToldShell shell;
  TDataModule1 site(*database, shell);
  std::vector<Command> commands;
  // Even devices go to panel 1 and odd ones to panel 2, so removing panel 1 leaves a gap before
  // each command that waits.
  for (int device = 0; device < kCommands; ++device) commands.push_back({.panel = 1 + device % 2, .first = device});
  site.session.NonTimedCommandThreshold = 140'000 + kCommands;
  ASSERT_TRUE(site.queue.AddCommands(commands));
  site.queue.removeAll(1, 1);
  int statements = 0;
  QObject::connect(&*database, &TMyDatabase::written, &site.refresh, [&] { ++statements; });
  // The range was full to its threshold, so merely asking for the next id makes the 3'000 that are
  // left move down.
  EXPECT_EQ(site.queue.NextCommandId({}), 140'000 + kCommands / 2);
  // Moving them one by one would take about as many statements as there are rows, so the work has
  // to be done for many rows at a time.
  EXPECT_LT(statements, 5);
  // Place p must now hold the device 2p + 1, as 4'001 at place 2'000, which shows that the
  // commands closed up in their old order.
  for (const int place : {0, 1999, 2000, 2999}) EXPECT_EQ(site.queue.find(1, 140'000 + place)->first, 2 * place + 1);
}

TEST_F(CommandQueueTest, ATimedCommandExistsOnceAndWaitsForItsTimeAndForTheOthers) {
  addPanels({3});
  const QDateTime now = QDateTime::currentDateTime();
  const Command command{.request = RequestType::ActivateUser, .record = RecordType::User, .panel = 3, .first = 5};
  const int id = queue.AddTimedCommand(command, now.addDays(1));
  EXPECT_EQ(id, 500'001);
  // The same command with another time keeps its id and gets the new due time. Links to that id
  // therefore stay valid.
  EXPECT_EQ(queue.AddTimedCommand(command, now.addSecs(-60)), id);
  EXPECT_EQ(queue.timedCount(1), 1);
  queue.AddCommand({.panel = 3});
  // The timed command is overdue by a minute but still lets the ordinary one go first, as it
  // activates a user and withdraws nothing.
  EXPECT_EQ(queue.next(1, {3}, now)->id, 140'000);
  queue.remove(1, 140'000);
  EXPECT_FALSE(queue.next(1, {3}, now.addSecs(-120)));
  EXPECT_EQ(queue.next(1, {3}, now)->id, id);
}

TEST_F(CommandQueueTest, ATimedCommandIsDueInTheFirstOfTheTwoHoursOfAutumn) {
  const InTimeZone zone("Europe/Berlin");
  addPanels({3});
  // 00:30 UTC is 02:30 in Berlin by summer time, and an hour later the clocks show 02:30 again.
  // The local time alone does not tell which one is meant, so a due time stored without more could
  // come an hour late.
  const QDateTime due = QDateTime({2027, 10, 31}, {0, 30}, Qt::UTC).toLocalTime(), before = due.addSecs(-1);
  queue.AddTimedCommand({.request = RequestType::DownloadUserExpiry, .panel = 3}, due);
  QDate(2027, 1, 1).startOfDay().toSecsSinceEpoch();  // the system reads the next time by its offset
  EXPECT_FALSE(queue.next(1, {3}, before));
  const auto next = queue.next(1, {3}, due);
  ASSERT_TRUE(next);
  EXPECT_EQ(next->due, due);
  queue.next(1, {3}, due.addSecs(1800));  // the clock has been set back
  // Being handed out or asked for around the change of the clocks must not lose the command, which
  // waits until it is removed.
  EXPECT_TRUE(queue.next(1, {3}, due.addDays(1)));
}

TEST_F(CommandQueueTest, ATimedCommandStillWaitsAfterAStartWithAHigherThreshold) {
  const QDateTime now = QDateTime::currentDateTime();
  database->insert("ALRMSYS", {{"SYSTEMNO", 1}});
  addPanels({3});
  for (const int user : {4, 5}) {
    const Command activation{.request = RequestType::ActivateUser, .panel = 3, .first = user};
    const int id = queue.AddTimedCommand(activation, now.addDays(user));
    // USERCMDS refers to the timed command by its id, so it has to be updated whenever that id
    // moves.
    database->insert("USERCMDS", {{"SYSTEMNO", 1}, {"DROVANO", 3}, {"DEVICENO", user}, {"START_CMD_ID", id}});
  }

  TDataModule1 started{*database, shell};
  started.session.NonTimedCommandThreshold = 750'000;
  // The ids from 500'001 on lie below the new threshold of 750'000. Taken for ordinary commands,
  // the activations would be sent at once, days before they are due.
  EXPECT_FALSE(started.queue.next(1, {3}, now));
  EXPECT_EQ(started.queue.timedCount(1), 2);
  for (const int user : {4, 5}) {
    const auto due = started.queue.next(1, {3}, now.addDays(9));
    ASSERT_TRUE(due);
    EXPECT_EQ(due->first, user);
    // The record of the user has to name the id under which his command is found now, or a later
    // change of his dates would miss it.
    EXPECT_EQ(database->find("USERCMDS", {1, 3, user})->integer("START_CMD_ID"), due->id);
    started.queue.remove(1, due->id);
  }
}

// As the ends of users while an upload waits for a panel on a modem.
TEST_F(CommandQueueTest, WithAHigherThresholdATimedCommandIsNoOrdinaryOneBehindAnUploadThatWaits) {
  const QDateTime now = QDateTime::currentDateTime();
  for (const int panel : {3, 4}) database->insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", panel}, {"MODE", 1}});
  queue.AddCommands({{.request = RequestType::UploadComplete, .record = RecordType::User, .panel = 3},
                     {.request = RequestType::Upload, .record = RecordType::User, .panel = 4}});
  int id = 0;
  for (const int user : {4, 5}) {
    const Command end{
        .request = RequestType::DownloadUserExpiry, .record = RecordType::User, .panel = 3, .first = user};
    id = queue.AddTimedCommand(end, now.addDays(90));
    database->insert("USERCMDS", {{"SYSTEMNO", 1}, {"DROVANO", 3}, {"DEVICENO", user}, {"END_CMD_ID", id}});
  }

  TDataModule1 started{*database, shell};
  started.session.NonTimedCommandThreshold = 750'000;
  // Neither end is due for 90 days, and the UploadComplete for panel 3 is not offered either while
  // the Upload for panel 4 is waiting.
  EXPECT_FALSE(started.queue.next(1, {3}, now));
  EXPECT_EQ(started.queue.count(1), 2);
  EXPECT_EQ(started.queue.timedCount(1), 2);
  started.queue.giveUp(1, id);
  // Giving up one end takes its record in USERCMDS along, and that of the other user stays.
  EXPECT_EQ(database->rows("USERCMDS", {1}).size(), 1);
  started.queue.clear(1, CommandQueue::Which::Timed);
  started.queue.finishClearing();
  EXPECT_EQ(started.queue.timedCount(1), 0);
  // Clearing the timed commands at the higher threshold must leave the two uploads, just as
  // clearing the ordinary ones leaves the ends.
  EXPECT_EQ(started.queue.count(1), 2);
}

TEST_F(CommandQueueTest, WhatAWorkplaceWithAHigherThresholdQueuesReachesThePanel) {
  addPanels({3});
  const QDateTime now = QDateTime::currentDateTime();
  // The first site still goes by the lower threshold. The 20 commands and the timed one make sure
  // that ids of both sorts are taken when the other site queues its own.
  queue.AddCommands(std::vector<Command>(20, {.panel = 4}));
  queue.AddTimedCommand({.request = RequestType::ActivateUser, .panel = 3}, now.addDays(1));
  TDataModule1 other{*database, shell};
  other.session.NonTimedCommandThreshold = 750'000;
  other.queue.AddCommand({.panel = 3, .first = 7});
  const auto next = queue.next(1, {3}, now);
  ASSERT_TRUE(next);
  // The command must get an id that the first site also takes for an ordinary one, or it would not
  // be offered there now.
  EXPECT_EQ(next->first, 7);
}

// Somebody is just being asked whether the door is still to be opened.
TEST_F(CommandQueueTest, AWorkplaceWithAHigherThresholdLetsNoHeldControlGo) {
  addPanels({3});
  const QDateTime now = QDateTime::currentDateTime();
  // Once the new command finds no ordinary ones in the queue, and once it has to go behind 20 of
  // them.
  for (const int others : {0, 20}) {
    queue.removeAll(1);
    queue.AddCommands(std::vector<Command>(size_t(others), {.panel = 4}));
    queue.AddCommand({.request = RequestType::Open, .record = RecordType::Door, .panel = 3, .first = 17});
    holdControls(site);
    TDataModule1 other{*database, shell};
    other.session.NonTimedCommandThreshold = 750'000;
    other.queue.AddCommand({.panel = 3, .first = 7});
    TDataModule1 started{*database, shell};
    const auto next = started.queue.next(1, {3}, now);
    ASSERT_TRUE(next);
    // Door 17 is a control and would go before this command, but as long as it is held next must
    // pass over it.
    EXPECT_EQ(next->first, 7);
    // Queueing with the higher threshold and the first question of a new site have both left the
    // control held, so the answer still finds it.
    EXPECT_EQ(heldControls(site).size(), 1);
  }
}

// Whether the panels' computer or another workplace is the first that goes by it.
TEST_F(CommandQueueTest, WithAHigherThresholdALostCardStillGoesAheadAndAnEndRemainsItsUsers) {
  constexpr int kRoom = 100;
  addPanels({3, 4});
  const QDateTime now = QDateTime::currentDateTime();
  site.session.NonTimedCommandThreshold = 140'000 + kRoom + CommandQueue::kLeftToOthers;
  queue.AddCommands(std::vector<Command>(kRoom, {.panel = 3}));
  queue.AddCommand(urgentDownload(7, 3));
  const Command end{.request = RequestType::DownloadUserExpiry, .record = RecordType::User, .panel = 3, .first = 5};
  const int id = queue.AddTimedCommand(end, now.addDays(1));
  database->insert("USERCMDS", {{"SYSTEMNO", 1}, {"DROVANO", 3}, {"DEVICENO", 5}, {"END_CMD_ID", id}});
  int threshold = site.session.NonTimedCommandThreshold;
  // The first round raises the threshold and just asks for the next command. In the second the new
  // site queues 100 commands before it asks, so the timed ids have to give way then.
  for (const bool isQueuing : {false, true}) {
    TDataModule1 started{*database, shell};
    // Each round goes 200 higher than the last, so the site cannot rely on what the round before
    // has moved.
    started.session.NonTimedCommandThreshold = threshold += 2 * kRoom;
    for (int i = 0; isQueuing && i < kRoom; ++i) ASSERT_TRUE(started.queue.AddCommand({.panel = 4}));
    const auto next = started.queue.next(1, {3, 4}, now);
    ASSERT_TRUE(next);
    EXPECT_EQ(next->request, RequestType::Download) << isQueuing;
    const int endId = database->find("USERCMDS", {1, 3, 5})->integer("END_CMD_ID");
    EXPECT_GT(endId, threshold) << isQueuing;
    // The site with the old threshold must find the same user's end under the new id, so the link
    // does not lead to another command.
    EXPECT_TRUE(queue.find(1, endId) && queue.find(1, endId)->first == 5) << isQueuing;
  }
}

TEST_F(CommandQueueTest, KnowsWhatIsNextAfterARollbackAndAnotherProgramsWork) {
  addPanels({3, 4});
  queue.AddCommand({.panel = 3});
  EXPECT_EQ(queue.count(1), 1);
  {
    // The transaction ends without a commit, so the two commands vanish from the table, and what
    // the queue remembers of them has to vanish too.
    Transaction transaction(*database);
    queue.AddCommands({{.request = RequestType::Arm, .panel = 3}, {.panel = 4}});
    EXPECT_EQ(queue.count(1), 3);
  }
  EXPECT_EQ(queue.count(1), 1);
  // Arm with its low id would come first if the queue still believed in it.
  EXPECT_EQ(queue.next(1, {3, 4}, QDateTime::currentDateTime())->id, 140'000);

  TMyDatabase other(database.alias());
  TDataModule1 otherSite(other, shell);
  otherSite.queue.removeAll(1);
  // A change through another connection is noticed after a while and not at once, so the test
  // waits for it.
  EXPECT_TRUE(comesTrue([&] { return queue.count(1) == 0; }));
  otherSite.queue.AddCommand({.panel = 4});
  EXPECT_TRUE(comesTrue([&] { return queue.next(1, {3, 4}, QDateTime::currentDateTime()).has_value(); }));
}

TEST_F(CommandQueueTest, OfALongQueueOnlyThatIsKnown) {
  queue.AddCommands(std::vector<Command>(CommandQueue::kMostCounted + 5, {.panel = 1}));
  // Counting stops one past the limit, so this result means more than kMostCounted and not an
  // exact number.
  EXPECT_EQ(queue.count(1), CommandQueue::kMostCounted + 1);
  EXPECT_EQ(queue.count(1, 2), 0);
}

// A new user often gets the number of one who was just deleted there.
TEST_F(CommandQueueTest, WhatAnotherWorkplaceQueuedAMomentAgoGoesFirst) {
  addPanels({3});
  const Command user{.record = RecordType::User, .panel = 3, .first = 7, .last = 7};
  const auto as = [&](RequestType request) {
    Command command = user;
    command.request = request;
    return command;
  };
  // The count lets the queue learn that nothing waits, so its knowledge is out of date once the
  // other site has queued the deletion.
  EXPECT_EQ(queue.count(1), 0);
  TMyDatabase elsewhere(database.alias());
  TDataModule1 otherSite(elsewhere, shell);
  otherSite.queue.AddCommand(as(RequestType::Delete));
  queue.AddCommand(as(RequestType::Download));
  std::vector<RequestType> sent;
  EXPECT_TRUE(comesTrue([&] {
    // Takes whatever comes first each time, so a download that is offered before the deletion is
    // noticed shows up as a wrong order in sent.
    if (const auto command = queue.next(1, {3}, QDateTime::currentDateTime())) {
      sent.push_back(command->request);
      queue.remove(1, command->id);
    }
    return sent.size() == 2;
  }));
  // The other way round the deletion would remove the new user who has just been given the number.
  EXPECT_EQ(sent, (std::vector{RequestType::Delete, RequestType::Download}));
}

TEST_F(CommandQueueTest, ABurstIsOneNoticeAndTheStripSaysWhatIsSentFirst) {
  QSignalSpy changed(&queue, &CommandQueue::changed);
  shell.running[3].onLine = true;
  queue.AddCommand({.request = RequestType::Download, .panel = 3});
  queue.AddCommand({.request = RequestType::DownloadDescription, .panel = 3});
  // The signal comes later through the event loop, which lets the two commands above share one
  // notice.
  EXPECT_TRUE(changed.wait());
  EXPECT_EQ(shell.queueShown, "2 Sending : DownLoad Input  to Drova (3) ");
  queue.remove(1, 140'000);
  EXPECT_TRUE(changed.wait());
  EXPECT_EQ(shell.queueShown, "1 Sending : Download Description Input  to Drova (3) ");
  shell.running[3].onLine = false;
  // Going off line is no change of the queue and gives no signal, so the text has to be asked for.
  queue.showProgress();
  EXPECT_EQ(shell.queueShown, "1 Waiting : Download Description Input  to Drova (3) ");
  queue.remove(1, 140'001);
  EXPECT_TRUE(changed.wait());
  EXPECT_EQ(shell.queueShown, "0 ");
  EXPECT_EQ(changed.size(), 3);

  // A user whose end is due is let in until his panel has been called.
  const QDateTime now = QDateTime::currentDateTime();
  const Command end{.panel = 3, .description = "Cancel Expired User"};
  database->insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 3}, {"MODE", int(DialStyle::MultiRing)}});
  // This command is due but must not appear in the strip below, neither as a number nor as what is
  // sent next.
  queue.AddTimedCommand({.panel = 2}, now);  // which is out of use
  for (const auto& [due, shown] :
       {std::pair(now.addDays(1), "0 "), {now, "0 Waiting : Cancel Expired User from Drova (3) "}}) {
    queue.AddTimedCommand(end, due);
    queue.showProgress();
    EXPECT_EQ(shell.queueShown, shown);
  }
}

}  // namespace
