/*
 * Moves rows between SQLite files inside the engine. attach() makes another file readable as
 * "source" and has to come before copyChunk() or copyEvents(), which insert from it into "main".
 * The first goes on behind a key, usually from lastKey(), the second behind a number of rows.
 */
#include "core/archives/BackupTable.h"

#include <QFileInfo>
#include <QUrl>

#include "database/engines/SqliteDialect.h"

BackupTable::BackupTable(const QString& file, History history, Mode mode)
    : TableFile(file, historyTable(history).schema(), mode), table_(historyTable(history)) {
  require(table_.schema().key + QStringList{table_.date}, table_.what);
}

std::unique_ptr<BackupTable> BackupTable::tryOpen(const QString& file, History history) try {
  return std::make_unique<BackupTable>(file, history, Mode::Read);
} catch (const DatabaseError&) {
  return nullptr;
}

void BackupTable::attach(const QString& source) {
  // The path becomes part of a URI, so characters such as ? and # have to be encoded, while
  // slashes stay. mode=ro keeps the source from being written.
  run("ATTACH ? AS source",
      {"file://" + QString::fromLatin1(QUrl::toPercentEncoding(QFileInfo(source).absoluteFilePath(), "/")) +
       "?mode=ro"});
}

int BackupTable::copyChunk(const HistorySelection& selection, const QVariantList& behind) {
  const HistorySelection::Sql chunk = selection.behind(behind);
  const QString copy = QString(R"(INSERT INTO main."%1" SELECT %2 FROM source."%1" %3)")
                           .arg(table_.name, Dialect::quoted(fieldNames()), chunk.text);
  return run(SqliteDialect().limited(copy, table_.chunk), chunk.values).numRowsAffected();
}

int BackupTable::copyEvents(const BackupTable& source, qint64 behind) {
  constexpr int kAtOnce = 20'000;
  const QString copy = R"(INSERT INTO main."%1" SELECT %2 FROM source."%1" ORDER BY %3 LIMIT %4 OFFSET %5)";
  // With 40,000 rows already behind, this copies rows 40,001 to 60,000. The fixed order by key is
  // what makes the offset meaningful.
  return run(copy.arg(table_.name, source.typedColumns().join(", "), Dialect::quoted(table_.schema().key))
                 .arg(kAtOnce)
                 .arg(behind))
      .numRowsAffected();
}

QVariantList BackupTable::lastKey() {
  const QStringList& fields = table_.schema().key;
  QSqlQuery last = run(QString(R"(SELECT %1 FROM main."%2" ORDER BY %3 LIMIT 1)")
                           .arg(Dialect::quoted(fields), table_.name, reversedKey()));
  QVariantList key;
  if (last.next())
    while (key.size() < fields.size()) key += last.value(int(key.size()));
  return key;
}
