/*
 * Backs up, checks, restores and packs a database that is a single SQLite file. For a backup the
 * live database is packed into a copy, which is checked before its commands are deleted and its
 * loose files handed over. In a restore, verify judges the unpacked copy, prepare and complete
 * change it, swap puts it in the place of the live one, and putOldAway moves the old one to the
 * folder where it is kept. That order matters: swap sets the name of the old file that putOldAway
 * looks for.
 */
#include "backupkeeper/jobs/whole/SingleUserEdition.h"

#include <QScopeGuard>
#include <QSqlQuery>

#include "database/TMyDatabase.h"
#include "database/TableFields.h"
#include "database/engines/Dialect.h"
#include "database/repair/ReplaceDatabase.h"
#include "database/repair/TableCheck.h"
#include "machine/files/UnnamedFile.h"
#include "machine/files/WriteBehind.h"

namespace {

constexpr int kRowsAtOnce = 100;
// The database, its write-ahead log and the log's index. Rows that were committed may still stand
// in the log alone, so the three are counted, copied and removed together.
constexpr const char* kParts[] = {"", "-wal", "-shm"};

// Nothing that the file's own schema names is run, whatever it may hold.
struct OpenCopy : TMyDatabase {
  explicit OpenCopy(const QString& file) : TMyDatabase({.database = file, .bufferKilobytes = 16000}) {
    execute("CONFIG", "PRAGMA trusted_schema = OFF");
  }
};

// Takes one value from each row, so the question must ask for a single field.
QStringList texts(TMyDatabase& database, const QString& question) {
  QStringList texts;
  for (const Row& row : database.select("CONFIG", question)) texts += row.begin()->second.toString();
  return texts;
}

// What a copy of it takes.
qint64 bytesInUse(TMyDatabase& database) {
  // With 1000 pages of 4096 bytes, of which 200 are free, that is 800 * 4096 = 3276800 bytes.
  const auto number = [&](const QString& name) { return texts(database, "PRAGMA " + name).first().toLongLong(); };
  return (number("page_count") - number("freelist_count")) * number("page_size");
}

// The copy goes to the disk bit by bit. The engine would write it all at the end, and hold up the site's alarms.
void copyGently(TMyDatabase& live, const QString& file) {
  // The copy would get the block size that this connection has asked for, not the one that the database has.
  live.execute("CONFIG", "PRAGMA page_size = " + texts(live, "PRAGMA page_size").first());
  live.execute("CONFIG", "PRAGMA synchronous = OFF");
  // The setting belongs to the connection, which serves the live database afterwards, so it is put
  // back also when the copying throws. A plain query is used since it reports a failure by its
  // result: an exception from here would end the program.
  const auto restore = qScopeGuard([&] { QSqlQuery(live.connection()).exec("PRAGMA synchronous = FULL"); });
  const WriteBehind writeBehind(file);
  packInto(live.connection(), file);
}

QStringList tablesOf(TMyDatabase& database) {
  return texts(database, "SELECT name FROM sqlite_schema WHERE type = 'table'");
}

// Triggers, views and virtual tables.
QStringList foreignObjectsOf(TMyDatabase& database) {
  // A virtual table has the type 'table' as well, and is only told apart by its statement, which
  // begins with CREATE VIRTUAL TABLE. IS NOT and COALESCE make a row with a null count as foreign,
  // where a plain comparison would drop it.
  return texts(database,
               "SELECT type || ' ' || name FROM sqlite_schema "
               "WHERE type IS NOT 'index' AND COALESCE(sql, '') NOT LIKE 'CREATE TABLE %'");
}

// The engine answers with the one row "ok" when it finds nothing, so an empty list means no
// damage.
QStringList damageOf(TMyDatabase& database) {
  QStringList messages = texts(database, "PRAGMA integrity_check");
  messages.removeAll("ok");
  return messages;
}

// An older database may lack the table or the field.
QStringList looseNamesOf(TMyDatabase& database, const LooseKind& kind) {
  // For a missing table this gives no rows instead of an error, so one question covers both cases.
  if (!texts(database, "SELECT name FROM pragma_table_info('" + kind.table + "')").contains(kind.nameField)) return {};
  return texts(database, QString(R"(SELECT DISTINCT "%1" FROM "%2" WHERE "%1" <> '')").arg(kind.nameField, kind.table));
}

}  // namespace

// Where the name is a link, the file is meant.
QString SingleUserEdition::liveFile() const {
  const QFileInfo file(run_.alias().database);
  // The canonical path of a missing file is empty, hence the other one.
  return file.exists() ? file.canonicalFilePath() : file.absoluteFilePath();
}

DatabaseVersion SingleUserEdition::backUp(const QString& file, LeavingFiles& looseFiles) {
  requireRoom(QFileInfo(file).path(), bytesInUse(run_.database()));
  copyGently(run_.database(), file);
  OpenCopy copy(file);
  requireTables(tablesOf(copy));
  const DatabaseVersion version = check(copy);
  // Begun after the check, which must see the copy as it came from the live database. The
  // deletions and the changes for loose files take effect together or not at all.
  Transaction transaction(copy);
  for (const char* table : {"CMDQUE", "USERCMDS"}) copy.remove(table, {});
  for (const LooseKind& kind : looseKinds()) takeLooseFiles(copy, kind, looseFiles);
  transaction.commit();
  // Takes the log into the file, which alone goes into the archive. Closing would do that, but not tell when it fails.
  copy.select("CONFIG", "PRAGMA wal_checkpoint(TRUNCATE)");
  return version;
}

void SingleUserEdition::takeLooseFiles(TMyDatabase& copy, const LooseKind& kind, LeavingFiles& looseFiles) {
  const TableSchema& table = Schema::instance().table(kind.table);
  QStringList fields = table.key + QStringList{kind.nameField, kind.contentField};
  // An empty field name would otherwise be quoted into the question.
  fields.removeAll(QString());
  const QString next = QString(R"(SELECT rowid AS "PLACE", %1 FROM "%2" WHERE rowid > ? AND "%3" <> '' ORDER BY rowid)")
                           .arg(Dialect::quoted(fields), kind.table, kind.nameField);
  // A rowid may be negative, so the search can't begin at 0.
  QVariant place = std::numeric_limits<qint64>::min();
  // Goes on from the last rowid and not by an offset: a row whose name an update empties drops out
  // of the question, and an offset would then skip others. 250 rows come as 100, 100 and 50, and
  // the empty answer after them ends the loop.
  for (Rows rows; !(rows = copy.select(kind.table, copy.limited(next, kRowsAtOnce), {place})).empty();) {
    for (const Row& row : rows)
      if (const Row changes = looseFiles.take(kind, row); !changes.isEmpty())
        copy.update(kind.table, keyOf(table, row), changes);
    place = rows.back().value("PLACE");
    run_.worker().stopIfCancelled();
  }
}

DatabaseVersion SingleUserEdition::check(TMyDatabase& copy) {
  run_.worker().report("Checking the backup");
  if (const QStringList foreign = foreignObjectsOf(copy); !foreign.isEmpty()) refuseAsForeign(foreign);
  const DatabaseVersion version = checkDatabaseVersion(copy);
  requireKnownVersion(version);
  // An older database can't have the fields of today's schema, so only the engine's own check is
  // asked of it. Any other is compared table by table.
  const QStringList faults = version.age == DatabaseVersion::Age::Older ? damageOf(copy) : faultsOfTables(copy);
  if (!faults.isEmpty()) refuseAsDamaged(faults);
  return version;
}

QStringList SingleUserEdition::faultsOfTables(TMyDatabase& copy) {
  const std::vector<TableSchema>& tables = Schema::instance().tables();
  // All faults are gathered before the refusal, so that the message names every table concerned.
  QStringList faults;
  for (int done = 0; const TableSchema& table : tables) {
    run_.worker().report(done++, std::ssize(tables));
    run_.worker().stopIfCancelled();
    const TableCheck check = checkTable(copy, table);
    if (check.isMissing) faults += table.name + " is missing.";
    if (!check.isAsDeclared) faults += table.name + " has other fields than it should.";
    if (!check.damage.isEmpty()) faults += table.name + " can't be read whole.";
    if (!check.indexes.isEmpty()) faults += table.name + " has a faulty index: " + check.indexes.join(", ");
  }
  return faults;
}

Edition::Contents SingleUserEdition::verify(const QString& file) try {
  OpenCopy copy(file);
  Contents contents{check(copy)};
  for (const LooseKind& kind : looseKinds())
    for (const QString& name : looseNamesOf(copy, kind)) contents.looseNames.emplace_back(&kind, name);
  return contents;
} catch (const DatabaseError& error) {
  // Only damage is turned into a refusal of the backup. Other errors, such as a lack of access,
  // say nothing about it and go on as they are.
  if (error.kind() != DatabaseError::Kind::Damaged) throw;
  refuseAsDamaged({error.message()});
}

void SingleUserEdition::prepare(const QString& file, const QString& keepIn, RoomNeeded& room) {
  // Comes before the counting, since it can alter the size of the file. The room is for the new
  // file beside the live one, and for the old parts in the keeping folder; a part that doesn't
  // exist counts as 0 bytes.
  complete(file, makeRestoredFit);
  room.add(QFileInfo(liveFile()).path(), QFileInfo(file).size());
  for (const char* part : kParts) room.add(keepIn, QFileInfo(liveFile() + part).size());
}

void SingleUserEdition::complete(const QString& file, const Change& change) {
  OpenCopy copy(file);
  change(copy);
  // swap copies the file alone, so nothing may be left in its log.
  copy.select("CONFIG", "PRAGMA wal_checkpoint(TRUNCATE)");
}

void SingleUserEdition::swap(const QString& copy) {
  // Kept in the member before the swap, because putOldAway finds the old parts by it.
  oldFile_ = datedPath(liveFile() + '.');
  replaceDatabase(run_.alias(), {.keepAs = oldFile_, .mayBeDamaged = true},
                  [&](QSqlDatabase&, const DatabaseAlias& fresh) { copyToDisk(copy, fresh.database, fresh.database); });
}

// Only after the swap: a program that copies a file loses its lock on it.
void SingleUserEdition::putOldAway(const QString& keepIn) {
  if (std::ranges::none_of(kParts, [&](const char* part) { return QFile::exists(oldFile_ + part); })) return;
  // Gets the live file's name back, so that the log beside it still fits by name.
  const QString kept = keepIn + '/' + QFileInfo(liveFile()).fileName();
  run_.worker().report("Putting the old database away");
  try {
    for (const char* part : kParts)
      if (QFile::exists(oldFile_ + part)) copyToDisk(oldFile_ + part, kept + part, liveFile());
  } catch (const FileError& error) {
    for (const char* part : kParts) QFile::remove(kept + part);  // without its log it would pass for whole
    return run_.tell(QString("The old database could not be moved to %1. %2\nIt stays as %3.")
                         .arg(keepIn, QString::fromUtf8(error.what()), oldFile_));
  }
  // Reached only when every part has been copied. After a failure the parts beside the live
  // database stay, and the message names them.
  for (const char* part : kParts) QFile::remove(oldFile_ + part);
  run_.tell("The old database is kept in " + keepIn + '.');
}

void SingleUserEdition::reduceSize() {
  run_.takeDatabase();
  packDatabase(run_.alias());
}
