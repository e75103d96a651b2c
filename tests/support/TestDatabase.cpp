#include "support/TestDatabase.h"

#include <QCoreApplication>
#include <QCryptographicHash>
#include <QFile>
#include <QLockFile>
#include <QProcess>

#include "database/CreateDatabase.h"
#include "database/engines/Dialect.h"

namespace {

// Making a database takes a while, so all tests copy one that is made once. It bears a number of its own for each
// schema.
QString newDatabase(DatabaseAlias::Engine engine) {
  QCryptographicHash contents(QCryptographicHash::Md5);
  for (const TableSchema& table : Schema::instance().tables())
    contents.addData(Dialect::of(engine)->createTable(table).join('\n').toUtf8());
  QFile rows(":/data/rows.json");
  if (rows.open(QFile::ReadOnly)) contents.addData(&rows);
  const QString name = QCoreApplication::applicationDirPath() + "/new-" + contents.result().toHex().left(8) +
                       (engine == DatabaseAlias::Engine::SQLite ? ".db" : ".fdb");
  QLockFile lock(name + ".lock");
  lock.lock();
  if (!QFile::exists(name)) {
    QFile::remove(name + ".unfinished");
    createDatabase({.engine = engine, .database = name + ".unfinished"});
    // No test outlives a power cut; without its waits for the disk Firebird is ten times as fast.
    if (engine == DatabaseAlias::Engine::Firebird)
      QProcess::execute("gfix", {"-user", "SYSDBA", "-write", "async", name + ".unfinished"});
    QFile::rename(name + ".unfinished", name);
  }
  return name;
}

}  // namespace

DatabaseAlias::Engine TestDatabase::usualEngine() {
  return qgetenv("MORVA_TEST_ENGINE") == "Firebird" ? DatabaseAlias::Engine::Firebird : DatabaseAlias::Engine::SQLite;
}

TestDatabase::TestDatabase(DatabaseAlias::Engine engine) {
  alias_.engine = engine;
  alias_.database = folder_.filePath("site.db");
  if (engine == DatabaseAlias::Engine::Firebird) {
    static const QTemporaryDir locks;
    qputenv("FIREBIRD_LOCK", locks.path().toUtf8());
  }
  QFile::copy(newDatabase(engine), alias_.database);
  database_ = std::make_unique<TMyDatabase>(alias_);
}

void TestDatabase::reopen() {
  close();
  database_ = std::make_unique<TMyDatabase>(alias_);
}
