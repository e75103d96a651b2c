/*
 * Compares one SQLite table with its schema and with its own indexes, and makes a single index
 * anew on request. The check first holds the statements that the database keeps against those the
 * dialect would write today. Then the engine's integrity check reads the content, and its messages
 * are sorted into trouble with an index and damage of the table itself. Both halves fill the same
 * list of indexes, under the names by which remakeIndex takes them.
 */
#include "database/repair/TableCheck.h"

#include <QRegularExpression>

#include "database/TMyDatabase.h"
#include "database/engines/SqliteDialect.h"

namespace {

// SQLite itself names the index that it makes for a key. For a table ORDERS that is
// "sqlite_autoindex_ORDERS_1", while the schema's index DATE is stored as "ORDERS_DATE".
QString storedName(const TableSchema& table, const QString& index) {
  return index == kPrimaryIndex ? "sqlite_autoindex_" + table.name + "_1" : table.name + '_' + index;
}

// The statements that made the table and its indexes, by name.
QHash<QString, QString> storedStatements(QSqlDatabase& database, const TableSchema& table) {
  QHash<QString, QString> statements;
  for (const QVariantList& row :
       SqliteDialect::ask(database, R"(SELECT "name", "sql" FROM sqlite_schema WHERE "tbl_name" = ?)", {table.name}))
    statements.insert(row[0].toString(), row[1].toString());
  return statements;
}

// An index that had forgotten a record has let its key in a second time: only a copy of the table ends that.
bool hasKeyTwice(QSqlDatabase& database, const QString& table) {
  QStringList key;
  for (const QVariantList& field :
       SqliteDialect::ask(database, R"(SELECT "name" FROM pragma_table_info(?) WHERE "pk" > 0)", {table}))
    key += field.first().toString();
  // NOT INDEXED makes the engine read the records themselves. Grouping by the key's index would
  // miss the very record that the index has forgotten.
  const QString question = "SELECT 1 FROM %1 NOT INDEXED GROUP BY %2 HAVING COUNT(*) > 1 LIMIT 1";
  return !SqliteDialect::ask(database, question.arg(Dialect::quoted(table), Dialect::quoted(key))).isEmpty();
}

}  // namespace

TableCheck checkTable(TMyDatabase& database, const TableSchema& table) {
  return checkTable(database.connection(), table);
}

TableCheck checkTable(QSqlDatabase& database, const TableSchema& table) {
  TableCheck check;
  const auto stored = storedStatements(database, table);
  // The table's statement comes first and those of the indexes follow in the schema's order, so
  // index i belongs to declared[i + 1].
  const QStringList declared = SqliteDialect().createTable(table);
  check.isMissing = !stored.contains(table.name);
  if (check.isMissing) return check;
  check.isAsDeclared = stored.value(table.name) == declared.first();
  // A missing index gives an empty text here, which differs from its statement, so missing and
  // differing indexes are found alike.
  for (size_t i = 0; i < table.indexes.size(); ++i)
    if (stored.value(storedName(table, table.indexes[i].name)) != declared[qsizetype(i) + 1])
      check.indexes += table.indexes[i].name;

  try {
    for (const QVariantList& row :
         SqliteDialect::ask(database, "PRAGMA integrity_check(" + Dialect::quoted(table.name) + ')'))
      if (const QString message = row.first().toString(); message != "ok") check.messages += message;
  } catch (const DatabaseError& error) {
    // Damage can be bad enough to end the check itself, and is then a finding like the others. Any
    // other kind of error says nothing about the table and goes to the caller.
    if (error.kind() != DatabaseError::Kind::Damaged) throw;
    check.messages += error.message();
  }
  // Only these end with the name of an index: an entry too few or too many.
  static const QRegularExpression ofIndex(R"( index (\S+)$)");
  for (const QString& message : check.messages) {
    // "row 5 missing from index ORDERS_DATE" gives "ORDERS_DATE", and cutting off the table's name
    // and the underscore leaves "DATE". A message that doesn't match gives an empty name and
    // counts as damage.
    const QString name = ofIndex.match(message).captured(1);
    if (name.isEmpty())
      check.damage += message;
    else if (name == storedName(table, kPrimaryIndex))
      check.indexes += kPrimaryIndex;
    else
      check.indexes += name.mid(table.name.size() + 1);
  }
  // One index may be named by many messages, one for each record, and by the comparison above as
  // well.
  check.indexes.removeDuplicates();
  // A key that is there twice can't be indexed again, so it has to count as damage of the table.
  // The question is asked only where no other damage is known, since it reads the whole table.
  if (check.damage.isEmpty() && check.indexes.contains(kPrimaryIndex) && hasKeyTwice(database, table.name))
    for (QStringList* list : {&check.damage, &check.messages}) list->prepend("Several records have the same key");
  return check;
}

void remakeIndex(TMyDatabase& database, const TableSchema& table, const QString& index) {
  if (index == kPrimaryIndex) {
    database.execute(table.name, "REINDEX " + Dialect::quoted(table.name));  // it may have no index of its own
    return;
  }
  const QString name = Dialect::quoted(storedName(table, index));
  Transaction transaction(database);
  database.execute(table.name, "DROP INDEX IF EXISTS " + name);
  // The closing quote is part of the name, so "ORDERS_DATE" doesn't also match the statement of
  // "ORDERS_DATE2".
  for (const QString& statement : database.dialect().createTable(table))
    if (statement.startsWith("CREATE INDEX " + name)) database.execute(table.name, statement);
  transaction.commit();
}
