#pragma once

#include <deque>

#include "backupkeeper/jobs/JobRun.h"
#include "backupkeeper/jobs/queue/TQueue.h"

// Runs the queue's jobs as they fall due, one at a time and each as a long job. It waits for no box, and no error stops
// it. The object belongs to the window's thread.
class TJobThread : public QObject {
  Q_OBJECT

 public:
  using Clock = std::function<QDateTime()>;
  using Then = std::function<void(const JobResult&)>;

  TJobThread(
      TQueue& queue, DatabaseAlias alias, Clock clock = [] { return QDateTime::currentDateTime(); });

  void setFilter(TQueue::Filter mayRun) { mayRun_ = std::move(mayRun); }  // the others go on waiting

  // Work that is no job of the queue. It comes before the next one.
  void perform(std::function<void(JobRun&)> work, Then then);

  bool Busy() const { return thread_.isRunning(); }
  void stop();  // for good; what runs is cancelled

 signals:
  void progressed(const LongJob::Progress& progress);
  void ended(const TJob& job, const JobResult& result);  // it is in the log by then
  void stuck();                                          // for a day, and again after each further one

 private:
  WallTime now() const { return WallTime::of(clock_()); }
  std::optional<TJob> dueJob() const;
  void poll();
  void tellIfStuck();
  void run(const TJob& job);
  void start(std::function<JobResult(LongJob::Worker&)> work, Then then);
  void end(const TJob& job, JobResult result);

  TQueue& queue_;
  const DatabaseAlias alias_;
  const Clock clock_;
  TQueue::Filter mayRun_ = [](const TJob&) { return true; };
  std::deque<std::function<void()>> chores_;
  WallTime lastPoll_ = now();
  QDateTime started_;
  QTimer poll_{this};
  LongJob thread_;
};
