#pragma once

#include <QDateTime>

// A moment by this computer's clock. Always valid, given a valid date and time: of the hour that summer time leaves out
// it makes the one behind it. A QDateTime made of the two would be no moment at all.
inline QDateTime localTime(const QDate& date, const QTime& time) {
  const QDateTime local(date, time);
  return local.isValid() ? local : date.startOfDay().addMSecs(time.msecsSinceStartOfDay());
}

// A time as it is stored: of no zone, so that it may also lie in the hour that this computer's clock skips in spring.
inline QDateTime onTheWall(const QDateTime& time) {
  return {time.date(), time.time(), Qt::UTC};
}
