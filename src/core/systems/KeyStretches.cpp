/*
 * Cuts the rows of one place in a table into stretches along the key, each a condition with its
 * values. next() starts behind passed_, looks up the key that ends the stretch and bounds it
 * there; it doesn't move passed_ itself. Stretches are bounded by keys, not by row numbers, so 450
 * small rows give 200, 200 and 50.
 */
#include "core/systems/KeyStretches.h"

#include "core/systems/PlaceSource.h"
#include "database/TMyDatabase.h"
#include "database/engines/Dialect.h"

namespace {

constexpr int kSmallRows = 200;
constexpr int kRowsWithPictures = 25;

int rowsOfStretch(const TableSchema& table) {
  return mayHoldPictures(table) ? kRowsWithPictures : kSmallRows;
}

QString panelField(const TableSchema& table) {
  return table.field("DROVANO") ? "DROVANO" : "DROVANTEERNO";
}

}  // namespace

KeyStretches::KeyStretches(TMyDatabase& database, const TableSchema& table, const Place& place, int keyFields)
    : database_(database), table_(table), place_(place) {
  fixed_ = table.key.first(place.isPanel() && table.key.value(1) == panelField(table) ? 2 : 1);
  // Where keyFields stops short of the whole key, rows that share the last running key all fall
  // into one stretch, which can then exceed its count.
  running_ = table.key.mid(0, keyFields).mid(fixed_.size());
}

// The first field stands by itself once more, so that the index serves.
void KeyStretches::addBound(Stretch& stretch, const QVariantList& key, const QString& strictly, bool orEqual) const {
  // For the key (5, 7) of A and B and ">" this adds: A >= 5 AND (A > 5 OR A = 5 AND B > 7). The
  // values must follow in the order of the question marks: 5, 5, 5, 7.
  if (key.isEmpty()) return;
  stretch.where += QString(R"( AND "%1" %2= ? AND )").arg(running_.first(), strictly);
  stretch.values += key.first();
  for (qsizetype i = 0; i + 1 < key.size(); ++i) {
    stretch.where += QString(R"(("%1" %2 ? OR "%1" = ? AND )").arg(running_[i], strictly);
    stretch.values += {key[i], key[i]};
  }
  stretch.where += QString(R"("%1" %2%3 ?)").arg(running_[key.size() - 1], strictly, orEqual ? "=" : "");
  stretch.where += QString(key.size() - 1, ')');
  stretch.values += key.last();
}

KeyStretches::Stretch KeyStretches::rest() const {
  Stretch stretch{.where = '"' + fixed_.join(R"(" = ? AND ")") + R"(" = ?)",
                  .values = place_.key().first(fixed_.size())};
  addBound(stretch, passed_, ">", false);
  return stretch;
}

std::optional<KeyStretches::Stretch> KeyStretches::next() const {
  if (running_.isEmpty() && !passed_.isEmpty()) return std::nullopt;
  Stretch stretch = rest();
  if (running_.isEmpty()) {  // there is one row at most
    stretch.lastKey = stretch.values;
    return stretch;
  }
  const QString keys =
      QString("SELECT %1 FROM %2 WHERE %3 ORDER BY %4")
          .arg(Dialect::quoted(running_), Dialect::quoted(table_.name), stretch.where, Dialect::quoted(table_.key));
  // The inner query takes the next rows in key order; turned round, its first row holds the last
  // key, even when fewer rows are left.
  const QString backwards = QString(R"(SELECT * FROM (%1) "KEYS" ORDER BY "%2" DESC)")
                                .arg(database_.limited(keys, rowsOfStretch(table_)), running_.join(R"(" DESC, ")"));
  const Rows last = database_.select(table_.name, database_.limited(backwards, 1), stretch.values);
  if (last.empty()) return std::nullopt;
  for (const auto& [field, value] : last.front()) stretch.lastKey += value;
  addBound(stretch, stretch.lastKey, "<", true);
  // The panel isn't in the fixed part here, so the end was counted over the rows of all panels. A
  // stretch may therefore hold few rows of this panel or none, and that doesn't mean the end.
  if (place_.isPanel() && fixed_.size() == 1) {  // "+ 0" keeps the engine to the key's index
    stretch.where += QString(R"( AND "%1" + 0 = ?)").arg(panelField(table_));
    stretch.values += place_.panel;
  }
  return stretch;
}
