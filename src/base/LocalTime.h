#pragma once

#include <QDateTime>

// A moment by this computer's clock. Always valid, given a valid date and time: of the hour that summer time leaves out
// it makes the one behind it. A QDateTime made of the two would be no moment at all. Of the hour that comes twice in
// autumn it means the first. Which one a QDateTime means depends on the times that were looked at before.
inline QDateTime localTime(const QDate& date, const QTime& time) {
  const QDateTime local(date, time);
  if (!local.isValid()) return date.startOfDay().addMSecs(time.msecsSinceStartOfDay());
  const int setBack = local.addDays(-1).offsetFromUtc() - local.offsetFromUtc();  // seconds, since the day before
  const QDateTime earlier = setBack > 0 ? local.addSecs(-setBack) : local;
  return earlier.time() == time ? earlier : local;
}
inline QDateTime localTime(const QDateTime& stored) {
  return localTime(stored.date(), stored.time());
}

// A time as it is stored: of no zone, so that it may also lie in the hour that this computer's clock skips in spring.
inline QDateTime onTheWall(const QDateTime& time) {
  return {time.date(), time.time(), Qt::UTC};
}
