/*
 * Drives the update window as a user would, with clicks on its buttons and on the dialogs that a
 * run opens, and checks what is shown, what is stored and whether the program would end as failed.
 * The tests pass the command line to open(): with SINGLE_USER or MULTI_USER the run starts by
 * itself, otherwise the window waits for Start. Since dialogs come up in the course of the run,
 * they are fetched with awaited() and answered one after the other. The last test starts the built
 * program itself, because it has to be killed.
 */
#include <QCheckBox>
#include <QComboBox>
#include <QMessageBox>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QStatusBar>
#include <QTest>

#include "dbupgrader/OldSite.h"
#include "dbupgrader/window/TCardSelectDlg.h"
#include "dbupgrader/window/TError_Form.h"
#include "dbupgrader/window/TMorvaDatabaseUpdate.h"
#include "machine/secrets/AccessCode.h"
#include "support/BuiltProgram.h"
#include "support/Desktop.h"
#include "support/FindButton.h"
#include "support/TestServer.h"
#include "windows/dialogs/TPwd_Form.h"

using namespace testing;

namespace {

class UpdateWindowTest : public OldSite {
 protected:
  void open(const QStringList& arguments) {
    window = std::make_unique<TMorvaDatabaseUpdate>(arguments, hasFailed, folder.path());
    window->show();
  }

  // Waits until a dialog of this type is the active modal one. It throws because the fatal
  // assertions of GoogleTest work only in functions that return void. The reference holds no
  // longer than the dialog.
  template <class Dialog>
  Dialog& awaited() {
    const auto shown = [] { return qobject_cast<Dialog*>(QApplication::activeModalWidget()); };
    if (!comesTrue([&] { return shown() != nullptr; })) throw std::runtime_error("No such dialog");
    return *shown();
  }

  bool closes() {
    return comesTrue([&] { return window->isHidden(); });
  }

  // The window reports its outcome here. Members are destroyed in reverse order, so the flag
  // outlives the window.
  bool hasFailed = false;
  std::unique_ptr<TMorvaDatabaseUpdate> window;
};

TEST_F(UpdateWindowTest, StartAsksForTheCardsAndUpdatesOnce) {
  sql({"INSERT INTO DROVA (SYSTEMNO, DROVANTEERNO, KVZFORMAT) VALUES (1, 1, '27PELAR')",
       "INSERT INTO USERS (SYSTEMNO, DEVICENO) VALUES (1, 1)"});
  shipGroups({"USERSCARDS|11|0|"});
  // Neither argument names a mode, so nothing starts before the click; the access code is what
  // makes the log visible.
  open({"other", DebugAccessCode()});
  EXPECT_TRUE(findButton(window.get(), "Single User")->isChecked());
  EXPECT_TRUE(window->findChild<QPlainTextEdit*>()->isVisible());
  QTest::mouseClick(findButton(window.get(), "Start"), Qt::LeftButton);
  EXPECT_FALSE(qobject_cast<QPushButton*>(window->focusWidget())) << "a stray space would press Cancel";
  auto& cards = awaited<TCardSelectDlg>();
  EXPECT_EQ(cards.findChild<QComboBox*>()->currentText(), "27Pelar");
  findButton(&cards, "OK")->click();
  ASSERT_TRUE(comesTrue([&] { return window->statusBar()->currentMessage() == "Database update complete."; }));
  EXPECT_FALSE(hasFailed);
  EXPECT_TRUE(window->isVisible());
  EXPECT_FALSE(findButton(window.get(), "Start")->isEnabled());
  EXPECT_THAT(answer("SELECT RAWCARDDATA FROM USERSCARDS"), ElementsAre("27.0.0.0.0.0.1"));
}

TEST_F(UpdateWindowTest, ErrorsAreShownAndTheProgramEndsAsFailed) {
  // The type 99 is not a valid one, which is enough to make the run fail.
  shipGroups({"AREA|99|0|"});
  open({"SINGLE_USER"});
  EXPECT_FALSE(window->findChild<QPlainTextEdit*>()->isVisible());
  auto& form = awaited<TError_Form>();
  EXPECT_TRUE(form.findChild<QPlainTextEdit*>()->toPlainText().contains("Invalid db update type."));
  findButton(&form, "Done")->click();
  // A message box follows the list of errors, and the window closes only after both are answered.
  findButton(&awaited<QMessageBox>(), "OK")->click();
  EXPECT_TRUE(closes());
  EXPECT_TRUE(hasFailed);
  EXPECT_FALSE(isUpdated());
}

TEST_F(UpdateWindowTest, WhoHasTheDatabaseOpenElsewhereIsToldAlone) {
  // A connection within this same process is enough to count as another user.
  const TMyDatabase other(site);
  open({"SINGLE_USER"});
  auto& box = awaited<QMessageBox>();
  EXPECT_TRUE(box.text().endsWith("End it, and try again.")) << box.text().toStdString();
  findButton(&box, "OK")->click();
  EXPECT_TRUE(closes());
  EXPECT_TRUE(hasFailed);
}

TEST_F(UpdateWindowTest, ClosingStopsARunThatWaitsForAnAnswer) {
  shipGroups({"USERSCARDS|11|0|"});
  open({"SINGLE_USER"});
  // The run now stands still inside the dialog, so closing the window has to end both.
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
  findButton(&box, "Abort")->click();
  EXPECT_TRUE(closes());
  EXPECT_TRUE(hasFailed);

  // The host is what makes this a site on a server. Nothing starts without a mode, so no such
  // server has to exist.
  storeAlias(kMultiUserAlias, {.database = "/srv/Morva.gdb", .host = "server"});
  open({});
  EXPECT_TRUE(findButton(window.get(), "Multi User")->isChecked());
  EXPECT_FALSE(findButton(window.get(), "Single User")->isEnabled());
}

TEST_F(UpdateWindowTest, ThePasswordIsTypedUnseenAndKeptWhenItWorks) {
  const TestServer server("sesame");
  storeAlias(kMultiUserAlias, server.alias());
  open({"MULTI_USER"});
  auto& form = awaited<TPwd_Form>();
  auto* edit = form.findChild<QLineEdit*>();
  edit->setText("sesame");
  EXPECT_NE(edit->displayText(), "sesame");
  findButton(&form, "OK")->click();
  EXPECT_TRUE(comesTrue([] { return ReadMasterPassword() == "sesame"; }));
  window->close();
  // The run may have reached another question by now, so a dialog counts as well as a hidden
  // window.
  EXPECT_TRUE(comesTrue([&] { return window->isHidden() || QApplication::activeModalWidget(); }));
}

TEST_F(UpdateWindowTest, TheProgramKilledOverItsCopyLeavesTheOldDatabaseAndTheNextRunFinishes) {
  // The many rows make the copy last long enough to be caught halfway. GONE is a column the new
  // structure lacks, so it tells the old database from the new one.
  sql({R"(INSERT INTO ALARM (SYSTEMNO, ALARMNUMBER, ALARMDETAILS) WITH RECURSIVE N(I) AS
          (SELECT 1 UNION ALL SELECT I + 1 FROM N WHERE I < 100000) SELECT 1, -I, HEX(ZEROBLOB(40)) FROM N)",
       "ALTER TABLE ALARM ADD COLUMN GONE TEXT"});
  BuiltProgram program("dbupgrader", {"SINGLE_USER"});
  // Bytes in the .new file mean that the copy has begun; the second condition ends the wait if the
  // program was faster.
  ASSERT_TRUE(comesTrue([&] { return QFileInfo(site.database + ".new").size() > 0 || program.hasEnded(); }));
  program.killAndWait();
  EXPECT_THAT(answer("SELECT COUNT(*) FROM ALARM"), ElementsAre("100000"));
  // The kill may come before or after the exchange of the files. Either is right, as long as the
  // version and the column agree.
  EXPECT_EQ(isUpdated(), answer("SELECT 1 FROM pragma_table_info('ALARM') WHERE name = 'GONE'").isEmpty());

  EXPECT_EQ(BuiltProgram("dbupgrader", {"SINGLE_USER"}).awaitExitCode(), 0);
  EXPECT_TRUE(isUpdated());
  EXPECT_THAT(answer("SELECT COUNT(*) FROM ALARM"), ElementsAre("100000"));
  EXPECT_THAT(QDir(folder.path()).entryList({"*.new*"}), IsEmpty());
}

}  // namespace
