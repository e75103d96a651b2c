/*
 * Drives the main window and its inner windows as an operator would, with clicks, keys and window
 * activation on an X11 desktop, and checks who has the keyboard, what lies in front and which
 * commands reach the CMDQUE table. The fixture seeds the database in its constructor; a test adds
 * the rows that the login should find, calls open() and then works through form. An alarm is
 * simulated by appending an event and refreshing the pending alarms, and questions are answered
 * from the list in boxes. The window manager acts in its own time, so outcomes that depend on it
 * are polled with comesTrue. Where something must not happen there is nothing to poll for, so a
 * fixed wait comes first.
 */
#include <gmock/gmock.h>
#include <xcb/xcb.h>

#include <QMdiSubWindow>
#include <QMenuBar>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QScrollBar>
#include <QSignalSpy>
#include <QToolButton>
#include <QWindow>

#include "support/BuiltProgram.h"
#include "support/Desktop.h"
#include "support/FindButton.h"
#include "windows/editor/TZeltForm.h"
#include "windows/lists/PickList.h"
#include "windows/lists/RowTable.h"
#include "windows/program/Box.h"
#include "windows/widgets/bound/TAreasPanel.h"
#include "windows/widgets/bound/TVEdit.h"
#include "zeltlite/ShellFixture.h"
#include "zeltlite/control/ControlKinds.h"
#include "zeltlite/shell/dialogs/TFailDialog.h"

namespace {

using testing::ElementsAre;

// The real windows in the real main window.
struct DeskTest : ShellFixture {
  DeskTest() {
    addSystem(1, true);
    addGuard();
    database->insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"NODETYPE", 2}});
    // The key of this row is {1, 1, 1}. Its name matters too: tests type "Hall" into a list and
    // compare it with the text in the editor.
    database->insert("AREA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"DEVICENO", 1}, {"DESCRIPTION", "Hall"}});
  }
  // Asks for the size again on each try, because the window manager may still be leaving the
  // maximised state and override an earlier request. The 50 ms let its answer arrive before the
  // size is compared.
  void openOnSmallScreen() {
    open();
    form->showNormal();
    ASSERT_TRUE(comesTrue([this] {
      form->resize(960, 500);
      QTest::qWait(50);
      return !form->isMaximized() && form->size() == QSize(960, 500);
    }));
  }
  static QPoint placeOf(const QWidget& widget) { return widget.mapToGlobal(widget.rect().center()); }
  // Relative to the main window, not to the scrolled area, so an unchanged value means that the
  // widget stayed in place for the eye even when its parent's contents moved.
  QRect onScreen(const QWidget* widget) const { return {widget->mapTo(form.get(), QPoint()), widget->size()}; }
};

TEST_F(DeskTest, OtherWindowsDontLeadToAForbiddenEditor) {
  forbid("Admin1");
  open();
  for (const SearchListInfo* list : {&TDrovaSrchlst, &TAreaSrchlst}) {
    const TGenSrchLstobjFrm dialog(*form, *list, 0, nullptr);
    // New must be disabled in the list of drovanteers and enabled in that of areas, since only the
    // former leads to the forbidden editor. For "&New" in TDrovaSrchlst both halves of the
    // condition are false, so the button has to be disabled; any other caption makes the first
    // half true.
    for (const auto* button : dialog.findChildren<QPushButton*>())
      EXPECT_EQ(button->isEnabled(), button->text() != "&New" || list == &TAreaSrchlst) << list->table;
  }
  // Only drovanteer 1 exists, so leaving the field with 9 in it must complain. ElementsAre accepts
  // exactly one text: a second box, such as an offer to create the record, would fail the test.
  TVEdit* panel = static_cast<TZeltForm*>(form->open("TE_AreaFrm"))->keyEdit("DROVANTEERNO");
  panel->setFocus();
  panel->selectAll();
  type("9");
  press(Qt::Key_Tab);
  EXPECT_TRUE(comesTrue([this] { return !boxes.texts.isEmpty(); }));
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Drovanteer does not exist"));
}

TEST_F(DeskTest, ControlWindowStartsInItsListAndItsButtonsComeBeforeTheMenu) {
  database->insert("DOOR", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"DEVICENO", 17}});
  open();
  form->open("TCommand_Door");
  EXPECT_TRUE(qobject_cast<RowTable*>(keyboard()));
  press(Qt::Key_Return);
  // The key is pressed in two rounds, and each must give a command instead of opening a menu. The
  // queue is emptied at the end of a round, so the expected size is 1 again in the second and not
  // 2.
  for (size_t commands = 1; commands <= 2; ++commands) {
    boxes.answers = {QMessageBox::Yes};  // the panel doesn't answer
    press(Qt::Key_U, Qt::AltModifier);   // Unlock, or Users
    ASSERT_FALSE(qApp->activePopupWidget());
    EXPECT_TRUE(comesTrue([&] { return database->rows("CMDQUE", {1}).size() == 1; }));
    form->site().queue.removeAll(1);
  }
}

TEST_F(DeskTest, ASpaceDoesntRepeatTheCommandThatWasClicked) {
  open();
  QWidget* control = form->open("TCommand_Area");
  press(Qt::Key_Return);
  // One answer is for the click. The other would let a repeated command pass its question, so that
  // a repetition shows up in the queue instead of stopping at the box.
  boxes.answers = {QMessageBox::Yes, QMessageBox::Yes};  // the panel doesn't answer
  QTest::mouseClick(findButton(control, "Arm"), Qt::LeftButton);
  EXPECT_TRUE(comesTrue([this] { return database->rows("CMDQUE", {1}).size() == 1; }));
  form->site().queue.removeAll(1);
  press(Qt::Key_Space);
  QTest::qWait(200);
  EXPECT_TRUE(database->rows("CMDQUE", {1}).empty());
}

// As a window manager does on a busy desktop: only when the window's place is known.
void tellFrameLate(const QWidget& window) {
  // An array and not a pointer, so that sizeof minus 1 is the length of the name without its
  // terminating zero.
  constexpr char kExtents[] = "_NET_FRAME_EXTENTS";
  xcb_connection_t* server = qApp->nativeInterface<QNativeInterface::QX11Application>()->connection();
  // The reply of xcb is allocated with malloc and belongs to the caller, hence free as the
  // deleter.
  const std::unique_ptr<xcb_intern_atom_reply_t, decltype(&std::free)> extents(
      xcb_intern_atom_reply(server, xcb_intern_atom(server, false, sizeof kExtents - 1, kExtents), nullptr),
      &std::free);
  // The property holds four 32-bit numbers in the order left, right, top, bottom, which differs
  // from the order of QMargins' constructor. The flush sends the request at once; after that the
  // helper waits until Qt has read the new value back.
  const auto tell = [&](const QMargins& frame) {
    const int widths[] = {frame.left(), frame.right(), frame.top(), frame.bottom()};
    xcb_change_property(server, XCB_PROP_MODE_REPLACE, window.winId(), extents->atom, XCB_ATOM_CARDINAL, 32, 4, widths);
    xcb_flush(server);
    ASSERT_TRUE(comesTrue([&] { return window.windowHandle()->frameMargins() == frame; }));
  };
  const QMargins frame = window.windowHandle()->frameMargins();
  // The order makes the state: the margins are taken away, a move event reports the place while no
  // frame is known, and only then do the real margins return.
  tell({});
  QMoveEvent placed(window.geometry().topLeft(), {});
  QApplication::sendEvent(window.windowHandle(), &placed);
  tell(frame);
  // The widget still counts no frame although its window handle has the margins again. This
  // mismatch is what callers need, so the helper fails if it wasn't reached.
  ASSERT_EQ(window.frameGeometry(), window.geometry());
}

// The first one may have closed a window that lay above a command.
TEST_F(DeskTest, ClicksThatFollowEachOtherAtOnePlaceAllBelongToTheWindowOfTheFirst) {
  open();
  QWidget* control = form->open("TCommand_Area");
  control->parentWidget()->move(0, 300);  // there is room above for the others
  auto* arm = findButton(control, "Arm");
  press(Qt::Key_Return);
  // Watches pressed and not clicked, so a mouse button that merely goes down on Arm is noticed
  // too.
  const QSignalSpy pressed(arm, &QAbstractButton::pressed);
  const auto button = [](const char* caption) {
    return [caption](const QWidget& window) { return placeOf(*findButton(&window, caption)); };
  };
  // The window manager draws this title bar outside the widget, so the point is taken from the
  // outer frame: 12 pixels left of its top right corner and 11 below it, where a click closes the
  // window.
  const auto titleBar = [](const QWidget& window) {
    return window.windowHandle()->frameGeometry().topRight() + QPoint(-12, 11);
  };
  // An inner window's title bar is drawn by its QMdiSubWindow, so here the point lies within the
  // parent widget.
  const auto innerTitleBar = [](const QWidget& window) {
    return window.parentWidget()->mapToGlobal(window.parentWidget()->rect().topRight() + QPoint(-12, 12));
  };
  struct Case {
    const char* closedBy;
    const char* window;
    std::function<QPoint(const QWidget&)> place;
    bool isFrameToldLate = false;
  };
  const Case cases[] = {{"Ack", "TAlarmRespFrm", button("&Ack")},
                        {"Cancel", "TAlarmRespFrm", button("&Cancel")},
                        {"its title bar", "TAlarmRespFrm", titleBar},
                        {"its title bar on a busy desktop", "TAlarmRespFrm", titleBar, true},
                        {"an editor's title bar", "TE_UserFrm", innerTitleBar}};
  const int usual = QApplication::doubleClickInterval();
  for (const Case& each : cases) {
    form->site().events.append({{"ALARMDETAILS", "Holdup"}}, true);
    form->site().alarms.refresh();
    QWidget* window = form->open(each.window);
    // What has to be moved is the QMdiSubWindow around an editor, but the window itself where it
    // stands alone on the desktop.
    QWidget* frame = qobject_cast<QMdiSubWindow*>(window->parentWidget()) ? window->parentWidget() : window;
    ASSERT_TRUE(QTest::qWaitForWindowExposed(window));
    ASSERT_TRUE(comesTrue([&] {
      // Shifts the window by the distance between the two points. With the closing place at (500,
      // 200) and Arm at (300, 450) it moves by (-200, 250), and both points coincide. It is
      // repeated until they do, since the window manager may put the window elsewhere.
      frame->move(frame->pos() + placeOf(*arm) - each.place(*window));
      QTest::qWait(100);
      return each.place(*window) == placeOf(*arm);
    }));
    if (each.isFrameToldLate) tellFrameLate(*window);
    // A click at another place ends the series of the case before, so the first click above Arm
    // starts a new one.
    clickOnScreen(form->menuBar()->mapToGlobal(form->menuBar()->rect().bottomRight() - QPoint(9, 9)));  // elsewhere
    QApplication::setDoubleClickInterval(kPatience);  // however slow this machine is
    // The first click closes the window that covers Arm. The second and third then hit the
    // uncovered button and must not press it.
    clickOnScreen(placeOf(*arm), 3);
    QApplication::setDoubleClickInterval(usual);
    EXPECT_FALSE(form->find(each.window)) << each.closedBy;
    EXPECT_TRUE(pressed.isEmpty()) << each.closedBy;
  }
  // After twice the interval the next click no longer belongs to the series. That it does press
  // Arm also proves that the clicks above were aimed at the button and were held back, not merely
  // misplaced.
  QTest::qWait(2 * usual);
  clickOnScreen(placeOf(*arm));
  EXPECT_EQ(pressed.size(), 1) << "later it is meant";
}

TEST_F(DeskTest, MenusStillOpenAndCloseWithQuickClicks) {
  open();
  const QRect title = form->menuBar()->actionGeometry(form->menuBar()->actions()[0]);
  const QPoint place = form->menuBar()->mapToGlobal(title.center());
  for (const auto& [clicks, isOpen] : {std::pair(1, true), {3, false}}) {
    clickOnScreen(place, clicks);
    EXPECT_TRUE(comesTrue([isOpen] { return bool(qApp->activePopupWidget()) == isOpen; }, 5000)) << clicks;
    // A menu left open would take the clicks of the next round, and without the wait those would
    // continue the series of this one.
    if (QWidget* menu = qApp->activePopupWidget()) menu->close();
    QTest::qWait(2 * QApplication::doubleClickInterval());
  }
}

TEST_F(DeskTest, EnterAloneDeletesNothing) {
  // The filter answers boxes by itself. Without it the question stays open until the timer presses
  // Enter.
  qApp->removeEventFilter(&boxes);
  open();
  form->open("TE_AreaFrm");
  QTimer enter;
  int questions = 0;
  // The key press for deleting returns only when the question is closed, so Enter has to come from
  // a timer that fires inside the box's own event loop.
  QObject::connect(&enter, &QTimer::timeout, [&] {
    if (QWidget* box = qApp->activeModalWidget()) {
      ++questions;
      QTest::keyClick(box, Qt::Key_Return);
    }
  });
  enter.start(20);
  press(Qt::Key_F5);
  // Without a question the row would survive for the wrong reason, and the check below would prove
  // nothing.
  EXPECT_GT(questions, 0);
  EXPECT_TRUE(database->exists("AREA", {1, 1, 1}));
}

TEST_F(DeskTest, YAndNAnswerAQuestion) {
  qApp->removeEventFilter(&boxes);
  open();
  Qt::Key key = Qt::Key_N;
  QTimer answer;
  // Holds the key by reference, so setting it to Y below changes what the running timer presses.
  // The timer goes on until the end of the test and also answers what closing the window may ask.
  QObject::connect(&answer, &QTimer::timeout, [&key] {
    if (QWidget* box = qApp->activeModalWidget()) QTest::keyClick(box, key);
  });
  answer.start(300);  // longer than a button takes
  EXPECT_FALSE(confirmed(form.get(), "Delete?"));
  key = Qt::Key_Y;
  EXPECT_TRUE(confirmed(form.get(), "Delete?"));
  form->close();
  EXPECT_TRUE(comesTrue([this] { return !form->isVisible(); }));
}

TEST_F(DeskTest, OnASmallScreenNothingIsCrushedAndTheAlarmListStaysInSight) {
  openOnSmallScreen();
  auto* editor = static_cast<TZeltForm*>(form->open("TEd_InputFrm"));
  QWidget* alarms = form->open("TAlarmDlg")->parentWidget();
  // expandedTo takes the larger width and the larger height, so the sizes are equal only if
  // neither is below the hint. With a hint of 400 x 300 and a size of 380 x 320 the result is 400
  // x 320, and the check fails. Fields on hidden pages are left out, as they needn't have been
  // laid out.
  const auto check = [&](const char* when) {
    EXPECT_EQ(editor->size().expandedTo(editor->minimumSizeHint()), editor->size()) << when;
    for (const auto* edit : editor->findChildren<TVEdit*>())
      EXPECT_TRUE(!edit->isVisible() || edit->height() >= edit->minimumSizeHint().height()) << when;
  };
  check("opened");
  form->open("TEventLogDlg");
  form->open("TCommand_Door");
  item("WindowTileItem").trigger();
  check("tiled");
  // Scrolls the workspace to its end. The value above 0 shows that there was something to scroll,
  // without which the unchanged place of the alarm list would mean nothing.
  QScrollBar* bar = form->findChild<QMdiArea*>()->verticalScrollBar();
  const QRect inSight = onScreen(alarms);
  bar->setValue(bar->maximum());
  EXPECT_GT(bar->value(), 0);
  EXPECT_EQ(onScreen(alarms), inSight);
  item("WindowCascadeItem").trigger();
  check("cascaded");
  editor->parentWidget()->showMaximized();
  check("maximised");
  editor->parentWidget()->close();
  // Puts the list's corner 60 pixels above the lower edge. Shrinking the window from 500 to 400
  // takes about 100 pixels away, so the list would lie below the edge unless it is brought back.
  alarms->move(form->findChild<QMdiArea*>()->viewport()->rect().bottomRight() - QPoint(200, 60));
  form->resize(800, 400);
  EXPECT_TRUE(comesTrue([&] { return alarms->parentWidget()->rect().contains(alarms->geometry()); }, 5000));
}

TEST_F(DeskTest, ANewAlarmBringsItsListForwardAndLeavesTheKeyboard) {
  open();
  const QWidget* alarms = form->open("TAlarmDlg")->parentWidget();
  QWidget* editor = form->open("TE_AreaFrm");
  // childAt finds the innermost visible widget at the point, so a frame is in front if it contains
  // that widget. The place is in the coordinates of the frame's parent, and the frame itself
  // doesn't count as its own ancestor.
  const auto isInFront = [](const QWidget* frame, QPoint place) {
    return frame->isAncestorOf(frame->parentWidget()->childAt(place));
  };
  // The middle of the alarm list, which the editor covers both when maximised and when moved to
  // the corner. One point therefore tells which of the two is above.
  const QPoint shared = alarms->geometry().center();
  for (const bool isMaximised : {true, false}) {
    isMaximised ? editor->parentWidget()->showMaximized() : editor->parentWidget()->showNormal();
    if (!isMaximised) editor->parentWidget()->move(0, 0);
    form->open("TE_AreaFrm");
    const QWidget* typing = keyboard();
    ASSERT_TRUE(comesTrue([&] { return isInFront(editor->parentWidget(), shared); }));
    form->site().events.append({{"ALARMDETAILS", "Holdup"}}, true);
    form->site().alarms.refresh();
    EXPECT_TRUE(isInFront(alarms, shared));
    EXPECT_EQ(keyboard(), typing);
    QTest::mouseClick(editor, Qt::LeftButton, {}, {editor->width() - 3, editor->height() - 3});
    EXPECT_TRUE(isInFront(editor->parentWidget(), shared)) << "where it was clicked";
  }

  database->insert("ALARMAC", {{"SYSTEMNO", 2}, {"ALARMNUMBER", -1}, {"ALARMDETAILS", "Smoke"}});
  addSystem(2, false);
  // The list has to be gone first, or finding it after the change of system wouldn't show that the
  // change has opened it.
  form->find("TAlarmDlg")->parentWidget()->close();
  ASSERT_TRUE(comesTrue([this] { return !form->find("TAlarmDlg"); }));
  editor->parentWidget()->showMaximized();
  form->ChangeSystem(2);
  ASSERT_TRUE(comesTrue([this] { return form->find("TAlarmDlg"); }));
  EXPECT_TRUE(isInFront(form->find("TAlarmDlg")->parentWidget(), shared)) << "those of the next system";
}

// But the rest of a name that is being typed is no number.
TEST_F(DeskTest, ANumberIsTypedAlsoIntoAnEditorThatIsChosenAgain) {
  database->insert("USERS", {{"SYSTEMNO", 1}, {"DEVICENO", 1}, {"FIRST_NAME", "Ann"}});
  open();
  auto* users = static_cast<TZeltForm*>(form->open("TE_UserFrm"));
  press(Qt::Key_Tab);
  form->open("TE_UserFrm");
  type("7");
  // Both fields are joined so that a failure shows where the key went. "7Ann" is the number 7
  // beside an untouched name; "2B7" further down is the number 2 with the 7 added to the name
  // begun with B.
  EXPECT_EQ(users->keyEdit("DEVICENO")->text() + users->pages().text("FIRST_NAME"), "7Ann");
  press(Qt::Key_F4);
  press(Qt::Key_F2);
  type("B");
  form->open("TEventLogDlg");
  form->open("TE_UserFrm");
  type("7");
  EXPECT_EQ(users->keyEdit("DEVICENO")->text() + users->pages().text("FIRST_NAME"), "2B7");
}

TEST_F(DeskTest, AMaximisedAlarmListHidesNoWindowThatIsOpened) {
  open();
  // The first two rounds run the same code, but the log window is new in the first and already
  // there in the second. Only the third opens it without the keyboard.
  for (const char* when : {"opened", "chosen again", "brought by an alarm"}) {
    form->open("TAlarmDlg")->parentWidget()->showMaximized();
    const bool isByAlarm = when == QString("brought by an alarm");
    const auto opening = isByAlarm ? Opening::WithoutKeyboard : Opening::WithKeyboard;
    const QWidget* log = form->open("TEventLogDlg", opening)->parentWidget();
    // The log must be in front in all rounds. The comparison with isByAlarm turns the second
    // condition round: the keyboard has to be in the log after an operator's choice and outside it
    // after an alarm.
    EXPECT_TRUE(comesTrue([&] {
      const QWidget* inFront = log->parentWidget()->childAt(log->geometry().center());
      return log->isAncestorOf(inFront) && log->isAncestorOf(keyboard()) != isByAlarm;
    })) << when;
  }
}

TEST_F(DeskTest, WhoeverSavesWhileQuittingLearnsThatNoPanelHasItYet) {
  database->update("DROVA", {1, 1}, {{"MODE", 1}});
  database->insert("USERS", {{"SYSTEMNO", 1}, {"DEVICENO", 1}, {"LAST_NAME", "Smith"}, {"STATUS", "1"}});
  open();
  auto* editor = qobject_cast<TZeltForm*>(form->open("TE_UserFrm"));
  ASSERT_TRUE(editor);
  editor->pages().setValue("LAST_NAME", "Jones");
  // Yes saves the changed record, and No to the warning that follows stops the quitting, so the
  // editor must still be there at the end.
  boxes.answers = {QMessageBox::Yes, QMessageBox::No};
  form->close();
  EXPECT_TRUE(comesTrue([] { return !qApp->activeModalWidget(); }));
  // Joining the texts with a bar lets one expression check both boxes and their order.
  // MatchesRegex has to match the whole string, hence the trailing wildcards.
  EXPECT_THAT(boxes.takeTexts().join('|').toStdString(),
              testing::MatchesRegex("Record has Changed.*\\|Some panels may still let in people.*"));
  EXPECT_TRUE(form->find("TE_UserFrm"));
}

TEST_F(DeskTest, KeysGoToTheWindowThatHasTheKeyboardWhateverAlarmsCome) {
  open();
  PendingAlarms& alarms = form->site().alarms;
  form->site().preferences.AlarmRespCheck = true;
  form->open("TAlarmDlg");
  form->open("TCommand_Area");
  const QWidget* list = keyboard();
  const int number = form->site().events.append({{"ALARMDETAILS", "Holdup"}}, true);
  alarms.refresh();
  QWidget* response = form->find("TAlarmRespFrm");
  ASSERT_TRUE(response);
  // These letters come after the alarm's window has opened, but the list had the keyboard and must
  // keep it. Nothing of them may end up as a response.
  type("Hall");  // is looked for
  EXPECT_EQ(keyboard(), list);
  EXPECT_EQ(alarms.response(number), "");

  form->open("TAlarmRespFrm");  // with Enter in the alarm list
  ASSERT_TRUE(comesTrue([&] { return response->isActiveWindow(); }));
  type("Police called");
  // The response is still being written when the operator logs out. It has to be stored then, with
  // the name of the one who wrote it.
  item("Logout1").trigger();
  EXPECT_EQ(alarms.response(number), "Police called (GUARD)");  // another may acknowledge the alarm
}

// Without the keyboard, and what is half written isn't stored yet.
TEST_F(DeskTest, TheWindowOfAnAlarmComesFromBehindTheHelpAndOtherPrograms) {
  open();
  PendingAlarms& alarms = form->site().alarms;
  form->site().preferences.AlarmRespCheck = true;
  form->open("TAlarmDlg");
  const int number = form->site().events.append({{"ALARMDETAILS", "Smoke"}}, true);
  alarms.refresh();
  const QWidget* response = form->open("TAlarmRespFrm");
  ASSERT_TRUE(comesTrue([&] { return response->isActiveWindow(); }));
  type("The guard ");
  tellFrameLate(*response);
  // Remembered after the frame was told late, because bringing the window forward in that state
  // must not shift it by the width of its frame.
  const QPoint corner = response->geometry().topLeft();
  const auto isInFront = [&] { return QApplication::topLevelAt(corner) == response; };

  form->showHelp(0);
  BuiltProgram other;
  for (const char* caption : {"Morva Help", "Error"}) {
    if (caption == QString("Error")) other.start("histview");  // which misses its arguments
    ASSERT_TRUE(comesTrue([&] { return hasKeyboard(caption); })) << caption;
    // Puts the active window 60 pixels up and left of the corner so that it covers it. This goes
    // through xdotool because the second of the two windows belongs to another process.
    RunCaptured("xdotool",
                {"getactivewindow", "windowmove", QString::number(corner.x() - 60), QString::number(corner.y() - 60)});
    ASSERT_TRUE(comesTrue([&] { return !isInFront() && !response->isActiveWindow(); })) << caption;
    form->site().events.append({{"ALARMDETAILS", "Holdup"}}, true);
    alarms.refresh();
    EXPECT_TRUE(comesTrue([&] { return isInFront() && response->geometry().topLeft() == corner; }, 5000)) << caption;
    EXPECT_TRUE(hasKeyboard(caption));
  }
  EXPECT_EQ(alarms.response(number), "");
  EXPECT_EQ(response->findChildren<QPlainTextEdit*>()[1]->toPlainText(), "The guard ");
}

// The window has come over a field just before that was clicked.
TEST_F(DeskTest, WhatIsTypedAfterAClickThatANewAlarmHasCaughtIsNoResponse) {
  open();
  form->site().preferences.AlarmRespCheck = true;
  form->open("TAlarmDlg");
  QPlainTextEdit* response = nullptr;
  const auto click = [&](const QWidget* place) {
    const QPoint at = place->mapToGlobal(place->rect().center());
    RunCaptured("xdotool", {"mousemove", QString::number(at.x()), QString::number(at.y()), "click", "1"});
    return comesTrue([&] { return response->window()->isActiveWindow(); });
  };
  // Again where a loaded machine has clicked too late.
  EXPECT_TRUE(comesTrue(
      [&] {
        // Each try needs a window that has just come, so the one from the last try is closed and a
        // new alarm appended. The click has to follow as soon as the window is exposed, while it
        // doesn't yet accept input.
        if (QWidget* last = form->find("TAlarmRespFrm")) last->close();
        if (!comesTrue([&] { return form->isActiveWindow() && !form->find("TAlarmRespFrm"); })) return false;
        form->site().events.append({{"ALARMDETAILS", "Smoke"}}, true);
        form->site().alarms.refresh();
        response = form->find("TAlarmRespFrm")->findChildren<QPlainTextEdit*>()[1];
        if (!QTest::qWaitForWindowExposed(response->window()) || !click(response)) return false;
        type("31/12/2026");
        return response->toPlainText().isEmpty();
      },
      20'000));

  const QWidget* instructions = response->window()->findChildren<QPlainTextEdit*>()[0];
  // Repeats the click until the window accepts one, so clicking in the meantime mustn't prolong
  // the wait. The click is on the instructions, yet the cursor goes to the response field, and
  // from then on typing is meant.
  ASSERT_TRUE(comesTrue([&] { return click(instructions) && response->hasFocus(); })) << "clicking all the time";
  type("Police called");
  EXPECT_EQ(response->toPlainText(), "Police called");
}

// The window of an alarm comes without the keyboard.
TEST_F(DeskTest, NoKeyThatAnswersAnAlarmGivesACommand) {
  open();
  QList<QKeySequence> answers{QKeySequence("Alt+R")};  // Response
  // Read from the buttons themselves, so the set follows their captions: the marked letters give
  // Alt+A and Alt+L.
  for (const char* button : {"&Ack", "Ack A&ll"})
    answers += findButton(form->open("TAlarmRespFrm"), button)->shortcut();
  for (const WindowSpec& control : controlWindows())
    for (const auto* button : form->open(control.key)->findChildren<QPushButton*>())
      EXPECT_FALSE(answers.contains(button->shortcut())) << (control.key + ' ' + button->text()).toStdString();
}

TEST_F(DeskTest, WhoTypesInAnotherProgramWhenAnAlarmComesGivesNoCommand) {
  open();
  form->site().preferences.MaximizeCheck = true;
  form->open("TAlarmDlg");
  QWidget* control = form->open("TCommand_Area");
  press(Qt::Key_Return);
  // The worst place for the keyboard to be: a space that reached this button would press it.
  findButton(control, "Arm")->setFocus();
  form->showMinimized();
  ASSERT_TRUE(comesTrue([] { return !QApplication::activeWindow(); }));
  form->site().events.append({{"ALARMDETAILS", "Holdup"}}, true);
  form->site().alarms.refresh();
  ASSERT_TRUE(comesTrue([this] { return form->isActiveWindow(); }));
  // Sent through the X server, these keys go to whichever window is active, as real typing would.
  // Each Tab could reach a button and the space after it press that button, so the main window has
  // to hold the keyboard itself.
  RunCaptured("xdotool", {"key", "Tab", "space", "Tab", "space"});
  type("Dear John,\r");
  RunCaptured("xdotool", {"key", "Tab", "space", "Tab", "space"});
  QTest::qWait(50);
  EXPECT_TRUE(form->hasFocus());
  EXPECT_FALSE(form->find("TAlarmRespFrm")) << "the rest would become the alarm's response";
  EXPECT_TRUE(database->rows("CMDQUE", {1}).empty());
  // Somebody without a mouse needs a way out of this state: after Alt, Tab moves on to a control
  // again.
  press(Qt::Key_Alt);
  press(Qt::Key_Tab);
  EXPECT_FALSE(form->hasFocus()) << "who has only the keyboard";

  findButton(form->open("TAlarmRespFrm"), "&Ack")->click();
  EXPECT_TRUE(comesTrue([&] { return control->isAncestorOf(keyboard()); }, 5000)) << "where he goes on afterwards";
}

TEST_F(DeskTest, NorDoesHeAnswerAnOpenQuestion) {
  open();
  form->site().preferences.MaximizeCheck = true;
  form->open("TAlarmDlg");
  // Runs while the question is open. Clearing the active window makes the alarm arrive as if
  // another program were in use, without depending on the window manager. The text contains y, n
  // and Enter, which would otherwise answer the box, and it must still be open afterwards.
  boxes.meanwhile = [this] {
    QWidget* box = QApplication::activeWindow();
    QApplication::setActiveWindow(nullptr);
    form->site().events.append({{"ALARMDETAILS", "Holdup"}}, true);
    form->site().alarms.refresh();
    QApplication::setActiveWindow(box);
    type("yes, no\r");
    EXPECT_TRUE(QApplication::activeModalWidget());
  };
  askYesNoCancel(form.get(), "Save changes?");
}

// In another window the key of Ack, pressed once more, could be that of a command.
TEST_F(DeskTest, AfterTheLastAlarmTheKeyboardIsWhereItWasBefore) {
  open();
  // Opened before the editor, so the two possible destinations differ: the keyboard belongs in the
  // editor, which was used last, and not in the window with the commands.
  form->open("TCommand_Area");
  const QWidget* editor = form->open("TE_AreaFrm");
  form->site().events.append({{"ALARMDETAILS", "Holdup"}}, true);
  form->open("TAlarmDlg");
  press(Qt::Key_Return);
  ASSERT_TRUE(comesTrue([this] { return form->find("TAlarmRespFrm")->isActiveWindow(); }));
  findButton(form->find("TAlarmRespFrm"), "&Ack")->click();
  // qSleep handles no events, unlike qWait, so this program stands still while the window manager
  // goes on.
  QTest::qSleep(200);  // the database is busy, and the main window already the active one
  ASSERT_TRUE(comesTrue([this] { return form->isActiveWindow() && !form->find("TAlarmDlg"); }));
  EXPECT_TRUE(editor->isAncestorOf(keyboard()));
}

// In the main window the next space could disarm an area.
TEST_F(DeskTest, WhoeverClosesAWindowGoesOnInTheOneThatHeCameFrom) {
  open();
  const QWidget* control = form->open("TCommand_Area");
  form->site().events.append({{"ALARMDETAILS", "Holdup"}}, true);
  form->site().alarms.refresh();
  QWidget* response = form->open("TAlarmRespFrm");
  // Captures the pointer by reference, because response is set to a newly opened window further
  // down and the same check is used for that one.
  const auto goesOn = [&response] {
    QTest::qWait(300);  // the window manager may change its mind
    return comesTrue([&] { return response->isActiveWindow(); }, 5000);
  };
  ASSERT_TRUE(goesOn());

  clickOnScreen(placeOf(*keyboard()), 1, 3);
  ASSERT_TRUE(qApp->activePopupWidget());
  QTest::keyClick(qApp->activePopupWidget(), Qt::Key_Escape);
  QTest::qWait(200);
  EXPECT_TRUE(goesOn()) << "after a menu";

  for (const int clicks : {1, 2}) {
    form->AddFailedCommand("Arm Area 1");
    auto* failures = form->findChild<TFailDialog*>();
    ASSERT_TRUE(QTest::qWaitForWindowExposed(failures));
    QTest::qWait(500);  // or the click would belong to the last one
    clickOnScreen(placeOf(*findButton(failures, "Ok")), clicks);
    EXPECT_FALSE(failures->isVisible());
    EXPECT_TRUE(goesOn()) << "after a list that has come by itself, with clicks: " << clicks;
  }

  form->AddFailedCommand("Arm Area 2");  // nobody comes from there
  // The box has to stay until it is clicked for real, so the filter that would answer it is
  // removed.
  qApp->removeEventFilter(&boxes);
  showBox(form.get(), QMessageBox::Information, "The backup is done.");
  ASSERT_TRUE(QTest::qWaitForWindowExposed(qApp->activeModalWidget()));
  QTest::qWait(300);
  clickOnScreen(placeOf(*findButton(qApp->activeModalWidget(), "OK")));
  EXPECT_FALSE(qApp->activeModalWidget());
  EXPECT_TRUE(goesOn()) << "after a box of the main window";

  response->close();
  EXPECT_TRUE(comesTrue([&] { return control->isAncestorOf(keyboard()); }, 5000));

  response = form->open("TAlarmRespFrm", Opening::WithoutKeyboard);
  QTest::qWait(1100);  // until it takes clicks
  BuiltProgram other;
  other.start("histview");  // which misses its arguments
  // Both conditions are needed: the other program has the keyboard, and this one has noticed that
  // none of its windows is active. Only then is the other program the place to return to.
  ASSERT_TRUE(comesTrue([] { return hasKeyboard("Error") && !QApplication::activeWindow(); }));
  clickOnScreen(response->mapToGlobal(QPoint(20, response->height() - 60)));
  ASSERT_TRUE(goesOn());
  response->close();
  EXPECT_TRUE(comesTrue([] { return hasKeyboard("Error"); }, 5000)) << "after another program";
}

TEST_F(DeskTest, WhatAnAlarmBringsNeverHidesTheWindowThatSomebodyTypesIn) {
  open();
  const QWidget* log = form->open("TEventLogDlg")->parentWidget();
  const QWidget* editor = form->open("TE_AreaFrm")->parentWidget();
  const auto bringLog = [this] { form->open("TEventLogDlg", Opening::WithoutKeyboard); };
  // Having the keyboard isn't enough: the editor must also be the topmost window at its own
  // centre.
  const auto isInFront = [editor] {
    return editor->isAncestorOf(keyboard()) &&
           editor->isAncestorOf(editor->parentWidget()->childAt(editor->geometry().center()));
  };
  bringLog();
  EXPECT_TRUE(isInFront());
  boxes.meanwhile = bringLog;
  askYesNoCancel(form.get(), "Save changes?");
  EXPECT_TRUE(isInFront());

  // But whoever has clicked an event sees the alarm's map.
  form->open("TEventLogDlg");
  // In the second round the map is already open, and bringing it forward again must give the same
  // result: it covers the log while the keyboard stays there.
  for (int i = 0; i < 2; ++i) {
    const QWidget* map = form->open("TMapsFrm", Opening::WithoutKeyboard)->parentWidget();
    EXPECT_TRUE(log->isAncestorOf(keyboard()));
    EXPECT_TRUE(map->isAncestorOf(log->parentWidget()->childAt(log->geometry().center())));
  }
}

TEST_F(DeskTest, ClosingAWindowLeadsBackToTheOneBeforeWhateverAlarmsHaveBrought) {
  open();
  QWidget* editor = form->open("TE_AreaFrm")->parentWidget();
  editor->showMaximized();
  // Asks whether the first window is on top at the centre of the second. With the same window
  // twice it tells whether that one is uncovered; with the editor and the map it tells that the
  // map has stayed behind.
  const auto isInFront = [editor](const QWidget* frame, const QWidget* other) {
    return frame->isAncestorOf(editor->parentWidget()->childAt(other->geometry().center()));
  };
  for (const bool isMinimised : {false, true}) {
    QWidget* control = form->open("TCommand_Area")->parentWidget();
    if (isMinimised) form->showMinimized();
    ASSERT_TRUE(comesTrue([&] { return isMinimised == !QApplication::activeWindow(); }));
    form->site().events.AddInternalAlarm("Smoke");
    // Finding the list isn't enough: the alarm must also have been taken in, or it could still
    // rearrange windows during the checks below.
    ASSERT_TRUE(comesTrue([this] { return form->find("TAlarmDlg") && !form->site().alarms.hasNew(); }));
    QWidget* alarms = form->find("TAlarmDlg")->parentWidget();
    QWidget* map = form->open("TMapsFrm", Opening::WithoutKeyboard)->parentWidget();
    if (isMinimised) form->showMaximized();
    ASSERT_TRUE(comesTrue([this] { return form->isActiveWindow(); }));
    EXPECT_TRUE(control->isAncestorOf(keyboard())) << isMinimised;
    control->close();
    EXPECT_TRUE(editor->isAncestorOf(keyboard())) << isMinimised;
    EXPECT_TRUE(isInFront(alarms, alarms)) << isMinimised;
    EXPECT_TRUE(isInFront(editor, map)) << isMinimised;
    alarms->close();
    map->close();
    ASSERT_TRUE(comesTrue([this] { return !form->find("TCommand_Area") && !form->find("TMapsFrm"); }));
  }

  // Nor does its map hide where the keyboard goes when no alarm is left.
  QWidget* control = form->open("TCommand_Area")->parentWidget();
  QWidget* alarms = form->open("TAlarmDlg")->parentWidget();
  form->open("TMapsFrm", Opening::WithoutKeyboard);
  // The map has to cover the command window first, or its being in front at the end would show
  // nothing.
  ASSERT_FALSE(isInFront(control, control));
  alarms->close();
  EXPECT_TRUE(control->isAncestorOf(keyboard()));
  EXPECT_TRUE(isInFront(control, control));
}

// What is typed there would open the newest alarm and become its response.
TEST_F(DeskTest, ClosingAWindowDoesntLeadToTheAlarmListThatTheLoginHasOpened) {
  // Inserted before open(), so the login finds an alarm waiting and opens the list by itself.
  database->insert("ALARMAC", {{"SYSTEMNO", 1}, {"ALARMNUMBER", -1}, {"ALARMDETAILS", "Smoke"}});
  open();
  const auto hasKeyboard = [this] { return form->find("TAlarmDlg")->isAncestorOf(keyboard()); };
  EXPECT_TRUE(hasKeyboard()) << "Enter opens the newest alarm";
  form->open("TE_AreaFrm")->parentWidget()->close();
  EXPECT_FALSE(hasKeyboard());

  // The click makes the list a place the operator has chosen, so closing the editor now leads back
  // to it. It goes to the viewport, which receives the mouse events of an item view.
  QTest::mouseClick(static_cast<RowTable*>(form->find("TAlarmDlg"))->viewport(), Qt::LeftButton);
  form->open("TE_AreaFrm")->parentWidget()->close();
  EXPECT_TRUE(hasKeyboard()) << "where the operator came from";
}

// Otherwise the changes go to the record that was shown before.
TEST_F(DeskTest, ANumberThatAnAlarmInterruptsIsStillTaken) {
  database->insert("AREA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"DEVICENO", 2}, {"DESCRIPTION", "Vault"}});
  open();
  auto* editor = static_cast<TZeltForm*>(form->open("TE_AreaFrm"));
  auto* name = editor->pages().control<QLineEdit>("DESCRIPTION");
  for (const bool comesToTheFront : {false, true}) {
    form->site().preferences.MaximizeCheck = comesToTheFront;
    editor->keyEdit("DEVICENO")->setFocus();
    editor->keyEdit("DEVICENO")->selectAll();
    // The number always differs from the record on display: from 1, Hall, to 2, Vault, and in the
    // second round back again. It is left without Tab, so the name changes only if the interrupted
    // number is taken.
    type(comesToTheFront ? "1" : "2");
    form->showMinimized();  // for another program
    ASSERT_TRUE(comesTrue([] { return !QApplication::activeWindow(); }));
    form->site().events.AddInternalAlarm("Holdup");
    ASSERT_TRUE(comesTrue([this] { return form->find("TAlarmDlg") && !form->site().alarms.hasNew(); }));
    if (!comesToTheFront) form->showMaximized();
    ASSERT_TRUE(comesTrue([this] { return form->isActiveWindow(); }));
    QTest::mouseClick(name, Qt::LeftButton);
    EXPECT_TRUE(comesTrue([&] { return name->text() == (comesToTheFront ? "Hall" : "Vault"); })) << comesToTheFront;
  }
}

TEST_F(DeskTest, HomeAndEndReachTheEndsOfALongPickList) {
  // Together with the seeded Hall, which has number 1, this makes 450 rows, so the ends are 1 and
  // 450.
  for (int number = 2; number <= 450; ++number)
    database->insert("AREA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"DEVICENO", number}});
  SearchListView list(TSearchList(*database, TAreaSrchlst));
  list.reload();
  list.show();
  QTest::keyClick(&list, Qt::Key_End);
  EXPECT_EQ(list.current()->device, 450);
  QTest::keyClick(&list, Qt::Key_Home);
  EXPECT_EQ(list.current()->device, 1);
}

TEST_F(DeskTest, LockedBoxesAreReadableAndThoseThatDontApplyArePale) {
  TAreasPanel areas({{"1", 0}, {"2", 1}}, 2);
  // A widget's palette gives the colour for its current state, while the application's is asked
  // for the active one. A disabled box therefore counts as pale unless it was given the normal
  // text colour.
  const auto isPale = [&](int bit) {
    return areas.box(bit)->palette().color(QPalette::WindowText) !=
           qApp->palette().color(QPalette::Active, QPalette::WindowText);
  };
  areas.setState(1, TAreasPanel::State::Disabled, "2");
  // Locking the panel disables box 0 too but must keep it readable, whereas box 1 doesn't apply
  // and stays pale. Disabling the panel as a whole, after the lock is lifted, makes box 0 pale as
  // well.
  areas.setReadOnlyState(true);
  EXPECT_FALSE(areas.box(0)->isEnabled());
  EXPECT_FALSE(isPale(0));
  EXPECT_TRUE(isPale(1));
  areas.setReadOnlyState(false);
  areas.setEnabled(false);
  EXPECT_TRUE(isPale(0));
}

TEST_F(DeskTest, DebugWindowsComeWithTheDebugMode) {
  open();
  EXPECT_FALSE(form->site().session.DebugMode);
  form->showDebugWindows();
  EXPECT_TRUE(form->site().session.DebugMode);
}

}  // namespace
