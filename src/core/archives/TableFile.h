#pragma once

#include <QSqlDatabase>
#include <QSqlQuery>
#include <optional>

#include "database/Row.h"
#include "database/Schema.h"

// A small SQLite file that holds one table, under the name, and with the fields and the key, that it has in the
// database. The same in both editions. Belongs to the thread that made it; failures are DatabaseErrors.
class TableFile {
 public:
  enum class Mode { Create, Read };
  enum class Order { Key, Reversed };  // of events: the newest first, the oldest first

  // What is read may come from anywhere: it is never changed, and nothing in it is run.
  TableFile(const QString& file, const TableSchema& table, Mode mode);
  Q_DISABLE_COPY_MOVE(TableFile)

  bool has(const QString& field) const { return columns_.contains(field); }  // none, unless it holds a real table

  qint64 count();
  void verify(qint64 rows);  // every page is sound, and there are so many rows

  // Rows as the database would give them. Fields that the file lacks are nothing.
  void rewind(Order order = Order::Key, const QStringList& fields = {}, const QVariantList& prefix = {});
  Rows next(int most);               // none at the end
  std::optional<Row> nextChecked();  // empty when one of its values is none of its field

  void insert(const Rows& rows);
  void limitTo(qint64 bytes);  // beyond that the disk counts as full

 protected:
  void require(const QStringList& fields, const QString& what) const;
  QSqlQuery run(const QString& sql, const QVariantList& values = {});
  QStringList fieldNames() const;
  QStringList typedColumns() const;  // as the database would store them, whatever the file holds
  QString reversedKey() const;

 private:
  struct Connection : QSqlDatabase {
    Connection();
    ~Connection();
  };

  void execute(QSqlQuery& query, const QVariantList& values);
  QSqlQuery prepared(const QString& sql);
  void findColumns();

  const TableSchema& table_;
  Connection connection_;
  QHash<QString, QString> columns_;  // by field
  std::optional<QSqlQuery> walk_;
  std::vector<const FieldSchema*> walked_;
};
