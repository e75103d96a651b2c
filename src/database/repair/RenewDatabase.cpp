/*
 * Saves what can still be read of an embedded database by filling a new file table by table and
 * letting it take the old one's place. Both entry points go through renew(), which differs only in
 * the pair of functions that make the tables and copy their records. The copying runs as a
 * callback inside replaceDatabase(), on the connection that holds the old file locked. All tables
 * are committed first, then each table's records in a transaction of their own.
 */
#include "database/repair/RenewDatabase.h"

#include <QDateTime>
#include <QFile>

#include "database/CreateDatabase.h"
#include "database/DatabaseVersion.h"
#include "database/TMyDatabase.h"
#include "database/engines/SqliteDialect.h"
#include "database/repair/LinksOff.h"
#include "database/repair/ReplaceDatabase.h"
#include "database/repair/TableCopy.h"

namespace {

QString datedName(const QString& file) {
  QString name = file + QDateTime::currentDateTime().toString("'.'yyyy-MM-dd-HHmmss");
  while (QFile::exists(name)) name += '_';
  return name;
}

using Progress = std::function<void(int percent)>;

// How the new file gets its tables, and each of them its records.
struct Structure {
  QStringList (*createEmptyTables)(QSqlDatabase& old, TMyDatabase& target);  // gives their names
  TableCopy (*copy)(QSqlDatabase& old, TMyDatabase& target, const QString& table, const Progress& progress);
};

QStringList createDeclaredTables(QSqlDatabase&, TMyDatabase& target) {
  QStringList names;
  // The old file isn't asked, so a table that its catalogue has lost is made too.
  for (const TableSchema& table : Schema::instance().tables()) {
    createTable(target, table);
    names += table.name;
  }
  return names;
}

TableCopy copyAsDeclared(QSqlDatabase& old, TMyDatabase& target, const QString& name, const Progress& progress) {
  const TableSchema& table = Schema::instance().table(name);
  const TableCopy copy = copyReadable(old, target, table, progress);
  // An unknown loss is an empty optional, which also differs from 0, so the shipped rows come back
  // then too.
  if (copy.lost != 0) insertShippedRows(target, table);
  return copy;
}

// A name that ends with "_" is that of a damaged table which a rebuild has set aside.
QStringList createStoredTables(QSqlDatabase& old, TMyDatabase& target) {
  QStringList names;
  // "table" sorts after "index", so the descending order makes each table before its indexes.
  // Automatic indexes have no SQL text and are left out: they come with their table.
  for (const QVariantList& made : SqliteDialect::ask(old, R"(
         SELECT "type", "name", "sql" FROM sqlite_schema WHERE "type" IN ('table', 'index') AND "sql" > ''
         AND "tbl_name" NOT GLOB '*_' AND "tbl_name" NOT GLOB 'sqlite_*' ORDER BY "type" DESC, rowid)")) {
    SqliteDialect::ask(target.connection(), made[2].toString());
    if (made[0] == "table") names += made[1].toString();
  }
  return names;
}

// As when its row is lost: the new tables are those of these programs.
void renewUnreadableVersion(TMyDatabase& target) {
  // A version that is absent or can be parsed is left alone.
  if (const auto text = storedVersionText(target); text && !versionFromText(*text))
    target.update("CONFIG", {kVersionRow}, {{"DATA", versionText(neededDatabaseVersion())}});
}

auto inTransaction(TMyDatabase& database, auto work) {
  Transaction transaction(database);
  // When the work throws, the commit is never reached.
  const auto result = work();
  transaction.commit();
  return result;
}

Renewed renew(const DatabaseAlias& alias, const RenewalSteps& steps, Structure structure) {
  // The losses are filled in later, by the callback that holds this object by reference.
  Renewed renewed{.oldFile = datedName(alias.database), .losses = {}};
  const auto copyAll = [&](QSqlDatabase& old, const DatabaseAlias& fresh) {
    TMyDatabase target(fresh);
    const LinksOff linksOff(target);
    // Before any record, so that the catalogue lies at the file's start: without it nothing can be saved of a cut file.
    const QStringList tables = inTransaction(target, [&] { return structure.createEmptyTables(old, target); });
    bool hasRead = false;
    for (int done = 0; const QString& table : tables) {
      const Progress progress = [&](int percent) {
        // Every table weighs the same, whatever its size: with 4 tables, the second one half done
        // gives (100 + 50) / 4 = 37.
        steps.progress(table, (100 * done + percent) / int(tables.size()));
      };
      progress(0);
      const TableCopy copy = inTransaction(target, [&] { return structure.copy(old, target, table, progress); });
      // Shipped rows that were put in for lost ones don't count here, so they can't pass for a
      // successful rescue.
      hasRead |= copy.copied > 0;
      if (copy.lost != 0) renewed.losses.push_back({table, copy.lost});
      ++done;
    }
    if (!hasRead)
      throw DatabaseError(
          DatabaseError::Kind::Damaged,
          QString("Nothing can be read of the file\n%1\n\nPut a backup in its place, or move it away to "
                  "start with an empty database.")
              .arg(alias.database));
    renewUnreadableVersion(target);
    // Comes after the last table, so the losses are complete, and a throw still keeps the old file
    // in place.
    steps.beforeSwap(target, renewed);
  };
  replaceDatabase(alias, {.keepAs = renewed.oldFile, .mayBeDamaged = true}, copyAll);
  return renewed;
}

}  // namespace

Renewed renewDatabase(const DatabaseAlias& alias, const RenewalSteps& steps) {
  return renew(alias, steps, {createDeclaredTables, copyAsDeclared});
}

Renewed renewOlderDatabase(const DatabaseAlias& alias, const RenewalSteps& steps) {
  return renew(alias, steps, {createStoredTables, copyReadableAsStored});
}
