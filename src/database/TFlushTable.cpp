/*
 * Walks through a table by asking for the rows past a remembered place, never by a cursor held
 * open in the database. Moves build a Condition, read() makes a limited SELECT of it, and take()
 * or standOn() put the cursor on a row found. place_, row_ and loaded_ belong together: the place
 * in the order, the row as shown and the row as stored. Edits gather in row_ until post() compares
 * it with loaded_. page_ holds rows fetched ahead for single steps and is dropped when the place,
 * the fields or the data change.
 */
#include "database/TFlushTable.h"

#include <algorithm>

#include "database/TMyDatabase.h"
#include "database/engines/Dialect.h"

namespace {

constexpr int kLargestPage = 64;

// An empty list stands for all names, as fields_ does before setFields().
bool contains(const QStringList& names, const QString& name) {
  return names.isEmpty() || names.contains(name);
}

QVariantList values(const Row& row, const QStringList& fields) {
  QVariantList found;
  for (const QString& field : fields) found += row.value(field);
  return found;
}

}  // namespace

// The parts are joined by AND, and the values are bound to their question marks in order. Whoever
// adds a part with a question mark has to add its value at the same point.
struct TFlushTable::Condition {
  QStringList parts;
  QVariantList values;

  // In SQL a comparison with "= NULL" is true for no row, so an empty value needs its own test.
  Condition& equal(const QString& field, const QVariant& value) {
    return value.isNull() ? add(field, " IS NULL") : add(field, " = ?", value);
  }
  Condition& add(const QString& field, const char* comparison) {
    parts += Dialect::quoted(field) + comparison;
    return *this;
  }
  Condition& add(const QString& field, const char* comparison, const QVariant& value) {
    values += value;
    return add(field, comparison);
  }
};

TFlushTable::TFlushTable(TMyDatabase& database, const QString& table, const QStringList& order)
    : database_(database), table_(Schema::instance().table(table)), order_(order) {
  // With the whole key in the order no two rows share a place, so beyond() neither skips nor
  // repeats one.
  for (const QString& field : table_.key)
    if (!order_.contains(field)) order_ += field;
}

void TFlushTable::setRange(const QVariantList& equal) {
  equal_ = fitted(equal);
  interval_.reset();
  leave();
}

void TFlushTable::setRange(const QVariantList& equal, const QVariant& from, const QVariant& to) {
  // First, because it clears the interval. The values have to leave at least one field of the
  // order over, which the interval then limits.
  setRange(equal);
  const FieldSchema& field = *table_.field(order_.at(equal.size()));
  interval_ = {Dialect::fitted(field, from), Dialect::fitted(field, to)};
}

void TFlushTable::setFilter(const QString& condition, const QVariantList& values) {
  filter_ = condition;
  filterValues_ = values;
  leave();
}

void TFlushTable::setFields(const QStringList& fields) {
  fields_ = fields;
  // standOn() takes the place from the row read, and post() and remove() take the key from it, so
  // these fields can't be left out.
  if (!fields.isEmpty())
    for (const QString& field : order_)
      if (!fields_.contains(field)) fields_ += field;
  page_.clear();
}

void TFlushTable::leave() {
  place_.clear();
  row_.reset();
  loaded_ = {};
  mode_ = Mode::Browse;
  page_.clear();
}

QVariantList TFlushTable::fitted(const QVariantList& values) const {
  if (values.size() > order_.size())
    throw DatabaseError(DatabaseError::Kind::Other, table_.name + " has no order of so many fields");
  QVariantList fitting;
  for (qsizetype i = 0; i < values.size(); ++i) fitting += Dialect::fitted(*table_.field(order_[i]), values[i]);
  return fitting;
}

TFlushTable::Condition TFlushTable::range(const std::optional<Interval>& interval) const {
  Condition condition;
  for (qsizetype i = 0; i < equal_.size(); ++i) condition.equal(order_[i], equal_[i]);
  if (interval) {
    const QString& field = order_[equal_.size()];
    const auto& [from, to] = *interval;
    if (!from.isNull()) condition.add(field, " >= ?", from);
    if (!to.isNull()) condition.add(field, " <= ?", to);
    // An interval without limits still holds only rows with a value, as "<=" and ">=" leave out
    // empty ones by themselves.
    if (from.isNull() && to.isNull()) condition.add(field, " IS NOT NULL");
  }
  // The parentheses keep an OR in the filter from undoing the conditions before it.
  if (!filter_.isEmpty()) condition.parts += '(' + filter_ + ')';
  condition.values += filterValues_;
  return condition;
}

bool TFlushTable::isWithinInterval(const QVariant& value) const {
  const auto& [from, to] = *interval_;
  // Values that can't be put in order with a limit fail both comparisons and count as outside.
  return !value.isNull() && (from.isNull() || QVariant::compare(value, from) >= 0) &&
         (to.isNull() || QVariant::compare(to, value) >= 0);
}

Rows TFlushTable::read(const Condition& condition, Direction direction, int count) {
  QStringList columns, order;
  for (const FieldSchema& field : table_.fields)
    if (contains(fields_, field.name)) columns += field.name;
  // Backward turns round each field, so that it gives exactly the forward order reversed. A
  // limited read then returns the nearest rows first.
  for (const QString& field : order_)
    order += Dialect::quoted(field) + (direction == Direction::Forward ? "" : " DESC");
  const QString where = condition.parts.isEmpty() ? QString() : " WHERE " + condition.parts.join(" AND ");
  return database_.select(table_.name,
                          database_.limited("SELECT " + Dialect::quoted(columns) + " FROM " +
                                                Dialect::quoted(table_.name) + where + " ORDER BY " + order.join(", "),
                                            count),
                          condition.values);
}

// The rows past a place. They differ from it first in the last field, then in the one before, and so on: one query for
// each, which an index answers without looking at any other row. An empty field comes before all values.
Rows TFlushTable::beyond(const QVariantList& place, Direction direction, int count) {
  // Of a place within the interval only the limit ahead is asked. With the other one too, SQLite would begin there, or
  // go by another index, and pass all rows up to the place once more.
  std::optional<Interval> ahead = interval_;
  const bool isWithin = interval_ && isWithinInterval(place.value(equal_.size()));
  // The limit behind is cleared: "from" when going forward, "to" when going backward.
  if (isWithin) (direction == Direction::Forward ? ahead->first : ahead->second).clear();
  Rows found;
  const auto append = [&](const Condition& condition) {
    // The queries run from the nearest rows to the farthest, so the later ones are spared once
    // there are enough.
    if (int(found.size()) == count) return;
    Rows more = read(condition, direction, count - int(found.size()));
    std::move(more.begin(), more.end(), std::back_inserter(found));
  };
  // With the first field fixed at 3 and the place 3, 5, 7, going forward asks for 3, 5 and over 7,
  // then for 3 and over 5. It stops before the fixed field. A place may also hold fewer values
  // than the order, as from findNearest().
  for (qsizetype differing = place.size() - 1; differing >= equal_.size(); --differing) {
    // When a later field differs, the interval's field is set equal to the place's value below.
    // That value is known to be within, so the interval needn't be asked again.
    Condition same = range(isWithin && differing > equal_.size() ? std::nullopt : ahead);
    for (qsizetype i = equal_.size(); i < differing; ++i) same.equal(order_[i], place[i]);
    const QString& field = order_[differing];
    const QVariant& value = place[differing];
    if (direction == Direction::Forward) {
      // Going forward from an empty field, all rows with a value follow. Going backward, nothing
      // comes before an empty field, and the empty ones come last, after all smaller values.
      append(value.isNull() ? Condition(same).add(field, " IS NOT NULL") : Condition(same).add(field, " > ?", value));
    } else if (!value.isNull()) {
      append(Condition(same).add(field, " < ?", value));
      if (!table_.isKey(field)) append(Condition(same).add(field, " IS NULL"));
    }
  }
  return found;
}

bool TFlushTable::take(const Rows& rows) {
  // Nothing is changed when there is no row, which is how a failed move leaves the cursor where it
  // was.
  if (rows.empty()) return false;
  standOn(rows.front());
  page_.clear();
  return true;
}

// Leaves page_ alone, since the single step calls it with a row of that page. Unposted changes are
// dropped here.
void TFlushTable::standOn(const Row& row) {
  place_ = values(row, order_);
  row_ = loaded_ = row;
  mode_ = Mode::Browse;
}

bool TFlushTable::first() {
  return take(read(range(interval_), Direction::Forward, 1));
}

bool TFlushTable::last() {
  return take(read(range(interval_), Direction::Backward, 1));
}

bool TFlushTable::next() {
  return place_.isEmpty() ? first() : move(Direction::Forward);
}

bool TFlushTable::prior() {
  return place_.isEmpty() ? last() : move(Direction::Backward);
}

bool TFlushTable::move(Direction direction) {
  // Rows fetched ahead are good for the same direction and an unchanged database version.
  const bool isWalk = !page_.empty() && pageDirection_ == direction && pageVersion_ == database_.version();
  if (!isWalk || taken_ == page_.size()) {
    // Steps in a row fetch 1, then 8, then 64 rows, and 64 from then on. A single step thus reads
    // no more than it needs. At the end the page is empty, so another try starts again with 1.
    pageSize_ = isWalk ? std::min(pageSize_ * 8, kLargestPage) : 1;
    pageDirection_ = direction;
    pageVersion_ = database_.version();
    taken_ = 0;
    page_ = beyond(place_, direction, pageSize_);
  }
  if (page_.empty()) return false;
  standOn(page_[taken_++]);
  return true;
}

Rows TFlushTable::move(Direction direction, int count) {
  Rows rows = past(direction, count);
  if (rows.empty()) return rows;
  // The last one is the farthest in the direction of the move, going backward too.
  standOn(rows.back());
  page_.clear();
  return rows;
}

bool TFlushTable::find(const QVariantList& wanted) {
  const QVariantList values = fitted(wanted);
  // Range and filter hold here too: a row outside them isn't found.
  Condition condition = range(interval_);
  for (qsizetype i = 0; i < values.size(); ++i) condition.equal(order_[i], values[i]);
  return take(read(condition, Direction::Forward, 1));
}

bool TFlushTable::findNearest(const QVariantList& wanted) {
  // Tried in this order, each only when the one before found nothing. The last row answers when
  // all rows lie before the values.
  return find(wanted) || take(beyond(fitted(wanted), Direction::Forward, 1)) || last();
}

Rows TFlushTable::past(Direction direction, int count) {
  return place_.isEmpty() ? read(range(interval_), direction, count) : beyond(place_, direction, count);
}

const Row& TFlushTable::row() const {
  static const Row nothing;
  return row_ ? *row_ : nothing;
}

void TFlushTable::edit() {
  // A second call keeps the changes made so far, and a new row stays a new one.
  if (mode_ != Mode::Browse) return;
  if (!row_) throw DatabaseError(DatabaseError::Kind::Other, table_.name + ": there is no record to edit");
  mode_ = Mode::Edit;
}

void TFlushTable::insert(const Row& values) {
  // place_ and loaded_ stay those of the row stood on, so that cancel() can go back to it.
  row_ = values;
  mode_ = Mode::Insert;
}

void TFlushTable::set(const QString& field, const QVariant& value) {
  if (mode_ == Mode::Browse) edit();
  row_->set(field, value);
}

void TFlushTable::post() {
  if (mode_ == Mode::Browse) return;
  if (mode_ == Mode::Insert) {
    database_.insert(table_.name, *row_);
  } else {
    Row changes;
    // A field that wasn't loaded counts as changed, as there is nothing to compare it with.
    for (const auto& [field, value] : *row_)
      if (!loaded_.has(field) || loaded_.value(field) != value) changes.set(field, value);
    // The key as it was loaded finds the record even when a key field is among the changes. When
    // this throws, the mode and the changes stay, so the caller can still cancel().
    if (!database_.update(table_.name, values(loaded_, table_.key), changes))
      throw DatabaseError(DatabaseError::Kind::Other, "The record was deleted meanwhile");
  }
  // As it is stored now, with texts cut to their width.
  if (const auto written = stored(values(*row_, table_.key))) standOn(*written);
  page_.clear();
}

void TFlushTable::cancel() {
  if (place_.isEmpty())
    row_.reset();
  else
    row_ = loaded_;
  mode_ = Mode::Browse;
}

void TFlushTable::remove() {
  // Asked before cancel(), which ends the insert mode. A new row that was never posted is just
  // dropped.
  const bool isStored = mode_ != Mode::Insert && row_;
  cancel();
  if (!isStored) return;
  database_.remove(table_.name, values(loaded_, table_.key));
  closeGap();
}

void TFlushTable::closeGap() {
  // place_ still has the values of the row that is gone, and the rows past them can be found
  // without it.
  if (take(beyond(place_, Direction::Forward, 1)) || last()) return;
  leave();
}

std::optional<Row> TFlushTable::stored(const QVariantList& key) {
  // Read with the same fields as loaded_, or isChangedElsewhere() would see a difference in any
  // row. Range and filter aren't applied.
  if (fields_.isEmpty()) return database_.find(table_.name, key);
  Condition condition;
  for (qsizetype i = 0; i < key.size(); ++i) condition.equal(table_.key[i], key[i]);
  Rows found = read(condition, Direction::Forward, 1);
  if (found.empty()) return std::nullopt;
  return std::move(found.front());
}

// Unposted changes are lost, whether the row is still there or not.
void TFlushTable::refresh() {
  if (place_.isEmpty()) return leave();
  page_.clear();
  if (const auto now = stored(values(loaded_, table_.key)))
    standOn(*now);
  else
    closeGap();
}

bool TFlushTable::isChangedElsewhere() {
  // A deleted row gives nothing, which differs from the loaded one and so counts as changed.
  return !place_.isEmpty() && stored(values(loaded_, table_.key)) != std::optional(loaded_);
}
