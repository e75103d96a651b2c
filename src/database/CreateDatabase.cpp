#include "database/CreateDatabase.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

#include "database/Dialect.h"
#include "database/TMyDatabase.h"

namespace {

void insertShippedRows(TMyDatabase& database) {
  QFile file(":/data/rows.json");
  if (!file.open(QFile::ReadOnly)) qFatal("The shipped rows are missing from the program");
  const QJsonObject tables = QJsonDocument::fromJson(file.readAll()).object();
  for (auto table = tables.begin(); table != tables.end(); ++table) {
    const QJsonObject shipped = table.value().toObject();
    const QStringList columns = shipped["columns"].toVariant().toStringList();
    for (const QJsonValue& values : shipped["rows"].toArray()) {
      Row row;
      for (qsizetype i = 0; i < columns.size(); ++i) row.set(columns[i], values[i].toVariant());
      database.insert(table.key(), row);
    }
  }
}

}  // namespace

void createTables(TMyDatabase& database) {
  Transaction transaction(database);
  for (const TableSchema& table : Schema::instance().tables())
    for (const QString& statement : database.dialect().createTable(table)) database.execute(table.name, statement);
  insertShippedRows(database);
  transaction.commit();
}

void createDatabase(const DatabaseAlias& alias) {
  if (QFile::exists(alias.database)) return;
  // A creation that is interrupted leaves no half database under the name that the suite opens.
  DatabaseAlias unfinished = alias;
  unfinished.database += ".new";
  QFile::remove(unfinished.database);
  QDir().mkpath(QFileInfo(alias.database).path());
  {
    TMyDatabase database(unfinished);
    createTables(database);
  }
  if (!QFile::rename(unfinished.database, alias.database))
    throw DatabaseError(DatabaseError::Kind::Other, "Cannot create " + alias.database);
}
