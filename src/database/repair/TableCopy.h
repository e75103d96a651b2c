#pragma once

#include <QString>
#include <functional>
#include <optional>

class QSqlDatabase;
class TMyDatabase;
struct TableSchema;

struct TableCopy {
  bool isWhole = true;  // nothing was lost, and every field has its place in the schema
  int copied = 0;
  std::optional<int> lost = 0;  // records; nothing where that isn't known, as of a missing table
};

// Copies what can be read of a damaged or outdated table, field by field of the same name. Both databases are embedded;
// they may be the same file, but must be two connections: a damaged page spoils the transaction that meets it. So the
// source still shows the table that the target has set aside in its transaction.
TableCopy copyReadable(
    QSqlDatabase& source, TMyDatabase& target, const TableSchema& table,
    const std::function<void(int percent)>& progress = [](int) {});

// The same for a table that the target has made by the source's own statement: every field, each value as it is stored.
TableCopy copyReadableAsStored(QSqlDatabase& source, TMyDatabase& target, const QString& table,
                               const std::function<void(int percent)>& progress);
