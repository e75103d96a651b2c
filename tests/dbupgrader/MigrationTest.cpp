/*
 * Moves a site from its embedded database to a database server and checks how each run ends. A
 * test prepares the embedded database through site, runs updateMultiUser to its end or cuts it
 * short, then looks at the settings, the site's folder and the rows on the server. Until the
 * settings name the server, the embedded database has to stay complete; after that, a further run
 * has only to clear up. What a run leaves in target is still there for the next one in the same
 * test, so repeated runs are tested along with single ones.
 */
#include <QTest>

#include "core/records/UnseenRecords.h"
#include "core/site/Marks.h"
#include "database/CreateDatabase.h"
#include "database/server/Attachments.h"
#include "dbupgrader/ServerSite.h"
#include "dbupgrader/migration/Migration.h"
#include "machine/ServerPlace.h"
#include "machine/Settings.h"
#include "support/BuiltProgram.h"
#include "support/FileWithoutTables.h"
#include "support/InTimeZone.h"
#include "support/Unzip.h"

using namespace testing;

namespace {

class MigrationTest : public ServerSite {
 protected:
  // User 1, ANN, is the row by which both outcomes are recognised. System 5 is there so that rows
  // of systems 6 and 7 can count as unknown.
  explicit MigrationTest(const QString& password = ReadMasterPassword()) : ServerSite(password) {
    sql({"INSERT INTO ALRMSYS (SYSTEMNO) VALUES (5)", "INSERT INTO ALUSER (USERID, NAME) VALUES (1, 'ANN')"});
  }

  // A new database takes seconds to make; the server's own has tables and shipped rows already.
  void startFromAnEmptySite() { QFile::copy(server.alias().database, target.database); }

  // The version is still 2.5 because the move must not write its update into the embedded file.
  // ASSERT_TRUE leaves only this helper, so the calling test goes on even without the file.
  void expectStillEmbedded() {
    EXPECT_EQ(siteDatabase().database, site.database);
    ASSERT_TRUE(QFile::exists(site.database));
    EXPECT_EQ(checkDatabaseVersion(site).stored, 2.5);
    EXPECT_THAT(answer("SELECT NAME FROM ALUSER"), ElementsAre("ANN"));
  }

  // Usable several times in one test, since a failed run has to leave the site as it found it,
  // without any working file named *.new*.
  void expectFailure(const std::string& why) {
    EXPECT_EQ(updateMultiUser(), Result::Failed);
    EXPECT_THAT(errors, HasSubstr(why));
    expectStillEmbedded();
    EXPECT_THAT(QDir(folder.path()).entryList({"*.new*"}), IsEmpty());
  }

  // Opens the database that the settings name rather than target, so a switch that was stored
  // wrongly shows up here. The migration's mark must be gone from the server too, not only its
  // entries from the settings.
  void expectMoved() {
    EXPECT_EQ(placeOf(siteDatabase()), placeOf(target));
    EXPECT_FALSE(findAlias(kSingleUserAlias));
    EXPECT_THAT(QDir(folder.path()).entryList({"morva.db*"}), IsEmpty());
    EXPECT_THAT(Settings().names(kSystemKey).filter("Migrated"), IsEmpty());
    TMyDatabase database(siteDatabase());
    EXPECT_EQ(checkDatabaseVersion(database).age, DatabaseVersion::Age::Same);
    EXPECT_FALSE(Marks(database).find(kMigrationMark));
    EXPECT_TRUE(database.exists("ALUSER", {1}));
  }
};

TEST_F(MigrationTest, EveryValueArrivesAndTheArchiveUnpacksToTheOldDatabase) {
  // The function wants a reference that it can change, which a plain temporary can't give. The
  // pointer dies at the end of the statement, which closes the connection before the move starts.
  FilledRows filled = fillEveryField(*std::make_unique<TMyDatabase>(site));
  for (const char* table : {"ALARM", "USERS", "TIMEZONE"}) {  // enough rows to share statements
    TMyDatabase database(site);
    Transaction transaction(database);
    // A copy, as the loop changes the key in place and the first expected row has to keep its own.
    // With the two rows from fillEveryField, each of these tables ends up with 62.
    Row row = filled[table].front();
    for (int number = 1; number <= 60; ++number) {
      database.insert(table, row.set(Schema::instance().table(table).key.last(), number));
      filled[table].push_back(row);
    }
    transaction.commit();
  }
  // Without a stored alias, the check in expectMoved that it has gone would prove nothing.
  storeAlias(kSingleUserAlias, site);
  TRegistryKey().Write("DbAlias", kSingleUserAlias);
  write("Images/plan.bmp", "not the database's");
  write("empty.txt", "");
  ASSERT_EQ(updateMultiUser(QCoreApplication::applicationDirPath()), Result::Updated) << errors;

  expectMoved();
  expectEveryValue(*std::make_unique<TMyDatabase>(target), filled);
  EXPECT_TRUE(QFile::exists(folder.filePath("Images/plan.bmp")) && QFile::exists(folder.filePath("empty.txt")));
  const QString archive = folder.filePath("morva_bck2.5.zip");
  EXPECT_FALSE(QFile::permissions(archive) & QFile::ReadOther);
  // The move has deleted the embedded file, so what is read through site from here on comes out of
  // the archive. Its version is still 2.5, which shows that the backup was taken before the
  // update.
  ASSERT_THAT(unzipFiles(archive, folder.path()), ElementsAre(site.database));
  EXPECT_EQ(checkDatabaseVersion(site).stored, 2.5);
  expectEveryValue(*std::make_unique<TMyDatabase>(site), filled);
}

TEST_F(MigrationTest, WhoeverGoesBackToTheArchiveIsToUploadTheUsersFirst) {
  startFromAnEmptySite();
  // Updated first, so the archive further down bears the needed version in its name instead of
  // 2.5.
  ASSERT_EQ(update(), Result::Updated) << errors;
  TMyDatabase(site).insert("DROVA", {{"SYSTEMNO", 5}, {"DROVANTEERNO", 1}, {"UNSEEN", ""}});
  ASSERT_EQ(updateMultiUser(), Result::Updated) << errors;
  // Each call opens a connection of its own and closes it on return. The two answers must differ:
  // the users are marked as unseen in the archived database but not in the one on the server.
  const auto areUsersUnseen = [](const DatabaseAlias& database) {
    return isUnseen(TMyDatabase(database).find("DROVA", {5, 1}).value_or(Row()), RecordType::User);
  };
  EXPECT_FALSE(areUsersUnseen(target));
  const QString archive = folder.filePath("morva_bck" + versionText(neededDatabaseVersion()) + ".zip");
  ASSERT_THAT(unzipFiles(archive, folder.path()), ElementsAre(site.database));
  EXPECT_TRUE(areUsersUnseen(site));
}

TEST_F(MigrationTest, TemplatesAndListsComeWholeAndRowsOfUnknownSystemsAreCounted) {
  startFromAnEmptySite();
  sql({"DELETE FROM MODEMINIT", "INSERT INTO MODEMINIT (MODEMDESC) VALUES ('Ours '), ('a'), ('Z'), ('Ö')",
       "INSERT INTO PORTS (SYSTEMNO, DEVICENO, MACHINENAME) VALUES (5, 1, ''), (5, 2, 'gate'), (6, 1, ''), (7, 1, '')",
       "INSERT INTO ALARM (SYSTEMNO, ALARMNUMBER, ALARMDATE, DEVNAME) VALUES (5, 1, '2020-01-02 03:04:05', '')"});
  // In Berlin the clocks went from 02:00 to 03:00 that night, so 02:30 never existed there. A
  // detour through local time would shift the value.
  sql({"INSERT INTO USRJRNL (SYSTEMNO, DEVICENO, CHANGEDATE) VALUES (5, 1, '2020-03-29 02:30:00.250')"});
  const InTimeZone whereThatHourIsLeftOut("Europe/Berlin");
  stamp(versionText(neededDatabaseVersion()));  // so that no shipped row is added
  ASSERT_EQ(updateMultiUser(), Result::Updated) << errors;
  // From here on answer() asks the server, because it opens whatever site names.
  site = target;
  // The list is exactly the site's own, so the rows shipped with the server's database were
  // replaced and not added to. The blank after Ours has to survive.
  EXPECT_THAT(answer("SELECT MODEMDESC FROM MODEMINIT ORDER BY 1"), ElementsAre("Ours ", "Z", "a", "Ö"));
  // Joining an empty text makes the server itself write the moment out, so no conversion on the
  // client's side can hide a shift.
  EXPECT_THAT(answer("SELECT CHANGEDATE || '' FROM USRJRNL"), ElementsAre("2020-03-29 02:30:00.2500"));
  EXPECT_THAT(answer("SELECT COUNT(*) FROM ALARMDEF"), ElementsAre("10"));
  EXPECT_THAT(answer("SELECT MACHINENAME FROM PORTS ORDER BY DEVICENO"),
              ElementsAre(QSysInfo::machineHostName().toLower(), "gate"));
  EXPECT_THAT(watcher.lines, Contains("PORTS: rows of unknown systems left out: 2"));
}

TEST_F(MigrationTest, WhatTheServerCannotHoldKeepsTheSiteWhereItIsUntilItIsMended) {
  startFromAnEmptySite();
  // SQLite tells the two apart, but the server ignores blanks at the end when it compares keys, so
  // the second one is a duplicate there. The message has to name that row although many were sent
  // together.
  sql({"INSERT INTO MODEMINIT (MODEMDESC) VALUES ('Twin'), ('Twin ')",
       "INSERT INTO MODEMINIT (MODEMDESC) SELECT 'Z' || rowid FROM ALARMCD"});  // so that they share a statement
  expectFailure("Failed to physical copy MODEMINIT : row (Twin )");

  // HEX turns the 100 zero bytes into 200 characters, and 5000000000 is beyond the 2147483647 that
  // 32 bits can hold.
  sql({"DELETE FROM MODEMINIT", "UPDATE ALUSER SET PASSWD = HEX(ZEROBLOB(100)), OPTIONS = 5000000000"});
  expectFailure("ALUSER, row (1): the server can't hold OPTIONS, PASSWD unchanged");
  // The message names the fields but must not quote the password, which consists of zeros here.
  EXPECT_THAT(errors, Not(HasSubstr("0000")));

  // Whatever the two failed runs left on the server must not stop the third.
  sql({"UPDATE ALUSER SET PASSWD = 'short', OPTIONS = 5"});
  ASSERT_EQ(updateMultiUser(), Result::Updated) << errors;
  expectMoved();
}

TEST_F(MigrationTest, ARowThatGoesMissingOnTheServerIsNoticed) {
  startFromAnEmptySite();
  // Strikes between copying and comparing, so the loss is found only if the comparison reads the
  // server again.
  watcher.onLine = [this](const QString& line) {
    if (line == "Finished Copy Data to Interbase.") TMyDatabase(target).remove("ALUSER", {1});
  };
  expectFailure("ALUSER: the server doesn't hold the 1 rows");
}

TEST_F(MigrationTest, SomebodysSiteIsRefusedAndLeftAlone) {
  startFromAnEmptySite();
  // Either row alone is enough to make the server's database somebody's site.
  for (const auto& [table, key] : {std::pair("ALRMSYS", "SYSTEMNO"), {"ALUSER", "USERID"}}) {
    TMyDatabase(target).insert(table, {{key, 9}});
    expectFailure("holds a site already");
    TMyDatabase database(target);
    // A mark with the values of another computer must not pass for a migration of our own that was
    // cut short.
    Marks(database, {"another computer", "its settings"}).set(kMigrationMark);
    expectFailure("holds a site already");
    Marks(database).remove(kMigrationMark);
    // The count of 1 proves that neither refused run has touched the foreign row.
    EXPECT_EQ(database.remove(table, {9}), 1);
  }
  // The refusal comes before the backup, so not even an archive appears.
  EXPECT_THAT(QDir(folder.path()).entryList({"*.zip"}), IsEmpty());
}

TEST_F(MigrationTest, NothingMovesWithoutItsConditions) {
  {
    // The connection lasts until the end of the block and is what the run has to notice.
    const TMyDatabase mainProgram(site);
    expectFailure("Another program has the database");
  }
  shipGroups({"USERS|7|0|DELETE FROM NOWHERE"});
  expectFailure("NOWHERE");
  shipGroups({});

  // A folder with the archive's name makes the backup fail. The target must not exist afterwards,
  // as nothing is created on the server before the backup has succeeded.
  QDir(folder.path()).mkpath("morva_bck2.5.zip/in the way");
  expectFailure("Failed Backup of paradox db.");
  EXPECT_FALSE(QFile::exists(target.database));
  QDir(folder.filePath("morva_bck2.5.zip")).removeRecursively();

  TRegistryKey().Write("ServerDatabasePath", server.folder() + "/missing");
  expectFailure("missing/Morva.gdb");

  // Comes last, as the server stays stopped for the rest of the test.
  server.stop();
  expectFailure("does not answer");
  EXPECT_THAT(watcher.questions, IsEmpty());
}

struct MigrationToAnotherPassword : MigrationTest {
  MigrationToAnotherPassword() : MigrationTest("from Debian") {}
};

// expectMoved connects with the settings alone, so it also proves that the password was kept. The
// lines shown to the operator must not contain it.
TEST_F(MigrationToAnotherPassword, AsksForItAndKeepsIt) {
  startFromAnEmptySite();
  watcher.passwords = {"wrong"};
  expectFailure("refuses the login");
  watcher.passwords = {"from Debian"};
  ASSERT_EQ(updateMultiUser(), Result::Updated) << errors;
  expectMoved();
  EXPECT_THAT(watcher.lines.filter("from Debian"), IsEmpty());
}

TEST_F(MigrationTest, ACreationThatWasKilledIsCompleted) {
  ASSERT_TRUE(createFileWithoutTables(target));
  ASSERT_EQ(updateMultiUser(), Result::Updated) << errors;
  expectMoved();
}

TEST_F(MigrationTest, CutShortAnywhereItLeavesAWholeSiteAndTheNextRunFinishes) {
  startFromAnEmptySite();
  // These four come before the switch, in the order of the work. Each round starts from what the
  // previous one left, which must not be refused as somebody else's site.
  for (const char* line : {"Finished paradox backup.", "Copying USERS", "Comparing", "Started Create IB Alias."}) {
    cutShortAt(line);
    expectStillEmbedded();
  }
  cutShortAt("Finished Create IB Alias.");
  EXPECT_EQ(placeOf(siteDatabase()), placeOf(target));
  // Added after the switch, so the last run would lose this user if it copied again instead of
  // only finishing the deletion.
  TMyDatabase(target).insert("ALUSER", {{"USERID", 2}});
  cutShortAt("Started Delete");
  EXPECT_TRUE(QFile::exists(site.database));
  ASSERT_EQ(updateMultiUser(), Result::Updated) << errors;
  expectMoved();
  EXPECT_TRUE(TMyDatabase(target).exists("ALUSER", {2}));
}

TEST_F(MigrationTest, AnOldFileThatWasUsedAfterTheSwitchStays) {
  startFromAnEmptySite();
  cutShortAt("Finished Create IB Alias.");
  // site still names the embedded file, so this changes the old database while the settings
  // already name the server.
  sql({"INSERT INTO ALUSER (USERID) VALUES (2)"});
  cutShortAt("Verifying");
  ASSERT_TRUE(QFile::exists(site.database));
  EXPECT_THAT(answer("SELECT USERID FROM ALUSER"), ElementsAre("1", "2"));
}

TEST_F(MigrationTest, TheProgramKilledWhileItCreatesAndWhileItCopiesFinishesTheNextTime) {
  // HEX doubles the 5000 bytes, so 2000 rows of 10000 characters keep the copying busy long enough
  // to be killed in the middle.
  sql({R"(INSERT INTO ALARM (SYSTEMNO, ALARMNUMBER, ACTION) WITH RECURSIVE N(I) AS
          (SELECT 1 UNION ALL SELECT I + 1 FROM N WHERE I < 2000) SELECT 5, -I, HEX(ZEROBLOB(5000)) FROM N)"});
  // The file tells how far the work is; a connection of ours would stop it.
  const auto killBeyond = [this](qint64 size) {
    BuiltProgram program("dbupgrader", {"MULTI_USER"});
    // An error file means that the program has ended by itself. The wait then stops early, and the
    // check after the kill reports it.
    const auto hasEnded = [this] { return QFile::exists(folder.filePath("umError.txt")); };
    EXPECT_TRUE(comesTrue([&] { return QFileInfo(target.database).size() > size || hasEnded(); }, 3 * kPatience));
    program.killAndWait();
    EXPECT_FALSE(hasEnded());
    expectStillEmbedded();
    // The server may take a while to notice that its client has died, and the next run needs the
    // database to itself.
    const auto isForgotten = [this] { return otherAttachments(*std::make_unique<TMyDatabase>(target)).empty(); };
    EXPECT_TRUE(comesTrue(isForgotten));
  };
  // The size of a finished empty database tells the phases apart: at half of it the tables are
  // still being made, and 5 MB beyond it rows are being copied.
  const qint64 emptySite = QFileInfo(server.alias().database).size();
  killBeyond(emptySite / 2);
  killBeyond(emptySite + 5'000'000);
  ASSERT_EQ(updateMultiUser(), Result::Updated) << errors;
  expectMoved();
  site = target;
  EXPECT_THAT(answer("SELECT COUNT(*) FROM ALARM"), ElementsAre("2000"));
}

}  // namespace
