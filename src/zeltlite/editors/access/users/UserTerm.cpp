/*
 * Fits the end time to a last day and tells whether changed dates let an expired user in now.
 */
#include "zeltlite/editors/access/users/UserTerm.h"

#include "base/TypedTime.h"

QVariant endTimeOn(const QVariant& lastDay, const QVariant& time) {
  // Without a last day, an end-of-day time has no meaning and is dropped; another time stays.
  if (lastDay.isNull()) return time.toTime() == kEndOfDay ? QVariant() : time;
  return time.isNull() || time.toTime() == QTime(0, 0) ? QVariant(kEndOfDay) : time;
}

bool isExpiredInNewTerm(const Row& before, Row after) {
  if (statusOf(before) != UserStatus::Expired || statusOf(after) != UserStatus::Expired) return false;
  if (startOf(after) == startOf(before) && endOf(after) == endOf(before)) return false;
  // The copy is made active so that the new term decides, not the old status.
  return getsGroups(after.set("STATUS", statusText(UserStatus::Active)), {}, false, QDateTime::currentDateTime());
}
