/*
 * Runs the given work in the timed loop while a timer on the same thread appends an event every
 * 100 ms, then puts the longest append and the number of refused ones into the label. The timer
 * can fire only when the work lets the event loop run. The second overload wraps a job as such
 * work and reports any status but Ok as an error.
 */
#pragma once

#include <benchmark/benchmark.h>

#include "backupkeeper/RunJob.h"
#include "core/site/TDataModule1.h"
#include "support/ToldShell.h"

// Times work that runs an event loop. The thread that polls stores an event ten times a second meanwhile.
inline void timeBesideEvents(benchmark::State& state, TMyDatabase& database, const std::function<void()>& work) {
  ToldShell shell;
  TDataModule1 site(database, shell);
  qint64 longest = 0;
  int refused = 0;
  QTimer alarms;
  QObject::connect(&alarms, &QTimer::timeout, [&] {
    QElapsedTimer clock;
    clock.start();
    // A refusal does not stop the run, and its time still enters longest: an append that gives up
    // after 300 ms shows as 300 ms and 1 refused.
    try {
      site.events.append({{"ALARMDETAILS", "Gate forced"}}, true);
    } catch (const DatabaseError&) {
      ++refused;
    }
    longest = std::max(longest, clock.elapsed());
  });
  alarms.start(100);
  for (auto _ : state) work();
  state.SetLabel(
      QString("longest wait of an event %1 ms (at most 250); %2 refused").arg(longest).arg(refused).toStdString());
}

inline void timeBesideEvents(benchmark::State& state, TMyDatabase& database, const TJob& job) {
  timeBesideEvents(state, database, [&] {
    if (const JobResult result = runJob(job, database.alias()); result.status != JobStatus::Ok)
      state.SkipWithError(qPrintable(result.error));
  });
}
