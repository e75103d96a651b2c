/*
 * Moves an embedded site to a Firebird server. Under the lock of the old file, a copy is updated,
 * the old database is archived, and the server's database is filled, compared and only then made
 * the site's own. Two traces let a later run take over after a kill: a mark in the server's
 * database, set together with the rows, and the old file's name and time in the settings, written
 * with the switch. The old file goes last, and finishMigration makes up for whatever was left
 * undone after the switch.
 */
#include "dbupgrader/migration/Migration.h"

#include <QCryptographicHash>
#include <algorithm>

#include "core/records/UnseenRecords.h"
#include "core/site/Marks.h"
#include "database/CreateDatabase.h"
#include "database/DatabaseVersion.h"
#include "database/TMyDatabase.h"
#include "database/engines/FirebirdDialect.h"
#include "database/repair/ReplaceDatabase.h"
#include "dbupgrader/embedded/UpdateEmbedded.h"
#include "dbupgrader/migration/SiteCopy.h"
#include "dbupgrader/run/UpdateContext.h"
#include "dbupgrader/server/Alone.h"
#include "dbupgrader/server/ServerStructure.h"
#include "machine/DatabaseAliases.h"
#include "machine/ServerPlace.h"
#include "machine/Settings.h"
#include "machine/TRegistryKey.h"
#include "machine/files/WorkFolder.h"
#include "machine/zip/Zip.h"

namespace {

const QString kFolderOfDebian = "/var/lib/firebird/3.0/data";

// Settings that stand from the switch until the old file is gone: its name, and when it was last written.
const QString kOldFile = "MigratedFile", kOldFileTime = "MigratedFileTime";

// Stored as text at the switch and compared as text by finishMigration, so both must go through
// this function.
QString timeOf(const QString& file) {
  return QString::number(QFileInfo(file).lastModified().toMSecsSinceEpoch());
}

void forgetOldFile() {
  Settings settings;
  for (const QString& name : {kOldFile, kOldFileTime}) settings.removeText(kSystemKey, name);
}

// No error of the run, since the site works on the server by then.
void tellLeftOver(UpdateContext& context, const std::exception& error) {
  context.progressLine(QString("Failed Delete of paradox db. The next update will try again. ") + error.what());
}

// A failed login leaves the target as the settings give it, and the second error line tells its
// place.
std::optional<DatabaseAlias> ConnectServerDatabase(UpdateContext& context) {
  DatabaseAlias target = migrationTarget();
  if (context.attempt("Error Occured Connect to morva database. ",
                      [&] { target = context.logIn(target, databaseExists); }))
    return target;
  context.errorLine("Couldnt connect to " + placeOf(target));
  return std::nullopt;
}

// Another workplace's mark doesn't count: that one may have switched to the database, and be working on it.
void refuseSomebodysSite(UpdateContext& context, TMyDatabase& target) {
  const QStringList tables = ServerStructure(context, target).tableNames();
  // The list of tables is asked first, so that no query names a table that isn't there.
  const auto holds = [&](const QString& table) { return tables.contains(table) && target.exists(table, {}); };
  const auto isKnown = [](const QString& table) { return Schema::instance().find(table) != nullptr; };
  const auto mark = holds("MAINTENANCE") ? Marks(target).find(kMigrationMark) : std::nullopt;
  const Workplace here = Workplace::here();
  // Both the computer and the settings must match, as one computer may have several workplaces.
  const bool isOwn = mark && mark->workplace.computer == here.computer && mark->workplace.settings == here.settings;
  // An empty database isn't foreign, since there is no unknown table in it. With a WRITERS table,
  // unknown tables are let pass too.
  const bool isForeign = !tables.contains("WRITERS") && !std::ranges::all_of(tables, isKnown);
  // Rows in either table mean a site, unless this workplace's own mark shows that they come from
  // its earlier try.
  if (isForeign || (!isOwn && (holds("ALRMSYS") || holds("ALUSER"))))
    throw UpdateError(QString("The database %1 holds %2 already. Move that file away, or name another folder in the "
                              "setting ServerDatabasePath.")
                          .arg(placeOf(target.alias()), isForeign ? "other data" : "a site"));
  requireAlone(context, target);
}

// Compares the hash of everything that unpacks with that of the original. The entries run into one
// hash, which fits because the archive is made of a single file.
void proveArchive(const QString& archive, const QString& original) {
  QCryptographicHash unpacked(QCryptographicHash::Sha1), packed(QCryptographicHash::Sha1);
  ZipReader reader(archive);
  for (const ZipReader::Entry& entry : reader.entries())
    reader.read(entry, [&](const QByteArray& block) { unpacked.addData(block); });
  QFile file(original);
  if (!file.open(QFile::ReadOnly) || !packed.addData(&file) || packed.result() != unpacked.result())
    throw UpdateError(archive + " doesn't unpack to the database.");
}

// Whoever goes back to the old database must upload the users first: the panels will have got others by then. An older
// one has no field for that.
void noteThatUsersWillChange(const QString& copy) try {
  TMyDatabase database({.database = copy});
  forgetUsersOfPanels(database);
  // The archive takes the database file alone, so changes that still lie in the write-ahead log
  // must be brought into it first.
  database.select("CONFIG", "PRAGMA wal_checkpoint(TRUNCATE)");
} catch (const DatabaseError& error) {
  if (error.kind() != DatabaseError::Kind::Other) throw;
}

// One migration under the lock of the old file. Up to the switch any failure leaves the site where
// it was, and after it nothing counts as an error any more.
class Migration {
 public:
  Migration(UpdateContext& context, const DatabaseAlias& site, const DatabaseAlias& target)
      : context_(context), site_(site), target_(target) {}

  // Whether the old file may go now.
  bool run(QSqlDatabase& old, const DatabaseAlias& copy) {
    // The share is 25 while the copy is updated, and must be 100 again before showOverall(25) goes
    // on from there.
    context_.overallShare = 25;
    updateWorkingCopy(context_, old, copy);
    context_.overallShare = 100;
    if (context_.hasErrors()) return false;
    context_.showOverall(25);
    // Comes before the server's database is touched, so no site is moved without a proven archive.
    if (!context_.attempt("Failed Backup of paradox db. ", [&] { backUp(old); })) {
      context_.progressLine("Update Aborted due to errors in backup operation.");
      return false;
    }
    context_.showOverall(35);
    context_.attempt("Failed Copy Data to Interbase. ", [&] { copyData(copy); });
    // Asked apart from the attempt, because copyData also returns normally after writing error
    // lines.
    if (context_.hasErrors()) return false;
    // The last point at which the user can stop: the next step puts the site on the server.
    context_.stopIfAsked();
    // The mark goes only after the switch. If it can't be removed, the result is false and the old
    // file stays for the next run.
    return context_.attempt("Failed Create IB Alias. ", [&] { switchAliases(); }) && removeMark();
  }

 private:
  // Archives the database as it was before the update: the copy is packed from the old file, not
  // from the updated one. Changes for the archive are made in the work folder, so the old file
  // isn't altered.
  void backUp(QSqlDatabase& old) {
    context_.progressLine("Started Paradox back up.");
    const WorkFolder folder;
    const QString copy = folder.file(QFileInfo(site_.database).fileName());
    const QString archive = dataFolder() + "/morva_bck" + versionText(context_.currentVersion) + ".zip";
    requireRoom(folder.path(), QFileInfo(site_.database).size());
    packInto(old, copy);
    noteThatUsersWillChange(copy);
    zipFiles(archive, {copy}, 5, [&](int percent) {
      context_.showStep(percent, 100);
      return true;
    });
    proveArchive(archive, copy);
    context_.progressLine("Finished paradox backup.");
    context_.progressLine("The old database is kept in " + archive);
  }

  // It may be there from an earlier try, or from a creation that was killed, with any part of its tables.
  void prepareTarget() {
    if (!databaseExists(target_)) return FirebirdDialect::create(target_);
    // Comes before the connection is opened and the tables are judged, as refuseSomebodysSite
    // looks for WRITERS.
    FirebirdDialect::completeWriters(target_);
    TMyDatabase database(target_);
    // Must precede complete(), or somebody else's database would get tables before it is refused.
    refuseSomebodysSite(context_, database);
    ServerStructure structure(context_, database);
    structure.complete();
    // What still differs after completing becomes error lines, and copyData then stops before any
    // row is written.
    for (const QString& difference : structure.differences()) context_.errorLine(difference);
  }

  void copyData(const DatabaseAlias& source) {
    context_.progressLine("Started Copy Data to Interbase.");
    context_.showStep(0, 0);
    prepareTarget();
    if (context_.hasErrors()) return;
    SiteCopy copy(context_, source);
    if (!fillTarget(copy)) return;
    context_.progressLine("Finished Copy Data to Interbase.");
    context_.showOverall(80);
    // Runs after the commit and on a connection of its own, so it sees what the server has really
    // stored. Until it has passed, the mark tells that no site works there.
    copy.compareWith(target_);
    context_.showOverall(95);
  }

  bool fillTarget(SiteCopy& copy) {
    TMyDatabase database(target_);
    Transaction transaction(database);
    refuseSomebodysSite(context_, database);  // once more, now that nobody else can write
    copy.copyInto(database);
    if (context_.hasErrors()) return false;
    // Must follow the copying, which empties MAINTENANCE along with the other tables and would
    // take the mark away. In the same transaction, rows can't be there without it.
    Marks(database).set(kMigrationMark);
    transaction.commit();
    return true;
  }

  void switchAliases() {
    context_.progressLine("Started Create IB Alias.");
    // The old file's name and time go in with the switch itself, so a run killed right afterwards
    // can still find the file.
    switchSiteTo(target_, {{kOldFile, site_.database}, {kOldFileTime, timeOf(site_.database)}});
    context_.progressLine("Finished Create IB Alias.");
    context_.progressLine("The site's database is now " + placeOf(target_));
  }

  // A failure is a progress line and no error, since the site is on the server already.
  // finishMigration removes the mark another time.
  bool removeMark() try {
    TMyDatabase database(target_);
    Marks(database).remove(kMigrationMark);
    return true;
  } catch (const DatabaseError& error) {
    tellLeftOver(context_, error);
    return false;
  }

  UpdateContext& context_;
  const DatabaseAlias site_, target_;
};

// The old file goes when `mayGo` says so, which is asked under its lock.
void deleteOldDatabase(UpdateContext& context, const DatabaseAlias& old,
                       const std::function<bool(QSqlDatabase&, const DatabaseAlias&)>& mayGo) {
  // Lives outside the try block, so the handler can tell a failure before the permission, which is
  // thrown on, from one after it, which is only told.
  bool goes = false;
  try {
    retireDatabase(old, [&](QSqlDatabase& locked, const DatabaseAlias& scratch) {
      goes = mayGo(locked, scratch);
      if (goes) context.progressLine("Started Delete of Paradox DB.");
      return goes;
    });
    if (!goes) return;
    // Only after the file has gone. If it can't be deleted, the settings keep its name for the
    // next try.
    forgetOldFile();
    context.progressLine("Finished Delete of Paradox DB.");
  } catch (const std::exception& error) {
    if (!goes) throw;
    tellLeftOver(context, error);
  }
}

}  // namespace

// The server runs as a user of its own, who can't enter the site's data folder.
DatabaseAlias migrationTarget() {
  const QString folder = Settings().text(kSystemKey, "ServerDatabasePath");
  // An empty setting gives "/var/lib/firebird/3.0/data/Morva.gdb", and "/srv/data/" gives
  // "/srv/data/Morva.gdb", as cleanPath takes out the doubled slash.
  return onServerOfSettings(QDir::cleanPath((folder.isEmpty() ? kFolderOfDebian : folder) + "/Morva.gdb"));
}

void migrate(UpdateContext& context, const DatabaseAlias& site) {
  // Asked first, because the switch is a write of the settings and would otherwise fail after all
  // the copying.
  if (!Settings().canBeChanged())
    throw UpdateError(QString("The settings file %1 is read-only, so the site can't be moved.").arg(Settings::file()));
  const auto target = ConnectServerDatabase(context);
  if (!target) return;
  // A database that isn't there yet is no obstacle: prepareTarget creates it later. The connection
  // here closes before the migration begins.
  if (databaseExists(*target)) {
    TMyDatabase database(*target);
    refuseSomebodysSite(context, database);  // before its archive is replaced
  }
  deleteOldDatabase(context, site, [&](QSqlDatabase& old, const DatabaseAlias& copy) {
    return Migration(context, site, *target).run(old, copy);
  });
}

void finishMigration(UpdateContext& context, TMyDatabase& server) {
  // A site that works on this database has switched, so a mark still found is left over from a run
  // that was killed.
  if (ServerStructure(context, server).tableNames().contains("MAINTENANCE"))
    if (Marks marks(server); marks.find(kMigrationMark)) marks.remove(kMigrationMark);
  const QString file = Settings().text(kSystemKey, kOldFile);
  if (file.isEmpty()) return;
  // The same time means that nobody has written to the file since the switch, so the server has
  // all that it holds.
  if (QFile::exists(file) && timeOf(file) == TRegistryKey().Value(kOldFileTime))
    return deleteOldDatabase(context, {.database = file}, [](auto&, auto&) { return true; });
  if (QFile::exists(file)) context.progressLine(file + " was used after the site had moved, and is left where it is.");
  // Reached when the file is gone or was changed. Either way there is nothing left to delete, and
  // later runs needn't ask again.
  forgetOldFile();
}
