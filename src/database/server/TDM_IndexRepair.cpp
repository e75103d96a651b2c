/*
 * Brings the indexes of a Firebird database into line with the schema. The system tables tell what
 * is stored, and makeMissing makes what is absent or differs and returns the names it didn't
 * touch. RunIndexScript ends there, while rebuild goes on to build the untouched ones anew and to
 * add a missing key. RebuildIndexes does that for each table of the schema and gathers the
 * failures.
 */
#include "database/server/TDM_IndexRepair.h"

#include <algorithm>

#include "database/TMyDatabase.h"
#include "database/engines/Dialect.h"

TDM_IndexRepair::Indexes TDM_IndexRepair::indexesOf(const QString& table) {
  // Each field of an index is a row of its own, so an index on two fields comes as two rows, in
  // the order that the fields have in it. The LEFT JOIN keeps indexes that belong to no
  // constraint.
  const QString question = R"(
      SELECT I.RDB$INDEX_NAME AS "NAME", I.RDB$INDEX_TYPE AS "DOWN", S.RDB$FIELD_NAME AS "FIELD",
             C.RDB$CONSTRAINT_TYPE AS "KIND"
      FROM RDB$INDICES I JOIN RDB$INDEX_SEGMENTS S ON S.RDB$INDEX_NAME = I.RDB$INDEX_NAME
      LEFT JOIN RDB$RELATION_CONSTRAINTS C ON C.RDB$INDEX_NAME = I.RDB$INDEX_NAME
      WHERE I.RDB$RELATION_NAME = ? ORDER BY S.RDB$FIELD_POSITION)";
  Indexes indexes;
  for (const Row& segment : database_.select("CONFIG", question, {table})) {
    // The first row of an index makes its entry and later ones add their fields to it. The names
    // are trimmed because the system tables may pad them with blanks.
    Index& index = indexes[segment.text("NAME").trimmed()];
    index.fields += segment.text("FIELD").trimmed();
    index.isKey = segment.text("KIND").trimmed() == "PRIMARY KEY";
    index.isDescending = segment.integer("DOWN") == 1;
  }
  return indexes;
}

QStringList TDM_IndexRepair::keyOf(const QString& table) {
  for (const Index& index : indexesOf(table))
    if (index.isKey) return index.fields;
  return {};
}

QStringList TDM_IndexRepair::makeMissing(const TableSchema& table, const Indexes& stored) {
  // This starts with all stored indexes, including the key's and those that the schema doesn't
  // name, so rebuild reaches them too.
  QStringList untouched = stored.keys();
  for (const QString& statement : database_.dialect().createTable(table).mid(1)) {
    // The first text in quotes is the index's name, as in CREATE INDEX "ORDERS_DATE" ON ...
    const QString name = statement.section('"', 1, 1);
    if (const auto index = stored.find(name); index != stored.end()) {
      // Fields, their order and the direction must all agree. Otherwise the index is dropped, and
      // the statement below makes it again under the same name.
      if (statement.endsWith('(' + Dialect::quoted(index->fields) + ')') &&
          statement.startsWith("CREATE DESCENDING") == index->isDescending)
        continue;
      database_.execute(table.name, "DROP INDEX " + Dialect::quoted(name));
      untouched.removeOne(name);
    }
    database_.execute(table.name, statement);
  }
  return untouched;
}

void TDM_IndexRepair::RunIndexScript(const TableSchema& table) {
  Transaction transaction(database_);
  makeMissing(table, indexesOf(table.name));
  transaction.commit();
}

// Setting an index active builds it anew, also one that is active already.
void TDM_IndexRepair::rebuild(const TableSchema& table) {
  Transaction transaction(database_);
  const Indexes stored = indexesOf(table.name);
  for (const QString& name : makeMissing(table, stored))
    database_.execute(table.name, "ALTER INDEX " + Dialect::quoted(name) + " ACTIVE");
  // The list from before makeMissing still serves, as that makes no keys. Where records share a
  // key this fails and the commit isn't reached.
  if (std::ranges::none_of(stored, &Index::isKey))
    database_.execute(
        table.name,
        QString("ALTER TABLE %1 ADD PRIMARY KEY (%2)").arg(Dialect::quoted(table.name), Dialect::quoted(table.key)));
  transaction.commit();
}

QStringList TDM_IndexRepair::RebuildIndexes(const Progress& progress) {
  const std::vector<TableSchema>& tables = Schema::instance().tables();
  QStringList errors;
  for (qsizetype done = 0; const TableSchema& table : tables) {
    // This stands outside the try, so that an exception from the callback ends the whole run
    // instead of counting as a table's failure.
    if (progress) progress(done++, qsizetype(tables.size()));
    try {
      rebuild(table);
    } catch (const DatabaseError& error) {
      errors += QString("Error Occured trying to re-index %1. %2").arg(table.name, error.message());
      // Without a connection every further table would fail too. Tables that were finished before
      // stay committed.
      if (!database_.isAnswering()) break;
    }
  }
  return errors;
}
