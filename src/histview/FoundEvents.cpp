#include "histview/FoundEvents.h"

#include "database/TMyDatabase.h"
#include "database/engines/Dialect.h"

void FoundEvents::append(int system, const QList<int>& numbers) {
  if (systems_.empty() || systems_.rbegin()->second != system) systems_[count()] = system;
  numbers_.insert(numbers_.end(), numbers.begin(), numbers.end());
}

Row FoundEvents::read(TMyDatabase& database, int place, const QStringList& fields) const {
  const int system = std::prev(systems_.upper_bound(place))->second;
  const QString sql =
      "SELECT " + Dialect::quoted(fields) + R"( FROM "ALARM" WHERE "SYSTEMNO" = ? AND "ALARMNUMBER" = ?)";
  Rows found = database.select("ALARM", sql, {system, numbers_.at(place)});
  return found.empty() ? Row() : std::move(found.front());
}
