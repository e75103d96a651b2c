#pragma once

#include <QDeadlineTimer>
#include <QElapsedTimer>
#include <QHash>
#include <QObject>
#include <QSqlDatabase>
#include <QSqlQuery>
#include <memory>
#include <optional>

#include "database/DatabaseError.h"
#include "database/Row.h"
#include "database/Schema.h"
#include "machine/DatabaseAlias.h"

class Connection;
class Dialect;
class ServerLine;

// One connection to the suite's database. It reads and writes rows by their keys, the same on SQLite and on Firebird,
// and returns an answer when it has all of it. What belongs together is written in one Transaction: all of it is
// stored, or nothing. One writes at a time, the next one waits for half a second; readers never wait. Signals tell who
// shows rows that they have changed, here or elsewhere. A connection belongs to the thread that made it.
//
// No call waits without end for a server (see ServerLine). Once it is silent, every call fails at once as NoAnswer,
// until a new connection stands; that is made in the background.
//
// Statements that these operations don't cover are written in plain SQL with every name in double quotes and every
// value as a parameter. Failures are DatabaseErrors.
class TMyDatabase : public QObject {
  Q_OBJECT

 public:
  explicit TMyDatabase(const DatabaseAlias& alias, QObject* parent = nullptr);
  ~TMyDatabase() override;

  const DatabaseAlias& alias() const { return alias_; }

  // Rows by key. A key is given by the values of the table's key fields in their order; a shorter list is a prefix.
  std::optional<Row> find(const QString& table, const QVariantList& key);
  Rows rows(const QString& table, const QVariantList& prefix = {});  // in key order; for sets known to be small
  bool exists(const QString& table, const QVariantList& prefix);

  void insert(const QString& table, const Row& row);
  void upsert(const QString& table, const Row& row);  // changes only the fields that the row holds
  bool update(const QString& table, const QVariantList& key, const Row& fields);  // false when there is no such row
  int remove(const QString& table, const QVariantList& prefix);                   // how many there were

  // Plain SQL. The table tells the types of the columns that bear its field names, and whom a change concerns.
  Rows select(const QString& table, const QString& sql, const QVariantList& values = {});
  int execute(const QString& table, const QString& sql, const QVariantList& values = {});

  // The SQL text that returns at most so many rows of a SELECT.
  QString limited(const QString& select, int count) const;

  // Prefer the guard Transaction. Nested starts are steps of the outer transaction that can be undone alone.
  void StartTrans();
  void CommitTrans(bool isTold = true);  // to other connections
  void RollbackTrans();
  bool InTransaction() const { return depth_ > 0; }

  // Another number whenever something may have changed, by this connection or by others as far as they are known.
  quint64 version() const { return changes_; }

  void lookForOtherWriters();  // now, without waiting for the next second

  bool isAnswering() const { return !isLost_; }

  // A server takes main programs whose computer has lost its power or its line for connected, for hours. In ten seconds
  // it no longer does.
  void endDeadPrograms();

  // The driver's connection to an embedded database, for what only one engine has.
  QSqlDatabase& connection();
  const Dialect& dialect() const { return *dialect_; }

 signals:
  void written(const QString& table);  // by this connection, at once; a rollback may still follow
  void committed();                    // the outermost transaction, or a change outside of any
  void rolledBack();
  void changedElsewhere();  // another connection or program has changed something; looked for once a second
  void answeringChanged(bool isAnswering);  // the server; in the midst of a call, so ask the database nothing

 private:
  template <typename Work>
  auto call(Work work, const QDeadlineTimer& limit = QDeadlineTimer::Forever);
  [[noreturn]] void fail(const DatabaseError& error);
  void refuseWhileResting();
  void loseServer();
  void reconnect();
  void beginReading();
  void endReading();
  void commit(bool isTold);
  void beforeStatement();
  void run(const QString& sql);
  Rows read(const TableSchema& table, const QString& sql, const QVariantList& stored);
  enum class Count { Asked, One };  // of the changed rows. The question takes another way to a server
  int change(const TableSchema& table, const QString& sql, const QVariantList& stored, Count rows = Count::Asked);
  QVariantList storedKey(const TableSchema& table, const QVariantList& key) const;

  DatabaseAlias alias_;
  std::unique_ptr<const Dialect> dialect_;
  std::unique_ptr<Connection> embedded_;  // one of these two
  std::unique_ptr<ServerLine> server_;
  int depth_ = 0;
  bool isSpoiled_ = false;  // by a full disk or a damaged page: the engine may have undone everything by itself
  bool isLost_ = false;     // the server or the way to it
  QDeadlineTimer nextTry_;
  std::optional<DatabaseError> busy_;  // the last one, and how long it stands for the answer
  QDeadlineTimer rest_;
  quint64 restingSince_ = 0;
  bool isReading_ = false;  // in a transaction that questions share
  QElapsedTimer reading_;
  quint64 readingSince_ = 0;
  quint64 changes_ = 0;
  QVariant version_;  // the engine's own, of what others wrote
};

// Undoes its own work when it goes out of scope without commit(). Keep it short: no question, no event loop inside.
class Transaction {
 public:
  explicit Transaction(TMyDatabase& database) : database_(database) { database_.StartTrans(); }
  ~Transaction() {
    if (open_) database_.RollbackTrans();
  }
  Transaction(const Transaction&) = delete;
  Transaction& operator=(const Transaction&) = delete;

  void commit() {
    database_.CommitTrans();
    open_ = false;
  }

  // For a sign of life, which others look for by themselves. Told of a change, they would read anew all that they show.
  void commitUntold() {
    database_.CommitTrans(false);
    open_ = false;
  }

 private:
  TMyDatabase& database_;
  bool open_ = true;
};
