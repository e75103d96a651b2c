/*
 * Checks how data folders and the files in them are found below the site's path, and how a large
 * file is removed. The fixture points the DatabasePath setting into a temporary folder and empties
 * the setting again, so the lookups work on folders that vanish with the test.
 */
#include "machine/files/Folders.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <QDir>
#include <QTemporaryDir>

#include "machine/TRegistryKey.h"
#include "machine/files/RemoveInPieces.h"

namespace {

struct DataFolders : testing::Test {
  DataFolders() { TRegistryKey().Write("DatabasePath", site); }
  ~DataFolders() override { TRegistryKey().Write("DatabasePath", {}); }

  static QString made(const QString& file) {
    EXPECT_TRUE(QFile(file).open(QFile::WriteOnly));
    return file;
  }

  QTemporaryDir scratch;
  QString site = scratch.filePath("site" + QString(200, '-'));  // longer than other settings may be
};

TEST_F(DataFolders, AreMadeWhenNeededAndFoundInAnyCase) {
  EXPECT_EQ(dataFolder(), site);
  QDir(site).mkdir("images");
  EXPECT_EQ(dataFolder(DataFolder::Images), site + "/images");
  EXPECT_EQ(dataFolder(DataFolder::CardFormat), site + "/CardFormat");
  EXPECT_TRUE(QFileInfo(site + "/CardFormat").isDir());
}

// Shortening a file through one name would cut it for its other names, so removing the hard link
// and the symbolic link must leave all 31,457,280 bytes.
TEST_F(DataFolders, RemovingInPiecesCutsNothingThatHasAnotherName) {
  constexpr qint64 kSize = 30 << 20;
  const QString file = made(scratch.filePath("large"));
  const QString hard = scratch.filePath("hard"), soft = scratch.filePath("soft");
  ASSERT_TRUE(QFile::resize(file, kSize) && QFile::link(file, soft));
  ASSERT_EQ(::link(qPrintable(file), qPrintable(hard)), 0);
  removeInPieces(hard);
  removeInPieces(soft);
  EXPECT_EQ(QFileInfo(file).size(), kSize);
  removeInPieces(file);
  // System also lists dangling links, so a leftover soft would show.
  EXPECT_TRUE(QDir(scratch.path()).isEmpty(QDir::Files | QDir::System));
}

// An exact match wins over one in another case, brackets are no wildcards, and a name that isn't
// found still yields a path inside the folder.
TEST_F(DataFolders, OnlyTheLastPartOfANameCounts) {
  const QString cards = dataFolder(DataFolder::Cards);
  const QString upper = made(cards + "/Front.BMP"), lower = made(cards + "/front.bmp");
  const QString back = made(cards + "/Back[1].bmp");
  const std::pair<QString, QString> cases[] = {
      {"Front.BMP", upper},
      {"front.bmp", lower},
      {R"(C:\Morva\BACK[1].BMP)", back},
      {"../../etc/New.bmp", cards + "/New.bmp"},
      {"", ""},
      {"a/..", ""},
      {"a/", ""},
  };
  for (const auto& [stored, file] : cases) EXPECT_EQ(dataFile(DataFolder::Cards, stored), file);
}

TEST_F(DataFolders, AnInputsHelpMayLieElsewhere) {
  const QString elsewhere = made(scratch.filePath("fire.txt"));
  const QString inFolder = made(dataFolder(DataFolder::InputHelp) + "/Fire.txt");
  EXPECT_EQ(inputHelpFile(elsewhere), elsewhere);
  EXPECT_EQ(inputHelpFile("/of/another/computer/fire.txt"), inFolder);
  // The extension may be missing too: FIRE finds Fire.txt.
  EXPECT_EQ(inputHelpFile("FIRE"), inFolder);
  EXPECT_EQ(inputHelpFile(""), "");
}

}  // namespace
