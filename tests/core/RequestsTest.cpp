/*
 * Checks which commands a wish for an upload, download or deletion puts into the queue, and what
 * becomes of the stored records while these commands wait, succeed or fail. RequestsTest reads the
 * queue as lines of text, or takes commands off one by one as if a panel had answered: remove()
 * means success, giveUp() failure. TransfersTest builds on it for transfers, which are queued in
 * steps from the event loop, so its tests have to wait for their end or step in between. An upload
 * marks records by TAG until the panel confirms them, and many tests follow these marks.
 */
#include "core/work/transfers/Requests.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QThread>

#include "core/records/UnseenRecords.h"
#include "core/site/TDataModule1.h"
#include "core/site/queue/UploadMarks.h"
#include "core/work/transfers/Transfers.h"
#include "core/work/transfers/UnknownRecords.h"
#include "support/TestDatabase.h"
#include "support/ToldShell.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Panel 1 is current, 2 a V8, 3 has older firmware, 4 isn't in use.
struct RequestsTest : testing::Test {
  TestDatabase database;
  ToldShell shell;
  TDataModule1 site{*database, shell};

  RequestsTest() {
    // Entry panel - 1 belongs to the panel. Panel 4 has the node type of panel 1, so only its MODE
    // of 0 can keep commands away from it.
    const int nodeTypes[] = {2, 1, 0, 2};
    for (int panel = 1; panel <= 4; ++panel)
      database->insert(
          "DROVA",
          {{"SYSTEMNO", 1}, {"DROVANTEERNO", panel}, {"NODETYPE", nodeTypes[panel - 1]}, {"MODE", panel == 4 ? 0 : 1}});
  }

  void store(const QString& table, int panel, std::initializer_list<int> numbers, const Row& more = {}) {
    for (int number : numbers) {
      Row row{{"SYSTEMNO", 1}, {"DROVANTEERNO", panel}, {"DEVICENO", number}};
      // The extra columns go into every row of the call, so records that differ in them need calls
      // of their own.
      row.merge(more);
      database->insert(table, row);
    }
  }

  // What waits, as "panel/master first-last description", and empties the queue.
  std::vector<std::string> queued() {
    std::vector<std::string> lines;
    for (const Row& row : database->rows("CMDQUE", {1}))
      lines.push_back(QString("%1/%2 %3-%4 %5")
                          .arg(row.integer("DROVANO"))
                          .arg(row.integer("MASTERDEVNO"))
                          .arg(row.integer("DEVSTRTNO"))
                          .arg(row.integer("DEVFNSHNO"))
                          .arg(row.text("DESCRIPTION").trimmed())
                          .toStdString());
    // Dropping a waiting upload also takes the marks off its records, so a test has to look at
    // marks before it calls queued().
    site.queue.removeAll(1);
    return lines;
  }

  // Records that a panel has yet to confirm.
  std::vector<int> marked(const QString& table, int panel) {
    std::vector<int> found;
    for (const Row& row : database->rows(table, {1, panel}))
      if (row.boolean("TAG")) found.push_back(row.integer("DEVICENO"));
    return found;
  }

  // Plays a command that succeeds. next() leaves the command in the queue, and remove() is what
  // ends it and lets those that wait for it have their turn.
  RequestType runNext(int panel) {
    const auto command = site.queue.next(1, {panel}, QDateTime::currentDateTime());
    site.queue.remove(1, command.value().id);
    return command->request;
  }
};

TEST_F(RequestsTest, EachRecordTypeQueuesWhatItsRulesSay) {
  // Inputs are downloaded one stored record at a time, but uploaded and deleted as a range: a
  // download of 1 to 6 gives commands for 2 and 5, while a deletion of 1 to 6 is a single command.
  store("INPUTS", 1, {2, 5, 9});
  // For a download of 1 to 15 only group 12 is left: 3 is among those never sent, and 20 is
  // outside the wish.
  store("ALRMGRP", 1, {3, 12, 20});
  store("TIMEZONE", 1, {0, 4});
  store("COMMPATH", 1, {2});
  store("CONTRLR", 1, {3});
  // Expander 3 brings doors and lifts 25 to 28. Expander 4 has another type and isn't polled, so
  // it adds none.
  store("DGP", 1, {3}, {{"DGPTYP", 2}, {"POLLDGP", true}});
  store("DGP", 1, {4}, {{"DGPTYP", 1}, {"POLLDGP", false}});
  // This is macro 7 of controller 3. The controller shows as the master after the slash, as in
  // "1/3 7-7".
  store("CONTRLRM", 1, {3}, {{"SUBDEVICENO", 7}});

  struct Case {
    // Kept as a function so that building the table queues nothing; the wish is carried out in the
    // loop, when the queue is empty.
    std::function<void()> wish;
    std::vector<std::string> commands;
  };
  const auto command = [this](RecordType type) { return TCommand(site, type); };
  const Case cases[] = {
      {[&] { command(RecordType::Input).Upload(1, 0, 1, 16); }, {"1/0 1-16 Upload Input"}},
      {[&] { command(RecordType::Input).Download(1, 0, 1, 6); }, {"1/0 2-2 DownLoad Input", "1/0 5-5 DownLoad Input"}},
      {[&] { command(RecordType::Input).Delete(1, 0, 1, 6); }, {"1/0 1-6 Delete Input"}},
      {[&] { command(RecordType::Vault).Download(1, 0, 1, 1); }, {"1/0 1-1 DownLoad Vault"}},
      // what a panel's model doesn't have
      {[&] { command(RecordType::CommDevice).Upload(2, 0, 1, 4); }, {}},
      {[&] { command(RecordType::Comms).Upload(1, 0, 1, 1); }, {}},
      {[&] { command(RecordType::TextWord).Upload(1, 0, 900, 901); }, {}},
      {[&] { command(RecordType::EventFlagName).Upload(3, 0, 1, 2); }, {}},
      // alarm groups 1 to 10 and time zone 0 are never sent
      {[&] { command(RecordType::AlarmGroup).Upload(1, 0, 1, 10); }, {}},
      {[&] { command(RecordType::AlarmGroup).Upload(1, 0, 5, 20); }, {"1/0 11-20 Upload AlarmGroup"}},
      {[&] { command(RecordType::AlarmGroup).Download(1, 0, 1, 15); }, {"1/0 12-12 DownLoad AlarmGroup"}},
      {[&] { command(RecordType::TimeZone).Download(1, 0, 0, 0); }, {}},
      {[&] { command(RecordType::TimeZone).DownloadAll(1); }, {"1/0 0-0 Delete TimeZone", "1/0 4-4 DownLoad TimeZone"}},
      // doors and lifts come with the expander that controls them
      {[&] { command(RecordType::Door).UploadAll(0); }, {"1/0 25-28 Upload Door"}},
      {[&] { command(RecordType::Lift).UploadAll(1); }, {"1/0 25-28 Upload Lift"}},
      {[&] { command(RecordType::Door).UploadAll(2); }, {}},
      {[&] { command(RecordType::Lift).DownloadAll(1); }, {"1/3 0-0 Delete Lift Delete lifts"}},
      {[&] { command(RecordType::ControllerMacro).UploadAll(1); },
       {"1/3 1-48 Upload CTRLMACRO", "1/0 0-0 ULComplete CTRLMACRO"}},
      {[&] { command(RecordType::ControllerMacro).Download(1, 3, 1, 48); }, {"1/3 7-7 DownLoad CTRLMACRO"}},
      // descriptions exist on current panels only
      {[&] { command(RecordType::Vault).DownloadDescription(1, 0, 5, 3); }, {}},
      {[&] { command(RecordType::Dgp).all(TransferDirection::DownloadDescriptions, 0).queue(site); },
       {"1/0 3-3 Download Description DGP", "1/0 4-4 Download Description DGP",
        "1/0 16-16 Download Panel Descript DGP"}},
      {[&] { command(RecordType::Area).all(TransferDirection::UploadDescriptions, 0).queue(site); },
       {"1/0 1-99 Upload Description Areas"}},
      // of a communication path the last part's turn depends on the panel's firmware
      {[&] { command(RecordType::CommPath).Download(1, 0, 2, 2); },
       {"1/0 2-0 DownLoad Comm Path Sub-header 0", "1/0 2-1 DownLoad Comm Path Sub-header 1",
        "1/0 2-2 DownLoad Comm Path Sub-header 2", "1/0 2-3 DownLoad Comm Path Sub-header 3",
        "1/0 2-5 DownLoad Comm Path Sub-header 5"}},
      {[&] { command(RecordType::CommPath).Upload(2, 0, 1, 1); }, {}},
      // a panel keeps its settings that nobody has read yet
      {[&] { command(RecordType::CommPath).DownloadAll(3); }, {}},
      {[&] { command(RecordType::AreaGroup).DownloadAll(1); }, {}},
      {[&] { command(RecordType::SystemOptions).DownloadAll(3); }, {"3/0 1-1 DownLoad SysOpt"}},
  };
  for (const Case& each : cases) {
    each.wish();
    // queued() also empties the queue, so no case sees the commands of the one before, even if
    // that one failed.
    EXPECT_EQ(queued(), each.commands);
  }
  command(RecordType::CommPath).DownloadAll(1);
  EXPECT_EQ(queued().front(), "1/0 1-1 Delete Comm Paths Delete Comm Path");
  // With this firmware a path is read in 4 parts, so paths 1 and 2 give 8 commands. Once the
  // version is unknown the fifth part is asked for as well, which gives 10.
  shell.running[1] = {.onLine = true, .version = "V10-06", .build = 19250};
  command(RecordType::CommPath).Upload(1, 0, 1, 2);
  EXPECT_EQ(queued().size(), 8);
  shell.running[1] = {};
  command(RecordType::CommPath).Upload(1, 0, 1, 2);
  EXPECT_EQ(queued().size(), 10) << "it may turn out to have users of paths";
  // What a model doesn't have is left out without a word. Only a panel that doesn't exist is an
  // error.
  EXPECT_THAT(shell.said, IsEmpty());
  command(RecordType::Input).Upload(9, 0, 1, 16);
  EXPECT_THAT(shell.said, ElementsAre("error: Drovanteer 9 does not exist"));
  EXPECT_THAT(queued(), IsEmpty());
}

TEST_F(RequestsTest, AllMeansThePanelsInUseEachWithItsOwnNumbers) {
  // Panel 0 means all of them. Panel 4 is passed by as its MODE is 0, and panel 2, a V8, is asked
  // for 16 areas where the others are asked for 99. Each panel gets a completion of its own.
  TCommand(site, RecordType::Area).UploadAll(0);
  EXPECT_THAT(queued(), ElementsAre("1/0 1-99 Upload Areas", "1/0 0-0 ULComplete Areas", "2/0 1-16 Upload Areas",
                                    "2/0 0-0 ULComplete Areas", "3/0 1-99 Upload Areas", "3/0 0-0 ULComplete Areas"));
}

TEST_F(RequestsTest, ADownloadReachesTheDoorsOfAControllerWithoutSettings) {
  store("CONTRLR", 1, {3});
  // Expander 3 also has settings and still comes only once. 4 has none but is polled and of type
  // 1, so it is sent too. 5 isn't polled and 6 is of type 0, so both stay out.
  store("DGP", 1, {3, 4}, {{"DGPTYP", 1}, {"POLLDGP", true}});
  store("DGP", 1, {5}, {{"DGPTYP", 1}, {"POLLDGP", false}});
  store("DGP", 1, {6}, {{"DGPTYP", 0}, {"POLLDGP", true}});
  TCommand(site, RecordType::DoorController).DownloadAll(1);
  EXPECT_THAT(queued(),
              ElementsAre("1/0 0-0 Delete DoorCtrl", "1/0 3-3 DownLoad DoorCtrl", "1/0 4-4 DownLoad DoorCtrl"));
}

TEST_F(RequestsTest, AnUploadMarksItsOwnPanelsRecordsAndEndsAfterTheLastOfItsUploads) {
  store("ALRMGRP", 1, {2, 11, 12});
  store("ALRMGRP", 2, {11});
  TCommand(site, RecordType::AlarmGroup).UploadAll(1);
  // The marks are set when the upload is queued, before it runs. Group 2 gets none: groups 1 to 10
  // are never uploaded, so nothing could ever confirm it.
  EXPECT_THAT(marked("ALRMGRP", 1), ElementsAre(11, 12));
  EXPECT_THAT(marked("ALRMGRP", 2), IsEmpty());
  EXPECT_EQ(runNext(1), RequestType::Upload);
  // What an upload brings makes the engine ask for descriptions; the end waits for these too.
  site.queue.AddCommand({.request = RequestType::UploadDescription, .record = RecordType::AlarmGroup, .panel = 1});
  EXPECT_EQ(runNext(1), RequestType::UploadDescription);
  EXPECT_EQ(runNext(1), RequestType::UploadComplete);
}

// A door that is made anew would replace the panel's, and groups would come without those that are missing.
TEST_F(RequestsTest, ControllersAreKnownOnceTheirDoorsHaveCome) {
  database->update("DROVA", {1, 1}, {{"UNSEEN", unseenAtFirst()}});
  for (const bool haveCome : {false, true}) {
    TCommand(site, RecordType::DoorController).UploadAll(1);
    site.queue.AddCommand({.record = RecordType::Door, .panel = 1, .first = 17, .last = 20});
    // Carries out all that is due until the queue has nothing more to give. In the first round the
    // doors fail and stay unseen although the controllers came; in the second all succeed and the
    // doors count as known.
    while (const auto command = site.queue.next(1, {1}, QDateTime::currentDateTime()))
      command->record == RecordType::Door && !haveCome ? site.queue.giveUp(1, command->id)
                                                       : site.queue.remove(1, command->id);
    EXPECT_EQ(isUnseen(*database->find("DROVA", {1, 1}), RecordType::Door), !haveCome);
  }
}

TEST_F(RequestsTest, UsersAreReadFromAllPanelsBeforeAnyoneIsMissed) {
  const QDateTime now = QDateTime::currentDateTime();
  TCommand(site, RecordType::User).UploadAll(0);
  EXPECT_EQ(runNext(1), RequestType::Upload);
  // Panel 1 is through with its own upload, but users are stored once for the whole system. The
  // completion therefore waits for panels 2 and 3 as well, since a user that panel 1 lacks may
  // still come from one of them.
  EXPECT_FALSE(site.queue.next(1, {1}, now));
  EXPECT_EQ(runNext(2), RequestType::Upload);
  EXPECT_EQ(runNext(3), RequestType::Upload);
  EXPECT_EQ(runNext(1), RequestType::UploadComplete);
}

TEST_F(RequestsTest, NobodyWaitsForAPanelOutOfUse) {
  TCommand(site, RecordType::User).UploadAll(0);
  for (const int panel : {1, 2}) EXPECT_EQ(runNext(panel), RequestType::Upload);
  // The upload of panel 3 is still in the queue but will not run now. If the completion went on
  // waiting for it, it would never have its turn.
  database->update("DROVA", {1, 3}, {{"MODE", 0}});
  EXPECT_EQ(runNext(1), RequestType::UploadComplete);
}

TEST_F(RequestsTest, AfterAFailedUploadNothingCountsAsGone) {
  store("AREA", 1, {1, 2});
  store("AREA", 3, {1, 2});
  TCommand(site, RecordType::Area).UploadAll(0);
  // A mark left over from a failed upload would make the record look as if the panel no longer had
  // it. So the marks of panel 1 go, while those of panel 3 stay as long as its own upload waits.
  site.queue.giveUp(1, site.queue.next(1, {1}, QDateTime::currentDateTime())->id);
  EXPECT_THAT(marked("AREA", 1), IsEmpty());
  EXPECT_THAT(marked("AREA", 3), ElementsAre(1, 2));
  // For panel 3 this is as good as a failure: its upload will bring nothing more, so its marks
  // have to go too.
  site.queue.removeAll(1);
  EXPECT_THAT(marked("AREA", 3), IsEmpty());
  EXPECT_FALSE(hasOwnRecords(site, "AREA", 3, 0)) << "they may be a part of what the panel has";
}

TEST_F(RequestsTest, UsersGoToEveryPanelInUseAndGetTheirTimedCommands) {
  const QDateTime now = QDateTime::currentDateTime();
  database->update("DROVA", {1, 2}, {{"KVZINSTALLED", true}});
  database->update("DROVA", {1, 3}, {{"MODE", 0}});
  // Overwrites a user who exists already, so the test can give user 5 new dates later. A default
  // QDateTime has neither date nor time and means no start or no end.
  const auto storeUser = [&](int number, const QDateTime& start, const QDateTime& end, bool hasGroups = true) {
    database->upsert("USERS", {{"SYSTEMNO", 1},
                               {"DEVICENO", number},
                               {"GROUPS", hasGroups ? QByteArray(3072, 1) : QByteArray("")},
                               {"START_DATE", start.date()},
                               {"START_TIME", start.time()},
                               {"END_DATE", end.date()},
                               {"END_TIME", end.time()}});
  };
  // User 0 and user 6, who has no groups, are not sent. User 5 has start and end still ahead and
  // needs a timed command for each, on both panels. User 7 began yesterday and never ends, so a
  // plain download will do.
  storeUser(0, {}, {});
  storeUser(5, now.addDays(1), now.addDays(9));
  storeUser(6, {}, {}, false);
  storeUser(7, now.addDays(-1), {});

  TCommand users(site, RecordType::User);
  users.DownloadAll(0);
  // USERCMDS keeps the ids of the timed commands for each panel and user, by which a later
  // download finds them again. The first id given out is the base.
  EXPECT_EQ(database->find("USERCMDS", {1, 1, 5})->integer("START_CMD_ID"), site.session.TimedCommandBase());
  EXPECT_THAT(queued(), ElementsAre("1/0 0-0 Delete Users", "2/0 0-0 Delete Users", "1/0 5-5 DownLoad Users",
                                    "2/0 5-5 DownLoad Users", "1/0 7-7 DownLoad Users", "2/0 7-7 DownLoad Users",
                                    "2/0 0-0 DLComplete Users", "1/0 5-5 Activate User", "1/0 5-5 Cancel Expired User",
                                    "2/0 5-5 Activate User (KVZ)", "2/0 5-5 Cancel Expired User (KVZ)"));

  // New dates move the commands that still serve and take the others away.
  users.Download(1, 0, 5, 5);
  // queued() took the earlier commands away, so this id belongs to a command that the last
  // download made. That it stays the same below shows that the command is moved to the new date,
  // not replaced.
  const int expiry = database->find("USERCMDS", {1, 1, 5})->integer("END_CMD_ID");
  storeUser(5, {}, now.addDays(20));
  users.Download(1, 0, 5, 5);
  EXPECT_EQ(database->find("USERCMDS", {1, 1, 5})->integer("END_CMD_ID"), expiry);
  EXPECT_TRUE(database->find("USERCMDS", {1, 1, 5})->isNothing("START_CMD_ID"));
  EXPECT_EQ(site.queue.find(1, expiry)->due.date(), now.addDays(20).date());
  EXPECT_EQ(site.queue.timedCount(1), 1);
  storeUser(5, {}, {});
  users.Download(1, 0, 5, 5);
  // With both dates gone the expiry command goes too, and the USERCMDS row that pointed to it.
  EXPECT_EQ(site.queue.timedCount(1), 0);
  EXPECT_FALSE(database->find("USERCMDS", {1, 1, 5}));
}

struct TransfersTest : RequestsTest {
  using enum TransferDirection;

  // Lets the event loop do the steps between two looks at the condition. There is no time limit,
  // so the condition must be one that events bring about.
  void waitUntil(const std::function<bool()>& isSo) {
    while (!isSo()) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
  }
  void waitForTheEnd() {
    // Clearing the queue goes on in the event loop as well, so the end of the transfer alone isn't
    // enough.
    waitUntil([this] { return !isQueuingTransfer(site) && !site.queue.isClearing(); });
  }
  void run(const Transfer& transfer) {
    queueTransfer(site, transfer);
    waitForTheEnd();
  }
  // From now on a step holds a single piece that writes a command.
  void slowDown() {
    // Shared by both slots, as they outlive this call. The first write to CMDQUE after a commit
    // sleeps 35 ms and sets the flag, so later writes of the same transaction aren't held up; the
    // commit clears it for the next step.
    const auto isSlowed = std::make_shared<bool>();
    QObject::connect(&*database, &TMyDatabase::committed, [isSlowed] { *isSlowed = false; });
    QObject::connect(&*database, &TMyDatabase::written, [isSlowed](const QString& table) {
      if (table == "CMDQUE" && !std::exchange(*isSlowed, true)) QThread::msleep(35);
    });
  }
  void beginTimersAndAreas() {
    slowDown();
    queueTransfer(site, {{{Upload, RecordType::Timers}, {Upload, RecordType::Area}}});
    // Returns as soon as commands are in the queue, with the transfer still under way, so that the
    // test can step in.
    waitUntil([this] { return site.queue.count(1) > 0; });
  }
};

TEST_F(TransfersTest, GoAPanelAtATimeButTheUploadOfUsersIsOneStep) {
  slowDown();
  database->insert("USERS", {{"SYSTEMNO", 1}, {"DEVICENO", 5}});
  const auto watch = QObject::connect(&*database, &TMyDatabase::committed, [this] {
    // Looked at after every commit: the upload of users may be waiting only when all 12 commands
    // are there. So it has to come in one step and last, although the transfer names it first.
    EXPECT_EQ(site.queue.isUploadWaiting(1, RecordType::User, 0), site.queue.count(1) == 12);
  });
  run({{{Upload, RecordType::User}, {Upload, RecordType::Timers}}});
  QObject::disconnect(watch);
  EXPECT_TRUE(database->find("USERS", {1, 5})->boolean("TAG"));
  const auto lines = queued();
  ASSERT_EQ(lines.size(), 12u);
  EXPECT_THAT(std::vector(lines.begin(), lines.begin() + 3),
              ElementsAre("1/0 1-1 Upload Timers", "1/0 0-0 ULComplete Timers", "2/0 1-1 Upload Timers"));
  EXPECT_THAT(shell.said, IsEmpty());
}

// As after the last one was deleted, and the command that should have told it was cleared.
TEST_F(TransfersTest, WhereNobodyIsLeftADownloadOfAllUsersEmptiesThePanels) {
  database->update("DROVA", {1, 2}, {{"KVZINSTALLED", true}});
  // A wish for single users finds no record and queues nothing. Only a wish for all may empty a
  // panel.
  TCommand(site, RecordType::User).Download(0, 0, 5, 5);
  EXPECT_THAT(queued(), IsEmpty());
  const auto emptiesIt = ElementsAre("2/0 0-0 Delete Users", "2/0 0-0 DLComplete Users");
  TCommand(site, RecordType::User).DownloadAll(2);
  EXPECT_THAT(queued(), emptiesIt);
  run({{{Download, RecordType::User}}, 2});
  EXPECT_THAT(queued(), emptiesIt);
}

TEST_F(TransfersTest, ManyUsersAreQueuedWholeOrNotAtAll) {
  database->update("DROVA", {1, 1}, {{"KVZINSTALLED", true}});
  database->insert("TIMERS", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}});
  Transaction filling(*database);
  // An end date goes to users whose number modulo 250 is 0 to 6. That is 7 in each of the 8 rounds
  // up to 2000 and user 2001 as well, so 57 of them need a timed command.
  for (int user = 1; user <= 2001; ++user)
    database->insert("USERS", {{"SYSTEMNO", 1},
                               {"DEVICENO", user},
                               {"GROUPS", QByteArray(3, 1)},
                               {"END_DATE", user % 250 < 7 ? QVariant(QDate(2999, 1, 1)) : QVariant()}});
  filling.commit();
  bool isQueued = false;
  const Transfer transfer{{{Download, RecordType::Timers}, {Download, RecordType::User}}, 1, [&] { isQueued = true; }};
  // 2 commands for the timers, then a deletion, 2001 downloads and a completion for the users.
  const int needed = 2 + 2003;
  // One command less than the transfer needs when kLeftToOthers has to stay free. All 2005 are
  // refused, even the two for the timers that would have fitted, and the callback isn't called.
  site.session.NonTimedCommandThreshold = 140'000 + needed + CommandQueue::kLeftToOthers - 1;
  run(transfer);
  EXPECT_FALSE(isQueued || database->exists("CMDQUE", {1}));
  ASSERT_EQ(shell.said.size(), 1);
  EXPECT_TRUE(shell.said[0].contains("2005 commands refused"));

  // Now it just fits. The 57 timed commands aren't part of the sum, so they don't count towards
  // this limit.
  ++site.session.NonTimedCommandThreshold;
  run(transfer);
  EXPECT_TRUE(isQueued);
  EXPECT_EQ(site.queue.timedCount(1), 57);
  const auto lines = queued();
  ASSERT_EQ(lines.size(), needed + 57u);
  EXPECT_EQ(lines[2], "1/0 0-0 Delete Users");
  EXPECT_EQ(lines[needed - 2], "1/0 2001-2001 DownLoad Users");
  EXPECT_EQ(lines[needed - 1], "1/0 0-0 DLComplete Users");
}

TEST_F(TransfersTest, OneThatIsStoppedLeavesWholePanelsAndSaysWhere) {
  beginTimersAndAreas();
  stopTransfers(site, "Morva was ended.");
  EXPECT_FALSE(isQueuingTransfer(site));
  // Panel 1 has all 4 of its commands, an upload and a completion each for timers and areas.
  // Nothing of panel 2 is left behind.
  EXPECT_EQ(site.queue.count(1, 1), 4);
  EXPECT_EQ(site.queue.count(1), 4);
  const QString told = "A transfer of system 1 was not queued from Drovanteer 2 on. Morva was ended.";
  EXPECT_THAT(shell.said, ElementsAre("failed: " + told));
  EXPECT_TRUE(database->rows("ALARM").at(0).text("ALARMDETAILS").contains(told));
}

TEST_F(TransfersTest, OneWhoseProgramIsGoneIsToldOnceByAnother) {
  slowDown();
  ToldShell itsShell;
  auto killed = std::make_unique<TDataModule1>(*database, itsShell);
  killed->session.GlobalSystemNo = 1;
  queueTransfer(*killed, {{{Upload, RecordType::Timers}, {Upload, RecordType::Area}}});
  // Panel 2 has been begun by now, so the message has to name it as the first that isn't complete.
  waitUntil([&] { return killed->queue.count(1, 2) > 0; });
  // Destroying the site between two steps leaves the transfer without anyone to go on with it. The
  // other site has to find that out from the database, the only thing the two share.
  killed.reset();
  watchForBrokenTransfers(site);
  waitUntil([this] { return !shell.said.isEmpty(); });
  EXPECT_TRUE(shell.said.at(0).contains("was not queued from Drovanteer 2 on. It was broken off."));
  EXPECT_EQ(database->rows("ALARM").size(), 1u);
  run({{{Upload, RecordType::Timers}}});
  // Neither the broken transfer, once told, nor one that ended well leaves a row behind that could
  // be reported again.
  EXPECT_THAT(database->rows("MAINTENANCE"), IsEmpty());
}

// The first upload has confirmed the user. Marked anew before the second is queued, its completion would make him void.
TEST_F(TransfersTest, UsersAreNotMarkedAheadWhileAnUploadOfThemRuns) {
  for (int user : {5, 65'535}) database->insert("USERS", {{"SYSTEMNO", 1}, {"DEVICENO", user}});
  const auto isMarked = [this](int user) { return database->find("USERS", {1, user})->boolean("TAG"); };
  // Marks one stretch of user numbers and returns where the next one starts. User 65,535 lies
  // beyond the first stretch, so it takes the second call to reach him.
  const int next = markUsersAhead(*database, 1, 1);
  EXPECT_TRUE(isMarked(5) && !isMarked(65'535));
  markUsersAhead(*database, 1, next);
  EXPECT_TRUE(isMarked(65'535));
  run({{{Upload, RecordType::User}}});
  database->update("USERS", {1, 5}, {{"TAG", false}});
  // The first upload still waits, so nothing is marked and the 0 says that there is nowhere to go
  // on. The user gets his mark again only when the second upload is itself queued.
  EXPECT_EQ(markUsersAhead(*database, 1, 1), 0);
  EXPECT_FALSE(isMarked(5));
  run({{{Upload, RecordType::User}}});
  EXPECT_TRUE(isMarked(5));
}

TEST_F(TransfersTest, NothingLandsInAnotherSystem) {
  beginTimersAndAreas();
  // System 2 has a panel 2 as well, so the rest of the transfer would find a place there once the
  // site turns to that system. It has to end with a message instead.
  database->insert("DROVA", {{"SYSTEMNO", 2}, {"DROVANTEERNO", 2}, {"MODE", 1}});
  site.session.GlobalSystemNo = 2;
  waitForTheEnd();
  EXPECT_EQ(site.queue.count(2), 0);
  EXPECT_EQ(shell.said.size(), 1);
}

TEST_F(TransfersTest, ClearingEndsThemSendsNothingMoreAndKeepsWhatComesMeanwhile) {
  store("AREA", 1, {3});
  TCommand(site, RecordType::Area).UploadAll(1);
  const QDateTime now = QDateTime::currentDateTime();
  const Command timed{.request = RequestType::ActivateUser, .record = RecordType::User, .panel = 1, .first = 5};
  site.queue.AddTimedCommand(timed, now);
  slowDown();
  queueTransfer(site, {{{Upload, RecordType::Timers}}});
  // So many that clearing can't be done in one go, which gives the test time to add commands while
  // it runs.
  site.queue.AddCommands(std::vector<Command>(1200, {.request = RequestType::Download, .panel = 1}));

  site.queue.clear(1, CommandQueue::Which::All);
  ASSERT_TRUE(site.queue.isClearing());
  // The old commands may still be in the table, but none of them may be sent any more.
  EXPECT_FALSE(site.queue.next(1, {1}, now));
  site.queue.AddCommands({{.request = RequestType::Arm, .panel = 1}, {.request = RequestType::Delete, .panel = 2}});
  // Equal to the timed command queued before the clearing. The old one goes and this one stays,
  // hence the count of 1 at the end.
  site.queue.AddTimedCommand(timed, now);
  EXPECT_EQ(site.queue.next(1, {1}, now).value().request, RequestType::Arm);
  waitForTheEnd();
  // Only the two added during the clearing are left; the 1200, the upload of areas and the timers
  // of the transfer are gone.
  EXPECT_EQ(site.queue.count(1), 2);
  EXPECT_EQ(site.queue.timedCount(1), 1);
  EXPECT_THAT(marked("AREA", 1), IsEmpty());
  EXPECT_FALSE(site.queue.isUploadWaiting(1, RecordType::Area, 1));
  EXPECT_THAT(queued(), ElementsAre("1/0 0-0 Arm Input", "2/0 0-0 Delete Input", "1/0 5-0 Activate User Users"));
}

}  // namespace
