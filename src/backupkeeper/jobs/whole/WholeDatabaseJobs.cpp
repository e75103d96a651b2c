/*
 * Carries out the jobs on a whole database: backing it up into an archive, restoring it, renewing
 * it in place, and tidying it after deletions. Except for the renewal, which is for SQLite alone,
 * they work through an Edition, so the same steps serve the embedded database and the one on a
 * server. A restore unpacks, checks and completes the copy before it takes the live database and
 * swaps. What is to be told or carried over from the old database must be read before that swap;
 * card layouts and other loose files follow it.
 */
#include "backupkeeper/jobs/whole/WholeDatabaseJobs.h"

#include <QScopeGuard>

#include "backupkeeper/jobs/JobChecks.h"
#include "backupkeeper/jobs/JobFiles.h"
#include "backupkeeper/jobs/JobTexts.h"
#include "backupkeeper/jobs/whole/Edition.h"
#include "backupkeeper/jobs/whole/LastPassages.h"
#include "backupkeeper/jobs/whole/MainProgramKeptOut.h"
#include "backupkeeper/jobs/whole/RestoreReport.h"
#include "core/archives/WriteArchive.h"
#include "core/records/Panels.h"
#include "core/records/UnseenRecords.h"
#include "core/work/RepairReport.h"
#include "core/work/transfers/LostTimedCommands.h"
#include "database/TMyDatabase.h"
#include "machine/files/RemoveInPieces.h"

namespace {

// Not valid when the description doesn't tell.
QDateTime timeOfBackup(OutsideArchive& archive) {
  const std::optional<QStringList> description = archive.lines(kFullBackupDescription);
  // Without a description the archive is refused. One whose first line is missing or unreadable
  // gives an invalid time, with which the restore still goes on.
  if (!description) throw JobError("Invalid Restore Zip File :" + archive.path());
  return QDateTime::fromString(description->value(0), kDateAndTime);
}

const OutsideArchive::Entry& databaseIn(const OutsideArchive& archive, const Edition& edition) {
  // The edition's own entry is looked for first. Whichever other entry is found below must then
  // belong to the other edition, and gives the reason for the refusal.
  if (const auto* entry = archive.find(edition.entry())) return *entry;
  if (archive.find(kMultiUserEntry))
    throw JobError("This is a backup of a multi-user database. It can't be restored on a single-user system.");
  if (archive.find(kSingleUserEntry))
    throw JobError("This is a backup of a single-user database. It can't be restored on a multi-user system.");
  throw JobError("The backup holds no database in a format that this program reads: " + archive.path());
}

QString makeKeepFolder(const QString& beside) {
  const QString all = QDir(beside).filePath("OldDBBackup");
  const QString dated = datedPath(all + '/');
  if (!QDir().mkpath(dated))
    throw JobError("Cannot create " + (QFileInfo(all).isDir() ? dated : all) +
                   "\n\nThe old database is kept there. If the backup lies on a disk that can't be written, copy it to "
                   "another, and restore it from that.");
  // Each folder is named in the one above it, so both are put on the disk for the new names to
  // last.
  putOnDisk(all);
  putOnDisk(beside);
  return dated;
}

// But for those that were just added, as in the place of a deleted one. By a plain statement, since an older database
// may lack fields.
QSet<int> panelsInUse(TMyDatabase& database, int system) {
  QSet<int> numbers;
  for (const Row& panel :
       database.select("DROVA", R"(SELECT * FROM "DROVA" WHERE "SYSTEMNO" = ? AND "MODE" > 0)", {system}))
    if (panel.text("UNSEEN") != unseenAtFirst()) numbers += panel.integer("DROVANTEERNO");
  return numbers;
}

// What the panels have been told since the backup isn't told again: with the dates of then it would let in whoever was
// deleted since. The replaced database knows that of the panels that it has in use; for others the time of the backup
// counts. Nothing when it can't tell.
std::map<int, ToldUntil> toldUntil(const DatabaseAlias& alias, TMyDatabase& restored, const QDateTime& made) try {
  if (!checkDatabaseVersion(alias).stored) return {};
  TMyDatabase database(alias);
  std::map<int, ToldUntil> all = toldUntil(database);
  // If the restored database uses panels 1, 2 and 3 and the replaced one only 1 and 2, then 3 gets
  // the earlier of its own time and that of the backup: told until 12:00 with a backup of 10:00
  // becomes 10:00.
  for (auto& [system, told] : all)
    for (const int panel : panelsInUse(restored, system) - panelsInUse(database, system))
      told.ofPanels[panel] = std::min(told.of(panel), made);
  return all;
} catch (const DatabaseError&) {
  return {};
}

// Gives the failure as text, because the database has been replaced by then and the remaining
// steps must still run. restoreDatabase throws it at its end.
QString replaceFiles(ArrivingFiles& files, const QString& keepIn) try {
  files.replaceAll(keepIn);
  return {};
} catch (const FileError& error) {
  return "The database is restored, but not all of its card layouts, help files and maps are. " +
         QString::fromUtf8(error.what());
}

// When the program last wrote to it.
QDateTime lastChangeOf(const QString& database) {
  // Recent changes may have reached only the log. Where that is missing its time is invalid, which
  // counts as earlier than any valid one.
  return std::max(QFileInfo(database).lastModified(), QFileInfo(database + "-wal").lastModified());
}

// renewWithoutArchive clears alarms that are no longer open and forgets the commands anyway, so
// losses in these tables aren't worth a message.
Renewed withoutWhatWasToGo(Renewed renewed) {
  std::erase_if(renewed.losses, [](const LostRecords& loss) {
    return QStringList{"CMDQUE", "USERCMDS", "ALARM"}.contains(loss.table);
  });
  return renewed;
}

}  // namespace

void backUpDatabase(const TJob& job, JobRun& run) {
  const std::unique_ptr<Edition> edition = Edition::of(run);
  const QString copy = run.folder().file(edition->entry());
  // Runs on success as well as on failure: the copy is only needed until the archive is written.
  const auto removeCopy = qScopeGuard([&] { removeInPieces(copy); });
  const QString description = run.folder().file(kFullBackupDescription);
  // Taken before the copying. A restore reckons by this time what the panels had been told, so it
  // mustn't be later than the state that the copy holds.
  const QDateTime made = QDateTime::currentDateTime();
  LeavingFiles looseFiles(kFullBackupEntries);
  run.worker().report("Copying the database");
  const DatabaseVersion version = edition->backUp(copy, looseFiles);
  giveAccessOf(run.alias().database, copy);  // an entry keeps its mode when it is unpacked
  writeDescription(description, {made.toString(kDateAndTime), "System Maintanence Operator",
                                 "dbversion (" + versionText(version.stored.value_or(0)) + ')'});

  std::vector<ZipSource> files{{description}, {copy}};
  files.insert(files.end(), looseFiles.sources().begin(), looseFiles.sources().end());
  run.wrote(writeArchive(run.worker(), archiveTarget(job), files));
  tellWhatIsMissing(looseFiles, run);
}

void restoreDatabase(const TJob& job, JobRun& run) {
  const std::unique_ptr<Edition> edition = Edition::of(run);
  OutsideArchive archive(job.archiveToRead());
  const QDateTime made = timeOfBackup(archive);
  const QString copy = run.folder().file(edition->entry());
  const OutsideArchive::Entry& database = databaseIn(archive, *edition);
  // Asked before the unpacking, which may take long, so that a refusal comes at once.
  edition->requireReplaceable();
  run.worker().report("Unpacking " + archive.path());
  archive.unpack(database, copy, run.worker());
  const Edition::Contents contents = edition->verify(copy);
  ArrivingFiles looseFiles(run.worker(), archive, kFullBackupEntries, run.alias().database);
  // Only files that the checked database names are taken out of the archive.
  for (const auto& [kind, name] : contents.looseNames) looseFiles.unpack(*kind, name);

  const QString keepIn = makeKeepFolder(job.Folder);
  // Removes the folder only while it is empty: after a job that stopped early, or when nothing had
  // to be kept.
  const auto removeIfEmpty = qScopeGuard([&] { QDir().rmdir(keepIn); });
  RoomNeeded room;
  room.add(keepIn, looseFiles.replacedBytes());
  room.add(dataFolder(), looseFiles.unpackedBytes());
  edition->prepare(copy, keepIn, room);
  // A cancel is noticed here before the main program is kept out.
  run.worker().stopIfCancelled();

  // Comes before the report and the passages are read, so that the main program doesn't add to the
  // old database after they have looked.
  const MainProgramKeptOut keptOut(run);
  const RestoreReport report(run.alias());
  const LastPassages passages(run.alias(), made);
  QString takenBack;
  edition->complete(copy, [&](TMyDatabase& restored) {
    // A backup without a date counts as made now.
    const QDateTime toldOthers = made.isValid() ? made : QDateTime::currentDateTime();
    markTimedCommandsLost(restored, toldOthers, toldUntil(run.alias(), restored, toldOthers));
    // The passages are stored first, as an argument of the call, since the report must know
    // whether the muster list is kept.
    takenBack = report.text(restored.alias(), passages.store(restored));
  });
  // Written before the swap, so that the text is on the disk even if the program ends during it.
  writeToDisk(QDir(dataFolder()).filePath(kRestoreReport), takenBack.toUtf8(),
              run.alias().isEmbedded() ? run.alias().database : QString());
  run.takeDatabase();
  run.worker().report("Replacing the database");
  edition->swap(copy);
  run.log(takenBack);
  const QString failure = replaceFiles(looseFiles, keepIn);
  if (!run.result().logged.isEmpty())
    run.tell(
        "What else is as it was then, such as who is let in again and which operators can log in again, stands in the "
        "Job Log.");
  run.tellFirst((made.isValid() ? "The database is now as it was on " + made.toString(kDateAndTime) + '.'
                                : "The database is restored. The backup doesn't tell its date.") +
                '\n' + kUploadUsersFirst);
  if (!keptOut.hasEndedMorva()) run.tellFirst(kStartMorvaUnlessItRuns);  // it may have ended by itself
  edition->putOldAway(keepIn);
  // Thrown last, so that the job counts as failed, but the messages are given and the old database
  // is put away.
  if (!failure.isEmpty()) throw JobError(failure);
}

void renewWithoutArchive(JobRun& run) {
  if (run.alias().engine != DatabaseAlias::Engine::SQLite)
    throw JobError("A multi-user database can't be reinitialised. Restore it from a backup.");
  // Read before the database is opened or taken, since that may alter the times of its files. It
  // stands in for the time of a backup when the timed commands are marked.
  const QDateTime since = lastChangeOf(run.alias().database);
  refuseNewerSite(run.alias());
  const MainProgramKeptOut keptOut(run);
  run.takeDatabase();
  const auto progress = [&](const QString& table, int percent) {
    run.worker().stopIfCancelled();
    run.worker().report("Copying " + table);
    run.worker().report(percent, 100);
  };
  const auto beforeSwap = [&](TMyDatabase& fresh, const Renewed& renewed) {
    // Keeps only the alarms that are still open, which are those with a row in ALARMAC.
    fresh.execute("ALARM", R"(DELETE FROM "ALARM" WHERE ("SYSTEMNO", "ALARMNUMBER") NOT IN
                              (SELECT "SYSTEMNO", "ALARMNUMBER" FROM "ALARMAC"))");
    markTimedCommandsLost(fresh, since, toldUntil(fresh));
    forgetCommands(fresh);
    // Logged in the new database before it takes its place, so the entry comes into use with it.
    if (const Renewed lost = withoutWhatWasToGo(renewed); !lost.losses.empty()) logRepair(fresh, lost);
  };
  // Filtered in the same way as the log above, so that the message and the log name the same
  // losses.
  const Renewed renewed = withoutWhatWasToGo(renewDatabase(run.alias(), {progress, beforeSwap}));
  run.tell(renewed.losses.empty() ? "The old database was kept as\n" + renewed.oldFile : repairResult(renewed));
  if (!keptOut.hasEndedMorva()) run.tellFirst(kStartMorvaUnlessItRuns);
}

void tidyAfterDeleting(const TJob& job, JobRun& run) {
  const std::unique_ptr<Edition> edition = Edition::of(run);
  try {
    run.worker().report("Reducing the size of the database");
    if (job.ReduceSize) edition->reduceSize();
  } catch (const std::exception& error) {
    // A failure here is told but doesn't fail the job, and the indexes are still repaired. An
    // exception from that repair does go on to the caller.
    run.tell("The size of the database could not be reduced.\n" + QString::fromUtf8(error.what()));
  }
  edition->repairIndexes();
}
