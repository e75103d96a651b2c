/*
 * Runs work that is cut into pieces, each adding one region, and looks from a second connection at
 * what has been stored in between. The pieces run either through a Steps object in the event loop
 * or inside a LongJob through the static write. Both report an outcome, which the fixture keeps
 * and wait() looks for while it processes events.
 */
#include "database/longwork/Steps.h"

#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QEventLoop>
#include <QThread>

#include "database/TMyDatabase.h"
#include "support/TestDatabase.h"

namespace {

// A piece that takes longer than a step may.
bool addRegion(TMyDatabase& database, int& done, int total) {
  // The key follows from the count, which grows only after the insert; a piece that fails here
  // tries the same number again.
  database.insert("REGION", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"DEVICENO", done + 1}});
  QThread::msleep(35);
  return ++done < total;
}

struct StepsTest : testing::Test {
  TestDatabase database;
  // A connection of its own, so stored() counts only what has been committed.
  TMyDatabase other{database->alias()};
  Steps steps{*database};
  std::optional<LongJob::Outcome> outcome;
  int done = 0;

  StepsTest() {
    QObject::connect(&steps, &Steps::finished, [this](const LongJob::Outcome& told) { outcome = told; });
  }
  void start() {
    // The first piece runs before write() returns, which is why the tests find one row right after
    // start().
    steps.write([this] { return addRegion(*database, done, 3); });
  }
  void wait() {
    while (!outcome) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
  }
  size_t stored() { return other.rows("REGION").size(); }
};

TEST_F(StepsTest, OthersWriteBetweenTheStepsAndABusyStepIsTriedAgain) {
  start();
  EXPECT_EQ(stored(), 1u);
  {
    Transaction holdsTheLock(other);
    QEventLoop loop;
    // Progress is reported for the refused attempt too, so the loop ends although done is still 1.
    QObject::connect(&steps, &Steps::progressed, &loop, &QEventLoop::quit);
    loop.exec();
    EXPECT_EQ(done, 1);
  }
  wait();
  EXPECT_TRUE(outcome->succeeded());
  EXPECT_EQ(stored(), 3u);
}

TEST_F(StepsTest, APieceThatFailsIsUndoneAloneAndEndsTheWork) {
  steps.write([this] {
    // Rows 1 and 2 are stored by pieces of their own; the third is inserted and then undone by the
    // throw, which leaves two.
    database->insert("REGION", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"DEVICENO", ++done}});
    if (done == 3) throw DatabaseError(DatabaseError::Kind::KeyViolation, "taken");
    return true;
  });
  wait();
  EXPECT_EQ(outcome->error.value().message(), "taken");
  EXPECT_EQ(stored(), 2u);
}

TEST_F(StepsTest, CancelLeavesTheRestAndFinishDoesItAtOnce) {
  start();
  steps.cancel();
  EXPECT_TRUE(outcome.value().cancelled);
  EXPECT_EQ(stored(), 1u);

  // Row 1 is still stored, so the count goes on from there; starting at 0 would insert its key
  // again.
  done = 1;
  start();
  steps.finish();
  EXPECT_TRUE(outcome.value().succeeded());
  EXPECT_EQ(stored(), 3u);
}

TEST_F(StepsTest, ALongJobWritesInStepsToo) {
  LongJob job;
  QObject::connect(&job, &LongJob::finished, [this](const LongJob::Outcome& told) { outcome = told; });
  job.start(database->alias(), [](LongJob::Worker& worker) {
    int added = 0;
    Steps::write(worker, [&] { return addRegion(worker.database(), added, 3); });
  });
  wait();
  EXPECT_TRUE(outcome->succeeded());
  EXPECT_EQ(stored(), 3u);
}

// The shortest pauses are compared: a busy computer only makes them longer.
TEST_F(StepsTest, WorkThatNeedsOthersAwayPausesOnlyWhenSomebodyHasCome) {
  constexpr int kAlone = 6, kSteps = 10;
  QList<qint64> pauses;
  LongJob job;
  QObject::connect(&job, &LongJob::finished, [this](const LongJob::Outcome& told) { outcome = told; });
  job.start(database->alias(), [&](LongJob::Worker& worker) {
    int added = 0;
    // True only after the sixth piece, yet the pauses that follow must be long as well.
    worker.pauseOnlyBeside([&] { return added == kAlone; });
    QElapsedTimer pause;
    Steps::write(worker, [&] {
      if (pause.isValid()) pauses += pause.elapsed();
      const bool isMoreLeft = addRegion(worker.database(), added, kSteps);
      pause.start();
      return isMoreLeft;
    });
  });
  wait();
  // Ten pieces have nine pauses between them: the first five lie before anybody came, the last
  // four after.
  ASSERT_EQ(pauses.size(), kSteps - 1);
  EXPECT_LT(2 * std::ranges::min(pauses.first(kAlone - 1)), std::ranges::min(pauses.sliced(kAlone - 1)));
}

}  // namespace
