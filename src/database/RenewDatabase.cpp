/*
 * Rebuilds a database from whatever can still be read of its file. renewDatabase() hands the
 * copying to replaceDatabase() as a callback that creates the new tables, fills them one by one,
 * mends the version and then calls beforeSwap. Each table's rows are committed on their own, and
 * the losses are collected in the result that the caller gets.
 */
#include "database/RenewDatabase.h"

#include <QDateTime>
#include <QFile>

#include "database/CreateDatabase.h"
#include "database/DatabaseVersion.h"
#include "database/LinksOff.h"
#include "database/ReplaceDatabase.h"
#include "database/TMyDatabase.h"
#include "database/TableCopy.h"

namespace {

QString datedName(const QString& file) {
  // The second of two renewals within one second finds the name taken and gets a further
  // underscore.
  QString name = file + QDateTime::currentDateTime().toString("'.'yyyy-MM-dd-HHmmss");
  while (QFile::exists(name)) name += '_';
  return name;
}

// Before any record, so that the catalogue lies at the file's start: without it nothing can be saved of a cut file.
void createEmptyTables(TMyDatabase& target) {
  Transaction transaction(target);
  for (const TableSchema& table : Schema::instance().tables()) createTable(target, table);
  transaction.commit();
}

TableCopy renewTable(QSqlDatabase& old, TMyDatabase& target, const TableSchema& table,
                     const std::function<void(int percent)>& progress) {
  progress(0);
  Transaction transaction(target);
  const TableCopy copy = copyReadable(old, target, table, progress);
  // In the same transaction as the copy. A table that lost nothing stays as it was read.
  if (copy.lost != 0) insertShippedRows(target, table);
  transaction.commit();
  return copy;
}

// As when its row is lost: the new tables are those of these programs.
void renewUnreadableVersion(TMyDatabase& target) {
  if (const auto text = storedVersionText(target); text && !versionFromText(*text))
    target.update("CONFIG", {kVersionRow}, {{"DATA", versionText(neededDatabaseVersion())}});
}

}  // namespace

Renewed renewDatabase(const DatabaseAlias& alias, const RenewalSteps& steps) {
  Renewed renewed{.oldFile = datedName(alias.database), .losses = {}};
  const auto copyAll = [&](QSqlDatabase& old, const DatabaseAlias& fresh) {
    TMyDatabase target(fresh);
    // Tables are filled in the schema's order, which needn't put a master before its details.
    // Declared after target, so that it ends while the database is still open.
    const LinksOff linksOff(target);
    createEmptyTables(target);
    const auto& tables = Schema::instance().tables();
    bool hasRead = false;
    for (int done = 0; const TableSchema& table : tables) {
      const TableCopy copy = renewTable(old, target, table, [&](int percent) {
        // With 10 of 40 tables done and the next at 50 percent, this is 1050 / 40 = 26.
        steps.progress(table.name, (100 * done + percent) / int(tables.size()));
      });
      hasRead |= copy.copied > 0;
      if (copy.lost != 0) renewed.losses.push_back({table.name, copy.lost});
      ++done;
    }
    // Thrown before beforeSwap is reached. Shipped rows don't count as read.
    if (!hasRead)
      throw DatabaseError(
          DatabaseError::Kind::Damaged,
          QString("Nothing can be read of the file\n%1\n\nPut a backup in its place, or move it away to "
                  "start with an empty database.")
              .arg(alias.database));
    renewUnreadableVersion(target);
    steps.beforeSwap(target, renewed);
  };
  replaceDatabase(alias, {.keepAs = renewed.oldFile, .mayBeDamaged = true}, copyAll);
  return renewed;
}
