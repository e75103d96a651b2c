#pragma once

#include "database/engines/Dialect.h"

// The embedded database: one file, many programs at once.
class SqliteDialect : public Dialect {
 public:
  // A short answer as the engine gives it, also about tables that the schema doesn't know.
  static QList<QVariantList> ask(QSqlDatabase& database, const QString& sql, const QVariantList& values = {});

  QString driver() const override { return "QSQLITE"; }
  void open(QSqlDatabase& connection, const DatabaseAlias& alias) const override;
  QVariant toStored(const FieldSchema& field, const QVariant& value) const override;
  QVariant toStored(const QVariant& value) const override;
  QVariant fromStored(const FieldSchema& field, const QVariant& stored) const override;
  QStringList createTable(const TableSchema& table) const override;
  QString upsert(const TableSchema& table, const QStringList& fields) const override;
  QString limited(const QString& select, int count) const override;
  // A transaction that reads first and writes later would fail at once when another program wrote in between.
  void begin(QSqlDatabase& connection, const QDeadlineTimer&) const override { run(connection, "BEGIN IMMEDIATE"); }
  void commit(QSqlDatabase& connection) const override { run(connection, "COMMIT"); }
  void rollback(QSqlDatabase& connection) const override { run(connection, "ROLLBACK"); }
  QString dataVersion() const override { return "PRAGMA data_version"; }
  DatabaseError::Kind kind(const QSqlError& error) const override;
};
