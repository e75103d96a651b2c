/*
 * Tests the restore that is offered when a site's database is no longer usable: which backup it
 * proposes, who must log in, and what it reports at the end. Answers to boxes and log-ins are
 * queued before the step that needs them. The earlier tests drive an AutoRestore object on a form
 * in this process and follow it by its signal, the boxes and the queue's history. The later ones
 * start the built backupkeeper and follow it from outside, by its log, lock, window and exit code.
 */
#include "backupkeeper/window/AutoRestore.h"

#include <csignal>

#include "backupkeeper/jobs/JobLine.h"
#include "backupkeeper/jobs/queue/RecentBackups.h"
#include "database/DatabaseVersion.h"
#include "keeperwindow/KeeperFixture.h"
#include "machine/DatabaseAliases.h"
#include "machine/programs/InstanceLock.h"
#include "support/BuiltProgram.h"

using testing::ElementsAre;

namespace {

struct AutoRestoreTest : KeeperFixture {
  // Works on the fixture's form. As a member of the derived struct it is destroyed before that
  // form.
  std::optional<AutoRestore> restore;
  bool isOver = false;

  // Runs the job directly, past the queue, and then notes the archive as recent. The order of the
  // calls gives the age: the archive made last is considered first.
  QString backUp(const QString& name) {
    const QString archive =
        runJob({.kind = JobKind::FullBackup, .Folder = folder.path(), .ArchiveName = name}, database.alias()).written;
    addRecentFullBackup(archive);
    return archive;
  }

  // Keeps the length and replaces the content. WriteOnly would empty the file on opening, so
  // size() would be 0 and nothing would be written.
  static void ruin(const QString& name) {
    QFile file(name);
    ASSERT_TRUE(file.open(QFile::ReadWrite));
    file.write(QByteArray(file.size(), 'x'));
  }

  void ruinDatabase() {
    database.close();
    ruin(database.alias().database);
  }

  void start() {
    open(database.alias());
    restore.emplace(*form);
    QObject::connect(&*restore, &AutoRestore::over, [this] { isOver = true; });
    restore->start();
  }

  // The test's connection is closed during a restore, so it has to be opened anew. It stays open
  // afterwards, and must be closed before another restore can work.
  bool isSiteBack() {
    database.reopen();
    return database->exists("DROVA", {1, 4});
  }

  // Empty as long as there is no log, so it can be polled before the first job has ended.
  QString jobLog() {
    QFile log(folder.filePath("JobHistory.txt"));
    return log.open(QFile::ReadOnly) ? QString::fromUtf8(log.readAll()) : QString();
  }

  // A backup that is due at once tells that the program itself is at work on the site.
  void prepareSchedule() {
    storeAlias(kSingleUserAlias, database.alias());
    QFile queue(folder.filePath("JobQueue.txt"));
    ASSERT_TRUE(queue.open(QFile::WriteOnly));
    queue.write(SaveToString({.kind = JobKind::FullBackup,
                              .Description = "DB Backup",
                              .RunTime = {{2025, 1, 1}, {0, 0}},
                              .Period = RunPeriod::Yearly,
                              .Folder = folder.path(),
                              .ArchiveName = "Night"})
                    .toUtf8());
  }
  bool runsSchedule() {
    return comesTrue([this] { return jobLog().contains("DB Backup;Ok;Yearly;"); });
  }
  // The first process has to end by itself and another has to take the lock. That other one wasn't
  // started by the test, so it is ended through the process number that the lock gives; 0 stands
  // for nobody.
  static void expectAnotherAfter(BuiltProgram& first) {
    const auto runs = [] { return InstanceLock::holderOf(kKeeperRuns).value_or(0); };
    EXPECT_EQ(first.awaitExitCode(), 0);
    ASSERT_TRUE(comesTrue([&] { return runs() > 0; }));
    ::kill(pid_t(runs()), SIGTERM);
    EXPECT_TRUE(comesTrue([&] { return runs() == 0; }));
  }
};

TEST_F(AutoRestoreTest, WhenTheNewestBackupsAreNoUseTheOneBeforeIsOffered) {
  const QString good = backUp("Good"), spoilt = backUp("Spoilt"), gone = backUp("Gone");
  ruin(spoilt);
  QFile::remove(gone);
  ruinDatabase();
  // The first Yes is for Spoilt, which turns out to be useless, the second for Good. Gone is only
  // mentioned and takes no answer.
  boxes.answers = {QMessageBox::Yes, QMessageBox::Yes};
  start();
  ASSERT_TRUE(comesTrue([&] { return isOver; }));
  ASSERT_EQ(boxes.texts.size(), 3);
  EXPECT_TRUE(boxes.texts[0].contains(gone) && boxes.texts[0].endsWith(spoilt));
  EXPECT_TRUE(boxes.texts[1].endsWith(good));
  EXPECT_TRUE(boxes.texts[2].startsWith("Auto-Restore of\n" + good + "\ncompleted successfully."));
  EXPECT_EQ(logins.asked, 0);
  EXPECT_TRUE(isSiteBack());
  EXPECT_TRUE(the("CB_FBRun").isEnabled()) << "the other tabs work again";
}

TEST_F(AutoRestoreTest, AFailureIsShownAndNoOtherJobComesBeforeIt) {
  backUp("Good");
  logins.names = QStringList{"guard"};
  open(database.alias());
  form->queue().AddJob({.kind = JobKind::FullBackup, .Folder = folder.path(), .ArchiveName = "Late"});
  restore.emplace(*form);
  restore->start();  // and fails, since this test still has the database open
  ASSERT_TRUE(comesTrue([&] { return form->queue().history().size() == 2 && !boxes.texts.isEmpty(); }));
  // Late was queued first, yet the restore has the first entry. Column 1 of an entry is the
  // description, column 2 the outcome.
  EXPECT_EQ(form->queue().history()[0][2], "Failed");
  EXPECT_TRUE(form->queue().history()[0][1].startsWith("Restore: "));
  EXPECT_TRUE(boxes.texts[0].contains("Good.zip\nfailed."));
  EXPECT_EQ(shownTab(), "DB Restore");
}

TEST_F(AutoRestoreTest, TheRightIsAskedForUnlessMorvaItselfWantsItsBackup) {
  backUp("Good");
  database.close();
  start();
  // With no name set the log-in is cancelled, and then nothing is queued.
  EXPECT_EQ(logins.asked, 1);
  EXPECT_TRUE(form->queue().IsEmpty());

  restore->start(true);
  ASSERT_TRUE(comesTrue([&] { return isOver; }));
  EXPECT_EQ(logins.asked, 1);
  EXPECT_EQ(form->queue().history().value(0).value(2), "Ok");
}

TEST_F(AutoRestoreTest, WithoutABackupTheHistoryIsGivenUpOnlyAfterYes) {
  database->insert("ALARM", {{"SYSTEMNO", 1}, {"ALARMNUMBER", 5}});
  database.close();
  boxes.answers = {QMessageBox::No, QMessageBox::Yes};
  start();
  // A No ends the restore, too. The flag is taken back here, or the second wait below would be
  // over before its round has ended.
  ASSERT_TRUE(comesTrue([&] { return std::exchange(isOver, false); }));
  database.reopen();
  EXPECT_TRUE(database->exists("ALARM", {1, 5}));
  database.close();

  logins.names = QStringList{"guard"};
  restore->start();
  ASSERT_TRUE(comesTrue([&] { return isOver; }));
  EXPECT_TRUE(boxes.texts.last().startsWith("Command queue and alarm history have been reinitialised"));
  // The renewal costs the alarm, but not the panels.
  EXPECT_TRUE(isSiteBack());
  EXPECT_FALSE(database->exists("ALARM", {1, 5}));
}

TEST_F(AutoRestoreTest, ARenewalThatFailsSaysSo) {
  ruinDatabase();
  boxes.answers = {QMessageBox::Yes};
  start();
  ASSERT_TRUE(comesTrue([&] { return boxes.texts.size() == 2; }));
  EXPECT_TRUE(boxes.texts[1].startsWith("Command queue and alarm history can't be reinitialised."));
  // A failed renewal doesn't count as the end of the restore.
  EXPECT_FALSE(isOver);
}

// The program itself.
TEST_F(AutoRestoreTest, ASecondStartHandsItToTheOneThatRunsTheSchedules) {
  prepareSchedule();
  BuiltProgram first("backupkeeper", {"hide"});
  ASSERT_TRUE(runsSchedule());
  EXPECT_EQ(BuiltProgram("backupkeeper", {"hide"}).awaitExitCode(), 0) << "it waits for nobody's OK";

  ruinDatabase();
  EXPECT_EQ(BuiltProgram("backupkeeper", {"AutoRestore"}).awaitExitCode(), 0);
  ASSERT_TRUE(comesTrue([&] { return jobLog().contains("Restore: "); }));
  // The backup's entry ends in Yearly, so an ending in Once has to be that of the restore.
  EXPECT_TRUE(jobLog().endsWith(";Ok;Once;\r\n")) << jobLog().toStdString();
  EXPECT_TRUE(isSiteBack());

  first.terminate();
  EXPECT_EQ(first.awaitExitCode(), 0);
}

TEST_F(AutoRestoreTest, AfterALogOffItsWindowOpensFromTheMenuAlone) {
  const auto isThere = [] {
    const QStringList find{"search", "--onlyvisible", "--name", "System Maintenance Utility"};
    return RunCaptured("xdotool", find).succeeded();
  };
  // The answer tells whether the keeper goes on without its window: false with an empty queue,
  // after which it ends, and true with a schedule.
  const auto logOff = [] { return InstanceLock::ask(kKeeperRuns, kForSchedules.toUtf8()); };
  storeAlias(kSingleUserAlias, database.alias());
  BuiltProgram idle("backupkeeper");
  ASSERT_TRUE(comesTrue([] { return InstanceLock::isTaken(kKeeperRuns); }));
  EXPECT_TRUE(comesTrue([&] { return !logOff(); })) << "nothing waits";
  EXPECT_EQ(idle.awaitExitCode(), 0);

  prepareSchedule();
  BuiltProgram keeper("backupkeeper");
  ASSERT_TRUE(comesTrue(isThere));
  ASSERT_TRUE(logOff());
  ASSERT_TRUE(comesTrue([&] { return !isThere(); }));
  // The attempt fails because the keeper still has the lock. It is also the only step between the
  // window's going and its return.
  EXPECT_FALSE(InstanceLock(kKeeperRuns).isHeld()) << "it goes on";
  EXPECT_TRUE(comesTrue(isThere));
}

// As from a server back to a file: it would go on backing up a database that nobody uses any more.
TEST_F(AutoRestoreTest, TheOneThatRunsTheSchedulesFollowsItsSite) {
  prepareSchedule();
  BuiltProgram first("backupkeeper", {kForSchedules});
  ASSERT_TRUE(runsSchedule());
  // The running keeper isn't told of the change and has to find out by itself.
  storeAlias(kSingleUserAlias, {.database = folder.filePath("other.db")});
  expectAnotherAfter(first);
}

// It would be refused the new database every night, and nobody sees that it still runs.
TEST_F(AutoRestoreTest, TheOneThatRunsTheSchedulesIsReplacedAfterAnUpdate) {
  prepareSchedule();
  BuiltProgram first("backupkeeper", {kForSchedules});
  ASSERT_TRUE(runsSchedule());
  database->update("CONFIG", {kVersionRow}, {{"DATA", "99"}});
  EXPECT_EQ(BuiltProgram("backupkeeper", {kForSchedules}).awaitExitCode(), 0);
  expectAnotherAfter(first);
}

}  // namespace
