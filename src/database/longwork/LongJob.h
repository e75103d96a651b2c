#pragma once

#include <QMutex>
#include <QObject>
#include <QTimer>
#include <atomic>
#include <functional>
#include <memory>
#include <optional>

#include "database/DatabaseError.h"
#include "machine/DatabaseAlias.h"

class TMyDatabase;

// Work that takes long, on a thread of its own beside the window. The object and its signals belong to the window's
// thread.
//
//   job_.start(alias, [this, tables](LongJob::Worker& worker) {
//     for (const QString& table : tables) {
//       worker.stopIfCancelled();
//       worker.report("Reading " + table);
//       worker.post([this, rows = worker.database().rows(table)] { show(rows); });
//     }
//   });
//
// Destroying the object cancels the work and doesn't wait for it. So the work takes what it needs by value, and touches
// its owner only inside post(). The program never ends before the work has.
class LongJob : public QObject {
  Q_OBJECT
  class Thread;

 public:
  struct Progress {
    QString text;
    qint64 done = 0, total = 0;  // a total of 0 is unknown
    bool operator==(const Progress&) const = default;
  };

  struct Outcome {
    bool cancelled = false;              // the work has learnt of it; work that never asks is done all the same
    std::optional<DatabaseError> error;  // what the work threw; of the kind Other unless it came from the database
    bool succeeded() const { return !cancelled && !error; }
  };

  // What the work has at hand, on its thread.
  class Worker {
   public:
    ~Worker();

    // The job's own connection, opened at the first call. A database that isn't there is an error and is not created.
    TMyDatabase& database();
    void closeDatabase();  // before the file is swapped; database() opens it again

    // For work that needs others to be away: until this says that somebody has come, Steps hardly pause.
    void pauseOnlyBeside(std::function<bool()> others) { others_ = std::move(others); }
    bool isAlone();

    bool isCancelled();
    void stopIfCancelled();  // leaves the work by an exception that is no std::exception

    // As often as you like: the window hears only the latest, a few times a second, and the last one before the end.
    void report(const QString& text);
    void report(qint64 done, qint64 total);

    // For results and log lines, of which none may be left out: runs on the window's thread, in order and before
    // finished(), unless the LongJob is gone by then. Hand over many rows in one call.
    void post(std::function<void()> function);

   private:
    friend class LongJob;
    Worker(Thread& thread, std::optional<DatabaseAlias> alias);
    Progress progress();

    Thread& thread_;
    const std::optional<DatabaseAlias> alias_;
    std::unique_ptr<TMyDatabase> database_;
    std::function<bool()> others_;
    std::atomic<bool> cancel_ = false, sawCancel_ = false;
    QMutex mutex_;  // of the progress
    Progress progress_;
  };

  using Work = std::function<void(Worker&)>;

  explicit LongJob(QObject* parent = nullptr);
  ~LongJob() override;

  // Work that still runs from an earlier start is cancelled, and no more is heard of it.
  void start(const DatabaseAlias& alias, Work work);
  void start(Work work);  // without a database
  void cancel();          // finished() still comes
  bool isRunning() const { return thread_; }

  // Cancels every job of the program, also those that start meanwhile, and goes on when the last one has ended: at
  // once if none runs, never if the context is gone.
  static void stopAll(QObject* context, std::function<void()> then);

 signals:
  void progressed(const LongJob::Progress& progress);
  void finished(const LongJob::Outcome& outcome);  // once for a start; the connection is closed by then

 private:
  void run(Thread* thread);
  void abandon();
  void tellProgress();
  void end(const Outcome& outcome);

  Thread* thread_ = nullptr;
  QTimer pace_{this};
  Progress told_;
};
