#include <gmock/gmock.h>

#include <QMdiSubWindow>
#include <QPushButton>
#include <QScrollBar>
#include <QToolButton>

#include "support/FindButton.h"
#include "windows/editor/TZeltForm.h"
#include "windows/lists/PickList.h"
#include "windows/lists/RowTable.h"
#include "windows/widgets/bound/TAreasPanel.h"
#include "windows/widgets/bound/TVEdit.h"
#include "zeltlite/ShellFixture.h"

namespace {

using testing::ElementsAre;

// The real windows in the real main window.
struct DeskTest : ShellFixture {
  DeskTest() {
    addSystem(1, true);
    addGuard();
    database->insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"NODETYPE", 2}});
    database->insert("AREA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"DEVICENO", 1}, {"DESCRIPTION", "Hall"}});
  }
  void openOnSmallScreen() {
    open();
    form->showNormal();
    ASSERT_TRUE(comesTrue([this] {
      form->resize(960, 500);
      QTest::qWait(50);
      return !form->isMaximized() && form->size() == QSize(960, 500);
    }));
  }
  QRect onScreen(const QWidget* widget) const { return {widget->mapTo(form.get(), QPoint()), widget->size()}; }
};

TEST_F(DeskTest, OtherWindowsDontLeadToAForbiddenEditor) {
  forbid("Admin1");
  open();
  for (const SearchListInfo* list : {&TDrovaSrchlst, &TAreaSrchlst}) {
    const TGenSrchLstobjFrm dialog(*form, *list, 0, nullptr);
    for (const auto* button : dialog.findChildren<QPushButton*>())
      EXPECT_EQ(button->isEnabled(), button->text() != "&New" || list == &TAreaSrchlst) << list->table;
  }
  TVEdit* panel = static_cast<TZeltForm*>(form->open("TE_AreaFrm"))->keyEdit("DROVANTEERNO");
  panel->setFocus();
  panel->selectAll();
  type("9");
  press(Qt::Key_Tab);
  EXPECT_TRUE(comesTrue([this] { return !boxes.texts.isEmpty(); }));
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Drovanteer does not exist"));
}

TEST_F(DeskTest, ControlWindowStartsInItsListAndItsButtonsComeBeforeTheMenu) {
  open();
  form->open("TCommand_Area");
  EXPECT_TRUE(qobject_cast<RowTable*>(keyboard()));
  press(Qt::Key_Space);
  for (size_t commands = 1; commands <= 2; ++commands) {
    boxes.answers = {QMessageBox::Yes};  // the panel doesn't answer
    press(Qt::Key_A, Qt::AltModifier);
    ASSERT_FALSE(qApp->activePopupWidget());
    EXPECT_TRUE(comesTrue([&] { return database->rows("CMDQUE", {1}).size() == 1; }));
    form->site().queue.removeAll(1);
  }
}

TEST_F(DeskTest, ASpaceDoesntRepeatTheCommandThatWasClicked) {
  open();
  QWidget* control = form->open("TCommand_Area");
  press(Qt::Key_Space);
  boxes.answers = {QMessageBox::Yes, QMessageBox::Yes};  // the panel doesn't answer
  QTest::mouseClick(findButton(control, "&Arm"), Qt::LeftButton);
  EXPECT_TRUE(comesTrue([this] { return database->rows("CMDQUE", {1}).size() == 1; }));
  form->site().queue.removeAll(1);
  press(Qt::Key_Space);
  QTest::qWait(200);
  EXPECT_TRUE(database->rows("CMDQUE", {1}).empty());
}

TEST_F(DeskTest, EnterAloneDeletesNothing) {
  qApp->removeEventFilter(&boxes);
  open();
  form->open("TE_AreaFrm");
  QTimer enter;
  int questions = 0;
  QObject::connect(&enter, &QTimer::timeout, [&] {
    if (QWidget* box = qApp->activeModalWidget()) {
      ++questions;
      QTest::keyClick(box, Qt::Key_Return);
    }
  });
  enter.start(20);
  press(Qt::Key_F5);
  EXPECT_GT(questions, 0);
  EXPECT_TRUE(database->exists("AREA", {1, 1, 1}));
}

TEST_F(DeskTest, OnASmallScreenNothingIsCrushedAndTheAlarmListCoversNoToolbar) {
  openOnSmallScreen();
  auto* editor = static_cast<TZeltForm*>(form->open("TEd_InputFrm"));
  const auto isWhole = [](const QWidget* widget) {
    return widget->size().expandedTo(widget->minimumSizeHint()) == widget->size();
  };
  item("WindowTileItem").trigger();
  const QWidget* alarms = form->open("TAlarmDlg")->parentWidget();
  const QSize readable = alarms->size();
  const auto check = [&](const char* when) {
    EXPECT_TRUE(comesTrue([&] { return !onScreen(alarms).intersects(onScreen(editor->button(EditorCommand::Save))); }))
        << when;
    EXPECT_NEAR(alarms->height(), readable.height(), 5) << when;
    EXPECT_TRUE(isWhole(editor)) << when;
    for (const auto* edit : editor->findChildren<TVEdit*>())
      EXPECT_TRUE(!edit->isVisible() || edit->height() >= edit->minimumSizeHint().height()) << when;
  };
  check("opened");
  form->open("TEventLogDlg");
  form->open("TCommand_Door");
  item("WindowTileItem").trigger();
  check("tiled");
  QScrollBar* bar = form->findChild<QMdiArea*>()->verticalScrollBar();
  const QRect inSight = onScreen(alarms);
  bar->setValue(bar->maximum());
  EXPECT_GT(bar->value(), 0);
  EXPECT_EQ(onScreen(alarms), inSight);
  item("WindowCascadeItem").trigger();
  check("cascaded");
  editor->parentWidget()->showMaximized();
  check("maximised");
}

TEST_F(DeskTest, AWindowThatIsChosenAgainStaysBehindTheAlarmList) {
  open();
  const QWidget* alarms = form->open("TAlarmDlg")->parentWidget();
  form->open("TEventLogDlg")->parentWidget()->showMaximized();
  form->open("TEventLogDlg");
  EXPECT_TRUE(comesTrue([&] {
    const QWidget* inFront = alarms->parentWidget()->childAt(alarms->geometry().center());
    return alarms->isAncestorOf(inFront);
  }));
}

// It became a part of the name of whoever was shown. But the rest of a name that is being typed is no number.
TEST_F(DeskTest, ANumberIsTypedAlsoIntoAnEditorThatIsChosenAgain) {
  database->insert("USERS", {{"SYSTEMNO", 1}, {"DEVICENO", 1}, {"FIRST_NAME", "Ann"}});
  open();
  auto* users = static_cast<TZeltForm*>(form->open("TE_UserFrm"));
  press(Qt::Key_Tab);
  form->open("TE_UserFrm");
  type("7");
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
  for (const char* when : {"opened", "chosen again", "brought by an alarm"}) {
    form->open("TAlarmDlg")->parentWidget()->showMaximized();
    const bool isByAlarm = when == QString("brought by an alarm");
    const auto opening = isByAlarm ? Opening::WithoutKeyboard : Opening::WithKeyboard;
    const QWidget* log = form->open("TEventLogDlg", opening)->parentWidget();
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
  boxes.answers = {QMessageBox::Yes, QMessageBox::No};
  form->close();
  EXPECT_TRUE(comesTrue([] { return !qApp->activeModalWidget(); }));
  EXPECT_THAT(boxes.takeTexts().join('|').toStdString(),
              testing::MatchesRegex("Record has Changed.*\\|Some panels may still let in people.*"));
  EXPECT_TRUE(form->find("TE_UserFrm"));
}

TEST_F(DeskTest, TheWindowOfANewAlarmTakesNoClickThatIsMeantForTheWindowInUse) {
  open();
  form->site().preferences.AlarmRespCheck = true;
  form->open("TAlarmDlg");
  QWidget* areas = form->open("TCommand_Area");
  ASSERT_TRUE(areas && comesTrue([&] { return areas->isAncestorOf(keyboard()); }));
  form->site().events.append({{"ALARMDETAILS", "Door open"}}, true);
  form->site().alarms.refresh();
  const QWidget* response = form->find("TAlarmRespFrm");
  ASSERT_TRUE(response);
  const QWidget* arm = findButton(areas, "Arm");
  const QRect target(arm->mapToGlobal(QPoint()), arm->size());
  EXPECT_TRUE(comesTrue([&] { return !response->frameGeometry().intersects(target); }));
}

TEST_F(DeskTest, AResponseIsTypedForTheAlarmThatIsShown) {
  open();
  PendingAlarms& alarms = form->site().alarms;
  form->site().preferences.AlarmRespCheck = true;
  form->site().preferences.ViewAllWindows = true;
  form->site().events.append({{"ALARMDETAILS", "Mains fail"}}, true);
  item("Logout1").trigger();
  logOn();
  ASSERT_TRUE(comesTrue([this] { return form->find("TAlarmDlg") && form->isActiveWindow(); }));
  const int older = form->site().events.append({{"ALARMDETAILS", "Door open"}}, true);
  alarms.refresh();
  const auto response = [this] { return form->find("TAlarmRespFrm"); };
  form->open("TCommand_Area");
  ASSERT_TRUE(comesTrue([&] { return qobject_cast<RowTable*>(keyboard()); }));
  type("On a list");  // of devices, where spaces choose
  EXPECT_TRUE(comesTrue([&] { return response()->isActiveWindow(); }));
  response()->close();
  EXPECT_EQ(alarms.response(older), "On a list (GUARD)");
  form->find("TCommand_Area")->parentWidget()->close();
  ASSERT_TRUE(comesTrue([&] { return !response() && qobject_cast<RowTable*>(keyboard()); }));
  const int newer = form->site().events.append({{"ALARMDETAILS", "Holdup"}}, true);
  alarms.refresh();
  type("Police called");
  EXPECT_TRUE(comesTrue([&] { return response()->isActiveWindow(); }));
  item("Logout1").trigger();
  EXPECT_EQ(alarms.response(newer), "Police called (GUARD)");  // another may acknowledge the alarm
}

TEST_F(DeskTest, AKeyThatAnswersANewAlarmCommandsNothingBehindIt) {
  for (const char* table : {"DOOR", "RELAYMAP"})
    database->insert(table, {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"DEVICENO", 17}});
  open();
  form->site().preferences.AlarmRespCheck = true;
  form->open("TAlarmDlg");
  for (const auto& [control, key] :
       {std::pair{"TCommand_Area", Qt::Key_A}, {"TCommand_Door", Qt::Key_L}, {"TCommand_Relay", Qt::Key_R}}) {
    form->open(control);
    press(Qt::Key_Space);
    form->site().events.append({{"ALARMDETAILS", "Holdup"}}, true);
    form->site().alarms.refresh();
    press(Qt::Key_Down);  // the hand was on its way
    QWidget* response = form->find("TAlarmRespFrm");
    ASSERT_TRUE(comesTrue([response] { return findButton(response, "&Ack")->isEnabled(); }));
    press(Qt::Key_Shift);                // wakes the screen
    boxes.answers = {QMessageBox::Yes};  // the panel doesn't answer
    press(key, Qt::AltModifier);
    EXPECT_TRUE(comesTrue([response] { return response->isActiveWindow(); })) << control;
    EXPECT_FALSE(form->site().alarms.isEmpty());
    EXPECT_TRUE(database->rows("CMDQUE", {1}).empty()) << control;
    response->close();
  }
}

// The keyboard was in the alarm list, and nothing was saved, though the editor lay in front.
TEST_F(DeskTest, TheEditorInFrontIsSavedWhateverAlarmsCame) {
  open();
  auto* editor = static_cast<TZeltForm*>(form->open("TE_AreaFrm"));
  editor->FindRecord(1, 1);
  editor->pages().setValue("DESCRIPTION", "Lobby");
  QWidget* control = form->open("TCommand_Area");
  auto* alarms = static_cast<RowTable*>(form->open("TAlarmDlg", Opening::WithoutKeyboard));
  form->open("TAlarmDlg", Opening::WithoutKeyboard);  // another alarm
  QCoreApplication::processEvents();
  control->parentWidget()->close();
  EXPECT_TRUE(comesTrue([&] { return editor->isAncestorOf(keyboard()); })) << "where he came from";

  for (const char* name : {"Lobby", "Foyer"}) {
    editor->pages().setValue("DESCRIPTION", name);
    QTest::mouseClick(alarms->viewport(), Qt::LeftButton);
    ASSERT_FALSE(editor->isAncestorOf(keyboard()));
    press(Qt::Key_F3);
    EXPECT_EQ(database->find("AREA", {1, 1, 1})->text("DESCRIPTION"), name);
  }

  const QWidget* next = form->open("TE_AreaFrm");
  control = form->open("TCommand_Door");
  form->open("TAlarmDlg", Opening::WithoutKeyboard);
  control->parentWidget()->close();
  EXPECT_TRUE(comesTrue([&] { return next->isAncestorOf(keyboard()); })) << "also after a look at the list";
}

TEST_F(DeskTest, WhoTypesInAnotherProgramWhenAnAlarmComesGivesNoCommand) {
  open();
  form->site().preferences.MaximizeCheck = true;
  form->open("TAlarmDlg");
  QWidget* control = form->open("TCommand_Area");
  press(Qt::Key_Space);
  findButton(control, "&Arm")->setFocus();
  form->showMinimized();
  ASSERT_TRUE(comesTrue([] { return !QApplication::activeWindow(); }));
  form->site().events.append({{"ALARMDETAILS", "Holdup"}}, true);
  form->site().alarms.refresh();
  ASSERT_TRUE(comesTrue([this] { return form->isActiveWindow(); }));
  EXPECT_TRUE(comesTrue([this] { return form->find("TAlarmDlg")->hasFocus(); }));
}

TEST_F(DeskTest, NorDoesHeAnswerAnOpenQuestion) {
  open();
  form->site().preferences.MaximizeCheck = true;
  form->open("TAlarmDlg");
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

// It went to whichever window had been opened first. There the key of Ack, pressed once more, armed the selected areas.
TEST_F(DeskTest, AfterTheLastAlarmTheKeyboardIsWhereItWasBefore) {
  open();
  form->open("TCommand_Area");
  const QWidget* editor = form->open("TE_AreaFrm");
  form->site().events.append({{"ALARMDETAILS", "Holdup"}}, true);
  form->open("TAlarmDlg");
  press(Qt::Key_Return);
  ASSERT_TRUE(comesTrue([this] { return form->find("TAlarmRespFrm")->isActiveWindow(); }));
  findButton(form->find("TAlarmRespFrm"), "&Ack")->click();
  QTest::qSleep(200);  // the database is busy, and the main window already the active one
  ASSERT_TRUE(comesTrue([this] { return form->isActiveWindow() && !form->find("TAlarmDlg"); }));
  EXPECT_TRUE(editor->isAncestorOf(keyboard()));
}

TEST_F(DeskTest, WhatAnAlarmBringsNeverHidesTheWindowThatSomebodyTypesIn) {
  open();
  const QWidget* log = form->open("TEventLogDlg")->parentWidget();
  const QWidget* editor = form->open("TE_AreaFrm")->parentWidget();
  const auto bringLog = [this] { form->open("TEventLogDlg", Opening::WithoutKeyboard); };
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
  for (int i = 0; i < 2; ++i) {
    const QWidget* map = form->open("TMapsFrm", Opening::WithoutKeyboard)->parentWidget();
    EXPECT_TRUE(log->isAncestorOf(keyboard()));
    EXPECT_TRUE(map->isAncestorOf(log->parentWidget()->childAt(log->geometry().center())));
  }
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
  const auto isPale = [&](int bit) {
    return areas.box(bit)->palette().color(QPalette::WindowText) !=
           qApp->palette().color(QPalette::Active, QPalette::WindowText);
  };
  areas.setState(1, TAreasPanel::State::Disabled, "2");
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
