/*
 * Finds the lowest number that a new record can take, by asking the database for the first gap in
 * the key and not by reading the rows. For ALRMSYS and DROVA a number must also be absent from the
 * unfinished places: one that is listed there raises the start of the range, and the question is
 * put again. Numbers to be passed over split the range in two. Nothing is reserved, so the answer
 * holds only for the moment of asking.
 */
#include "core/records/FreeNumbers.h"

#include <algorithm>

#include "core/records/UnfinishedPlaces.h"
#include "database/TMyDatabase.h"
#include "database/engines/Dialect.h"

namespace {

// The first record whose successor is missing, found in the index: it reads no further than the first gap.
std::optional<int> firstUnused(TMyDatabase& database, const TableSchema& table, const QVariantList& prefix,
                               NumberRange range) {
  if (range.last < range.first) return std::nullopt;
  // The query below looks only behind existing records, so a free start must be found here: with 2
  // and 3 used in 1 to 10, it would answer 4.
  if (!database.exists(table.name, prefix + QVariantList{range.first})) return range.first;
  const QString number = Dialect::quoted(table.key[prefix.size()]);
  // Keeps the clause valid when there are no prefix fields.
  QString same = "1 = 1";
  QString equal = "1 = 1";
  for (qsizetype i = 0; i < prefix.size(); ++i) {
    const QString field = Dialect::quoted(table.key[i]);
    same += " AND \"B\"." + field + " = \"A\"." + field;
    equal += " AND \"A\"." + field + " = ?";
  }
  // The last number is left out of "A", as its successor is outside the range. With 1, 2 and 4
  // used in 1 to 4, record 2 lacks a successor and 3 is free; with all four used no row comes
  // back.
  const QString sql = QString(R"(SELECT "A".%1 FROM %2 "A" WHERE %3 AND "A".%1 >= ? AND "A".%1 < ? AND NOT EXISTS
                                 (SELECT 1 FROM %2 "B" WHERE %4 AND "B".%1 = "A".%1 + 1) ORDER BY "A".%1)")
                          .arg(number, Dialect::quoted(table.name), equal, same);
  const Rows rows =
      database.select(table.name, database.limited(sql, 1), prefix + QVariantList{range.first, range.last});
  return rows.empty() ? std::nullopt : std::optional(rows.front().begin()->second.toInt() + 1);
}

bool isUnfinished(TMyDatabase& database, const TableSchema& table, const QVariantList& key) {
  if (table.name != "ALRMSYS" && table.name != "DROVA") return false;
  // A key of one field gets 0 as its second part.
  const Place place{key.value(0).toInt(), key.value(1).toInt()};
  return std::ranges::count(unfinishedPlaces(database), place, &UnfinishedPlace::place) > 0;
}

std::optional<int> firstFree(TMyDatabase& database, const TableSchema& table, const QVariantList& prefix,
                             NumberRange range) {
  auto number = firstUnused(database, table, prefix, range);
  // After the last number the range is empty, which firstUnused answers with nothing, so the loop
  // ends.
  while (number && isUnfinished(database, table, prefix + QVariantList{*number}))
    number = firstUnused(database, table, prefix, {*number + 1, range.last});
  return number;
}

}  // namespace

std::optional<int> firstFreeNumber(TMyDatabase& database, const QString& tableName, const QVariantList& prefix,
                                   NumberRange range, NumberRange gap) {
  const TableSchema& table = Schema::instance().table(tableName);
  if (gap.last < gap.first) return firstFree(database, table, prefix, range);
  // Range 1 to 20 with gap 10 to 12 is searched as 1 to 9, then 13 to 20.
  const auto below = firstFree(database, table, prefix, {range.first, gap.first - 1});
  return below ? below : firstFree(database, table, prefix, {std::max(range.first, gap.last + 1), range.last});
}
