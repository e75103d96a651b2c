/*
 * Compares the indexes of one table with its records and remakes those that disagree.
 * SetTableName() has to come first; both operations then run the same check, which throws for a
 * missing or damaged table before any index is touched. For a database on a server they do
 * nothing.
 */
#include "database/repair/TIdxUtl.h"

#include "database/TMyDatabase.h"
#include "database/repair/TTUtility.h"
#include "database/repair/TableCheck.h"
#include "machine/ServerPlace.h"

namespace {

TableCheck check(TMyDatabase& database, const TableSchema& table) {
  TableCheck found = checkTable(database, table);
  if (found.isMissing) throw ETUtilityError("Table not found.");
  if (!found.damage.isEmpty())
    throw DatabaseError(DatabaseError::Kind::Damaged, table.name + ": " + found.damage.first());
  return found;
}

QStringList indexes(const TableSchema& table) {
  QStringList names{kPrimaryIndex};
  for (const IndexSchema& index : table.indexes) names += index.name;
  return names;
}

}  // namespace

void TIdxUtl::SetTableName(const QString& name) {
  const TableSchema* table = Schema::instance().find(name);
  if (!table) throw ETUtilityError("Table not found.");
  // Only a known name replaces the one set before.
  table_ = table->name;
}

bool TIdxUtl::CheckIndexes() {
  if (table_.isEmpty()) throw ETUtilityError("Either the TableName or Table must be specified");
  if (isMultiUser(alias_)) return true;  // the server keeps them
  TMyDatabase database(alias_);
  const TableSchema& table = Schema::instance().table(table_);
  const TableCheck found = check(database, table);
  // The check lists the indexes that disagree, so one that isn't listed is up to date.
  for (const QString& index : indexes(table)) emit onInfoIdxCheck(index, !found.indexes.contains(index));
  return found.indexes.isEmpty();
}

void TIdxUtl::RegenIndexes() {
  if (table_.isEmpty()) throw ETUtilityError("Either the TableName or Table must be specified");
  if (isMultiUser(alias_)) return;
  TMyDatabase database(alias_);
  const TableSchema& table = Schema::instance().table(table_);
  const TableCheck found = check(database, table);
  for (const QString& index : indexes(table)) {
    const bool isUpToDate = !found.indexes.contains(index);
    // The callback gets this by reference and may turn it either way: a good index can be remade,
    // a stale one left. Without a callback only the stale ones are remade.
    bool skip = isUpToDate;
    if (onInfoIdxRegen) onInfoIdxRegen(index, isUpToDate, skip);
    if (!skip) remakeIndex(database, table, index);
  }
}
