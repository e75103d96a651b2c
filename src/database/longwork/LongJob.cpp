/*
 * Runs work on a thread of its own and brings what it yields back to the window's thread. Results
 * come as functions queued by post, progress through a timer that reads the Worker, and the end
 * through the queued finished signal of the thread. A Thread that its LongJob has abandoned runs
 * on unheard and deletes itself in end. The lists running and waiting let stopAll go on once no
 * thread is left.
 */
#include "database/longwork/LongJob.h"

#include <QCoreApplication>
#include <QPointer>
#include <QThread>

#include "database/CreateDatabase.h"
#include "database/TMyDatabase.h"

namespace {

constexpr int kProgressEvery = 50;  // milliseconds

struct Cancelled {};

struct Waiting {
  QPointer<QObject> context;
  std::function<void()> then;
};

}  // namespace

// One run of the work. It outlives its LongJob where it must, and deletes itself.
class LongJob::Thread : public QThread {
 public:
  Thread(LongJob* job, std::optional<DatabaseAlias> alias, Work work)
      : job(job), worker(*this, std::move(alias)), work_(std::move(work)) {
    [[maybe_unused]] static const bool joinsAtExit = (qAddPostRoutine(joinAll), true);
    // While somebody waits in stopAll, a new job starts out cancelled, or it would keep him
    // waiting.
    worker.cancel_ = !waiting.isEmpty();
    running += this;
    // Queued to the same object as the functions of post, so end comes after all of them.
    connect(this, &QThread::finished, this, &Thread::end, Qt::QueuedConnection);
  }

  static void cancelAll() {
    for (Thread* thread : std::as_const(running)) thread->worker.cancel_ = true;
  }

  static void goOnIfNoneRuns() {
    // Asked anew for each waiter, as one of them may start a job; the rest then wait until that
    // has ended too.
    while (running.isEmpty() && !waiting.isEmpty())
      if (const Waiting next = waiting.takeFirst(); next.context) next.then();
  }

  // These three are touched by the window's thread alone.
  static inline QList<Thread*> running;
  static inline QList<Waiting> waiting;
  LongJob* job;  // nullptr: nobody listens any more

  Worker worker;

 private:
  // For a program that leaves its event loop without stopAll().
  static void joinAll() {
    cancelAll();
    // Functions of post and calls of end that are still queued for a thread are dropped with it.
    for (Thread* thread : std::exchange(running, {})) {
      thread->wait();
      delete thread;
    }
    waiting.clear();
  }

  void run() override {
    try {
      // Taken out of work_, so that what the work captured is destroyed on this thread as soon as
      // it returns or throws.
      std::exchange(work_, {})(worker);
    } catch (const Cancelled&) {
    } catch (const DatabaseError& error) {
      outcome_.error = error;
    } catch (const std::exception& error) {
      outcome_.error.emplace(DatabaseError::Kind::Other, QString::fromUtf8(error.what()));
    }
    outcome_.cancelled = worker.sawCancel_;
    worker.closeDatabase();
  }

  void end() {
    wait();  // finished() comes a moment before the thread is gone
    if (job) job->tellProgress();
    running.removeOne(this);
    deleteLater();
    // Queued, so the waiters go on after the listeners of finished(), and later still if one of
    // these starts another job.
    QMetaObject::invokeMethod(QCoreApplication::instance(), &Thread::goOnIfNoneRuns, Qt::QueuedConnection);
    // Asked again, because a listener to the progress above may have destroyed the LongJob or
    // started it anew, which clears job.
    if (job) job->end(Outcome(outcome_));
  }

  Work work_;
  Outcome outcome_;
};

LongJob::Worker::Worker(Thread& thread, std::optional<DatabaseAlias> alias)
    : thread_(thread), alias_(std::move(alias)) {}

LongJob::Worker::~Worker() = default;

TMyDatabase& LongJob::Worker::database() {
  if (database_) return *database_;
  if (!alias_) throw std::logic_error("This job was started without a database");
  if (alias_->isEmbedded() && !databaseExists(*alias_))
    throw DatabaseError(DatabaseError::Kind::Other, "There is no database " + alias_->database);
  database_ = std::make_unique<TMyDatabase>(*alias_);
  return *database_;
}

void LongJob::Worker::closeDatabase() {
  database_.reset();
}

// Whoever has come may stay.
bool LongJob::Worker::isAlone() {
  if (others_ && others_()) others_ = {};
  return bool(others_);
}

// A cancel counts only once the work has asked: one that comes after the last question doesn't
// make the outcome cancelled.
bool LongJob::Worker::isCancelled() {
  if (cancel_) sawCancel_ = true;
  return sawCancel_;
}

void LongJob::Worker::stopIfCancelled() {
  if (isCancelled()) throw Cancelled();
}

void LongJob::Worker::report(const QString& text) {
  const QMutexLocker lock(&mutex_);
  progress_.text = text;
}

void LongJob::Worker::report(qint64 done, qint64 total) {
  const QMutexLocker lock(&mutex_);
  progress_.done = done;
  progress_.total = total;
}

LongJob::Progress LongJob::Worker::progress() {
  const QMutexLocker lock(&mutex_);
  return progress_;
}

void LongJob::Worker::post(std::function<void()> function) {
  auto deliver = [this, function = std::move(function)] {
    // Read on the window's thread, which is also the one that clears job, so it needs no lock.
    if (thread_.job) function();
  };
  QMetaObject::invokeMethod(&thread_, std::move(deliver), Qt::QueuedConnection);
}

LongJob::LongJob(QObject* parent) : QObject(parent) {
  connect(&pace_, &QTimer::timeout, this, &LongJob::tellProgress);
}

LongJob::~LongJob() {
  abandon();
}

void LongJob::start(const DatabaseAlias& alias, Work work) {
  run(new Thread(this, alias, std::move(work)));
}

void LongJob::start(Work work) {
  run(new Thread(this, std::nullopt, std::move(work)));
}

void LongJob::run(Thread* thread) {
  abandon();
  thread_ = thread;
  told_ = {};
  pace_.start(kProgressEvery);
  thread_->start();
}

void LongJob::cancel() {
  if (thread_) thread_->worker.cancel_ = true;
}

void LongJob::abandon() {
  cancel();
  if (thread_) std::exchange(thread_, nullptr)->job = nullptr;
}

void LongJob::stopAll(QObject* context, std::function<void()> then) {
  Thread::cancelAll();
  Thread::waiting += Waiting{context, std::move(then)};
  Thread::goOnIfNoneRuns();
}

void LongJob::tellProgress() {
  const Progress progress = thread_->worker.progress();
  if (std::exchange(told_, progress) != progress) emit progressed(progress);
}

// Everything is settled before the signal, since a listener may start the next work or destroy
// this object.
void LongJob::end(const Outcome& outcome) {
  pace_.stop();
  abandon();
  emit finished(outcome);
}
