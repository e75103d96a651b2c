#pragma once

#include <chrono>

#include "backupkeeper/jobs/JobRun.h"
#include "machine/programs/InstanceLock.h"

// Ends this site's main program as the end of a session would, and holds its name for as long as this lives; one that
// starts meanwhile says why it can't. It is never killed: when it hasn't ended in time, that is a JobError. However the
// job ends, the operator is then told to start it again.
class MainProgramKeptOut {
 public:
  explicit MainProgramKeptOut(JobRun& run, std::chrono::seconds limit = std::chrono::seconds(30));

  bool hasEndedMorva() const { return reminder_.asked != 0; }  // false: it wasn't running

 private:
  struct Reminder {
    ~Reminder();
    JobRun& run;
    qint64 asked = 0;  // the process
  };

  bool takeName();
  void askToEnd(qint64 process);

  Reminder reminder_;
  const InstanceLock reason_{kRestoreRuns};
  std::optional<InstanceLock> name_;
};
