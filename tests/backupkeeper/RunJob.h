#pragma once

#include <QEventLoop>

#include "backupkeeper/jobs/JobRun.h"

inline constexpr std::chrono::milliseconds kShortPause{20};

// Runs a job in its frame, as the worker does. The event loop goes on meanwhile.
inline JobResult runJob(const TJob& job, const DatabaseAlias& alias) {
  JobResult result;
  LongJob thread;
  QEventLoop loop;
  QObject::connect(&thread, &LongJob::finished, &loop, &QEventLoop::quit);
  thread.start(alias, [&](LongJob::Worker& worker) { result = Execute(job, worker, alias, kShortPause); });
  loop.exec();
  return result;
}

inline void PrintTo(JobStatus status, std::ostream* out) {
  *out << nameOf(status).toStdString();
}
