/*
 * Fills a new database from the schema and from the rows kept as JSON in the program's resources.
 * Tables come before rows, each in its own pass over the whole schema. An embedded database is
 * built in one go under the alias that placeDatabase hands over. A Firebird one is looked at
 * before each step, so a later call goes on where an earlier one stopped.
 */
#include "database/CreateDatabase.h"

#include <QFile>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

#include "database/TMyDatabase.h"
#include "database/TableFields.h"
#include "database/engines/FirebirdDialect.h"
#include "database/repair/ReplaceDatabase.h"

namespace {

const QJsonObject& shippedTables() {
  static const QJsonObject shipped = [] {
    Schema::instance();  // brings the resources with it
    QFile file(":/data/rows.json");
    if (!file.open(QFile::ReadOnly)) qFatal("The shipped rows are missing from the program");
    return QJsonDocument::fromJson(file.readAll()).object();
  }();
  return shipped;
}

// WRITERS doesn't count: a database that holds nothing else still needs createTable for the
// schema.
bool hasTables(TMyDatabase& server) {
  const QString question = "SELECT 1 FROM RDB$RELATIONS WHERE RDB$SYSTEM_FLAG = 0 AND RDB$RELATION_NAME <> 'WRITERS'";
  return !server.select("CONFIG", server.limited(question, 1)).empty();
}

// The commit is reached only when the step has returned for every table; an exception from one
// leaves before it.
void forEveryTable(TMyDatabase& database, void (*step)(TMyDatabase&, const TableSchema&)) {
  Transaction transaction(database);
  for (const TableSchema& table : Schema::instance().tables()) step(database, table);
  transaction.commit();
}

// The file, its tables and their rows are three steps. Whoever was interrupted left the rest to the next one.
void createServerDatabase(const DatabaseAlias& alias) {
  if (!databaseExists(alias)) FirebirdDialect::create(alias);
  TMyDatabase database(alias);
  // The order matters: TABLES can only be asked once it exists. All rows are committed together,
  // so one row in it shows that the last step was finished.
  if (hasTables(database) && database.exists("TABLES", {})) return;
  FirebirdDialect::completeWriters(alias);
  if (!hasTables(database)) forEveryTable(database, createTable);
  forEveryTable(database, insertShippedRows);
}

}  // namespace

void createTable(TMyDatabase& database, const TableSchema& table) {
  for (const QString& statement : database.dialect().createTable(table)) database.execute(table.name, statement);
}

Rows shippedRows(const QString& table) {
  const QJsonObject shipped = shippedTables()[table].toObject();
  const QStringList columns = shipped["columns"].toVariant().toStringList();
  Rows rows;
  // Values belong to columns by position: columns A and B with the values [1] give A = 1 and a
  // null B.
  for (const QJsonValue& values : shipped["rows"].toArray()) {
    Row& row = rows.emplace_back();
    for (qsizetype i = 0; i < columns.size(); ++i) row.set(columns[i], values[i].toVariant());
  }
  return rows;
}

void insertShippedRows(TMyDatabase& database, const TableSchema& table) {
  // Asked before the first insert, so an empty table is spared a lookup for each key. A table that
  // holds key 1 and ships 1 and 2 gets only 2.
  const bool isEmpty = !database.exists(table.name, {});
  for (const Row& row : shippedRows(table.name))
    if (isEmpty || !database.exists(table.name, keyOf(table, row))) database.insert(table.name, row);
}

bool databaseExists(const DatabaseAlias& alias) {
  return alias.isEmbedded() ? QFile::exists(alias.database) : FirebirdDialect::exists(alias);
}

void createDatabase(const DatabaseAlias& alias) {
  if (alias.engine == DatabaseAlias::Engine::Firebird) return createServerDatabase(alias);
  if (databaseExists(alias)) return;
  placeDatabase(alias, [](const DatabaseAlias& fresh) {
    TMyDatabase database(fresh);
    forEveryTable(database, createTable);
    forEveryTable(database, insertShippedRows);
  });
}
