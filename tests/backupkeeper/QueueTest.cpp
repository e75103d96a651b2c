/*
 * Tests how TQueue orders, reschedules, saves and recovers jobs, and how archive names and the
 * list of recent full backups are kept. The fixture gives the queue a folder of its own; restart()
 * replaces the queue by a new one that loads the same folder, so what survives has come from the
 * disk. runDue() plays the worker: it takes due jobs, notes their archive names and reports them
 * finished, and periodic jobs thereby move on. Times are handed in, so the queue's schedule
 * doesn't hang on the clock of the computer.
 */
#include <gmock/gmock.h>

#include <QTemporaryDir>

#include "backupkeeper/RunJob.h"
#include "backupkeeper/jobs/JobFiles.h"
#include "backupkeeper/jobs/JobKinds.h"
#include "backupkeeper/jobs/JobTexts.h"
#include "backupkeeper/jobs/queue/RecentBackups.h"
#include "backupkeeper/jobs/queue/Schedule.h"
#include "backupkeeper/jobs/queue/TQueue.h"
#include "machine/Settings.h"
#include "machine/TRegistryKey.h"
#include "support/Files.h"
#include "support/InTimeZone.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

WallTime at(int month, int day, QTime time = {2, 30}) {
  return {{2025, month, day}, time};
}

struct QueueTest : testing::Test {
  QTemporaryDir folder;
  std::optional<TQueue> queue;
  // Is not emptied by restart(), so a test can show that a trouble is told once over several
  // starts.
  QStringList troubles;

  void SetUp() override { restart(); }

  // As after a kill: nothing is saved for the occasion.
  void restart(const WallTime& now = at(1, 1)) {
    queue.emplace(folder.path(), QString());
    // Must come before load(), which can already report trouble with the files.
    QObject::connect(&*queue, &TQueue::troubled, [this](const QString& text) { troubles += text; });
    queue->load(now);
  }

  int add(JobKind kind, const WallTime& time, RunPeriod period = RunPeriod::Once) {
    TJob job{.kind = kind, .RunTime = time, .Period = period, .SystemNo = 1, .Folder = "/b/", .ArchiveName = "n.zip"};
    // The span of a backup reaches from the run before to this one: a daily job for 1 May 02:30
    // starts on 30 April 02:30.
    job.FromTime = PreviousRunDate(period, time);
    job.ToTime = time;
    job.UpTo = {time.date.addDays(-1), time.time};
    // Text and name are made from the fields above, so these must be set first. Kinds without a
    // rule for names keep n.zip.
    job.Description = specOf(kind).describe(job);
    if (specOf(kind).archiveName) job.ArchiveName = specOf(kind).archiveName(job);
    return queue->AddJob(job);
  }

  // Gives the names of the archives.
  QStringList runDue(const WallTime& now, JobStatus status = JobStatus::Ok) {
    QStringList names;
    // Ends because finish() takes the job out or moves it on; a daily job that is three days late
    // comes up again until its time lies after now.
    while (const auto job = queue->NextDueJob(now, [](const TJob&) { return true; })) {
      // The name is taken before finish(), which may change the job for its next run.
      names += asRunAt(*job, now).ArchiveName;
      queue->finish(job->Id, status, now);
    }
    return names;
  }

  QStringList waiting() {
    QStringList rows;
    for (const TJob& job : queue->jobs())
      rows += QString("%1 %2 %3").arg(int(job.kind)).arg(job.RunTime.text("dd/MM"), nameOf(job.Status));
    // Gives the number of the kind, the day and the status, such as "6 04/05 Waiting" for a full
    // backup.
    return rows;
  }

  // A file that is missing reads as empty too.
  QByteArray contents(const QString& name) {
    QFile file(folder.filePath(name));
    return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
  }

  void write(const QString& name, const QByteArray& bytes) { putFile(folder.filePath(name), bytes); }
};

TEST_F(QueueTest, JobsRunByTimeThenInTheirOrderAndOnlyWhenTheClockHasPassed) {
  add(JobKind::Export, at(3, 2));
  add(JobKind::FullBackup, at(3, 2));
  add(JobKind::Purge, at(3, 1));
  // The purge is set for this very second, and a job is due only once its time has passed.
  EXPECT_THAT(runDue(at(3, 1)), IsEmpty());
  // One second later all three run: the purge of the day before first, then the two with equal
  // times in the order in which they were added.
  EXPECT_THAT(runDue(at(3, 2, {2, 30, 1})), ElementsAre("all_280225", "exp_020325", "fullBck_020325"));
  EXPECT_TRUE(contents("JobHistory.txt").endsWith("\r\n02/03/2025 02:30:00;DB Backup;Ok;Once;\r\n"));
  EXPECT_EQ(contents("JobQueue.txt"), "");
  EXPECT_FALSE(QFile::permissions(folder.filePath("JobQueue.txt")) & QFile::ReadOther);
}

TEST_F(QueueTest, AMonthlyScheduleKeepsItsDaysThroughAYearOfRestarts) {
  add(JobKind::Purge, at(1, 31), RunPeriod::Monthly);
  QStringList days, names;
  for (QDate today(2025, 1, 1); today.year() == 2025; today = today.addDays(1)) {
    const QStringList run = runDue({today, {2, 31}});
    if (run.isEmpty()) continue;
    days += today.toString("d");
    names += run;
    // The day 31 has to come from the saved line. Taken from the last run it would stay at 28
    // after February.
    restart();
  }
  EXPECT_EQ(days.join(' '), "31 28 31 30 31 30 31 31 30 31 30 31");
  // The date up to which is purged keeps its own day, 30, in the same way: February cuts it to 28
  // and March has 30 again.
  EXPECT_THAT(names.first(4), ElementsAre("all_300125", "all_280225", "all_300325", "all_300425"));
  EXPECT_EQ(queue->jobs()[0].Description, "Purge Event History up to 30/01/2026 02:30:00 for system 1");
}

TEST_F(QueueTest, APurgeUpToTheLastDateGoesOnForEver) {
  const WallTime last{{9999, 12, 31}, {23, 59, 59}};
  // Made without add(), which would set UpTo to the day before the run. This date can't move on by
  // a day, so it has to stay.
  queue->AddJob({.kind = JobKind::Purge, .RunTime = at(5, 1), .Period = RunPeriod::Daily, .SystemNo = 1, .UpTo = last});
  for (const int day : {2, 3}) {
    runDue(at(5, day));
    restart();
    ASSERT_EQ(queue->jobs().size(), 1) << troubles.join('\n').toStdString();
    EXPECT_EQ(queue->jobs()[0].UpTo.text(), last.text());
  }
}

TEST_F(QueueTest, PeriodsGoBothWays) {
  // From 31 August, a month that is too short gives its last day: a quarter on is 30 November,
  // half a year back 28 February.
  const std::tuple<RunPeriod, const char*, const char*> cases[] = {
      {RunPeriod::Once, "310825", "310825"},       {RunPeriod::Daily, "300825", "010925"},
      {RunPeriod::Weekly, "240825", "070925"},     {RunPeriod::Quarterly, "310525", "301125"},
      {RunPeriod::HalfYearly, "280225", "280226"}, {RunPeriod::Yearly, "310824", "310826"}};
  for (const auto& [period, before, after] : cases) {
    EXPECT_EQ(PreviousRunDate(period, at(8, 31)).text("ddMMyy"), before);
    EXPECT_EQ(NextRunDate(period, at(8, 31)).text("ddMMyy"), after);
  }
}

TEST_F(QueueTest, AnHourThatTheClockSkipsNeitherShiftsAScheduleNorUnboundsASpan) {
  // In this zone the clock jumps from 02:00 to 03:00 on 30 March 2025, so 02:30 doesn't exist that
  // day.
  const InTimeZone zone("CET-1CEST,M3.5.0,M10.5.0/3");
  add(JobKind::Backup, at(3, 30), RunPeriod::Daily);
  const HistorySelection span = queue->jobs()[0].selections()[0];
  // The span ends with the first moment after the gap, as a time that doesn't exist would give it
  // no end.
  EXPECT_EQ(span.to.toString("dd HH:mm:ss"), "30 03:00:00");
  EXPECT_THAT(runDue(at(3, 30, {1, 59})), IsEmpty());
  EXPECT_THAT(runDue(at(3, 30, {3, 0})), ElementsAre("bck_290325300325"));
  EXPECT_THAT(runDue(at(3, 30, {2, 45})), IsEmpty()) << "a clock that is set back";
  restart();
  // The job ran at 03:00, but its schedule still says 02:30.
  EXPECT_EQ(queue->jobs()[0].RunTime.text(), "31/03/2025 02:30:00");
}

TEST_F(QueueTest, EventBackupsCatchUpOneByOneAndAFullBackupOnce) {
  add(JobKind::Backup, at(5, 1), RunPeriod::Daily);
  add(JobKind::FullBackup, at(5, 1), RunPeriod::Daily);
  // Event backups have a span each, so all three are made, from the oldest. One full backup covers
  // the missed nights; it bears the date on which it runs and goes straight to 4 May.
  EXPECT_THAT(runDue(at(5, 3, {9, 0})),
              ElementsAre("bck_300425010525", "fullBck_030525", "bck_010525020525", "bck_020525030525"));
  EXPECT_THAT(waiting(), ElementsAre("6 04/05 Waiting", "0 04/05 Waiting"));
}

TEST_F(QueueTest, AFailedNightLeavesNoGap) {
  add(JobKind::Backup, at(5, 2), RunPeriod::Daily);
  runDue(at(5, 2, {9, 0}), JobStatus::Failed);
  restart();
  // The span of the failed run began on 1 May, and the next one still begins there. Without that
  // the events of a night would be in no archive.
  EXPECT_THAT(runDue(at(5, 4, {9, 0})), ElementsAre("bck_010525030525", "bck_030525040525"));
}

TEST_F(QueueTest, AfterAKillOnlyWhatIsHarmlessRunsAgain) {
  // These four are caught in the middle. The full backup may run again, the weekly purge waits for
  // its next date, 10 May, and the deletion and the restore, which were to run once, are gone.
  for (const int id : {add(JobKind::FullBackup, at(5, 1), RunPeriod::Daily), add(JobKind::Delete, at(5, 2)),
                       add(JobKind::Purge, at(5, 3), RunPeriod::Weekly), add(JobKind::Restore, at(5, 4))})
    queue->SetStatus(id, JobStatus::Executing);
  queue->SetStatus(add(JobKind::Delete, at(5, 5)), JobStatus::Suspended);
  // This one hasn't begun, but is suspended after the restart because another restore broke off.
  add(JobKind::Restore, at(5, 6));
  write(kRestoreReport, "These users are let in again: Jones.");
  restart(at(5, 7));
  // A second start must find nothing left to recover: no further history, no second warning.
  restart(at(5, 7));
  EXPECT_THAT(waiting(), ElementsAre("6 01/05 Waiting", "3 05/05 Suspended", "7 06/05 Suspended", "1 10/05 Waiting"));
  EXPECT_EQ(queue->history().size(), 4);
  EXPECT_EQ(contents("JobHistory.txt").count(";Aborted;"), 4);
  EXPECT_EQ(contents("JobHistory.txt").count("let in again: Jones"), 1) << "a second restore couldn't tell any more";
  EXPECT_THAT(runDue(at(5, 7)), ElementsAre("fullBck_070525"));
  ASSERT_EQ(troubles.size(), 1);
  EXPECT_TRUE(troubles[0].contains("ended in the midst of a restore"));
}

TEST_F(QueueTest, WhatARestoreTakesBackIsKeptUntilTheJobLogHasIt) {
  for (const bool endsMeanwhile : {false, true}) {
    const int id = add(JobKind::Restore, at(5, 1));
    queue->SetStatus(id, JobStatus::Executing);
    write(kRestoreReport, "These users are let in again: Jones.");
    QFile::remove(folder.filePath("JobHistory.txt"));
    // A folder that isn't empty, under the name of the log, keeps the log from being written.
    ASSERT_TRUE(QDir(folder.path()).mkpath("JobHistory.txt/in the way"));
    queue->finish(id, JobStatus::Ok, at(5, 1), "These users are let in again: Jones.");
    EXPECT_TRUE(contents(kRestoreReport).contains("Jones"));

    ASSERT_TRUE(QDir(folder.filePath("JobHistory.txt")).removeRecursively());
    // Both ways must bring the entry into the log: the same queue saves again, or a new one starts
    // from what the folder holds.
    endsMeanwhile ? restart(at(5, 1)) : queue->save();
    EXPECT_EQ(contents("JobHistory.txt").count("let in again: Jones"), 1);
    EXPECT_FALSE(QFile::exists(folder.filePath(kRestoreReport))) << "or the next restore would pass for this one";
    queue->ClearHistory();
  }
}

TEST_F(QueueTest, AJobThatIsBeingExecutedStays) {
  const int running = add(JobKind::Export, at(5, 1)), other = add(JobKind::Export, at(5, 2), RunPeriod::Daily);
  add(JobKind::Delete, at(5, 3));
  queue->SetStatus(running, JobStatus::Executing);
  EXPECT_THROW(queue->SetStatus(running, JobStatus::Suspended), JobError);
  EXPECT_THROW(queue->CancelJob(running), JobError);
  queue->CancelJob(other);
  // Clears what isn't running and, unlike CancelJob(), writes nothing to the history, as the log
  // below shows.
  queue->ClearAll();
  EXPECT_THAT(waiting(), ElementsAre("2 01/05 Executing"));
  EXPECT_EQ(contents("JobHistory.txt"), "02/05/2025 02:30:00;Export system no 1;Cancelled;Daily;\r\n");
  queue->ClearHistory();
  EXPECT_EQ(contents("JobHistory.txt"), "");
}

TEST_F(QueueTest, ABadLineIsToldAndKeptAndTheOthersLoad) {
  // The first line has a field too many, so "c" stands where the time is expected.
  write("JobQueue.txt", "3;a;b;c;45352;2;0;N;\r\n3;Good;;45352;2;0;N;\r\n");
  restart();
  // The bad line has left the queue file by now, so the second start doesn't tell of it again.
  restart();
  EXPECT_THAT(waiting(), ElementsAre("3 01/03 Waiting"));
  ASSERT_EQ(troubles.size(), 1);
  EXPECT_TRUE(troubles[0].contains("JobQueue.bad.txt"));
  EXPECT_EQ(contents("JobQueue.bad.txt"), "3;a;b;c;45352;2;0;N;\r\n");
}

TEST_F(QueueTest, WhatCannotBeSavedIsToldOnceAndSavedLater) {
  // rmdir() takes away an empty folder only, and without the folder saving fails.
  QDir().rmdir(folder.path());
  add(JobKind::Export, at(5, 1));
  add(JobKind::Export, at(5, 2));
  EXPECT_EQ(troubles.size(), 1);
  QDir().mkdir(folder.path());
  queue->save();
  restart();
  EXPECT_EQ(waiting().size(), 2);
}

TEST_F(QueueTest, OnlyWhatWasConfirmedIsReplaced) {
  TJob job{.kind = JobKind::FullBackup, .Folder = folder.path(), .ArchiveName = "n"};
  write("n.zip", "old");
  EXPECT_EQ(archiveTarget(job).name, "n_2");
  confirmReplacing(job);
  EXPECT_TRUE(archiveTarget(job).replaces);
  EXPECT_EQ(archiveTarget(job).name, "n");

  // A confirmation counts for the kind of job that it was given for, so a copy with another kind
  // gets a new name.
  TJob purge = job;
  purge.kind = JobKind::Purge;
  EXPECT_EQ(archiveTarget(purge).name, "n_2");

  QFile later(folder.filePath("n.zip"));  // as another job's archive of the same name
  ASSERT_TRUE(later.open(QFile::ReadWrite));
  // The file is no longer the one that was confirmed, so it must not be replaced.
  later.setFileTime(QDateTime::currentDateTime().addSecs(5), QFile::FileModificationTime);
  EXPECT_FALSE(archiveTarget(job).replaces);

  TJob json{.kind = JobKind::Export, .Folder = folder.path(), .format = ExportFormat::Json, .OutFile = "n.system"};
  write("n.system", "{}");
  EXPECT_EQ(jsonTarget(json), folder.filePath("n_2.system"));
}

TEST(RecentBackupsTest, TheLastThreeComeBackWhateverTheirNames) {
  const QString odd = "/a, \"b\"/x.zip", lengthy = '/' + QString(250, 'l') + ".zip";
  for (const QString& archive : QStringList{"/first.zip", "/again.zip", odd, lengthy, "/again.zip"})
    addRecentFullBackup(archive);
  // The oldest comes first. An archive that is added again moves to the end and isn't listed
  // twice.
  EXPECT_THAT(recentFullBackups(), ElementsAre(odd, lengthy, "/again.zip"));
  // Names with commas or quotes are put in quotes and their own quotes doubled, or the list
  // couldn't be split again.
  EXPECT_TRUE(Settings().text(kSystemKey, "RecentFullBackupFileList").startsWith(R"("/a, ""b""/x.zip",/l)"));
  Settings().removeText(kSystemKey, "RecentFullBackupFileList");
}

}  // namespace
