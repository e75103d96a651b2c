#pragma once

#include <functional>

class TMyDatabase;
struct TableSchema;

struct TableCopy {
  bool isMissing = false;
  bool isWhole = true;  // nothing was lost, and every field has its place in the schema
  int copied = 0;
  int lost = 0;  // records that couldn't be read
};

// Copies what can be read of a damaged or outdated table, field by field of the same name. Both databases are embedded;
// they may be the same file, but must be two connections: a damaged page spoils the transaction that meets it. So the
// source still shows the table that the target has set aside in its transaction.
TableCopy copyReadable(
    TMyDatabase& source, TMyDatabase& target, const TableSchema& table,
    const std::function<void(int percent)>& progress = [](int) {});
