#pragma once

#include <QSet>
#include <QSqlDatabase>
#include <QVariant>
#include <chrono>
#include <future>

#include "database/engines/Dialect.h"

// The multi-user database on a server. Without a host the same engine runs inside the program.
class FirebirdDialect : public Dialect {
 public:
  static bool exists(const DatabaseAlias& alias);  // on its server
  // Whether the server itself is there and speaks within this time, however busy its databases are.
  static bool answers(const DatabaseAlias& alias, std::chrono::milliseconds limit);
  // The same without a wait, since looking up the server's name has no time limit.
  static std::future<bool> askWhetherThere(const DatabaseAlias& alias, std::chrono::milliseconds limit);
  // Makes the database with its tables, empty.
  static void create(const DatabaseAlias& alias);
  // Makes a database writable whose creation was cut short, before it had the table in which writers take turns.
  static void completeWriters(const DatabaseAlias& alias);
  // What the server calls a connection, and how another one has it ended there, with its transaction.
  static qint64 numberOf(const QSqlDatabase& connection);
  static void end(qint64 number, const QSqlDatabase& other);
  // Connections by number, each with a count that stands still when its computer is dead: those that may hold the
  // writers' lock while the server has nothing to do for them, and those of the programs that look at the database
  // every second.
  using Connections = QSet<std::pair<qint64, qint64>>;
  static Connections idleWriters(const QSqlDatabase& other);
  static Connections ofWatchingPrograms(const QSqlDatabase& other);
  static QString columnType(const FieldSchema& field);
  static bool tellsOfDamage(const QString& text);  // of the engine or one of its tools

  QString driver() const override { return "QIBASE"; }
  void open(QSqlDatabase& connection, const DatabaseAlias& alias) const override;
  QVariant toStored(const FieldSchema& field, const QVariant& value) const override {
    return toStored(fitted(field, value));
  }
  QVariant toStored(const QVariant& value) const override;
  QVariant fromStored(const FieldSchema& field, const QVariant& stored) const override;
  QStringList createTable(const TableSchema& table) const override;
  QString upsert(const TableSchema& table, const QStringList& fields) const override;
  QString limited(const QString& select, int count) const override;
  void begin(QSqlDatabase& connection, const QDeadlineTimer& limit) const override;
  void commit(QSqlDatabase& connection) const override;
  void rollback(QSqlDatabase& connection) const override;
  QString dataVersion() const override { return R"(SELECT BIN_AND("TURN", 4294967295) FROM "WRITERS")"; }
  bool countsOwnWrites() const override { return true; }
  QString keepVersion() const override { return R"(UPDATE "WRITERS" SET "TURN" = "TURN" + 4294967295)"; }
  bool keepsStatements() const override { return false; }
  bool isConnectionLost(const DatabaseError& error) const override;
  DatabaseError::Kind kind(const QSqlError& error) const override;
};
