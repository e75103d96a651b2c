/*
 * Grades the damage of one table and repairs it with the least work that will do. Verify() turns
 * the result of checkTable() into a level and collects the messages; VerifyAndRebuild() uses that
 * level to choose between remaking indexes and a full Rebuild(). A rebuild sets the old table
 * aside, makes it anew and copies the records, all in one transaction. It works with two
 * connections: one writes, while the other still sees the catalogue and records as they were
 * before.
 */
#include "database/repair/TTUtility.h"

#include <QScopeGuard>

#include "database/CreateDatabase.h"
#include "database/TMyDatabase.h"
#include "database/engines/Dialect.h"
#include "database/repair/LinksOff.h"
#include "database/repair/TIdxUtl.h"
#include "database/repair/TableCheck.h"
#include "database/repair/TableCopy.h"
#include "machine/ServerPlace.h"

namespace {

constexpr int kNotRepairable = 4;

QStringList names(TMyDatabase& database, const QString& table, const QString& type) {
  QStringList found;
  // Automatic indexes have no SQL text and so aren't found; they can't be dropped by themselves.
  for (const Row& row : database.select(
           "TABLES", R"(SELECT "name" AS "MADE" FROM sqlite_schema WHERE "tbl_name" = ? AND "type" = ? AND "sql" > '')",
           {table, type}))
    found += row.text("MADE");
  return found;
}

// Whether every page of an index can be read. What can't be read can't be dropped either.
bool isReadable(TMyDatabase& database, const TableSchema& table, const QString& index) try {
  // A plain COUNT(*) would choose an index for itself.
  database.select(table.name, "SELECT COUNT(rowid + 0) FROM " + Dialect::quoted(table.name) + " INDEXED BY " +
                                  Dialect::quoted(index));
  return true;
} catch (const DatabaseError& error) {
  // A lock says nothing about the index, and would otherwise count as readable below.
  if (error.kind() == DatabaseError::Kind::Busy) throw;
  return error.kind() != DatabaseError::Kind::Damaged;  // there is no such index: a key that is one number has none
}

// Renames the table to a name that is free and takes its indexes away. Of a damaged index only the entry in the
// catalogue can go; its pages stay unused until the file is renewed.
QString setAside(TMyDatabase& before, TMyDatabase& database, const TableSchema& table) {
  // For a table ITEMS this is ITEMS_, or ITEMS__ when an earlier rebuild has left the first.
  QString backup = table.name + '_';
  while (!names(before, backup, "table").isEmpty()) backup += '_';
  database.execute(table.name, "ALTER TABLE " + Dialect::quoted(table.name) + " RENAME TO " + Dialect::quoted(backup));
  // The other connection doesn't see the uncommitted rename, so it still finds the indexes under
  // the old table name. They must go because index names are unique in the whole database, and the
  // new table needs them.
  for (const QString& index : names(before, table.name, "index")) {
    if (isReadable(before, table, index)) {
      database.execute(table.name, "DROP INDEX " + Dialect::quoted(index));
      continue;
    }
    database.execute(table.name, "PRAGMA writable_schema = ON");
    database.execute(table.name, R"(DELETE FROM sqlite_schema WHERE "type" = 'index' AND "name" = ?)", {index});
    // RESET also makes the connection read the catalogue again; otherwise it would go on using the
    // deleted entry.
    database.execute(table.name, "PRAGMA writable_schema = RESET");
  }
  return backup;
}

}  // namespace

void TTUtility::SetTableName(const QString& name) {
  const TableSchema* table = Schema::instance().find(name);
  if (!table) throw ETUtilityError("Table not found.");
  table_ = table->name;
  // The level belonged to the table before. The errors stay, as they are collected over several
  // tables.
  level_ = 0;
}

int TTUtility::Verify() {
  if (table_.isEmpty()) throw ETUtilityError("Invalid TUVerify parameters");
  // Also sent when the examination throws; by then its connection is closed.
  const auto ended = qScopeGuard([this] { emit verified(); });
  level_ = examine();
  return level_;
}

int TTUtility::examine() {
  const auto found = [this](int level, const QStringList& messages) {
    for (const QString& message : messages) errors_.push_back({table_, message, level});
    return level;
  };
  if (isMultiUser(alias_))
    return found(kNotRepairable, {"The database server checks this database with a tool of its own"});
  const TableSchema& table = Schema::instance().table(table_);
  const int indexes = int(table.indexes.size());
  emit OnInfoVerify({.phase = TVerifyCBData::Status, .message = table_});
  const auto tell = [&](int percent) {
    // The check is a single step, so all phases get the same state: unknown before it, 100 after
    // it. With 3 indexes the count goes from 0 of 3 straight to 3 of 3.
    for (int phase = TVerifyCBData::Header; phase <= TVerifyCBData::Integrity; ++phase)
      emit OnInfoVerify({TVerifyCBData::Phase(phase), percent, {}, percent == 100 ? indexes : 0, indexes});
  };
  tell(TVerifyCBData::kInWork);
  try {
    TMyDatabase database(alias_);
    const TableCheck check = checkTable(database, table);
    tell(100);
    // The worst finding comes first: a damaged table that also has a stale index must get 2, since
    // level 1 would only have its indexes remade.
    if (check.isMissing) return found(3, {"The table is missing"});
    if (!check.isAsDeclared) return found(3, QStringList{"The table has another structure"} + check.messages);
    if (!check.damage.isEmpty()) return found(2, check.messages);
    if (check.indexes.isEmpty()) return 0;
    return found(1, QStringList{"Out of date: " + check.indexes.join(", ")} + check.messages);
  } catch (const DatabaseError& error) {
    // Other errors, such as a lock, tell nothing about the state of the table and go to the
    // caller.
    if (error.kind() != DatabaseError::Kind::Damaged) throw;
    return found(kNotRepairable, {error.message()});
  }
}

void TTUtility::Rebuild() {
  if (table_.isEmpty()) throw ETUtilityError("Invalid TURebuild parameters");
  if (isMultiUser(alias_)) throw ETUtilityError("The database server repairs this database with a tool of its own");
  // Declared before the connections, so it fires after they are closed, also when the rebuild
  // fails.
  const auto ended = qScopeGuard([this] { emit rebuilt(); });
  emit OnInfoRebuild({.percent = 0});
  lost_ = 0;
  const TableSchema& table = Schema::instance().table(table_);
  TMyDatabase before(alias_);
  TMyDatabase database(alias_);
  // SQLite ignores a change of foreign_keys within a transaction, so this must precede it. It is
  // also destroyed after it, when the links can be enforced again.
  const LinksOff linksOff(database);
  Transaction transaction(database);
  const bool isMissing = names(before, table_, "table").isEmpty();
  const QString backup = isMissing ? QString() : setAside(before, database, table);
  createTable(database, table);
  if (!isMissing) {
    // Reads under the table's own name, because this connection doesn't see the rename.
    const TableCopy copy = copyReadable(before.connection(), database, table,
                                        [this](int percent) { emit OnInfoRebuild({.percent = percent}); });
    lost_ = copy.lost;
    emit OnInfoRebuild({.message = QString("%1 records, %2 lost")
                                       .arg(copy.copied)
                                       .arg(lost_ ? QString::number(*lost_) : "an unknown number")});
    // Dropping a table walks through its key's automatic index too, so that must be readable as
    // well. A key without such an index passes.
    if (copy.isWhole && isReadable(before, table, "sqlite_autoindex_" + table_ + "_1"))
      database.execute(table_, "DROP TABLE " + Dialect::quoted(backup));
  }
  // An unknown loss differs from 0 as well and is treated as one.
  if (isMissing || lost_ != 0) {
    insertShippedRows(database, table);
    // Before the commit, so that the note and the new table are stored together.
    noteLoss(database, isMissing ? std::nullopt : lost_);
  }
  transaction.commit();
  emit OnInfoRebuild({.percent = 100});
}

bool TTUtility::report(const QString& message, Process process) {
  emit OnInfoVerReb(message, process);
  // A receiver of the signal may have called abort() just now, so the flag is read after sending.
  return !aborted_;
}

void TTUtility::VerifyAndRebuild() {
  // An abort() from before this call has no effect.
  aborted_ = false;
  if (!report("VERIFYING TABLE            :" + table_, Process::Verify)) return;
  Verify();
  if (level_ == 0 && !AlwaysRebuild) {
    report("NO REBUILD REQUIRED", Process::Verify);
    return;
  }
  if (level_ >= kNotRepairable) {
    report(table_ + "Can not rebuild, status was:" + QString::number(level_), Process::Rebuild);
    return;
  }
  if (!report("Verify status was          :" + QString::number(level_), Process::Verify)) return;
  if (!report("Structure used for rebuild :" + table_, Process::Verify)) return;
  if (!report("REBUILDING TABLE . . .", Process::Rebuild)) return;
  // The table itself is whole, so its records needn't be copied. Levels 2 and 3 need the full
  // rebuild, and so does 0 when AlwaysRebuild is set.
  if (level_ == 1) {
    TIdxUtl indexes(alias_);
    indexes.SetTableName(table_);
    indexes.RegenIndexes();
  } else {
    Rebuild();
  }
  report("REBUILD COMPLETED SUCCESSFULLY", Process::Rebuild);
}

int TTUtility::RecordCount() try {
  TMyDatabase database(alias_);
  const Rows answer = database.select(table_, "SELECT COUNT(*) FROM " + Dialect::quoted(table_));
  return answer.front().begin()->second.toInt();
} catch (const DatabaseError&) {
  return -1;
}

int TTUtility::FieldCount() const {
  return int(Schema::instance().table(table_).fields.size());
}

int TTUtility::RecordSize() const {
  int size = 0;
  // A text of width 20, a Boolean, a DateTime and one field of another type make 20 + 1 + 8 + 4 =
  // 33.
  for (const FieldSchema& field : Schema::instance().table(table_).fields)
    size += field.type == FieldType::Text       ? field.width
            : field.type == FieldType::Boolean  ? 1
            : field.type == FieldType::DateTime ? 8
                                                : 4;
  return size;
}
