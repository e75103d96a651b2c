/*
 * Runs the single types of update groups and checks what each does to the data, to the operator's
 * lines and to the errors. Apart from the last test, which calls updateContents on a server
 * directly, they ship groups in an update file, run the whole update on the embedded database and
 * read the result back. A group consists of a table, a type, a version and an argument, and
 * version 0 makes it run every time, which the tests use to repeat an operation.
 */
#include <QImage>

#include "dbupgrader/OldSite.h"
#include "dbupgrader/run/UpdateContents.h"
#include "machine/files/Folders.h"
#include "machine/secrets/layoututil.h"
#include "support/TestDatabase.h"

using namespace testing;

namespace {

using OperationsTest = OldSite;

TEST_F(OperationsTest, AGroupRunsWhenItsVersionIsHigherOrZero) {
  const auto append = [](const char* version) {
    // arg fills in both places of %1, while %s is left for PRINTF, which puts the previous value
    // there. The row thus records which groups ran and in which order.
    return QString("CONFIG.DB|7|%1|UPDATE CONFIG SET DATA = PRINTF('%s %1', DATA) WHERE ID = 13").arg(version);
  };
  shipGroups({append("2.4"), append("2.5"), append("2,51"), append("0")});
  ASSERT_EQ(update(), Result::Updated) << errors;
  ASSERT_EQ(update(), Result::Updated) << errors;
  // The row starts with 5 and the database with 2.5, so 2.4 and 2.5 are passed over and 2,51, with
  // its comma, counts as higher. After the first run the needed version is stored, so the second
  // adds only another 0.
  EXPECT_THAT(answer("SELECT DATA FROM CONFIG WHERE ID = 13"), ElementsAre("5 2,51 0 0"));
  EXPECT_THAT(watcher.lines, Contains("ProcessUpdate CONFIG.DB, 7, 0.00"));
}

TEST_F(OperationsTest, AGroupThatFailsKeepsTheWholeRunFromTakingEffect) {
  // Says that the pins are not scrambled yet. Otherwise type 12 would stop at that and never get
  // to complain about the field.
  sql({"UPDATE CONFIG SET DATA = 'F' WHERE ID = 17"});
  const std::pair<QString, std::string> cases[] = {
      {"AREA|seven|0|", "ERROR(1) : The group at line 5 has no readable type."},
      {"AREA|4|0|", "Invalid db update type."},
      {"NOWHERE|0|0|", "ERROR(2): There is no table NOWHERE"},
      {"NOWHERE|1|0|", "ERROR(19) : There is no table NOWHERE"},
      {"NOWHERE|2|0|", "ERROR(3) : There is no table NOWHERE"},
      {"AREA|7|0|UPDATE AREA SET NOTHING_THERE = 1", "ERROR(2): no such column"},
      {"AREA|7|0|ALTER TABLE AREA ADD COLUMN OWN TEXT", "ERROR(15) : AREA hasn't the structure"},
      {"AREA|7|0|DROP TABLE PARITY", "ERROR(15) : PARITY hasn't the structure"},
      {"AREA|8|0|DESCRIPTION 1 0 40", "ERROR(2): '' is not a valid integer value"},
      {"AREA|8|0|OWN 1 0 40 0", "ERROR(2): AREA can't get the field OWN"},
      {"AREA|10|0|", "ERROR(2): AREA holds no pictures."},
      {"AREA|11|0|", "ERROR(2): AREA holds no cards."},
      {"ALUSER|12|0|PASSWD", "ERROR(17) : ALUSER.PASSWD is no field that is kept scrambled."},
      {"AREA|14|0|DROVA.DB;2;OfPanel", "ERROR(2): AREA can't get the link OfPanel"},
      {"AREA|15|0|LEVEL;7", "ERROR(2): The option LEVEL can't be set"},
  };
  for (const auto& [group, error] : cases) {
    SCOPED_TRACE(qPrintable(group));
    // The group before succeeds, and its deletion must still not reach the site. The one after
    // shows that the run goes on after an error and so can report several at once.
    shipGroups({"ALARMCD|7|0|DELETE FROM ALARMCD", group, "AREA|3|0|"});
    expectRefusal(error);
    EXPECT_THAT(watcher.lines, Contains("ProcessUpdate AREA, 3, 0.00"));
  }
}

TEST_F(OperationsTest, TablesAreMadeAnewWithShippedRowsOrTheirOwnAndPadded) {
  sql({"UPDATE PARITY SET DESCRIPTION = 'own'", "UPDATE STOPBITS SET DESCRIPTION = 'own'",
       "UPDATE DATABITS SET DESCRIPTION = 'own'", "UPDATE CONFIG SET MACHINENAME = 'other' WHERE ID = 2"});
  // Types 0 and 1 replace the rows with the shipped ones, while type 2 keeps those that are there.
  // The name of a table may come in any case and with .DB behind it.
  shipGroups({"Parity.DB|0|0|", "STOPBITS|1|0|", "DATABITS|2|0|", "AREA|8|0|Description 1 0 40 0", "CONFIG|6|0|"});
  ASSERT_EQ(update(), Result::Updated) << errors;
  const auto own = [&](const QString& table) {
    // A comparison is 1 or 0 in SQLite, so the answer reads as the number of rows and how many of
    // them are still our own.
    return answer("SELECT COUNT(*), SUM(DESCRIPTION = 'own') FROM " + table).first();
  };
  EXPECT_EQ(own("PARITY"), "3 0");
  EXPECT_EQ(own("STOPBITS"), "2 0");
  EXPECT_EQ(own("DATABITS"), "2 2");
  // The row whose machine name was set to other keeps it; the first one gets the name of this
  // computer, cut to 40 characters.
  EXPECT_THAT(answer("SELECT MACHINENAME FROM CONFIG WHERE ID IN (1, 2)"),
              ElementsAre(QSysInfo::machineHostName().toLower().left(40), "other"));
}

TEST_F(OperationsTest, OnlyBitmapsThatExistAreLoaded) {
  const QImage picture(2, 2, QImage::Format_Mono);
  for (const char* name : {"hall.BMP", "yard.png"}) picture.save(dataFile(DataFolder::Images, name));
  sql(
      {"INSERT INTO MAPS (SYSTEMNO, MAPID, IMAGENAME) VALUES (1, 1, 'Hall.BMP'), (1, 2, 'yard.png'), (1, 3, "
       "'no.bmp')"});
  shipGroups({"MAPS|10|0|"});
  ASSERT_EQ(update(), Result::Updated) << errors;
  // BM are the first two bytes of a bitmap file. Hall.BMP is found although the file is called
  // hall.BMP; the second picture exists but is no bitmap, and the third doesn't exist.
  EXPECT_THAT(answer("SELECT SUBSTR(RAWIMAGE, 1, 2) FROM MAPS ORDER BY MAPID"), ElementsAre("BM", "-", "-"));
}

TEST_F(OperationsTest, PinsAreScrambledOnceAndOnlyWhereTheFlagSaysThatTheyAreNot) {
  // Enough rows in two systems to show that none is missed: DISTINCT gives a single value only if
  // all 1200 are alike.
  sql({R"(INSERT INTO USERS (SYSTEMNO, DEVICENO, PINCARDNO) WITH RECURSIVE N(I) AS
          (SELECT 1 UNION ALL SELECT I + 1 FROM N WHERE I < 1200) SELECT 1 + I % 2, I, '4711' FROM N)",
       "DELETE FROM CONFIG WHERE ID = 17"});
  shipGroups({"USERS.DB|12|0|PinCardNo"});
  const auto pinsAfterUpdate = [&] {
    EXPECT_EQ(update(), Result::Updated) << errors;
    return answer("SELECT DISTINCT PINCARDNO FROM USERS");
  };
  EXPECT_THAT(pinsAfterUpdate(), ElementsAre("4711")) << "a missing flag means that they are";
  EXPECT_THAT(watcher.lines, Contains("Already encrypted USERS.DB"));
  sql({"UPDATE CONFIG SET DATA = 'F' WHERE ID = 17"});
  EXPECT_THAT(pinsAfterUpdate(), ElementsAre(EncodeOperatorPassword("4711")));
  // The group runs again, but the run before has changed the flag, so the pins are not scrambled a
  // second time.
  EXPECT_THAT(pinsAfterUpdate(), ElementsAre(EncodeOperatorPassword("4711")));
}

TEST_F(OperationsTest, EveryUserGetsACardOnEveryPanelInTheChosenFormat) {
  // Panels 1 and 2 belong to system 1 and another to system 2, so one user in each system needs
  // three cards, of which one exists already.
  sql({"INSERT INTO DROVA (SYSTEMNO, DROVANTEERNO) VALUES (1, 1), (1, 2), (2, 1)",
       "INSERT INTO SYSOPT (SYSTEMNO, DROVANTEERNO, SITECODEA) VALUES (1, 1, '100'), (1, 2, '<undefined>')",
       "INSERT INTO USERS (SYSTEMNO, DEVICENO, STATUS, PINCARDNO) VALUES (1, 1234, '1', 'pin'), (2, 1, '2', NULL)",
       "INSERT INTO USERSCARDS (SYSTEMNO, DEVICENO, RECTYPE, DROVANTEERNO, RAWCARDDATA) VALUES (1, 1234, 0, 1, "
       "'own')"});
  shipGroups({"userscards.db|11|0|"});
  const auto cardsAfter = [&](std::optional<CardChoice> choice) {
    watcher.cardChoice = choice;
    EXPECT_EQ(update(), Result::Updated) << errors;
    return answer(
        "SELECT RAWCARDDATA, SITECODE, CARDNO, STATUS, PINCARDNO FROM USERSCARDS ORDER BY SYSTEMNO, DROVANTEERNO");
  };
  EXPECT_THAT(cardsAfter({}), ElementsAre("own - - - -"));
  // Even with the request to replace cards, an unknown format changes nothing and is only
  // reported.
  EXPECT_THAT(cardsAfter(CardChoice{"35HUGHS", true}), ElementsAre("own - - - -"));
  EXPECT_THAT(watcher.lines.filter("35HUGHS isn't known"), SizeIs(1));
  // The last two numbers are the card number in bytes: 4 * 256 + 210 = 1234. A site code that is
  // undefined or missing becomes 0, and the card that existed stays.
  EXPECT_THAT(cardsAfter(CardChoice{"27PELAR"}),
              ElementsAre("own - - - -", "27.0.0.0.0.4.210 0 1234 1 pin", "27.0.0.0.0.0.1 0 1 3 -"));
  // The second value of the choice makes the cards anew, so the user's own one is replaced too.
  // Its panel has the site code 100.
  EXPECT_THAT(cardsAfter(CardChoice{"26WIEG", true}),
              ElementsAre("26.0.0.0.105.2.178 <undefined> <undefined> 1 pin", _, _));
}

TEST_F(OperationsTest, AVeryOldDatabaseLosesBlankPicturesIfAskedAndGetsPinsAndHelp) {
  write("InputHelp/door.txt", "Call the porter");
  sql(
      {"INSERT INTO USERS (SYSTEMNO, DEVICENO, PINCARDNO, PICTURE) VALUES (1, 1, 'a', ZEROBLOB(899)), (1, 2, 'b', "
       "ZEROBLOB(900))",
       "INSERT INTO USERSCARDS (SYSTEMNO, DEVICENO, RECTYPE, DROVANTEERNO, PINCARDNO) VALUES (1, 1, 0, 1, NULL), (1, "
       "2, 0, 1, 'own'), (1, 1, 0, 2, NULL), (1, 2, 0, 2, 'a')",
       "INSERT INTO INPUTS (SYSTEMNO, DROVANTEERNO, DEVICENO, HELPFNAME) VALUES (1, 1, 1, 'Door'), (1, 1, 2, 'none')"});
  // Each call starts from the data that the previous one left; only the version is set back.
  const auto stateAfterUpdateOf = [&](const QString& version) {
    stamp(version);
    EXPECT_EQ(update(), Result::Updated) << errors;
    return (answer("SELECT LENGTH(PICTURE) FROM USERS") +
            answer("SELECT PINCARDNO FROM USERSCARDS ORDER BY DROVANTEERNO, DEVICENO") +
            answer("SELECT HELPDOC FROM INPUTS"))
        .join(", ");
  };
  EXPECT_EQ(stateAfterUpdateOf("2.5"), "899, 900, -, own, -, a, -, -");
  // The first card gets its user's pin. On panel 2 the same user gets none, because another card
  // there already has the pin a. The help is found although the case of its name differs.
  EXPECT_EQ(stateAfterUpdateOf("1.047"), "899, 900, a, own, -, a, Call the porter, -");
  EXPECT_THAT(watcher.questions, IsEmpty());
  EXPECT_EQ(stateAfterUpdateOf("1.04"), "899, 900, a, own, -, a, Call the porter, -");
  watcher.flushesImages = true;
  // Only the picture of 899 bytes goes; 900 bytes are enough to be kept.
  EXPECT_EQ(stateAfterUpdateOf("1.04"), "-, 900, a, own, -, a, Call the porter, -");
  // The two runs at 1.04 ask once each, whether the answer is no or yes.
  EXPECT_THAT(watcher.questions.filter("database version < 1.05"), SizeIs(2));
}

TEST_F(OperationsTest, OnAServerOnlySomeTypesApplyAndAFailureUndoesThemAll) {
  TestDatabase server(DatabaseAlias::Engine::Firebird);
  write("InputHelp/door.txt", "Call the porter");
  server->update("CONFIG", {-1}, {{"DATA", "2.4"}});
  server->insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}});
  server->insert("USERS", {{"SYSTEMNO", 1}, {"DEVICENO", 1}, {"PINCARDNO", "pin"}});
  server->insert("INPUTS", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"DEVICENO", 1}, {"HELPFNAME", "door"}});
  // Stands in for the whole update: the version and the choice of cards, which a run would find
  // out for itself, are set by hand. The first entry of the error list is left out, so an empty
  // result means success.
  const auto run = [&](const QString& statement) {
    UpdateContext context(watcher, folder.path());
    context.currentVersion = 2.4;
    context.cardChoice = CardChoice{"34HUGHS"};
    context.updates = {
        neededDatabaseVersion(),
        {{"USERS", 0}, {"USERS", 15}, {"USERS", 2}, {"MAPS", 10}, {"USERSCARDS", 11}, {"CONFIG", 7, 0, statement}}};
    updateContents(context, *server);
    return context.errorList().mid(1);
  };
  EXPECT_THAT(run("NONSENSE"), SizeIs(1));
  EXPECT_EQ(checkDatabaseVersion(*server).stored, 2.4);
  // No card and no new version may remain after the failure, or the second run would start from a
  // half updated database.
  EXPECT_FALSE(server->exists("USERSCARDS", {}));

  EXPECT_THAT(run("UPDATE CONFIG SET DATA = '9' WHERE ID = 13"), IsEmpty());
  EXPECT_EQ(checkDatabaseVersion(*server).stored, neededDatabaseVersion());
  // A type that does not apply to a server is passed over with a line for the operator and does
  // not count as an error.
  EXPECT_THAT(watcher.lines, Contains("ProcessUpdate USERS, 0, 0.00 not applicable."));
  EXPECT_EQ(server->find("CONFIG", {13})->text("DATA"), "9");
  EXPECT_EQ(server->find("USERSCARDS", {1, 1, 0, 1}).value().text("PINCARDNO"), "pin");
  EXPECT_EQ(server->find("INPUTS", {1, 1, 1})->bytes("HELPDOC"), "Call the porter");
}

}  // namespace
