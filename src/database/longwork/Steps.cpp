#include "database/longwork/Steps.h"

#include <QDeadlineTimer>
#include <QElapsedTimer>
#include <QThread>
#include <algorithm>

#include "database/TMyDatabase.h"
#include "database/longwork/PreparedSteps.h"

namespace {

// A writer that waits asks for the lock only now and then: a shorter pause would pass unnoticed.
constexpr int kStep = 30;       // milliseconds
constexpr int kPause = 60;      // milliseconds
constexpr int kPauseAlone = 5;  // for an event of this program's own window
constexpr int kSlowStep = 3 * kStep;
constexpr int kLongestPause = 2000;

enum class Left { Nothing, More, MoreButBusy };

Left readStep(const Steps::Piece& piece) {
  const QDeadlineTimer end(kStep);
  while (piece())
    if (end.hasExpired()) return Left::More;
  return Left::Nothing;
}

Left writeStep(TMyDatabase& database, const Steps::Piece& piece) {
  std::optional<Transaction> step;
  Left left = Left::More;
  try {
    step.emplace(database);
    left = readStep([&] {
      Transaction alone(database);
      const bool isMoreLeft = piece();
      alone.commit();
      return isMoreLeft;
    });
  } catch (const DatabaseError& error) {
    using enum DatabaseError::Kind;
    if (error.kind() == DiskFull || error.kind() == Damaged) throw;  // these spoil the whole transaction
    if (error.kind() != Busy) {
      if (step) step->commit();
      throw;
    }
    left = Left::MoreButBusy;
  }
  if (step) step->commit();
  return left;
}

// On a busy server a step with its commit takes many times kStep, and so does storing an event: after the usual pause
// only one would get in between, and the others pile up. While somebody else writes, he has most of the time.
int pauseAfter(qint64 step, TMyDatabase& database) {
  if (database.alias().isEmbedded() || step < kSlowStep) return kPause;
  const quint64 before = database.version();
  database.lookForOtherWriters();
  return database.version() == before ? kPause : int(std::clamp<qint64>(4 * step, kPause, kLongestPause));
}

}  // namespace

Steps::Steps(TMyDatabase& database, QObject* parent) : QObject(parent), database_(database) {
  pause_.setSingleShot(true);
  connect(&pause_, &QTimer::timeout, this, [this] { step(true); });
}

void Steps::write(LongJob::Worker& worker, const Piece& piece) {
  writePreparedSteps(
      worker, [] {}, [&] { return piece() ? AfterPiece::More : AfterPiece::Done; });
}

void writePreparedSteps(LongJob::Worker& worker, const std::function<void()>& prepare,
                        const std::function<AfterPiece()>& piece) {
  AfterPiece after = AfterPiece::More;
  QDeadlineTimer pause;
  QElapsedTimer step;
  while (true) {
    prepare();
    QThread::msleep(ulong(pause.remainingTime()));
    worker.stopIfCancelled();
    step.start();
    const Left left = writeStep(worker.database(), [&] { return (after = piece()) == AfterPiece::More; });
    if (left == Left::Nothing && after == AfterPiece::Done) return;
    const bool isAlone = left != Left::MoreButBusy && worker.isAlone();
    pause.setRemainingTime(isAlone ? kPauseAlone : pauseAfter(step.elapsed(), worker.database()));
  }
}

void Steps::start(Piece piece, bool writes) {
  piece_ = std::move(piece);
  writes_ = writes;
  progress_ = {};
  step(true);
}

void Steps::step(bool mayPause) {
  LongJob::Outcome outcome;
  try {
    Left left;
    do left = writes_ ? writeStep(database_, piece_) : readStep(piece_);
    while (!mayPause && left == Left::More);
    if (!mayPause && left == Left::MoreButBusy)
      throw DatabaseError(DatabaseError::Kind::Busy, "Another program is writing to the database.");
    if (left != Left::Nothing) {
      pause_.start(writes_ ? kPause : 1);
      return emit progressed(progress_);
    }
  } catch (const DatabaseError& error) {
    outcome.error = error;
  } catch (const std::exception& error) {
    outcome.error.emplace(DatabaseError::Kind::Other, QString::fromUtf8(error.what()));
  }
  end(outcome);
}

void Steps::cancel() {
  if (isRunning()) end({.cancelled = true});
}

void Steps::finish() {
  if (isRunning()) step(false);
}

void Steps::end(const LongJob::Outcome& outcome) {
  pause_.stop();
  piece_ = {};
  emit finished(outcome);
}
