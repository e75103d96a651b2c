#include "core/archives/BackupTable.h"

#include <QFileInfo>
#include <QUrl>
#include <QUuid>

#include "database/SqliteDialect.h"

namespace {

using Kind = DatabaseError::Kind;

constexpr int kPage = 4096;

const SqliteDialect sqlite;

QStringList fieldNames(const HistoryTable& table) {
  QStringList names;
  for (const FieldSchema& field : table.schema().fields) names += field.name;
  return names;
}

// A damaged backup is no damaged database.
DatabaseError failure(const QSqlError& error, const QSqlDatabase& connection) {
  const Kind kind = sqlite.kind(error);
  return {kind == Kind::Damaged ? Kind::Other : kind, error.databaseText() + ": " + connection.databaseName()};
}

}  // namespace

BackupTable::Connection::Connection() : QSqlDatabase(addDatabase(sqlite.driver(), QUuid::createUuid().toString())) {}

BackupTable::Connection::~Connection() {
  const QString name = connectionName();
  close();
  QSqlDatabase::operator=({});
  removeDatabase(name);
}

BackupTable::BackupTable(const QString& file, History history, Mode mode) : table_(historyTable(history)) {
  connection_.setDatabaseName(QFileInfo(file).absoluteFilePath());
  connection_.setConnectOptions(mode == Mode::Read ? "QSQLITE_OPEN_READONLY" : "QSQLITE_OPEN_URI");
  if (!connection_.open()) throw failure(connection_.lastError(), connection_);
  run("PRAGMA trusted_schema = OFF");
  if (mode == Mode::Create) {
    // It counts only when it is complete and has been put on disk, so it needs no care on the way.
    for (const QString& setting :
         {QString("page_size = %1").arg(kPage), QString("journal_mode = MEMORY"), QString("synchronous = OFF")})
      run("PRAGMA main." + setting);
    run(sqlite.createTable(table_.schema()).first());
  }
  findColumns();
  // The engine would fill up the last page with zeros.
  if (QSqlQuery page = run("PRAGMA page_size"); !page.next() || QFileInfo(file).size() % page.value(0).toInt() != 0)
    throw DatabaseError(Kind::Other, file + " is cut off.");
}

std::unique_ptr<BackupTable> BackupTable::tryOpen(const QString& file, History history) try {
  return std::make_unique<BackupTable>(file, history, Mode::Read);
} catch (const DatabaseError&) {
  return nullptr;
}

// Only a real table counts: a view, or a virtual table, would be a stranger's program.
void BackupTable::findColumns() {
  QSqlQuery names = run(R"(SELECT UPPER(c.name) FROM pragma_table_list(?) t, pragma_table_info(t.name) c
                           WHERE t.schema = 'main' AND t.type = 'table')",
                        {table_.name});
  while (names.next())
    if (const QString name = names.value(0).toString(); table_.schema().field(name))
      columns_[name] = Dialect::quoted(name);
    else if (name == "ACTION1" && !columns_.contains("ACTION"))
      columns_["ACTION"] = R"(CAST("ACTION1" AS TEXT))";
  for (const QString& field : table_.schema().key + QStringList{table_.date})
    if (!columns_.contains(field))
      throw DatabaseError(Kind::Other, QString("%1 holds no %2.").arg(connection_.databaseName(), table_.what));
}

QSqlQuery BackupTable::prepared(const QString& sql) {
  QSqlQuery query(connection_);
  query.setForwardOnly(true);
  if (!query.prepare(sql)) throw failure(query.lastError(), connection_);
  return query;
}

void BackupTable::execute(QSqlQuery& query, const QVariantList& values) {
  for (int i = 0; i < values.size(); ++i) query.bindValue(i, sqlite.toStored(values[i]));
  if (!query.exec()) throw failure(query.lastError(), connection_);
}

QSqlQuery BackupTable::run(const QString& sql, const QVariantList& values) {
  QSqlQuery query = prepared(sql);
  execute(query, values);
  return query;
}

qint64 BackupTable::count() {
  QSqlQuery query = run("SELECT COUNT(*) FROM main." + Dialect::quoted(table_.name));
  return query.next() ? query.value(0).toLongLong() : 0;
}

void BackupTable::verify(qint64 rows) {
  QSqlQuery check = run("PRAGMA main.quick_check(1)");
  if (!check.next() || check.value(0) != "ok" || count() != rows)
    throw DatabaseError(Kind::Other, connection_.databaseName() + " doesn't read back as it was written.");
}

QString BackupTable::reversedKey() const {
  return '"' + table_.schema().key.join("\" DESC, \"") + "\" DESC";
}

void BackupTable::rewind(Order order, const QStringList& fields) {
  walked_.clear();
  QStringList columns;
  for (const QString& name : fields.isEmpty() ? fieldNames(table_) : fields) {
    walked_.push_back(table_.schema().field(name));
    columns += columns_.value(name, "NULL");
  }
  walk_ = run(QString(R"(SELECT %1 FROM main."%2" ORDER BY %3)")
                  .arg(columns.join(", "), table_.name,
                       order == Order::Key ? Dialect::quoted(table_.schema().key) : reversedKey()));
}

Rows BackupTable::next(int most) {
  if (!walk_) rewind();
  Rows rows;
  while (std::ssize(rows) < most && walk_->next()) {
    Row& row = rows.emplace_back();
    row.reserve(walked_.size());
    for (int column = 0; const FieldSchema* field : walked_)
      row.append(field->name, sqlite.fromStored(*field, walk_->value(column++)));
  }
  if (walk_->lastError().isValid()) throw failure(walk_->lastError(), connection_);
  return rows;
}

void BackupTable::insert(const Rows& rows) {
  const QStringList fields = fieldNames(table_);
  QSqlQuery insert = prepared(
      QString(R"(INSERT INTO main."%1" VALUES (%2))").arg(table_.name, QStringList(fields.size(), "?").join(", ")));
  run("BEGIN");
  for (const Row& row : rows) {
    QVariantList values;
    for (const FieldSchema& field : table_.schema().fields) values += Dialect::fitted(field, row.value(field.name));
    execute(insert, values);
  }
  run("COMMIT");
}

void BackupTable::limitTo(qint64 bytes) {
  run(QString("PRAGMA main.max_page_count = %1").arg(std::clamp<qint64>(bytes / kPage, 1, 1'000'000'000)));
}

void BackupTable::attach(const QString& source) {
  run("ATTACH ? AS source",
      {"file://" + QString::fromLatin1(QUrl::toPercentEncoding(QFileInfo(source).absoluteFilePath(), "/")) +
       "?mode=ro"});
}

int BackupTable::copyChunk(const HistorySelection& selection, const QVariantList& behind) {
  const HistorySelection::Sql chunk = selection.behind(behind);
  const QString copy = QString(R"(INSERT INTO main."%1" SELECT %2 FROM source."%1" %3)")
                           .arg(table_.name, Dialect::quoted(fieldNames(table_)), chunk.text);
  return run(sqlite.limited(copy, table_.chunk), chunk.values).numRowsAffected();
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
