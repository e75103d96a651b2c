/*
 * Creates databases with createDatabase and then examines what is there: the access rights of an
 * embedded database's files, and the contents of a server's file that had existed without tables.
 */
#include "database/CreateDatabase.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QTemporaryDir>

#include "database/DatabaseVersion.h"
#include "database/TMyDatabase.h"
#include "support/FileWithoutTables.h"
#include "support/TestServer.h"

TEST(CreateDatabase, IsForOwnerAndGroupAlone) {
  const QTemporaryDir folder;
  const DatabaseAlias alias{.database = folder.filePath("new/site.db")};
  createDatabase(alias);
  // Keeps the database open during the checks, because SQLite removes the write-ahead log when the
  // last connection closes.
  const TMyDatabase database(alias);
  for (const QString part : {"", "-wal"}) {
    const QString file = alias.database + part;
    EXPECT_TRUE(QFile::permissions(file).testFlags(QFile::ReadOwner | QFile::WriteOwner)) << file.toStdString();
    EXPECT_EQ(QFile::permissions(file) & (QFile::ReadOther | QFile::WriteOther), 0) << file.toStdString();
  }
}

TEST(CreateDatabase, CompletesAServersFileWhoseCreationWasKilled) {
  const TestServer server;
  const DatabaseAlias alias = server.aliasOf("killed.gdb");
  // Leaves a file that exists but has no tables, so createDatabase can't take its existence as
  // proof that the work is done.
  ASSERT_TRUE(createFileWithoutTables(alias));
  createDatabase(alias);
  TMyDatabase database(alias);
  EXPECT_EQ(checkDatabaseVersion(database).age, DatabaseVersion::Age::Same);
  database.insert("ALUSER", {{"USERID", 1}});
  EXPECT_EQ(database.select("CONFIG", "SELECT * FROM WRITERS").size(), 1u);
}
