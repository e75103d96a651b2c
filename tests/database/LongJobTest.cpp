/*
 * Runs work through LongJob and checks what its owner gets to know: progress, posted calls and one
 * outcome at the end. The work runs on a thread of its own and reaches the database through its
 * Worker, while the signals need the owner's event loop, which outcomeOf and stopAll turn for the
 * tests. Cancelling is a request that the work has to notice. Stopping all jobs waits for their
 * end, even when the owner of one is gone.
 */
#include "database/longwork/LongJob.h"

#include <gtest/gtest.h>

#include <QEventLoop>
#include <QFile>
#include <QSemaphore>
#include <QThread>

#include "database/repair/ReplaceDatabase.h"
#include "support/Engines.h"

namespace {

using Worker = LongJob::Worker;
using Kind = DatabaseError::Kind;

// Connects after the job was started, which relies on finished coming through the event loop and
// not straight from the work. Without a running job it would wait for ever.
LongJob::Outcome outcomeOf(LongJob& job) {
  QEventLoop loop;
  LongJob::Outcome outcome;
  QObject::connect(&job, &LongJob::finished, &loop, [&](const LongJob::Outcome& told) {
    outcome = told;
    loop.quit();
  });
  loop.exec();
  return outcome;
}

void stopAll() {
  QEventLoop loop;
  // Asked from inside the loop, since a quit that came before exec would be lost.
  QTimer::singleShot(0, &loop, [&] { LongJob::stopAll(&loop, [&] { loop.quit(); }); });
  loop.exec();
}

// The loop has no exit of its own: stopIfCancelled ends it by throwing.
void untilCancelled(Worker& worker) {
  for (;; QThread::yieldCurrentThread()) worker.stopIfCancelled();
}

class LongJobDatabaseTest : public testing::TestWithParam<DatabaseAlias::Engine> {};
INSTANTIATE_TEST_SUITE_P(Engines, LongJobDatabaseTest, kEngines, engineName);

TEST_P(LongJobDatabaseTest, WritesOnItsOwnConnectionAndAnErrorKeepsItsKind) {
  TestDatabase database(GetParam());
  LongJob job;
  job.start(database.alias(), [window = QThread::currentThread()](Worker& worker) {
    EXPECT_NE(worker.database().thread(), window);
    // The second insert repeats the key and fails; the first must stay stored.
    for (int i = 0; i < 2; ++i)
      worker.database().insert("AREA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 2}, {"DEVICENO", 3}});
  });
  const auto outcome = outcomeOf(job);
  ASSERT_TRUE(outcome.error);
  EXPECT_EQ(outcome.error->kind(), Kind::KeyViolation);
  EXPECT_TRUE(database->exists("AREA", {1, 2, 3}));
}

TEST_P(LongJobDatabaseTest, CreatesNoMissingDatabase) {
  const QTemporaryDir folder;
  const DatabaseAlias alias{.engine = GetParam(), .database = folder.filePath("missing.db")};
  LongJob job;
  // Work that doesn't ask for its database succeeds even if there is none, so the connection is
  // made on demand.
  job.start(alias, [](Worker&) {});
  EXPECT_TRUE(outcomeOf(job).succeeded());
  job.start(alias, [](Worker& worker) { worker.database(); });
  EXPECT_TRUE(outcomeOf(job).error);
  EXPECT_FALSE(QFile::exists(alias.database));
}

TEST(LongJob, MaySwapTheFileBetweenTwoConnections) {
  TestDatabase database(DatabaseAlias::Engine::SQLite);
  // Packing refuses a database that is open elsewhere, so the test's own connection has to go
  // first.
  database.close();
  LongJob job;
  job.start(database.alias(), [alias = database.alias()](Worker& worker) {
    worker.database().insert("AREA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 2}, {"DEVICENO", 3}});
    // The worker's connection would block the packing too. The next call of database() opens the
    // swapped file.
    worker.closeDatabase();
    packDatabase(alias);
    EXPECT_TRUE(worker.database().exists("AREA", {1, 2, 3}));
  });
  EXPECT_TRUE(outcomeOf(job).succeeded());
}

TEST(LongJob, TellsTheLatestProgressAndEveryPostBeforeItsEnd) {
  constexpr int kSteps = 100'000;
  QList<LongJob::Progress> told;
  QList<int> posted;
  LongJob job;
  QObject::connect(&job, &LongJob::progressed, [&](const LongJob::Progress& progress) { told += progress; });
  job.start([&posted](Worker& worker) {
    worker.report("Counting");
    for (int i = 1; i <= kSteps; ++i) worker.report(i, kSteps);
    for (int i = 1; i <= 3; ++i) worker.post([&posted, i] { posted += i; });
    throw std::runtime_error("No paper");
  });
  const auto outcome = outcomeOf(job);
  ASSERT_TRUE(outcome.error);
  EXPECT_EQ(outcome.error->message(), "No paper");
  EXPECT_EQ(outcome.error->kind(), Kind::Other);
  ASSERT_FALSE(told.isEmpty());
  // Reports that follow each other quickly are merged: 100,000 of them may cause fewer than 10,000
  // signals. The last one must still arrive, with the text that was set before the counting. Posts
  // are not merged.
  EXPECT_LT(told.size(), kSteps / 10);
  EXPECT_EQ(told.last(), (LongJob::Progress{"Counting", kSteps, kSteps}));
  EXPECT_EQ(posted, (QList{1, 2, 3}));
}

TEST(LongJob, IsCancelledOnlyWhenTheWorkHasLearntOfIt) {
  LongJob job;
  job.start(untilCancelled);
  job.cancel();
  EXPECT_TRUE(job.isRunning());
  EXPECT_TRUE(outcomeOf(job).cancelled);
  EXPECT_FALSE(job.isRunning());

  QSemaphore go;
  // This work doesn't look at its worker, so it runs to its end and counts as succeeded despite
  // the cancel.
  job.start([&go](Worker&) { go.acquire(); });
  job.cancel();
  go.release();
  EXPECT_TRUE(outcomeOf(job).succeeded());
}

TEST(LongJob, ItsOwnerGoesAtOnceButTheProgramWaits) {
  QSemaphore go;
  std::atomic<bool> ended = false;
  auto job = std::make_unique<LongJob>();
  job->start([&](Worker& worker) {
    go.acquire();
    EXPECT_TRUE(worker.isCancelled());
    worker.post([] { ADD_FAILURE() << "posted to an owner that is gone"; });
    ended = true;
  });
  // Must return while the work still hangs on the semaphore; waiting here would be a deadlock, as
  // the release comes later.
  job.reset();
  bool wentOn = false;
  QObject context;
  LongJob::stopAll(&context, [&] { wentOn = true; });
  EXPECT_FALSE(wentOn);
  go.release();
  stopAll();
  EXPECT_TRUE(ended && wentOn);
}

TEST(LongJob, OneThatStartsWhileAllAreStoppedIsCancelledAndAwaited) {
  LongJob first, second;
  bool cancelled = false;
  // Starts the second job while stopAll is waiting for the first. If it weren't cancelled as well,
  // stopAll would not come back.
  QObject::connect(&first, &LongJob::finished, [&] { second.start(untilCancelled); });
  QObject::connect(&second, &LongJob::finished,
                   [&](const LongJob::Outcome& outcome) { cancelled = outcome.cancelled; });
  first.start(untilCancelled);
  stopAll();
  EXPECT_TRUE(cancelled);
}

}  // namespace
