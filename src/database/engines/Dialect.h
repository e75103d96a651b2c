#pragma once

#include <QDateTime>
#include <QDeadlineTimer>
#include <QSqlError>
#include <memory>

#include "database/DatabaseError.h"
#include "database/Schema.h"
#include "machine/DatabaseAlias.h"

class QSqlDatabase;

// What differs between the engines: how a connection is made, how values are stored, a few statements, error codes.
class Dialect {
 public:
  static std::unique_ptr<const Dialect> of(DatabaseAlias::Engine engine);
  virtual ~Dialect() = default;

  virtual QString driver() const = 0;
  virtual void open(QSqlDatabase& connection, const DatabaseAlias& alias) const = 0;

  virtual QVariant toStored(const FieldSchema& field, const QVariant& value) const = 0;
  virtual QVariant toStored(const QVariant& value) const = 0;  // a parameter that belongs to no field
  virtual QVariant fromStored(const FieldSchema& field, const QVariant& stored) const = 0;

  virtual QStringList createTable(const TableSchema& table) const = 0;  // with its indexes
  virtual QString upsert(const TableSchema& table, const QStringList& fields) const = 0;
  virtual QString limited(const QString& select, int count) const = 0;

  // Transactions. Beginning one is the only moment that waits for other writers, for half a second; then it fails as
  // busy.
  virtual void begin(QSqlDatabase& connection, const QDeadlineTimer& limit = QDeadlineTimer(kBusyTimeout)) const = 0;
  virtual void commit(QSqlDatabase& connection) const = 0;
  virtual void rollback(QSqlDatabase& connection) const = 0;

  // A SELECT whose answer changes when others write. On a server it counts the transactions of all, ours too.
  virtual QString dataVersion() const = 0;
  virtual bool countsOwnWrites() const { return false; }
  virtual QString keepVersion() const { return {}; }  // takes the open transaction out of that count

  // Whether a prepared statement outlives the transaction that it ran in, and reading alone needs none.
  virtual bool keepsStatements() const { return true; }

  virtual bool isConnectionLost(const DatabaseError&) const { return false; }

  virtual DatabaseError::Kind kind(const QSqlError& error) const = 0;
  DatabaseError error(const QSqlError& error) const;  // in words for the operator

  // Refuses numbers that don't fit and cuts texts to their width: the same on every engine.
  static QVariant fitted(const FieldSchema& field, const QVariant& value);
  static constexpr int kBusyTimeout = 500;  // milliseconds

  static QString quoted(const QString& name) { return '"' + QString(name).replace('"', "\"\"") + '"'; }
  static QString quoted(const QStringList& names) { return '"' + names.join("\", \"") + '"'; }

 protected:
  // A time that was stored in another zone, or by a panel's clock, may be one that this computer's clock skips in
  // spring. It is a time all the same.
  static QDateTime asRead(const QDateTime& time);

  void run(QSqlDatabase& connection, const QString& statement) const;
};
