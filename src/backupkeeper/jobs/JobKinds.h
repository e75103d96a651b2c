#pragma once

#include "backupkeeper/jobs/JobLine.h"

class JobRun;

// All that tells one kind of job from another.
struct JobKindSpec {
  using Work = std::function<void(const TJob& job, JobRun& run)>;

  enum class Repeats {
    Never,
    EveryRun,   // runs that were missed are made up one by one: each has its own span
    LatestRun,  // one run makes up for all that were missed
  };

  std::vector<LineField> line;  // behind the kind's number and the description
  QString (*describe)(const TJob&) = nullptr;
  QString (*archiveName)(const TJob&) = nullptr;  // of what it writes, unless the operator chooses another

  // The events. %1 is who, %2 the computer, %3 the period; and %1 the period, %2 the status.
  QString created = {}, performed = {};

  Repeats repeats = Repeats::Never;
  bool onlyReads = false;  // and so runs again when the program ended in its midst
  bool needsOthersStopped = false;

  Work work = {};
  Work afterwards = {};  // only after "Ok" and its event; a failure is told, and the job stays "Ok"
};

const JobKindSpec& specOf(JobKind kind);
