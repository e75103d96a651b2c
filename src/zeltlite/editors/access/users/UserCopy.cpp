/*
 * Gives the fields of a bulk save to one user at a time. mayLetInExpired tells whether the new
 * dates could admit somebody who has expired, and letsInExpired carries the decision into giveTo.
 * That method fits the fields to what is stored for the user, works out his status, and hands the
 * result to storeUser.
 */
#include "zeltlite/editors/access/users/UserCopy.h"

#include "core/site/TDataModule1.h"
#include "core/users/StoreUser.h"
#include "zeltlite/editors/access/users/UserTerm.h"

static Row without(const QStringList& columns, Row fields) {
  for (const QString& column : columns) fields.remove(column);
  return fields;
}

// New dates alone let nobody in who has expired. A copied status would, and the lost ones too.
bool UserCopy::mayLetInExpired(TDataModule1& site) const {
  // Judged by what existing users would get, so dates listed in kept don't count.
  const Row given = without(kept, fields);
  const QStringList dates{"START_DATE", "START_TIME", "END_DATE", "END_TIME"};
  if (given.has("STATUS") || std::ranges::none_of(dates, [&](const QString& date) { return given.has(date); }))
    return false;
  // An active user whose last day is today or earlier counts as expired here, even if his status
  // hasn't caught up. One row is enough for the answer.
  const QString expired = R"(SELECT "DEVICENO" FROM "USERS" WHERE "SYSTEMNO" = ?
                             AND ("STATUS" = ? OR ("STATUS" = ? AND "END_DATE" <= ?)))";
  const QVariantList values{site.system(), statusText(UserStatus::Expired), statusText(UserStatus::Active),
                            QDate::currentDate()};
  return !site.database.select("USERS", site.database.limited(expired, 1), values).empty();
}

void UserCopy::giveTo(TDataModule1& site, int user, Row given) const {
  // An empty row means that the number is new: he keeps the full set of fields and starts as
  // active. An existing user loses the kept ones.
  Row before = site.database.find("USERS", {site.system(), user}).value_or(Row());
  if (before.isEmpty())
    given.set("STATUS", statusText(UserStatus::Active));
  else
    given = without(kept, given);
  // Can't happen to a new user, whose STATUS has just been set.
  if (given.isEmpty()) throw UserRefusal("Only new users are given a name.");
  // With a new last day but no time, the stored time is fitted to that day: a stored 00:00 becomes
  // the end of the day.
  if (given.has("END_DATE") && !given.has("END_TIME"))
    given.set("END_TIME", endTimeOn(given.value("END_DATE"), before.value("END_TIME")));
  // The operator's change from first to second is applied to this user's own groups, instead of
  // replacing them.
  if (groups && given.has("GROUPS"))
    given.set("GROUPS", MergeUserGroups(UserGroups(before.bytes("GROUPS")), groups->first, groups->second).bytes());
  // Changes the local copy alone. Without it, an active user whose term is over would fail the
  // test for Expired below.
  if (hasEnded(before)) before.set("STATUS", statusText(UserStatus::Expired));
  Row after = before;
  after.merge(given);
  // Compares the old row with the row as it will be after the save. A STATUS of Active among the
  // given fields makes the test false and is stored as given.
  if (isExpiredInNewTerm(before, after))
    given.set("STATUS", statusText(letsInExpired ? UserStatus::Active : UserStatus::Expired));
  storeUser(site, {.number = user, .fields = given, .isOneOfMany = true});
}
