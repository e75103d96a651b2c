/*
 * Builds the SQL by which a list is paged and searched. A row's position, its key values, becomes
 * a series of key ranges that are asked one after the other, so no rows before a page need to be
 * counted off. Pages are filled from these ranges by read(), while searchOn() goes through them in
 * stretches and keeps its place in the caller's Search between calls. Both send their statements
 * through select(), which puts the values in the order of their placeholders.
 */
#include "core/records/SearchLists.h"

#include <algorithm>

#include "database/TMyDatabase.h"
#include "database/TextMatch.h"
#include "database/engines/Dialect.h"

namespace {
constexpr int kDescriptionWidth = 50;
constexpr int kRowsOfStretch = 2000;
// One call of searchOn thus covers up to 10,000 rows, and the caller gets control back in between.
constexpr int kStretchesAtOnce = 5;
}  // namespace

// Parts of a WHERE clause with their values.
struct TSearchList::Conditions {
  // Values are bound by place, so each part must bring as many values as it has question marks, in
  // the same order.
  QStringList parts;
  QVariantList values;

  void add(const QString& part, const QVariantList& with = {}) {
    parts += part;
    values += with;
  }
  void add(const Conditions& other) { add(other.parts.join(" AND "), other.values); }
  void addEqual(const QString& field, const QVariant& value) {
    // In SQL "= NULL" is never true.
    if (value.isNull())
      add(Dialect::quoted(field) + " IS NULL");
    else
      add(Dialect::quoted(field) + " = ?", {value});
  }
};

TSearchList::TSearchList(TMyDatabase& database, const SearchListInfo& info) : database_(database), info_(&info) {
  keys_ = *info.source ? QStringList{"DEVICENO", "DESCRIPTION"} : Schema::instance().table(info.table).key;
}

TSearchList::Conditions TSearchList::filter() const {
  Conditions conditions;
  if (*info_->condition) conditions.add(info_->condition);
  if (*info_->source) {
    // System and panel reach a source through its own parameters, in select().
    if (device_ > 0) conditions.addEqual("DEVICENO", device_);
    return conditions;
  }
  const QVariantList numbers{system_, panel_, info_->severalAtOnce ? 0 : device_};
  // The numbers go by place to the key fields and stop at the first 0: system 1, panel 0, device 5
  // narrows by system alone.
  for (qsizetype i = 0; i < std::min(numbers.size(), keys_.size()) && numbers[i].toInt() > 0; ++i)
    conditions.addEqual(keys_[i], numbers[i]);
  return conditions;
}

// The rows that equal a place in their first fields and lie beyond it in the next one. Nothing sorts before all values.
TSearchList::Conditions TSearchList::beyond(Direction direction, const QVariantList& from, qsizetype level) const {
  Conditions conditions;
  for (qsizetype i = 0; i < level; ++i) conditions.addEqual(keys_[i], from[i]);
  const QString field = Dialect::quoted(keys_[level]);
  const QVariant& value = from[level];
  // Null counts as the lowest value: forward from it come all the others, back from it nothing is
  // left. This has to agree with the order of the rows, or paging would skip or repeat some.
  if (direction == Direction::Forward)
    value.isNull() ? conditions.add(field + " IS NOT NULL") : conditions.add(field + " > ?", {value});
  else
    value.isNull() ? conditions.add("1 = 0") : conditions.add('(' + field + " < ? OR " + field + " IS NULL)", {value});
  return conditions;
}

QString TSearchList::order(Direction direction) const {
  QStringList fields;
  // Every field turns round together, so that Back is the exact reverse of Forward.
  for (const QString& field : keys_) fields += Dialect::quoted(field) + (direction == Direction::Back ? " DESC" : "");
  return " ORDER BY " + fields.join(", ");
}

// The rows may be asked further by a statement around them, in which they are %1.
Rows TSearchList::select(Direction direction, const Conditions& conditions, int count, const QString& around,
                         const QVariantList& aroundValues) const {
  const QString text = *info_->text ? info_->text : "''";
  QString sql = "SELECT " + Dialect::quoted(keys_) + ", " + text + R"( AS "NAME" FROM )" +
                (*info_->source ? info_->source : Dialect::quoted(Schema::tableName(info_->table))) + R"( "L")";
  if (!conditions.parts.isEmpty()) sql += " WHERE " + conditions.parts.join(" AND ");
  sql += order(direction);
  QVariantList values;
  // The source stands in FROM, so its placeholders come before those of WHERE; the ones of the
  // statement around come last.
  if (*info_->source) values = {system_, system_, panel_, panel_};
  // The limit is inside, so the statement around sees at most count rows.
  return database_.select(info_->table, around.arg(database_.limited(sql, count)),
                          values + conditions.values + aroundValues);
}

// One range of the index after the other: first the rest of the same panel, then the panels after it.
std::vector<TSearchList::Conditions> TSearchList::ranges(Direction direction, const QVariantList& from) const {
  if (from.isEmpty()) return {filter()};
  std::vector<Conditions> ranges;
  // From position 1, 2, 7 come three ranges: 1, 2 and beyond 7; 1 and beyond 2; beyond 1. The
  // filter is in each of them, so with system 1 set the last one is empty.
  for (qsizetype level = from.size(); level-- > 0;) {
    ranges.push_back(filter());
    ranges.back().add(beyond(direction, from, level));
  }
  return ranges;
}

SearchRows TSearchList::read(Direction direction, const QVariantList& from, int count) const {
  SearchRows found;
  for (const Conditions& range : ranges(direction, from)) {
    if (int(found.size()) >= count) break;
    for (const Row& row : select(direction, range, count - int(found.size()))) found.push_back(searchRow(row));
  }
  // Back reads the nearest row first; callers get the page in list order all the same.
  if (direction == Direction::Back) std::reverse(found.begin(), found.end());
  return found;
}

bool TSearchList::searchOn(Search& search) const {
  for (int i = 0; i < kStretchesAtOnce; ++i)
    if (!searchStretch(search)) return false;
  return true;
}

bool TSearchList::searchStretch(Search& search) const {
  const TextMatch wanted(R"(COALESCE("NAME", ''))", TextMatch::Where::AtStart, search.start);
  const QString stretch = R"(SELECT * FROM (%1) "S")";
  const Direction direction = search.direction;
  const QString firstMatch = database_.limited(stretch + " WHERE " + wanted.condition + order(direction), 1);
  // Turning the order of the stretch round puts its far end first, which is where the next stretch
  // begins.
  const QString lastRow =
      database_.limited(stretch + order(direction == Direction::Back ? Direction::Forward : Direction::Back), 1);
  for (const Conditions& range : ranges(direction, search.from)) {
    const Rows last = select(direction, range, kRowsOfStretch, lastRow);
    // No last row means that this range is used up, so the next one is tried.
    if (last.empty()) continue;
    const Rows match = select(direction, range, kRowsOfStretch, firstMatch, wanted.values);
    if (!match.empty()) search.found = searchRow(match.front());
    search.from = searchRow(last.front()).position;
    // One stretch for each call. After a miss the search goes on behind the stretch's last row,
    // from which the ranges are made anew.
    return match.empty();
  }
  return false;
}

SearchRow TSearchList::searchRow(const Row& row) const {
  SearchRow found{.system = row.integer("SYSTEMNO", system_),
                  .panel = row.integer("DROVANTEERNO", *info_->source ? panel_ : 0),
                  .device = row.integer("DEVICENO"),
                  .subDevice = row.integer("SUBDEVICENO"),
                  .name = row.text("NAME")};
  // In the order of keys_, as beyond() compares the two by place.
  for (const QString& field : keys_) found.position += row.value(field);

  const bool hasPanel = *info_->source || keys_.contains("DROVANTEERNO");
  QString key = QString::number(found.system);
  if (hasPanel && info_->panelInText) key += '.' + QString::number(found.panel);
  if (!hasPanel && keys_.contains("DEVICENO")) key += ". ";
  if (keys_.contains("DEVICENO")) key += (info_->panelInText ? "." : ". ") + QString::number(found.device);
  if (keys_.contains("SUBDEVICENO")) key += '.' + QString::number(found.subDevice);
  // System 1, panel 2, device 15 gives "1.2.15", filled up to 8 characters so that the names line
  // up. A longer key isn't cut here.
  key = key.leftJustified(keys_.contains("SUBDEVICENO") ? 10 : 8);
  found.description = (*info_->text ? key + " - " + found.name : key).left(kDescriptionWidth);
  return found;
}
