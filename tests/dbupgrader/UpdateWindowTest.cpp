#include <QCheckBox>
#include <QComboBox>
#include <QMessageBox>
#include <QPlainTextEdit>
#include <QProcess>
#include <QRadioButton>
#include <QStatusBar>
#include <QTest>

#include "dbupgrader/OldSite.h"
#include "dbupgrader/window/Dialogs.h"
#include "dbupgrader/window/TMorvaDatabaseUpdate.h"
#include "machine/secrets/AccessCode.h"
#include "support/BuiltFile.h"
#include "support/Desktop.h"
#include "support/TestServer.h"

using namespace testing;

namespace {

class UpdateWindowTest : public OldSite {
 protected:
  void open(const QStringList& arguments) {
    window = std::make_unique<TMorvaDatabaseUpdate>(arguments, hasFailed, folder.path());
    window->show();
  }

  template <class Dialog>
  Dialog& awaited() {
    const auto shown = [] { return qobject_cast<Dialog*>(QApplication::activeModalWidget()); };
    if (!QTest::qWaitFor([&] { return shown() != nullptr; }, kPatience)) throw std::runtime_error("No such dialog");
    return *shown();
  }

  static QAbstractButton* button(const QWidget& in, const QString& text) {
    for (auto* button : in.findChildren<QAbstractButton*>())
      if (QString(button->text()).remove('&') == text) return button;
    throw std::runtime_error("No such button");
  }

  bool closes() {
    return QTest::qWaitFor([&] { return window->isHidden(); }, kPatience);
  }

  void startProgram(QProcess& program) { program.start(builtFile("dbupgrader"), {"SINGLE_USER"}); }

  bool hasFailed = false;
  std::unique_ptr<TMorvaDatabaseUpdate> window;
};

TEST_F(UpdateWindowTest, StartAsksForTheCardsAndUpdatesOnce) {
  sql({"INSERT INTO DROVA (SYSTEMNO, DROVANTEERNO) VALUES (1, 1)",
       "INSERT INTO USERS (SYSTEMNO, DEVICENO) VALUES (1, 1)"});
  shipGroups({"USERSCARDS|11|0|"});
  open({"other", DebugAccessCode()});
  EXPECT_TRUE(button(*window, "Single User")->isChecked());
  EXPECT_TRUE(window->findChild<QPlainTextEdit*>()->isVisible());
  button(*window, "Start")->click();
  auto& cards = awaited<TCardSelectDlg>();
  cards.findChild<QComboBox*>()->setCurrentText("27Pelar");
  button(cards, "OK")->click();
  ASSERT_TRUE(
      QTest::qWaitFor([&] { return window->statusBar()->currentMessage() == "Database update complete."; }, kPatience));
  EXPECT_FALSE(hasFailed);
  EXPECT_TRUE(window->isVisible());
  EXPECT_FALSE(button(*window, "Start")->isEnabled());
  EXPECT_THAT(answer("SELECT RAWCARDDATA FROM USERSCARDS"), ElementsAre("27.0.0.0.0.0.1"));
}

TEST_F(UpdateWindowTest, ErrorsAreShownAndTheProgramEndsAsFailed) {
  shipGroups({"AREA|99|0|"});
  open({"SINGLE_USER"});
  EXPECT_FALSE(window->findChild<QPlainTextEdit*>()->isVisible());
  auto& form = awaited<TError_Form>();
  EXPECT_TRUE(form.findChild<QPlainTextEdit*>()->toPlainText().contains("Invalid db update type."));
  button(form, "Done")->click();
  button(awaited<QMessageBox>(), "OK")->click();
  EXPECT_TRUE(closes());
  EXPECT_TRUE(hasFailed);
  EXPECT_FALSE(isUpdated());
}

TEST_F(UpdateWindowTest, ClosingStopsARunThatWaitsForAnAnswer) {
  shipGroups({"USERSCARDS|11|0|"});
  open({"SINGLE_USER"});
  awaited<TCardSelectDlg>();
  window->close();
  EXPECT_TRUE(closes());
  EXPECT_TRUE(hasFailed);
  EXPECT_FALSE(isUpdated());
}

TEST_F(UpdateWindowTest, ASiteOnAServerCannotChooseSingleUserAndNoSiteIsSaid) {
  QFile::remove(site.database);
  open({});
  auto& box = awaited<QMessageBox>();
  EXPECT_TRUE(box.text().endsWith("Failed to find a version to upgrade."));
  button(box, "Abort")->click();
  EXPECT_TRUE(closes());
  EXPECT_TRUE(hasFailed);

  storeAlias(kMultiUserAlias, {.database = "/srv/Morva.gdb", .host = "server"});
  open({});
  EXPECT_TRUE(button(*window, "Multi User")->isChecked());
  EXPECT_FALSE(button(*window, "Single User")->isEnabled());
}

TEST_F(UpdateWindowTest, ThePasswordIsTypedUnseenAndKeptWhenItWorks) {
  const TestServer server("sesame");
  storeAlias(kMultiUserAlias, server.alias());
  open({"MULTI_USER"});
  auto& form = awaited<TPwd_Form>();
  auto* edit = form.findChild<QLineEdit*>();
  edit->setText("sesame");
  EXPECT_NE(edit->displayText(), "sesame");
  button(form, "OK")->click();
  EXPECT_TRUE(QTest::qWaitFor([] { return ReadMasterPassword() == "sesame"; }, kPatience));
  window->close();
  EXPECT_TRUE(QTest::qWaitFor([&] { return window->isHidden() || QApplication::activeModalWidget(); }, kPatience));
}

TEST_F(UpdateWindowTest, TheProgramKilledOverItsCopyLeavesTheOldDatabaseAndTheNextRunFinishes) {
  sql({R"(INSERT INTO ALARM (SYSTEMNO, ALARMNUMBER, ALARMDETAILS) WITH RECURSIVE N(I) AS
          (SELECT 1 UNION ALL SELECT I + 1 FROM N WHERE I < 100000) SELECT 1, -I, HEX(ZEROBLOB(40)) FROM N)",
       "ALTER TABLE ALARM ADD COLUMN GONE TEXT"});
  QProcess program;
  startProgram(program);
  ASSERT_TRUE(QTest::qWaitFor(
      [&] { return QFileInfo(site.database + ".new").size() > 0 || program.state() == QProcess::NotRunning; },
      kPatience));
  program.kill();
  program.waitForFinished(kPatience);
  EXPECT_THAT(answer("SELECT COUNT(*) FROM ALARM"), ElementsAre("100000"));
  EXPECT_EQ(isUpdated(), answer("SELECT 1 FROM pragma_table_info('ALARM') WHERE name = 'GONE'").isEmpty());

  startProgram(program);
  ASSERT_TRUE(program.waitForFinished(kPatience));
  EXPECT_EQ(program.exitStatus(), QProcess::NormalExit);
  EXPECT_EQ(program.exitCode(), 0);
  EXPECT_TRUE(isUpdated());
  EXPECT_THAT(answer("SELECT COUNT(*) FROM ALARM"), ElementsAre("100000"));
  EXPECT_THAT(QDir(folder.path()).entryList({"*.new*"}), IsEmpty());
}

}  // namespace
