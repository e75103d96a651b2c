#include "database/repair/ReplaceDatabase.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <QDir>
#include <QScopeGuard>
#include <QSqlDatabase>
#include <QSqlQuery>
#include <QThread>
#include <QUuid>

#include "database/engines/SqliteDialect.h"
#include "machine/files/UnnamedFile.h"

namespace {

using Kind = DatabaseError::Kind;

constexpr const char* kLogs[] = {"-wal", "-shm"};
const QString kNew = ".new";

// With the reason of the system call that has just failed.
[[noreturn]] void fail(const QString& file) {
  const int reason = errno;
  throw DatabaseError(reason == ENOSPC ? Kind::DiskFull : Kind::Other,
                      QString("%1 can't be written: %2").arg(file, qt_error_string(reason)));
}

void move(const QString& from, const QString& to) {
  if (::rename(qPrintable(from), qPrintable(to)) != 0) fail(to);
}

// The file that bears the name now.
ino_t fileOf(const QString& name) {
  struct stat status {};
  return ::stat(qPrintable(name), &status) == 0 ? status.st_ino : 0;
}

// A database holds the panels' passwords and people's PINs: a new one is for its owner and group alone.
void createEmpty(const QString& name) {
  const int file = ::open(qPrintable(name), O_WRONLY | O_CREAT | O_CLOEXEC, 0660);
  if (file < 0) fail(name);
  ::close(file);
}

void removeWithLogs(const QString& name) {
  for (const char* part : {"", "-wal", "-shm", "-journal"}) QFile::remove(name + part);
}

// The file beside the database in which the next one is made. Gone with this, unless it has taken the name.
class NewFile {
 public:
  explicit NewFile(const DatabaseAlias& database) : alias(database) {
    alias.database += kNew;
    removeWithLogs(alias.database);
    QDir().mkpath(QFileInfo(alias.database).path());
    createEmpty(alias.database);
  }
  ~NewFile() { removeWithLogs(alias.database); }
  Q_DISABLE_COPY_MOVE(NewFile)

  void finish() const {
    if (QFileInfo(alias.database).size() == 0 || QFileInfo(alias.database + "-wal").size() > 0)
      throw DatabaseError(Kind::Other, alias.database + " is not complete");
    if (!putOnDisk(alias.database)) fail(alias.database);
  }

  DatabaseAlias alias;
};

// The only connection to a database, for as long as this lives.
class LockedFile {
 public:
  explicit LockedFile(const QString& name) : file_(name) {
    connection.setDatabaseName(name);
    connection.setConnectOptions("QSQLITE_BUSY_TIMEOUT=" + QString::number(Dialect::kBusyTimeout));
  }
  ~LockedFile() {
    const QString name = connection.connectionName();
    connection = {};
    QSqlDatabase::removeDatabase(name);
  }
  Q_DISABLE_COPY_MOVE(LockedFile)

  void lock(bool mayBeDamaged) try {
    if (!file_.exists()) throw DatabaseError(Kind::Damaged, "There is no database " + file_.fileName());
    if (const QString part = unwritablePart({.database = file_.fileName()}); !part.isEmpty())
      throw DatabaseError(Kind::Other, "This account may not change " + part);
    const ino_t opened = fileOf(file_.fileName());
    if (!connection.open()) throw SqliteDialect().error(connection.lastError());
    if (mayBeDamaged) run("PRAGMA writable_schema = ON");  // so a file that is cut short still answers
    for (const char* statement : {"PRAGMA locking_mode = EXCLUSIVE", "BEGIN EXCLUSIVE", "ROLLBACK"}) run(statement);
    // Whoever had the lock may have given the name to another file. What that one gains meanwhile would be lost.
    if (fileOf(file_.fileName()) != opened) throw DatabaseError(Kind::Busy, {});
    if (!mayBeDamaged) run("PRAGMA journal_mode = MEMORY");  // takes the log in, and leaves no file under the name
  } catch (const DatabaseError& error) {
    if (error.kind() == Kind::Busy)
      throw DatabaseError(
          Kind::Busy,
          QString("Another program has the database %1 open. End it, and try again.").arg(file_.fileName()));
    if (error.kind() != Kind::Damaged || !mayBeDamaged) throw;
  }

  // A second name for the file, or a copy where the disk knows no such thing.
  void keepAs(const QString& name) {
    QDir().mkpath(QFileInfo(name).path());
    if (::link(qPrintable(file_.fileName()), qPrintable(name)) == 0) return;
    QFile copy(name);
    if (!file_.open(QFile::ReadOnly) || !copy.open(QFile::NewOnly, file_.permissions())) fail(name);
    auto unfinished = qScopeGuard([&] { copy.remove(); });
    while (!file_.atEnd())
      if (const QByteArray piece = file_.read(1 << 20); piece.isEmpty() || copy.write(piece) < 0) fail(name);
    if (!copy.flush() || !putOnDisk(name)) fail(name);
    unfinished.dismiss();
  }

  QSqlDatabase connection = QSqlDatabase::addDatabase("QSQLITE", QUuid::createUuid().toString());

 private:
  void run(const QString& statement) const {
    QSqlQuery query(connection);
    if (!query.exec(statement)) throw SqliteDialect().error(query.lastError());
  }

  QFile file_;  // once opened it stays so: closing it would end the lock
};

// A log that stayed under the name would be replayed into the new file.
void takeName(const QString& fresh, const QString& name, const QString& logsGoWith) {
  auto undo = qScopeGuard([&] {
    for (const char* log : kLogs) QFile::rename(logsGoWith + log, name + log);
  });
  for (const char* log : kLogs)
    if (QFile::exists(name + log)) move(name + log, logsGoWith + log);
  putOnDisk(QFileInfo(logsGoWith).path());
  move(fresh, name);
  undo.dismiss();
  putOnDisk(QFileInfo(name).path());
}

}  // namespace

void replaceDatabase(const DatabaseAlias& alias, const OldFile& oldFile, const BringDatabase& bring) {
  if (alias.engine != DatabaseAlias::Engine::SQLite)
    throw DatabaseError(Kind::Other, "The database server keeps this database with tools of its own");
  DatabaseAlias real = alias;  // a link to the database stays one
  if (QFile::exists(alias.database)) real.database = QFileInfo(alias.database).canonicalFilePath();
  const QString& name = real.database;
  LockedFile old(name);
  old.lock(oldFile.mayBeDamaged);

  const NewFile fresh(real);
  bring(old.connection, fresh.alias);
  giveAccessOf(name, fresh.alias.database);
  fresh.finish();

  const bool keeps = !oldFile.keepAs.isEmpty() && QFile::exists(name);
  if (keeps) old.keepAs(oldFile.keepAs);
  try {
    // Logs that aren't kept go with what is left of the new file's first name.
    takeName(fresh.alias.database, name, oldFile.keepAs.isEmpty() ? fresh.alias.database : oldFile.keepAs);
  } catch (const DatabaseError&) {
    if (keeps) QFile::remove(oldFile.keepAs);
    throw;
  }
  // Who waits for the old file must give up before it is free: in write-ahead mode he would write its pages into the
  // new one's log.
  QThread::msleep(Dialect::kBusyTimeout * 3 / 2);
}

void removeUnfinished(const DatabaseAlias& open) {
  removeWithLogs(QFileInfo(open.database).canonicalFilePath() + kNew);
}

QString unwritablePart(const DatabaseAlias& alias) {
  if (!alias.isEmbedded()) return {};
  const QString file = QFileInfo(alias.database).canonicalFilePath();
  for (const QString& needed : QStringList{file, file + "-wal", file + "-shm", QFileInfo(file).path()})
    if (QFile::exists(needed) && !QFileInfo(needed).isWritable()) return needed;
  return {};
}

void requireAlone(const DatabaseAlias& alias) {
  LockedFile(alias.database).lock(true);
}

void packInto(QSqlDatabase& database, const QString& file) {
  if (QFileInfo(file).size() > 0) throw DatabaseError(Kind::Other, file + " exists already");
  createEmpty(file);
  giveAccessOf(database.databaseName(), file);
  QSqlQuery query(database);
  if (query.prepare("VACUUM INTO ?")) {
    query.addBindValue(file);
    if (query.exec()) return;
  }
  QFile::remove(file);
  throw SqliteDialect().error(query.lastError());
}

void packDatabase(const DatabaseAlias& alias) {
  replaceDatabase(alias, {}, [](QSqlDatabase& old, const DatabaseAlias& fresh) { packInto(old, fresh.database); });
}

void placeDatabase(const DatabaseAlias& alias, const std::function<void(const DatabaseAlias& fresh)>& make) {
  const NewFile fresh(alias);
  make(fresh.alias);
  fresh.finish();
  if (!QFile::rename(fresh.alias.database, alias.database)) fail(alias.database);  // never over one that came meanwhile
  putOnDisk(QFileInfo(alias.database).path());
}

void retireDatabase(const DatabaseAlias& alias,
                    const std::function<bool(QSqlDatabase& old, const DatabaseAlias& scratch)>& move) {
  DatabaseAlias real = alias;
  if (QFile::exists(alias.database)) real.database = QFileInfo(alias.database).canonicalFilePath();
  LockedFile old(real.database);
  old.lock(false);
  if (!move(old.connection, NewFile(real).alias)) return;
  for (const char* log : kLogs) QFile::remove(real.database + log);
  if (::unlink(qPrintable(real.database)) != 0) fail(real.database);
  QFile::remove(alias.database);  // a link to it
  putOnDisk(QFileInfo(real.database).path());
}
