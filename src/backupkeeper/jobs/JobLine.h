#pragma once

#include <functional>

#include "backupkeeper/jobs/Job.h"

// One field of a job's line in the queue file.
struct LineField {
  std::function<QString(const TJob&)> write;
  std::function<void(TJob&, const QString&)> read = {};  // throws a JobError; none: written for other readers only

  LineField(QString TJob::*text);
  LineField(int TJob::*number);
  LineField(double TJob::*real);
  LineField(bool TJob::*flag);
  LineField(WallTime TJob::*time);
  LineField(RunPeriod TJob::*period);
  LineField(HistoryKind TJob::*kind);
  LineField(QString (*derived)(const TJob&)) : write(derived) {}
  LineField(const char* constant);

  LineField mayBeEmpty() const;  // and then leaves the default
};

QString SaveToString(const TJob& job);

// Throws a JobError that says what is wrong with the line.
TJob LoadFromString(const QString& line);
