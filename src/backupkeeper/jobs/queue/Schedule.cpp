/*
 * Works out the times of repeating jobs. After a run, Reschedule moves the ended job's times on by
 * whole periods. After the clock was set back, broughtBackTo moves a job's times the other way
 * with the same month arithmetic. Both then derive the description and archive name anew from the
 * final times.
 */
#include "backupkeeper/jobs/queue/Schedule.h"

#include "backupkeeper/jobs/JobKinds.h"

namespace {

using Repeats = JobKindSpec::Repeats;

// The last one that can be stored, and so may stand for "everything".
const QDate kLastDate(9999, 12, 31);

// The schedule's own day outlives short months: with ownDay 31, a monthly run goes from 31 January
// to 28 February and on to 31 March. Without it the day would stay at 28.
WallTime moved(RunPeriod period, WallTime time, int ownDay, int direction) {
  static constexpr struct { int days, months; } kLengths[] = {{0, 0}, {1, 0}, {7, 0}, {0, 1}, {0, 3}, {0, 6}, {0, 12}};
  const auto [days, months] = kLengths[int(period)];
  if (months == 0) return {time.date.addDays(direction * days), time.time};
  const QDate month = time.date.addMonths(direction * months);
  const int day = std::min(ownDay ? ownDay : time.date.day(), month.daysInMonth());
  return {{month.year(), month.month(), day}, time.time};
}

void advance(RunPeriod period, WallTime& time, int& ownDay) {
  // Noted before the first step, since a shorter month may cut the date afterwards.
  if (ownDay == 0) ownDay = time.date.day();
  time = NextRunDate(period, time, ownDay);
  time.date = std::min(time.date, kLastDate);
}

TJob named(TJob job) {
  const JobKindSpec& spec = specOf(job.kind);
  job.Description = spec.describe(job);
  job.ArchiveName = spec.archiveName(job);
  return job;
}

}  // namespace

WallTime NextRunDate(RunPeriod period, const WallTime& time, int ownDay) {
  return moved(period, time, ownDay, 1);
}

WallTime PreviousRunDate(RunPeriod period, const WallTime& time, int ownDay) {
  return moved(period, time, ownDay, -1);
}

TJob asRunAt(TJob job, const WallTime& now) {
  const JobKindSpec& spec = specOf(job.kind);
  if (spec.repeats != Repeats::LatestRun || job.Period == RunPeriod::Once) return job;
  if (job.ArchiveName != spec.archiveName(job)) return job;  // the operator's own
  TJob today = job;
  today.RunTime = now;
  job.ArchiveName = spec.archiveName(today);
  return job;
}

TJob broughtBackTo(const WallTime& now, TJob job) {
  if (job.kind == JobKind::Purge || job.Period == RunPeriod::Once || job.runDay == 0) return job;
  // Stops at the earliest scheduled time after now: a daily run on the 20th at 02:00, with the
  // clock at noon on the 10th, ends on the 11th at 02:00.
  for (WallTime before; (before = PreviousRunDate(job.Period, job.RunTime, job.runDay)) > now;) {
    job.RunTime = before;
    if (job.kind != JobKind::Backup || job.ToTime.date == kLastDate) continue;
    job.ToTime = PreviousRunDate(job.Period, job.ToTime, job.endDay);
    const WallTime lastEnd = PreviousRunDate(job.Period, job.ToTime, job.endDay);
    job.FromTime = std::min(job.FromTime, lastEnd);  // earlier where the last ones have failed
  }
  return named(job);
}

std::optional<TJob> Reschedule(const TJob& ended, const WallTime& now) {
  const JobKindSpec& spec = specOf(ended.kind);
  if (spec.repeats == Repeats::Never || ended.Period == RunPeriod::Once) return {};
  TJob next = ended;
  next.Status = JobStatus::Waiting;
  next.confirmed.clear();
  // At least one step is taken. Kinds of LatestRun skip the runs that were missed, while others
  // move one period and so catch up run by run.
  do advance(next.Period, next.RunTime, next.runDay);
  while (spec.repeats == Repeats::LatestRun && next.RunTime < now);
  if (next.kind == JobKind::Purge) advance(next.Period, next.UpTo, next.endDay);
  if (next.kind == JobKind::Backup) {
    if (ended.Status == JobStatus::Ok) next.FromTime = ended.ToTime;  // otherwise it takes that span along
    advance(next.Period, next.ToTime, next.endDay);
  }
  return named(next);
}
