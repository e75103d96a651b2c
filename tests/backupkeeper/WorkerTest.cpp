/*
 * Runs backup, purge, copy and delete jobs against test databases and checks their results, the
 * queue's history and schedule, and the events they leave behind. The WorkerTest fixture ties a
 * queue, a settable clock and a TJobThread together: a test adds jobs, moves the clock and waits
 * until the ended signal has brought enough results. Other tests skip the queue and call runJob,
 * which hands the result straight back. The tests of other workplaces connect a second client to a
 * server and watch how a delete treats it. Registry values, aliases, instance locks and PATH
 * outlive a single call, so their order within and between tests matters.
 */
#include <gmock/gmock.h>
#include <unistd.h>

#include <QSignalSpy>
#include <QSysInfo>
#include <QTest>
#include <QTimeZone>

#include "backupkeeper/RunJob.h"
#include "backupkeeper/jobs/OtherPrograms.h"
#include "backupkeeper/jobs/queue/RecentBackups.h"
#include "backupkeeper/jobs/queue/SiteLink.h"
#include "backupkeeper/jobs/queue/TJobThread.h"
#include "core/site/ShutDownRequests.h"
#include "machine/DatabaseAliases.h"
#include "machine/Settings.h"
#include "machine/TRegistryKey.h"
#include "machine/programs/InstanceLock.h"
#include "support/Backups.h"
#include "support/Desktop.h"
#include "support/OtherClient.h"
#include "support/RemoveAlias.h"
#include "support/TestServer.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Prepending turns round the order in which rows delivers the events, so that the expectations can
// name the oldest first.
QStringList eventsOf(TMyDatabase& database, int system) {
  QStringList texts;
  for (const Row& event : database.rows("ALARM", {system}))
    texts.prepend(event.text("USERNAME") + ": " + event.text("ALARMDETAILS"));
  return texts;
}

void addSystems(TMyDatabase& database) {
  // Only system 2 is live, and both have just number 1 in DROVA. The tests rely on the gaps:
  // systems 3, 4 and 9 and a second number in DROVA do not exist.
  for (const int system : {1, 2}) {
    database.insert("ALRMSYS", {{"SYSTEMNO", system}, {"LIVESYSTEM", system == 2}});
    database.insert("DROVA", {{"SYSTEMNO", system}, {"DROVANTEERNO", 1}});
  }
}

struct WorkerTest : testing::Test {
  TestDatabase database;
  QTemporaryDir folder;
  // The order of these members counts. The queue needs the folder, and the worker needs the queue,
  // the database and the clock, so the worker is built last and destroyed first. The lambda reads
  // clock at each call, which is why a plain assignment in a test moves the worker's time.
  TQueue queue{folder.path(), {}};
  QDateTime clock{{2025, 5, 3}, {9, 0}};
  TJobThread worker{queue, database.alias(), [this] { return clock; }};
  std::vector<JobResult> results;

  void SetUp() override {
    addSystems(*database);
    // The list is kept in the settings, not in the fixture, so what an earlier test backed up
    // would otherwise show in recentFullBackups.
    Settings().removeText(kSystemKey, "RecentFullBackupFileList");
    QObject::connect(&worker, &TJobThread::ended,
                     [this](const TJob&, const JobResult& result) { results.push_back(result); });
  }

  // Counts the results since the test began, not since the last wait, so a later call must include
  // the earlier jobs.
  bool haveEnded(size_t jobs) {
    return comesTrue([&] { return results.size() == jobs; });
  }

  // Due on 1 May at 02:00 while the clock stands at 3 May, 09:00, so it runs as soon as it is
  // queued. System 9 does not exist, which sends its event to the live system 2. The date in
  // ArchiveName is renewed when the job runs: the file is called fullBck_030525.
  TJob fullBackup(const QString& place) {
    return {.kind = JobKind::FullBackup,
            .RunTime = {{2025, 5, 1}, {2, 0}},
            .Period = RunPeriod::Daily,
            .eventSystem = 9,
            .Folder = place,
            .ArchiveName = "fullBck_010525"};
  }
};

TEST_F(WorkerTest, AFailureStopsNeitherTheNextJobNorItsOwnScheduleAndOnlyOkCounts) {
  // The folder "away" is not there, and the job must report that instead of making it. It is
  // queued first so that the second job shows that the worker went on.
  queue.AddJob(fullBackup(folder.filePath("away/")));
  queue.AddJob(fullBackup(folder.path()));
  ASSERT_TRUE(haveEnded(2));
  EXPECT_TRUE(results[0].error.startsWith("There is no folder"));
  EXPECT_TRUE(queue.history()[0][1].contains("There is no folder")) << "who comes in the morning may find no box";
  EXPECT_FALSE(QFile::exists(folder.filePath("away")));
  EXPECT_EQ(results[1].error, "");
  EXPECT_THAT(recentFullBackups(), ElementsAre(folder.filePath("fullBck_030525.zip")));
  // Both are daily, so the failed one stays in the queue for its next day just as the other does.
  EXPECT_EQ(queue.jobs().size(), 2);
  EXPECT_THAT(eventsOf(*database, 2),
              ElementsAre("System: MORVA data full backup performed by System. Run Daily. Success Failed",
                          "System: MORVA data full backup performed by System. Run Daily. Success Ok"))
      << "in the live system's log, since the chosen one is gone";
}

TEST_F(WorkerTest, InTheHourThatComesTwiceSchedulesWaitForItsSecondPass) {
  const QTimeZone zone("Europe/Berlin");
  // Given in UTC because 02:45 occurs twice on this day. 00:45 UTC is the first pass, still in
  // summer time; the clocks go back at 01:00 UTC.
  clock = QDateTime({2025, 10, 26}, {0, 45}, Qt::UTC).toTimeZone(zone);
  ASSERT_EQ(clock.time(), QTime(2, 45));
  const auto add = [&](QTime time, RunPeriod period) {
    const WallTime end{clock.date(), time};
    queue.AddJob({.RunTime = end,
                  .Period = period,
                  .SystemNo = 1,
                  .ToTime = end,
                  .Folder = folder.path(),
                  .ArchiveName = time.toString("'at'HHmm")});
  };
  // Two of these three run at once. 01:59:59 lies before the doubled hour, and the single job of
  // 02:40 does not wait for the second pass. The daily one of 02:30 does, although the clock
  // already shows 02:45.
  add({1, 59, 59}, RunPeriod::Daily);
  add({2, 30}, RunPeriod::Daily);
  add({2, 40}, RunPeriod::Once);
  ASSERT_TRUE(haveEnded(2));
  EXPECT_EQ(results[1].written, folder.filePath("at0240.zip"));

  // Must be stored before the clock moves, since the waiting job then starts by itself. 02:10 lies
  // before its ToTime of 02:30, so its backup holds one alarm.
  database->insert("ALARM", {{"SYSTEMNO", 1}, {"ALARMNUMBER", 7}, {"ALARMDATE", QDateTime(clock.date(), {2, 10})}});
  // 46 minutes later it is 01:31 UTC, which is 02:31 in the second pass and so just past 02:30.
  clock = clock.addSecs(46 * 60);
  ASSERT_TRUE(haveEnded(3));
  EXPECT_EQ(readBackup(results[2].written).size(), 1u);
}

TEST_F(WorkerTest, AClockThatWasAYearAheadForAWhileStopsNoBackup) {
  queue.AddJob(fullBackup(folder.path()));
  TJob planned = fullBackup(folder.path());
  planned.RunTime.date = {2027, 1, 1};
  queue.AddJob(planned);
  const WallTime first{{2025, 5, 1}, {3, 0}};
  // The same quarterly job twice, once into a folder that is missing. One succeeds and one fails
  // at each run, which later shows in the period their next backup covers.
  for (const QString& place : {folder.path(), folder.filePath("away")})
    queue.AddJob({.RunTime = first,
                  .Period = RunPeriod::Quarterly,
                  .SystemNo = 1,
                  .FromTime = {{2025, 2, 1}, {3, 0}},
                  .ToTime = {{2025, 4, 30}, {23, 59}},
                  .Folder = place,
                  .ArchiveName = "first"});
  ASSERT_TRUE(haveEnded(3));
  clock = clock.addYears(1);
  // The three from before, then one full backup, since missed days are not made up for, and four
  // for each quarterly job, since missed quarters are: August, November, February and May. The job
  // planned for 2027 is still not due.
  ASSERT_TRUE(haveEnded(3 + 1 + 2 * 4));
  clock = clock.addYears(-1);
  const auto waiting = [&] {
    QStringList texts;
    for (const TJob& job : queue.jobs()) texts += job.RunTime.text("ddMMyy ") + job.ArchiveName;
    return texts;
  };
  // The worker notices by itself that the clock went back, so the list is compared only after the
  // first entry has moved to the day after 3 May.
  EXPECT_TRUE(comesTrue([&] { return waiting().first().startsWith("040525"); }));
  // Both quarterly jobs return to 1 August. The one that succeeded goes on from 30 April, where
  // its last period ended; the one that failed starts at 1 February again.
  EXPECT_THAT(waiting(), ElementsAre("040525 fullBck_040525", "010825 bck_300425300725", "010825 bck_010225300725",
                                     "010127 fullBck_010525"))
      << "what has never been backed up is taken along";
}

TEST_F(WorkerTest, AJobThatNeverEndsIsToldEachDay) {
  const InstanceLock mainProgram(kMainProgramRuns);  // for which the purge waits
  const QSignalSpy stuck(&worker, &TJobThread::stuck);
  queue.AddJob({.kind = JobKind::Purge, .SystemNo = 1});
  ASSERT_TRUE(comesTrue([&] { return worker.Busy(); }));
  // The signals add up, so the day's number is also the expected total: one after the first day,
  // two after the second.
  for (const int days : {1, 2}) {
    clock = clock.addDays(1);
    EXPECT_TRUE(comesTrue([&] { return stuck.size() == days; }));
  }
}

TEST_F(WorkerTest, TheEndOfTheSessionAbortsTheJobAndBeginsNoOther) {
  const InstanceLock mainProgram(kMainProgramRuns);  // for which the purge waits
  queue.AddJob({.kind = JobKind::Purge, .SystemNo = 1});
  queue.AddJob(fullBackup(folder.path()));
  // The lock keeps the purge from finishing, so the stop meets a job that is still running.
  QObject::connect(&worker, &TJobThread::progressed, &worker, &TJobThread::stop);
  ASSERT_TRUE(haveEnded(1));
  EXPECT_TRUE(results[0].wasInterrupted());
  EXPECT_EQ(queue.history().value(0).value(2), "Aborted");
  // The full backup is long due, so a worker that still took jobs would begin it in this time and
  // add a second line to the history.
  QTest::qWait(400);
  EXPECT_EQ(queue.history().size(), 1);
  EXPECT_EQ(queue.jobs()[0].Status, JobStatus::Waiting);
}

TEST_F(WorkerTest, AJobIsCheckedAgainWhenItRuns) {
  // A purge without its system ends as Aborted, while delete and copy end as Failed.
  const std::tuple<TJob, JobStatus, QString> cases[] = {
      {{.kind = JobKind::Purge, .SystemNo = 3}, JobStatus::Aborted, "System number 3 does not exist."},
      {{.kind = JobKind::Delete, .SystemNo = 1, .PanelNo = 2},
       JobStatus::Failed,
       "Drovanteer number 2 does not exist for system 1"},
      {{.kind = JobKind::Copy, .SourceSystemNo = 4, .NewSystemNo = 5},
       JobStatus::Failed,
       "System number 4 does not exist."}};
  for (const auto& [job, status, error] : cases) {
    const JobResult result = runJob(job, database.alias());
    EXPECT_EQ(result.status, status);
    EXPECT_EQ(result.error, error);
    // The status Aborted alone does not make an interruption: the purge has it here, yet nobody
    // stopped it.
    EXPECT_FALSE(result.wasInterrupted());
  }
}

TEST_F(WorkerTest, NothingIsDeletedBesideTheMainProgram) {
  const InstanceLock mainProgram(kMainProgramRuns);
  // Unlike the purge, which waits for the lock, a delete gives up and returns its reason.
  const JobResult result = runJob({.kind = JobKind::Delete, .SystemNo = 1}, database.alias());
  EXPECT_EQ(result.status, JobStatus::Failed);
  EXPECT_EQ(result.error, "Morva is still running. It must be shut down before performing this operation.");
  EXPECT_TRUE(database->exists("ALRMSYS", {1}));
  // The empty key matches whatever alarm there is, so the refusal must not have logged an event
  // either.
  EXPECT_FALSE(database->exists("ALARM", {}));
}

TEST_F(WorkerTest, TheWindowsEventsWaitWhileTheDatabaseIsBusyOrTaken) {
  SiteLink site(database.alias());
  {
    const Transaction busy(*database);
    site.LogEvent(1, "GUARD", "first");
  }
  {
    const std::lock_guard taken(databaseDoor());
    site.LogEvent(1, "GUARD", "second");
    // Unlike LogEvent, which can keep its event for later, this needs an answer now, so it throws
    // instead of claiming that there are no operators.
    EXPECT_THROW(site.hasOperators(), DatabaseError) << "busy is no reason to ask nobody";
    EXPECT_THAT(eventsOf(*database, 1), IsEmpty());
  }
  // Nothing more is asked of site; the kept events must get in by themselves once both blocks have
  // let go, and in the order they were logged.
  ASSERT_TRUE(comesTrue([&] { return database->exists("ALARM", {}); }));
  EXPECT_THAT(eventsOf(*database, 1), ElementsAre("GUARD: first", "GUARD: second"));
}

TEST(ServerComputerTest, IsKnownByItsNameWithoutThePort) {
  const std::pair<QString, bool> cases[] = {
      {"", true}, {"localhost/3051", true}, {QSysInfo::machineHostName().toUpper(), true}, {"192.0.2.1", false}};
  // Each case overwrites the stored name, so after the loop the last one, a foreign computer, is
  // still set for the check that follows.
  for (const auto& [name, isThis] : cases) {
    TRegistryKey().Write("ServerName", name);
    EXPECT_EQ(isServerComputer(), isThis) << name.toStdString();
  }
  EXPECT_EQ(otherPlaceOfRestore(), "on the computer 192.0.2.1");
  // An empty name alone would make this the server, as the first case shows, so the answer below
  // can only come from the alias.
  TRegistryKey().Write("ServerName", {});
  storeAlias(kMultiUserAlias, {.engine = DatabaseAlias::Engine::Firebird, .database = "/a.fdb", .host = "192.0.2.1"});
  EXPECT_FALSE(isServerComputer()) << "a workplace, whose backups would lack the site's maps";
  // The next test expects no other place of restore, which a leftover alias would spoil.
  removeAlias(kMultiUserAlias);
}

TEST(ServerComputerTest, ADamagedSiteIsRestoredUnderTheAccountOfItsSchedules) {
  EXPECT_EQ(otherPlaceOfRestore(), "");
  if (::seteuid(65534) != 0) GTEST_SKIP() << "Only root can be somebody else";
  // Taken while the effective user is 65534, so the lock belongs to that account. It is still held
  // when the test turns back to root, which works because seteuid leaves the real user alone.
  const InstanceLock keeper(kKeeperRuns);
  ASSERT_EQ(::seteuid(0), 0);
  EXPECT_TRUE(otherPlaceOfRestore().startsWith("under the account nobody"));
}

// A systemctl whose service runs, and that notes what it is told.
struct NotingSystemctl {
  QTemporaryDir folder;
  // Read before the constructor's body changes PATH, so the destructor can put the old value back.
  const QByteArray path = qgetenv("PATH");

  NotingSystemctl() {
    QFile script(folder.filePath("systemctl"));
    script.open(QFile::WriteOnly);
    // Other words are ignored and the script still exits with 0, so each query looks like a
    // success. $0 is the script's own path, which puts the log beside it.
    script.write("#!/bin/sh\nfor word; do case $word in stop|start) echo $word >>\"$0.log\";; esac; done\n");
    script.setPermissions(QFile::ReadOwner | QFile::ExeOwner);
    // The folder goes in front, so this script is found before a real systemctl.
    qputenv("PATH", folder.path().toUtf8() + ':' + path);
  }
  ~NotingSystemctl() { qputenv("PATH", path); }

  // Joins the logged lines with blanks, "stop start" for two calls, and gives an empty text when
  // nothing was logged.
  QString told() const {
    QFile log(folder.filePath("systemctl.log"));
    return log.open(QFile::ReadOnly) ? QString::fromUtf8(log.readAll()).simplified() : QString();
  }
};

TEST(OtherWorkplacesTest, AClientKeepsADeleteOffAndTheLauncherIsStartedAgainAllTheSame) {
  const TestServer server;
  const NotingSystemctl systemctl;
  TMyDatabase database(server.alias());
  addSystems(database);
  OtherClient client(server.alias());
  // The client needs a while to connect; a delete before that would find nobody and go through.
  ASSERT_TRUE(comesTrue([&] { return !GetClientList(database).isEmpty(); }));

  const JobResult result = runJob({.kind = JobKind::Delete, .SystemNo = 1}, server.alias());
  EXPECT_EQ(result.error, "Morva client is still running. It must be shut down before performing this operation.\n\n" +
                              computerName() + " - isql-fb");
  EXPECT_EQ(systemctl.told(), "stop start");
  StartLauncherService();
  EXPECT_EQ(systemctl.told(), "stop start") << "only what was stopped here";
}

TEST(OtherWorkplacesTest, AForcedDeleteAsksThemToEndAndWaitsUntilTheyHave) {
  const TestServer server;
  TMyDatabase database(server.alias());
  addSystems(database);
  OtherClient client(server.alias());
  ASSERT_TRUE(comesTrue([&] { return !GetClientList(database).isEmpty(); }));
  QTimer look;
  // The client leaves only once the mark for this computer is set. The timer belongs to this
  // thread, so it fires only if runJob keeps handling events while it waits.
  QObject::connect(&look, &QTimer::timeout, [&] {
    if (Marks(database).find("shut down", computerName())) client.leave();
  });
  look.start(300);  // later than a job that only refuses would wait

  const JobResult result = runJob({.kind = JobKind::Delete, .SystemNo = 1, .ForceExit = true}, server.alias());
  EXPECT_EQ(result.error, "");
  EXPECT_FALSE(database.exists("ALRMSYS", {1}));
}

// Whatever becomes of the job, somebody must start them again.
TEST(OtherWorkplacesTest, AForcedDeleteThatComesToNothingTellsThatNobodySeesAlarms) {
  const TestServer server;
  TMyDatabase database(server.alias());
  addSystems(database);
  const OtherClient client(server.alias());
  ASSERT_TRUE(comesTrue([&] { return !GetClientList(database).isEmpty(); }));
  QTimer look;
  JobResult result;
  LongJob thread;
  QSignalSpy finished(&thread, &LongJob::finished);
  // This client never leaves, so the forced delete is still waiting for it when the cancel
  // arrives.
  QObject::connect(&look, &QTimer::timeout, [&] {
    if (Marks(database).find("shut down", computerName())) thread.cancel();
  });
  look.start(20);
  thread.start(server.alias(), [&](LongJob::Worker& worker) {
    result = Execute({.kind = JobKind::Delete, .SystemNo = 1, .ForceExit = true}, worker, server.alias());
  });
  // Execute fills result on the other thread, so it is read only after finished.
  ASSERT_TRUE(finished.wait(kPatience));
  EXPECT_EQ(result.status, JobStatus::Aborted);
  EXPECT_THAT(result.told, ElementsAre(kStartMorvaAgain));
}

TEST(OtherWorkplacesTest, AShutDownIsMeantForThoseWhoRunOnThatComputerAtTheTime) {
  TestDatabase workplace;
  TMyDatabase keeper(workplace.alias());
  // Made before requests exists, so it must not be announced: the only announcement below is
  // GUARD's.
  requestShutDown(keeper, computerName(), "EARLIER");
  ShutDownRequests requests(*workplace, std::chrono::milliseconds(10));
  QSignalSpy announced(&requests, &ShutDownRequests::announced), due(&requests, &ShutDownRequests::due);

  requestShutDown(keeper, "elsewhere", "OTHER");
  // Shows that the workplace has seen the change; without this, zero announcements might only mean
  // that it had not looked yet.
  ASSERT_TRUE(QSignalSpy(&*workplace, &TMyDatabase::changedElsewhere).wait(kPatience));
  EXPECT_EQ(announced.size(), 0);

  // In capitals, since the computer's name must match whatever its case.
  requestShutDown(keeper, computerName().toUpper(), "GUARD");
  ASSERT_TRUE(due.wait(kPatience));
  ASSERT_EQ(announced.size(), 1);
  EXPECT_TRUE(announced[0][0].toString().startsWith("GUARD on "));
}

}  // namespace
