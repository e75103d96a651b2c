#include "backupkeeper/jobs/whole/WholeDatabaseJobs.h"

#include <QScopeGuard>
#include <set>

#include "backupkeeper/jobs/JobChecks.h"
#include "backupkeeper/jobs/JobFiles.h"
#include "backupkeeper/jobs/JobTexts.h"
#include "backupkeeper/jobs/whole/Edition.h"
#include "backupkeeper/jobs/whole/MainProgramKeptOut.h"
#include "core/archives/WriteArchive.h"
#include "core/records/UserAccess.h"
#include "core/work/RepairReport.h"
#include "core/work/transfers/LostTimedCommands.h"
#include "database/TMyDatabase.h"
#include "machine/files/RemoveInPieces.h"

namespace {

const QString kDateAndTime = "dd/MM/yyyy HH:mm:ss";
constexpr int kMostListed = 5;  // of each kind; all must fit a small screen

// Not valid when the description doesn't tell.
QDateTime timeOfBackup(OutsideArchive& archive) {
  const std::optional<QStringList> description = archive.lines(kFullBackupDescription);
  if (!description) throw JobError("Invalid Restore Zip File :" + archive.path());
  return QDateTime::fromString(description->value(0), kDateAndTime);
}

const OutsideArchive::Entry& databaseIn(const OutsideArchive& archive, const Edition& edition) {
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
  putOnDisk(all);
  putOnDisk(beside);
  return dated;
}

QStringList openAlarms(const DatabaseAlias& alias) try {
  if (!checkDatabaseVersion(alias).stored) return {};
  QStringList alarms;
  for (const Row& alarm : TMyDatabase(alias).select(
           "ALARMAC", R"(SELECT "ALARMDATE", "ALARMDETAILS" FROM "ALARMAC" ORDER BY "ALARMDATE" DESC)"))
    alarms += alarm.dateTime("ALARMDATE").toString(kDateAndTime) + ' ' + alarm.text("ALARMDETAILS");
  return alarms;
} catch (const DatabaseError&) {
  return {};  // it may be ruined
}

// The backup lacks those that came after it, and nobody would hear of them again.
QString alarmsOnlyIn(QStringList before, const QStringList& restored) {
  const QSet<QString> listed(restored.begin(), restored.end());
  before.removeIf([&](const QString& alarm) { return listed.contains(alarm); });
  if (before.size() > kMostListed) before = before.mid(0, kMostListed) + QStringList("...");
  return before.join('\n');
}

// When the oldest timed command fell due that a panel in use hasn't got. All others would come to them a second time,
// with the cards and dates of the backup, and let in whoever was deleted since. Where Morva hasn't run since an earlier
// restore, those are missing that this one lost.
QDateTime unsentSince(const DatabaseAlias& alias, const QDateTime& made) try {
  if (!checkDatabaseVersion(alias).stored) return made;
  TMyDatabase database(alias);
  if (!database.exists("USERS", {})) return made;  // it was only made for the restore
  const QDateTime lost = timedCommandsLostSince(database).value_or(QDateTime::currentDateTime());
  const QString waiting = R"(SELECT MIN("SENDDATETIME") AS "SENDDATETIME" FROM "CMDQUE" "C" WHERE "SENDDATETIME" <= ?
                             AND EXISTS (SELECT 1 FROM "DROVA" "P" WHERE "P"."SYSTEMNO" = "C"."SYSTEMNO"
                                         AND "P"."DROVANTEERNO" = "C"."DROVANO" AND "P"."MODE" > 0))";
  const QDateTime oldest = database.select("CMDQUE", waiting, {lost}).front().dateTime("SENDDATETIME");
  return std::max(made, oldest.isValid() ? oldest.addSecs(-1) : lost);
} catch (const DatabaseError&) {
  return made;
}

// By system and number.
struct SiteState {
  std::set<std::pair<int, int>> panelsInUse = {};
  std::map<std::pair<int, int>, Row> users = {};
  bool hasCommands = false;  // those that wait for their time come again by themselves
};

// Nothing when the database can't tell.
std::optional<SiteState> stateOf(const DatabaseAlias& alias) try {
  if (!checkDatabaseVersion(alias).stored) return std::nullopt;
  TMyDatabase database(alias);
  SiteState state;
  for (const Row& panel :
       database.select("DROVA", R"(SELECT "SYSTEMNO", "DROVANTEERNO" FROM "DROVA" WHERE "MODE" > 0)"))
    state.panelsInUse.emplace(panel.integer("SYSTEMNO"), panel.integer("DROVANTEERNO"));
  for (const Row& user : database.select("USERS", R"(SELECT "SYSTEMNO", "DEVICENO", "FIRST_NAME", "LAST_NAME", "STATUS",
                                                     "START_DATE", "START_TIME", "END_DATE", "END_TIME", "LSTDR_REGION"
                                                     FROM "USERS")"))
    state.users[{user.integer("SYSTEMNO"), user.integer("DEVICENO")}] = user;
  const QString waiting = R"(SELECT "COMMANDID" FROM "CMDQUE" WHERE "SENDDATETIME" IS NULL)";
  state.hasCommands = !database.select("CMDQUE", database.limited(waiting, 1)).empty();
  return state;
} catch (const DatabaseError&) {
  return std::nullopt;
}

QString panelsOnlyIn(const SiteState& before, const SiteState& restored) {
  QStringList panels;
  for (const auto& panel : before.panelsInUse)
    if (!restored.panelsInUse.contains(panel))
      panels += QString("Drovanteer %1 (system %2)").arg(panel.second).arg(panel.first);
  if (panels.size() > kMostListed) panels = panels.mid(0, kMostListed) + QStringList("...");
  return panels.join("; ");
}

// The next download would let them in, also where an upload can't tell that they are gone. A number may have been given
// to somebody else since.
bool isActiveAgain(const Row& before, const Row& restored) {
  const QDateTime end = endOf(restored);
  const bool wasActive = statusOf(before) == UserStatus::Active && fullNameOf(before) == fullNameOf(restored);
  return statusOf(restored) == UserStatus::Active && !wasActive &&
         !(end.isValid() && end <= QDateTime::currentDateTime());
}

// It may shut these out, and most panels can't tell their dates.
bool hasOldTerm(const Row& before, const Row& restored) {
  return statusOf(before) == UserStatus::Active && !isActiveAgain(before, restored) &&
         (statusOf(restored) != UserStatus::Active || startOf(before) != startOf(restored) ||
          endOf(before) != endOf(restored));
}

// A database without users was only made for the restore.
QString usersWho(const SiteState& before, const SiteState& restored,
                 bool (*isMeant)(const Row& before, const Row& restored)) {
  QStringList users;
  if (before.users.empty()) return {};
  for (const auto& [user, row] : restored.users) {
    const auto known = before.users.find(user);
    if (!isMeant(known == before.users.end() ? Row() : known->second, row)) continue;
    if (users.size() == kMostListed) return users.join("; ") + "; ...";
    users += QString("%1 (system %2, user %3)")
                 .arg(fullNameOf(row), QString::number(user.first), QString::number(user.second))
                 .trimmed();
  }
  return users.join("; ");
}

bool hasMovedSince(const SiteState& before, const SiteState& restored) {
  return std::ranges::any_of(before.users, [&](const auto& user) {
    const auto then = restored.users.find(user.first);
    return user.second.integer("LSTDR_REGION") !=
           (then == restored.users.end() ? 0 : then->second.integer("LSTDR_REGION"));
  });
}

QStringList whatIsTakenBack(const SiteState& before, const SiteState& restored) {
  const std::pair<const char*, QString> lists[] = {
      {"These Drovanteers were added since then. Nobody watches them until you add them again:",
       panelsOnlyIn(before, restored)},
      {"These users were deleted, shut out or renamed since then, and are active again:",
       usersWho(before, restored, isActiveAgain)},
      {"These have their status, start and end of then again, which may shut them out:",
       usersWho(before, restored, hasOldTerm)}};
  QStringList lines;
  for (const auto& [text, list] : lists)
    if (!list.isEmpty()) lines << text << list;
  return lines;
}

QString whatIsRestored(const QDateTime& made, const DatabaseVersion& version, const QString& lostAlarms,
                       const std::optional<SiteState>& before, const std::optional<SiteState>& restored) {
  const QString text = (made.isValid() ? "The database is now as it was on " + made.toString(kDateAndTime) + '.'
                                       : "The database is restored. The backup doesn't tell its date.") +
                       '\n' + kUploadUsersFirst;
  const bool isKnown = before && restored && !before->users.empty();
  QStringList more;
  if (!isKnown || hasMovedSince(*before, *restored))
    more += "The muster list has people where they were then, until they pass another door.";
  if (!isKnown || before->hasCommands)
    more += "Commands that were waiting for the Drovanteers are not part of a backup.";
  if (!lostAlarms.isEmpty()) more << "These open alarms came since then, and are no longer listed:" << lostAlarms;
  if (before && restored) more += whatIsTakenBack(*before, *restored);
  if (version.age == DatabaseVersion::Age::Older) more += "It is of an older version: Morva will offer to update it.";
  return more.isEmpty() ? text : text + "\n\n" + more.join('\n');
}

// When the program last wrote to it.
QDateTime lastChangeOf(const QString& database) {
  return std::max(QFileInfo(database).lastModified(), QFileInfo(database + "-wal").lastModified());
}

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
  const auto removeCopy = qScopeGuard([&] { removeInPieces(copy); });
  const QString description = run.folder().file(kFullBackupDescription);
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
}

void restoreDatabase(const TJob& job, JobRun& run) {
  const std::unique_ptr<Edition> edition = Edition::of(run);
  OutsideArchive archive(job.archiveToRead());
  const QDateTime made = timeOfBackup(archive);
  const QString copy = run.folder().file(edition->entry());
  const OutsideArchive::Entry& database = databaseIn(archive, *edition);
  edition->requireReplaceable();
  run.worker().report("Unpacking " + archive.path());
  archive.unpack(database, copy, run.worker());
  const Edition::Contents contents = edition->verify(copy);
  ArrivingFiles looseFiles(run.worker(), archive, kFullBackupEntries, run.alias().database);
  for (const auto& [kind, name] : contents.looseNames) looseFiles.unpack(*kind, name);

  const QString keepIn = makeKeepFolder(job.Folder);
  const auto removeIfEmpty = qScopeGuard([&] { QDir().rmdir(keepIn); });
  RoomNeeded room;
  room.add(keepIn, looseFiles.replacedBytes());
  room.add(dataFolder(), looseFiles.unpackedBytes());
  const QDateTime lostSince = unsentSince(run.alias(), made.isValid() ? made : QDateTime::currentDateTime());
  edition->prepare(copy, lostSince, keepIn, room);
  run.worker().stopIfCancelled();

  const MainProgramKeptOut keptOut(run);
  const QStringList alarms = openAlarms(run.alias());
  const std::optional<SiteState> before = stateOf(run.alias());
  run.takeDatabase();
  run.worker().report("Replacing the database");
  edition->swap(copy, keepIn);
  const std::optional<SiteState> restored = stateOf(run.alias());
  run.tell(whatIsRestored(made, contents.version, alarmsOnlyIn(alarms, openAlarms(run.alias())), before, restored));
  try {
    looseFiles.replaceAll(keepIn);
  } catch (const FileError& error) {
    throw JobError("The database is restored, but not all of its card layouts, help files and maps are. " +
                   QString::fromUtf8(error.what()));
  }
}

void renewWithoutArchive(JobRun& run) {
  if (run.alias().engine != DatabaseAlias::Engine::SQLite)
    throw JobError("A multi-user database can't be reinitialised. Restore it from a backup.");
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
    fresh.execute("ALARM", R"(DELETE FROM "ALARM" WHERE ("SYSTEMNO", "ALARMNUMBER") NOT IN
                              (SELECT "SYSTEMNO", "ALARMNUMBER" FROM "ALARMAC"))");
    forgetCommands(fresh, since);
    if (const Renewed lost = withoutWhatWasToGo(renewed); !lost.losses.empty()) logRepair(fresh, lost);
  };
  const Renewed renewed = withoutWhatWasToGo(renewDatabase(run.alias(), {progress, beforeSwap}));
  run.tell(renewed.losses.empty() ? "The old database was kept as\n" + renewed.oldFile : repairResult(renewed));
}

void tidyAfterDeleting(const TJob& job, JobRun& run) {
  const std::unique_ptr<Edition> edition = Edition::of(run);
  try {
    run.worker().report("Reducing the size of the database");
    if (job.ReduceSize) edition->reduceSize();
  } catch (const std::exception& error) {
    run.tell("The size of the database could not be reduced.\n" + QString::fromUtf8(error.what()));
  }
  edition->repairIndexes();
}
