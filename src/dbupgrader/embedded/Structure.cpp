/*
 * Gives the tables of the embedded database the structure of today's schema, one finding after
 * another. A missing table is made with its shipped rows, one with other fields is copied into a
 * new table, and where only indexes differ those alone are changed. For a copy the old table steps
 * aside under another name, its fields are paired with today's, and it is dropped once its rows
 * are across. A success is shown only when the attempt reports one.
 */
#include "dbupgrader/embedded/Structure.h"

#include "database/CreateDatabase.h"
#include "database/TMyDatabase.h"
#include "database/engines/SqliteDialect.h"
#include "dbupgrader/run/UpdateContext.h"

namespace {

// There is one such name for all tables, so only one can be aside at a time. The copy drops it
// again before it commits.
const QString kAside = "_temp";

// Which stored field fills which of today's.
struct FieldPairs {
  // The first two lists run side by side: from[i] fills to[i]. A field in dropped has no place
  // today.
  QStringList from, to, dropped;
};

// Fields that kept their name get their places first, and a renamed one only takes a place that is
// still free. If CODE and OLD_CODE are both stored and the mapping turns OLD_CODE into CODE, then
// CODE fills CODE and OLD_CODE is dropped. Of two old fields with the same new name the first one
// wins.
FieldPairs pairFields(TMyDatabase& database, const TableSchema& table, const Mapping& mapping) {
  FieldPairs pairs;
  QStringList others;
  for (const QVariantList& row :
       SqliteDialect::ask(database.connection(), R"(SELECT "name" FROM pragma_table_info(?))", {kAside})) {
    const QString name = row.first().toString().toUpper();
    (table.field(name) ? pairs.from : others) += name;
  }
  pairs.to = pairs.from;
  for (const QString& name : others) {
    const QString renamed = mapping.field(table.name, name);
    if (table.field(renamed) && !pairs.to.contains(renamed)) {
      pairs.from += name;
      pairs.to += renamed;
    } else {
      pairs.dropped += name;
    }
  }
  return pairs;
}

void nameDroppedValues(UpdateContext& context, TMyDatabase& database, const TableSchema& table,
                       const QStringList& fields) {
  for (const QString& field : fields) {
    // COUNT of a field passes over NULLs, so a field that never held a value is dropped without a
    // word.
    const QString count = QString("SELECT COUNT(%1) FROM %2").arg(Dialect::quoted(field), Dialect::quoted(kAside));
    if (const qint64 values = SqliteDialect::ask(database.connection(), count).first().first().toLongLong(); values > 0)
      context.progressLine(QString("Dropped field %1.%2, which held %3 value(s)").arg(table.name, field).arg(values));
  }
}

void updateIndexes(UpdateContext& context, TMyDatabase& database, const TableFinding& finding) {
  const TableSchema& table = *finding.table;
  // Dropping comes first, because an index that is made anew may need the name of the old one.
  for (const QString& index : finding.indexesToDrop)
    database.execute(table.name, "DROP INDEX " + Dialect::quoted(index));
  CheckSecondaryIndexes(context, database, table, finding.indexesToMake);
}

void UpdateTableStructure(UpdateContext& context, TMyDatabase& database, const TableFinding& finding) {
  const TableSchema& table = *finding.table;
  // An empty stored name means that the database has no such table, so there are no rows to keep.
  if (finding.storedName.isEmpty()) {
    if (context.attempt("Failed Copy Table from Source " + table.name + ' ',
                        [&] { CopyTemplateTable(database, table); }))
      context.ShowStatus("Created " + table.name + " table schema");
    return;
  }
  const bool isDone =
      finding.needsNewTable()
          ? context.attempt("ERROR(78): Failed to physical copy " + table.name + " : ",
                            [&] { CopyRecordsByField(context, database, table, finding.storedName); })
          : context.attempt("Failed update " + table.name + ' ', [&] { updateIndexes(context, database, finding); });
  if (isDone) context.ShowStatus("Updated " + table.name + " table schema");
}

}  // namespace

void UpdateSingleUserStructure(UpdateContext& context, TMyDatabase& database, const Findings& findings) {
  for (qint64 done = 0; const TableFinding& finding : findings) {
    context.showStep(done, qint64(findings.size()));
    // This part of the work fills the overall progress from 25 towards 50: four findings show 25,
    // 31, 37 and 43. The step above has to read done before it is raised here. Without findings
    // the loop doesn't run, so nothing is divided by 0.
    context.showOverall(int(25 + 25 * done++ / qint64(findings.size())));
    if (!finding.SameStructure()) UpdateTableStructure(context, database, finding);
  }
}

void CopyTemplateTable(TMyDatabase& database, const TableSchema& table) {
  Transaction transaction(database);
  // A table that is already there loses all its rows here and gets the shipped ones instead.
  database.execute(table.name, "DROP TABLE IF EXISTS " + Dialect::quoted(table.name));
  createTable(database, table);
  insertShippedRows(database, table);
  transaction.commit();
}

// The old table is renamed, and never the new one: its statement, as the database keeps it, would no longer be the
// schema's, by which a table is known to be sound.
void CopyRecordsByField(UpdateContext& context, TMyDatabase& database, const TableSchema& table,
                        const QString& storedName) {
  context.ShowStatus("Copying the rows of " + storedName + "...");
  context.showStep(0, 0);
  const QString aside = Dialect::quoted(kAside);
  QStringList statements = database.dialect().createTable(table);
  Transaction transaction(database);
  database.execute(table.name, QString("ALTER TABLE %1 RENAME TO %2").arg(Dialect::quoted(storedName), aside));
  // Taking the first statement out leaves just those of the indexes for the loop at the end.
  database.execute(table.name, statements.takeFirst());
  // This can only follow the renaming, as it reads the old fields from the table that is aside.
  const FieldPairs fields = pairFields(database, table, context.mapping);
  // With no field in common the lists would be empty and the statement invalid, so the new table
  // simply stays empty.
  if (!fields.from.isEmpty())  // an index may be out of date, so none is read
    database.execute(table.name, QString("INSERT INTO %1 (%2) SELECT %3 FROM %4 NOT INDEXED")
                                     .arg(Dialect::quoted(table.name), Dialect::quoted(fields.to),
                                          Dialect::quoted(fields.from), aside));
  // The values are counted in the old table, so this has to come before it is dropped.
  nameDroppedValues(context, database, table, fields.dropped);
  database.execute(table.name, "DROP TABLE " + aside);
  // Index names are unique in a whole SQLite database, and a renamed table keeps its indexes.
  // Their names are therefore free only once the old table is gone.
  for (const QString& index : statements) database.execute(table.name, index);
  transaction.commit();
}
