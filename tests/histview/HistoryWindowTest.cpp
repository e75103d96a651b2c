/*
 * Drives the history window as a user would and checks what its grid, labels, message boxes,
 * printouts and messages to other windows say. The fixture stores a small database under the alias
 * "site"; start() opens the window on it, search() runs a query, and both wait until the window is
 * no longer busy. Dialogs are then fetched with opened() and message boxes with told(), which also
 * closes them. Further tests replace the database with a server or a backup file, or break it
 * while the window is open.
 */
#include <gmock/gmock.h>

#include <QClipboard>
#include <QComboBox>
#include <QDirIterator>
#include <QFileDialog>
#include <QPlainTextEdit>
#include <QScrollBar>
#include <QSignalSpy>
#include <QSqlQuery>

#include "histview/EventGrid.h"
#include "histview/THistQryFrm.h"
#include "histview/THistorySrchDlg.h"
#include "machine/DatabaseAliases.h"
#include "machine/files/Folders.h"
#include "reports/Tools.h"
#include "support/Backups.h"
#include "support/BuiltProgram.h"
#include "support/Files.h"
#include "support/InTimeZone.h"
#include "support/TestServer.h"
#include "windows/lists/PickList.h"
#include "windows/program/Box.h"

namespace {

using testing::HasSubstr;

class HistoryWindow : public testing::Test {
 protected:
  // Events are numbered downwards from -1, and event -n is n minutes into 2020. Number -2 becomes
  // the one at the gate, input 12 of panel 2, whose INPUTS record leads to the help text that is
  // shown along with the event's action.
  HistoryWindow() {
    storeAlias("site", database.alias());
    addEvents(*database, 3);
    database->update("ALARM", {1, -2},
                     {{"ALARMDETAILS", "Gate forced"},
                      {"ACTION", "Guard sent"},
                      {"DEVTYPE", 0},
                      {"DROVANTEERNO", 2},
                      {"DEVNO", 12}});
    database->insert("INPUTS", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 2}, {"DEVICENO", 12}, {"HELPFNAME", "gate.txt"}});
    putFile(dataFile(DataFolder::InputHelp, "gate.txt"), "Call the yard");
  }
  // Jobs may still be using the database and the folder, so they are stopped and awaited before
  // those members are destroyed.
  ~HistoryWindow() override {
    closeBoxes();
    window.reset();
    bool hasEnded = false;
    LongJob::stopAll(qApp, [&] { hasEnded = true; });
    comesTrue([&] { return hasEnded; });
  }

  void start(const QString& more = "1756 false 0 0") {
    window = std::make_unique<THistQryFrm>(("site 1 " + more).split(' '));
    window->show();
    ASSERT_TRUE(QTest::qWaitForWindowExposed(window.get()));
    finish();
  }
  // A failed ASSERT leaves just this helper, and the calling test goes on.
  void finish() {
    ASSERT_TRUE(comesTrue([&] { return !window->isBusy(); }));
  }
  void search(const QueryValues& values = {}) {
    window->SetAndExecuteQuery(values);
    finish();
  }
  // The search goes down through all descendants of the window, so the fields of an open dialog
  // are found as well. Without a name the first widget of the type is taken.
  template <class Widget>
  Widget* the(const QString& name = {}) {
    return window->findChild<Widget*>(name);
  }
  void click(const char* button) { QTest::mouseClick(the<QPushButton>(button), Qt::LeftButton); }
  QString label(const char* name = "InfoLabel") { return the<QLabel>(name)->text(); }
  EventGrid* grid() { return static_cast<EventGrid*>(window->centralWidget()->findChild<QTableView*>()); }
  // Rows count through all found events here, whereas grid()->model() holds just those in sight
  // and counts from the top of the view.
  QString cell(int row, int column) { return grid()->events().index(row, column).data().toString(); }
  template <class Dialog>
  Dialog* opened() {
    // The dialog may take a while to appear, and another one may be active meanwhile. Throwing
    // ends the test instead of handing a null pointer to the caller.
    Dialog* dialog = nullptr;
    if (!comesTrue([&] { return (dialog = dynamic_cast<Dialog*>(QApplication::activeModalWidget())); }))
      throw std::runtime_error("No such dialog has opened");
    return dialog;
  }
  std::string told() {
    auto* box = opened<QMessageBox>();
    const QString text = box->text();
    box->close();
    return text.toStdString();
  }
  // The row is one in sight, not a position among all found events. The result is the help text
  // and the action, joined by '|', so an empty help text still leaves the bar.
  QString actionOf(int row) {
    const QPoint at = grid()->visualRect(grid()->model()->index(row, 2)).center();
    QTest::mouseClick(grid()->viewport(), Qt::LeftButton, {}, at);
    QTest::mouseDClick(grid()->viewport(), Qt::LeftButton, {}, at);
    auto* form = opened<QDialog>();
    QStringList texts;
    for (const auto* memo : form->findChildren<QPlainTextEdit*>()) texts += memo->toPlainText();
    QTest::keyClick(form, Qt::Key_Escape);
    return texts.join('|');
  }
  // Of two systems, in volumes. Its newest event has the number of the live one at the gate.
  QString splitBackup() {
    TestDatabase other;
    for (const int system : {1, 5}) addEvents(*other, 600, system);
    // The later date makes this the newest event of the whole backup. Since the live database also
    // has an event -2 in system 1, its action shows which of the two was read.
    other->update("ALARM", {1, -2},
                  {{"ALARMDATE", kBeforeTheEvents.addYears(1)},
                   {"ACTION", "Long ago"},
                   {"DEVTYPE", 0},
                   {"DROVANTEERNO", 2},
                   {"DEVNO", 12}});
    other->update("ALARM", {5, -7}, {{"DEVTYPE", 0}, {"DROVANTEERNO", 1}, {"DEVNO", 1}});
    other->update("ALARM", {5, -8}, {{"ALARMDATE", QVariant()}});
    const QString table = folder.filePath("any name.db");
    BackupTable(table, History::Events, BackupTable::Mode::Create).insert(other->rows("ALARM"));
    const auto volume = [&](int) { return ZipVolume{folder.path(), ZipTarget::kSmallestVolume}; };
    zipFiles({"old.zip", volume}, {{table}}, 1);
    EXPECT_TRUE(QFile::exists(folder.filePath("old.z01")));
    return folder.filePath("old.zip");
  }
  static QStringList copies() {
    QStringList files;
    for (QDirIterator file(qgetenv("XDG_CACHE_HOME"), {"events.db"}, QDir::Files, QDirIterator::Subdirectories);
         file.hasNext();)
      files += file.next();
    return files;
  }

  TestDatabase database{DatabaseAlias::Engine::SQLite};
  QTemporaryDir folder;
  std::unique_ptr<THistQryFrm> window;
};

TEST_F(HistoryWindow, RestrictsToAPickedDeviceAndShowsItsAction) {
  start();
  click("bRestrict");
  auto* dialog = opened<THistorySrchDlg>();
  EXPECT_EQ(dialog->values().toDate, QDate::currentDate().toString("dd/MM/yyyy"));
  EXPECT_EQ(the<QLineEdit>("EFromDate")->selectedText(), dialog->values().fromDate);
  QTest::mouseClick(the<QLineEdit>("EFromDate"), Qt::LeftButton);
  EXPECT_EQ(the<QLineEdit>("EFromDate")->selectedText(), dialog->values().fromDate);
  dialog->setValues({});
  EXPECT_FALSE(the<QLineEdit>("EFrom2")->isEnabled());
  // One step down from the empty type chooses Input, which enables the field for the range.
  QTest::keyClick(the<QComboBox>("TypeComboBox2"), Qt::Key_Down);
  the<QLineEdit>("EFrom2")->setFocus();
  // The \r is the Return key, which submits the dialog. The refusal must leave it open with the
  // faulty text selected, ready to be typed over.
  QTest::keyClicks(the<QLineEdit>("EFrom2"), "gate\r");
  EXPECT_THAT(told(), HasSubstr("Error: Invalid range : gate."));
  EXPECT_EQ(the<QLineEdit>("EFrom2")->selectedText(), "gate");
  EXPECT_TRUE(dialog->isVisible());
  QTest::mouseDClick(the<QLineEdit>("EFrom2"), Qt::LeftButton);
  opened<TGenSrchLstobjFrm>()->accept();
  EXPECT_EQ(the<QLineEdit>("EFrom2")->text(), "1.2.12");
  QTest::keyClick(dialog, Qt::Key_Return);
  finish();
  EXPECT_EQ(label(), "Record Count : 1");
  EXPECT_EQ(cell(0, 1) + ' ' + cell(0, 2), "01/01/2020 00:02:00 Gate forced");
  EXPECT_EQ(actionOf(0), "Call the yard|Guard sent");
}

TEST_F(HistoryWindow, OfTheEveningBeforeOffersTheNightToo) {
  {
    // The two zones are 25 hours apart, so at any moment the date in the second is later than in
    // the first. The dialog must offer the date at its opening, not the one at the window's start.
    const InTimeZone before("Pacific/Pago_Pago");  // where the day begins last
    start();
  }
  const InTimeZone after("Pacific/Kiritimati");
  click("bRestrict");
  EXPECT_EQ(opened<THistorySrchDlg>()->values().toDate, QDate::currentDate().toString("dd/MM/yyyy"));
}

TEST_F(HistoryWindow, PrintsWhatTheGridHoldsWithoutWhatWasPurged) {
  TestPrinters printers;
  start();
  click("bPrint");
  EXPECT_EQ(told(), "No events selected to print.");
  constexpr int kArea = 2, kUser = 6;
  const FilterRow notThere{.type = kArea, .from = "1.2.3", .isNot = true};
  const FilterRow orUsers{.type = kUser, .from = "1.0.17", .to = "1.0.19", .text = "gate", .isOr = true};
  search({.fromDate = "01/01/2020", .toDate = "31/12/2020", .toTime = "18:00", .rows = {notThere, orUsers}});
  // Both changes come after the search. Printing goes by the events that were found but reads
  // their records again, so the removed -3 is missing from the paper and the new -4 does not get
  // onto it.
  database->remove("ALARM", {1, -3});
  database->insert("ALARM", {{"SYSTEMNO", 1}, {"ALARMNUMBER", -4}, {"ALARMDETAILS", "Later"}});
  click("bPrint");
  ASSERT_TRUE(comesTrue([&] { return !printers.jobs().isEmpty(); }));
  const std::string paper = printers.paper().toStdString();
  EXPECT_THAT(paper,
              HasSubstr("Event History Report Events: from 01/01/2020, to 31/12/2020 18:00, not Area 1.2.3, or User "
                        "1.0.17 to 1.0.19 \"gate\" Date Description 01/01/2020 00:02:00 Gate forced ACTION: Guard "
                        "sent 01/01/2020 00:01:00"));
  EXPECT_EQ(printers.paper().count("ACTION"), 1);
  EXPECT_THAT(paper, Not(HasSubstr("Later")));
}

TEST_F(HistoryWindow, ACancelledQuerySaysThatItIsIncomplete) {
  // System 1 already has events -1 to -3, so the new ones are made in system 2 and moved over from
  // -4 on: 19,997 and the 3 present give 20,000.
  addEvents(*database, 20'000, 2);
  database->execute("ALARM", R"(UPDATE "ALARM" SET "SYSTEMNO" = 1 WHERE "ALARMNUMBER" < -3)");
  start();
  // Called directly, since search() would wait for the end. While the query runs, the Close button
  // serves as Cancel and the window refuses to close.
  window->SetAndExecuteQuery({});
  EXPECT_EQ(the<QPushButton>("bClose")->text(), "&Cancel");
  the<QPushButton>("bClose")->click();
  EXPECT_TRUE(InstanceLock::isTaken("CustHistRpt_0"));
  EXPECT_FALSE(window->close());
  EXPECT_EQ(told(), "Unable to close.\nHistory query still in progress.");
  finish();
  EXPECT_TRUE(label().contains("incomplete"));
  EXPECT_FALSE(InstanceLock::isTaken("CustHistRpt_0"));

  // With the lock held elsewhere, a search must still run to its end.
  const InstanceLock taken("CustHistRpt_0");
  search();
  EXPECT_EQ(label(), "Record Count : 20000");
  // The newest event, -20000, is in row 0, so row 19,998 holds -2, the one at the gate.
  EXPECT_EQ(cell(19'998, 2), "Gate forced");
}

TEST_F(HistoryWindow, TheGridHoldsOnlyTheRowsInSight) {
  addEvents(*database, 500, 2);
  database->execute("ALARM", R"(UPDATE "ALARM" SET "SYSTEMNO" = 1 WHERE "ALARMNUMBER" < -3)");
  start();
  search();
  const int inSight = grid()->model()->rowCount();
  EXPECT_LT(inSight, 50);
  // End goes to row 499, Down has nowhere to go and Up leads to row 498, which is event -2. In the
  // view this is the last row but one.
  for (const auto key : {Qt::Key_End, Qt::Key_Down, Qt::Key_Up}) QTest::keyClick(grid(), key);
  EXPECT_EQ(grid()->currentIndex().siblingAtColumn(2).data(), "Gate forced");
  EXPECT_EQ(actionOf(inSight - 2), "Call the yard|Guard sent");
  QTest::keySequence(grid(), QKeySequence::Copy);
  EXPECT_EQ(QGuiApplication::clipboard()->text(), "1\t01/01/2020 00:02:00\tGate forced");

  EXPECT_TRUE(grid()->scrollBar()->isVisible());
  grid()->scrollBar()->setValue(100);
  EXPECT_EQ(grid()->model()->index(0, 1).data(), cell(100, 1));
  // Row 498 has been scrolled out of sight, so nothing in the view is selected, but the grid still
  // remembers it as current.
  EXPECT_FALSE(grid()->selectionModel()->hasSelection());
  EXPECT_EQ(grid()->current(), 498);
  search();
  // Neither number is negative, so a sum of 0 means that both are back at the start.
  EXPECT_EQ(grid()->current() + grid()->scrollBar()->value(), 0);
}

TEST_F(HistoryWindow, GoesOnWhenItsServerIsBack) {
  TestServer server;
  {
    TMyDatabase site(server.alias());
    addEvents(site, 200);
  }
  storeAlias("site", server.alias());
  start();
  search();
  EXPECT_EQ(label(), "Record Count : 200");
  server.stop();
  // The last rows have not been read yet, so jumping there needs the server and fails. The next
  // search fails in the query instead, which is told with another prefix.
  QTest::keyClick(grid(), Qt::Key_End);
  EXPECT_THAT(told(), testing::StartsWith("Error: "));
  search();
  EXPECT_THAT(told(), testing::StartsWith("EXCEPTION: Query Thread: "));
  server.start();
  search();
  EXPECT_TRUE(comesTrue([&] { return cell(199, 1) == "01/01/2020 00:01:00"; }));
  // The server is local to this test and goes before the fixture's destructor runs, so the window
  // has to be closed here.
  window.reset();
}

TEST_F(HistoryWindow, FailuresOfGridAndQueryAreTold) {
  addEvents(*database, 200, 2);
  database->execute("ALARM", R"(UPDATE "ALARM" SET "SYSTEMNO" = 1 WHERE "ALARMNUMBER" < -3)");
  start();
  search();
  database->execute("ALARM", R"(ALTER TABLE "ALARM" RENAME TO "GONE")");
  QTest::keyClick(grid(), Qt::Key_End);
  EXPECT_THAT(told(), testing::StartsWith("Error: "));
  search();
  EXPECT_THAT(told(), testing::StartsWith("EXCEPTION: Query Thread: "));
  EXPECT_TRUE(label().contains("failed"));
  click("bPrint");
  EXPECT_EQ(told(), "No events selected to print.");
}

TEST_F(HistoryWindow, ASplitBackupIsSearchedInAllItsSystems) {
  const QString backup = splitBackup();
  start();
  click("bOpen");
  auto* chooser = opened<QFileDialog>();
  chooser->findChild<QLineEdit*>("fileNameEdit")->setText(backup);
  // accept() is protected in QFileDialog but public in QDialog, hence the cast.
  static_cast<QDialog*>(chooser)->accept();
  finish();
  ASSERT_EQ(label(), "Record Count : 1200");
  EXPECT_EQ(label("StatusBar1"), backup);
  EXPECT_EQ(actionOf(0), "|Long ago");
  search({.rows = {{{1}}}});
  // The digits are joined from several values: a count of 2, then system 1 in the first row and
  // system 5 in the second. Likewise "15" below is a count of 1 and system 5.
  EXPECT_EQ(label() + cell(0, 0) + cell(1, 0), "Record Count : 215");
  search({.rows = {{{1, "5.1.1"}}}});
  EXPECT_EQ(label() + cell(0, 0), "Record Count : 15");

  const QStringList first = copies();
  ASSERT_EQ(first.size(), 1);
  // Opening a backup again makes a new copy, and the one before must disappear. Closing the window
  // removes the last.
  window->openBackup(backup);
  finish();
  EXPECT_TRUE(comesTrue([&] { return !QFile::exists(first[0]); }));
  window.reset();
  EXPECT_TRUE(comesTrue([&] { return copies().isEmpty(); }));
}

TEST_F(HistoryWindow, ABackupIsReadWhateverTypesItsValuesHave) {
  const TestPrinters printers;
  const QString file = folder.filePath("old.db");
  {
    QSqlDatabase old = QSqlDatabase::addDatabase("QSQLITE", "old");
    old.setDatabaseName(file);
    ASSERT_TRUE(old.open());
    QSqlQuery query(old);
    // The columns have no types, so SQLite keeps each value as it was given: numbers as text, a
    // date that is none, and a blob as the details. Columns such as ACTION do not exist at all.
    for (const char* sql : {R"(CREATE TABLE "ALARM" ("SYSTEMNO", "ALARMNUMBER", "ALARMDATE", "DEVNO", "ALARMDETAILS"))",
                            R"(INSERT INTO "ALARM" VALUES ('1', '-1', '2020-01-01 00:01:00.000', 'x', 5))",
                            R"(INSERT INTO "ALARM" VALUES (1, -2, 'never', 1.5, x'4F6C64'))"})
      ASSERT_TRUE(query.exec(sql)) << sql;
  }
  // Qt wants the connection's objects gone before its name is removed, which is why they live in
  // the block above.
  QSqlDatabase::removeDatabase("old");
  start();
  window->openBackup(file);
  finish();
  EXPECT_EQ(label(), "Record Count : 2");
  EXPECT_EQ(cell(0, 1) + cell(0, 2) + cell(1, 2), "01/01/2020 00:01:005Old");
  click("bPrint");
  ASSERT_TRUE(comesTrue([&] { return !printers.jobs().isEmpty(); }));
  EXPECT_TRUE(printers.paper().contains("Events: all Backup: " + file));
}

TEST_F(HistoryWindow, WhatCannotBeOpenedChangesNothing) {
  const QString backup = splitBackup();
  QFile::resize(folder.filePath("old.z01"), 30'000);
  putFile(folder.filePath("junk.db"), QByteArray(5000, 'x'));
  const QString large = folder.filePath("large.db");  // for the disk
  BackupTable(large, History::Events, BackupTable::Mode::Create).insert(database->rows("ALARM"));
  // The size exceeds the free space by about 400 MB, 100,000 blocks of 4096 bytes, and stays a
  // multiple of 4096. Resizing writes no data, so such a file can exist where the file system
  // allows gaps.
  ASSERT_TRUE(QFile::resize(large, qint64(GetDiskFreeBytes(folder.path()) / 4096 + 100'000) * 4096));
  start();
  search();
  const QString name = label("StatusBar1");
  for (const QString& file : {backup, folder.filePath("junk.db"), folder.filePath("none.zip"), large}) {
    window->openBackup(file);
    EXPECT_THAT(told(), HasSubstr(file.toStdString()));
    EXPECT_EQ(label("StatusBar1"), name);
    // After each failure the rows of the earlier search must still be readable, not just counted.
    EXPECT_EQ(label() + cell(1, 2), "Record Count : 3Gate forced");
  }
}

TEST_F(HistoryWindow, AWrongStartIsToldAndCreatesNothing) {
  storeAlias("missing", {.database = folder.filePath("missing.db")});
  database->execute("CONFIG", R"(UPDATE "CONFIG" SET "DATA" = '999' WHERE "ID" = -1)");
  // The changed CONFIG value would stop the first two starts as well, but their parameters are
  // examined earlier, so they get messages of their own.
  const std::pair<QString, const char*> cases[] = {{"site 1 1756 true 0", "Unexpected number of parameters -- 5"},
                                                   {"site 1 1757 true 0 0", "THistQryFrm.FormCreate - "},
                                                   {"other 1 1756 true 0 0", "no database named other"},
                                                   {"missing 1 1756 true 0 0", "missing.db is not there"},
                                                   {"site 1 1756 true 0 0", "999"}};
  for (const auto& test : cases)
    EXPECT_THAT([&] { THistQryFrm(test.first.split(' ')); },
                testing::ThrowsMessage<std::runtime_error>(HasSubstr(test.second)));
  // SQLite normally creates a database file that is not there, so the empty folder shows that
  // "missing" was refused before it was opened.
  EXPECT_TRUE(QDir(folder.path()).isEmpty());
}

TEST_F(HistoryWindow, TellsItsCallerWhenItIsClosed) {
  WindowMessages caller;
  QSignalSpy received(&caller, &WindowMessages::received);
  const qint64 handle = WindowMessages::ownHandle();
  // The window lives in the test's own process, so this handle is both the caller's and its own.
  // The 7 comes back in two of the messages, the handle in the other two.
  start(QString("1758 false %1 7 300").arg(handle));
  click("bClose");
  ASSERT_TRUE(comesTrue([&] { return received.size() == 4; }));
  EXPECT_THAT(QList<QVariantList>(received),
              testing::ElementsAre(QVariantList{1374, 1750, 7}, QVariantList{1374, 1752, handle},
                                   QVariantList{1374, 1751, 7}, QVariantList{1374, 1753, handle}));
}

TEST_F(HistoryWindow, TheProgramEndsWhenItsCallerAsks) {
  WindowMessages caller;
  QSignalSpy received(&caller, &WindowMessages::received);
  BuiltProgram program("histview", QString("site 1 1757 true %1 7 0 2 12").arg(WindowMessages::ownHandle()).split(' '));
  ASSERT_TRUE(comesTrue([&] { return received.size() == 3; }));
  EXPECT_EQ(received[1], QVariantList({1374, 1752, program.processId()}));
  // The second message brought the program's handle, which is its process id, and the request to
  // end is sent there.
  WindowMessages::post(received[1][2].toLongLong(), 1379, 0, 1770);
  ASSERT_EQ(program.awaitExitCode(), 0);

  WindowMessages::post(WindowMessages::ownHandle(), 1, 2, 3);  // would come behind a farewell
  ASSERT_TRUE(comesTrue([&] { return received.size() > 3; }));
  EXPECT_EQ(received[3], QVariantList({1, 2, 3}));
}

}  // namespace
