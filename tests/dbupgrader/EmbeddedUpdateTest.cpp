/*
 * Updates an old site's database to the present schema and checks that values survive, that the
 * version is recorded, and that a refusal, stop or failure leaves the old file in use. The OldSite
 * fixture supplies the site, the run of the update, the statements to prepare it and a watcher
 * that collects lines and questions. A test first brings the database into some state, then runs
 * the update and reads the result. No connection may be open during the run, as the update refuses
 * a database in use. The last two tests call parts of the update directly, for links and for
 * logging in.
 */
#include <sys/resource.h>

#include <QScopeGuard>
#include <csignal>

#include "core/records/UnseenRecords.h"
#include "core/site/TDataModule1.h"
#include "core/work/transfers/LostTimedCommands.h"
#include "database/CreateDatabase.h"
#include "database/repair/LinksOff.h"
#include "database/repair/TableCheck.h"
#include "dbupgrader/OldSite.h"
#include "dbupgrader/embedded/Structure.h"
#include "machine/secrets/MasterPwd.h"
#include "support/TestServer.h"
#include "support/ToldShell.h"
#include "support/Waiting.h"

using namespace testing;

namespace {

class EmbeddedUpdateTest : public OldSite {
 protected:
  // Compares each table of the schema with the database: it must exist as declared, with no index
  // or message to complain of. Tables beyond the schema are not looked at.
  void expectSound() {
    TMyDatabase database(site);
    for (const TableSchema& table : Schema::instance().tables()) {
      const TableCheck check = checkTable(database, table);
      EXPECT_TRUE(!check.isMissing && check.isAsDeclared && check.indexes.isEmpty() && check.messages.isEmpty())
          << qPrintable(table.name);
    }
  }
};

// The guard of all later changes of the schema: it runs with the files that are shipped.
TEST_F(EmbeddedUpdateTest, EveryValueOfVersion2_5IsFoundAgain) {
  // The connection is a temporary that closes at the end of the statement. Kept in a variable, it
  // would make the update fail, as another user of the database.
  const FilledRows filled = fillEveryField(*std::make_unique<TMyDatabase>(site));
  ASSERT_EQ(update(QCoreApplication::applicationDirPath()), Result::Updated) << errors;
  EXPECT_TRUE(isUpdated());
  expectSound();
  expectEveryValue(*std::make_unique<TMyDatabase>(site), filled);
}

TEST_F(EmbeddedUpdateTest, EveryValueSurvivesWhenEveryTableIsMadeAnew) {
  const FilledRows filled = fillEveryField(*std::make_unique<TMyDatabase>(site));
  // An additional column makes each table differ from the schema, so all of them have to be
  // copied. The column holds no values, which is why no dropped field may be reported.
  QStringList changes;
  for (const QString& table : filled.keys())
    changes += QString(R"(ALTER TABLE "%1" ADD COLUMN "GONE" TEXT)").arg(table);
  sql(changes);
  ASSERT_EQ(update(QCoreApplication::applicationDirPath()), Result::Updated) << errors;
  EXPECT_THAT(watcher.lines, Contains("Updated CONTRLR table schema"));
  EXPECT_THAT(watcher.lines.filter("Dropped"), IsEmpty());
  expectSound();
  expectEveryValue(*std::make_unique<TMyDatabase>(site), filled);
}

TEST_F(EmbeddedUpdateTest, TheOldFileIsKeptTheVersionRecordedAndASecondRunCopiesNothing) {
  // Prepares three cases: a setting that the site changed, which must stay 7, two settings that
  // are missing and get their default T, and a shipped PARITY row that is missing and must come
  // back.
  sql({"UPDATE CONFIG SET DATA = '7' WHERE ID = 13", "DELETE FROM CONFIG WHERE ID IN (10, 17)",
       "DELETE FROM PARITY WHERE rowid = (SELECT MAX(rowid) FROM PARITY)"});
  // Reading by the group is an unusual right here, so the test sees whether the new file takes
  // over the old one's permissions.
  QFile::setPermissions(site.database, QFile::ReadOwner | QFile::WriteOwner | QFile::ReadGroup);
  const auto permissions = QFile::permissions(site.database);
  ASSERT_EQ(update(), Result::Updated) << errors;

  const QString version = QString::number(neededDatabaseVersion(), 'f', 5);
  EXPECT_THAT(answer("SELECT DATA FROM CONFIG WHERE ID IN (-1, 10, 13, 17)"), ElementsAre(version, "T", "7", "T"));
  EXPECT_THAT(answer("SELECT COUNT(*) FROM PARITY"), ElementsAre("3"));
  EXPECT_EQ(TRegistryKey().Value("TSVersion"), version);
  EXPECT_EQ(QFile::permissions(site.database), permissions);
  // The old file is kept under its version and still says 2.5, so it wasn't changed on the way.
  EXPECT_EQ(checkDatabaseVersion(DatabaseAlias{.database = folder.filePath("Old/morva-2.5.db")}).stored, 2.5);
  EXPECT_THAT(readLines(folder.filePath("UpdateLog0.txt")),
              IsSupersetOf<QString>({"Created MAINTENANCE table schema", "No DB updates necessary.",
                                     QString::asprintf("Update db version 2.50 to %.2f", neededDatabaseVersion())}));

  // Numbers 0 to 9 are taken now, so the second run has to write its log as number 10.
  for (int number = 1; number < 10; ++number) write(QString("UpdateLog%1.txt").arg(number), "");
  ASSERT_EQ(update(), Result::Updated) << errors;
  // Still only one old file: the second run found nothing to do and set none aside.
  EXPECT_THAT(QDir(folder.filePath("Old")).entryList(QDir::Files), ElementsAre("morva-2.5.db"));
  EXPECT_THAT(readLines(folder.filePath("UpdateLog10.txt")), Not(Contains("Copying the database...")));
}

// A download would delete those that the panels got since the backup.
TEST_F(EmbeddedUpdateTest, AfterARestoreTheUsersOfThePanelsCountAsNotUploaded) {
  // One panel, to which the note of the restore can apply.
  sql({"INSERT INTO DROVA (SYSTEMNO, DROVANTEERNO) VALUES (1, 1)"});
  {
    TMyDatabase restored(site);
    // Written through a connection that closes with the block, before the update begins.
    noteRestore(restored);
  }
  ASSERT_EQ(update(), Result::Updated) << errors;
  EXPECT_TRUE(isUnseen(TMyDatabase(site).find("DROVA", {1, 1}).value(), RecordType::User));
}

// A download of all would empty it.
TEST_F(EmbeddedUpdateTest, WhatIsMissingOfAPanelWithoutTimersWasNeverUploaded) {
  // Panel 1 has a door group but no timers, panel 2 has a timer. Only the first counts as never
  // fully uploaded, and only for the kinds of which it has no rows.
  sql({"INSERT INTO DROVA (SYSTEMNO, DROVANTEERNO) VALUES (1, 1), (1, 2)",
       "INSERT INTO DOORGRP (SYSTEMNO, DROVANTEERNO, DEVICENO) VALUES (1, 1, 1)",
       "INSERT INTO TIMERS (SYSTEMNO, DROVANTEERNO) VALUES (1, 2)"});
  ASSERT_EQ(update(), Result::Updated) << errors;
  TMyDatabase updated(site);
  const Row partial = *updated.find("DROVA", {1, 1}), whole = *updated.find("DROVA", {1, 2});
  // No input is stored for panel 1, so inputs are marked; its door group is there, so that kind
  // isn't.
  EXPECT_TRUE(isUnseen(partial, RecordType::Input) && !isUnseen(partial, RecordType::DoorGroup));
  EXPECT_FALSE(isUnseen(whole, RecordType::Input));
  EXPECT_TRUE(isUnseen(partial, RecordType::User) && !isUnseen(whole, RecordType::User));
}

TEST_F(EmbeddedUpdateTest, UsersWhomAnOlderVersionHasUploadedExpireAtAllPanels) {
  // A live system with one panel and a user who is already marked as uploaded and has an end date,
  // but no command waiting for it.
  sql({"INSERT INTO ALRMSYS (SYSTEMNO, LIVESYSTEM) VALUES (1, 'T')",
       "INSERT INTO DROVA (SYSTEMNO, DROVANTEERNO, MODE, NODETYPE) VALUES (1, 1, 1, 1)",
       "INSERT INTO USERS (SYSTEMNO, DEVICENO, STATUS, END_DATE, GROUPS) VALUES (1, 7, '1', '2090-01-01', x'01')"});
  ASSERT_EQ(update(), Result::Updated) << errors;
  TMyDatabase updated(site);
  ToldShell shell;
  TDataModule1 running{updated, shell};
  running.session.GlobalSystemNo = 1;
  renewLostTimedCommands(running);
  // The commands are made up for in the background, so the test waits until none counts as lost.
  EXPECT_TRUE(comesTrue([&] { return !timedCommandsLostSince(updated, 1); }));
  // The queue gets one command for user 7, due at the start of the end date.
  EXPECT_THAT(answer("SELECT DEVSTRTNO, SENDDATETIME FROM CMDQUE"), ElementsAre("7 2090-01-01 00:00:00.000"));
}

// 0 means none, and earlier versions made one for each panel.
TEST_F(EmbeddedUpdateTest, EventFlag0OfEarlierVersionsGoes) {
  for (const char* version : {"2.5", "2.55"}) {
    // The second round starts from the site that the first has updated. Setting the version back
    // makes the steps since then run again.
    stamp(version);
    // REPLACE is needed because the row for flag 1 has survived the round before.
    sql({"INSERT OR REPLACE INTO EVNTDSC (SYSTEMNO, DROVANTEERNO, DEVICENO) VALUES (1, 1, 0), (1, 1, 1), (1, 2, 0)"});
    ASSERT_EQ(update(QCoreApplication::applicationDirPath()), Result::Updated) << errors;
    EXPECT_THAT(answer("SELECT DROVANTEERNO, DEVICENO FROM EVNTDSC"), ElementsAre("1 1")) << version;
  }
}

// Defaults for new panels that a later version ships otherwise reach older sites, too.
TEST_F(EmbeddedUpdateTest, ShippedDefaultsBecomeThoseOfANewDatabase) {
  const DatabaseAlias made{.database = folder.filePath("made.db")};
  // A database made anew serves as the measure, so the test needs no list of the defaults.
  createDatabase(made);
  TMyDatabase today(made);
  for (const char* version : {"2.5", "2.56"}) {
    stamp(version);
    // A key length of 0 takes the place of an outdated default; the update must put the shipped
    // value back.
    sql({"UPDATE COMMPATHDEF SET KEYLENGTH = 0", "UPDATE COMMPATHFORMATDEFAULTS SET KEYLENGTH = 0"});
    ASSERT_EQ(update(QCoreApplication::applicationDirPath()), Result::Updated) << errors;
    TMyDatabase updated(site);
    for (const char* table : {"ALARMDEF", "COMMDEVICEDEF", "COMMPATHDEF", "COMMPATHFORMATDEFAULTS"})
      for (const Row& row : today.rows(table, {}))
        for (const auto& [field, value] : row)
          EXPECT_EQ(updated.find(table, {1, 1, row.value("DEVICENO")}).value_or(Row()).value(field), value)
              << version << table << qPrintable(field);
  }
}

TEST_F(EmbeddedUpdateTest, RenamedTablesAndFieldsKeepTheirValuesAndDroppedOnesAreNamed) {
  // MAPS gets other names for itself and two of its fields. PARITY is missing, OWN is unknown to
  // the schema, and AREA has an index that the schema doesn't list.
  sql({"INSERT INTO MAPS (SYSTEMNO, MAPID, DESCRIPTION, IMAGENAME) VALUES (1, 4, 'Hall', 'hall.bmp')",
       "ALTER TABLE MAPS RENAME TO PLANS", "ALTER TABLE PLANS RENAME COLUMN DESCRIPTION TO TITLE",
       "ALTER TABLE PLANS RENAME COLUMN IMAGENAME TO FORGOTTEN", "CREATE INDEX AREA_Obsolete ON AREA (DESCRIPTION)",
       "DROP TABLE PARITY", "CREATE TABLE OWN (A)"});
  // Leads Plans and Title back to their present names but says nothing of FORGOTTEN, so the value
  // in that field is dropped and has to be named in the log.
  write("Mapping.ini", "[Table]\nPlans=Maps\n[Field]\nTitle=Description\n");
  ASSERT_EQ(update(), Result::Updated) << errors;
  expectSound();
  EXPECT_THAT(answer("SELECT MAPID, DESCRIPTION, IMAGENAME FROM MAPS"), ElementsAre("4 Hall -"));
  // One row held a value there, hence the 1.
  EXPECT_THAT(watcher.lines, Contains("Dropped field MAPS.FORGOTTEN, which held 1 value(s)"));
  // The site's own table stays, while the old name, the obsolete index and the working table are
  // gone.
  EXPECT_THAT(answer("SELECT name FROM sqlite_schema WHERE name IN ('PLANS', 'OWN', 'AREA_Obsolete', '_temp')"),
              ElementsAre("OWN"));
  EXPECT_THAT(answer("SELECT COUNT(*) FROM PARITY"), ElementsAre("3"));
}

TEST_F(EmbeddedUpdateTest, RowsWhoseKeyCollidesAreAnErrorAndFurtherErrorsAreFound) {
  // The table is made without a key, so it can hold two rows with the same one; copying them into
  // the declared table must fail.
  sql({"DROP TABLE MAPS", "CREATE TABLE MAPS (SYSTEMNO, MAPID, DESCRIPTION)",
       "INSERT INTO MAPS VALUES (1, 1, 'One'), (1, 1, 'Another')"});
  // A step of a type that doesn't exist gives a second error. Both must be reported by one run, so
  // the first doesn't end the search.
  shipGroups({"AREA|99|0|"});
  expectRefusal("ERROR(78): Failed to physical copy MAPS : ");
  EXPECT_THAT(errors, HasSubstr("Invalid db update type."));
}

TEST_F(EmbeddedUpdateTest, AnIndexThatDisagreesWithItsTableIsMended) {
  // The index is built over COLOR, and then its declaration is rewritten to name ALARMDATE. Its
  // entries no longer match what it claims to hold, though its pages are intact.
  sql({"DROP INDEX ALARM_ByDate", "INSERT INTO ALARM (SYSTEMNO, ALARMNUMBER, ALARMDATE) VALUES (1, 1, '2020')",
       "CREATE INDEX ALARM_ByDate ON ALARM (SYSTEMNO, COLOR, ALARMNUMBER)", "PRAGMA writable_schema = ON",
       R"(UPDATE sqlite_schema SET sql = 'CREATE INDEX "ALARM_ByDate" ON "ALARM" ("SYSTEMNO", "ALARMDATE", "ALARMNUMBER")'
          WHERE name = 'ALARM_ByDate')"});
  ASSERT_EQ(update(), Result::Updated) << errors;
  EXPECT_THAT(watcher.lines, Contains("Table [ALARM] Corrupt: (level1)"));
  expectSound();
}

TEST_F(EmbeddedUpdateTest, DamagedPagesStopTheRunEvenInATableThatIsToBeMadeAnew) {
  // The additional column marks the table for copying, which must not hide the damage.
  sql({"ALTER TABLE PARITY ADD COLUMN GONE TEXT"});
  const int page = answer("SELECT rootpage FROM sqlite_schema WHERE name = 'PARITY'").first().toInt();
  QFile file(site.database);
  // SQLite counts pages from 1, so page n begins at (n - 1) times the page size; page 3 of 4096
  // bytes begins at byte 8192. The 100 bytes written there destroy the header of the table's root
  // page.
  ASSERT_TRUE(file.open(QFile::ReadWrite) && file.seek(qint64(page - 1) * site.blockSize));
  file.write(QByteArray(100, 'x'));
  file.close();
  expectRefusal("Table [PARITY] Corrupt: (level2)");
  EXPECT_THAT(errors, HasSubstr("tablerepair"));
}

TEST_F(EmbeddedUpdateTest, ADatabaseThatAnotherHasOpenIsLeftAlone) {
  // Being open is enough; the connection does nothing else during the run.
  const TMyDatabase other(site);
  EXPECT_EQ(update(), Result::Failed);
  EXPECT_THAT(errors, HasSubstr("Another program has the database"));
  EXPECT_FALSE(isUpdated());
}

TEST_F(EmbeddedUpdateTest, AFailingDiskLosesNothing) {
  rlimit before{};
  getrlimit(RLIMIT_FSIZE, &before);
  const auto signalBefore = std::signal(SIGXFSZ, SIG_IGN);
  // The limit and the signal belong to the whole process, so they are put back however the test
  // ends.
  const auto restore = qScopeGuard([&] {
    setrlimit(RLIMIT_FSIZE, &before);
    std::signal(SIGXFSZ, signalBefore);
  });
  watcher.onLine = [&](const QString& line) {
    // Files may grow to 200,000 bytes only from the line that announces the copying; the next line
    // lifts the limit again, so the failure falls into the copy and the error can still be written
    // down.
    const rlimit small{200'000, before.rlim_max};
    setrlimit(RLIMIT_FSIZE, line == "Copying the database..." ? &small : &before);
  };
  expectRefusal("ERROR(1) : ");
}

TEST_F(EmbeddedUpdateTest, AStopAtAnyStageLeavesTheOldDatabase) {
  // The checksum is compared after each stop, so even a change that left all values alone would be
  // noticed.
  const QByteArray before = checksum();
  for (const char* stage :
       {"Verifying [AREA]", "Copying the database", "Created MAINTENANCE", "Verifying the updated"}) {
    // The watcher serves all four stages, so the wish to stop from the previous round has to be
    // cleared.
    watcher.stops = false;
    // Once the stage is reached the wish stays, whatever lines follow before the update asks for
    // it.
    watcher.onLine = [&](const QString& line) { watcher.stops |= line.startsWith(stage); };
    EXPECT_EQ(update(), Result::Stopped) << stage;
    EXPECT_EQ(checksum(), before);
  }
}

TEST_F(EmbeddedUpdateTest, WhatCannotBeTrustedIsRefused) {
  // The obstacles are met one after another, and each is put right before the next refusal is
  // expected; the order of these lines can't be changed.
  stamp("99");
  expectRefusal("newer than this program");
  stamp("two");
  expectRefusal("ERROR(16) : 'two' is not a version");
  // A comma is accepted as the decimal sign, so this version passes and the run gets as far as the
  // list of updates.
  stamp("2,5");
  // The list ends at 2.5 and thus doesn't lead to the version that the program needs.
  write("KDBUD.TXT", "2.5");
  expectRefusal("KDBUD.TXT leads to version 2.5,");
  QFile::remove(folder.filePath("KDBUD.TXT"));
  expectRefusal("Kdbud.txt does not exist");
  shipGroups({});
  // The list of updates is valid again, so the missing mapping is the only thing left to refuse.
  QFile::remove(folder.filePath("Mapping.ini"));
  expectRefusal("Failed Reading Mapping File.");
}

TEST_F(EmbeddedUpdateTest, AMissingDatabaseIsNotCreated) {
  QFile::remove(site.database);
  EXPECT_EQ(update(), Result::Failed);
  EXPECT_THAT(errors, HasSubstr("Failed to upgrade singleuser."));
  EXPECT_FALSE(QFile::exists(site.database));
}

TEST_F(EmbeddedUpdateTest, TheDatabaseTellsItsVersionAndTheSettingsOnlyWhenItHasNone) {
  // In each case the version in the database comes first, then the two settings, then the version
  // that the run must start from. The database's own 2,5 wins over both settings; a TSVersion of
  // 2,1 wins over Version, but one of 0.8 doesn't; with nothing given, 0.80 is taken.
  const struct {
    const char *row, *TSVersion, *Version, *found;
  } cases[] = {{"2,5", "9", "9", "2.50"},
               {nullptr, "2,1", "1.5", "2.10"},
               {nullptr, "0.8", "1.5", "1.50"},
               {nullptr, "", "", "0.80"}};
  for (const auto& [row, TSVersion, Version, found] : cases) {
    // Without a version for the row, the record is deleted, so the settings have to answer.
    row ? stamp(row) : sql({"DELETE FROM CONFIG WHERE ID = -1"});
    TRegistryKey().Write("TSVersion", TSVersion);
    TRegistryKey().Write("Version", Version);
    ASSERT_EQ(update(), Result::Updated) << errors;
    // Takes the fourth word of the line, as in "Update db version 2.50 to", which is the version
    // found.
    EXPECT_EQ(watcher.lines.filter("Update db version").value(0).section(' ', 3, 3), found);
    EXPECT_TRUE(isUpdated());
  }
  EXPECT_THAT(watcher.questions, IsEmpty());
}

TEST_F(EmbeddedUpdateTest, ADeclaredLinkCascadesRefusesAndOutlivesTheRenewalOfItsMaster) {
  // A copy of the schema's table gets a link to the systems over the first field of its key; the
  // shared schema stays as it is.
  TableSchema panels = Schema::instance().table("DROVA");
  panels.links.push_back({.name = "OfSystem", .master = "ALRMSYS", .fields = 1});
  TMyDatabase database(site);
  UpdateContext context(watcher, folder.path());
  database.insert("ALRMSYS", {{"SYSTEMNO", 1}});
  database.insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 5}});
  {
    // Both tables are replaced while the links are off. Otherwise the removal of the old master
    // table could be refused or reach the panels that depend on it.
    const LinksOff linksOff(database);
    CopyRecordsByField(context, database, panels, "DROVA");
    CopyRecordsByField(context, database, Schema::instance().table("ALRMSYS"), "ALRMSYS");
  }
  // The link is in force again: the new system number must pass on to the panel, so it is found as
  // {2, 5}.
  database.update("ALRMSYS", {1}, {{"SYSTEMNO", 2}});
  EXPECT_TRUE(database.exists("DROVA", {2, 5}));
  // The panel still belongs to system 2, so its master can't be removed.
  EXPECT_THROW(database.remove("ALRMSYS", {2}), DatabaseError);
}

TEST_F(EmbeddedUpdateTest, ThePasswordIsAskedExactlyWhenTheServerRefusesTheLogin) {
  TestServer server("sesame");
  UpdateContext context(watcher, folder.path());
  const auto logIn = [&] { return context.logIn(server.alias(), databaseExists).password; };
  const QString before = ReadMasterPassword();
  // The watcher has no password to offer yet, so the login fails, and the password kept before
  // must not be overwritten.
  EXPECT_THROW(logIn(), DatabaseError);
  EXPECT_EQ(ReadMasterPassword(), before);

  // A server that doesn't answer hasn't refused the password, so asking for another would be
  // pointless.
  server.stop();
  watcher.questions.clear();
  EXPECT_THROW(logIn(), DatabaseError);
  EXPECT_THAT(watcher.questions, IsEmpty());

  server.start();
  // The first is refused by the server. The next two, one of 21 characters and one with a euro
  // sign, can't be kept and are asked for again. The fourth is right and gets stored.
  watcher.passwords = {"wrong", QString(21, 'x'), "€uro", "sesame"};
  EXPECT_EQ(logIn(), "sesame");
  EXPECT_EQ(watcher.questions.filter("refused").size(), 1);
  EXPECT_EQ(watcher.questions.filter("can only keep").size(), 2);
  EXPECT_EQ(ReadMasterPassword(), "sesame");
  EXPECT_EQ(logIn(), "sesame");
  // Four questions for four answers: the second login took the stored password and asked nothing.
  EXPECT_EQ(watcher.questions.size(), 4);
}

}  // namespace
