/*
 * Compares the tables of an embedded database with the schema at three moments, each time through
 * checkTable. Before the update, examineTables turns the differences into findings, which decide
 * what is remade. While it runs, VerifyTable mends the indexes of a single table and reports
 * anything worse. At the end verifyUpdated mends nothing: an index out of date is an error there,
 * as is a row without its master.
 */
#include "dbupgrader/embedded/Verification.h"

#include "database/TMyDatabase.h"
#include "database/engines/SqliteDialect.h"
#include "database/repair/TableCheck.h"
#include "dbupgrader/run/UpdateContext.h"

namespace {

QStringList firstColumn(const QList<QVariantList>& rows) {
  QStringList texts;
  for (const QVariantList& row : rows) texts += row.first().toString();
  return texts;
}

QString verifying(const QString& table) {
  return QString("Verifying [%1] integrity..").arg(table);
}

// Level 2 is told for damage, level 1 for what can be mended, such as indexes that are out of
// date.
QString corrupt(const QString& table, int level) {
  return QString("Table [%1] Corrupt: (level%2)").arg(table).arg(level);
}

// A former name counts only while the new one isn't there, and no table of today bears it.
QString storedNameOf(const TableSchema& table, const QStringList& stored, const Mapping& mapping) {
  // The name comes back in the spelling of the database, so "Config" is found for CONFIG but stays
  // "Config".
  for (const QString& name : stored)
    if (name.toUpper() == table.name) return name;
  for (const QString& name : stored)
    if (mapping.table(name) == table.name && !Schema::instance().find(name)) return name;
  return {};
}

// Indexes that SQLite makes itself for keys have no SQL text, so the query passes over them. A
// table stored under another name yields nothing here, which does no harm, as it is made anew
// anyway.
QStringList undeclaredIndexes(QSqlDatabase& database, const TableSchema& table) {
  QStringList names = firstColumn(SqliteDialect::ask(
      database, R"(SELECT "name" FROM sqlite_schema WHERE "type" = 'index' AND "tbl_name" = ? AND "sql" > '')",
      {table.name}));
  for (const IndexSchema& index : table.indexes) names.removeAll(table.name + '_' + index.name);
  return names;
}

// Nothing when its pages are damaged.
std::optional<TableFinding> examine(UpdateContext& context, QSqlDatabase& database, const TableSchema& table,
                                    const QString& storedName) {
  // A table that is missing is a finding and no damage. Its empty stored name keeps needsNewTable
  // false, as there are no rows to carry over.
  if (storedName.isEmpty()) return TableFinding{.table = &table, .isAsDeclared = false};
  context.ShowStatus(verifying(storedName));
  // The check looks a table up by its name, so a renamed one is checked under the name it still
  // has.
  TableSchema asStored = table;
  asStored.name = storedName;
  const TableCheck check = checkTable(database, asStored);
  if (!check.damage.isEmpty()) {
    context.errorLine(corrupt(storedName, 2) + ' ' + check.damage.first().simplified().left(200));
    return std::nullopt;
  }
  if (!check.messages.isEmpty()) context.ShowStatus(corrupt(storedName, 1));
  // The names are compared with their case, so a table that differs only in spelling is also made
  // anew.
  return TableFinding{.table = &table,
                      .storedName = storedName,
                      .isAsDeclared = check.isAsDeclared && storedName == table.name,
                      .indexesToMake = check.indexes,
                      .indexesToDrop = undeclaredIndexes(database, table)};
}

void refuseUnlessSound(const TableSchema& table, const TableCheck& check) {
  if (check.isMissing || !check.isAsDeclared) throw UpdateError(table.name + " hasn't the structure of this version.");
  if (!check.damage.isEmpty()) throw UpdateError(corrupt(table.name, 2) + ' ' + check.damage.first());
}

}  // namespace

Findings examineTables(UpdateContext& context, QSqlDatabase& database) {
  const QStringList stored =
      firstColumn(SqliteDialect::ask(database, R"(SELECT "name" FROM sqlite_schema WHERE "type" = 'table')"));
  const auto& tables = Schema::instance().tables();
  Findings findings;
  for (qint64 done = 0; const TableSchema& table : tables) {
    context.showStep(done, qint64(tables.size()));
    // The examination takes the first quarter: with 40 tables, the eleventh shows 25 * 10 / 40 = 6
    // percent. The count goes up here, after showStep has used it.
    context.showOverall(int(25 * done++ / qint64(tables.size())));
    if (const auto finding = examine(context, database, table, storedNameOf(table, stored, context.mapping)))
      findings.push_back(*finding);
  }
  // A damaged table leaves no finding, so a shortfall means damage. It is thrown after the loop,
  // so that every damaged table has got its error line by then.
  if (findings.size() < tables.size()) throw DatabaseError(DatabaseError::Kind::Damaged, "The database is damaged.");
  return findings;
}

void VerifyTable(UpdateContext& context, TMyDatabase& database, const TableSchema& table) {
  context.ShowStatus(verifying(table.name));
  context.attempt("ERROR(15) : ", [&] {
    const TableCheck check = checkTable(database, table);
    // Comes before the indexes, since remaking one is no use on a table of the wrong structure or
    // with damaged pages.
    refuseUnlessSound(table, check);
    CheckSecondaryIndexes(context, database, table, check.indexes);
  });
}

void CheckSecondaryIndexes(UpdateContext& context, TMyDatabase& database, const TableSchema& table,
                           const QStringList& outOfDate) {
  context.ShowStatus("Checking Secondary Index's on " + table.name);
  if (outOfDate.isEmpty()) return context.ShowStatus("Secondary Index's on " + table.name + " ok");
  // Nothing is caught here. When VerifyTable is the caller, a failure becomes an error line of its
  // attempt.
  for (const QString& index : outOfDate) remakeIndex(database, table, index);
  context.ShowStatus("Re-Build Secondary Index's on " + table.name + " Complete");
}

void verifyUpdated(UpdateContext& context, TMyDatabase& database) {
  context.ShowStatus("Verifying the updated database...");
  const auto& tables = Schema::instance().tables();
  for (qint64 done = 0; const TableSchema& table : tables) {
    context.showStep(done++, qint64(tables.size()));
    // Each table has an attempt of its own, so one that fails doesn't hide what is wrong with the
    // next.
    context.attempt("ERROR(15) : ", [&] {
      const TableCheck check = checkTable(database, table);
      refuseUnlessSound(table, check);
      if (!check.indexes.isEmpty()) throw UpdateError(corrupt(table.name, 1));
      if (!SqliteDialect::ask(database.connection(), "SELECT 1 FROM pragma_foreign_key_check(?) LIMIT 1", {table.name})
               .isEmpty())
        throw UpdateError(table.name + " has rows that its master table doesn't know.");
    });
  }
}
