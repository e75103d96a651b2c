/*
 * Runs an update from start to end: finds and opens the site's database, reads the script and the
 * mapping, compares versions, asks the operator, and hands the work to the server or the embedded
 * branch. Everything shares one UpdateContext, whose error list decides the result, since failures
 * inside `attempt` become error lines instead of exceptions. The questions need the version and
 * the groups, so they come after both are read and before anything is changed. The logs are
 * written last, whatever the outcome.
 */
#include "dbupgrader/run/DatabaseUpdate.h"

#include <QDateTime>
#include <QFileInfo>

#include "database/CreateDatabase.h"
#include "database/DatabaseVersion.h"
#include "database/TMyDatabase.h"
#include "dbupgrader/embedded/UpdateEmbedded.h"
#include "dbupgrader/operations/OldVersions.h"
#include "dbupgrader/operations/Operations.h"
#include "dbupgrader/run/VersionRecords.h"
#include "dbupgrader/server/MigrateOrMaintain.h"
#include "machine/DatabaseAliases.h"
#include "machine/Settings.h"
#include "machine/files/Folders.h"

namespace {

constexpr int kLastLog = 10;

// Only an embedded database can be looked for without a login. An alias on a server is passed on
// unchecked.
std::optional<DatabaseAlias> unlessMissing(const std::optional<DatabaseAlias>& alias) {
  return alias && alias->isEmbedded() && !databaseExists(*alias) ? std::nullopt : alias;
}

QString now() {
  const QLocale locale;
  const QDateTime moment = QDateTime::currentDateTime();
  return locale.toString(moment.date(), QLocale::ShortFormat) + ' ' + moment.time().toString();
}

// A log that can't be saved changes nothing about the database.
bool save(UpdateContext& context, const QString& name, const QStringList& lines, QFile::OpenMode mode) {
  QFile file(name);
  const QByteArray text = (lines.join('\n') + '\n').toUtf8();
  // The file is buffered, so a full disk may show only at the flush; a write of the right size
  // isn't proof enough.
  if (file.open(mode) && file.write(text) == text.size() && file.flush()) return true;
  context.ShowStatus(QString("%1 can't be written: %2").arg(name, file.errorString()));
  return false;
}

// Old tables may not tell.
QString cardFormatOfPanels(const DatabaseAlias& site) try {
  TMyDatabase database(site);
  const Rows panels =
      database.select("DROVA", database.limited(R"(SELECT "KVZFORMAT" FROM "DROVA" WHERE "KVZFORMAT" <> '')", 1));
  return panels.empty() ? QString() : panels.front().text("KVZFORMAT");
} catch (const DatabaseError&) {
  return {};
}

}  // namespace

// The setting DbAlias may give the site's database a name of its own.
KnownDatabases KnownDatabases::find() {
  const QString site = siteAlias();
  // When the setting names the multi-user alias itself, the single-user side falls back to its
  // usual name. Otherwise both would mean the same database.
  const QString name = site.compare(kMultiUserAlias, Qt::CaseInsensitive) == 0 ? kSingleUserAlias : site;
  return {unlessMissing(findAlias(name)), unlessMissing(findAlias(kMultiUserAlias)), name};
}

QString missingAliasText(std::optional<bool> isMultiUser) {
  // An optional without a value doesn't equal false. Past this line it holds true or nothing,
  // which is why the test below needs only to ask whether there is a value.
  if (isMultiUser == false) return "Database alias missing:\nzeltlite_lku.\nFailed to upgrade singleuser.";
  return QString("Database alias missing:\nzeltlite_lku or mu_morvadb.\n") +
         (isMultiUser ? "Failed to upgrade multiuser." : "Failed to find a version to upgrade.");
}

DatabaseUpdate::DatabaseUpdate(UpdateOperator& watcher, bool isMultiUser, const QString& folder)
    : context_(watcher, folder) {
  context_.isMultiUser = isMultiUser;
}

DatabaseUpdate::Result DatabaseUpdate::RunDatabaseUpdate() {
  Result result = Result::Stopped;
  context_.AddLogLine(now(), UpdateContext::LineKind::Header);
  context_.ShowStatus("Database Update Version : D01.00.10");
  try {
    context_.attempt("ERROR(1) : ", [this] {
      ConnectDatabases();
      ProcessFileClick();
    });
    // Reaching this line doesn't mean success: `attempt` has swallowed what failed and left an
    // error line. A stop by the operator gets past it to the catch below, and the result stays
    // Stopped.
    result = context_.hasErrors() ? Result::Failed : Result::Updated;
  } catch (const UpdateStopped&) {
    context_.progressLine("The update was stopped.");
  }
  // A block of the script runs once: what programs of the old version store after it never reaches the new tables.
  if (result != Result::Updated && context_.isPartlyNew) {
    context_.errorLine("Parts of the database are new already. Don't use it before an update has succeeded.");
    result = Result::Failed;
  }
  // The closing lines are added before the logs are saved, so that the files contain them.
  if (result != Result::Updated) context_.progressLine("The database was not updated.");
  if (context_.isMultiUser) SaveMessageLogs();
  if (result == Result::Failed) context_.ShowStatus("Displaying Errors.");
  WriteUpdateLog();
  return result;
}

void DatabaseUpdate::ConnectDatabases() {
  // Sets site_ as a side effect and returns whether the database exists on that server, which is
  // looked up during the login.
  const auto logIn = [this](const DatabaseAlias& alias) {
    bool exists = false;
    site_ = context_.logIn(alias, [&](const DatabaseAlias& tried) { exists = databaseExists(tried); });
    return exists;
  };
  const KnownDatabases known = KnownDatabases::find();
  // The server comes first, but only in a multi-user run. If its alias is missing or the database
  // isn't there yet, the single-user site is taken, and that is how an embedded site gets to its
  // migration.
  const bool isOnServer = context_.isMultiUser && known.multiUser && logIn(*known.multiUser);
  if (!isOnServer) {
    if (!known.singleUser || (!known.singleUser->isEmbedded() && !logIn(*known.singleUser)))
      throw UpdateError(missingAliasText(context_.isMultiUser));
    // An embedded site needs no login. This also replaces the server that a login above may have
    // left in site_.
    if (known.singleUser->isEmbedded()) site_ = *known.singleUser;
  }
  // A Firebird site makes the run a multi-user one, even if it was started for a single user.
  context_.isMultiUser |= site_.engine == DatabaseAlias::Engine::Firebird;
  context_.ShowStatus("DB Alias = " + (isOnServer ? kMultiUserAlias : known.singleUserName));
  context_.ShowStatus("MORVA db is in " + (site_.isEmbedded() ? "" : site_.host + ':') +
                      QFileInfo(site_.database).path());
  context_.ShowStatus("===================================");
}

void DatabaseUpdate::ProcessFileClick() {
  const QString file = context_.shippedFile("KDBUD.TXT");
  if (!QFile::exists(file)) {
    context_.errorLine("File : Kdbud.txt does not exist");
    return context_.errorLine("No database update was performed.");
  }
  const QStringList lines = readLines(file);
  for (int i = 0; i < lines.size(); ++i) context_.ShowStatus(QString("Line %1 : %2").arg(i).arg(lines[i]));
  RunUpdateList(lines);
}

void DatabaseUpdate::RunUpdateList(const QStringList& lines) {
  const UpdateList& updates = context_.updates = UpdateList::fromLines(lines);
  // Checked before the database is opened for its version: a script for another version would
  // leave the database where these programs don't expect it.
  if (updates.target != neededDatabaseVersion())
    throw UpdateError(QString("KDBUD.TXT leads to version %1, but these programs need %2.")
                          .arg(versionText(updates.target), versionText(neededDatabaseVersion())));
  const auto readMapping = [this] {
    context_.mapping = Mapping::fromLines(readLines(context_.shippedFile("Mapping.ini")));
  };
  // Both have written their own error line when they fail, so there is nothing to add here.
  if (!context_.attempt("Failed Reading Mapping File. ", readMapping) || !readVersion()) return;
  context_.ShowStatus(QString::asprintf("Update db version %.2f to %.2f", context_.currentVersion, updates.target));
  if (updates.groups.empty() && updates.unreadable.isEmpty()) context_.ShowStatus("No DB updates necessary.");
  askQuestions();

  for (const QString& why : updates.unreadable) context_.errorLine("ERROR(1) : " + why);
  if (context_.isMultiUser && context_.hasErrors()) return;  // not all that is done on a server can be undone
  context_.isMultiUser ? MigrateOrMaintain(context_, site_) : updateEmbeddedDatabase(context_, site_);
  // The registry gets the new version only after a run without errors.
  if (context_.hasErrors()) return;

  try {
    WriteRegistryVersion(updates.target);
  } catch (const SettingsError& error) {  // the database has its version, and that decides
    context_.ShowStatus(error.what());
  }
}

bool DatabaseUpdate::readVersion() {
  const bool isRead = context_.attempt("ERROR(16) : ", [this] {
    try {
      TMyDatabase database(site_);
      context_.currentVersion = GetCurrentVersion(database);
    } catch (const DatabaseError& error) {
      // Only a damaged SQLite file gets the advice to repair it first. Other errors go on
      // unchanged to `attempt`.
      if (error.kind() != DatabaseError::Kind::Damaged || site_.engine != DatabaseAlias::Engine::SQLite) throw;
      throw UpdateError(error.message() + ' ' + kRepairFirst);
    }
  });
  if (!isRead) return false;
  // An equal version passes, so an update can be repeated. With a target of 2.56, a database at
  // 2.60 is refused.
  if (context_.currentVersion <= context_.updates.target) return true;
  context_.errorLine(DatabaseVersion{DatabaseVersion::Age::Newer, context_.currentVersion}.refusal());
  return false;
}

void DatabaseUpdate::askQuestions() {
  const double version = context_.currentVersion;
  const auto wantsCards = [&](const UpdateGroup& group) { return group.type == kCardDataType && group.isDue(version); };
  // Asked only if a card group is due at this version. The format found on the panels is handed
  // over as a suggestion; if no choice comes back, the card operation skips its work.
  if (std::ranges::any_of(context_.updates.groups, wantsCards))
    context_.cardChoice = context_.watcher().askCardOptions(cardFormatOfPanels(site_));
  // An unknown version is left out by name, so that photos aren't offered for removal on the
  // strength of a version nobody could read.
  if (!context_.isMultiUser && version < kFirstWithoutBlankImages && version != kUnknownVersion)
    context_.flushesImages = context_.watcher().askToFlushImages(
        QString::asprintf("Morva update has determined a database version < %.2f\n"
                          "and would like to flush the user images from the database.\n"
                          "Warning: this may remove existing PHOTOID images.\n"
                          "Press [Yes] to continue, or [Abort] to skip.",
                          kFirstWithoutBlankImages));
  // The operator may have asked to stop while a question was open.
  context_.stopIfAsked();
}

void DatabaseUpdate::SaveMessageLogs() {
  context_.progressLine("Saving message logs");
  // Both files are appended to and grow with each multi-user run, unlike the numbered log.
  save(context_, dataFile(DataFolder::Itself, "umError.txt"), context_.errorList(), QFile::Append);
  save(context_, dataFile(DataFolder::Itself, "umProgress.txt"), context_.progressList(), QFile::Append);
}

void DatabaseUpdate::WriteUpdateLog() {
  const auto name = [](int number) { return dataFile(DataFolder::Itself, QString("UpdateLog%1.txt").arg(number)); };
  // Takes the first free number from 0 to 10. Once UpdateLog0 to UpdateLog9 exist, each run writes
  // UpdateLog10 anew. The file holds the log as it was before "Write Successful".
  int number = 0;
  while (number < kLastLog && QFile::exists(name(number))) ++number;
  context_.ShowStatus(QString("%1 : Writing UpdateLog File (%2)").arg(now(), name(number)));
  if (save(context_, name(number), context_.log(), QFile::WriteOnly)) context_.ShowStatus("Write Successful");
}
