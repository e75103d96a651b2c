#pragma once

#include <mutex>

#include "backupkeeper/jobs/Job.h"
#include "database/longwork/LongJob.h"
#include "machine/files/WorkFolder.h"

// A job's failure, with its text for the operator. Any other std::exception is taken in the same way.
struct JobError : std::runtime_error {
  explicit JobError(const QString& text) : std::runtime_error(text.toStdString()) {}
};

struct JobResult {
  JobStatus status = JobStatus::Failed;
  QString error = {};     // why it isn't "Ok"; empty when it was aborted by the end of the program
  QStringList told = {};  // what else the operator must know, however it ended
  QString logged = {};    // more to look up, in its line of the job log
  QString written = {};   // the archive or file that it has made, with its folder

  bool wasInterrupted() const { return status == JobStatus::Aborted && error.isEmpty(); }
};

// What the work of a kind has at hand, on the job's thread.
//
// Execute() does what all kinds have in common. Before the work it stops the other programs, where the kind needs that,
// and checks that the job's folder, system and panel are there. After it, it writes the event, starts what it has
// stopped and removes the work folder. Work that returns is "Ok"; work that throws has "Failed".
class JobRun {
 public:
  JobRun(LongJob::Worker& worker, DatabaseAlias alias) : worker_(worker), alias_(std::move(alias)) {}

  LongJob::Worker& worker() { return worker_; }  // progress and cancelling; the end of the session cancels
  TMyDatabase& database() { return worker_.database(); }
  const DatabaseAlias& alias() const { return alias_; }
  const WorkFolder& folder() const { return folder_; }  // empty at first

  // Shown in one box when the job has ended, behind its error if it has one. The same text stands once.
  void tell(const QString& text);
  void tellFirst(const QString& text);  // above what was told until now
  void log(const QString& text) { result_.logged = text; }
  void wrote(const QString& file) { result_.written = file; }

  // Closes every connection of this program, the job's own too. Until the job ends only database() makes a new one;
  // the window's events wait.
  void takeDatabase();

  JobResult& result() { return result_; }

 private:
  LongJob::Worker& worker_;
  const DatabaseAlias alias_;
  const WorkFolder folder_;
  JobResult result_;
  std::unique_lock<std::mutex> taken_;
};

// Held by the window's thread while it has a connection, and by a job that has taken the database.
std::mutex& databaseDoor();

inline const QString kStartMorvaAgain = "Morva must be started again. Until then nobody sees alarms.";
inline const QString kStartMorvaUnlessItRuns = "If Morva isn't running, start it. Until then nobody sees alarms.";
inline const QString kEventNotSaved = "Failed to save event to Morva database.";

// Runs a job from its first check to its event. Throws nothing. The pause is that of refuseWhileOthersRun.
JobResult Execute(const TJob& job, LongJob::Worker& worker, const DatabaseAlias& alias,
                  std::chrono::milliseconds pause = std::chrono::seconds(5));

// The same for work that is no job of the queue, and has neither checks nor an event.
JobResult Execute(const std::function<void(JobRun&)>& work, LongJob::Worker& worker, const DatabaseAlias& alias);

// Whether a write that has failed so may succeed in a moment.
bool isWorthAnotherTry(const DatabaseError& error);
