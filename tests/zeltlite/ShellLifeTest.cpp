/*
 * Drives the main window from the first log-on to its end and checks what an operator sees on the
 * way. A test puts rows into the database, calls open() or start(), and then presses keys,
 * triggers menu items or raises alarms. Many effects come later through the event loop, so the
 * tests wait for them with comesTrue instead of looking at once. Answers for message boxes go into
 * boxes.answers before the step that brings the box, and the texts shown gather in boxes.texts
 * until takeTexts() empties it.
 */
#include <gmock/gmock.h>

#include <QAbstractItemView>
#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QLabel>
#include <QListWidget>
#include <QMenu>
#include <QPlainTextEdit>
#include <QProgressBar>
#include <QPushButton>
#include <QScopeGuard>
#include <QScrollBar>
#include <QSemaphore>
#include <QSignalSpy>
#include <QTreeWidget>

#include "core/site/Marks.h"
#include "core/work/transfers/LostTimedCommands.h"
#include "machine/DatabaseAliases.h"
#include "machine/programs/InstanceLock.h"
#include "machine/programs/Programs.h"
#include "machine/programs/WindowMessages.h"
#include "reports/windows/Delivery.h"
#include "support/AsRead.h"
#include "support/FindButton.h"
#include "support/RemoveAlias.h"
#include "support/TestServer.h"
#include "windows/dialogs/TMessageForm.h"
#include "windows/lists/RowTable.h"
#include "zeltlite/ShellFixture.h"
#include "zeltlite/editors/site/ModemConsole.h"
#include "zeltlite/editors/site/TSysOp.h"
#include "zeltlite/shell/UsbPanelLink.h"
#include "zeltlite/shell/dialogs/TFailDialog.h"
#include "zeltlite/shell/notices/AlarmNotice.h"
#include "zeltlite/shell/operators/OperatorLogin.h"

namespace {

using testing::ElementsAre;

struct ShellLifeTest : ShellFixture {
  ShellLifeTest() {
    windows.add({.key = "TE_UserFrm", .create = [](Workspace&) { return new Unsaved; }});
  }
  // The warning label is there only while there is something to warn of, so its presence is the
  // answer. The login has to be up, as the dialog is used without a check for null.
  static bool loginWarns() { return loginDialog()->findChild<QLabel*>("warning") != nullptr; }
};

// With no operator in the table the start asks for a new password twice. The pair "hill" and
// "mill" is refused and both fields have to be typed again; the pair "hill" and "hill" creates the
// master operator, and the usual login follows.
TEST_F(ShellLifeTest, FirstStartMakesTheMasterOperatorAndFillsInHisName) {
  start();
  ASSERT_TRUE(comesTrue([] { return qApp->focusWidget() && qApp->focusWidget()->objectName() == "EPassword"; }));
  type("hill");
  press(Qt::Key_Tab);
  type("mill");
  press(Qt::Key_Return);
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Operator Password confirmation is incorrect"));
  type("hill");  // not behind the old one, which nobody can read
  press(Qt::Key_Tab);
  type("hill");
  press(Qt::Key_Return);

  ASSERT_TRUE(loginDialog());
  EXPECT_EQ(loginDialog()->name(), "PELAR MASTER");
  // The name is filled in already, so the keyboard is expected in the password field and the first
  // keys typed are the password.
  type("hill");
  press(Qt::Key_Return);
  ASSERT_TRUE(QTest::qWaitForWindowActive(form.get()));
  EXPECT_TRUE(form->allowed("Securitypasswords1"));
  EXPECT_EQ(database->rows("ALUMENU1", {}).size(), 174u);
  EXPECT_EQ(newestEvent(), "OPERATOR: PELAR MASTER, Logged onto PC");
}

TEST_F(ShellLifeTest, WrongPasswordAsksAgainAndCancelEnds) {
  addGuard();
  start();
  logOn("guard", "wrong");
  ASSERT_TRUE(loginDialog());
  EXPECT_EQ(loginDialog()->name(), "GUARD");
  EXPECT_TRUE(loginDialog()->findChild<QLabel*>("refusal"));
  EXPECT_FALSE(form->isVisible());
  EXPECT_FALSE(hasClosed);
  // Nobody has logged on since the start and no system is being watched, so Escape may end the
  // program. After a log-off, or while a system is watched from the start, the same key only
  // brings the login back.
  press(Qt::Key_Escape);
  EXPECT_TRUE(hasClosed);
}

TEST_F(ShellLifeTest, TheLoginTellsWhetherTheDrovanteersAreWatched) {
  addSystem(1, true);
  addGuard();
  start();
  ASSERT_TRUE(loginDialog());
  // At the first login system 1 is live but its communications wait for the log-on, hence the
  // warning. A log-off by Ctrl+L leaves them running, so the second login has nothing to warn of.
  EXPECT_TRUE(loginWarns());
  logOn();
  ASSERT_TRUE(QTest::qWaitForWindowActive(form.get()));
  QTest::keyClick(form.get(), Qt::Key_L, Qt::ControlModifier);
  ASSERT_TRUE(loginDialog());
  EXPECT_FALSE(loginWarns()) << "they still are";
}

TEST_F(ShellLifeTest, WithPollBeforeLoginTheSiteIsWatchedBeforeSomebodyIsThere) {
  addSystem(1, true);
  database->insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 2}});
  // Saved before open(), because the window reads its preferences when it starts. From here on the
  // communications start without waiting for a log-on.
  TMorvaPreferences{.LogoutAtStartup = true}.Save(*database);
  open();
  form->site().queue.AddCommand({.request = RequestType::Open, .record = RecordType::Door, .panel = 2, .first = 7});
  form->site().queue.AddCommand({.request = RequestType::Download, .record = RecordType::Area, .panel = 2});
  // Gives the request that would go to panel 2 of system 1 now. Upload stands for an empty queue,
  // which works because neither of the queued commands is an upload.
  const auto next = [this] {
    const auto command = form->site().queue.next(1, {2}, QDateTime::currentDateTime());
    return command ? command->request : RequestType::Upload;
  };
  noteRestore(*database);

  // Two starts without a log-on show that a mere start uses up neither the mark of the restore nor
  // the hold on the control commands. told is cleared in each round, so it has to be exactly
  // "start 1" again.
  for (int starts = 0; starts < 2; ++starts) {
    form.reset();
    told.clear();
    start();
    EXPECT_TRUE(comesTrue([this] { return told == QStringList{"start 1"}; }));
    EXPECT_TRUE(isJustRestored(*database)) << "nobody may be an operator in it";
    EXPECT_EQ(next(), RequestType::Download) << "the door would open now";
    EXPECT_EQ(form->site().queue.takeControls(1, 2).size(), 0u) << "as when the panel is silent";
  }
  ASSERT_TRUE(loginDialog());
  EXPECT_FALSE(loginWarns());
  press(Qt::Key_Escape);
  ASSERT_TRUE(loginDialog()) << "that would end the watch";
  form->site().events.AddInternalAlarm("Smoke");
  EXPECT_TRUE(comesTrue(loginWarns));
  EXPECT_THAT(boxes.texts, ElementsAre());

  // The Yes is for the question about the control commands that were held back. Only after it does
  // the door command come out of the queue, and the log-on is also what ends the state after a
  // restore. The communications go on without a second start.
  boxes.answers = {QMessageBox::Yes};
  logOn();
  EXPECT_TRUE(comesTrue([&] { return next() == RequestType::Open; }));
  EXPECT_FALSE(isJustRestored(*database));
  EXPECT_TRUE(form->find("TAlarmDlg"));
  EXPECT_THAT(told, ElementsAre("start 1"));
}

TEST_F(ShellLifeTest, TheLoginSaysWhatTheRedNoticesSay) {
  addSystem(1, true);
  open();
  item("Logout1").trigger();
  ASSERT_TRUE(loginDialog());
  // Compares the whole text of the label, so a notice that is left over or in the wrong order
  // fails as well. With two notices the save error comes first and the port fault follows on a
  // line of its own.
  const auto says = [](const char* text) {
    const auto* warning = loginDialog()->findChild<QLabel*>("warning");
    return warning && warning->text() == text;
  };
  form->showSaveError("The disk is full");
  EXPECT_TRUE(says("The disk is full"));
  form->setPortLamp(3, PortLamp::Fault);
  EXPECT_TRUE(says("The disk is full\nFault on port 3")) << "nobody sees its lamp";
  // An empty text takes the save error back, and an open port takes back its fault. The warning
  // label has to vanish with the last of them.
  form->showSaveError({});
  form->setPortLamp(3, PortLamp::Open);
  EXPECT_FALSE(loginWarns());
  // Written through a database object of its own, so the window has to notice the change by
  // itself.
  TMyDatabase(database.alias()).update("ALRMSYS", {1}, {{"IGNOREEVENTS", true}});
  EXPECT_TRUE(comesTrue(loginWarns));
}

TEST_F(ShellLifeTest, TheLoginTellsOfAlarmsAndFailedCommandsAfterALogOff) {
  open();
  QTest::keyClick(form.get(), Qt::Key_L, Qt::ControlModifier);
  ASSERT_TRUE(loginDialog());
  // The name is typed in two parts with the alarm in between. "gu" and "est" must still make
  // GUEST, so the warning may neither empty the field nor take the keyboard from it.
  type("gu");
  form->site().events.AddInternalAlarm("Smoke");
  EXPECT_TRUE(comesTrue(loginWarns));
  type("est");
  EXPECT_EQ(loginDialog()->name(), "GUEST");
  press(Qt::Key_Return);
  ASSERT_TRUE(loginDialog());
  EXPECT_TRUE(loginWarns()) << "also after a wrong name";
  PendingAlarms& alarms = form->site().alarms;
  alarms.acknowledge({alarms.newest()}, false);  // as another workplace does
  EXPECT_FALSE(loginWarns());
  form->AddFailedCommand("Area Arm");
  EXPECT_TRUE(loginWarns()) << "whoever armed the area is about to go home";
}

TEST_F(ShellLifeTest, LogOffAsksForUnsavedWorkFirst) {
  // Holding this lock makes the test look like the running maintenance program. The signal asked()
  // then shows that the log-off has told that program to put its window away.
  const InstanceLock keeper(kKeeperRuns);
  QSignalSpy putAway(&keeper, &InstanceLock::asked);
  open();
  form->open("TE_UserFrm");
  type("new");
  // In the stacking order of QMdiArea the last window is the topmost one.
  const auto isInFront = [&] {
    return form->findChild<QMdiArea*>()->subWindowList(QMdiArea::StackingOrder).back()->widget() ==
           form->find("TE_UserFrm");
  };
  // A second window goes on top, so that the editor with unsaved work is hidden when the log-off
  // comes. The log-off then has to bring it to the front before it asks.
  form->open("TE_SystemFrm");
  EXPECT_FALSE(isInFront());
  // A No calls the whole log-off back: the window stays, the keyboard returns to the editor and no
  // log-off event is written. The newest event is therefore still that of the log-on.
  boxes.answers = {QMessageBox::No};
  boxes.meanwhile = [&] { EXPECT_TRUE(isInFront()) << "The operator would take it for a question about another one"; };
  press(Qt::Key_L, Qt::ControlModifier);
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Discard?"));
  EXPECT_TRUE(form->isVisible());
  EXPECT_EQ(keyboard(), form->find("TE_UserFrm"));
  EXPECT_EQ(newestEvent(), "OPERATOR: GUARD, Logged onto PC");

  boxes.answers = {QMessageBox::Yes};
  press(Qt::Key_L, Qt::ControlModifier);
  EXPECT_FALSE(form->isVisible());
  EXPECT_EQ(newestEvent(), "OPERATOR: GUARD, Logged off PC");
  EXPECT_TRUE(comesTrue([&] { return putAway.size() == 1; })) << "the maintenance window that he has left open";
  ASSERT_TRUE(loginDialog());
  press(Qt::Key_Escape);
  EXPECT_TRUE(loginDialog()) << "after a log-off nobody gets past the login";
  logOn();
  ASSERT_TRUE(QTest::qWaitForWindowActive(form.get()));
  EXPECT_FALSE(form->find("TE_UserFrm"));
}

TEST_F(ShellLifeTest, ALogOffThatCantBeStoredIsNoNewsForTheNextOperator) {
  if (database.alias().engine != DatabaseAlias::Engine::SQLite) GTEST_SKIP() << "The trigger is SQLite's";
  open();
  // The trigger makes each insert into ALARM fail, so the event of the log-off can't be written.
  database->execute("ALARM",
                    R"(CREATE TRIGGER "FULL" BEFORE INSERT ON "ALARM" BEGIN SELECT RAISE(ABORT, 'full'); END)");
  QTest::keyClick(form.get(), Qt::Key_L, Qt::ControlModifier);
  ASSERT_TRUE(loginDialog());
  // The trigger has to go before the log-on, which writes an event too. A box that appears now
  // could only be a late one about the log-off.
  database->execute("ALARM", R"(DROP TRIGGER "FULL")");
  logOn();
  ASSERT_TRUE(QTest::qWaitForWindowActive(form.get()));
  EXPECT_THAT(boxes.takeTexts(), ElementsAre());
}

// The database and the login are created while the server still runs, and only then is it stopped.
// The dialog has to come up without an answer from the server.
TEST(OperatorLoginTest, AsksAlsoWhileTheServerIsAway) {
  TestServer server;
  TMyDatabase database(server.alias());
  OperatorLogin login(database);
  server.stop();
  login.start(false);
  EXPECT_TRUE(ShellFixture::loginDialog());
}

TEST_F(ShellLifeTest, AHistoryWindowHoldsTheExitBackUntilItIsClosed) {
  if (database.alias().engine != DatabaseAlias::Engine::SQLite) GTEST_SKIP() << "Two programs need a server";
  // The history window is a program of its own and can't be handed the database object of the
  // test. The alias is stored for the time of the test and removed on its last line.
  storeAlias(kSingleUserAlias, database.alias());
  addSystem(1, true);
  open();
  WindowMessages messages;
  qint64 history = 0;
  // The history program sends its window handle. A value other than 0 therefore means that it is
  // up, which is why history is set back to 0 before each further start.
  QObject::connect(&messages, &WindowMessages::received, [&](qint64, qint64, qint64 handle) { history = handle; });
  item("Custom1").trigger();
  ASSERT_TRUE(comesTrue([&] { return history != 0; }));
  // Waits until no modal box is left before it takes the texts, so that the next call sees only
  // its own.
  const auto toldOnClosing = [&] {
    form->close();
    EXPECT_TRUE(comesTrue([] { return !qApp->activeModalWidget(); }));
    return boxes.takeTexts();
  };
  form->activateWindow();
  ASSERT_TRUE(QTest::qWaitForWindowActive(form.get()));
  EXPECT_THAT(toldOnClosing(), ElementsAre("History query still in progress"));
  EXPECT_TRUE(comesTrue([] { return !QApplication::activeWindow(); })) << "it comes to the front";
  // Posting this to the handle ends the history program, and the line below waits until its
  // process is gone. Only then does closing lead to the usual question instead of the refusal.
  WindowMessages::post(history, 1379, 0, 1770);
  ASSERT_TRUE(comesTrue([] { return !isStartedProgramRunning("histview"); }));
  EXPECT_THAT(toldOnClosing(), ElementsAre("Are you sure you want to quit?"));

  // The second and third start check the two other ways to the end: a log-off and the end of the
  // session both have to take the history program along, without anybody closing it.
  history = 0;
  item("Custom1").trigger();
  ASSERT_TRUE(comesTrue([&] { return history != 0; }));
  item("Logout1").trigger();
  EXPECT_TRUE(comesTrue([] { return !isStartedProgramRunning("histview"); })) << "it ends at log-off";

  history = 0;
  logOn();
  ASSERT_TRUE(comesTrue([&] { return item("Custom1").isEnabled(); }));
  item("Custom1").trigger();
  ASSERT_TRUE(comesTrue([&] { return history != 0; }));
  form->endSession();
  EXPECT_TRUE(comesTrue([] { return !isStartedProgramRunning("histview"); })) << "and when Morva is told to end";
  removeAlias(kSingleUserAlias);
}

TEST_F(ShellLifeTest, ClosingNeedsTheRightAndAYes) {
  addSystem(1, true);
  addGuard();
  // The right is taken away before the log-on. To give it back, the test changes the row and then
  // logs off and on again, so that the window works with the new rights.
  forbid("FileExitItem");
  open();
  boxes.answers = {QMessageBox::Ok};
  form->close();
  EXPECT_TRUE(comesTrue([] { return !qApp->activeModalWidget(); }));
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Permission to exit Morva denied!"));

  database->update("ALUMENU", {kGuard, MainMenu::instance().find("FileExitItem")->cmd}, {{"ENABLED", true}});
  item("Logout1").trigger();
  logOn();
  ASSERT_TRUE(QTest::qWaitForWindowActive(form.get()));
  // Two answers for two attempts: the No leaves the window open, the Yes closes it. Only the
  // second attempt may stop the communications and write the event of the log-off.
  boxes.answers = {QMessageBox::No, QMessageBox::Yes};
  item("FileExitItem").trigger();
  EXPECT_TRUE(comesTrue([] { return !qApp->activeModalWidget(); }));
  EXPECT_FALSE(hasClosed);
  item("FileExitItem").trigger();
  EXPECT_TRUE(comesTrue([this] { return hasClosed; }));
  EXPECT_EQ(newestEvent(), "OPERATOR: GUARD, Logged off PC");
  EXPECT_THAT(told, ElementsAre("start 1", "stop"));
}

TEST_F(ShellLifeTest, WhoQuitsIsToldThatAReportIsStillBeingPrinted) {
  addSystem(1, true);
  open();
  const auto make = [](LongJob::Worker& worker, PageFile&) {
    // Nobody ever releases this semaphore, so each tryAcquire just waits 5 ms. The job goes on
    // until stopIfCancelled() ends it, and the report is therefore certainly unfinished when the
    // window is told to close.
    for (QSemaphore never;; never.tryAcquire(1, 5)) worker.stopIfCancelled();
  };
  // The window is the parent and so deletes the delivery.
  new Delivery({{.title = "Areas", .make = make}}, {}, PrinterSetup{"Office"}, form.get());
  form->close();
  EXPECT_TRUE(comesTrue([] { return !qApp->activeModalWidget(); }));
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("A report is still being printed.\n\nAre you sure you want to quit?"));
}

TEST_F(ShellLifeTest, ControlCommandsThatStillWaitAtTheEndAreCarriedOutLaterOnlyWhenSomebodyWantsIt) {
  addSystem(1, true);
  database->insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 2}});
  open();
  // One control command and one download wait, but the question speaks of 1: a download can safely
  // be sent late, while arming an area late may surprise somebody.
  form->site().queue.AddCommands(
      {{.request = RequestType::Arm, .record = RecordType::Area, .panel = 2, .first = 7},
       {.request = RequestType::Download, .record = RecordType::Area, .panel = 2, .first = 7}});
  const auto questionAtTheEnd = [this] {
    form->close();
    EXPECT_TRUE(comesTrue([] { return !qApp->activeModalWidget(); }));
    return boxes.takeTexts().join("").toStdString();
  };
  EXPECT_THAT(questionAtTheEnd(), testing::StartsWith("Control commands are waiting: 1."));
  // A deletion that a panel hasn't received yet means that the user can still get in there, so
  // this text takes the place of the count.
  form->site().queue.AddCommand(
      {.request = RequestType::Delete, .record = RecordType::User, .panel = 2, .first = 3, .last = 3});
  EXPECT_THAT(questionAtTheEnd(), testing::StartsWith("Some panels may still let in people"));
  // Takes the deletion of the user out again. The Arm and the Download stay for the checks that
  // follow.
  database->execute("CMDQUE", R"(DELETE FROM "CMDQUE" WHERE "DEVTYPE" = 10)");

  const auto restart = [this] {
    form.reset();
    open();
  };
  const auto restartAfterCrashElsewhere = [&] {  // on a server: at first that program seems to run
    form.reset();
    Marks(*database, {"GATE", ""}).set("claim");
    database->update("MAINTENANCE", {"claim", "-"}, {{"BEAT", 5}});
    open();
    EXPECT_FALSE(form->lineRefusal().isEmpty());
  };
  // Goes to system 2 and back to 1. LIVESYSTEM is cleared everywhere before it is set for one
  // system, so two systems are never live together.
  const auto useAnotherSystem = [this] {
    for (const int system : {2, 1}) {
      database->execute("ALRMSYS", R"(UPDATE "ALRMSYS" SET "LIVESYSTEM" = 'F')");
      database->update("ALRMSYS", {system}, {{"LIVESYSTEM", true}});
      form->ChangeSystem(system);
    }
  };
  addSystem(2, false);
  // Runs a pause, after which the window has to ask about the Arm that is still waiting. With Yes
  // both rows stay in CMDQUE, the Arm and the Download; with No the Arm goes and 1 row is left.
  // The front row has DEVSTRTNO 7 in both cases, because both commands were queued with first = 7.
  const auto isAskedAfter = [&](const std::function<void()>& pause, QMessageBox::StandardButton answer) {
    // The answer is laid ready before the pause, since the box may come up while the pause is
    // still running.
    boxes.answers = {answer};
    pause();
    EXPECT_TRUE(comesTrue([&] { return !boxes.texts.isEmpty() && !qApp->activeModalWidget(); }));
    EXPECT_THAT(boxes.takeTexts().join("").toStdString(), testing::HasSubstr("not carried out: 1."));
    const Rows waiting = database->rows("CMDQUE", {1});
    EXPECT_EQ(waiting.size(), answer == QMessageBox::Yes ? 2u : 1u);
    EXPECT_EQ(waiting.front().integer("DEVSTRTNO"), 7);
  };
  isAskedAfter(restartAfterCrashElsewhere, QMessageBox::Yes);
  isAskedAfter(restart, QMessageBox::Yes);
  // The No has to come last of the three, because it removes the Arm that the other two need. The
  // Arm is queued anew below.
  isAskedAfter(useAnotherSystem, QMessageBox::No);

  form->site().queue.AddCommand({.request = RequestType::Arm, .record = RecordType::Area, .panel = 2, .first = 7});
  form.reset();
  // Without the right to Area1 this operator can't agree to an Arm. He is only told about it, and
  // the command waits on until an operator with the right logs on.
  forbid("Area1");
  boxes.answers = {QMessageBox::Yes};
  open();
  EXPECT_TRUE(comesTrue([&] { return !boxes.texts.isEmpty() && !qApp->activeModalWidget(); }));
  EXPECT_THAT(boxes.takeTexts().join("").toStdString(), testing::EndsWith("for Drovanteer 2."));
  EXPECT_EQ(form->site().queue.count(1), 1) << "it waits for somebody who may give it";
  database->execute("ALUMENU", R"(UPDATE "ALUMENU" SET "ENABLED" = 'T')");
  const auto nextOperator = [this] {
    item("Logout1").trigger();
    logOn();
  };
  isAskedAfter(nextOperator, QMessageBox::Yes);
}

TEST_F(ShellLifeTest, AnswerCountsOnceAlsoWhenItClosesAllWindows) {
  open();
  QList<bool> answered;
  const auto close = [&](bool yes) {
    answered += yes;
    // This closes the question's own box while its answer is being handled. Closing must not count
    // as a second answer, so answered may hold one value only, and the box "next" that is opened
    // afterwards has to survive.
    form->CloseAllChildWindows(nullptr);
    if (yes) form->showError("next");
  };
  boxes.answers = {QMessageBox::Yes, QMessageBox::Ok};
  form->ask("All?", close);
  EXPECT_TRUE(comesTrue([this] { return boxes.texts.size() == 2; }));
  EXPECT_THAT(boxes.texts, ElementsAre("All?", "next"));
  EXPECT_THAT(answered, ElementsAre(true));
}

TEST_F(ShellLifeTest, NewsWaitsForAnOperator) {
  open();
  item("Logout1").trigger();
  ASSERT_TRUE(loginDialog());
  QStringList answers;
  // All three pieces of news come while only the login is up. The wait gives their windows time to
  // appear, and the loop then looks for any visible window besides the login.
  form->ask("Synchronise?", [&](bool yes) { answers += yes ? "yes" : "no"; });
  form->AddFailedCommand("Unlock the vault");
  form->ShowMessageWindow("Disk full");
  QTest::qWait(100);
  for (const QWidget* window : qApp->topLevelWidgets())
    EXPECT_TRUE(!window->isVisible() || window == loginDialog()) << window->windowTitle().toStdString();

  boxes.answers = {QMessageBox::Yes};
  logOn();
  EXPECT_TRUE(comesTrue([&] { return answers.size() == 1; }));
  EXPECT_THAT(answers, ElementsAre("yes"));
  const auto* failures = form->findChild<TFailDialog*>();
  EXPECT_TRUE(failures->isVisible());
  EXPECT_FALSE(failures->geometry().intersects(form->findChild<TMessageForm*>()->geometry()));  // which may tell why
}

// A busy or full database, here one that refuses to write, or misses a table.
TEST_F(ShellLifeTest, DatabaseErrorsKeepNobodyOut) {
  addGuard();
  // Without this table the rights of the operator can't be read. He gets an error and then the
  // login again, rather than a window without rights or no way in at all.
  database->execute("ALUMENU", R"(ALTER TABLE "ALUMENU" RENAME TO "AWAY")");
  boxes.answers = {QMessageBox::Ok};
  start();
  logOn();
  // The texts are not taken in this test, so the sizes count all boxes so far: 1 after the failed
  // rights, 2 after the event, 3 after the change of system and 4 after the close.
  EXPECT_TRUE(comesTrue([this] { return boxes.texts.size() == 1; }));
  ASSERT_TRUE(loginDialog());

  database->execute("ALUMENU", R"(ALTER TABLE "AWAY" RENAME TO "ALUMENU")");
  // Now only the event of the log-on can't be stored. That is worth a box, but the operator still
  // gets in.
  database->execute("ALARM",
                    R"(CREATE TRIGGER "FULL" BEFORE INSERT ON "ALARM" BEGIN SELECT RAISE(ABORT, 'full'); END)");
  boxes.answers = {QMessageBox::Ok};
  logOn();
  EXPECT_TRUE(comesTrue([this] { return form->isVisible() && boxes.texts.size() == 2; }));

  addSystem(2, true);
  // The change to system 2 can't be saved in CONFIG, yet its communications have to start all the
  // same.
  database->execute("CONFIG",
                    R"(CREATE TRIGGER "FULL2" BEFORE INSERT ON "CONFIG" BEGIN SELECT RAISE(ABORT, 'full'); END)");
  boxes.answers = {QMessageBox::Ok};
  form->ChangeSystem(2);
  ASSERT_TRUE(comesTrue([this] { return boxes.texts.size() == 3; }));
  EXPECT_EQ(boxes.texts.last(), "Unable to save data to table. full");
  EXPECT_THAT(told, ElementsAre("start 2"));

  {
    Transaction undone(form->site().database);
    form->site().queue.AddCommand({.request = RequestType::Arm, .record = RecordType::Area, .panel = 1, .first = 1});
  }
  // With the table away the waiting commands can't be read when the window closes. The question
  // has to come nevertheless, or nobody could quit.
  database->execute("CMDQUE", R"(ALTER TABLE "CMDQUE" RENAME TO "AWAY")");
  form->close();
  EXPECT_TRUE(comesTrue([this] { return boxes.texts.size() == 4; }));
  EXPECT_TRUE(boxes.texts.last().startsWith("Are you sure you want to quit?")) << boxes.texts.last().toStdString();
  database->execute("CMDQUE", R"(ALTER TABLE "AWAY" RENAME TO "CMDQUE")");

  item("Logout1").trigger();
  EXPECT_TRUE(loginDialog());
}

TEST_F(ShellLifeTest, TheStripShowsTheQueueOfTheSystemThatIsOpen) {
  addSystem(1, false);
  addSystem(2, false);
  open();
  for (const int area : {1, 2, 3})
    form->site().queue.AddCommand({.request = RequestType::Arm,
                                   .record = RecordType::Area,
                                   .panel = 1,
                                   .first = area,
                                   .last = area,
                                   .description = "Arm"});
  // Waits until both the gauge and the label show the given text. The label's text ends with a
  // space, which belongs to the comparison.
  const auto shows = [this](const QString& gauge, const QString& label) {
    return comesTrue([&] {
      return form->findChild<QProgressBar*>("gCmdQueStatus")->text() == gauge &&
             form->findChild<QLabel*>("lCommand")->text() == label;
    });
  };
  ASSERT_TRUE(shows("3 waiting", "Waiting : Arm from Drova (1) "));
  // System 2 has no commands, so both texts have to become empty. Going back to 1 shows that its
  // three commands were only out of sight.
  form->ChangeSystem(2);
  EXPECT_TRUE(shows("", ""));
  form->ChangeSystem(1);
  EXPECT_TRUE(shows("3 waiting", "Waiting : Arm from Drova (1) "));
}

TEST_F(ShellLifeTest, AnEditorOpenedWhileTheLinesOfTheLastSystemCloseShowsTheNewOne) {
  for (const int system : {1, 2}) {
    addSystem(system, system == 1);
    database->insert("PORTS", {{"SYSTEMNO", system}, {"DEVICENO", 1}, {"DESCRIPTION", QString("Way %1").arg(system)}});
  }
  open();
  // With this delay the stop of system 1 reports back only after 100 ms, so the menu item is
  // triggered in the middle of the change. The cast holds because start() creates these
  // communications.
  static_cast<ToldCommunications&>(form->communications()).closing = std::chrono::milliseconds(100);
  form->ChangeSystem(2);
  item("Ports1").trigger();
  // The editor must not show the port of system 1, which has the same number. The descriptions
  // "Way 1" and "Way 2" tell them apart.
  ASSERT_TRUE(comesTrue([this] { return form->find("TE_PortFrm"); }));
  EXPECT_THAT(form->find("TE_PortFrm")->windowTitle().toStdString(), testing::HasSubstr("(Way 2)"));
}

TEST_F(ShellLifeTest, EndOfTheSessionAsksNothing) {
  open();
  // The typed text would bring up "Discard?" on a log-off or a close. At the end of the session it
  // is given up without a question, but the event of the log-off is still written.
  form->open("TE_UserFrm");
  type("new");
  form->endSession();
  EXPECT_TRUE(hasClosed);
  EXPECT_TRUE(boxes.texts.isEmpty());
  EXPECT_EQ(newestEvent(), "OPERATOR: GUARD, Logged off PC");
}

// The dialogs of such work stand on the stack, and are children of the main window.
TEST_F(ShellLifeTest, EndOfTheSessionEndsRunningWorkBeforeTheWindowGoes) {
  addSystem(1, true);
  addSystem(2, false);
  open();
  TMyDatabase other(database->alias());
  other.StartTrans();  // so small a copy could else be over before the session ends
  // The timer fires inside the event loop that CopySystem runs while it waits. The rollback lets
  // the copy go on, and endSession() then has to cancel it. The window may not close yet, since
  // CopySystem is still on the stack and uses it as the parent of its dialog.
  QTimer::singleShot(0, form.get(), [&] {
    other.RollbackTrans();
    form->endSession();
    EXPECT_FALSE(hasClosed);
  });
  // False means that the copy was broken off. The window closes only after the call has returned
  // and the event loop runs again.
  EXPECT_FALSE(TSysOp::CopySystem(form->site(), 2, 3, "Copy", form.get()));
  EXPECT_FALSE(hasClosed);
  EXPECT_TRUE(comesTrue([this] { return hasClosed; }));
  EXPECT_TRUE(boxes.texts.isEmpty());
}

TEST_F(ShellLifeTest, AnOpenMenuDoesNotHoldTheEndOfTheSessionBack) {
  open();
  QMenu menu;
  menu.addAction("Door");
  // exec() blocks until the menu is gone, so the end of the session has to come from a timer that
  // runs inside it.
  QTimer::singleShot(0, form.get(), [&] {
    form->endSession();
    EXPECT_FALSE(menu.isVisible());
    // Does nothing if endSession() has closed the menu. If it hasn't, this lets exec() return, so
    // the test fails instead of hanging.
    menu.close();
  });
  menu.exec(form->geometry().center());
  EXPECT_TRUE(comesTrue([this] { return hasClosed; }));
}

// As a bulk save does, which writes through its editor.
TEST_F(ShellLifeTest, WindowsStayWhileADialogGoesOnWorking) {
  struct Working : QDialog {
    using QDialog::QDialog;
    // A dialog that ignores reject() can't be sent away with Escape or its close button. It stands
    // for work that still needs the windows, so CloseAllChildWindows has to return false and leave
    // them open until accept() ends the dialog.
    void reject() override {}
  };
  open();
  form->open("TE_UserFrm");
  Working dialog(form.get());
  dialog.open();
  EXPECT_FALSE(form->CloseAllChildWindows(nullptr));
  EXPECT_TRUE(form->find("TE_UserFrm"));
  dialog.accept();
  EXPECT_TRUE(form->CloseAllChildWindows(nullptr));
}

TEST_F(ShellLifeTest, TimedCommandsAreQueuedAgainAfterARestore) {
  markTimedCommandsLost(*database, QDateTime::currentDateTime());
  open();
  EXPECT_TRUE(comesTrue([&] { return !timedCommandsLostSince(*database, 1); }));
}

TEST_F(ShellLifeTest, DefaultSystemThatIsGoneGivesWayToTheLiveOne) {
  addSystem(2, false);
  addSystem(3, true);
  // There is no system 9, so the preference can't be followed. System 3 is taken because it is
  // live, although 2 comes first.
  TMorvaPreferences{.DefaultSystem = 9}.Save(*database);
  open();
  EXPECT_THAT(told, ElementsAre("start 3"));
}

TEST_F(ShellLifeTest, PreferencesRefuseWhatWouldSwitchAGuardOff) {
  addSystem(1, true);
  open();
  QWidget* dialog = form->open("TPreferencesForm");
  // Each value is refused for its own reason: "10%" and "one" are no plain numbers, -1 and 100 are
  // out of range for the disk, and there is no system 9.
  const std::pair<const char*, const char*> cases[] = {
      {"DiskFree", "10%"}, {"DiskFree", "-1"}, {"DiskFree", "100"}, {"DefaultSystem", "9"}, {"DefaultSystem", "one"}};
  for (const auto& [key, typed] : cases) {
    auto* edit = dialog->findChild<QLineEdit*>(key);
    edit->setText(typed);
    boxes.answers = {QMessageBox::Ok};
    dialog->findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok)->click();
    ASSERT_EQ(boxes.takeTexts().size(), 1) << typed;
    EXPECT_TRUE(edit->isVisible()) << typed;
    // A 1 is accepted in both fields, so the next case can fail only because of its own value.
    edit->setText("1");
  }
  auto* edit = dialog->findChild<QLineEdit*>("DefaultSystem");
  // The field holds "1" from the loop. The click has to select it, so that the typed 0 replaces
  // it; otherwise the text would be "10" or "01".
  QTest::mouseClick(edit, Qt::LeftButton, {}, {4, 8});
  type("0");
  EXPECT_EQ(edit->text(), "0");
}

TEST_F(ShellLifeTest, GreenLampsHideNoSystemThatIgnoresItsEvents) {
  addSystem(1, true);
  open();
  auto* notice = form->findChild<QLabel*>("noAlarms");
  EXPECT_FALSE(notice->isVisible());
  // The first click turns the check mark on and the second turns it off again. Each is saved with
  // F3, and the notice has to follow in both directions.
  for (const bool ignores : {true, false}) {
    form->open("TE_SystemFrm")->findChild<QCheckBox*>("IGNOREEVENTS")->click();
    press(Qt::Key_F3);
    EXPECT_TRUE(comesTrue([&] { return notice->isVisible() == ignores; }));
  }
}

TEST_F(ShellLifeTest, GreenLampsHideNoModemThatAnswersNobody) {
  addSystem(1, true);
  open();
  auto& communications = static_cast<ToldCommunications&>(form->communications());
  communications.panels = {{.port = 4, .panel = 1, .mode = 2}};
  for (const bool answers : {false, true}) {
    // The modem that doesn't answer comes first, so the notice has to appear and then vanish
    // again. refresh.Send() makes the window look at the communications once more.
    communications.modem = {.answersCalls = answers};
    form->site().refresh.Send();
    EXPECT_TRUE(comesTrue([&] { return form->findChild<QLabel*>("noAlarms")->isVisible() != answers; })) << answers;
  }
}

TEST_F(ShellLifeTest, SaysThatNobodyWatchesTheActiveSystem) {
  addSystem(1, false);
  addSystem(2, true);
  TMorvaPreferences preferences;
  // The window opens system 1 although system 2 is the live one. Its communications are therefore
  // not started and told stays empty.
  preferences.DefaultSystem = 1;
  preferences.Save(*database);
  open();
  auto* notice = form->findChild<QLabel*>("noAlarms");
  ASSERT_TRUE(comesTrue([&] { return notice->isVisible(); }));
  EXPECT_EQ(notice->text(), "System 2 is active, but not open: nobody watches its Drovanteers.");
  EXPECT_EQ(told, QStringList());

  // Now no system is live. That needs no notice as long as the table has no Drovanteers; the row
  // added below is what brings the notice back, with the other wording.
  database->update("ALRMSYS", {2}, {{"LIVESYSTEM", false}});
  form->site().refresh.Send();
  EXPECT_TRUE(comesTrue([&] { return !notice->isVisible(); })) << "a site without Drovanteers";
  database->insert("DROVA", {{"SYSTEMNO", 2}, {"DROVANTEERNO", 1}});
  form->site().refresh.Send();
  ASSERT_TRUE(comesTrue([&] { return notice->isVisible(); }));
  EXPECT_EQ(notice->text(), "No system is active: nobody watches the Drovanteers.");
}

TEST_F(ShellLifeTest, SystemListSwitchesTheLiveSystem) {
  addSystem(1, true);
  addSystem(2, false);
  open();
  EXPECT_EQ(form->windowTitle(), "Morva - System 1 (Site 1) current State Active");
  auto* list = form->open("TSystemListFrm")->findChild<QTreeWidget*>();
  // Return on a row switches that system on or off. Row 0 is system 1 and row 1 is system 2.
  const auto activate = [list](int row) {
    list->setFocus();
    list->setCurrentItem(list->topLevelItem(row));
    press(Qt::Key_Return);
  };
  boxes.answers = {QMessageBox::Ok};
  activate(1);
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("You must deactivate system 1 first."));

  const auto isWatched = [this] { return database->find("ALRMSYS", {1})->boolean("LIVESYSTEM"); };
  boxes.answers = {QMessageBox::No};
  activate(0);
  EXPECT_TRUE(boxes.takeTexts().join("").contains("make system 1 inactive?"));
  EXPECT_TRUE(isWatched());
  form->open("TE_UserFrm");
  type("new");
  // Two questions follow each other: whether to make the system inactive, and whether to discard
  // the typed text. The No to the second has to stop the whole change, so the system stays live.
  boxes.answers = {QMessageBox::Yes, QMessageBox::No};
  activate(0);
  EXPECT_TRUE(isWatched()) << "the operator wanted to go on working";
  boxes.answers = {QMessageBox::Yes, QMessageBox::Yes};
  // Only once system 1 is inactive may system 2 be activated. told shows that order, with the stop
  // of 1 before the start of 2.
  activate(0);
  activate(1);
  EXPECT_EQ(form->windowTitle(), "Morva - System 2 (Site 2) current State Active");
  EXPECT_THAT(told, ElementsAre("start 1", "stop", "start 2"));
  EXPECT_TRUE(form->find("TSystemListFrm"));
  EXPECT_FALSE(form->find("TE_UserFrm"));
  TMorvaPreferences preferences;
  preferences.Load(*database);
  EXPECT_EQ(preferences.DefaultSystem, 2);
}

TEST_F(ShellLifeTest, TheSystemListKeepsItsSystemWhenOthersComeAndGo) {
  addSystem(2, false);
  addSystem(4, false);
  open();
  auto* list = form->open("TSystemListFrm")->findChild<QTreeWidget*>();
  list->setFocus();
  list->setCurrentItem(list->topLevelItem(1));
  // The new system takes row 1 and pushes system 4 down to row 2. The selection has to go with the
  // system and not stay with the row.
  addSystem(3, false);  // at another workplace
  form->site().refresh.Send();
  QApplication::processEvents();
  EXPECT_EQ(list->currentItem()->text(0), "4");
  // The selected system is gone when Return is pressed. The key must not fall on a neighbour, so
  // none of the systems that are left may be live.
  database->remove("ALRMSYS", {4});
  form->site().refresh.Send();
  QApplication::processEvents();
  press(Qt::Key_Return);
  for (const Row& system : database->rows("ALRMSYS")) EXPECT_FALSE(system.boolean("LIVESYSTEM"));
}

TEST_F(ShellLifeTest, WhatSomebodyTypesAnswersNoQuestionThatComesUp) {
  open();
  form->open("TE_UserFrm");
  // An optional, so that a question that was never answered differs from one answered with No.
  std::optional<bool> answer;
  boxes.meanwhile = typeOn;
  form->ask("Download all descriptions?", [&](bool yes) { answer = yes; });
  EXPECT_TRUE(comesTrue([&] { return answer.has_value(); }));
  EXPECT_EQ(answer, false);
}

// The alarm that it has acknowledged may have been the last one, and its window gone.
TEST_F(ShellLifeTest, AHeldAltKeyDoesNothingInTheNextWindow) {
  windows.add({.key = "TE_AreaFrm", .create = [](Workspace&) { return new QPushButton("&Access"); }});
  open();
  auto* access = static_cast<QPushButton*>(form->open("TE_AreaFrm"));
  ASSERT_EQ(keyboard(), access);
  // The last argument marks the key as a repeat, as when Alt+A has been held down since the window
  // before. It must not press the button, while the fresh key press after it does.
  QTest::simulateEvent(access, true, Qt::Key_A, Qt::AltModifier, "a", true);
  EXPECT_FALSE(access->isDown());
  press(Qt::Key_A, Qt::AltModifier);
  EXPECT_TRUE(access->isDown());
}

TEST_F(ShellLifeTest, ASecondPressDoesNothingInTheNextWindow) {
  windows.add({.key = "TE_AreaFrm", .create = [](Workspace&) { return new QPushButton("&Access"); }});
  open();
  auto* access = static_cast<QPushButton*>(form->open("TE_AreaFrm"));
  ASSERT_EQ(keyboard(), access);
  QPushButton closed("Ack");
  // This click goes to a button in another window. The double click that follows on access is then
  // its second half, and must not press a button that has only just come under the mouse.
  QTest::mouseClick(&closed, Qt::LeftButton);
  QTest::mouseDClick(access, Qt::LeftButton);
  EXPECT_FALSE(access->isDown());

  closed.winId();  // or no key would reach it the way that they come from the keyboard
  const auto send = [](QWidget& control, QEvent::Type type, int moment) {
    QKeyEvent key(type, Qt::Key_A, Qt::AltModifier);
    key.setTimestamp(moment);
    QApplication::sendEvent(control.window()->windowHandle(), &key);
  };
  const auto pressAgain = [this](int moment) {
    qt_sendShortcutOverrideEvent(form->windowHandle(), moment, Qt::Key_A, Qt::AltModifier);
  };
  // A held key may arrive as pairs of release and press instead of marked repeats. The press at
  // 9000 has the same time as the release and counts as held; the one at 9500 comes half a second
  // later and is a new press.
  send(*access, QEvent::KeyRelease, 9000);
  pressAgain(9000);
  EXPECT_FALSE(access->isDown()) << "a held key that Qt hasn't recognised";
  pressAgain(9500);
  EXPECT_TRUE(access->isDown());

  access->setDown(false);
  const auto pressSpaceAt = [access](int moment) {
    QKeyEvent key(QEvent::KeyPress, Qt::Key_Space, Qt::NoModifier);
    key.setTimestamp(quint64(moment));
    QApplication::sendEvent(access, &key);
  };
  // The same with the release in the other window and a Space sent to the button itself. The times
  // start again far above 9500, so that nothing of the first half plays a part.
  send(closed, QEvent::KeyRelease, 20000);
  pressSpaceAt(20000);
  EXPECT_FALSE(access->isDown());
  pressSpaceAt(20500);
  EXPECT_TRUE(access->isDown());
}

// As the mouse sends them: the screen's own window gets a press of its own before each double click.
TEST_F(ShellLifeTest, TheSecondOfTwoClicksBelongsToTheWindowOfTheFirst) {
  windows.add({.key = "TE_AreaFrm", .create = [](Workspace&) { return new QPushButton("&Access"); }});
  open();
  auto* access = static_cast<QPushButton*>(form->open("TE_AreaFrm"));
  const QSignalSpy pressed(access, &QPushButton::pressed);
  const QPoint place = access->mapToGlobal(access->rect().center());
  // Sends press and release at the same place on the screen, whichever window is meant. The time
  // is given by hand, so the distance between two clicks doesn't depend on how fast the test runs.
  const auto click = [place](const QWidget& widget, int moment) {
    const QPoint inside = widget.window()->mapFromGlobal(place);
    for (const bool isDown : {true, false})
      qt_handleMouseEvent(widget.window()->windowHandle(), inside, place, isDown ? Qt::LeftButton : Qt::NoButton,
                          Qt::LeftButton, isDown ? QEvent::MouseButtonPress : QEvent::MouseButtonRelease, {}, moment);
  };
  QDialog question(form.get());
  question.setGeometry(QRect(place - QPoint(50, 50), QSize(100, 100)));
  question.open();
  ASSERT_TRUE(QTest::qWaitForWindowActive(&question));
  // The question lies over the button and closes after the first click. The click 100 ms later
  // belongs to it as the second of a double click, so the button stays untouched. Almost 10 s
  // later two clicks follow 100 ms apart, and since both go to the button's own window, both
  // count.
  click(question, 10'000'000);
  question.close();
  click(*access, 10'000'100);
  EXPECT_EQ(pressed.size(), 0);
  click(*access, 10'010'000);
  click(*access, 10'010'100);
  EXPECT_EQ(pressed.size(), 2);
}

TEST_F(ShellLifeTest, ADoubleClickInAMenuLeavesTheKeyboardToTheWindowThatItOpens) {
  windows.add({.key = "TE_AreaFrm", .create = [](Workspace&) { return new QPushButton("&Access"); }});
  open();
  const QWidget* before = form->open("TE_AreaFrm");
  QPushButton inMenu("Users");
  QTest::mouseClick(&inMenu, Qt::LeftButton);
  const QWidget* opened = form->open("TE_UserFrm");
  // A point near the corner of the earlier window. The second click of the double click lands
  // there, because the menu is gone by then, and must not bring that window or its keyboard back.
  const QPointF below = before->parentWidget()->mapTo(form.get(), QPointF(5, 5));
  QMouseEvent second(QEvent::MouseButtonDblClick, below, form->mapToGlobal(below), Qt::LeftButton, Qt::LeftButton,
                     Qt::NoModifier);
  second.setTimestamp(std::numeric_limits<quint32>::max());
  QApplication::sendEvent(form->windowHandle(), &second);
  EXPECT_TRUE(opened->isAncestorOf(keyboard()));
}

TEST_F(ShellLifeTest, AnotherAlarmLeavesTheKeyboardToTheResponse) {
  open();
  form->site().preferences.MaximizeCheck = true;
  form->site().events.AddInternalAlarm("Smoke");
  ASSERT_TRUE(comesTrue([this] { return form->find("TAlarmDlg"); }));
  // The second text field of the window is the one for the response.
  auto* response = form->open("TAlarmRespFrm")->findChildren<QPlainTextEdit*>()[1];
  ASSERT_TRUE(comesTrue([&] { return response->hasFocus(); }));
  // The sentence is typed in two parts with another alarm in between. The wait of 200 ms gives a
  // late change of the keyboard focus the time to do its harm before typing goes on.
  type("The guard ");
  form->site().events.AddInternalAlarm("Fire");
  ASSERT_TRUE(comesTrue([this] { return !form->site().alarms.hasNew(); }));
  QTest::qWait(200);
  type("is there");
  EXPECT_EQ(response->toPlainText(), "The guard is there");
}

TEST_F(ShellLifeTest, AlarmIsSeenAndHeard) {
  open();
  form->site().preferences.BeepCheck = true;
  int beeps = 0;
  QObject::connect(form->findChild<AlarmNotice*>(), &AlarmNotice::beep, form.get(), [&] { ++beeps; });
  form->open("TE_UserFrm");
  form->site().events.AddInternalAlarm("Smoke");
  EXPECT_TRUE(comesTrue([this] { return form->find("TAlarmDlg"); }));
  // The alarm window is open by now, yet the keys still have to reach the editor.
  type("still typing");
  EXPECT_EQ(static_cast<QLineEdit*>(form->find("TE_UserFrm"))->text(), "still typing");
  auto* lamp = form->findChild<QLabel*>("Panel2");
  EXPECT_TRUE(comesTrue([&] { return lamp->text() == "ALARM"; }));
  EXPECT_GT(beeps, 0);

  form->site().alarms.acknowledge(form->site().alarms.numbers(), false);
  EXPECT_EQ(lamp->text(), "");
  // The lamp goes out at once with the acknowledgement. After that no further beep may come within
  // 1.1 s.
  const int before = beeps;
  QTest::qWait(1100);
  EXPECT_EQ(beeps, before);
}

TEST_F(ShellLifeTest, RedWordsAreReadOnADarkDesktop) {
  // The relative luminance of a colour, from 0 for black to 1 for white. Each part is first turned
  // from its stored value into linear light, and green counts most.
  const auto brightness = [](QRgb colour) {
    const auto linear = [](int part) { return std::pow((part / 255. + 0.055) / 1.055, 2.4); };
    return 0.2126 * linear(qRed(colour)) + 0.7152 * linear(qGreen(colour)) + 0.0722 * linear(qBlue(colour));
  };
  // Puts the palette back even when an ASSERT leaves the test early, as it holds for the whole
  // application and so for the tests after this one.
  const auto restored = qScopeGuard([usual = QApplication::palette()] { QApplication::setPalette(usual); });
  QApplication::setPalette(QPalette(QColor(0x31, 0x36, 0x3b)));
  addSystem(1, true);
  open();
  form->open("TE_SystemFrm")->findChild<QCheckBox*>("IGNOREEVENTS")->click();
  form->site().events.AddInternalAlarm("Smoke");
  for (const char* name : {"Unsaved", "Panel2"}) {
    auto* label = form->findChild<QLabel*>(name);
    ASSERT_TRUE(comesTrue([&] { return !label->text().isEmpty(); })) << name;
    const QImage image = label->grab().toImage();
    double text = 0;
    for (int x = 0; x < image.width(); ++x)
      for (int y = 0; y < image.height(); ++y) text = std::max(text, brightness(image.pixel(x, y)));
    const double ground = brightness(label->palette().color(QPalette::Window).rgb());
    EXPECT_GE((text + 0.05) / (ground + 0.05), 4.5) << name;
  }
}

TEST_F(ShellLifeTest, AlarmLeavesAllWindowsUsable) {
  open();
  form->site().preferences.AlarmRespCheck = true;
  form->open("TE_UserFrm");
  form->site().events.AddInternalAlarm("Smoke");
  ASSERT_TRUE(comesTrue([this] { return form->find("TAlarmRespFrm"); }));
  type("still typing");
  EXPECT_EQ(static_cast<QLineEdit*>(form->find("TE_UserFrm"))->text(), "still typing");
  EXPECT_FALSE(QApplication::activeModalWidget());

  form->find("TAlarmDlg")->close();
  // An event that is no alarm must not bring the closed window back. The wait comes first, so that
  // a window that opened late would still be seen; the alarm "Fire" then has to open it.
  form->site().events.AddSystemEvent("Nothing to worry about");
  QTest::qWait(2500);
  EXPECT_FALSE(form->find("TAlarmDlg")) << "it comes back for another alarm only";
  form->site().events.AddInternalAlarm("Fire");
  EXPECT_TRUE(comesTrue([this] { return form->find("TAlarmDlg"); }));
}

TEST_F(ShellLifeTest, AnAlarmDealtWithElsewhereHidesNoNewOne) {
  open();
  form->site().preferences.AlarmRespCheck = true;
  PendingAlarms& alarms = form->site().alarms;
  form->site().events.AddInternalAlarm("Smoke");
  ASSERT_TRUE(comesTrue([this] { return form->find("TAlarmRespFrm"); }));
  // The row goes as if another workplace had dealt with the alarm. The window still shows it when
  // the next alarm arrives and has to change to the new one.
  database->remove("ALARMAC", {1, alarms.newest()});
  form->site().events.AddInternalAlarm("Holdup");
  EXPECT_TRUE(comesTrue([&] { return alarms.current() == alarms.newest(); }));
  QTest::mouseClick(findButton(form->find("TAlarmRespFrm"), "&Ack"), Qt::LeftButton);
  EXPECT_FALSE(alarms.isEmpty()) << "the click may be meant for the other one";
}

TEST_F(ShellLifeTest, AllViewsShareTheWindowWithoutOverlap) {
  addSystem(1, true);
  open();
  // Without a live system the panel view is refused with a box, and its menu item must not stay
  // checked as if the view were open.
  form->site().session.GlobalSystemLive = false;
  boxes.answers = {QMessageBox::Ok};
  item("DrovanteerState").trigger();
  EXPECT_FALSE(item("DrovanteerState").isChecked()) << "no system is active";
  EXPECT_TRUE(comesTrue([this] { return boxes.texts.size() == 1; }));
  form->site().session.GlobalSystemLive = true;
  item("ViewAll").trigger();
  // Collects the places of the views so far, so each new view is compared with all before it. The
  // parent widget is the frame in the main window, title bar included.
  QRegion covered;
  for (const char* view : {"TAlarmDlg", "TDrovaState", "TEventLogDlg", "TCmdQueFrm"}) {
    ASSERT_TRUE(form->find(view)) << view;
    const QRect place = form->find(view)->parentWidget()->geometry();
    EXPECT_FALSE(covered.intersects(place)) << view;
    covered += place;
  }
  EXPECT_TRUE(item("EventLog").isChecked());
  item("EventLog").trigger();
  EXPECT_TRUE(comesTrue([this] { return !form->find("TEventLogDlg"); }));
  EXPECT_FALSE(item("EventLog").isChecked());
  item("ViewNone").trigger();
  EXPECT_TRUE(comesTrue([this] { return !form->find("TAlarmDlg") && !form->find("TCmdQueFrm"); }));
}

TEST_F(ShellLifeTest, ReaderMovesToTheUpdatedOnes) {
  database->insert("RAS", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 2}, {"DEVICENO", 5}, {"DESCRIPTION", "Gate"}});
  addSystem(1, true);
  open();
  const auto lines = [this](const QString& caption) {
    for (TFailDialog* list : form->findChildren<TFailDialog*>())
      if (list->windowTitle() == caption && list->isVisible()) return list->findChild<QListWidget*>();
    // The cast gives both returns of the lambda the same type, without which it wouldn't compile.
    return static_cast<QListWidget*>(nullptr);
  };
  // Builds a reply in which only the flags and the panel change. The panel has its low byte first,
  // so "0200" is Drovanteer 2 and "0300" is 3; flags 80 report a failure here and 00 a success.
  const auto reply = [this](const char* flags, const char* panel = "0200") {
    form->CommsResponse(QByteArray::fromHex(QByteArray("49 0b 00000000 ") + flags + " 000000000000 " + panel + " 05"));
  };
  reply("80");
  ASSERT_TRUE(lines("Failed RAS LED Update"));
  EXPECT_EQ(lines("Failed RAS LED Update")->item(0)->text(), "Drovanteer 2 Ras 5 (Gate)");
  reply("00", "0300");
  EXPECT_EQ(lines("Failed RAS LED Update")->count(), 1) << "it was another panel's";
  reply("00");
  EXPECT_EQ(lines("Failed RAS LED Update")->count(), 0);
  // One line is from panel 3 and one from panel 2, whose line has left the list of failures.
  EXPECT_EQ(lines("Successful RAS LED Update")->count(), 2);
  form->CommsResponse(QByteArray::fromHex("490b0000"));
  EXPECT_EQ(lines("Successful RAS LED Update")->count(), 2) << "a short reply is dropped";
}

TEST_F(ShellLifeTest, TheModemConsoleFollowsTheCommunications) {
  addSystem(1, true);
  database->insert("PORTS", {{"SYSTEMNO", 1}, {"DEVICENO", 4}});
  database->insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"MODE", 2}, {"PORT", 4}});
  open();
  auto& communications = static_cast<ToldCommunications&>(form->communications());
  item("System1").trigger();
  auto* console = form->findChild<ModemConsole*>();
  // No modem is set yet, so PortExists() is false for the port and the console has nothing to work
  // with.
  EXPECT_FALSE(console->isEnabled());

  communications.modem = {.readiness = ModemState::Initialising};
  // The signal is sent by hand to make the console read the changed state. It becomes usable, but
  // dialling waits until the modem has initialised.
  emit communications.started(1);
  EXPECT_TRUE(console->isEnabled());
  auto* dial = console->findChild<QPushButton*>();
  EXPECT_FALSE(dial->isEnabled());
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Please wait for the modem to initialise"));
  form->SetModemStatusDial(true, "MODEM OK");
  EXPECT_TRUE(dial->isEnabled());
  console->findChild<QCheckBox*>()->click();
  EXPECT_TRUE(dial->isEnabled()) << "nobody needs to switch the answering off for a call";
  auto* answer = console->findChildren<QPushButton*>().last();
  QTest::mouseClick(answer, Qt::LeftButton);
  // The button keeps the keyboard after the click, so a Space would normally switch it off again.
  press(Qt::Key_Space);
  EXPECT_TRUE(answer->isChecked()) << "a stray key ends it";

  communications.modem = {.readiness = ModemState::Ready, .ModemStatusText = "No Carrier"};
  emit communications.started(1);
  EXPECT_EQ(console->findChild<QLabel*>()->text(), "No Carrier");

  const QString dialling = "Dialling <b>1";  // a phone number can be any text
  form->SetStatusText(dialling);
  form->SetModemStatus(dialling);
  // Collects what each label with this text really shows. If a label took the text for markup, the
  // tags would be missing and the comparison would fail. Two labels are expected, one for each
  // call above.
  QStringList shown;
  for (const auto* label : form->findChildren<QLabel*>())
    if (label->text() == dialling) shown += asRead(dialling, label->textFormat());
  EXPECT_EQ(shown, QStringList({dialling, dialling}));
}

// Only a call brings them there.
TEST_F(ShellLifeTest, DialCallsThePanelsThatCommandsWaitFor) {
  addSystem(1, true);
  // In the table panel 1 is on port 5 and the others are on port 4. The states given to the
  // communications below put panel 4 on port 6 instead, whose modem is in a call.
  for (const int panel : {1, 2, 3, 4})
    database->insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", panel}, {"MODE", 2}, {"PORT", panel == 1 ? 5 : 4}});
  open();
  auto& communications = static_cast<ToldCommunications&>(form->communications());
  communications.modem = {.readiness = ModemState::Ready, .canDial = true};
  const ModemState isDead, isInCall{.readiness = ModemState::Ready};
  communications.others = {{5, isDead}, {6, isInCall}};
  communications.panels = {{.port = 5, .panel = 1, .mode = 2},
                           {.port = 4, .panel = 2, .mode = 2},
                           {.port = 4, .panel = 3, .mode = 2},
                           {.port = 6, .panel = 4, .mode = 2}};
  item("System1").trigger();
  told.clear();
  auto* dial = form->findChild<ModemConsole*>()->findChild<QPushButton*>();
  // No command waits yet, so this click calls panel 1. With the commands the next one calls 2,
  // then 3 because 2 has just been dialled, and at last 4 because 2 and 3 are on line.
  dial->click();
  const auto user = [](int panel) {
    return Command{.request = RequestType::Download, .record = RecordType::User, .panel = panel};
  };
  form->site().queue.AddCommands({user(2), user(4)});
  // Timed for yesterday, so it is due and counts as waiting like the others.
  form->site().queue.AddTimedCommand(user(3), QDateTime::currentDateTime().addDays(-1));  // somebody has expired
  dial->click();
  communications.panels[1].dialTime = QDateTime::currentDateTime();
  dial->click();
  for (const int its : {1, 2}) communications.panels[its].onLine = true;
  dial->click();  // which says that the modem is in a call
  EXPECT_THAT(told, ElementsAre("dial 1", "dial 2", "dial 3", "dial 4"));
}

TEST(TFailDialog, AFloodKeepsItsLastLinesAndSaysSo) {
  TFailDialog failures("Failed Commands List", "Command/s Failed", nullptr);
  failures.show();
  for (int line = 1; line <= 10'050; ++line) failures.add(QString::number(line));
  const auto* list = failures.findChild<QListWidget*>();
  ASSERT_EQ(list->count(), 10'000);
  EXPECT_EQ(list->item(0)->text(), "Only the last 9999 lines are kept.");
  // The list holds 10,000 rows: the note and the last 9,999 lines. Of 10,050 lines the first 51
  // are dropped, so the first one kept is 52.
  EXPECT_EQ(list->item(1)->text(), "52");
  EXPECT_TRUE(comesTrue([&] { return list->viewport()->rect().intersects(list->visualItemRect(list->item(9999))); }));
}

// A panel that falls silent brings both.
TEST_F(ShellLifeTest, FailedCommandsAndTheWindowOfAnAlarmAreBothSeen) {
  open();
  const auto* failures = form->findChild<TFailDialog*>();
  // Both orders are tried, since whichever window comes second has to keep clear of the first.
  for (const bool isAlarmFirst : {true, false}) {
    if (!isAlarmFirst) form->AddFailedCommand("Arm Hall");
    // The QPointer becomes null when the window is deleted. The wait at the end of the round needs
    // that, so that the next round opens a new window.
    const QPointer<QWidget> alarm = form->open("TAlarmRespFrm", Opening::WithoutKeyboard);
    if (isAlarmFirst) form->AddFailedCommand("Arm Hall");
    EXPECT_TRUE(comesTrue([&] {
      return failures->isVisible() && !failures->frameGeometry().intersects(alarm->frameGeometry());
    })) << isAlarmFirst;
    alarm->close();
    form->findChild<TFailDialog*>()->close();
    ASSERT_TRUE(comesTrue([&] { return !alarm; }));
  }
}

TEST_F(ShellLifeTest, NoNewsHidesAQuestion) {
  addSystem(1, true);
  open();
  auto* failures = form->findChild<TFailDialog*>();
  const auto comesOnTop = [&](QWidget* window) {
    return comesTrue([&] { return QApplication::topLevelAt(failures->geometry().center()) == window; });
  };
  failures->add("first");
  ASSERT_TRUE(comesOnTop(failures));
  QDialog question(form.get());
  // The question is 60 pixels smaller on each side and has the same centre as the list. Whichever
  // window is found at that point is therefore the one on top.
  question.setGeometry(failures->geometry().adjusted(60, 60, -60, -60));
  question.setModal(true);
  question.show();
  ASSERT_TRUE(comesOnTop(&question));

  failures->add("second");
  form->ShowMessageWindow("News");
  ASSERT_TRUE(QTest::qWaitForWindowExposed(form->findChild<TMessageForm*>()));
  EXPECT_TRUE(comesOnTop(&question));
}

TEST_F(ShellLifeTest, MoreNewsComesBeforeWhatHidItsWindowAndLeavesTheKeyboard) {
  open();
  form->open("TE_UserFrm");
  form->LogToMessageWindow("first");
  const QWidget* news = form->findChild<TMessageForm*>();
  const auto inFront = [news] { return QApplication::topLevelAt(news->geometry().center()); };
  ASSERT_TRUE(comesTrue([&] { return inFront() == news; }));
  form->ShowMessageWindow("Disk full");
  // The box has to cover the news first, or the next step would prove nothing. What is in front is
  // then neither the news nor the main window.
  ASSERT_TRUE(comesTrue([&] { return inFront() && inFront() != news && inFront() != form.get(); }));
  form->LogToMessageWindow("second");
  EXPECT_TRUE(comesTrue([&] { return inFront() == news; }));
  type("Anna");
  EXPECT_EQ(static_cast<QLineEdit*>(form->find("TE_UserFrm"))->text(), "Anna");
}

TEST_F(ShellLifeTest, AnAlarmHidesNoQuestion) {
  open();
  form->site().preferences.AlarmRespCheck = true;
  QDialog question(form.get());
  question.resize(200, 100);
  question.setModal(true);
  question.show();
  ASSERT_TRUE(QTest::qWaitForWindowActive(&question));
  form->site().events.AddInternalAlarm("Smoke");
  ASSERT_TRUE(comesTrue([this] { return form->find("TAlarmRespFrm"); }));
  ASSERT_TRUE(QTest::qWaitForWindowExposed(form->find("TAlarmRespFrm")));
  // Gives the new window time to come forward, in case it does so only after it has been shown.
  QTest::qWait(200);
  EXPECT_EQ(QApplication::topLevelAt(question.geometry().center()), &question) << "nothing else takes a click";
}

TEST_F(ShellLifeTest, AfterAQuestionTheKeyboardIsWhereItWasWhateverAlarmsCame) {
  open();
  form->site().preferences.AlarmRespCheck = true;
  const QWidget* editor = form->open("TE_UserFrm");
  QDialog question(form.get());
  question.open();
  ASSERT_TRUE(QTest::qWaitForWindowActive(&question));
  form->site().events.AddInternalAlarm("Smoke");
  ASSERT_TRUE(comesTrue([this] { return form->find("TAlarmRespFrm"); }));
  ASSERT_TRUE(QTest::qWaitForWindowExposed(form->find("TAlarmRespFrm")));
  question.close();
  // The alarm window opened while the question was up, but the keyboard has to go back to the
  // editor, which had it before the question.
  EXPECT_TRUE(comesTrue([&] { return form->isActiveWindow() && keyboard() == editor; }, 5000));
}

TEST_F(ShellLifeTest, ANewAlarmComesInSightAndLeavesTheOneThatWasChosen) {
  open();
  PendingAlarms& alarms = form->site().alarms;
  // Adds the alarms in one transaction and refreshes once, so the list sees them arrive together.
  const auto raise = [&](int count) {
    Transaction transaction(*database);
    for (int i = 0; i < count; ++i) form->site().events.append({{"ALARMDETAILS", "Door left open"}}, true);
    transaction.commit();
    alarms.refresh();
  };
  auto* list = static_cast<RowTable*>(form->open("TAlarmDlg"));
  raise(450);
  ASSERT_TRUE(list->currentRow()) << "Enter would do nothing";
  const auto current = [list] { return list->currentRow()->integer("ALARMNUMBER"); };
  const auto first = [list] { return static_cast<const RowPages*>(list->model())->row(0).integer("ALARMNUMBER"); };
  // As long as nobody has chosen a row, the selection follows the newest alarm. Scrolling alone is
  // no choice, so the second round has to end the same way.
  for (const bool isScrolled : {false, true}) {
    if (isScrolled) list->verticalScrollBar()->setValue(20);
    raise(1);
    EXPECT_TRUE(list->isAtTop());
    EXPECT_EQ(current(), alarms.newest()) << "Enter would choose an older one";
  }
  // A key makes the current row a choice. New alarms still scroll the list to the top, but the
  // chosen alarm stays current even when 20 more push it down.
  for (const Qt::Key key : {Qt::Key_Down, Qt::Key_End}) {
    QTest::keyClick(list, key);
    const int chosen = current();
    for (const int count : {1, 20}) {
      raise(count);
      EXPECT_TRUE(list->isAtTop());
      EXPECT_EQ(first(), alarms.newest());
      EXPECT_EQ(current(), chosen);
    }
  }
}

TEST_F(ShellLifeTest, AnAlarmClosesNoDropDownList) {
  open();
  form->site().preferences.AlarmRespCheck = true;
  QComboBox types(form.get());
  types.addItems({"Secure Alarm", "24 Hour Alarm", "Holdup"});
  types.show();
  types.showPopup();
  form->site().events.AddInternalAlarm("Smoke");
  ASSERT_TRUE(comesTrue([this] { return form->find("TAlarmDlg"); }));
  EXPECT_TRUE(types.view()->isVisible());
  // A new window would close the open list, so the response window is held back. It has to follow
  // as soon as the list is closed, while the list of alarms is allowed to appear at once.
  EXPECT_FALSE(form->find("TAlarmRespFrm"));
  types.hidePopup();
  EXPECT_TRUE(comesTrue([this] { return form->find("TAlarmRespFrm"); }));
}

TEST_F(ShellLifeTest, AClickForWhatANewAlarmCoversDoesNotAcknowledgeIt) {
  open();
  PendingAlarms& alarms = form->site().alarms;
  form->site().events.AddInternalAlarm("Smoke");
  alarms.refresh();
  auto* ack = findButton(form->open("TAlarmRespFrm", Opening::WithoutKeyboard), "&Ack");
  QTest::mouseClick(ack, Qt::LeftButton);
  EXPECT_FALSE(alarms.isEmpty());
  // The first click came too soon after the window appeared and was ignored. Clicking on until it
  // works shows that the button isn't blocked for good.
  EXPECT_TRUE(comesTrue([&] {
    QTest::mouseClick(ack, Qt::LeftButton);
    return alarms.isEmpty();
  }));
}

TEST_F(ShellLifeTest, UsbPanelIsFoundOnItsNewPort) {
  addSystem(1, true);
  database->insert("PORTS", {{"SYSTEMNO", 1}, {"DEVICENO", 4}, {"COMMSMODE", 5}, {"COMMSPORT", 2}});
  database->insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"MODE", 5}, {"PORT", 4}});
  open();
  auto* link = form->findChild<UsbPanelLink*>();
  link->UsbArrival("Drovanteer Com Port (COM7)", "Drovanteer Com Port");
  // COMMSPORT counts from 0, so COM7 is stored as 6 and COM9 further down as 8. The communications
  // are told the number of the name, as in "usb 7".
  EXPECT_EQ(database->find("PORTS", {1, 4})->integer("COMMSPORT"), 6);
  link->UsbArrival("Mouse (COM9)", "Mouse");
  EXPECT_THAT(told, ElementsAre("start 1", "usb 7"));

  link->pluggedCom = [] { return 9; };
  link->opens = [](int) { return true; };
  link->switchDevice = [](bool) {
    ADD_FAILURE() << "a device that works was restarted";
    return false;
  };
  // The panel was moved while nobody noticed its arrival. The start of the communications has to
  // find it on COM9, and since that port opens, the device must not be restarted.
  emit form->communications().started(1);
  EXPECT_EQ(database->find("PORTS", {1, 4})->integer("COMMSPORT"), 8);
  EXPECT_EQ(told.last(), "usb 9");
}

TEST_F(ShellLifeTest, AUsbPanelThatHangsIsRestartedAndNeverLeftOff) {
  addSystem(1, true);
  open();
  std::vector<bool> switched;
  auto* link = form->findChild<UsbPanelLink*>();
  link->pluggedCom = [] { return 9; };
  // The port is the right one, as COM9 is stored as 8, but it doesn't open. That is the case in
  // which the device is switched off and on again.
  link->opens = [](int) { return false; };
  link->switchDevice = [&](bool enable) {
    switched.push_back(enable);
    return true;
  };
  database->insert("PORTS", {{"SYSTEMNO", 1}, {"DEVICENO", 4}, {"COMMSMODE", 5}, {"COMMSPORT", 8}});
  database->insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"MODE", 5}, {"PORT", 4}});
  emit form->communications().started(1);
  // The window goes right after the device was switched off. The true has to come all the same, or
  // the panel would stay off after the program has ended.
  form.reset();
  EXPECT_THAT(switched, ElementsAre(false, true));
}

}  // namespace
