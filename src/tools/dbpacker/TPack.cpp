/*
 * Measures the tables of a database file and rewrites that file packed. Both jobs first refuse a
 * server database or an unfit version. The measuring reads through the job's own connection,
 * whereas packing closes it and works inside replaceDatabase, whose callback checks the old file
 * and fills the fresh one.
 */
#include "tools/dbpacker/TPack.h"

#include "database/DatabaseVersion.h"
#include "database/TMyDatabase.h"
#include "database/repair/ReplaceDatabase.h"
#include "machine/ServerPlace.h"
#include "tools/common/FileDamage.h"

namespace {

using Kind = DatabaseError::Kind;

void requirePackable(LongJob::Worker& worker, const DatabaseAlias& alias) {
  if (isMultiUser(alias)) throw DatabaseError(Kind::Other, "A database on a server can't be packed here");
  const DatabaseVersion version = checkDatabaseVersion(worker.database());
  if (version.isRefused()) throw DatabaseError(Kind::Other, version.refusal());
}

}  // namespace

// An index adds to the table that owns it: a table of 8192 bytes with an index of 4096 counts as
// 12288. Views have no root page and drop out.
TPack::Sizes TPack::measure(LongJob::Worker& worker, const DatabaseAlias& alias) {
  requirePackable(worker, alias);
  TMyDatabase& database = worker.database();
  Sizes sizes;
  for (const Row& tree : database.select(
           "TABLES", R"(SELECT "name" AS "TREE", "tbl_name" AS "OWNER" FROM sqlite_schema WHERE "rootpage" > 0)")) {
    worker.stopIfCancelled();
    const QString table = tree.text("OWNER");
    if (table.startsWith('_') || table.startsWith("sqlite_")) continue;
    for (const Row& sum :
         database.select("TABLES", R"(SELECT "pgsize" AS "BYTES" FROM dbstat WHERE "name" = ? AND "aggregate" = TRUE)",
                         {tree.text("TREE")}))
      sizes[table] += sum.value("BYTES").toLongLong();
  }
  return sizes;
}

TPack::Packed TPack::Execute(LongJob::Worker& worker, const DatabaseAlias& alias,
                             const std::function<void(const QString&)>& copying) {
  requirePackable(worker, alias);
  // The check above still needs this connection, and the file under it is about to be replaced.
  worker.closeDatabase();
  Packed packed;
  replaceDatabase(alias, {}, [&](QSqlDatabase& old, const DatabaseAlias& fresh) {
    packed.before = QFileInfo(alias.database).size();
    // Packing may pass over damage without a word, and no old file is kept.
    if (!fileDamage(old).isEmpty())
      throw DatabaseError(Kind::Damaged, "The database is damaged. Run tablerepair first");
    worker.stopIfCancelled();
    copying(fresh.database);
    packInto(old, fresh.database);
    worker.stopIfCancelled();
  });
  // The same path names the packed file by now.
  packed.after = QFileInfo(alias.database).size();
  return packed;
}
