#include "database/TMyDatabase.h"

#include <QSqlRecord>
#include <QTimer>
#include <QUuid>
#include <atomic>

#include "database/Dialect.h"

struct TMyDatabase::Statement {
  QSqlQuery query;
  const TableSchema* table = nullptr;       // whose types the columns below have
  std::vector<const FieldSchema*> columns;  // nullptr: a column of no field, passed on as it comes
  QStringList names;
};

namespace {

constexpr int kKeptStatements = 300;
constexpr int kLookForOtherWriters = 1000;  // milliseconds
constexpr int kSharedReading = 100;         // milliseconds
constexpr int kReconnectEvery = 5000;       // milliseconds

std::atomic<quint64> writtenByProgram = 0;  // transactions of all connections

QString equal(const QStringList& fields) {
  QStringList parts;
  for (const QString& field : fields) parts += Dialect::quoted(field) + " = ?";
  return parts.join(" AND ");
}

QString where(const TableSchema& table, qsizetype keys) {
  return keys == 0 ? QString() : " WHERE " + equal(table.key.first(keys));
}

QString columns(const TableSchema& table) {
  QStringList names;
  for (const FieldSchema& field : table.fields) names += field.name;
  return Dialect::quoted(names);
}

}  // namespace

TMyDatabase::TMyDatabase(const DatabaseAlias& alias, QObject* parent)
    : QObject(parent), alias_(alias), dialect_(Dialect::of(alias.engine)) {
  connection_ = QSqlDatabase::addDatabase(dialect_->driver(), QUuid::createUuid().toString());
  try {
    dialect_->open(connection_, alias_);
  } catch (...) {
    const QString name = connection_.connectionName();
    connection_ = {};
    QSqlDatabase::removeDatabase(name);
    throw;
  }
  auto* timer = new QTimer(this);
  connect(timer, &QTimer::timeout, this, &TMyDatabase::lookForOtherWriters);
  timer->start(kLookForOtherWriters);
  lookForOtherWriters();  // what others write from now on counts
}

TMyDatabase::~TMyDatabase() {
  while (depth_ > 0) RollbackTrans();
  endReading();
  statements_.clear();
  const QString name = connection_.connectionName();
  connection_.close();
  connection_ = {};
  QSqlDatabase::removeDatabase(name);
}

void TMyDatabase::fail(const QSqlError& error) {
  fail(dialect_->error(error));
}

void TMyDatabase::fail(const DatabaseError& error) {
  isLost_ |= dialect_->isConnectionLost(error);
  isSpoiled_ |=
      depth_ > 0 && (error.kind() == DatabaseError::Kind::DiskFull || error.kind() == DatabaseError::Kind::Damaged);
  throw error;
}

void TMyDatabase::take(void (Dialect::*step)(QSqlDatabase&) const) try {
  ((*dialect_).*step)(connection_);
} catch (const DatabaseError& error) {
  fail(error);
}

// After a server or the network was away. Who asks in between is refused at once.
void TMyDatabase::reconnect() {
  if (!nextTry_.hasExpired()) throw DatabaseError(DatabaseError::Kind::Other, "The database server does not answer");
  nextTry_.setRemainingTime(kReconnectEvery);
  isReading_ = isLost_ = false;
  statements_.clear();
  connection_.close();
  try {
    dialect_->open(connection_, alias_);
  } catch (const DatabaseError&) {
    isLost_ = true;
    throw;
  }
}

// On a server even reading needs a transaction, and beginning one costs more than most questions. So questions share
// one for a moment, unless somebody in this program has written since.
void TMyDatabase::beginReading() {
  if (isReading_ && (reading_.hasExpired(kSharedReading) || readingSince_ != writtenByProgram)) endReading();
  if (isReading_) return;
  if (!connection_.transaction()) fail(connection_.lastError());
  isReading_ = true;
  reading_.start();
  readingSince_ = writtenByProgram;
}

void TMyDatabase::endReading() {
  if (!isReading_) return;
  isReading_ = false;
  connection_.commit();
  statements_.clear();
}

TMyDatabase::Statement& TMyDatabase::prepared(const QString& sql) {
  if (const auto found = statements_.constFind(sql); found != statements_.constEnd()) return **found;
  if (statements_.size() >= kKeptStatements) statements_.clear();
  auto statement = std::make_shared<Statement>(Statement{.query = QSqlQuery(connection_)});
  statement->query.setForwardOnly(true);
  if (!statement->query.prepare(sql)) fail(statement->query.lastError());
  return **statements_.insert(sql, statement);
}

TMyDatabase::Statement& TMyDatabase::run(const QString& sql, const QVariantList& stored) {
  if (isSpoiled_) throw DatabaseError(DatabaseError::Kind::Other, "The transaction has failed already");
  if (depth_ == 0) {
    if (isLost_) reconnect();
    if (!dialect_->keepsStatements()) beginReading();
  }
  Statement& statement = prepared(sql);
  for (qsizetype i = 0; i < stored.size(); ++i) statement.query.bindValue(int(i), stored[i]);
  if (!statement.query.exec()) {
    const QSqlError error = statement.query.lastError();
    statement.query.finish();
    fail(error);
  }
  return statement;
}

Rows TMyDatabase::read(Statement& statement, const TableSchema& table) {
  if (statement.table != &table) {
    const QSqlRecord record = statement.query.record();
    statement.table = &table;
    statement.columns.clear();
    statement.names.clear();
    for (int i = 0; i < record.count(); ++i) {
      statement.names += record.fieldName(i);
      statement.columns.push_back(table.field(record.fieldName(i)));
    }
  }
  Rows rows;
  while (statement.query.next()) {
    Row row;
    row.reserve(statement.columns.size());
    for (int i = 0; i < int(statement.columns.size()); ++i) {
      const QVariant stored = statement.query.value(i);
      row.append(statement.names[i],
                 statement.columns[i] ? dialect_->fromStored(*statement.columns[i], stored) : stored);
    }
    rows.push_back(std::move(row));
  }
  const QSqlError error = statement.query.lastError();
  statement.query.finish();
  if (error.isValid()) fail(error);
  return rows;
}

QVariantList TMyDatabase::storedKey(const TableSchema& table, const QVariantList& key) const {
  if (key.size() > table.key.size())
    throw DatabaseError(DatabaseError::Kind::Other, table.name + " has no key of so many fields");
  QVariantList stored;
  for (qsizetype i = 0; i < key.size(); ++i) stored += dialect_->toStored(*table.field(table.key[i]), key[i]);
  return stored;
}

std::optional<Row> TMyDatabase::find(const QString& name, const QVariantList& key) {
  const TableSchema& table = Schema::instance().table(name);
  if (key.size() != table.key.size())
    throw DatabaseError(DatabaseError::Kind::Other, table.name + ": the key is not complete");
  Rows found = rows(table.name, key);
  if (found.empty()) return std::nullopt;
  return std::move(found.front());
}

Rows TMyDatabase::rows(const QString& name, const QVariantList& prefix) {
  const TableSchema& table = Schema::instance().table(name);
  const QString sql = "SELECT " + columns(table) + " FROM " + Dialect::quoted(table.name) +
                      where(table, prefix.size()) + " ORDER BY " + Dialect::quoted(table.key);
  return read(run(sql, storedKey(table, prefix)), table);
}

bool TMyDatabase::exists(const QString& name, const QVariantList& prefix) {
  const TableSchema& table = Schema::instance().table(name);
  const QString sql = limited("SELECT 1 FROM " + Dialect::quoted(table.name) + where(table, prefix.size()), 1);
  return !read(run(sql, storedKey(table, prefix)), table).empty();
}

int TMyDatabase::change(const TableSchema& table, const QString& sql, const QVariantList& stored) {
  if (depth_ == 0 && dialect_->countsOwnWrites()) {
    Transaction transaction(*this);
    const int count = change(table, sql, stored);
    transaction.commit();
    return count;
  }
  Statement& statement = run(sql, stored);
  const int count = statement.query.numRowsAffected();
  statement.query.finish();
  ++changes_;
  emit written(table.name);
  if (depth_ == 0) emit committed();
  return count;
}

static QPair<QStringList, QVariantList> storedFields(const Dialect& dialect, const TableSchema& table, const Row& row) {
  QStringList names;
  QVariantList values;
  for (const auto& [name, value] : row) {
    const FieldSchema* field = table.field(name);
    if (!field) throw DatabaseError(DatabaseError::Kind::Other, table.name + " has no field " + name);
    names += name;
    values += dialect.toStored(*field, value);
  }
  return {names, values};
}

void TMyDatabase::insert(const QString& name, const Row& row) {
  const TableSchema& table = Schema::instance().table(name);
  const auto [fields, values] = storedFields(*dialect_, table, row);
  change(table,
         "INSERT INTO " + Dialect::quoted(table.name) + " (" + Dialect::quoted(fields) + ") VALUES (" +
             QStringList(fields.size(), "?").join(", ") + ")",
         values);
}

void TMyDatabase::upsert(const QString& name, const Row& row) {
  const TableSchema& table = Schema::instance().table(name);
  const auto [fields, values] = storedFields(*dialect_, table, row);
  change(table, dialect_->upsert(table, fields), values);
}

bool TMyDatabase::update(const QString& name, const QVariantList& key, const Row& changes) {
  const TableSchema& table = Schema::instance().table(name);
  if (changes.isEmpty()) return exists(table.name, key);
  const auto [fields, values] = storedFields(*dialect_, table, changes);
  QStringList parts;
  for (const QString& field : fields) parts += Dialect::quoted(field) + " = ?";
  return change(table, "UPDATE " + Dialect::quoted(table.name) + " SET " + parts.join(", ") + where(table, key.size()),
                values + storedKey(table, key)) > 0;
}

int TMyDatabase::remove(const QString& name, const QVariantList& prefix) {
  const TableSchema& table = Schema::instance().table(name);
  return change(table, "DELETE FROM " + Dialect::quoted(table.name) + where(table, prefix.size()),
                storedKey(table, prefix));
}

Rows TMyDatabase::select(const QString& table, const QString& sql, const QVariantList& values) {
  QVariantList stored;
  for (const QVariant& value : values) stored += dialect_->toStored(value);
  return read(run(sql, stored), Schema::instance().table(table));
}

int TMyDatabase::execute(const QString& table, const QString& sql, const QVariantList& values) {
  QVariantList stored;
  for (const QVariant& value : values) stored += dialect_->toStored(value);
  return change(Schema::instance().table(table), sql, stored);
}

QString TMyDatabase::limited(const QString& select, int count) const {
  return dialect_->limited(select, count);
}

void TMyDatabase::StartTrans() {
  if (depth_ == 0) {
    if (isLost_) reconnect();
    endReading();
    take(&Dialect::begin);
  } else {
    run("SAVEPOINT step" + QString::number(depth_), {}).query.finish();
  }
  ++depth_;
}

void TMyDatabase::CommitTrans() {
  if (depth_ == 0) return;
  if (depth_ > 1) {
    run("RELEASE SAVEPOINT step" + QString::number(depth_ - 1), {}).query.finish();
    --depth_;  // the step belongs to the outer transaction now, which commits or undoes it
    return;
  }
  if (isSpoiled_) throw DatabaseError(DatabaseError::Kind::Other, "The transaction has failed already");
  take(&Dialect::commit);
  depth_ = 0;
  ++writtenByProgram;
  if (!dialect_->keepsStatements()) statements_.clear();
  if (dialect_->countsOwnWrites()) version_ = version_.toLongLong() + 1;
  emit committed();
}

void TMyDatabase::RollbackTrans() {
  if (depth_ == 0) return;
  --depth_;
  // The engine may have undone everything by itself already, as it does on a full disk.
  try {
    if (depth_ == 0)
      take(&Dialect::rollback);
    else
      run("ROLLBACK TO SAVEPOINT step" + QString::number(depth_), {}).query.finish();
  } catch (const DatabaseError&) {
  }
  if (depth_ == 0) {
    isSpoiled_ = false;
    if (!dialect_->keepsStatements()) statements_.clear();
  }
  ++changes_;
  emit rolledBack();
}

void TMyDatabase::lookForOtherWriters() {
  if (depth_ > 0) return;
  endReading();
  QSqlQuery query(connection_);
  if (!query.exec(dialect_->dataVersion()) || !query.next()) return;
  const QVariant version = query.value(0);
  const bool isChanged = !version_.isNull() && version != version_;
  version_ = version;
  if (!isChanged) return;
  ++changes_;
  emit changedElsewhere();
}
