/*
 * Queues rows that many panels need and writes them with statements that each cover up to 64
 * panels. without() finds the panels that lack a row, add(), setAnew() and addEach() queue one for
 * them, and write() or writeInSteps() stores what is queued. Both come down to the write() for a
 * range of panel numbers, one transaction in which each queued row goes through insert(), after an
 * update() if it is to be set anew. The INSERT tests the key itself, so a row that is there
 * already isn't added again.
 */
#include "core/work/defaults/PanelFilling.h"

#include <QTimer>
#include <algorithm>
#include <set>

#include "core/site/Failures.h"
#include "core/site/TDataModule1.h"
#include "database/engines/Dialect.h"

namespace {

constexpr size_t kRowsOfStep = 4096;
constexpr int kPanelsOfStatement = 64;

// Pieces of SQL, one for each field, and their parameters.
struct Terms {
  QStringList sql;
  QVariantList values;
};

// %1 stands for the field; a field with nothing has the second form, and no parameter.
Terms termsOf(const TMyDatabase& database, const TableSchema& table, const Row& row, const QString& withValue,
              const QString& withNothing) {
  // The values stand in the order of the pieces, so pieces joined in their order fit the
  // parameters. Whether a field has nothing is judged by its stored form.
  Terms terms;
  for (const auto& [name, value] : row) {
    const QVariant stored = database.dialect().toStored(*table.field(name), value);
    terms.sql += QString(stored.isNull() ? withNothing : withValue).replace("%1", Dialect::quoted(name));
    if (!stored.isNull()) terms.values += stored;
  }
  return terms;
}

// Each piece starts with AND, so it needs a condition before it. Nothing is compared by IS NULL,
// since = NULL is true for no row.
Terms matching(const TMyDatabase& database, const TableSchema& table, const Row& row) {
  return termsOf(database, table, row, " AND %1 = ?", " AND %1 IS NULL");
}

// A condition on the panel D.
Terms lacking(const TMyDatabase& database, const TableSchema& table, const Row& row, const QString& more = {}) {
  // The fields have no prefix; within the subquery they mean T, the inner table. What is in more
  // brings no parameters.
  const Terms same = matching(database, table, row);
  return {{QString(R"(NOT EXISTS (SELECT 1 FROM %1 "T" WHERE "T"."SYSTEMNO" = "D"."SYSTEMNO" AND
                      "T"."DROVANTEERNO" = "D"."DROVANTEERNO"%2))")
               .arg(Dialect::quoted(table.name), same.sql.join("") + more)},
          same.values};
}

QString ofPanels() {
  return R"( WHERE "SYSTEMNO" = ? AND "DROVANTEERNO" IN ()" + QStringList(kPanelsOfStatement, "?").join(", ") + ')';
}

Row keyOf(const TableSchema& table, const Row& values) {
  Row key;
  for (const auto& [name, value] : values)
    if (table.isKey(name)) key.set(name, value);
  return key;
}

}  // namespace

PanelFilling::PanelFilling(TDataModule1& site) : site_(site), system_(site.system()) {}

PanelFilling::Panels PanelFilling::without(const QString& table, const Row& values, PanelModelSet models) const {
  const Terms lacks = lacking(site_.database, Schema::instance().table(table), values);
  const QString sql = R"(SELECT "DROVANTEERNO" FROM "DROVA" "D" WHERE "SYSTEMNO" = ? AND )" + lacks.sql.front();
  Panels panels;
  for (const Row& row : site_.database.select("DROVA", sql, QVariantList{system_} + lacks.values))
    if (const int panel = row.integer("DROVANTEERNO"); models.testFlag(site_.model(panel))) panels.push_back(panel);
  // write() finds its range by binary search, which needs the numbers in order.
  std::ranges::sort(panels);
  return panels;
}

void PanelFilling::add(const QString& table, const Row& values, const Panels& panels) {
  if (!panels.empty()) wanted_.push_back({table, values, panels});
}

void PanelFilling::setAnew(const QString& table, const Row& values, const Panels& panels) {
  if (!panels.empty()) wanted_.push_back({table, values, panels, true});
}

void PanelFilling::addEach(const QString& table, const Row& values, NumberRange numbers, const Panels& panels) {
  if (!panels.empty() && numbers.first <= numbers.last) wanted_.push_back({table, values, panels, false, numbers});
}

void PanelFilling::write() const {
  if (!wanted_.empty()) write(0, INT_MAX);
}

void PanelFilling::writeInSteps() const {
  // Steps from the event loop would come after the caller's transaction has ended, so all is
  // written now.
  if (wanted_.empty() || site_.database.InTransaction()) return write();
  writeSteps(allPanels());
}

PanelFilling::Panels PanelFilling::allPanels() const {
  std::set<int> all;
  for (const Wanted& wanted : wanted_) all.insert(wanted.panels.begin(), wanted.panels.end());
  return {all.begin(), all.end()};
}

// What a failed step leaves undone is filled in the next time.
void PanelFilling::writeSteps(Panels left) const {
  // Counts as if each panel got all queued rows. Ten single rows and one with the numbers 1 to 100
  // make 110, so a step takes 4096 / 110 = 37 panels. Above 4096 rows the division gives 0, and
  // the clamp still lets one panel through.
  size_t rowsOfPanel = 0;
  for (const Wanted& wanted : wanted_)
    rowsOfPanel += wanted.numbers ? wanted.numbers->last - wanted.numbers->first + 1 : 1;
  const size_t count = std::clamp(kRowsOfStep / rowsOfPanel, size_t(1), left.size());
  write(left.front(), left[count - 1]);
  left.erase(left.begin(), left.begin() + long(count));
  if (left.empty()) return;
  // The copy of this object keeps the rows alive after the caller's is gone, and the timer does
  // nothing once site_.refresh is destroyed. The first step throws to the caller; the later ones
  // have none, so their error is told here.
  QTimer::singleShot(1, &site_.refresh, [filling = *this, left] {
    try {
      filling.writeSteps(left);
    } catch (const DatabaseError& error) {
      tellFailure(filling.site_.shell, error);
    }
  });
}

void PanelFilling::write(int firstPanel, int lastPanel) const {
  Transaction transaction(site_.database);
  for (const Wanted& wanted : wanted_) {
    const auto end = std::ranges::upper_bound(wanted.panels, lastPanel);
    for (auto next = std::ranges::lower_bound(wanted.panels, firstPanel); next != end;) {
      // Of 70 panels, the first round takes 64 and the second 6, with the last one repeated 58
      // times; in an IN list the repeats change nothing.
      QVariantList panels;
      while (next != end && panels.size() < kPanelsOfStatement) panels += *next++;
      panels.resize(kPanelsOfStatement, QVariant(panels.back()));  // so that one prepared statement serves
      // Before the insert, so that only rows that were there are updated, not those just added.
      if (wanted.isSetAnew) update(wanted, panels);
      insert(wanted, panels);
    }
  }
  transaction.commit();
}

void PanelFilling::update(const Wanted& wanted, const QVariantList& panels) const {
  const TableSchema& table = Schema::instance().table(wanted.table);
  const Terms settings = termsOf(site_.database, table, wanted.values, "%1 = ?", "%1 = NULL");
  const Terms same = matching(site_.database, table, keyOf(table, wanted.values));
  site_.database.execute(
      table.name,
      "UPDATE " + Dialect::quoted(table.name) + " SET " + settings.sql.join(", ") + ofPanels() + same.sql.join(""),
      settings.values + QVariantList{system_} + panels + same.values);
}

// D has each panel once, or once with each number N.
void PanelFilling::insert(const Wanted& wanted, const QVariantList& panels) const {
  const TableSchema& table = Schema::instance().table(wanted.table);
  const NumberRange numbers = wanted.numbers.value_or(NumberRange());
  const QString source = QString(R"(WITH RECURSIVE "D"("SYSTEMNO", "DROVANTEERNO", "N") AS
                                    (SELECT "SYSTEMNO", "DROVANTEERNO", %1 FROM "DROVA"%2 UNION ALL
                                     SELECT "SYSTEMNO", "DROVANTEERNO", "N" + 1 FROM "D" WHERE "N" < %3))")
                             .arg(QString::number(numbers.first), ofPanels(), QString::number(numbers.last));
  // A field with nothing isn't named in the INSERT, so it gets the column's default.
  const Terms fields = termsOf(site_.database, table, wanted.values, ", %1", "");
  QString columns = fields.sql.join("");
  QString values = QString(", ?").repeated(fields.values.size());
  QString sameNumber;
  // The number goes into the last field of the key, and a row counts as lacking when none has the
  // rest of the key and this number.
  if (wanted.numbers) {
    columns += ", " + Dialect::quoted(table.key.back());
    values += R"(, "N")";
    sameNumber = " AND " + Dialect::quoted(table.key.back()) + R"( = "D"."N")";
  }
  const Terms lacks = lacking(site_.database, table, keyOf(table, wanted.values), sameNumber);
  site_.database.execute(table.name,
                         QString(R"(INSERT INTO %1 ("SYSTEMNO", "DROVANTEERNO"%2) %3
                                    SELECT "SYSTEMNO", "DROVANTEERNO"%4 FROM "D" WHERE %5)")
                             .arg(Dialect::quoted(table.name), columns, source, values, lacks.sql.front()),
                         QVariantList{system_} + panels + fields.values + lacks.values);
}
