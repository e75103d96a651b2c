/*
 * Runs SQL on the driver and turns its answers into rows. read() and change() go through run(),
 * which takes the statement already prepared for the same text or prepares it, binds the values by
 * position and executes it. learnColumns() then matches the columns with the table's fields, so
 * that currentRow() can convert each stored value. Walks hold statements of their own, which last
 * from one page to the next. open() has to come before all of this.
 */
#include "database/engines/Connection.h"

#include <QSqlRecord>
#include <QUuid>

constexpr int kKeptStatements = 300;
constexpr size_t kRowsOfPage = 100;
constexpr qsizetype kBytesOfPage = 500'000;  // of pictures and documents

void Connection::open() {
  driver_ = QSqlDatabase::addDatabase(dialect_->driver(), QUuid::createUuid().toString());
  dialect_->open(driver_, alias_);
}

void Connection::close() {
  const QString name = driver_.connectionName();
  if (name.isEmpty()) return;
  // Qt wants no query and no copy of the connection left when it is removed by name, so
  // statements, walks and driver_ go first. The name is read before that, as driver_ then no
  // longer has it.
  statements_.clear();
  walks_.clear();
  if (driver_.isOpen()) driver_.rollback();  // or a server would keep the connection, and its locks
  driver_.close();
  driver_ = {};
  QSqlDatabase::removeDatabase(name);
}

std::shared_ptr<Connection::Statement> Connection::prepare(const QString& sql) {
  auto statement = std::make_shared<Statement>(Statement{.query = QSqlQuery(driver_)});
  statement->query.setForwardOnly(true);
  if (!statement->query.prepare(sql)) throw dialect_->error(statement->query.lastError());
  return statement;
}

Connection::Statement& Connection::prepared(const QString& sql) {
  if (const auto found = statements_.constFind(sql); found != statements_.constEnd()) return **found;
  // Drops all at once, so a reference returned earlier holds only until the next text is prepared
  // or the transaction ends.
  if (statements_.size() >= kKeptStatements) statements_.clear();
  return **statements_.insert(sql, prepare(sql));
}

Connection::Statement& Connection::run(Statement& statement, const QVariantList& stored) {
  for (qsizetype i = 0; i < stored.size(); ++i) statement.query.bindValue(int(i), stored[i]);
  if (!statement.query.exec()) {
    // Copied first, because finish() resets the query's error. Finished, the statement can be run
    // again.
    const QSqlError error = statement.query.lastError();
    statement.query.finish();
    throw dialect_->error(error);
  }
  return statement;
}

void Connection::learnColumns(Statement& statement, const TableSchema& table) {
  // A kept statement learns its columns once, and again only when the same text is asked for
  // another table.
  if (statement.table == &table) return;
  const QSqlRecord record = statement.query.record();
  statement.table = &table;
  statement.columns.clear();
  statement.names.clear();
  for (int i = 0; i < record.count(); ++i) {
    statement.names += record.fieldName(i);
    statement.columns.push_back(table.field(record.fieldName(i)));
  }
}

Row Connection::currentRow(const Statement& statement) const {
  Row row;
  row.reserve(statement.columns.size());
  for (int i = 0; i < int(statement.columns.size()); ++i) {
    const QVariant stored = statement.query.value(i);
    row.append(statement.names[i], statement.columns[i] ? dialect_->fromStored(*statement.columns[i], stored) : stored);
  }
  return row;
}

// An answer may have ended because of an error.
void Connection::finish(Statement& statement) const {
  const QSqlError error = statement.query.lastError();
  statement.query.finish();
  if (error.isValid()) throw dialect_->error(error);
}

Rows Connection::read(const TableSchema& table, const QString& sql, const QVariantList& values) {
  Statement& statement = run(sql, values);
  learnColumns(statement, table);
  Rows rows;
  while (statement.query.next()) rows.push_back(currentRow(statement));
  finish(statement);
  return rows;
}

int Connection::beginWalk(const TableSchema& table, const QString& sql, const QVariantList& stored) {
  // Not taken from the kept statements: the same SQL may be read during the walk, and clearing
  // those doesn't end it.
  const auto statement = prepare(sql);
  learnColumns(run(*statement, stored), table);
  walks_.insert(++lastWalk_, statement);
  return lastWalk_;
}

Rows Connection::nextPage(int walk) {
  const auto statement = walks_.value(walk);
  Rows rows;
  // The limits are checked before each row, so a picture of 2 MB still comes whole and ends its
  // page. A short page therefore doesn't mean the end; only an empty one does, which an unknown
  // number gets too.
  for (qsizetype bytes = 0; statement && rows.size() < kRowsOfPage && bytes < kBytesOfPage;) {
    if (!statement->query.next()) {
      // The walk is removed first, so it is gone even if finish() throws; the local pointer keeps
      // the statement alive until then.
      endWalk(walk);
      finish(*statement);
      break;
    }
    rows.push_back(currentRow(*statement));
    for (const auto& [name, value] : rows.back())
      if (value.typeId() == QMetaType::QByteArray) bytes += value.toByteArray().size();
  }
  return rows;
}

int Connection::change(const QString& sql, const QVariantList& stored) {
  QSqlQuery& query = run(sql, stored).query;
  // Firebird's driver complains aloud when it is asked this after a change of the structure, and a block has no answer.
  const bool hasRows = !sql.startsWith(u"CREATE ") && !sql.startsWith(u"ALTER ") && !sql.startsWith(u"DROP ") &&
                       !sql.startsWith(u"EXECUTE BLOCK ");
  // Asked before finish(), which ends the result that the count belongs to.
  const int count = hasRows ? query.numRowsAffected() : 0;
  query.finish();
  return count;
}

QVariant Connection::dataVersion() {
  QSqlQuery query(driver_);
  if (!query.exec(dialect_->dataVersion()) || !query.next()) throw dialect_->error(query.lastError());
  return query.value(0);
}

void Connection::beginReading() {
  if (!driver_.transaction()) throw dialect_->error(driver_.lastError());
}

void Connection::endReading() {
  driver_.commit();
  transactionEnded();
}

void Connection::begin() {
  dialect_->begin(driver_);
}

void Connection::commit() {
  dialect_->commit(driver_);
  transactionEnded();
}

void Connection::rollback() {
  // Before the rollback, so that the statements are dropped even if it throws.
  transactionEnded();
  dialect_->rollback(driver_);
}

void Connection::transactionEnded() {
  if (!dialect_->keepsStatements()) statements_.clear();
}
