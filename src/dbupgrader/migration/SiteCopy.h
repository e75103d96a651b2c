#pragma once

#include <vector>

#include "database/longwork/Snapshot.h"

class TMyDatabase;
class UpdateContext;
struct TableSchema;

// The rows of an embedded database of today's structure, on their way to a server. Rows of systems that don't exist
// stay behind, and an empty MACHINENAME becomes this computer's. What goes wrong in a table is an error line, and the
// next table follows.
class SiteCopy {
 public:
  SiteCopy(UpdateContext& context, const DatabaseAlias& source);

  void copyInto(TMyDatabase& target);  // in place of all that it holds, within the caller's transaction

  // Every field of every row with the source as it is stored, so that it shows what a text or number lost on the way.
  void compareWith(const DatabaseAlias& target);

 private:
  qint64 count(const TableSchema& table, const QString& condition);
  Snapshot::Walk walkSource(const TableSchema& table);  // its values as they are stored
  void copy(const TableSchema& table, TMyDatabase& target);
  void compare(const TableSchema& table, Snapshot& target);
  void forEachTable(const QString& errorText, const std::function<void(const TableSchema&)>& work);

  UpdateContext& context_;
  Snapshot source_;
  std::vector<const TableSchema*> tables_;  // masters first
};
