/*
 * Damages a database on purpose, lets the repair tool work on it, and compares what the report and
 * the logs tell with what can still be read. The fixture fills ALARM with 5000 events, so a loss
 * is the difference between that number and eventsLeft(). The usual order is to spoil the
 * database, close the connection, open the window, press a button through outcomeOf and reopen the
 * database to look. The close matters, because the tool refuses to write while another connection
 * has the database.
 */
#include <QFileDialog>
#include <QListWidget>
#include <QTreeWidget>

#include "core/records/UnseenRecords.h"
#include "core/work/transfers/LostTimedCommands.h"
#include "support/SmashPages.h"
#include "tools/ToolTest.h"
#include "tools/tablerepair/RepairWindow.h"

using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

namespace {

// Losses are counted against this number, so a test that adds or removes "Door forced" events
// itself would spoil the sums.
constexpr int kEvents = 5000;
const QString kCaption = "MORVA Verify and Rebuild Utility";
const std::string kNoErrors = "No unrepairable error(s) were Detected!.";

class TableRepairTest : public ToolTest {
 protected:
  TableRepairTest() { addEvents(kEvents); }

  void open(const QStringList& tables = {}) {
    // The code passed here decides which buttons there are; with another one only two remain, as
    // the last test shows.
    window = std::make_unique<RepairWindow>("razaruduzevoze");
    window->show();
    if (tables.isEmpty()) return;
    auto* list = window->findChild<QListWidget*>();
    list->actions().last()->trigger();
    // Each name has to match an entry exactly: first() on an empty result is not allowed.
    for (const QString& table : tables) list->findItems(table, Qt::MatchExactly).first()->setCheckState(Qt::Checked);
  }

  // The lines of the report that follows, as "table level message", or the text of the box in its place.
  std::vector<std::string> outcomeOf(const QString& caption) {
    // These buttons ask for confirmation in a box that keeps click() from returning. The answer is
    // therefore queued before the click, and runs in the box's own event loop.
    if (QStringList{"Start", "Rebuild", "Rebuild, no Verify"}.contains(caption))
      QTimer::singleShot(0, [] { answerBox(QMessageBox::Yes); });
    findButton(window.get(), caption)->click();
    // With no report and no box in time, the outcome is an empty list, which fails the caller's
    // matcher instead of hanging the test.
    if (!comesTrue([] { return QApplication::activeModalWidget(); })) return {};
    QWidget* report = QApplication::activeModalWidget();
    auto* grid = report->findChild<QTreeWidget*>();
    // Without a grid the modal widget is a message box, so its text becomes the only line.
    if (!grid) return {answerBox().toStdString()};
    std::vector<std::string> lines;
    // Columns 0, 2 and 1 give table, level and message. simplified() closes the gap that an empty
    // level leaves: a loss reads "AREA 1 record was lost", where the 1 is a count, but damage
    // reads "AREA 3 The table is missing", where the 3 is the level.
    for (QTreeWidgetItemIterator line(grid); *line; ++line)
      lines.push_back(((*line)->text(0) + ' ' + (*line)->text(2) + ' ' + (*line)->text(1)).simplified().toStdString());
    // Closed here, or the next call would take this report for its own.
    report->close();
    return lines;
  }

  // Counts by the text of the events, so the event that a repair adds about its losses is left
  // out. The reopening gives the tests back the connection they closed before the repair.
  int eventsLeft() {
    database.reopen();
    return int(
        database->select("ALARM", R"(SELECT "SYSTEMNO" FROM "ALARM" WHERE "ALARMDETAILS" = 'Door forced')").size());
  }
  // SQLite answers a single row "ok" for a sound file and describes the problems otherwise, so the
  // first row decides. Leaves the connection open for the checks that follow.
  bool isSound() {
    database.reopen();
    return database->select("ALARM", "PRAGMA integrity_check").front().begin()->second == "ok";
  }

  std::unique_ptr<RepairWindow> window;
};

TEST_F(TableRepairTest, TheProgramRepairsDamagedPages) {
  smashPages(database, "ALARM");
  database.close();
  program.start("tablerepair");
  press(kCaption, "alt+s");
  pressUntilGone("Confirm", "y");
  press("Verify Report", "Escape");
  press(kCaption, "alt+c");
  EXPECT_EQ(program.awaitExitCode(), 0);
  EXPECT_TRUE(isSound());
  // The damaged pages may cost fewer than 200 events: at least 4801 of the 5000 have to be left.
  EXPECT_GT(eventsLeft(), kEvents - 200);
}

TEST_F(TableRepairTest, ReportAndEventLogTellWhatWasLost) {
  smashPages(database, "ALARM");
  database.close();
  open({"ALARM", "AREA"});
  const auto report = outcomeOf("Start");
  // Taken after the repair; it also reopens the database for the check of the event log below.
  const int lost = kEvents - eventsLeft();
  // One line alone: AREA was checked too, but being sound it adds nothing to the report.
  EXPECT_THAT(report, ElementsAre("ALARM " + std::to_string(lost) + " records were lost"));
  EXPECT_THAT(logOf(*window), AllOf(HasSubstr("RECORDS WERE LOST"), HasSubstr("Secondary Index's on AREA ok")));
  EXPECT_EQ(database->rows("ALARM").front().text("ALARMDETAILS"),
            QString("Database repair: ALARM lost %1 records").arg(lost));
}

TEST_F(TableRepairTest, TheEventLogTellsOfALossAlsoWhenNoNewFileCanBeMade) {
  smashPages(database, "ALARM");
  database->execute("MAINTENANCE", R"(DROP TABLE "MAINTENANCE")");  // the loss can't be noted at once
  database.close();
  // A directory under this name keeps a file from being made there.
  ASSERT_TRUE(QDir().mkdir(database.alias().database + ".new"));
  open({"ALARM"});
  outcomeOf("Start");
  const int lost = kEvents - eventsLeft();
  EXPECT_GT(lost, 0);
  EXPECT_EQ(database->rows("ALARM").front().text("ALARMDETAILS"),
            QString("Database repair: ALARM lost %1 records").arg(lost));
}

TEST_F(TableRepairTest, APageThatWasWrittenInPartIsPassedOnce) {
  smashPages(database, "ALARM", {0.5}, 1024);
  database.close();
  open({"ALARM"});
  const auto report = outcomeOf("Start");
  EXPECT_TRUE(isSound());
  EXPECT_GT(eventsLeft(), kEvents - 200);
  // The reported number must equal what is really missing, so a page whose records were counted
  // twice would show here.
  EXPECT_THAT(report, ElementsAre("ALARM " + std::to_string(kEvents - eventsLeft()) + " records were lost"));
}

TEST_F(TableRepairTest, StoppedWorkTellsItsLossesAndSoDoesTheNextRepair) {
  constexpr int kUsers = 500;
  database->insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"UNSEEN", ""}});
  for (int user = 1; user <= kUsers; ++user)
    database->insert("USERS", {{"SYSTEMNO", 1}, {"DEVICENO", user}, {"GROUPS", QByteArray(300, 1)}});
  smashPages(database, "USERS");
  database.close();
  LongJob job;
  QStringList report;
  job.start(database.alias(), [&](LongJob::Worker& worker) {
    TableRepair repair(worker, database.alias());
    // The worker waits at the signal until cancel() has run in the test's thread. With a plain
    // queued connection it could finish both tables before the cancelling came through.
    QObject::connect(&repair, &TableRepair::tableBegins, &job, &LongJob::cancel, Qt::BlockingQueuedConnection);
    // Without a receiver object the function runs in the worker's thread. That needs no lock, as
    // the report is read only after the job has ended.
    QObject::connect(&repair, &TableRepair::found, [&](const std::vector<Finding>& findings) {
      for (const Finding& finding : findings) report += finding.message;
    });
    repair.run(TableRepair::Task::VerifyAndRebuild, {"USERS", "VAULT"});
  });
  // Has to keep the event loop going while it waits, or the blocked signal above would never be
  // answered.
  ASSERT_TRUE(comesTrue([&] { return !job.isRunning(); }));
  ASSERT_FALSE(report.isEmpty());
  database.reopen();
  // Used again below: the next repair has to tell the same loss, although it happened in the
  // stopped run.
  const QString lost = QString("%1 records").arg(kUsers - database->rows("USERS").size());
  EXPECT_EQ(report.first(), lost + " were lost");
  EXPECT_EQ(report.last(), "The work was not finished");
  EXPECT_TRUE(isUnseen(database->find("DROVA", {1, 1}).value(), RecordType::User)) << "a download would delete them";

  database.close();
  open();
  EXPECT_THAT(outcomeOf("Start"), ElementsAre("USERS " + lost.toStdString() + " were lost"));
  EXPECT_THAT(logOf(*window), HasSubstr("RECORDS WERE LOST"));
  // A loss is told once. A further run finds nothing, and the event log has a single entry for it.
  EXPECT_THAT(outcomeOf("Start"), ElementsAre(kNoErrors));
  database.reopen();
  const Rows log = database->select("ALARM", R"(SELECT "ALARMDETAILS" FROM "ALARM" WHERE "ALARMDETAILS" LIKE 'Data%')");
  ASSERT_EQ(log.size(), 1u);
  EXPECT_EQ(log.front().text("ALARMDETAILS"), "Database repair: USERS lost " + lost);
}

TEST_F(TableRepairTest, VerifyingReportsEveryDamagedTableAndChangesNothing) {
  database->execute("AREA", R"(DROP TABLE "AREA")");
  database->execute("CMDQUE", R"(DROP INDEX "CMDQUE_ByPanel")");
  smashPages(database, "ALARM");
  // Read after the damage is done, so that any later difference comes from the verifying.
  const QByteArray before = fileContent(file);
  open();
  // Nothing has been verified in this window yet, so the error table is empty; after the run it
  // repeats the report.
  EXPECT_THAT(outcomeOf("View Error Table"), ElementsAre(kNoErrors));
  const auto report = outcomeOf("Verify Only");  // beside another connection
  EXPECT_THAT(report, AllOf(Contains(StartsWith("ALARM 2 ")), Contains("AREA 3 The table is missing"),
                            Contains("CMDQUE 1 Out of date: ByPanel")));
  EXPECT_EQ(outcomeOf("View Error Table"), report);
  EXPECT_THAT(logOf(*window), HasSubstr(":AREA\nVerifying Status          : Table Damaged (Level 3)"));
  EXPECT_EQ(fileContent(file), before);

  database.close();
  open({"AREA", "CMDQUE"});
  // The dropped table took its record count with it, so the message can't name a number.
  EXPECT_THAT(outcomeOf("Start"), Contains("AREA An unknown number of records was lost"));
  // ALARM is damaged as well but wasn't ticked; the check covers the whole file all the same.
  EXPECT_TRUE(isSound());
}

TEST_F(TableRepairTest, DamageOutsideTheTablesIsFoundToo) {
  // A table that the tool doesn't list by name, so its damage is reported under "(file)". Start
  // mends the file without telling of a loss.
  database->execute("ALARM", R"(CREATE TABLE "ALARM_" AS SELECT * FROM "ALARM")");
  smashPages(database, "ALARM_");
  database.close();
  open();
  EXPECT_THAT(outcomeOf("Verify Only"), Contains(StartsWith("(file) 2 ")));
  EXPECT_THAT(outcomeOf("Start"), ElementsAre(kNoErrors));
  EXPECT_TRUE(isSound());
}

// An index that forgot a record has let its key in a second time.
TEST_F(TableRepairTest, OfTwoRecordsWithOneKeyOneStays) {
  const auto addArea = [&](int number) {
    database->insert("AREA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"DEVICENO", number}});
  };
  // Puts back the index page from before the first insertion, so the index no longer knows that
  // record and accepts its key again. With number 2, the table holds areas 1, 2 and 2; one is
  // dropped, and 2 records are left. The call with 3 leaves 3 in the same way, so the calls must
  // go up by one from the area added first.
  const auto repairOneOfTwo = [&](int number) {
    // SQLite's own name for the index behind the table's key.
    const QByteArray former = pageOf(database, "sqlite_autoindex_AREA_1");
    addArea(number);
    pageOf(database, "sqlite_autoindex_AREA_1", former);
    addArea(number);
    database.close();
    open({"AREA"});
    EXPECT_THAT(outcomeOf("Start"), Contains("AREA 1 record was lost"));
    EXPECT_TRUE(isSound());
    EXPECT_EQ(database->rows("AREA").size(), number);
  };
  addArea(1);
  repairOneOfTwo(2);
  // Also in a table that is left to the update, which would stop there.
  setVersion("2.0");
  database->execute("AREA", R"(ALTER TABLE "AREA" ADD COLUMN "FORMER" TEXT)");
  repairOneOfTwo(3);
}

TEST_F(TableRepairTest, AFileOfRubbishIsNeverCalledRepaired) {
  database.close();
  putFile(file, QByteArray(8192, 'x'));
  open({"ALARM"});
  // Level 4, above the 2 of damaged pages and the 3 of a missing table.
  EXPECT_THAT(outcomeOf("Start"), AllOf(Contains(StartsWith("ALARM 4 ")), Contains(HasSubstr("Nothing can be read"))));
  EXPECT_EQ(fileContent(file), QByteArray(8192, 'x'));
}

TEST_F(TableRepairTest, SoundTablesSurviveBothRebuilds) {
  database.close();
  open({"ALARM"});
  for (const char* caption : {"Rebuild", "Rebuild, no Verify"}) {
    // The log grows from run to run; uncleared, the text of the first rebuild would satisfy the
    // check of the second.
    window->findChild<QPlainTextEdit*>()->clear();
    EXPECT_THAT(outcomeOf(caption), ElementsAre(kNoErrors));
    EXPECT_THAT(logOf(*window), HasSubstr("5000 records, 0 lost"));
  }
  EXPECT_EQ(eventsLeft(), kEvents);
}

TEST_F(TableRepairTest, WritingNeedsADatabaseThatIsThereAloneAndNotNewer) {
  // The fixture's connection is still open here, and is the other program that the message speaks
  // of.
  open({"ALARM"});
  for (const char* caption : {"Start", "Clear Cmd Que"})
    EXPECT_THAT(outcomeOf(caption), ElementsAre(HasSubstr("Another program has the database")));
  setVersion("99");
  database.close();
  EXPECT_THAT(outcomeOf("Rebuild"), ElementsAre(HasSubstr("is newer than this program")));
  QFile::remove(file);
  EXPECT_THAT(outcomeOf("Verify Only"), ElementsAre(HasSubstr("There is no database")));
  EXPECT_FALSE(QFile::exists(file));
  // Each run was turned away before it came to a table.
  EXPECT_THAT(logOf(*window), Not(HasSubstr("ALARM")));
}

TEST_F(TableRepairTest, AnOlderStructureIsLeftToTheUpdate) {
  setVersion("2.0");
  // A field that the present structure doesn't know. A rebuild after that structure would drop it,
  // and the update could no longer take its content over.
  database->execute("ALARM", R"(ALTER TABLE "ALARM" ADD COLUMN "FORMER" TEXT DEFAULT 'kept')");
  database.close();
  open({"ALARM"});
  EXPECT_THAT(outcomeOf("Rebuild"), ElementsAre(kNoErrors));
  database.reopen();
  EXPECT_EQ(database->select("ALARM", R"(SELECT * FROM "ALARM" LIMIT 1)").front().text("FORMER"), "kept");
}

TEST_F(TableRepairTest, ADamagedOlderDatabaseKeepsItsOwnTablesAndFieldsForTheUpdate) {
  setVersion("2.0");
  for (const char* change : {"DROP TABLE MAINTENANCE", "ALTER TABLE MODEMINIT RENAME TO MODEMS",
                             "ALTER TABLE ALARM RENAME COLUMN ALARMDETAILS TO FORMER"})
    database->execute("ALARM", change);
  smashPages(database, "ALARM");
  database.close();
  open();
  const auto report = outcomeOf("Start");
  EXPECT_TRUE(isSound());
  // eventsLeft() can't be used, as it asks for ALARMDETAILS, which is called FORMER here.
  // isSound() has reopened the connection.
  const auto left = database->select("ALARM", "SELECT SYSTEMNO FROM ALARM WHERE FORMER = 'Door forced'").size();
  EXPECT_GT(left, kEvents - 200);
  // The dropped and renamed tables aren't reported as missing, since the version explains them.
  EXPECT_THAT(report, ElementsAre("ALARM " + std::to_string(kEvents - left) + " records were lost"));
  EXPECT_FALSE(database->select("MODEMINIT", "SELECT * FROM MODEMS").empty());
  // The version stays old, so the update still has its work to do.
  EXPECT_EQ(database->find("CONFIG", {-1})->text("DATA"), "2.0");
}

TEST_F(TableRepairTest, ClearsTheQueuesOfAllSystems) {
  for (const int system : {1, 7}) {
    database->upsert("ALRMSYS", {{"SYSTEMNO", system}});
    database->insert("CMDQUE", {{"SYSTEMNO", system}, {"COMMANDID", 600'000}, {"DROVANO", 1}});
    database->insert("USERCMDS", {{"SYSTEMNO", system}, {"DROVANO", 1}, {"DEVICENO", 5}});
  }
  setVersion("2.0");  // as before an update
  database->execute("MAINTENANCE", "DROP TABLE MAINTENANCE");
  database.close();
  open();
  // No box follows the clearing, so outcomeOf would wait in vain; work() waits for the button to
  // be enabled again.
  work(*window, "Clear Cmd Que");
  database.reopen();
  EXPECT_FALSE(database->exists("CMDQUE", {}));
  EXPECT_FALSE(database->exists("USERCMDS", {}));
  EXPECT_TRUE(timedCommandsLostSince(*database, 1)) << "or no user's end would come";
}

TEST_F(TableRepairTest, AClearedQueueLeavesKnownWhichPanelWasAway) {
  const QDateTime since = QDate::currentDate().addDays(-3).startOfDay();
  database->upsert("ALRMSYS", {{"SYSTEMNO", 1}});
  markRun(*database, 1);
  database->insert("CMDQUE", {{"SYSTEMNO", 1}, {"COMMANDID", 600'000}, {"DROVANO", 5}, {"SENDDATETIME", since}});
  database.close();
  open();
  work(*window, "Clear Cmd Que");
  database.reopen();
  const ToldUntil told = timedCommandsLostSince(*database, 1).value();
  // Panel 5 had a command waiting for three days, so it counts as told only until then. Panel 1
  // had none waiting, and gets a later time.
  EXPECT_EQ(told.of(5), since);
  EXPECT_GT(told.of(1), since);
}

TEST_F(TableRepairTest, SavesAndClearsItsLog) {
  open({"AREA"});
  outcomeOf("Verify Only");
  const std::string log = logOf(*window);
  QString question;
  // Both dialogs open inside the click below. The second timer is started only after accept(),
  // because the question comes once the file dialog has closed.
  QTimer::singleShot(0, [&] {
    auto* dialog = window->findChild<QFileDialog*>();
    dialog->findChild<QLineEdit*>("fileNameEdit")->setText(folder.filePath("batch"));
    // accept() is protected in QFileDialog but public in QDialog, hence the cast.
    static_cast<QDialog*>(dialog)->accept();
    QTimer::singleShot(0, [&] { question = answerBox(QMessageBox::Yes); });
  });
  findButton(window.get(), "Save Batch Log")->click();
  EXPECT_EQ(question, "Do you want to clear the message log?");
  // The name was typed without a suffix, which the tool adds.
  EXPECT_EQ(fileContent(folder.filePath("batch.txt")).toStdString(), log + '\n');
  EXPECT_EQ(logOf(*window), "");
}

TEST_F(TableRepairTest, OffersOnlyWhatCodeAndSiteAllow) {
  EXPECT_EQ(RepairWindow("OTHER").findChildren<QPushButton*>().size(), 2);
  putOnServer();
  open();
  for (const QPushButton* each : window->findChildren<QPushButton*>())
    EXPECT_EQ(each->isEnabled(), each->text() == "&Close") << each->text().toStdString();
  EXPECT_THAT(logOf(*window), HasSubstr("dbupgrader checks that database"));
}

}  // namespace
