/*
 * Runs the statements of one connection, directly on an embedded database or through a ServerLine
 * to a server. Statements pass beforeStatement(), which sees to a lost line and the shared
 * reading, and then call(), which sends each failure through fail(). Writes go through change(),
 * which tells listeners about them. depth_ counts nested transactions: the outermost is a real
 * one, inner ones are savepoints. A timer compares the database's version with version_ to notice
 * what others wrote.
 */
#include "database/TMyDatabase.h"

#include <QTimer>
#include <atomic>

#include "database/TableFields.h"
#include "database/engines/Connection.h"
#include "database/engines/ServerLine.h"

namespace {

constexpr int kLookForOtherWriters = 1000;  // milliseconds
constexpr int kSharedReading = 100;         // milliseconds
constexpr int kRestAfterBusy = 1000;        // milliseconds
constexpr int kReconnectEvery = 2000;       // milliseconds
constexpr int kLongestBeginning = 15'000;   // milliseconds: a writer is refused after half a second

// Atomic, as connections in different threads may count here. Its value is compared with an
// earlier one to see whether a transaction has ended meanwhile.
std::atomic<quint64> writtenByProgram = 0;  // transactions of all connections

QString equal(const QStringList& fields) {
  QStringList parts;
  for (const QString& field : fields) parts += Dialect::quoted(field) + " = ?";
  return parts.join(" AND ");
}

// Takes the first so many fields of the key. With 0 there is no condition, and the statement
// applies to the whole table.
QString where(const TableSchema& table, qsizetype keys) {
  return keys == 0 ? QString() : " WHERE " + equal(table.key.first(keys));
}

QString columns(const TableSchema& table) {
  return Dialect::quoted(fieldNames(table));
}

}  // namespace

// Work for a server may outlive the wait for it: it takes what it needs by value.
template <typename Work>
auto TMyDatabase::call(Work work, const QDeadlineTimer& limit) try {
  if (embedded_) return std::invoke(work, *embedded_);
  // Refused at once, without waiting for the limit.
  if (isLost_) throw server_->whyClosed();
  return server_->call(std::move(work), limit);
} catch (const DatabaseError& error) {
  // fail() throws in all cases, so no result is needed here.
  fail(error);
}

TMyDatabase::TMyDatabase(const DatabaseAlias& alias, QObject* parent)
    : QObject(parent), alias_(alias), dialect_(Dialect::of(alias.engine)) {
  if (alias.isEmbedded()) {
    embedded_ = std::make_unique<Connection>(alias);
    embedded_->open();
  } else {
    server_ = std::make_unique<ServerLine>(alias);
    server_->awaitOpen();
  }
  auto* timer = new QTimer(this);
  connect(timer, &QTimer::timeout, this, &TMyDatabase::lookForOtherWriters);
  timer->start(kLookForOtherWriters);
  // version_ is still empty at this first look, so it is noted without being reported as a change.
  lookForOtherWriters();  // what others write from now on counts
}

// RollbackTrans() lowers depth_ even when the engine refuses, so the loop comes to an end.
TMyDatabase::~TMyDatabase() {
  while (depth_ > 0) RollbackTrans();
}

QSqlDatabase& TMyDatabase::connection() {
  if (!embedded_) throw DatabaseError(DatabaseError::Kind::Other, "Only an embedded database can be reached directly");
  return embedded_->driver();
}

void TMyDatabase::fail(const DatabaseError& error) {
  // Asked first: once the line is lost, the caller gets the reason it closed instead of the
  // statement's own error.
  if (server_ && (error.kind() == DatabaseError::Kind::NoAnswer || dialect_->isConnectionLost(error))) {
    loseServer();
    throw server_->whyClosed();
  }
  // After such a failure the engine may have dropped the transaction. The mark keeps later
  // statements from being stored without the earlier ones.
  isSpoiled_ |=
      depth_ > 0 && (error.kind() == DatabaseError::Kind::DiskFull || error.kind() == DatabaseError::Kind::Damaged);
  // Beginning a transaction comes here too, as depth_ is raised only after it. Within a
  // transaction nothing is remembered.
  if (depth_ == 0 && error.kind() == DatabaseError::Kind::Busy) {
    if (server_) server_->endDead(&FirebirdDialect::idleWriters);
    busy_ = error;
    rest_.setRemainingTime(kRestAfterBusy);
    restingSince_ = writtenByProgram;
  }
  throw error;
}

void TMyDatabase::endDeadPrograms() {
  if (server_) server_->endDead(&FirebirdDialect::ofWatchingPrograms);
}

// Every writer of this thread would wait its half second anew, and the thread would stand still for as long as the
// other program writes. A transaction of this program that ends shows that the lock is free again.
void TMyDatabase::refuseWhileResting() {
  // The old error is thrown again while the rest lasts and no transaction of this program has
  // ended since.
  if (busy_ && !rest_.hasExpired() && restingSince_ == writtenByProgram) throw *busy_;
}

void TMyDatabase::loseServer() {
  // Several failures may report the same loss, but listeners are told once.
  if (std::exchange(isLost_, true)) return;
  // The shared reading went with the connection, so there is nothing to end.
  isReading_ = false;
  server_->giveUp();
  // An expired timer, so that the first reconnect() may try at once.
  nextTry_ = {};
  emit answeringChanged(false);
}

// After a server or the network was away. Nobody waits for the new connection: who asks in between is refused at once.
void TMyDatabase::reconnect() {
  if (server_->isOpen()) {
    isLost_ = false;
    // Others may have written while the line was away, so this counts as a change.
    ++changes_;
    emit answeringChanged(true);
  } else if (!server_->isOpening() && nextTry_.hasExpired()) {
    // Set before the try, so that tries begin at least this far apart however often somebody asks.
    nextTry_.setRemainingTime(kReconnectEvery);
    server_ = std::make_unique<ServerLine>(alias_, server_->whyClosed());
  }
}

// On a server even reading needs a transaction, and beginning one costs more than most questions. So questions share
// one for a moment, unless somebody in this program has written since.
void TMyDatabase::beginReading() {
  if (isReading_ && (reading_.hasExpired(kSharedReading) || readingSince_ != writtenByProgram)) endReading();
  if (isReading_) return;
  // Noted before the reading begins: a write that ends in between then makes the numbers differ
  // and isn't overlooked.
  readingSince_ = writtenByProgram;
  call(&Connection::beginReading);
  isReading_ = true;
  reading_.start();
}

void TMyDatabase::endReading() {
  if (!isReading_) return;
  // Before the call, so that a failure doesn't leave a reading marked as open that may be gone.
  isReading_ = false;
  call(&Connection::endReading);
}

void TMyDatabase::beforeStatement() {
  if (isSpoiled_)
    throw DatabaseError(DatabaseError::Kind::Other, "A part of this change has failed, so nothing of it is stored.");
  // Within a transaction a lost line isn't renewed. call() refuses the statement, and the second
  // half of a change can't end up alone on a new connection.
  if (depth_ > 0) return;
  if (isLost_) reconnect();
  if (!dialect_->keepsStatements()) beginReading();
}

void TMyDatabase::run(const QString& sql) {
  beforeStatement();
  call([sql](Connection& connection) { connection.execute(sql); });
}

Rows TMyDatabase::read(const TableSchema& table, const QString& sql, const QVariantList& stored) {
  beforeStatement();
  // The table may go by reference even if the work outlives the wait, because it belongs to the
  // one Schema, which stays until the program ends. Text and values are copied.
  return call([&schema = table, sql, stored](Connection& connection) { return connection.read(schema, sql, stored); });
}

QVariantList TMyDatabase::storedKey(const TableSchema& table, const QVariantList& key) const {
  // A shorter key is fine and stands for all records that begin with it.
  if (key.size() > table.key.size())
    throw DatabaseError(DatabaseError::Kind::Other, table.name + " has no key of so many fields");
  QVariantList stored;
  for (qsizetype i = 0; i < key.size(); ++i) stored += dialect_->toStored(*table.field(table.key[i]), key[i]);
  return stored;
}

std::optional<Row> TMyDatabase::find(const QString& name, const QVariantList& key) {
  const TableSchema& table = Schema::instance().table(name);
  // With fewer fields several records could match, and the first would be returned as if it were
  // the one.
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
  return read(table, sql, storedKey(table, prefix));
}

bool TMyDatabase::exists(const QString& name, const QVariantList& prefix) {
  const TableSchema& table = Schema::instance().table(name);
  const QString sql = limited("SELECT 1 FROM " + Dialect::quoted(table.name) + where(table, prefix.size()), 1);
  return !read(table, sql, storedKey(table, prefix)).empty();
}

int TMyDatabase::change(const TableSchema& table, const QString& sql, const QVariantList& stored, Count rows) {
  // A write on its own gets a transaction here, so that CommitTrans() can keep version_ in step.
  // The inner call finds depth_ at 1 and goes on below.
  if (depth_ == 0 && dialect_->countsOwnWrites()) {
    Transaction transaction(*this);
    const int count = change(table, sql, stored, rows);
    transaction.commit();
    return count;
  }
  // Inside a transaction StartTrans() has asked already.
  if (depth_ == 0) refuseWhileResting();
  beforeStatement();
  const int count = call([=](Connection& connection) {
    // Count::One spares the question for the number of rows and answers 1.
    if (rows == Count::Asked) return connection.change(sql, stored);
    connection.execute(sql, stored);
    return 1;
  });
  ++changes_;
  emit written(table.name);
  // Without a transaction the statement is stored at once. Otherwise CommitTrans() tells it at the
  // end.
  if (depth_ == 0) emit committed();
  return count;
}

static QPair<QStringList, QVariantList> storedFields(const Dialect& dialect, const TableSchema& table, const Row& row) {
  QStringList names;
  QVariantList values;
  for (const auto& [name, value] : row) {
    const FieldSchema* field = table.field(name);
    // An unknown name is refused before anything is sent.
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
         values, Count::One);
}

void TMyDatabase::upsert(const QString& name, const Row& row) {
  const TableSchema& table = Schema::instance().table(name);
  const auto [fields, values] = storedFields(*dialect_, table, row);
  // The values follow the order of the fields given to the dialect, which its statement has to
  // keep to.
  change(table, dialect_->upsert(table, fields), values, Count::One);
}

bool TMyDatabase::update(const QString& name, const QVariantList& key, const Row& changes) {
  const TableSchema& table = Schema::instance().table(name);
  // An UPDATE without fields isn't valid SQL. The answer still says whether there is such a
  // record, which TFlushTable::post() relies on.
  if (changes.isEmpty()) return exists(table.name, key);
  const auto [fields, values] = storedFields(*dialect_, table, changes);
  QStringList parts;
  for (const QString& field : fields) parts += Dialect::quoted(field) + " = ?";
  // The question marks of SET come before those of WHERE, so the new values go before the key.
  return change(table, "UPDATE " + Dialect::quoted(table.name) + " SET " + parts.join(", ") + where(table, key.size()),
                values + storedKey(table, key)) > 0;
}

int TMyDatabase::remove(const QString& name, const QVariantList& prefix) {
  const TableSchema& table = Schema::instance().table(name);
  // An empty prefix deletes all records of the table.
  return change(table, "DELETE FROM " + Dialect::quoted(table.name) + where(table, prefix.size()),
                storedKey(table, prefix));
}

Rows TMyDatabase::select(const QString& table, const QString& sql, const QVariantList& values) {
  QVariantList stored;
  // Converted by the value's own type, since it isn't known which field it is compared with.
  for (const QVariant& value : values) stored += dialect_->toStored(value);
  return read(Schema::instance().table(table), sql, stored);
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
    refuseWhileResting();
    if (isLost_) reconnect();
    // The shared reading has to end before a transaction of its own begins on the connection.
    endReading();
    call(&Connection::begin, QDeadlineTimer(kLongestBeginning));
  } else {
    // The second level opens step1, the third step2. CommitTrans() and RollbackTrans() reach the
    // same number as depth_ less one.
    run("SAVEPOINT step" + QString::number(depth_));
  }
  // Last, so that a beginning that failed leaves nothing to undo.
  ++depth_;
}

void TMyDatabase::CommitTrans(bool isTold) {
  if (depth_ == 0) return;
  if (depth_ > 1) {
    if (alias_.engine == DatabaseAlias::Engine::Firebird)
      beforeStatement();  // it lets go of a savepoint when the name is used again, which saves the way to the server
    else
      run("RELEASE SAVEPOINT step" + QString::number(depth_ - 1));
    --depth_;  // the step belongs to the outer transaction now, which commits or undoes it
    return;
  }
  // depth_ stays at 1 when this or the commit throws, so the caller still has to roll back.
  if (isSpoiled_)
    throw DatabaseError(DatabaseError::Kind::Other, "A part of this change has failed, so nothing of it is stored.");
  commit(isTold);
  depth_ = 0;
  ++writtenByProgram;
  emit committed();
}

// A server that falls silent now may have got the word, or may still get it. If it stores the work, that is noticed as
// another's change.
void TMyDatabase::commit(bool isTold) {
  const bool isCounted = dialect_->countsOwnWrites();
  // Has to run inside the transaction, before the commit.
  if (isCounted && !isTold) run(dialect_->keepVersion());
  // If the line was lost before, call() refuses without sending the commit, and the outcome isn't
  // in doubt. Only a loss during the commit itself leaves it open.
  const bool wasLost = isLost_;
  try {
    call(&Connection::commit);
    // Own writes aren't another's: with 41 noted, a commit here makes it 42, and
    // lookForOtherWriters() stays silent until it reads something else.
    if (isCounted && isTold) version_ = version_.toLongLong() + 1;
  } catch (const DatabaseError& error) {
    if (wasLost || !isLost_) throw;
    throw DatabaseError(DatabaseError::Kind::Unconfirmed,
                        error.message() + " The last change may have been stored or not: look before you repeat it.");
  }
}

void TMyDatabase::RollbackTrans() {
  if (depth_ == 0) return;
  // Lowered before the engine is asked, so that the level counts as ended even if that fails. It
  // also gives the number of the savepoint to return to.
  --depth_;
  // The engine may have undone everything by itself already, as it does on a full disk.
  try {
    if (depth_ == 0)
      call(&Connection::rollback);
    else
      run("ROLLBACK TO SAVEPOINT step" + QString::number(depth_));
  } catch (const DatabaseError&) {
    isSpoiled_ = true;  // what follows would be stored without what went before
  }
  if (depth_ == 0) {
    // The mark holds until the outermost level ends. In a spoiled transaction an inner rollback is
    // refused by beforeStatement() and leaves it set.
    isSpoiled_ = false;
    // Undone work frees the lock as stored work does, so writers that rest may try again.
    ++writtenByProgram;
  }
  // Rows read during the transaction may hold values that were never stored.
  ++changes_;
  emit rolledBack();
}

void TMyDatabase::lookForOtherWriters() {
  // The look waits until the transaction is over, since it would end or disturb what is open.
  if (depth_ > 0) return;
  if (isLost_) reconnect();
  QVariant version;
  try {
    // An open reading may still show the state at its beginning, and with it the old version.
    endReading();
    version = call(&Connection::dataVersion);
  } catch (const DatabaseError&) {
    // version_ keeps the last one seen, so that what others write during a failure is noticed at
    // the next look that succeeds.
    return;
  }
  const bool isChanged = !version_.isNull() && version != version_;
  version_ = version;
  if (!isChanged) return;
  ++changes_;
  emit changedElsewhere();
}
