/*
 * Runs a job on its thread and turns whatever happens into a JobResult. Execute passes its steps
 * to withRun, which makes the JobRun, closes the database and returns the result. Within them,
 * perform() runs the part that decides the status, and follow() runs what comes after it, whose
 * failures are only told. The order matters: others are stopped before the checks and the work,
 * the event comes before the tidying, and the launcher is started last.
 */
#include "backupkeeper/jobs/JobRun.h"

#include <QThread>

#include "backupkeeper/jobs/JobChecks.h"
#include "backupkeeper/jobs/JobKinds.h"
#include "backupkeeper/jobs/OtherPrograms.h"
#include "core/site/ShutDownRequests.h"
#include "core/site/events/EventLog.h"
#include "database/DatabaseVersion.h"
#include "machine/programs/InstanceLock.h"

namespace {

// With the 100 ms between them, 40 tries wait about 3.9 seconds in total before the event is given
// up.
constexpr int kEventTries = 40;

// The result is copied out before the JobRun goes, which then gives back the database door if it
// was taken. In the handler the JobRun no longer exists, so a new result is made, with the default
// status Failed.
JobResult withRun(LongJob::Worker& worker, const DatabaseAlias& alias, const std::function<void(JobRun&)>& steps) try {
  JobRun run(worker, alias);
  steps(run);
  worker.closeDatabase();
  return run.result();
} catch (const std::exception& error) {  // there is no work folder
  return {.error = QString::fromUtf8(error.what())};
}

// The step that decides the status.
void perform(JobRun& run, const std::function<void()>& step) try {
  step();
  run.result().status = JobStatus::Ok;
} catch (const std::exception& error) {
  // The status isn't set here: it is still Failed, or the Aborted that check() has chosen for a
  // purge.
  run.result().error = QString::fromUtf8(error.what());
} catch (...) {  // cancelled
  // The error stays empty, by which wasInterrupted() tells this from a purge that was refused.
  run.result().status = JobStatus::Aborted;
}

// One that can't change it any more.
void follow(JobRun& run, const std::function<void()>& step) try { step(); } catch (const std::exception& error) {
  run.tell(QString::fromUtf8(error.what()));
} catch (...) {  // cancelled
}

// Nobody watches the site until the job has ended. So it makes no pauses for others, unless somebody has started Morva
// again; on a server, where programs of other computers may come, it makes them all the same.
void stopOthers(const TJob& job, JobRun& run, std::chrono::milliseconds pause) {
  // Comes first, because the service would otherwise start the main program again after it has
  // been asked to end.
  if (isMultiUser(run.alias())) StopLauncherService();
  if (job.ForceExit) askOthersToEnd(run);
  refuseWhileOthersRun(run, pause, job.ForceExit ? ShutDownRequests::kNotice : std::chrono::seconds());
  run.tell(kStartMorvaAgain);
  if (!isMultiUser(run.alias())) run.worker().pauseOnlyBeside([] { return InstanceLock::isTaken(kMainProgramRuns); });
}

void check(const TJob& job, JobRun& run) try {
  if (job.kind == JobKind::Restore) return refuseNewerSite(run.alias());
  if (const DatabaseVersion version = checkDatabaseVersion(run.database()); version.isRefused())
    throw JobError(version.refusal());
  checkSource(run.database(), job);
} catch (const std::exception&) {
  // The exception goes on to perform(), which adds the error but leaves this status.
  if (job.kind == JobKind::Purge) run.result().status = JobStatus::Aborted;
  throw;
}

void logEnd(const TJob& job, JobRun& run) {
  const QString text = specOf(job.kind).performed.arg(nameOf(job.Period), nameOf(run.result().status));
  // A restored database may be of an older version, into which no event can be written.
  const bool isRestore = job.kind == JobKind::Restore;
  // The version is read anew in each try, as that too can meet a busy database. Returning ends the
  // loop, with or without an event.
  for (int attempt = 1;; ++attempt) {
    try {
      const DatabaseVersion version = checkDatabaseVersion(run.database());
      if (version.isRefused() || (isRestore && !version.stored)) return;
      return addMaintenanceEvent(run.database(), job.eventSystem, "System", text);
    } catch (const DatabaseError& error) {
      // After a restore that didn't succeed, a database that can't be used is no news, so nothing
      // more is told.
      if (isRestore && run.result().status != JobStatus::Ok) return;
      if (!isWorthAnotherTry(error) || attempt == kEventTries) throw JobError(kEventNotSaved);
      QThread::msleep(100);
    }
  }
}

}  // namespace

std::mutex& databaseDoor() {
  static std::mutex door;
  return door;
}

void JobRun::tell(const QString& text) {
  if (!result_.told.contains(text)) result_.told += text;
}

void JobRun::tellFirst(const QString& text) {
  result_.told.removeAll(text);
  result_.told.prepend(text);
}

// The job's own connection is closed before it waits for the door. A second call must not lock
// again, since a std::mutex can't be taken twice by one thread.
void JobRun::takeDatabase() {
  worker_.closeDatabase();
  if (!taken_) taken_ = std::unique_lock(databaseDoor());
}

bool isWorthAnotherTry(const DatabaseError& error) {
  return error.kind() == DatabaseError::Kind::Busy || error.kind() == DatabaseError::Kind::KeyViolation;
}

JobResult Execute(const TJob& job, LongJob::Worker& worker, const DatabaseAlias& alias,
                  std::chrono::milliseconds pause) {
  const JobKindSpec& spec = specOf(job.kind);
  return withRun(worker, alias, [&](JobRun& run) {
    // Stays false when the other programs couldn't be stopped: the job then leaves no event, as it
    // never came to its checks.
    bool hasBegun = !spec.needsOthersStopped;
    perform(run, [&] {
      if (spec.needsOthersStopped) stopOthers(job, run, pause);
      hasBegun = true;
      check(job, run);
      checkFolder(job);
      spec.work(job, run);
    });
    worker.report(0, 0);  // the gauge begins anew
    if (hasBegun) follow(run, [&] { logEnd(job, run); });
    if (run.result().status == JobStatus::Ok && spec.afterwards) follow(run, [&] { spec.afterwards(job, run); });
    // Runs after failure and cancelling too, and behind the tidying, which still needs the others
    // away. It does nothing unless a service was stopped.
    if (spec.needsOthersStopped) follow(run, StartLauncherService);
  });
}

JobResult Execute(const std::function<void(JobRun&)>& work, LongJob::Worker& worker, const DatabaseAlias& alias) {
  return withRun(worker, alias, [&](JobRun& run) { perform(run, [&] { work(run); }); });
}
