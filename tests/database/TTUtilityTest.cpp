/*
 * Damages database files on purpose and checks what verification reports, what a repair saves and
 * how many records it admits to have lost. The fixture fills ALARM with 20,000 events, and the
 * tests then spoil pages, the index, the schema or the length of the file. TTUtility repairs one
 * table within the file, while renewDatabase replaces the file and needs it closed by others,
 * hence the close and reopen around it. Across the tests Verify answers 0 for sound, 1 for an
 * index that disagrees, 2 for damaged pages, 3 for a missing or outdated table and 4 for what
 * can't be repaired here.
 */
#include "database/repair/TTUtility.h"

#include <gtest/gtest.h>

#include <QDir>

#include "database/repair/RenewDatabase.h"
#include "database/repair/TIdxUtl.h"
#include "support/SmashPages.h"

namespace {

constexpr int kEvents = 20'000;

class Damaged : public testing::Test {
 protected:
  Damaged() {
    Transaction transaction(*database);
    // Negative numbers leave the positive ones free for records that a test adds.
    for (int event = 1; event <= kEvents; ++event)
      database->insert("ALARM", {{"SYSTEMNO", 1}, {"ALARMNUMBER", -event}, {"ALARMDETAILS", "Door forced"}});
    transaction.commit();
    utility.SetTableName("alarm.db");
  }

  // Places are fractions of the table's or index's pages: 0 is the first, 0.5 the middle and 1 the
  // last.
  void smash(const QString& name, const QList<double>& places = {0.5}) { smashPages(database, name, places); }

  int count(const QString& table) { return int(database->rows(table).size()); }

  TestDatabase database;
  TTUtility utility{database.alias()};
};

TEST_F(Damaged, SoundTableIsLeftAlone) {
  QStringList told;
  QObject::connect(&utility, &TTUtility::OnInfoVerReb, [&](const QString& message) { told += message; });
  utility.VerifyAndRebuild();
  EXPECT_EQ(told, (QStringList{"VERIFYING TABLE            :ALARM", "NO REBUILD REQUIRED"}));
}

TEST_F(Damaged, IndexThatDisagreesIsMadeAnew) {
  // An index that knew nothing of a record for a while.
  const auto declare = [&](const QString& from, const QString& to) {
    // Lets the text of the declaration be changed without SQLite rebuilding the index. The new
    // text counts only after the schema is read again, hence the reopening.
    database->execute("ALARM", "PRAGMA writable_schema = ON");
    database->execute("ALARM", R"(UPDATE sqlite_schema SET "sql" = replace("sql", ?, ?) WHERE "name" = 'ALARM_ByDate')",
                      {from, to});
    database.reopen();
  };
  // With WHERE 0 the index takes up no new record, so the next insert reaches the table only. Once
  // the condition is gone, the index claims to be complete but lacks that one.
  declare(R"("ALARMNUMBER"))", R"("ALARMNUMBER") WHERE 0)");
  database->insert("ALARM", {{"SYSTEMNO", 1}, {"ALARMNUMBER", 1}});
  declare(" WHERE 0", "");

  EXPECT_EQ(utility.Verify(), 1);
  TIdxUtl indexes(database.alias());
  indexes.SetTableName("ALARM");
  QStringList outdated;
  QObject::connect(&indexes, &TIdxUtl::onInfoIdxCheck, [&](const QString& index, bool isUpToDate) {
    if (!isUpToDate) outdated += index;
  });
  EXPECT_FALSE(indexes.CheckIndexes());
  EXPECT_EQ(outdated, QStringList{"ByDate"});
  indexes.RegenIndexes();
  EXPECT_TRUE(indexes.CheckIndexes());
  EXPECT_EQ(utility.Verify(), 0);
}

TEST_F(Damaged, DamagedPageCostsOnlyItsOwnRecords) {
  smash("ALARM");
  EXPECT_EQ(utility.Verify(), 2);
  utility.VerifyAndRebuild();
  EXPECT_GT(utility.lostRecords(), 0);
  EXPECT_LT(utility.lostRecords(), 300) << "a page holds no more";
  // The number lost must be exact: what is left and what is lost make up all 20,000.
  EXPECT_EQ(count("ALARM") + utility.lostRecords().value(), kEvents);
  EXPECT_EQ(utility.Verify(), 0);

  // The damaged page stays in the file until that is renewed, which needs it alone.
  EXPECT_THROW(renewDatabase(database.alias()), DatabaseError);
  // Renewal puts a new file in place of the old one, so this connection must let go of it first.
  database.close();
  const QString old = renewDatabase(database.alias()).oldFile;
  EXPECT_TRUE(QFile::exists(old));
  database.reopen();
  EXPECT_EQ(count("ALARM") + utility.lostRecords().value(), kEvents);
  EXPECT_EQ(database->select("ALARM", "PRAGMA integrity_check").front().begin()->second, "ok");
  EXPECT_GT(count("ALARMCD"), 0);
}

TEST_F(Damaged, RenewalTellsWhatWasLostAsFarAsItIsKnown) {
  for (int user = 0; user < 2000; ++user) database->insert("ALUSER", {{"USERID", user}, {"NAME", "An operator"}});
  // The first page, two near the middle and the last, so losses at both ends are counted as well.
  smash("ALARM", {0, 0.5, 0.52, 1});
  smash("ALUSER", {0, 1});  // it has no index that could count
  database.close();
  const auto losses = renewDatabase(database.alias()).losses;
  database.reopen();
  ASSERT_EQ(losses.size(), 2u);
  EXPECT_EQ(losses[0].table, "ALARM");
  EXPECT_EQ(losses[0].count, kEvents - count("ALARM"));
  // Four pages were spoilt, with fewer than 150 records on each.
  EXPECT_LT(losses[0].count, 4 * 150);
  EXPECT_EQ(losses[1].table, "ALUSER");
  // The loss is reported, but without a number rather than with a guessed one.
  EXPECT_FALSE(losses[1].count);
  EXPECT_GT(count("ALUSER"), 2000 - 2 * 220);
}

TEST_F(Damaged, FileThatIsCutInHalfKeepsItsFirstHalf) {
  database.close();
  QFile file(database.alias().database);
  // Whole pages at the end are missing now, which a repair of a single table doesn't deal with;
  // Verify answers 4, and only the renewal helps.
  ASSERT_TRUE(file.resize(file.size() / 2));
  EXPECT_EQ(utility.Verify(), 4);
  const auto losses = renewDatabase(database.alias()).losses;
  database.reopen();
  EXPECT_GT(count("ALARM"), kEvents / 10);
  ASSERT_EQ(losses.size(), 1u);
  EXPECT_EQ(losses[0].table, "ALARM");
}

TEST_F(Damaged, DamagedIndexCostsNothing) {
  smash("ALARM_ByDate");
  EXPECT_EQ(utility.Verify(), 2);
  utility.VerifyAndRebuild();
  // An index holds nothing that the table doesn't, so it can be made anew without loss.
  EXPECT_EQ(utility.lostRecords(), 0);
  EXPECT_EQ(count("ALARM"), kEvents);
  EXPECT_EQ(utility.Verify(), 0);
}

TEST(OnAServer, TablesAreLeftToIt) {
  const DatabaseAlias alias{.engine = DatabaseAlias::Engine::Firebird, .database = "/srv/m.fdb", .host = "127.0.0.1"};
  TTUtility utility(alias);
  utility.SetTableName("ALARM");
  EXPECT_EQ(utility.Verify(), 4);
  // Rebuilding is refused with an error, while the regeneration of indexes below is a call that
  // simply returns.
  EXPECT_THROW(utility.Rebuild(), ETUtilityError);
  TIdxUtl indexes(alias);
  indexes.SetTableName("ALARM");
  EXPECT_TRUE(indexes.CheckIndexes());
  indexes.RegenIndexes();
}

TEST_F(Damaged, MissingAndOutdatedTablesAreMadeFromTheSchema) {
  const int codes = count("ALARMCD");
  database->execute("ALARMCD", R"(DROP TABLE "ALARMCD")");
  utility.SetTableName("ALARMCD");
  EXPECT_EQ(utility.Verify(), 3);
  utility.VerifyAndRebuild();
  EXPECT_EQ(count("ALARMCD"), codes) << "with the rows that it ships with";

  database->execute("REGION", R"(DROP TABLE "REGION")");
  // The same fields, but with names in another case and without types or a key, so the table
  // counts as outdated though its rows are usable.
  database->execute("REGION", R"(CREATE TABLE "REGION" (systemno, drovanteerno, "DEVICENO", "DESCRIPTION", "TAG"))");
  database->execute("REGION", R"(INSERT INTO "REGION" VALUES (1, 1, 1, 'Hall', 'T'), (1, 1, 2, 'Yard', 'maybe'))");
  utility.SetTableName("REGION");
  EXPECT_EQ(utility.Verify(), 3);
  utility.VerifyAndRebuild();
  // The record with the TAG 'maybe' isn't lost; only that value goes.
  EXPECT_EQ(utility.lostRecords(), 0);
  EXPECT_EQ(database->find("REGION", {1, 1, 1})->text("DESCRIPTION"), "Hall");
  EXPECT_EQ(database->find("REGION", {1, 1, 2})->text("DESCRIPTION"), "Yard")
      << "a value that no longer fits is dropped";
}

TEST(TTUtility, FileThatIsNoDatabaseIsNotRepairable) {
  QTemporaryDir folder;
  QFile file(folder.filePath("site.db"));
  file.open(QFile::WriteOnly);
  // Two blocks of 4096 bytes without the header that a SQLite file begins with.
  file.write(QByteArray(8192, 'x'));
  file.close();
  TTUtility utility({.database = file.fileName()});
  utility.SetTableName("AREA");
  EXPECT_EQ(utility.Verify(), 4);
  EXPECT_EQ(utility.errors().size(), 1u);
  try {
    renewDatabase({.database = file.fileName()});
    ADD_FAILURE() << "an empty database is no repair";
  } catch (const DatabaseError& error) {
    EXPECT_TRUE(error.message().contains("Nothing can be read of the file\n" + file.fileName())) << error.what();
  }
  // The failed renewal must leave neither a new database nor a working copy beside the file.
  EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files), QStringList{"site.db"});
}

}  // namespace
