/*
 * Keeps the found events as bare numbers and reads one back from the ALARM table by its system and
 * number.
 */
#include "histview/FoundEvents.h"

#include "core/users/UserMovements.h"
#include "database/TMyDatabase.h"
#include "database/engines/Dialect.h"

const QString kEventText = QString(R"(CASE WHEN %1 THEN "ALARMDETAILS"
                                      ELSE COALESCE(NULLIF("USERNAME", '') || ': ', '') || "ALARMDETAILS" END)")
                               .arg(kIsNoResponse);

void FoundEvents::append(int system, const QList<int>& numbers) {
  // Only a change of system is noted: 100 events of system 1 and then some of system 2 give {0: 1,
  // 100: 2}.
  if (systems_.empty() || systems_.rbegin()->second != system) systems_[count()] = system;
  numbers_.insert(numbers_.end(), numbers.begin(), numbers.end());
}

Row FoundEvents::read(TMyDatabase& database, int place, const QStringList& fields) const {
  // The last start at or before the place: with those entries, 120 finds 100 and so system 2.
  const int system = std::prev(systems_.upper_bound(place))->second;
  // The expression keeps the column's name, so callers still ask for ALARMDETAILS.
  const QString shown = Dialect::quoted(fields).replace(R"("ALARMDETAILS")", kEventText + R"( AS "ALARMDETAILS")");
  const QString sql = "SELECT " + shown + R"( FROM "ALARM" WHERE "SYSTEMNO" = ? AND "ALARMNUMBER" = ?)";
  Rows found = database.select("ALARM", sql, {system, numbers_.at(place)});
  return found.empty() ? Row() : std::move(found.front());
}
