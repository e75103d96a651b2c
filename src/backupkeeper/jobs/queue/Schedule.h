#pragma once

#include <optional>

#include "backupkeeper/jobs/Job.h"

// One period on, or back. In a month that lacks the schedule's own day it is the last one; 0 is the day of the time.
WallTime NextRunDate(RunPeriod period, const WallTime& time, int ownDay = 0);
WallTime PreviousRunDate(RunPeriod period, const WallTime& time, int ownDay = 0);

// The job as it runs now: one that makes up for missed runs is named after today.
TJob asRunAt(TJob job, const WallTime& now);

// After the clock was far ahead and has been set back: the job with the next time of its schedule, which would
// otherwise wait until the clock is there again. Should this clock be the wrong one, event backups run for each period
// since as soon as it is right. Purges mustn't, and stay. A job that has never run keeps the time that its operator has
// chosen.
TJob broughtBackTo(const WallTime& now, TJob job);

// The run that follows one that has ended with its Status; none after "Once".
std::optional<TJob> Reschedule(const TJob& ended, const WallTime& now);
