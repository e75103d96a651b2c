#pragma once

#include <QSqlDatabase>
#include <QSqlQuery>

#include "core/archives/HistorySelection.h"

// The file of a table backup: a small SQLite file that holds the one table, under the name, and with the fields and the
// key, that it has in the database. The same in both editions. Belongs to the thread that made it; failures are
// DatabaseErrors.
class BackupTable {
 public:
  enum class Mode { Create, Read };
  enum class Order { Key, Reversed };  // of events: the newest first, the oldest first

  // What is read may come from anywhere: it is never changed, and nothing in it is run.
  BackupTable(const QString& file, History history, Mode mode);
  Q_DISABLE_COPY_MOVE(BackupTable)

  // Opened for reading; nothing when it is no such file, or holds no such table.
  static std::unique_ptr<BackupTable> tryOpen(const QString& file, History history);

  qint64 count();
  void verify(qint64 rows);  // every page is sound, and there are so many rows

  // Rows as the database would give them. Fields that the file lacks are nothing.
  void rewind(Order order = Order::Key, const QStringList& fields = {});
  Rows next(int most);  // none at the end

  void insert(const Rows& rows);
  void limitTo(qint64 bytes);  // beyond that the disk counts as full

  // The fast way from another SQLite file, the database or a backup: one chunk of the selection behind that key, whole
  // or not at all. Gives how many rows that were.
  void attach(const QString& source);
  int copyChunk(const HistorySelection& selection, const QVariantList& behind);
  QVariantList lastKey();  // as it is stored, for copyChunk; empty without rows

 private:
  struct Connection : QSqlDatabase {
    Connection();
    ~Connection();
  };

  QSqlQuery run(const QString& sql, const QVariantList& values = {});
  void execute(QSqlQuery& query, const QVariantList& values);
  QSqlQuery prepared(const QString& sql);
  void findColumns();
  QString reversedKey() const;

  const HistoryTable& table_;
  Connection connection_;
  QHash<QString, QString> columns_;  // by field
  std::optional<QSqlQuery> walk_;
  std::vector<const FieldSchema*> walked_;
};
