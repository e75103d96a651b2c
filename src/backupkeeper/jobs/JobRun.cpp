#include "backupkeeper/jobs/JobRun.h"

#include "backupkeeper/jobs/JobKinds.h"

std::mutex& databaseDoor() {
  static std::mutex door;
  return door;
}

void JobRun::tell(const QString& text) {
  if (!result_.told.contains(text)) result_.told += text;
}

void JobRun::takeDatabase() {
  worker_.closeDatabase();
  if (!taken_) taken_ = std::unique_lock(databaseDoor());
}

JobResult Execute(const TJob& job, LongJob::Worker& worker, const DatabaseAlias& alias) {
  const JobKindSpec& spec = specOf(job.kind);
  JobRun run(worker, alias);
  try {
    spec.work(job, run);
    run.result().status = JobStatus::Ok;
    if (spec.afterwards) spec.afterwards(job, run);
  } catch (const std::exception& error) {
    if (run.result().status == JobStatus::Ok)
      run.tell(QString::fromUtf8(error.what()));
    else
      run.result().error = QString::fromUtf8(error.what());
  } catch (...) {
    if (run.result().status != JobStatus::Ok) run.result().status = JobStatus::Aborted;
  }
  worker.closeDatabase();
  return run.result();
}
