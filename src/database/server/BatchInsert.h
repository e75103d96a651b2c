#pragma once

#include "database/Row.h"

class TMyDatabase;
struct TableSchema;

// Inserts rows into a table on a server, many with one statement: the way there and back takes longer than a row does.
// Each row has all of the table's fields, in their order. A failure names the row's key.
class BatchInsert {
 public:
  BatchInsert(TMyDatabase& database, const TableSchema& table);

  void add(Row row);
  void finish();

  static QString keyText(const TableSchema& table, const Row& row);

 private:
  void insertTogether();
  void insertOneByOne();

  TMyDatabase& database_;
  const TableSchema& table_;
  const size_t size_;  // of a batch
  const QString statement_;
  Rows waiting_;
};

// Rows of several tables, all or none; on a server with one statement.
void insertTogether(TMyDatabase& database, const std::vector<std::pair<QString, Row>>& rows);
