#pragma once

#include <optional>

#include "backupkeeper/jobs/Job.h"

// One period on, or back. In a month that lacks the schedule's own day it is the last one; 0 is the day of the time.
WallTime NextRunDate(RunPeriod period, const WallTime& time, int ownDay = 0);
WallTime PreviousRunDate(RunPeriod period, const WallTime& time, int ownDay = 0);

// The job as it runs now: one that makes up for missed runs is named after today.
TJob asRunAt(TJob job, const WallTime& now);

// The schedule of a clock that was far ahead, now that it is set back: else nothing would run until it is there again.
// Should this clock be the wrong one, a single run makes up for it. So jobs that run for every period are left alone,
// as is one that has never run: its time is the operator's own.
TJob broughtBackTo(const WallTime& now, TJob job);

// The run that follows one that has ended with its Status; none after "Once".
std::optional<TJob> Reschedule(const TJob& ended, const WallTime& now);
