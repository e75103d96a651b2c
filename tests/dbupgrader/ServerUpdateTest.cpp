/*
 * Runs the multi-user update against a real Firebird server and checks what it leaves behind:
 * structure, rows, error texts and the stored version. A test starts from today's tables stamped
 * 2.5, damages or renames something by SQL, lays down Mapping.ini and umScript.txt where it needs
 * them, and then runs the update, often twice. Runs that must fail go through expectFailure(),
 * while cutShortAt() breaks one off at a line of its log. What a first run leaves in the database
 * is the starting point of the second, so the order of the steps within a test matters.
 */
#include <QTest>

#include "core/users/UserFunctions.h"
#include "database/CreateDatabase.h"
#include "database/server/Attachments.h"
#include "database/server/ServerTools.h"
#include "dbupgrader/ServerSite.h"
#include "dbupgrader/server/UpdateScript.h"
#include "machine/ServerPlace.h"
#include "machine/secrets/layoututil.h"
#include "support/OtherClient.h"

using namespace testing;

namespace {

// The site is on the server: today's tables under the version 2.5, until a test takes something from them.
class ServerUpdateTest : public ServerSite {
 protected:
  ServerUpdateTest() {
    // From here on site means the database on the server; the alias of the embedded one is kept so
    // that a test can check that its file is still there.
    embedded = std::exchange(site, server.alias());
    storeAlias(kMultiUserAlias, site);
    stamp("2.5");
  }

  // Besides naming the reason, a run that fails must leave 2.5 stored, or the site would pass for
  // an updated one.
  void expectFailure(const std::string& why) {
    EXPECT_EQ(updateMultiUser(), Result::Failed);
    EXPECT_THAT(errors, HasSubstr(why));
    EXPECT_EQ(checkDatabaseVersion(site).stored, 2.5);
  }

  // Opens a connection of its own to ask, so the answer is about attachments other than that one.
  bool isAnotherConnected() const { return !otherAttachments(*std::make_unique<TMyDatabase>(site)).empty(); }

  // Gives one line for each column, then one for each indexed field, sorted so that two states can
  // be compared as lists. An INTEGER column reads like "ALUSER OPTIONS 8 - 0": type 8, no
  // character length, no collation. The collation of the column itself goes before that of its
  // domain. Indexes named RDB$ are left out, since the server numbers them as they are created and
  // their names may differ between equal databases.
  QStringList structure() {
    return answer(R"(SELECT TRIM(R.RDB$RELATION_NAME), TRIM(R.RDB$FIELD_NAME), F.RDB$FIELD_TYPE, F.RDB$CHARACTER_LENGTH,
                            COALESCE(R.RDB$COLLATION_ID, F.RDB$COLLATION_ID, 0)
                     FROM RDB$RELATION_FIELDS R JOIN RDB$FIELDS F ON F.RDB$FIELD_NAME = R.RDB$FIELD_SOURCE
                     WHERE R.RDB$SYSTEM_FLAG = 0 ORDER BY 1, 2)") +
           answer(R"(SELECT TRIM(RDB$INDEX_NAME), TRIM(RDB$FIELD_NAME) FROM RDB$INDEX_SEGMENTS
                     WHERE RDB$INDEX_NAME NOT STARTING WITH 'RDB$' ORDER BY 1, RDB$FIELD_POSITION)");
  }

  DatabaseAlias embedded;
};

// The guard of all later changes of the schema: it runs with the files that are shipped.
TEST_F(ServerUpdateTest, EveryValueOfVersion2_5IsFoundAgain) {
  // Has to be read before site moves on to the database that is built from the old script.
  const QStringList today = structure();
  site = target;
  storeAlias(kMultiUserAlias, site);
  QProcess tool;
  tool.start("isql-fb", {"-quiet", "-bail", "-charset", "UTF8", "-user", "SYSDBA", "-password", site.password});
  tool.write("CREATE DATABASE '" + placeOf(site).toUtf8() + "' PAGE_SIZE 16384 DEFAULT CHARACTER SET UTF8;\n");
  tool.write(readLines(":/old/database-2.5-firebird.sql").join('\n').toUtf8());
  // isql reads statements until its input ends; left open, it would wait for more and
  // waitForFinished() would run out of time. With -bail it stops at the first statement that
  // fails, which the exit code then tells.
  tool.closeWriteChannel();
  ASSERT_TRUE(tool.waitForFinished(3 * kPatience) && tool.exitCode() == 0) << tool.readAllStandardError().data();
  TMyDatabase(site).insert("CONFIG", {{"ID", kVersionRow}, {"DESCRIPTION", "dbVersion"}, {"DATA", "2.5"}});
  FilledRows filled = fillEveryField(*std::make_unique<TMyDatabase>(site));
  // Or the cards would count as those of removed panels.
  for (const Row& card : filled["USERSCARDS"])
    TMyDatabase(site).upsert("DROVA",
                             {{"SYSTEMNO", card.value("SYSTEMNO")}, {"DROVANTEERNO", card.value("DROVANTEERNO")}});

  ASSERT_EQ(updateMultiUser(QCoreApplication::applicationDirPath()), Result::Updated) << errors;
  EXPECT_TRUE(isUpdated());
  expectEveryValue(*std::make_unique<TMyDatabase>(site), filled);
  const QStringList updated = structure();
  // Compared in one direction only: all that today's structure has must be there, while remains of
  // the old version may stay.
  EXPECT_THAT(QSet(today.begin(), today.end()) - QSet(updated.begin(), updated.end()), IsEmpty());
}

TEST_F(ServerUpdateTest, WhatTheStructureLacksIsAddedAndARenamedFieldKeepsItsValues) {
  const QStringList today = structure();
  // Indexes go before columns, as Firebird refuses to drop a column that an index uses. PINCARDNO
  // is put back with a length and collation of its own; structure() lists both, so the comparison
  // below also covers a column that exists but differs.
  sql({R"(DROP TABLE "MAINTENANCE")", R"(DROP INDEX "USERSCARDS_Pin")", R"(DROP INDEX "USERSCARDS_Pin_Down")",
       "ALTER TABLE USERSCARDS DROP PINCARDNO, DROP PROGRAMMED",
       "ALTER TABLE USERSCARDS ADD PINCARDNO VARCHAR(5) COLLATE UNICODE_CI", R"(DROP INDEX "ALARM_ByDate")",
       R"(DROP INDEX "ALARM_ByDate_Down")", "ALTER TABLE ALARM DROP ALARMDATE",
       "ALTER TABLE ALUSER ALTER OPTIONS TO CHOICES", "INSERT INTO ALUSER (USERID, CHOICES) VALUES (1, 7)"});
  write("Mapping.ini", "[Field]\nALUSER.CHOICES=OPTIONS\n");
  ASSERT_EQ(updateMultiUser(), Result::Updated) << errors;
  // The run adds OPTIONS beside CHOICES and leaves the old column in place, so its line is taken
  // out before the comparison.
  EXPECT_EQ(structure().filter(QRegularExpression("^(?!ALUSER CHOICES)")), today);
  EXPECT_THAT(answer("SELECT OPTIONS FROM ALUSER"), ElementsAre("7"));
  // At the end forced writes must be on and the automatic sweep off.
  EXPECT_THAT(answer("SELECT MON$FORCED_WRITES, MON$SWEEP_INTERVAL FROM MON$DATABASE"), ElementsAre("1 0"));

  // CHOICES still holds 7 here. The "-", which stands for null, shows that a finished update does
  // not copy the old value again over what was stored since.
  sql({"UPDATE ALUSER SET OPTIONS = NULL"});
  ASSERT_EQ(updateMultiUser(), Result::Updated) << errors;
  EXPECT_THAT(answer("SELECT OPTIONS FROM ALUSER"), ElementsAre("-"));
  // After two runs there is still exactly one primary key for each table of the schema.
  EXPECT_THAT(answer("SELECT COUNT(*) FROM RDB$RELATION_CONSTRAINTS WHERE RDB$CONSTRAINT_TYPE = 'PRIMARY KEY'"),
              ElementsAre(QString::number(Schema::instance().tables().size())));
}

TEST_F(ServerUpdateTest, WhatTheOldVersionStoresAfterARunThatFailedComesAlongWithTheNext) {
  sql({"ALTER TABLE ALUSER ALTER OPTIONS TO CHOICES", "INSERT INTO ALUSER (USERID, CHOICES) VALUES (1, 7)"});
  write("Mapping.ini", "[Field]\nALUSER.CHOICES=OPTIONS\n");
  // The version is still 2.5 after the cut, so the old program may go on writing to CHOICES.
  // Whatever the cut run had copied, the next one has to fetch the 9.
  cutShortAt("Started correcting");
  sql({"UPDATE ALUSER SET CHOICES = 9"});
  ASSERT_EQ(updateMultiUser(), Result::Updated) << errors;
  EXPECT_THAT(answer("SELECT OPTIONS FROM ALUSER"), ElementsAre("9"));
}

TEST_F(ServerUpdateTest, WhatTheServerCannotChangeIsAnErrorUntilTheScriptDoesIt) {
  // Sets up two things the run must refuse, a text column where a number belongs and a renamed
  // table that still has rows, and one it must pass over in silence, the DEVNAME of 99 characters.
  sql({"ALTER TABLE ALUSER DROP OPTIONS", "ALTER TABLE ALUSER ADD OPTIONS VARCHAR(9)", "DROP TABLE PARITY",
       "CREATE TABLE OLDPARITY (ID INTEGER)", "INSERT INTO OLDPARITY VALUES (77)",
       "ALTER TABLE ALARM ALTER DEVNAME TYPE VARCHAR(99)"});
  write("Mapping.ini", "[Table]\nOLDPARITY=PARITY\n");
  expectFailure("The field ALUSER.OPTIONS should be INTEGER.\nThe table OLDPARITY is called PARITY now");
  EXPECT_THAT(errors, Not(HasSubstr("DEVNAME")));

  // The blocks run in this order, so the row is copied before its table is dropped. PARITY was
  // dropped above, so the run must have put it back before the INSERT. The semicolon after the
  // last statement is accepted too.
  write("umScript.txt",
        "[2.51]\nProcess=False\nALTER TABLE ALUSER DROP OPTIONS\n"
        "Process=False\nALTER TABLE ALUSER ADD OPTIONS INTEGER\n"
        "Process=False\nINSERT INTO PARITY (ID) SELECT ID FROM OLDPARITY\n"
        "Process=False\nDROP TABLE OLDPARITY;\n");
  ASSERT_EQ(updateMultiUser(), Result::Updated) << errors;
  EXPECT_THAT(answer("SELECT ID FROM PARITY"), Contains("77"));
}

TEST_F(ServerUpdateTest, ABlockRunsOnceHoweverOftenTheRunFailsAndGroupsOnlyWithTheVersion) {
  // The empty line inside the statement must not end it.
  const QByteArray count = "Process=False\nSQL=UPDATE ALUSER\n\nSET OPTIONS = OPTIONS + 1\n";
  sql({"ALTER TABLE ALUSER ALTER OPTIONS TO CHOICES", "INSERT INTO ALUSER (USERID, CHOICES) VALUES (1, 0)"});
  write("Mapping.ini", "[Field]\nALUSER.CHOICES=OPTIONS\n");
  // The block under 2.5 must not run, as that version is already stored. Those under 2.51 add 1
  // and 1, then the last one fails for want of the table LATER, which takes its 10 back as well: 0
  // + 1 + 1 = 2.
  write("umScript.txt", "[2.5]\n" + count + "[2.51]\n" + count + count +
                            "Process=False\nEXECUTE BLOCK AS DECLARE N INTEGER = 10; BEGIN\n"
                            "UPDATE ALUSER SET OPTIONS = OPTIONS + :N; DELETE FROM LATER; END\n");
  shipGroups({"ALUSER|7|2.51|UPDATE ALUSER SET OPTIONS = OPTIONS + 100"});
  cutShortAt("Started correcting");
  expectFailure("Script Update Error.");
  EXPECT_THAT(errors, HasSubstr("Parts of the database are new already."));
  EXPECT_THAT(answer("SELECT OPTIONS FROM ALUSER"), ElementsAre("2"));
  sql({"CREATE TABLE LATER (ID INTEGER)"});
  ASSERT_EQ(updateMultiUser(), Result::Updated) << errors;
  // With LATER there, only the block that failed runs again, and the group follows with the
  // version: 2 + 10 + 100 = 112. Repeating the first two blocks would give 114, and copying
  // CHOICES once more would lose the 2.
  EXPECT_THAT(answer("SELECT OPTIONS FROM ALUSER"), ElementsAre("112"));
}

TEST_F(ServerUpdateTest, WhoStopsBehindABlockOfTheScriptIsToldWhatThatMeans) {
  write("umScript.txt", "[2.51]\nProcess=False\nUPDATE ALUSER SET OPTIONS = 1\n");
  // The |= keeps the wish to stop alive; a plain assignment would take it back with the next line
  // of the log.
  watcher.onLine = [&](const QString& line) { watcher.stops |= line == "Ending Script Update"; };
  expectFailure("Parts of the database are new already.");
}

TEST_F(ServerUpdateTest, ABlockThatFailsKeepsLaterOnesFromDroppingWhatItDidNotCopy) {
  sql({"CREATE TABLE OLDPARITY (ID INTEGER)", "INSERT INTO OLDPARITY VALUES (0)"});
  write("umScript.txt",
        "[2.51]\nProcess=False\nINSERT INTO PARITY (ID) SELECT ID FROM OLDPARITY\n"
        "Process=False\nDROP TABLE OLDPARITY\n");
  // The INSERT is the block that fails. As no block went through before it, the errors must not
  // speak of new parts, and the row left in OLDPARITY proves that the DROP behind it was not run.
  expectFailure("Script Update Error.");
  EXPECT_THAT(errors, Not(HasSubstr("new already")));
  EXPECT_THAT(answer("SELECT ID FROM OLDPARITY"), ElementsAre("0"));
}

TEST_F(ServerUpdateTest, ATableThatWasLostComesBackWithItsShippedRows) {
  // The version is already the needed one, so it is the missing table alone that the run has to
  // notice.
  stamp(versionText(neededDatabaseVersion()));
  sql({"DROP TABLE ALARMCD"});
  ASSERT_EQ(updateMultiUser(), Result::Updated) << errors;
  EXPECT_EQ(TMyDatabase(site).rows("ALARMCD").size(), shippedRows("ALARMCD").size());
}

TEST(UpdateScriptTest, APendingBlockEndsAtTheNextBlockOrSection) {
  // Each | ends a line. The first block belongs to no section and is dropped, as are stray lines
  // outside a block. Keywords count in any case, 2,6 is read as 2.6, and the [x] inside a
  // statement opens no section. Empty lines vanish from the statement, process=True ends a block
  // without starting one, and a block without text yields nothing.
  const QString script =
      "Process=False|before any section|[2,6]|stray|PROCESS=FALSE|sql=A = '[x]'||B|process=True|done|"
      "Process=False|C|[2.4]|stray|Process=False|Process=False|SQL=D";
  QStringList read;
  for (const ScriptBlock& block : readScript(script.split('|')))
    read += versionText(block.version) + ' ' + block.statement;
  EXPECT_THAT(read, ElementsAre("2.6 A = '[x]'\nB", "2.6 C", "2.4 D"));
  EXPECT_THROW(readScript({"[next]"}), UpdateError);
}

TEST_F(ServerUpdateTest, MissingCardRowsGetTheirUsersPinsAndThoseOfRemovedPanelsBecomeVoid) {
  {
    // The braces close this connection before the update, which refuses to run beside another one.
    TMyDatabase database(site);
    database.insert("ALRMSYS", {{"SYSTEMNO", 1}});
    database.insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}});
    database.insert("SYSOPT", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"SITECODEA", "<undefined>"}});
    // User 3 has a longer GROUPS value than the others and is the one who gets no card row.
    for (const auto& [user, pin] : {std::pair(1, "own"), {2, "own"}, {3, "own"}, {1001, "real"}, {1002, ""}})
      database.insert("USERS", {{"SYSTEMNO", 1},
                                {"DEVICENO", user},
                                {"PINCARDNO", pin},
                                {"GROUPS", QByteArray::fromHex(user == 3 ? "000000000001" : "000001")}});
    for (const int panel : {1, 9})
      database.insert("USERSCARDS", {{"SYSTEMNO", 1},
                                     {"DEVICENO", 1},
                                     {"RECTYPE", 0},
                                     {"DROVANTEERNO", panel},
                                     {"CARDID", 40 + panel},
                                     {"STATUS", 2}});
    // Of an earlier panel of this number.
    database.insert(
        "USERSCARDS",
        {{"SYSTEMNO", 1}, {"DEVICENO", 2}, {"RECTYPE", 1}, {"DROVANTEERNO", 1}, {"CARDID", 7}, {"STATUS", 5}});
  }
  ASSERT_EQ(updateMultiUser(), Result::Updated) << errors;
  // Panel 9 is not in DROVA, so its card turns to status 5. New rows take card numbers after the
  // highest one, 49: user 2 gets 50, 1001 gets 51 and 1002 gets 52. The void row of user 2 does
  // not count as his card. The PIN comes from the user, and 1002, who has none, gets one made from
  // his number.
  EXPECT_THAT(
      answer("SELECT DEVICENO, DROVANTEERNO, RECTYPE, CARDID, STATUS, SITECODE, CARDNO, PINCARDNO "
             "FROM USERSCARDS ORDER BY 1, 2, 3"),
      ElementsAre("1 1 0 41 2 - - -", "1 9 1 49 5 - - -", "2 1 0 50 1 0 2 own", "2 1 1 7 5 - - -",
                  "1001 1 0 51 1 0 1001 real", "1002 1 0 52 1 0 1002 " + EncodeOperatorPassword(PinCardNumber(1002))));
}

TEST_F(ServerUpdateTest, AConnectedWorkplaceIsNamedAndNothingChanges) {
  sql({"DROP TABLE PARITY"});
  OtherClient workplace(site);
  // isql connects in a process of its own; without the wait the update could be over before it is
  // there.
  ASSERT_TRUE(comesTrue([this] { return isAnotherConnected(); }));
  expectFailure(" - isql-fb");
  EXPECT_THAT(structure().filter(QRegularExpression("^PARITY")), IsEmpty());
  EXPECT_TRUE(QFile::exists(embedded.database));
}

TEST_F(ServerUpdateTest, TheVersionIsNotRaisedUnderAWorkplaceThatHasComeMeanwhile) {
  std::optional<OtherClient> workplace;
  // The workplace connects only after the index step, long past the check at the start, so the run
  // has to look again before it writes the version.
  watcher.onLine = [&](const QString& line) {
    if (line != "Ending Index Update") return;
    workplace.emplace(site);
    EXPECT_TRUE(comesTrue([this] { return isAnotherConnected(); }));
  };
  expectFailure(" - isql-fb");
  workplace.reset();
  // Otherwise the second run would call the workplace back and fail like the first.
  watcher.onLine = [](const QString&) {};
  ASSERT_EQ(updateMultiUser(), Result::Updated) << errors;
}

TEST_F(ServerUpdateTest, DamageStopsTheRun) {
  sql(
      {"EXECUTE BLOCK AS DECLARE N INTEGER = 0; BEGIN WHILE (N < 2000) DO BEGIN N = N + 1; "
       "INSERT INTO ALARM (SYSTEMNO, ALARMNUMBER, ALARMDETAILS) VALUES (1, :N, 'Find this page'); END END"});
  // The file is changed only while the server is down, so that it cannot answer from pages in
  // memory or write them back.
  server.stop();
  {
    constexpr qsizetype kPage = 16384;
    QFile file(site.database);
    ASSERT_TRUE(file.open(QFile::ReadWrite));
    const qsizetype place = file.readAll().indexOf("Find this page");
    ASSERT_GT(place, 0);
    // The division rounds down to the start of the page: a find at 40000 gives 2 * 16384 = 32768.
    // The whole page is then overwritten with zeros.
    file.seek(place / kPage * kPage);
    file.write(QByteArray(kPage, 0));
  }
  server.start();
  expectFailure("Upgrade aborted: Possible database corruption.");
  EXPECT_THAT(watcher.lines, Not(Contains("Started script update")));
}

}  // namespace
