/*
 * Converts between clock times, real moments and day numbers. Arithmetic is done in whole seconds
 * since 30 December 1899, and UTC serves as a calendar without clock changes.
 */
#include "backupkeeper/jobs/WallTime.h"

#include <cmath>

namespace {

constexpr int kDay = 24 * 60 * 60;

}  // namespace

WallTime WallTime::of(const QDateTime& moment) {
  return {moment.date(), moment.time().addMSecs(-moment.time().msec())};
}

WallTime WallTime::earliestFrom(const QDateTime& moment) {
  constexpr int kFurthestSetBack = 2 * 60;  // minutes
  WallTime earliest = of(moment);
  if (moment.addSecs(60 * kFurthestSetBack).offsetFromUtc() == moment.offsetFromUtc()) return earliest;
  // Looks at the start of every minute ahead. At 02:30, half an hour before 03:00 becomes 02:00,
  // it finds 02:00.
  for (int minutes = 1; minutes <= kFurthestSetBack; ++minutes)
    earliest = std::min(earliest, of(moment.addSecs(60 * minutes - moment.time().second())));
  return earliest;
}

WallTime WallTime::fromDayNumber(double days) {
  // Rounding undoes the fraction's error: 45292.5 gives day 45292 and 43200 seconds, which is
  // noon.
  const qint64 seconds = std::llround(days * kDay);
  return {WallTime().date.addDays(seconds / kDay), QTime(0, 0).addSecs(int(seconds % kDay))};
}

double WallTime::dayNumber() const {
  return double(seconds()) / kDay;
}

qint64 WallTime::seconds() const {
  return WallTime().date.daysTo(date) * kDay + QTime(0, 0).secsTo(time);
}

QDateTime WallTime::moment() const {
  QDateTime shown(date, time, Qt::UTC);
  for (int minutes = 0; minutes <= 24 * 60; ++minutes) {
    const QDateTime local(shown.date(), shown.time());
    // Both tests are needed, as Qt may shift a skipped time instead of calling it invalid.
    if (local.isValid() && local.time() == shown.time()) return local;
    shown = shown.addSecs(60 - shown.time().second());
  }
  return date.startOfDay();
}

QString WallTime::text(const char* format) const {
  return QDateTime(date, time, Qt::UTC).toString(format);
}
