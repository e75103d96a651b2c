#include "backupkeeper/jobs/whole/ServerSwap.h"

#include <unistd.h>

#include <QRegularExpression>
#include <filesystem>

#include "backupkeeper/jobs/whole/Edition.h"
#include "database/TMyDatabase.h"
#include "database/engines/Dialect.h"
#include "database/server/ServerTools.h"
#include "machine/ServerPlace.h"
#include "machine/files/WriteBehind.h"

namespace {

DatabaseAlias withFile(DatabaseAlias alias, const QString& file) {
  alias.database = file;
  return alias;
}

// Where the name is a link, the file is meant.
DatabaseAlias realFileOf(const DatabaseAlias& alias) {
  const QFileInfo file(alias.database);
  return file.isAbsolute() && file.exists() ? withFile(alias, file.canonicalFilePath()) : alias;
}

QString beside(const DatabaseAlias& live, const QString& prefix) {
  const QFileInfo file(live.database);
  return file.path() + '/' + prefix + file.fileName();
}

// There from before the shutdown until all is online again. It holds the old file's name.
QString noteOf(const DatabaseAlias& live) {
  return live.database + ".swapping";
}

// For everybody. The server can also leave it open to a single user; but a workplace that connects as that one keeps
// the database from being put online again.
void shutDown(const DatabaseAlias& database) {
  const ToolResult gfix = runGfix(database, {"-shut", "full", "-attach", "0"});
  if (gfix.output.contains("shutdown unsuccessful")) throw DatabaseInUse();
  if (!gfix.succeeded()) throw JobError("The database can't be shut down.\n" + gfix.output);
}

bool isShutDown(const DatabaseAlias& alias) try {
  TMyDatabase database(alias);
  return false;
} catch (const DatabaseError& error) {
  return error.message().contains(QRegularExpression(R"(database /.* shutdown)"));
}

// Of a database that is online already, gfix says that the mode is invalid. A missing or ruined one is as it was.
void putOnline(const DatabaseAlias& database) {
  const ToolResult gfix = runGfix(database, {"-online"});
  if (gfix.succeeded() || gfix.output.contains(QRegularExpression("mode is invalid|I/O error|on-disk structure")))
    return;
  if (ServerCheck::of(gfix).verdict != ServerCheck::Verdict::Damaged)
    throw JobError("The database " + placeOf(database) + " can't be put online again.\n" + gfix.output);
}

bool isSameFile(const QString& one, const QString& other) {
  std::error_code missing;
  return std::filesystem::equivalent(one.toStdString(), other.toStdString(), missing);
}

// A number that rises with every transaction that writes.
QVariant turnOf(const DatabaseAlias& alias) {
  TMyDatabase database(alias);
  return database.select("CONFIG", R"(SELECT "TURN" FROM "WRITERS")").at(0).value("TURN");
}

void askEveryTable(const DatabaseAlias& alias) {
  TMyDatabase database(alias);
  for (const Row& table : database.select("CONFIG", R"(SELECT RDB$RELATION_NAME AS "TABLENAME" FROM RDB$RELATIONS
                                                       WHERE COALESCE(RDB$SYSTEM_FLAG, 0) = 0)")) {
    const QString name = Dialect::quoted(table.text("TABLENAME").trimmed());
    database.select("CONFIG", database.limited("SELECT 1 FROM " + name, 1));
  }
}

JobError renameFailure() {
  return JobError("Failed to rename files. Please change these manually and start the MORVA launcher service.\n" +
                  qt_error_string(errno));
}

void renameTo(const DatabaseAlias& live, const QString& file) {
  if (::rename(qPrintable(file), qPrintable(live.database)) != 0) throw renameFailure();
  putOnDisk(QFileInfo(live.database).path());
}

}  // namespace

DatabaseInUse::DatabaseInUse()
    : JobError(
          "You still have applications connected to the MORVA database. A reboot may be required before trying "
          "again.") {}

ServerSwap::ServerSwap(LongJob::Worker& worker, const DatabaseAlias& live)
    : worker_(worker), live_(realFileOf(live)), fresh_(withFile(live, beside(live_, "new"))) {
  if (!live_.isEmbedded() && !isThisComputer(live_.host))
    throw JobError("The database's file can only be replaced on its server, which is " + live_.host + '.');
  if (QFileInfo(live_.database).isRelative())
    throw JobError("The database's file can't be found: the settings must name it with its whole path, not as " +
                   live_.database + '.');
  for (const QString& needed : {folder(), live_.database})
    if (::access(qPrintable(needed), R_OK | W_OK) != 0 && (needed == folder() || errno != ENOENT))
      throw JobError(QString("The database's file can't be replaced: this account may not change %1 (%2). It usually "
                             "takes the group firebird.")
                         .arg(needed, qt_error_string(errno)));
  finishInterruptedSwap(live_);
}

ServerSwap::~ServerSwap() {
  QFile::remove(fresh_.database);
}

QString ServerSwap::folder() const {
  return QFileInfo(live_.database).path();
}

void ServerSwap::create(const QString& backup) {
  worker_.report("Making the new database");
  worker_.report(0, 0);
  QFile::remove(fresh_.database);
  std::optional<WriteBehind> writeBehind(fresh_.database);
  const ToolResult gbak = runGbakCreate(backup, fresh_, {.meanwhile = [this] { worker_.stopIfCancelled(); }});
  if (!gbak.succeeded()) throw JobError("Failed to Restore MORVA Database.\n" + gbak.output);
  writeBehind.reset();
  askEveryTable(fresh_);
}

// A workplace can write until the moment of the shutdown, and then the database can't be asked. So the old file is put
// online under its new name, where no workplace looks for it, and asked there before the new one is put online.
void ServerSwap::replaceUnchanged() {
  const DatabaseAlias old = withFile(live_, beside(live_, "old"));
  const QVariant copiedTurn = turnOf(fresh_);
  const auto requireUnchanged = [&](const DatabaseAlias& database) {
    if (turnOf(database) != copiedTurn) throw JobError("Another program has written to the database meanwhile.");
  };
  shutDown(fresh_);
  if (!QFile::remove(old.database) && QFile::exists(old.database)) throw renameFailure();
  underNote(old.database, [&] {
    shutDown(live_);
    takeName(old.database);
    putOnline(old);
    requireUnchanged(old);
    putOnline(live_);
  });
}

QStringList ServerSwap::replaceAny() {
  const QString oldFile = datedPath(live_.database + '.');
  const bool isOpen = canBeOpened();
  QStringList told;
  try {
    underNote(oldFile, [&] {
      if (isOpen) shutDown(live_);
      takeName(oldFile);
    });
  } catch (const std::exception& error) {
    // Once it has the name the new file is in use as soon as the server runs: only the old one is still shut down.
    if (QFile::exists(fresh_.database)) throw;
    told += "The backup is in place, but the database server has failed meanwhile. Start that first.\n" +
            QString::fromUtf8(error.what());
  }
  if (QFile::exists(oldFile)) told += "The old database is kept as " + oldFile + '.';
  return told;
}

// False when the file is missing or damaged, and then nobody is connected to it. The login is right, since the server
// has just made the new file with it. Whatever else keeps the database from being opened is thrown.
bool ServerSwap::canBeOpened() const try {
  TMyDatabase database(live_);
  return true;
} catch (const DatabaseError& error) {
  if (error.kind() == DatabaseError::Kind::NoAnswer || error.kind() == DatabaseError::Kind::Busy ||
      error.message().contains(QRegularExpression("shutdown|already opened|connection|network")))
    throw;
  return false;
}

void ServerSwap::underNote(const QString& oldFile, const std::function<void()>& steps) {
  giveAccessOf(live_.database, fresh_.database);
  if (!putOnDisk(fresh_.database)) throw FileError(fresh_.database + " can't be written", qt_error_string(errno));
  writeToDisk(noteOf(live_), QFileInfo(oldFile).fileName().toUtf8(), live_.database);
  try {
    steps();
  } catch (...) {
    finishInterruptedSwap(live_);
    throw;
  }
  finishInterruptedSwap(live_);
}

void ServerSwap::takeName(const QString& oldFile) {
  if (::link(qPrintable(live_.database), qPrintable(oldFile)) != 0 && errno != ENOENT) throw renameFailure();
  putOnDisk(folder());
  renameTo(live_, fresh_.database);
}

void finishInterruptedSwap(const DatabaseAlias& alias) {
  const DatabaseAlias live = realFileOf(alias);
  QFile note(noteOf(live));
  if (!isMultiUser(live) || !note.open(QFile::ReadOnly)) return;
  const QString name = lastPartOf(QString::fromUtf8(note.read(1024)));
  const QFileInfo oldFile(QFileInfo(live.database).dir(), name);
  if (isSameFile(oldFile.filePath(), live.database)) {
    if (name != QFileInfo(live.database).fileName()) QFile::remove(oldFile.filePath());
  } else if (oldFile.isFile() && oldFile.filePath() == beside(live, "old") && isShutDown(live)) {
    renameTo(live, oldFile.filePath());  // the new file was never let into use, and may lack something
  } else if (oldFile.isFile()) {
    runGfix(withFile(live, oldFile.filePath()), {"-online"});
  }
  putOnline(live);
  note.remove();
}
