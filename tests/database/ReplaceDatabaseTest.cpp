/*
 * Exchanges a SQLite database file for a newly written one and checks that rows, access rights and
 * neighbouring files come out right. replaceDatabase hands its callback the old connection and the
 * alias of the fresh file, and puts the fresh file in place when the callback returns;
 * packDatabase is the ready-made case. The tests break in at the awkward moments: an exception, a
 * second program at the lock, a kill, an account without rights, and a log left by a crash.
 */
#include "database/repair/ReplaceDatabase.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <QDir>
#include <QProcess>
#include <QThread>
#include <thread>

#include "support/TestDatabase.h"

namespace {

struct ReplaceDatabase : testing::Test {
  ReplaceDatabase() {
    database->insert("AREA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 2}, {"DEVICENO", 3}});
    database.close();
  }
  // Compared as a whole list, so a forgotten log or half-written file shows up as well.
  QStringList files() const { return QFileInfo(name).dir().entryList(QDir::Files); }
  // Opens the file anew at each call, so it throws while somebody else has the file locked.
  bool hasArea(const QString& file) const { return TMyDatabase({.database = file}).exists("AREA", {1, 2, 3}); }

  TestDatabase database{DatabaseAlias::Engine::SQLite};
  // Has to stand after database, from which it is initialised.
  const QString name = database.alias().database;
};

TEST_F(ReplaceDatabase, PackingKeepsRowsAndAccessAndLeavesNothingElse) {
  // Root may give the file to a foreign group, which makes the check sharper; other accounts can
  // only count on their own.
  const gid_t group = geteuid() == 0 ? 4711 : getegid();
  ASSERT_EQ(chown(qPrintable(name), uid_t(-1), group), 0);
  ASSERT_EQ(chmod(qPrintable(name), 0660), 0);
  database.reopen();
  // SQLite keeps the pages of deleted rows in the file, so packing has something to gain.
  database->execute("ALARMCD", R"(DELETE FROM "ALARMCD")");
  EXPECT_THROW(packDatabase(database.alias()), DatabaseError) << "it is open";
  database.close();
  const qint64 size = QFileInfo(name).size();

  packDatabase(database.alias());
  struct stat packed {};
  ASSERT_EQ(stat(qPrintable(name), &packed), 0);
  EXPECT_LT(packed.st_size, size);
  EXPECT_EQ(packed.st_mode & 0777, 0660u);
  EXPECT_EQ(packed.st_gid, group);
  EXPECT_EQ(files(), QStringList{"site.db"});
  EXPECT_TRUE(hasArea(name));
}

TEST_F(ReplaceDatabase, OthersStayOutAndAFailureChangesNothing) {
  for (const bool mayBeDamaged : {false, true}) {
    // Fails as late as it can, with the fresh file already filled. Until then nobody else may get
    // at the old one.
    const auto giveUp = [&](QSqlDatabase& old, const DatabaseAlias& fresh) {
      packInto(old, fresh.database);
      EXPECT_THROW(hasArea(name), DatabaseError);
      throw std::runtime_error("cancelled");
    };
    EXPECT_THROW(replaceDatabase(database.alias(), {name + ".old", mayBeDamaged}, giveUp), std::runtime_error);
    EXPECT_EQ(files(), QStringList{"site.db"});
    EXPECT_TRUE(hasArea(name));
  }
}

TEST_F(ReplaceDatabase, WhoWaitedForTheLockDoesNotBringTheOldFileBack) {
  std::thread second;
  replaceDatabase(database.alias(), {}, [&](QSqlDatabase& old, const DatabaseAlias& fresh) {
    packInto(old, fresh.database);
    // Makes the new file differ from the old, so the end shows which of them is in place.
    TMyDatabase(fresh).remove("AREA", {1, 2, 3});
    second = std::thread([this] {
      try {
        packDatabase(database.alias());
      } catch (const DatabaseError&) {
      }
    });
    // Gives the second thread time to reach the lock. If it then packed the file it had opened
    // before, the removed area would be back. Being refused is just as good, so its error is
    // dropped.
    QThread::msleep(200);
  });
  second.join();
  EXPECT_FALSE(hasArea(name));
}

TEST_F(ReplaceDatabase, WhatAKilledProgramHasLeftTakesNoRoomForGood) {
  const auto die = [](QSqlDatabase& old, const DatabaseAlias& fresh) {
    packInto(old, fresh.database);
    raise(SIGKILL);
  };
  // The killed process is a child, so the fixture lives on and can look at what was left.
  EXPECT_EXIT(replaceDatabase(database.alias(), {}, die), testing::KilledBySignal(SIGKILL), "");
  EXPECT_EQ(files(), QStringList({"site.db", "site.db.new"}));
  database.reopen();
  removeUnfinished(database.alias());
  database.close();
  EXPECT_EQ(files(), QStringList{"site.db"});
  EXPECT_TRUE(hasArea(name));
}

TEST_F(ReplaceDatabase, SaysWhatItsAccountMayNotChange) {
  const QString folder = QFileInfo(name).path();
  // A temporary folder is closed to other accounts, and the one used below must at least reach the
  // file.
  ASSERT_EQ(chmod(qPrintable(folder), 0755), 0);
  ASSERT_EQ(chmod(qPrintable(name), 0444), 0);
  const auto packAsOther = [&] {
    // File rights don't bind root, so the child takes on another account. If that fails it returns
    // without exiting, which EXPECT_EXIT counts as a failure.
    if (geteuid() == 0 && setuid(4711) != 0) return;
    try {
      packDatabase(database.alias());
    } catch (const DatabaseError& error) {
      std::cerr << error.what();
    }
    std::exit(0);
  };
  EXPECT_EXIT(packAsOther(), testing::ExitedWithCode(0), "This account may not change .*site.db");
}

// As after a power cut: the newest row is in the log alone.
TEST_F(ReplaceDatabase, TheLogGoesWithTheOldFile) {
  for (const bool mayBeDamaged : {false, true}) {
    QTemporaryDir folder;
    const DatabaseAlias crashed{.database = folder.filePath("site.db")};
    database.reopen();
    // The row of the first round is still there in the second, hence another key.
    database->insert("AREA", {{"SYSTEMNO", 2}, {"DROVANTEERNO", 1}, {"DEVICENO", mayBeDamaged ? 1 : 2}});
    // Copied while the connection is open: closing it would move the row from the log into the
    // main file.
    ASSERT_EQ(QProcess::execute("cp", {name, name + "-wal", folder.path()}), 0);
    const size_t areas = database->rows("AREA").size();

    const QString kept = folder.filePath("Old/site.db");
    // The fresh file has no areas. One that turned up afterwards could only come from the old log,
    // which must go with the old file into the kept copy.
    replaceDatabase(crashed, {kept, mayBeDamaged}, [](QSqlDatabase&, const DatabaseAlias& fresh) {
      const TestDatabase empty(DatabaseAlias::Engine::SQLite);
      TMyDatabase source(empty.alias());
      packInto(source.connection(), fresh.database);
    });
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files), QStringList{"site.db"});
    EXPECT_FALSE(TMyDatabase(crashed).exists("AREA", {}));
    EXPECT_EQ(TMyDatabase({.database = kept}).rows("AREA").size(), areas);
  }
}

}  // namespace
