#pragma once

#include <QHash>
#include <QSqlDatabase>
#include <QSqlQuery>
#include <memory>

#include "database/Row.h"
#include "database/engines/Dialect.h"

// The driver's connection with its prepared statements: all that TMyDatabase asks of an engine. It is opened, used and
// closed by one thread, and each call takes as long as the engine takes.
class Connection {
 public:
  explicit Connection(const DatabaseAlias& alias) : alias_(alias), dialect_(Dialect::of(alias.engine)) {}
  ~Connection() { close(); }

  void open();
  void close();  // undoes what isn't committed

  Rows read(const TableSchema& table, const QString& sql, const QVariantList& stored);
  int change(const QString& sql, const QVariantList& stored);  // how many rows
  void execute(const QString& sql, const QVariantList& stored = {}) { run(sql, stored).query.finish(); }
  QVariant dataVersion();

  // An answer that is fetched a page at a time, within one transaction. The walk is told by its number.
  int beginWalk(const TableSchema& table, const QString& sql, const QVariantList& stored);
  Rows nextPage(int walk);  // empty at the end
  void endWalk(int walk) { walks_.remove(walk); }

  void beginReading();
  void endReading();
  void begin();
  void commit();
  void rollback();

  QSqlDatabase& driver() { return driver_; }

 private:
  struct Statement {
    QSqlQuery query;
    const TableSchema* table = nullptr;       // whose types the columns below have
    std::vector<const FieldSchema*> columns;  // nullptr: a column of no field, passed on as it comes
    QStringList names;
  };

  std::shared_ptr<Statement> prepare(const QString& sql);
  Statement& prepared(const QString& sql);
  Statement& run(Statement& statement, const QVariantList& stored);
  Statement& run(const QString& sql, const QVariantList& stored) { return run(prepared(sql), stored); }
  static void learnColumns(Statement& statement, const TableSchema& table);
  Row currentRow(const Statement& statement) const;
  void finish(Statement& statement) const;
  void transactionEnded();

  const DatabaseAlias alias_;
  const std::unique_ptr<const Dialect> dialect_;
  QSqlDatabase driver_;
  QHash<QString, std::shared_ptr<Statement>> statements_;
  QHash<int, std::shared_ptr<Statement>> walks_;
  int lastWalk_ = 0;
};
