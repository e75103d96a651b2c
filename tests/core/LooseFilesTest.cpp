/*
 * Checks how files that belong to records, but lie outside the database, travel in an archive.
 * LeavingFiles collects them by kind, pack() writes them with a description into a zip, and
 * arrive() opens exp.zip and hands an ArrivingFiles to the test. The three kinds live in
 * CardFormat, InputHelp and Images below the database path. The tests cover name clashes, names
 * that lead out of a folder, and what is left on disk after an import that is kept, one that
 * isn't, and a restore.
 */
#include "core/archives/LooseFiles.h"

#include <gmock/gmock.h>

#include "core/archives/WriteArchive.h"
#include "machine/TRegistryKey.h"
#include "support/Backups.h"
#include "support/Files.h"
#include "support/TestDatabase.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

const LooseKind& layouts() {
  return *looseKindOf("DEPARTMENT");
}
const LooseKind& helps() {
  return *looseKindOf("INPUTS");
}
const LooseKind& maps() {
  return *looseKindOf("MAPS");
}

struct LooseFilesTest : testing::Test {
  // Points the database path into the temporary folder, so the site's files are found there; the
  // destructor clears it again for other tests.
  LooseFilesTest() { TRegistryKey().Write("DatabasePath", folder.filePath("site")); }
  ~LooseFilesTest() override { TRegistryKey().Write("DatabasePath", {}); }

  TestDatabase database;
  QTemporaryDir folder;
  // Names the archive needs for itself. LeavingFiles and ArrivingFiles both get the list, so a
  // user's file of that name can't be mistaken for the description.
  const QStringList own{"Export.cfg"};
  LeavingFiles leaving{own};
  BackupTarget target{.folder = folder.path(), .name = "exp", .packLevel = 5};

  QString site(const QString& file) { return folder.filePath("site/" + file); }
  QStringList entries() {
    QStringList names;
    for (const ZipSource& source : leaving.sources()) names += source.entry;
    return names;
  }
  // Runs the work as a job and turns its error into a test failure. Tests that expect an error
  // call runJob themselves.
  void run(const LongJob::Work& work) {
    if (const auto error = runJob(database.alias(), work).error) ADD_FAILURE() << error->what();
  }
  QString pack() {
    // The description is written last before packing and goes in as the final source, after the
    // loose files.
    writeDescription(folder.filePath("Export.cfg"), {"SYSTEM", "1", ""});
    std::vector<ZipSource> files = leaving.sources();
    files.push_back({folder.filePath("Export.cfg")});
    QString archive;
    run([&](LongJob::Worker& worker) { archive = writeArchive(worker, target, files); });
    return archive;
  }
  void arrive(const std::function<void(ArrivingFiles&)>& use) {
    run([&](LongJob::Worker& worker) {
      // Opens exp.zip in each case, so a test must not have that name taken before it packs.
      OutsideArchive archive(folder.filePath("exp.zip"));
      ArrivingFiles files(worker, archive, own, database.alias().database);
      use(files);
    });
  }
};

TEST_F(LooseFilesTest, AnArchiveTakesAFreeNameAndTheDatabasesMode) {
  // Qt reports the rights of a file's owner under User too when the current user owns it, so both
  // are needed for the comparison below.
  const auto mode = QFile::ReadOwner | QFile::WriteOwner | QFile::ReadUser | QFile::WriteUser;
  QFile::setPermissions(database.alias().database, mode);
  putFile(folder.filePath("exp.zip"), "older");

  EXPECT_EQ(pack(), folder.filePath("exp_2.zip"));
  EXPECT_EQ(fileContent(folder.filePath("exp.zip")), "older");
  EXPECT_EQ(QFile::permissions(folder.filePath("exp_2.zip")), mode);

  // The name is still taken, but now the archive replaces the old file instead of moving on to a
  // free name. The description is then found regardless of case.
  target.replaces = true;
  EXPECT_EQ(OutsideArchive(pack()).lines("EXPORT.CFG"), QStringList({"SYSTEM", "1", ""}));
  EXPECT_NE(fileContent(folder.filePath("exp.zip")), "older");

  target.folder = folder.filePath("away");
  const auto outcome = runJob(database.alias(), [&](LongJob::Worker& worker) { writeArchive(worker, target, {}); });
  EXPECT_THAT(outcome.error.value().what(), HasSubstr("doesn't exist"));
}

TEST_F(LooseFilesTest, WhatAKilledProgramLeftGoesAfterADay) {
  // To be removed, a file must match in full, with twelve hexadecimal digits after the dash, and
  // be older than a day. The second is too young, since another program may still be writing it,
  // and the third has another kind of name.
  for (const auto& [name, days] :
       {std::pair("unfinished-0123456789ab", 2), {"unfinished-ba9876543210", 0}, {"unfinished-novel", 2}}) {
    QFile file(folder.filePath(name));
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    file.setFileTime(QDateTime::currentDateTime().addDays(-days), QFile::FileModificationTime);
  }
  pack();
  EXPECT_THAT(filesIn(folder.path()),
              ElementsAre("Export.cfg", "exp.zip", "unfinished-ba9876543210", "unfinished-novel"));
}

TEST_F(LooseFilesTest, NamesakesComeBackEachToItsFolder) {
  putFile(site("CardFormat/x.txt"), "layout");
  putFile(site("InputHelp/x.txt"), "help");
  putFile(site("Images/export.cfg"), "map");
  putFile(site("secret"), "secret");
  // Only the last part of a path counts, and case doesn't, so the first two names are one file.
  // "../secret" is looked for as "secret" in the layouts' folder, where there is none, although
  // the site has such a file.
  for (const char* name : {"x.txt", "C:\\Morva\\X.TXT", "../secret", "missing", ".."}) leaving.take(layouts(), name);
  // Help files are named without their ending. As the layout already has the entry x.txt, this one
  // gets its folder in front; the map gets it because export.cfg is the archive's own.
  leaving.take(helps(), "x");
  leaving.take(maps(), "export.cfg");
  EXPECT_THAT(entries(), ElementsAre("x.txt", "InputHelp/x.txt", "Images/export.cfg"));
  pack();
  QDir(site("")).removeRecursively();

  arrive([](ArrivingFiles& files) {
    EXPECT_EQ(files.add(layouts(), "../../x.txt"), "x.txt");
    EXPECT_EQ(files.add(helps(), "x"), "x");
    EXPECT_EQ(files.add(maps(), "export.cfg"), "export.cfg");
    // The name comes back unchanged, but the archive's description must not be unpacked as a
    // layout; the folder is checked for that below.
    EXPECT_EQ(files.add(layouts(), "Export.cfg"), "Export.cfg");
    // Without this call the unpacked files are removed again when ArrivingFiles goes.
    files.keep();
  });
  EXPECT_EQ(fileContent(site("CardFormat/x.txt")), "layout");
  EXPECT_EQ(fileContent(site("InputHelp/x.txt")), "help");
  EXPECT_EQ(fileContent(site("Images/export.cfg")), "map");
  EXPECT_THAT(filesIn(site("CardFormat")), ElementsAre("x.txt"));
}

TEST_F(LooseFilesTest, AHelpFilesPathIsCutOnlyWhenThatFileComesAlong) {
  putFile(site("InputHelp/fire.txt"), "today");
  putFile(folder.filePath("fire.txt"), "another");
  const auto changesOf = [&](const Row& input) { return leaving.take(helps(), input); };

  // take() returns just the fields that have to change. A path into the site's own folder is cut
  // to the name, and a stored HELPDOC is renewed from the file. A namesake elsewhere or a file
  // that is gone changes nothing, as the path would otherwise point to the wrong text.
  EXPECT_EQ(changesOf({{"HELPFNAME", site("InputHelp/fire.txt")}}), (Row{{"HELPFNAME", "fire.txt"}}));
  EXPECT_EQ(changesOf({{"HELPFNAME", "fire.txt"}, {"HELPDOC", QByteArray("old")}}),
            (Row{{"HELPDOC", QByteArray("today")}}));
  EXPECT_EQ(changesOf({{"HELPFNAME", folder.filePath("fire.txt")}}), Row());
  EXPECT_EQ(changesOf({{"HELPFNAME", "/gone/flood.txt"}}), Row());
}

TEST_F(LooseFilesTest, AnImportOverwritesNothingAndARestoreKeepsWhatItReplaces) {
  // 26 letters and the ending make 30 characters. The free name found below has 30 as well: two
  // letters are dropped to make room for "_2".
  const QString longest = QString(26, 'p') + ".bmp";
  putFile(site("Images/" + longest), "theirs");
  putFile(site("Images/same.bmp"), "same");
  leaving.take(maps(), longest);
  leaving.take(maps(), "same.bmp");
  pack();
  putFile(site("Images/" + longest), "ours");

  arrive([&](ArrivingFiles& files) {
    // The content is equal, so the existing file serves and no second one is made.
    EXPECT_EQ(files.add(maps(), "same.bmp"), "same.bmp");
    EXPECT_EQ(files.add(maps(), longest), QString(24, 'p') + "_2.bmp");
    // Adding the same file again must still lead to the archive's content, not to the site's own.
    EXPECT_EQ(fileContent(site("Images/" + files.add(maps(), longest))), "theirs");
  });
  EXPECT_THAT(filesIn(site("Images")), ElementsAre(longest, "same.bmp")) << "a failed import takes its files back";

  arrive([&](ArrivingFiles& files) {
    // Unpacking alone doesn't touch the site's files, as the check below shows; replaceAll puts
    // the new ones in place.
    files.unpack(maps(), longest);
    files.unpack(maps(), "same.bmp");
    EXPECT_EQ(fileContent(site("Images/" + longest)), "ours");
    files.replaceAll(folder.path());
  });
  EXPECT_EQ(fileContent(site("Images/" + longest)), "theirs");
  // Only the file that differed is saved from being overwritten; same.bmp was equal, so there was
  // nothing to keep.
  EXPECT_THAT(filesIn(folder.filePath("Images")), ElementsAre(longest));
  EXPECT_EQ(fileContent(folder.filePath("Images/" + longest)), "ours");
}

}  // namespace
