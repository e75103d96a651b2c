#include "database/CreateDatabase.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QTemporaryDir>

#include "database/TMyDatabase.h"

TEST(CreateDatabase, IsForOwnerAndGroupAlone) {
  const QTemporaryDir folder;
  const DatabaseAlias alias{.database = folder.filePath("new/site.db")};
  createDatabase(alias);
  const TMyDatabase database(alias);
  for (const QString part : {"", "-wal"}) {
    const QString file = alias.database + part;
    EXPECT_TRUE(QFile::permissions(file).testFlags(QFile::ReadOwner | QFile::WriteOwner)) << file.toStdString();
    EXPECT_EQ(QFile::permissions(file) & (QFile::ReadOther | QFile::WriteOther), 0) << file.toStdString();
  }
}
