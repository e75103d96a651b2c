#include "database/CreateDatabase.h"

#include <QDateTime>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <filesystem>

#include "database/FirebirdDialect.h"
#include "database/TMyDatabase.h"
#include "database/TableCopy.h"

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

// A file under another name until it is complete, so that an interruption leaves no half database. It will hold the
// panels' passwords and people's PINs, so it is for its owner and group alone, and so are the files beside it.
DatabaseAlias unfinished(DatabaseAlias alias) {
  alias.database += ".new";
  for (const char* part : {"", "-wal", "-shm"}) QFile::remove(alias.database + part);
  QDir().mkpath(QFileInfo(alias.database).path());
  QFile file(alias.database);
  file.open(QFile::NewOnly, QFile::ReadOwner | QFile::WriteOwner | QFile::ReadGroup | QFile::WriteGroup);
  return alias;
}

// The new file takes the name in one step: at no moment is there no database. A left write-ahead log would be replayed
// into the new file, so it goes with the old one.
void replaceFile(const QString& name, const QString& fresh, const QString& old) {
  const auto path = [](const QString& file) { return std::filesystem::path(file.toStdU16String()); };
  std::error_code failed;
  std::filesystem::create_hard_link(path(name), path(old), failed);
  if (failed) std::filesystem::copy_file(path(name), path(old));
  for (const char* part : {"-wal", "-shm"})
    if (QFile::exists(name + part)) std::filesystem::rename(path(name + part), path(old + part));
  std::filesystem::rename(path(fresh), path(name));
}

// Whoever was interrupted before the rows were in left them all to the next one.
void createServerDatabase(const DatabaseAlias& alias) {
  if (!databaseExists(alias)) FirebirdDialect::create(alias);
  TMyDatabase database(alias);
  if (database.exists("TABLES", {})) return;
  Transaction transaction(database);
  for (const TableSchema& table : Schema::instance().tables()) insertShippedRows(database, table);
  transaction.commit();
}

}  // namespace

void createTable(TMyDatabase& database, const TableSchema& table) {
  for (const QString& statement : database.dialect().createTable(table)) database.execute(table.name, statement);
}

Rows shippedRows(const QString& table) {
  const QJsonObject shipped = shippedTables()[table].toObject();
  const QStringList columns = shipped["columns"].toVariant().toStringList();
  Rows rows;
  for (const QJsonValue& values : shipped["rows"].toArray()) {
    Row& row = rows.emplace_back();
    for (qsizetype i = 0; i < columns.size(); ++i) row.set(columns[i], values[i].toVariant());
  }
  return rows;
}

void insertShippedRows(TMyDatabase& database, const TableSchema& table) {
  const bool isEmpty = !database.exists(table.name, {});
  for (const Row& row : shippedRows(table.name)) {
    QVariantList key;
    for (const QString& field : table.key) key += row.value(field);
    if (isEmpty || !database.exists(table.name, key)) database.insert(table.name, row);
  }
}

void createTables(TMyDatabase& database) {
  Transaction transaction(database);
  for (const TableSchema& table : Schema::instance().tables()) {
    createTable(database, table);
    insertShippedRows(database, table);
  }
  transaction.commit();
}

bool databaseExists(const DatabaseAlias& alias) {
  return alias.isEmbedded() ? QFile::exists(alias.database) : FirebirdDialect::exists(alias);
}

void createDatabase(const DatabaseAlias& alias) {
  if (alias.engine == DatabaseAlias::Engine::Firebird) return createServerDatabase(alias);
  if (databaseExists(alias)) return;
  const DatabaseAlias fresh = unfinished(alias);
  {
    TMyDatabase database(fresh);
    createTables(database);
  }
  if (!QFile::rename(fresh.database, alias.database))
    throw DatabaseError(DatabaseError::Kind::Other, "Cannot create " + alias.database);
}

QString renewDatabase(const DatabaseAlias& alias) {
  const DatabaseAlias fresh = unfinished(alias);
  const QString old = alias.database + QDateTime::currentDateTime().toString("'.'yyyy-MM-dd-HHmmss");
  {
    TMyDatabase source(alias);
    // Busy while any other program has it open; the lock outlasts the transaction.
    for (const char* statement : {"PRAGMA locking_mode = EXCLUSIVE", "BEGIN EXCLUSIVE", "COMMIT"})
      source.execute("TABLES", statement);
    TMyDatabase target(fresh);
    for (const TableSchema& table : Schema::instance().tables()) {
      Transaction transaction(target);
      createTable(target, table);
      const TableCopy copy = copyReadable(source, target, table);
      if (copy.isMissing || copy.lost > 0) insertShippedRows(target, table);
      transaction.commit();
    }
  }
  replaceFile(alias.database, fresh.database, old);
  return old;
}
