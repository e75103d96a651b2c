/*
 * Drives the installed library from outside: entry points, the selection dialog, error messages,
 * the trace and the log file. Most tests call an entry point, wait for the dialog to fill in its
 * range, then type or accept and look at the paper or the message boxes. Work goes on after a call
 * returns, so results are awaited with comesTrue(). The Logger test needs no workspace and checks
 * the log's layout and length directly.
 */
#include <QNetworkDatagram>
#include <QRegularExpression>
#include <QUdpSocket>

#include "machine/files/Folders.h"
#include "reportlib/InstalledLibrary.h"
#include "reportlib/Logger.h"
#include "reportsamples/Samples.h"

extern "C" ReportExports::SystemReport DoTextWords_Report;

namespace {

QString errorLog() {
  return contentOf(dataFile(DataFolder::Itself, "client_info.log"));
}

struct LibraryTest : InstalledLibrary {
  LibraryTest() {
    // The words of system 1 are added out of order, and system 2 has higher ones, so a range of
    // 905-912 proves both the sorting and the choice of system.
    for (const auto& [system, word] : {std::pair(1, 905), {1, 912}, {1, 909}, {2, 901}, {2, 999}})
      workspace.database->insert(
          "TXTWRD",
          {{"SYSTEMNO", system}, {"DROVANTEERNO", 1}, {"DEVICENO", word}, {"DESCRIPTION", QString("W%1").arg(word)}});
  }
  QString presetRange() {
    // The range is filled in some time after the dialog opens, so a test must wait for it before
    // it types.
    EXPECT_TRUE(comesTrue([] { return !control("ED_DevFnsh").text().isEmpty(); }));
    return control("ED_DevStrt").text() + '-' + control("ED_DevFnsh").text();
  }
};

TEST_F(LibraryTest, AnEntryPointAsksAndPrintsWhatWasChosen) {
  DoTextWords_Report(1);
  EXPECT_EQ(presetRange(), "905-912");
  type("1");
  press(Qt::Key_Tab);
  // 906 replaces the preset 905 while 912 stays, so words 909 and 912 are printed and 905 is not.
  type("906\r");
  // System 3 has no words, which gives the range 0-0.
  DoTextWords_Report(3);
  EXPECT_EQ(presetRange(), "0-0");
  press(Qt::Key_Escape);
  ASSERT_TRUE(comesTrue([&] { return !printers.jobs().isEmpty(); }));
  EXPECT_TRUE(printers.paper().contains("Text 1 1 909 W909 1 1 912 W912 Generated")) << qPrintable(printers.paper());
}

TEST_F(LibraryTest, WhoClicksIntoTheRangeTypesTheNumberAnew) {
  DoTextWords_Report(1);
  presetRange();
  keyboard();
  // The click has to select the preset 912; otherwise the typed digits would be added to it.
  QTest::mouseClick(&control("ED_DevFnsh"), Qt::LeftButton);
  type("909");
  EXPECT_EQ(control("ED_DevFnsh").text(), "909");
}

TEST_F(LibraryTest, ABadNumberIsNamedAndCancelAlwaysCloses) {
  DoTextWords_Report(1);
  presetRange();
  // 1025 is one above the limit, and 7 lies below the preset first number, 905.
  const std::tuple<const char*, const char*, const char*> cases[] = {
      {"Ed_DrovaNo", "1025", "The Drovanteer must be a number from 0 to 1024."},
      {"ED_DevStrt", "x", "\"x\" is not a whole number."},
      {"ED_DevFnsh", "7", "The first number is higher than the last one."}};
  for (const auto& [name, text, message] : cases) {
    QLineEdit& edit = control(name);
    const QString before = edit.text();
    edit.setText(text);
    dialog()->accept();
    EXPECT_EQ(nextBox(), message);
    ASSERT_TRUE(comesTrue([] { return dialog(); }));
    // Each case spoils one field only, so the good value goes back before the next one.
    edit.setText(before);
  }
  // Escape must close the dialog even with a value that accept() would refuse.
  control("ED_DevFnsh").setText("x");
  press(Qt::Key_Escape);
  EXPECT_FALSE(dialog());
}

TEST_F(LibraryTest, AFailedRunIsLoggedToldOnceAndPrintsNothing) {
  // Static, so that it outlives this function: the job may still use it while the fixture shuts
  // down.
  static const ReportSpec broken{.entry = "DoBroken_Report", .runner = "broken_report", .table = "TXTWRD"};
  // The unknown field makes the query fail while the report is running, not before.
  startReport(broken, {.system = 1, .condition = {"NO_SUCH_FIELD = 1"}});
  EXPECT_TRUE(nextBox().startsWith("Broken_Report: "));
  EXPECT_TRUE(errorLog().contains(" ]  -- rprintfd - :broken_report -- Auto Generated Error:"));
  EXPECT_TRUE(errorLog().contains("rprintfd - :dobroken_report - Exit Point"));
  EXPECT_EQ(printers.jobs(), QStringList());

  // The fixture's destructor calls this once more, so deinstalling twice must do no harm.
  DeinstallDLL();
  DoTextWords_Report(1);
  EXPECT_EQ(nextBox(), "DoTextWords_Report: The report library is not installed");
}

TEST_F(LibraryTest, ADamagedDatabaseIsHandedToTheProgram) {
  pageJob(*findReport("DoAreas_Report"), {}).failed({DatabaseError::Kind::Damaged, "malformed"});
  EXPECT_EQ(workspace.shell.said.filter("malformed").size(), 1);
}

TEST_F(LibraryTest, TheTraceGoesOutWhereTheSetupFileAsks) {
  QUdpSocket listener;
  // Without a port given, the system picks a free one, which is then written into the setup file.
  ASSERT_TRUE(listener.bind(QHostAddress::LocalHost));
  QFile setup(dataFile(DataFolder::Itself, "SetupTrace.log"));
  ASSERT_TRUE(setup.open(QFile::WriteOnly));
  setup.write("[Setup]\nComputer Name=127.0.0.1\nActive=1\nPort=" + QByteArray::number(listener.localPort()));
  setup.close();
  // The constructor has installed the library already. It is installed again because the setup
  // file exists only now, and the file is removed at once so that it doesn't affect other tests.
  InstallDLL(&workspace);
  setup.remove();
  ASSERT_TRUE(comesTrue([&] { return listener.hasPendingDatagrams(); }));
  EXPECT_THAT(listener.receiveDatagram().data().toStdString(),
              testing::MatchesRegex("../../.... ..:..:..:... - rprintfd - :installdll - Exit Point"));

  unsigned char version[256];
  GetVersionNumber(version);
  // The first byte holds the length and the text follows it, so 256 bytes are enough for the
  // longest one.
  EXPECT_EQ(std::string(version + 1, version + 1 + version[0]), "R02.00.02 QR3.6.2");
}

TEST(Logger, ListsTheLastTracesAndKeepsToItsLimit) {
  for (int number = 1; number <= 25; ++number) SaveToFuncList(QString("step %1").arg(number));
  for (const char* error : {"first", "second", "third"}) LogError({}, error + QString(300, '.'), 60);
  const QStringList lines = errorLog().split("\r\n");
  // Sixty lines and the empty piece behind the last line break.
  EXPECT_EQ(lines.size(), 61);
  EXPECT_EQ(lines.filter("first").size(), 0);
  // An entry takes 27 lines, and the empty piece makes 28. Three entries would need 81 lines, so
  // the beginning of the first one has been dropped.
  const QStringList entry = lines.last(28);
  EXPECT_TRUE(entry[0].contains(QRegularExpression(R"(^\[ [\d/]{10} [\d:]{12} - 0x[\dA-F]{8} \]  -- third)")));
  // The error alone is 305 characters long, so the line is cut at 255.
  EXPECT_EQ(entry[0].size(), 255);
  EXPECT_TRUE(entry[3].endsWith("step 25") && entry[21].endsWith("step 7"));
  EXPECT_TRUE(entry[26].startsWith("Logged User = "));
}

}  // namespace
