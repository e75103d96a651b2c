#include "backupkeeper/jobs/queue/TJobThread.h"

#include "backupkeeper/jobs/queue/RecentBackups.h"
#include "backupkeeper/jobs/queue/Schedule.h"

namespace {

constexpr int kPollEvery = 150;  // milliseconds

void noteForAutoRestore(JobResult& result) try {
  addRecentFullBackup(result.written);
} catch (const std::exception& error) {
  result.told += "Auto-Restore will not find this backup: " + QString::fromUtf8(error.what());
}

}  // namespace

TJobThread::TJobThread(TQueue& queue, DatabaseAlias alias, Clock clock)
    : queue_(queue), alias_(std::move(alias)), clock_(std::move(clock)) {
  connect(&thread_, &LongJob::progressed, this, &TJobThread::progressed);
  connect(&poll_, &QTimer::timeout, this, &TJobThread::poll);
  poll_.start(kPollEvery);
}

void TJobThread::perform(std::function<void(JobRun&)> work, Then then) {
  chores_.push_back([=, this] {
    start([work, alias = alias_](LongJob::Worker& worker) { return Execute(work, worker, alias); }, then);
  });
}

void TJobThread::stop() {
  poll_.stop();
  thread_.cancel();
}

// In autumn an hour comes twice, and schedules run in its second pass. An event backup in the first would lack those
// events of the second whose times lie in its span. All kinds wait, so that no purge overtakes its backup.
std::optional<TJob> TJobThread::dueJob() const {
  return queue_.NextDueJob(now(), [this](const TJob& job) {
    return mayRun_(job) && (job.Period == RunPeriod::Once || job.RunTime < WallTime::earliestFrom(clock_()));
  });
}

void TJobThread::poll() {
  const WallTime before = std::exchange(lastPoll_, now());
  if (WallTime{lastPoll_.date.addDays(1), lastPoll_.time} < before) queue_.clockWasSetBack(lastPoll_);
  queue_.save();
  if (Busy()) return tellIfStuck();
  if (!chores_.empty()) {
    chores_.front()();
    chores_.pop_front();
  } else if (const auto job = dueJob()) {
    run(asRunAt(*job, now()));
  }
}

// A job that uses a network share hangs for as long as that is away.
void TJobThread::tellIfStuck() {
  if (clock_() < started_.addDays(1)) return;
  started_ = clock_();
  emit stuck();
}

void TJobThread::run(const TJob& job) {
  queue_.SetStatus(job.Id, JobStatus::Executing);
  start([job, alias = alias_](LongJob::Worker& worker) { return Execute(job, worker, alias); },
        [this, job](const JobResult& result) { end(job, result); });
}

void TJobThread::start(std::function<JobResult(LongJob::Worker&)> work, Then then) {
  const auto result = std::make_shared<JobResult>();
  const auto finish = [this, result, then] {
    emit progressed({});
    then(*result);
  };
  connect(&thread_, &LongJob::finished, this, finish, Qt::SingleShotConnection);
  started_ = clock_();
  thread_.start(alias_, [result, work](LongJob::Worker& worker) { *result = work(worker); });
}

void TJobThread::end(const TJob& job, JobResult result) {
  if (job.kind == JobKind::FullBackup && result.status == JobStatus::Ok) noteForAutoRestore(result);
  if (result.wasInterrupted())
    queue_.interrupt(job.Id, now());
  else
    queue_.finish(job.Id, result.status, now(), (result.error + ' ' + result.logged).trimmed());
  emit ended(job, result);
}
