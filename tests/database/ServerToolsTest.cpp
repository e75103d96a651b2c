/*
 * Tries the work around a Firebird server's database: checking, backing up, restoring, listing who
 * is connected, repairing indexes and finding the server from the settings. The verdict of a check
 * comes from the exit code and output of a tool, so it is first tested on texts alone and then on
 * a real server. Most tests start a TestServer of their own and may therefore harm its database.
 * Those about connections use OtherClient, a second program, because connections of this one don't
 * count.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QStandardPaths>
#include <QSysInfo>
#include <QTest>

#include "database/server/Attachments.h"
#include "database/server/ServerTools.h"
#include "database/server/TDM_IndexRepair.h"
#include "machine/ServerPlace.h"
#include "machine/Settings.h"
#include "machine/TRegistryKey.h"
#include "support/OtherClient.h"
#include "support/TestServer.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using Verdict = ServerCheck::Verdict;

// The exit code alone doesn't decide: 0 with counted errors is damage, 0 with counted warnings is
// not. After a failure the output must speak of the file itself; an unreachable host or an empty
// output says nothing about the data.
TEST(ServerToolsTest, OnlyCountedErrorsAndARuinedFileAreDamage) {
  const std::pair<ToolResult, Verdict> cases[] = {
      {{0, ""}, Verdict::Sound},
      {{0, "Summary of validation errors\n\tNumber of pointer page warnings\t: 3"}, Verdict::Sound},
      {{0, "Summary of validation errors\n\tNumber of data page errors\t: 3"}, Verdict::Damaged},
      {{1, "file /a.fdb is not a valid database\n-IProvider::attachDatabase failed"}, Verdict::Damaged},
      {{1, "database file appears corrupt (/a.fdb)\n-wrong page type"}, Verdict::Damaged},
      {{1, "Unable to complete network request to host \"far\"."}, Verdict::NotChecked},
      {{-1, ""}, Verdict::NotChecked},
  };
  for (const auto& [result, verdict] : cases)
    EXPECT_EQ(ServerCheck::of(result).verdict, verdict) << qPrintable(result.output);
}

TEST(ServerToolsTest, TheCheckNeedsTheLoginAndTheDatabaseAlone) {
  const TestServer server;
  EXPECT_EQ(checkServerDatabase(server.alias()).verdict, Verdict::Sound);
  DatabaseAlias stranger = server.alias();
  stranger.password = "wrong";
  EXPECT_EQ(checkServerDatabase(stranger).verdict, Verdict::NotChecked);
  // With the right login and one open connection the verdict is InUse, which keeps it apart from
  // the wrong password above.
  const TMyDatabase database(server.alias());
  EXPECT_EQ(checkServerDatabase(server.alias()).verdict, Verdict::InUse);
}

TEST(ServerToolsTest, ABackupBecomesANewDatabaseButReplacesNone) {
  const TestServer server;
  // The temporary closes its connection at the end of the statement, before the backup begins.
  TMyDatabase(server.alias()).insert("ALUSER", {{"USERID", 7}});
  const QString backup = server.folder() + "/morva.gbk";
  ASSERT_TRUE(runGbakBackup(server.alias(), backup).succeeded());
  EXPECT_FALSE(runGbakCreate(backup, server.alias()).succeeded());
  // The same backup works under a new name, so the refusal above was due to the existing database.
  ASSERT_TRUE(runGbakCreate(backup, server.aliasOf("new.fdb")).succeeded());
  EXPECT_TRUE(TMyDatabase(server.aliasOf("new.fdb")).exists("ALUSER", {7}));
}

TEST(ServerToolsTest, OnlyOtherProgramsAreListedAsConnected) {
  const TestServer server;
  // Two connections of this process, neither of which may be listed.
  TMyDatabase database(server.alias()), second(server.alias());
  EXPECT_THAT(otherAttachmentTexts(database), IsEmpty());
  OtherClient other(server.alias());
  ASSERT_TRUE(comesTrue([&] { return !otherAttachments(database).empty(); }));
  EXPECT_THAT(otherAttachmentTexts(database), ElementsAre(QSysInfo::machineHostName().toLower() + " - isql-fb"));
}

TEST(ServerToolsTest, AWorkplaceThatHasLostItsPowerSoonNoLongerCountsAsConnected) {
  const TestServer server;
  TMyDatabase database(server.alias());
  // The same tool under another name: the two clients differ in nothing else, so the list must
  // tell them apart by program.
  const QString silent = server.folder() + "/Zeltlite";
  ASSERT_TRUE(QFile::copy(QStandardPaths::findExecutable("isql-fb"), silent));
  OtherClient workplace(server.alias(), silent), tool(server.alias());
  ASSERT_TRUE(comesTrue([&] { return otherAttachments(database).size() == 2; }));
  // Neither client has been closed, yet the one under the copied name has to drop out while the
  // other stays.
  ASSERT_TRUE(comesTrue([&] { return otherAttachments(database).size() == 1; }));
  EXPECT_EQ(otherAttachments(database).front().program, "isql-fb") << "it may rest for as long as it likes";
}

TEST(ServerToolsTest, TheRepairBringsBackEveryIndexAsTheSchemaHasIt) {
  const TestServer server;
  TMyDatabase database(server.alias());
  const auto indexes = [&] {
    // Gives one row for each column of each index in a fixed order, so comparing the results finds
    // an index that is missing, switched off or built on other columns. An active index may have
    // NULL as its flag, hence the COALESCE.
    return database.select("CONFIG", R"(SELECT I.RDB$INDEX_NAME, COALESCE(RDB$INDEX_INACTIVE, 0), RDB$FIELD_NAME
                                        FROM RDB$INDICES I JOIN RDB$INDEX_SEGMENTS S
                                        ON S.RDB$INDEX_NAME = I.RDB$INDEX_NAME ORDER BY 1, RDB$FIELD_POSITION)");
  };
  const Rows sound = indexes();
  // Three kinds of harm: an index is gone, one is inactive, and one has the right name but the
  // wrong column. The last can't be found by looking at names.
  for (const char* harm :
       {R"(DROP INDEX "ALARM_ByDate")", R"(ALTER INDEX "USERS_Down" INACTIVE)", R"(DROP INDEX "USERSCARDS_Pin")",
        R"(CREATE INDEX "USERSCARDS_Pin" ON "USERSCARDS" ("STATUS"))"})
    database.execute("CONFIG", harm);
  EXPECT_THAT(TDM_IndexRepair(database).RebuildIndexes(), IsEmpty());
  EXPECT_TRUE(indexes() == sound);

  // The name is looked up because the server makes one up for a constraint that was declared
  // without.
  const QString key = R"(SELECT TRIM(RDB$CONSTRAINT_NAME) AS "NAME" FROM RDB$RELATION_CONSTRAINTS
                         WHERE RDB$RELATION_NAME = 'ALUSER' AND RDB$CONSTRAINT_TYPE = 'PRIMARY KEY')";
  database.execute("CONFIG", "ALTER TABLE ALUSER DROP CONSTRAINT " + database.select("CONFIG", key).at(0).text("NAME"));
  // Without the key both rows fit, and with them the key can't be built again. The repair must
  // report that once for the table and succeed after the twin is deleted.
  for (const char* name : {"ONE", "TWIN"}) database.insert("ALUSER", {{"USERID", 1}, {"NAME", name}});
  EXPECT_THAT(TDM_IndexRepair(database).RebuildIndexes().filter("re-index ALUSER"), testing::SizeIs(1));
  database.execute("ALUSER", "DELETE FROM ALUSER WHERE NAME = 'TWIN'");
  EXPECT_THAT(TDM_IndexRepair(database).RebuildIndexes(), IsEmpty());
  EXPECT_THAT(TDM_IndexRepair(database).keyOf("ALUSER"), ElementsAre("USERID"));
}

TEST(ServerToolsTest, ACommitThatFailsStoresNothingAndKeepsNobodyWaiting) {
  const TestServer server;
  const TestDatabase embedded(DatabaseAlias::Engine::Firebird);
  for (const DatabaseAlias& alias : {server.alias(), embedded.alias()}) {
    TMyDatabase database(alias), other(alias);
    {
      Transaction transaction(database);
      database.insert("ALUSER", {{"USERID", 1}});
      // The index gives each row the value 1, so it can't be unique over several rows. Firebird
      // builds it at the commit, which is why execute passes and the commit fails.
      database.execute("ALARMCD", "CREATE UNIQUE INDEX FAILS_WHEN_BUILT ON ALARMCD COMPUTED BY (1)");
      EXPECT_THROW(transaction.commit(), DatabaseError);
    }
    // Would be kept waiting if the failed transaction still held its lock. Afterwards users 2 and
    // 3 are stored and user 1 is not.
    other.insert("ALUSER", {{"USERID", 2}});
    database.insert("ALUSER", {{"USERID", 3}});
    EXPECT_EQ(database.rows("ALUSER").size(), 2u);
  }
}

TEST(ServerToolsTest, TheSettingNamesHostAndPort) {
  const auto placeFor = [](const QString& name) {
    TRegistryKey().Write("ServerName", name);
    return placeOf(onServerOfSettings("/a.gdb"));
  };
  EXPECT_EQ(placeFor("Far.Example/3051"), "far.example/3051:/a.gdb");
  // Refused are a colon before the port, a port below 1 or above 65535, and a name that starts
  // like a command line option.
  for (const char* wrong : {"far:3051", "far/0", "far/99999", "-user"}) EXPECT_THROW(placeFor(wrong), SettingsError);
  // An empty setting means this computer and 3050, Firebird's usual port.
  EXPECT_EQ(placeFor(""), "localhost/3050:/a.gdb");
  for (const QString& host : QStringList{"LocalHost", "127.0.0.1", QSysInfo::machineHostName()})
    EXPECT_TRUE(isThisComputer(host));
  EXPECT_FALSE(isThisComputer("198.51.100.77"));
}

}  // namespace
