/*
 * Drives the event log, the alarm list, the alarm response window, the command queue viewers and
 * the panel state list through real key presses and clicks, and compares what they show with what
 * is stored. Each test writes events, alarms or commands through the site, opens a window by its
 * key in the test workspace and acts as the operator. Changes made straight in the database stand
 * for another workplace, and the open window learns of them through a refresh or its next action.
 * The last test needs no window and checks only the text line made for a panel's state.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QClipboard>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QScrollBar>

#include "core/site/queue/HeldControls.h"
#include "support/AsRead.h"
#include "support/FindButton.h"
#include "windows/TestWorkspace.h"
#include "windows/lists/RowTable.h"
#include "zeltlite/monitoring/MonitoringWindows.h"
#include "zeltlite/monitoring/TAlarmRespFrm.h"
#include "zeltlite/monitoring/TDrovaState.h"
#include "zeltlite/shell/StrayPresses.h"
#include "zeltlite/shell/notices/AlarmNotice.h"

namespace {

using testing::ElementsAre;

struct MonitoringTest : testing::Test {
  TestWorkspace workspace;
  // Refers into workspace, so it has to be declared after it.
  TDataModule1& site = workspace.data;
  BoxAnswers boxes;

  MonitoringTest() { workspace.windows.add(monitoringWindows()); }

  // Returns the alarm's number, by which the tests later find it in site.alarms and, together with
  // the system number, in the ALARM and ALARMAC tables. The final true makes the event a pending
  // alarm. An open window doesn't have to know of it before site.alarms.refresh().
  int alarm(const QString& text, int color = 0) {
    return site.events.append({{"DROVANTEERNO", 2},
                               {"DEVNO", 5},
                               {"DEVTYPE", int(RecordType::Input)},
                               {"ALARMDETAILS", text},
                               {"COLOR", color}},
                              true);
  }
  // The events are numbered from 1 in the order they are written, so the highest number is the
  // newest and stands at the top of the log.
  void addEvents(int count) {
    Transaction transaction(site.database);
    for (int i = 1; i <= count; ++i) site.events.AddSystemEvent(QString("Event %1").arg(i));
    transaction.commit();
  }
  // Reads the model and not the painted text. The cast is unchecked, so the widget has to be a
  // RowTable. Row 0 is the newest entry in both the event log and the alarm list.
  static QString cell(QWidget* list, int row, int column) {
    return static_cast<RowTable*>(list)->model()->index(row, column).data().toString();
  }
};

TEST_F(MonitoringTest, LogOpensAtTheNewestEventAndReadsPagesFromBothEnds) {
  addEvents(500);
  auto* log = static_cast<RowTable*>(workspace.open("TEventLogDlg"));
  EXPECT_EQ(cell(log, 0, 1), "Event 500");
  // 500 events are stored, so fewer than 300 rows prove that only a part was read.
  EXPECT_LT(log->model()->rowCount(), 300);

  log->setFocus();
  press(Qt::Key_End);
  EXPECT_EQ(log->currentRow()->text("ALARMDETAILS"), "Event 1");
  // The jump to the other end must not have read everything in between.
  EXPECT_LT(log->model()->rowCount(), 300);
  const int oldest = log->currentRow()->integer("ALARMNUMBER");
  // From Event 1 to Event 500 there are 499 steps, so a row that was skipped or shown twice where
  // two pages meet would change the count. The limit of 500 ends the loop if the top is never
  // reached.
  int presses = 0;
  while (log->currentRow()->text("ALARMDETAILS") != "Event 500" && ++presses < 500) press(Qt::Key_Up);
  EXPECT_EQ(presses, 499);

  // goTo takes the key of a row, system and alarm number, because the row may not be loaded at
  // this moment. The Up press then shows that its neighbours were read as well.
  log->goTo({site.system(), oldest});
  EXPECT_EQ(log->currentRow()->text("ALARMDETAILS"), "Event 1");
  press(Qt::Key_Up);
  EXPECT_EQ(log->currentRow()->text("ALARMDETAILS"), "Event 2");
}

TEST_F(MonitoringTest, LogFollowsNewEventsOnlyFromTheNewest) {
  addEvents(300);
  auto* log = static_cast<RowTable*>(workspace.open("TEventLogDlg"));
  site.events.AddSystemEvent("Newer");
  log->followNew();
  EXPECT_EQ(cell(log, 0, 1), "Newer");

  // Away from the top, followNew must neither move the view nor put in the new row, so row 0
  // remains "Newer". Scrolling back to the top is enough to bring "Newest", without another
  // followNew.
  log->verticalScrollBar()->setValue(50);
  site.events.AddSystemEvent("Newest");
  log->followNew();
  EXPECT_EQ(log->verticalScrollBar()->value(), 50);
  EXPECT_EQ(cell(log, 0, 1), "Newer");
  log->verticalScrollBar()->setValue(0);
  EXPECT_EQ(cell(log, 0, 1), "Newest");
}

TEST_F(MonitoringTest, CardDataGoToTheClipboardTheWayReadersCountIt) {
  // The expected text starts with DATA8 and then runs backwards from DATA7 to DATA2: 26, then
  // 1.2.3.4.0.0. DATA1 with its 75 is left out. The values differ enough to show a wrong order.
  site.events.append({{"ALARMDETAILS", "Unknown card"},
                      {"DATA1", 75},
                      {"DATA2", 0},
                      {"DATA3", 0},
                      {"DATA4", 4},
                      {"DATA5", 3},
                      {"DATA6", 2},
                      {"DATA7", 1},
                      {"DATA8", 26}});
  QWidget* log = workspace.open("TEventLogDlg");
  // Sends the event to the viewport, as a right click would, and gives back the menu that is open
  // afterwards, or null. This works only as long as the log shows its menu without waiting for the
  // choice.
  const auto openMenu = [log] {
    QContextMenuEvent menu(QContextMenuEvent::Mouse, QPoint(5, 5), log->mapToGlobal(QPoint(5, 5)));
    QApplication::sendEvent(static_cast<RowTable*>(log)->viewport(), &menu);
    return QApplication::activePopupWidget();
  };
  QWidget* menu = openMenu();
  ASSERT_TRUE(menu);
  QTest::keyClick(menu, Qt::Key_Down);
  QTest::keyClick(menu, Qt::Key_Return);
  EXPECT_EQ(QGuiApplication::clipboard()->text(), "26.1.2.3.4.0.0");

  // Another workplace can have the window closed at any time.
  ASSERT_TRUE(openMenu());
  // The menu is still open here and has to vanish together with its log.
  delete log;
  EXPECT_FALSE(QApplication::activePopupWidget());
}

TEST_F(MonitoringTest, ResponsesAreKeptWhateverTheOperatorDoesNext) {
  const int oldest = alarm("Gate forced");
  const int newest = alarm("Window broken");
  site.alarms.refresh();
  // Makes the window open at the newest alarm, so that "Next Alarm" below has the older one to go
  // to.
  site.alarms.setCurrent(newest);
  auto* window = static_cast<QDialog*>(workspace.open("TAlarmRespFrm"));
  EXPECT_THAT(window->windowTitle().toStdString(), testing::EndsWith("2 pending"));
  // The first text field holds the instructions, the second the response. The focus is now in the
  // wrong one, yet what is typed must arrive in the response, and a paste from an empty clipboard
  // must add nothing to it.
  QTest::mouseClick(window->findChildren<QPlainTextEdit*>()[0]->viewport(), Qt::LeftButton);  // the instructions
  QGuiApplication::clipboard()->clear();
  press(Qt::Key_V, Qt::ControlModifier);  // nothing to paste
  type("Guard sent");
  const auto button = [window](const QString& caption) { return findButton(window, caption); };
  // Moving on stores the text without acknowledging the alarm, which is why "Guard sent" can be
  // read while both are still pending.
  QTest::mouseClick(button("Next Alarm"), Qt::LeftButton);
  EXPECT_EQ(site.alarms.current(), oldest);
  EXPECT_EQ(site.alarms.response(newest), "Guard sent");

  window->findChildren<QPlainTextEdit*>()[1]->setFocus();
  type("Closed");
  // Acknowledging the older alarm stores its response and leads back to the one that is left. The
  // window stays open as long as there is one.
  QTest::mouseClick(button("&Ack"), Qt::LeftButton);
  EXPECT_EQ(site.alarms.numbers(), std::vector{newest});
  EXPECT_EQ(site.alarms.current(), newest);
  EXPECT_EQ(site.alarms.response(oldest), "Closed");
  EXPECT_TRUE(window->isVisible());
  // The click is inside the condition, so it is repeated on each try: a click that follows too
  // soon after another alarm has appeared is ignored.
  EXPECT_TRUE(comesTrue([&] {
    QTest::mouseClick(button("Ack A&ll"), Qt::LeftButton);
    return site.alarms.isEmpty();
  }));
  EXPECT_FALSE(window->isVisible());
}

TEST_F(MonitoringTest, NoAlarmIsAcknowledgedBeforeItWasSeen) {
  for (const char* text : {"Gate forced", "Window broken", "Holdup"}) alarm(text);
  site.alarms.refresh();
  QWidget* window = workspace.open("TAlarmRespFrm");
  auto* ack = findButton(window, "&Ack");
  // Needs a name so that it lives until the end of the test. A temporary would be gone before the
  // first key press.
  const StrayPresses asInTheMainWindow(nullptr);
  press(Qt::Key_A, Qt::AltModifier);
  EXPECT_TRUE(comesTrue([&] { return site.alarms.count() == 2; }));
  // The last argument marks the press as an automatic repeat. Holding Alt+A down must not go on to
  // the alarm that has just taken the place of the first.
  QTest::simulateEvent(window, true, Qt::Key_A, Qt::AltModifier, "a", true);  // the key is held
  EXPECT_FALSE(ack->isDown());
  // None of the presses from here to the count may acknowledge anything, because the alarm now
  // shown has only just appeared. Two of the three must still be pending.
  QTest::mouseClick(ack, Qt::LeftButton);  // it had to wait for a busy server
  QTest::mouseDClick(ack, Qt::LeftButton);
  QTest::mouseRelease(ack, Qt::LeftButton);
  press(Qt::Key_Space);  // within a response
  EXPECT_EQ(site.alarms.count(), 2);
  // Once the alarm has been shown for a while, the same click works, and it takes one alarm only.
  EXPECT_TRUE(comesTrue([&] {
    QTest::mouseClick(ack, Qt::LeftButton);
    return site.alarms.count() == 1;
  }));

  const int smoke = alarm("Smoke");
  site.alarms.refresh();
  auto* ackAll = findButton(window, "Ack A&ll");
  // Two alarms are pending, and Ack All may take only the one that was there before. Smoke has
  // just come and must be the one that remains.
  EXPECT_TRUE(comesTrue([&] {
    QTest::mouseClick(ackAll, Qt::LeftButton);
    return site.alarms.count() == 1;
  }));
  EXPECT_TRUE(site.alarms.find(smoke)) << "it came while the operator wrote about the other one";
  // Each try brings one more alarm. If every arrival started the waiting time anew for all of
  // them, Smoke could never be acknowledged.
  EXPECT_TRUE(comesTrue([&] {
    alarm("Mains failure");
    site.alarms.refresh();
    QTest::mouseClick(ackAll, Qt::LeftButton);
    return !site.alarms.find(smoke);
  })) << "others come all the time";
  EXPECT_TRUE(comesTrue([&] {
    QTest::mouseClick(ackAll, Qt::LeftButton);
    return site.alarms.isEmpty();
  }));
}

TEST_F(MonitoringTest, AckAllAlsoTakesAnAlarmThatCameWithTheLastClick) {
  alarm("Gate forced");
  site.alarms.refresh();
  QWidget* window = workspace.open("TAlarmRespFrm");
  // There is no refresh after this alarm, so the window first meets it through the Ack click. It
  // must become acknowledgeable from then on, although the refresh that follows finds nothing new.
  const int holdup = alarm("Holdup");
  QTest::mouseClick(findButton(window, "&Ack"), Qt::LeftButton);
  ASSERT_EQ(site.alarms.current(), holdup);
  site.alarms.refresh();
  EXPECT_TRUE(comesTrue([&] {
    QTest::mouseClick(findButton(window, "Ack A&ll"), Qt::LeftButton);
    return site.alarms.isEmpty();
  }));
}

TEST_F(MonitoringTest, AckAllOfHundredsLeavesNoneToAcknowledge) {
  for (int i = 0; i < 300; ++i) alarm("Gate forced");
  site.alarms.refresh();
  const QWidget* window = workspace.open("TAlarmRespFrm");
  // Stands outside the condition, unlike in the other tests: one click has to deal with all 300
  // alarms, even if the work goes on after it.
  QTest::mouseClick(findButton(window, "Ack A&ll"), Qt::LeftButton);
  EXPECT_TRUE(comesTrue([&] { return !window->isVisible(); }));
  EXPECT_TRUE(site.alarms.isEmpty());
}

TEST_F(MonitoringTest, AnAlarmDealtWithElsewhereMakesNoOtherTakeItsPlaceUnseen) {
  const int oldest = alarm("Gate forced");
  const int newest = alarm("Window broken");
  site.alarms.refresh();
  site.alarms.setCurrent(newest);
  QWidget* window = workspace.open("TAlarmRespFrm");
  auto* response = window->findChildren<QPlainTextEdit*>()[1];
  response->setFocus();
  type("Glass ");
  // Without its ALARMAC row the alarm is no longer pending, but its ALARM row is still there to
  // take the response.
  site.database.remove("ALARMAC", {1, newest});  // at another workplace
  site.alarms.refresh();
  // The operator is in the middle of a word. The refresh must leave the alarm and its text in the
  // window, so that both halves end up in one response.
  type("swept");
  // Stores the response to the alarm that is already gone. It must not count for the older one,
  // which only now takes its place with an empty response field.
  press(Qt::Key_A, Qt::AltModifier);
  EXPECT_TRUE(comesTrue([&] { return site.alarms.response(newest) == "Glass swept"; }));
  EXPECT_TRUE(site.alarms.find(oldest));
  EXPECT_EQ(response->toPlainText(), "");
  EXPECT_TRUE(comesTrue([&] {
    QTest::mouseClick(findButton(window, "&Ack"), Qt::LeftButton);
    return site.alarms.isEmpty();
  }));
  EXPECT_FALSE(window->isVisible());
}

TEST_F(MonitoringTest, ChoosingAnAlarmDealtWithElsewhereOpensNoOther) {
  for (const char* text : {"Gate forced", "Window broken", "Holdup"}) alarm(text);
  site.alarms.refresh();
  auto* list = static_cast<RowTable*>(workspace.open("TAlarmDlg"));
  list->setFocus();
  press(Qt::Key_Down);
  // The list isn't refreshed, so it still shows the row when Return is pressed. It must find out
  // by itself, drop the row and open nothing, instead of opening the alarm that moves up.
  site.database.remove("ALARMAC", {1, list->currentRow()->integer("ALARMNUMBER")});  // at another workplace
  press(Qt::Key_Return);
  EXPECT_FALSE(workspace.find("TAlarmRespFrm"));
  EXPECT_EQ(list->model()->rowCount(), 2);
}

TEST_F(MonitoringTest, ANewAlarmTakesThePlaceOfOneDealtWithElsewhereUnlessSomebodyWritesAboutIt) {
  site.alarms.setCurrent(alarm("Gate forced"));
  site.alarms.refresh();
  workspace.open("TAlarmDlg");
  QWidget* window = workspace.open("TAlarmRespFrm");
  // Removes the alarm that is shown, adds another one and refreshes once, so both changes arrive
  // together. True means that the new alarm is now the current one.
  const auto comesAfterTheShownWasDealtWith = [&](const QString& text) {
    site.database.remove("ALARMAC", {1, site.alarms.current()});  // at another workplace
    const int next = alarm(text);
    site.alarms.refresh();
    return site.alarms.current() == next;
  };
  EXPECT_TRUE(comesAfterTheShownWasDealtWith("Window broken"));
  // Comes right after the alarms have changed places, so the click must be ignored.
  QTest::mouseClick(findButton(window, "&Ack"), Qt::LeftButton);
  EXPECT_FALSE(site.alarms.isEmpty()) << "nobody can have read it";
  // From the first typed text on, the window belongs to this alarm, and a new one has to wait.
  window->findChildren<QPlainTextEdit*>()[1]->setFocus();
  type("Glass ");
  EXPECT_FALSE(comesAfterTheShownWasDealtWith("Smoke"));
}

TEST_F(MonitoringTest, TwoWorkplacesAnswerOneAlarm) {
  const int number = alarm("Gate forced");
  QWidget* window = workspace.open("TAlarmRespFrm");
  window->findChildren<QPlainTextEdit*>()[1]->setFocus();
  type("Gate is closed");
  // Comes after the typing and before Ack, so the window doesn't know this text. Storing must join
  // the two, the other workplace's first and this one's on a new line, and not overwrite either.
  site.database.update("ALARM", {1, number}, {{"ACTION", "Police called"}});  // at the other one
  QTest::mouseClick(findButton(window, "&Ack"), Qt::LeftButton);
  EXPECT_EQ(site.alarms.response(number), "Police called\nGate is closed");
}

TEST_F(MonitoringTest, ANewEventLeavesTheOperatorOnHisRow) {
  addEvents(3);
  auto* log = static_cast<RowTable*>(workspace.open("TEventLogDlg"));
  log->setFocus();
  press(Qt::Key_Down);
  site.events.AddSystemEvent("Newer");
  log->followNew();
  EXPECT_EQ(cell(log, 0, 1), "Newer");
  // The operator's row has moved down by one, from row 1 to row 2. The selection has to follow the
  // event and not the row number.
  EXPECT_EQ(log->currentRow()->text("ALARMDETAILS"), "Event 2");

  const QPoint at = log->visualRect(log->currentIndex()).center();
  QTest::mouseClick(log->viewport(), Qt::LeftButton, {}, at);
  // Falls between the two clicks of a double click. The refresh must not make the log forget the
  // first one, or the dialog wouldn't open.
  log->refresh();  // another workplace has changed something else
  QTest::mouseDClick(log->viewport(), Qt::LeftButton, {}, at);
  EXPECT_TRUE(log->findChild<QDialog*>());

  // 3 + 1 + 195 events make 199 rows, so row 198 is the oldest. Five newer ones push it to row
  // 203, and the selection has to go with it.
  addEvents(195);
  log->refresh();
  log->setCurrentIndex(log->model()->index(198, 0));
  addEvents(5);
  log->refresh();
  EXPECT_EQ(log->currentIndex().row(), 203) << "the last one of a page";
}

TEST_F(MonitoringTest, AResponseStaysInTheSystemOfItsAlarm) {
  const int number = alarm("Gate forced");
  // Alarm numbers are counted separately in each system. Both alarms get the same number here, so
  // a response stored by number alone would reach the wrong one.
  ASSERT_EQ(site.events.append({{"SYSTEMNO", 2}, {"ALARMDETAILS", "Holdup"}, {"ACTION", "Police came"}}, true), number);
  QWidget* window = workspace.open("TAlarmRespFrm");
  auto* response = window->findChildren<QPlainTextEdit*>()[1];
  response->setFocus();
  type("Guard sent");
  // Changes the system while a response is still unsaved. The refresh has to store it under system
  // 1 before it shows the alarm of system 2.
  site.session.GlobalSystemNo = 2;
  site.alarms.refresh();
  EXPECT_EQ(site.database.find("ALARM", {1, number})->text("ACTION"), "Guard sent");
  EXPECT_EQ(response->toPlainText(), "Police came");

  type(" twice");
  // Hiding the window must store the response just as closing does.
  window->hide();
  EXPECT_EQ(site.alarms.response(number), "Police came twice");
}

TEST_F(MonitoringTest, AResponseThatCantBeStoredYetStaysInItsWindow) {
  if (workspace.database.alias().engine != DatabaseAlias::Engine::SQLite) GTEST_SKIP() << "The trigger is SQLite's";
  const int number = alarm("Gate forced");
  // Closing may delete the window, so the pointer has to notice it. The checks below test it
  // before they use it.
  const QPointer<QWidget> window = workspace.open("TAlarmRespFrm");
  window->findChildren<QPlainTextEdit*>()[1]->setFocus();
  type("Guard sent");
  site.database.execute("ALARM",
                        R"(CREATE TRIGGER "AWAY" BEFORE UPDATE ON "ALARM" BEGIN SELECT RAISE(ABORT, 'away'); END)");
  // The trigger makes each update of ALARM fail, so the response can't be stored. The window has
  // to refuse to close, or the text would be lost.
  window->close();
  EXPECT_TRUE(window && window->isVisible());
  site.database.execute("ALARM", R"(DROP TRIGGER "AWAY")");
  press(Qt::Key_Escape);
  EXPECT_FALSE(window && window->isVisible());
  EXPECT_EQ(site.alarms.response(number), "Guard sent");
}

TEST_F(MonitoringTest, EveryChangeOfThePendingAlarmsBeepsAnew) {
  site.preferences.BeepCheck = true;
  AlarmNotice notice(site, nullptr);
  int beeps = 0;
  QObject::connect(&notice, &AlarmNotice::beep, [&] { ++beeps; });
  // Counts the beeps of ten ticks after a refresh and sets the counter back to 0 for the next
  // call. A round has six beeps, so ten ticks are enough to let it end.
  const auto beepsAfterRefresh = [&] {
    site.alarms.refresh();
    for (int second = 0; second < 10; ++second) notice.tick();
    return std::exchange(beeps, 0);
  };
  const int first = alarm("Gate forced");
  EXPECT_EQ(beepsAfterRefresh(), 6);
  // An ordinary event is no pending alarm. The 0 also shows that the round before has really
  // ended.
  addEvents(1);
  EXPECT_EQ(beepsAfterRefresh(), 0);
  site.database.insert("ALARMAC", {{"SYSTEMNO", 1}, {"ALARMNUMBER", -9}});  // as another workplace does
  EXPECT_EQ(beepsAfterRefresh(), 6);
  // A pending alarm that disappears is a change too, and starts a new round.
  site.database.remove("ALARMAC", {1, first});
  EXPECT_EQ(beepsAfterRefresh(), 6);
}

TEST_F(MonitoringTest, AlarmListTakesTheStoredColourAndClosesWithTheLastAlarm) {
  const int first = alarm("Gate forced", 0x0000FF);  // red
  QWidget* list = workspace.open("TAlarmDlg");
  // Looks at painted pixels because the model's colour alone wouldn't show whether the selection
  // paints over it. The limits leave room for the smoothed edges of the letters.
  const QImage picture = static_cast<RowTable*>(list)->viewport()->grab().toImage();
  int red = 0;
  for (int y = 0; y < picture.height(); ++y)
    for (int x = 0; x < picture.width(); ++x)
      red += qRed(picture.pixel(x, y)) > 200 && qGreen(picture.pixel(x, y)) < 60;
  EXPECT_GT(red, 20) << "although it is selected";
  const int second = alarm("Window broken");
  site.alarms.refresh();
  EXPECT_EQ(cell(list, 0, 1), "Window broken");
  // One alarm is still pending, so the list must stay. It closes only with the second.
  site.alarms.acknowledge({first}, false);
  EXPECT_TRUE(list->isVisible());
  site.alarms.acknowledge({second}, false);
  EXPECT_FALSE(list->isVisible());
}

TEST_F(MonitoringTest, NoColourHidesAnAlarm) {
  // Colours are stored with blue in the high byte and red in the low one, so 0xF0FFFF is a pale
  // yellow. For colours that can't be read on the list's background the model gives none, and the
  // view's own text colour is used.
  for (const int unreadable : {0xFFFFFF, 0xF0FFFF, 0xC0C0C0}) alarm("Gate forced", unreadable);
  const auto* model = static_cast<RowTable*>(workspace.open("TAlarmDlg"))->model();
  for (int row = 0; row < 3; ++row) EXPECT_FALSE(model->index(row, 1).data(Qt::ForegroundRole).isValid());
}

TEST_F(MonitoringTest, ADarkDesktopHidesNoAlarm) {
  // The palette belongs to the whole application and has to be put back at the end. An ASSERT in
  // between could leave the test early and hand the dark palette on to the next ones.
  const QPalette usual = QApplication::palette();
  QPalette dark = usual;
  dark.setColor(QPalette::Base, QColor(27, 30, 32));
  dark.setColor(QPalette::Text, Qt::white);
  QApplication::setPalette(dark);
  alarm("Gate forced", 0x800000);  // dark blue
  alarm("Window broken");
  const auto* list = static_cast<RowTable*>(workspace.open("TAlarmDlg"));
  // Row 1 is the older alarm. Its dark blue can't be read on the dark background, so the model
  // must hold it back.
  EXPECT_FALSE(list->model()->index(1, 1).data(Qt::ForegroundRole).isValid());
  const QImage row = list->viewport()->grab(list->visualRect(list->model()->index(0, 1))).toImage();
  int black = 0;
  for (int y = 0; y < row.height(); ++y)
    for (int x = 0; x < row.width(); ++x) black += qGray(row.pixel(x, y)) < 50;
  EXPECT_GT(black, 20) << "on the silver of the selected row";
  QApplication::setPalette(usual);
}

TEST_F(MonitoringTest, QueueViewersShowAndClearOnlyTheirCommands) {
  // One command waits to be sent at once, the other only for tomorrow. TCmdQueFrm must list and
  // delete the first and leave the second to TCmdQueIdleFrm.
  site.queue.AddCommand({.request = RequestType::Arm, .record = RecordType::Area, .panel = 1, .first = 1, .last = 1});
  site.queue.AddTimedCommand({.request = RequestType::Upload, .panel = 1, .first = 1, .last = 1},
                             QDateTime::currentDateTime().addDays(1));
  auto* window = workspace.open("TCmdQueFrm");
  EXPECT_EQ(window->findChild<RowTable*>()->model()->rowCount(), 1);
  click(window, "Delete");
  EXPECT_EQ(window->findChild<RowTable*>()->model()->rowCount(), 0);
  EXPECT_EQ(site.queue.count(1), 0);
  EXPECT_EQ(site.queue.timedCount(1), 1);

  // A lost card that is no longer sent opens its doors for good.
  const auto clear = [this](const char* viewer) {
    for (QAction* action : workspace.open(viewer)->findChildren<QAction*>())
      if (action->text() == "Clear All Commands") action->trigger();
    EXPECT_TRUE(comesTrue([this] { return !site.queue.isClearing(); }));
    return workspace.shell.said.filter("Download all users").size();
  };
  // The count goes to 1 with the timed command, stays there when nothing is left to clear and when
  // an upload of users is cleared, and reaches 2 only with a download of a user.
  EXPECT_EQ(clear("TCmdQueIdleFrm"), 1);
  EXPECT_EQ(site.queue.timedCount(1), 0);
  EXPECT_EQ(clear("TCmdQueIdleFrm"), 1);
  site.queue.AddCommand({.request = RequestType::Upload, .record = RecordType::User, .panel = 1});
  EXPECT_EQ(clear("TCmdQueFrm"), 1);
  site.queue.AddCommand({.request = RequestType::Download, .record = RecordType::User, .panel = 1, .first = 7});
  EXPECT_EQ(clear("TCmdQueFrm"), 2);

  // The panel may have deleted its inputs already.
  EXPECT_TRUE(workspace.shell.said.filter("Programming").isEmpty());
  // Two inputs of one panel are cleared together and must lead to a single message.
  for (int input : {5, 6})
    site.queue.AddCommand(
        {.request = RequestType::Download, .record = RecordType::Input, .panel = 2, .first = input, .last = input});
  clear("TCmdQueFrm");
  EXPECT_EQ(workspace.shell.said.filter("Programming was cleared that Drovanteer 2 hasn't got").size(), 1);
}

TEST_F(MonitoringTest, ACommandThatIsHeldBackIsListedUntilItIsDeletedClearedOrAnswered) {
  site.queue.AddTimedCommand({.request = RequestType::Upload, .panel = 1, .first = 1, .last = 1},
                             QDateTime::currentDateTime().addDays(1));
  const QWidget* window = workspace.open("TCmdQueFrm");
  const auto* listed = window->findChild<RowTable*>()->model();
  // Each ending has to leave nothing held and nothing listed, because the next round starts from
  // an empty list. The timed command has to outlast all three, as the last check shows.
  const std::vector<std::function<void()>> endings{
      [&] { click(window, "Delete"); },
      [&] { click(window, "Clear All Commands"); },
      [&] { settleHeldControls(site, heldControls(site), false); },
  };
  for (const auto& end : endings) {
    site.queue.AddCommand(
        {.request = RequestType::Open, .record = RecordType::Door, .panel = 1, .first = 1, .last = 1});
    holdControls(site);
    EXPECT_TRUE(comesTrue([&] { return listed->rowCount() == 1; }));
    end();
    EXPECT_TRUE(heldControls(site).empty());
    EXPECT_TRUE(comesTrue([&] { return listed->rowCount() == 0; }));
  }
  EXPECT_EQ(workspace.open("TCmdQueIdleFrm")->findChild<RowTable*>()->model()->rowCount(), 1);
}

TEST_F(MonitoringTest, DeleteRemovesOnlyTheCommandThatWasSelected) {
  for (int area : {1, 2, 3, 4})
    site.queue.AddCommand({.request = RequestType::Arm, .record = RecordType::Area, .panel = 1, .first = area});
  const QWidget* window = workspace.open("TCmdQueFrm");
  auto* list = window->findChild<RowTable*>();
  // The selected command disappears without the operator's doing. The Delete that follows must not
  // hit the one that moves into its row, so three remain.
  site.queue.remove(1, list->currentRow()->integer("COMMANDID"));  // it has been sent
  EXPECT_TRUE(comesTrue([&] { return list->model()->rowCount() == 3; }));
  click(window, "Delete");
  EXPECT_EQ(site.queue.count(1), 3);
  // After an explicit choice Delete works again. After the operator's own Delete the selection
  // moves on, so the second click takes another command and one is left.
  list->goToFirst();
  click(window, "Delete");
  EXPECT_TRUE(comesTrue([&] { return list->model()->rowCount() == 2; }));
  click(window, "Delete");
  EXPECT_EQ(site.queue.count(1), 1);

  // The queue has made room: another command has the id.
  const int id = list->currentRow()->integer("COMMANDID");
  site.queue.remove(1, id);
  // The same id now stands for a command to another panel. Delete has to notice that this isn't
  // the row that was selected, so comparing ids isn't enough.
  site.database.insert("CMDQUE", {{"SYSTEMNO", 1}, {"COMMANDID", id}, {"DROVANO", 2}});
  click(window, "Delete");
  EXPECT_EQ(site.queue.count(1), 1);
}

TEST_F(MonitoringTest, APanelThatIsOutOfUseIsListedAsSuch) {
  site.database.insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 7}, {"PORT", 2}, {"MODE", 0}});
  auto* states = static_cast<TDrovaState*>(workspace.open("TDrovaState"));
  ASSERT_EQ(states->count(), 1);
  EXPECT_EQ(states->item(0)->text(), "Port 2 Drova 7 Offline, Not Active, Not In Use");

  // The panel is in use now, but there is no PORTS row for its port 2. As soon as that row exists,
  // the panel leaves the list.
  site.database.update("DROVA", {1, 7}, {{"MODE", 1}});
  states->Refresh();
  EXPECT_EQ(states->item(0)->text(), "Port 2 Drova 7 Offline, Not Active, Port Not Set Up");
  site.database.insert("PORTS", {{"SYSTEMNO", 1}, {"DEVICENO", 2}, {"COMMSMODE", 1}});
  states->Refresh();
  EXPECT_EQ(states->count(), 0);

  // The description looks like markup. It has to appear literally in the item, and the tool tip,
  // once rendered, has to read the same.
  site.database.insert("NODETYPES", {{"NODETYPE", 99}, {"DESCRIPTION", "<b>New"}});
  workspace.panels.states = {{.port = 2, .panel = 7, .mode = 1, .active = true, .onLine = true, .nodeType = 99}};
  states->Refresh();
  ASSERT_EQ(states->count(), 1);
  EXPECT_TRUE(states->item(0)->text().contains("<b>New"));
  EXPECT_EQ(asRead(states->item(0)->toolTip()), states->item(0)->text());
}

TEST(PanelStateLine, SaysHowEveryPanelIsDoing) {
  // Day and month differ, so that the expected 09/03/2026 shows which comes first.
  const QDateTime time(QDate(2026, 3, 9), QTime(7, 5));
  struct Case {
    PanelState panel;
    QString model;
    QString line;
  };
  // The second case passes a model that must not appear in the line of an offline panel. The third
  // has both times, with the dial time first. The space after each time belongs to the text, also
  // at the end of the line.
  const Case cases[] = {
      {{.port = 1, .panel = 2, .mode = 4, .active = true, .onLine = true, .responding = true, .entityNames = true},
       "Drovanteer10",
       "Port 1 Drova 2 Online, Active, IP, Drovanteer10, Entity Names, 60min Comms"},
      {{.port = 1, .panel = 2, .mode = 1, .active = true, .lastPoll = time, .memoryKind = 5},
       "Drovanteer10",
       "Port 1 Drova 2 Offline, No Resp, Direct Connect Last Poll 09/03/2026 07:05:00 , Small Memory"},
      {{.port = 3, .panel = 9, .mode = 3, .lastPoll = time, .dialTime = time, .memorySize = 2},
       "",
       "Port 3 Drova 9 Offline, Not Active, Call-Back: Waiting For a Call DialTime 09/03/2026 07:05:00  Last Poll "
       "09/03/2026 07:05:00 "},
      {{.port = 3,
        .panel = 9,
        .mode = 2,
        .active = true,
        .onLine = true,
        .responding = true,
        .memoryKind = 1,
        .memorySize = 1},
       "V8",
       "Port 3 Drova 9 Online, Active, Multi-Ring, V8, KVZ (Small), Large Memory"},
  };
  for (const Case& each : cases) EXPECT_EQ(panelStateLine(each.panel, each.model), each.line);
}

}  // namespace
