/*
 * Drives the main window through its menu, keys and public calls, and checks which windows open,
 * who may open them and how faults are shown. The window table, systems and prohibitions are
 * usually laid down before open(), which brings up the form; a prohibition made afterwards is
 * looked at after a new login. Rights are then tested along several roads, such as menu items,
 * form->open() and shortcuts, because closing one road must not leave another open. The remaining
 * tests deal with keyboard focus, repeated messages, port lamps and the delivery of replies.
 */
#include <QAbstractScrollArea>
#include <QClipboard>
#include <QMdiSubWindow>
#include <QPlainTextEdit>
#include <QPointer>
#include <QPushButton>
#include <QTabWidget>

#include "machine/HelpPages.h"
#include "support/FindButton.h"
#include "windows/dialogs/TMessageForm.h"
#include "windows/editor/EditorSpec.h"
#include "windows/editor/RecordWindow.h"
#include "windows/lists/PickList.h"
#include "zeltlite/ShellFixture.h"
#include "zeltlite/editors/Editors.h"
#include "zeltlite/shell/notices/FaultBar.h"

namespace {

// Two light windows replace the fixture's table, so that most tests need no real editor: one that
// may be open several times and one that is single. Tests that need the real windows assign
// allWindows() before open().
struct ShellTest : ShellFixture {
  ShellTest() {
    windows = {};
    windows.add({.key = "TE_AreaFrm", .create = [](Workspace&) { return new QLineEdit; }});
    windows.add({.key = "TE_UserFrm", .create = [](Workspace&) { return new Unsaved; }, .single = true});
  }
};

TEST_F(ShellTest, StoredRightsEnableTheMenuAndKeepTheirPlace) {
  open();
  EXPECT_EQ(database->find("ALUMENU", {kGuard, 3})->text("NAME"), "    System Maintenance");
  EXPECT_EQ(database->rows("ALUMENU", {kGuard}).size(), 174u);
  EXPECT_TRUE(item("Areas1").isEnabled());
  EXPECT_FALSE(item("Inputs1").isEnabled()) << "this test has no such window";
  EXPECT_FALSE(item("CardProgrammer1").isEnabled());

  // The form is already open here, so the prohibition is checked after logging off with Ctrl+L and
  // on again.
  forbid("Areas1");
  QTest::keyClick(form.get(), Qt::Key_L, Qt::ControlModifier);
  EXPECT_FALSE(form->isVisible());
  logOn();
  EXPECT_FALSE(item("Areas1").isEnabled());
  EXPECT_FALSE(form->open("TE_AreaFrm"));
  EXPECT_TRUE(form->allowed("Users2"));
}

TEST_F(ShellTest, WithAllRightsOnlyTheCardProgrammerAndTheDebugMarkAreGrey) {
  windows = allWindows();
  addSystem(1, true);
  open();
  std::vector<std::string> grey;
  // The main menu is walked before the pop-up menu, and ElementsAre compares the order too. Items
  // that are hidden do not count as grey.
  for (const MenuItems& menu : {MainMenu::instance().items(), MainMenu::instance().popup()})
    for (const MenuItem& each : menu)
      if (!each.isSeparator() && item(each.name).isVisible() && !item(each.name).isEnabled())
        grey.push_back(each.name.toStdString());
  EXPECT_THAT(grey,
              testing::ElementsAre("CardProgrammer1", "WriteReaderConfigCards", "DefineCreditUnits1",
                                   "DefineLocationRights1", "Utilities1", "SystemProperties1", "Setup1", "ViewDebug"));
}

TEST_F(ShellTest, NewInEveryListOpensAnEditor) {
  windows = allWindows();
  addSystem(1, false);
  addPanels();
  open();
  // Each list is opened without the menu and its New button pressed. The editor is looked up by
  // the table of the list, so a list whose table has no editor fails here. The texts of all
  // message boxes are compared once after the loop, which means that an unexpected box from any
  // list fails the test as well.
  for (const SearchListInfo& list :
       {TInputSrchlst,      TAreaSrchlst,     TAreasSrchlst,        TAreaGroupSrchlst,     TAutomationZoneSrchlst,
        TCommDeviceSrchlst, TCommPathSrchlst, TAreaLinkSrchlst,     TDrovaSrchlst,         TSysSrchlst,
        TDGPSrchlst,        TRASSrchlst,      TDoorSrchlst,         TRelaySrchlst,         TDepartmentSrchlst,
        TAutoAccSecSrchlst, THolidaySrchlst,  TMcrDrCtrlrSrchlst,   TDrCtrlrSrchlst,       TDoorGrpSrchlst,
        TFloorGrpSrchlst,   TFloorSrchlst,    TPortSrchlst,         TInputShuntSrchLst,    TLiftsSrchLst,
        TMacroLogicSrchlst, TAlarmGrpSrchlst, TUserAlarmGrpSrchlst, TRegionSrchlst,        TSoftTzSrchlst,
        TTimeZoneSrchlst,   TTxtWordsSrchlst, TUsrTxtWordsSrchlst,  TUserCatSrchlst,       TUsersSrchlst,
        TEventSrchlst,      TEventMapSrchlst, TRASLEDSSrchlst,      TPanelLinkRelaySrchlst}) {
    SCOPED_TRACE(list.caption);
    TGenSrchLstobjFrm dialog(*form, list, 0, form.get());
    dialog.show();
    findButton(&dialog, "&New")->click();
    EXPECT_TRUE(dynamic_cast<RecordWindow*>(form->find(form->editorOf(list.table))));
    EXPECT_FALSE(dialog.isVisible());
  }
  // A panel comes with all of its paths.
  EXPECT_EQ(boxes.takeTexts().join(' ').simplified(),
            "All Comm Paths are currently used! Please delete one or more entries if required.");
}

TEST_F(ShellTest, EveryEditorHasItsHelpPage) {
  for (const WindowSpec& window : editorWindows())
    EXPECT_TRUE(!window.editor || helpPages().contains(window.editor->help)) << window.key.toStdString();
}

TEST_F(ShellTest, TheEditorsOfThePanelLinkOpenFromThePopUpMenu) {
  windows = allWindows();
  addSystem(1, true);
  open();
  // The first pair fixes the element type; the braces after it are converted to that type.
  for (const auto& [name, editor] : {std::pair("PanelLink2", "TPanelLinkForm"),
                                     {"RelayMap1", "TE_PLRelayMapForm"},
                                     {"RASLED1", "TE_RasLedsFrm"},
                                     {"EventMap1", "TEventMapForm"}}) {
    item(name).trigger();
    EXPECT_TRUE(form->find(editor)) << name;
  }
}

TEST_F(ShellTest, ForbiddenMenuIsGreyAfterEveryLoginAndNoRoadLeadsBelowIt) {
  windows = allWindows();
  addSystem(1, true);
  addGuard();
  const MenuItems& items = MainMenu::instance().items();
  QStringList menus;
  // An item is a menu when the next one lies deeper: levels 0, 1, 1, 0 make only the first a menu.
  // Writing i + 1 < size keeps the look ahead in range and also copes with an empty list. File1
  // stays allowed, as the test expects it enabled at every login.
  for (size_t i = 0; i + 1 < items.size(); ++i)
    if (items[i + 1].level > items[i].level && items[i].name != "File1") menus += items[i].name;
  for (const QString& menu : menus) forbid(menu);
  open();
  // The second round shows that logging on again does not enable what was forbidden.
  for (int login = 0; login < 2; ++login) {
    for (const QString& menu : menus) EXPECT_FALSE(item(menu).isEnabled()) << menu.toStdString();
    for (const char* below : {"Door3", "Installer2", "CmdQue", "EventLog"})
      EXPECT_FALSE(item(below).isEnabled()) << below;
    for (const char* window : {"TCommand_Door", "TE_DrovaFrm", "TSecurityFrm"})
      EXPECT_FALSE(form->open(window)) << window;
    QTest::keyClick(form.get(), Qt::Key_C, Qt::AltModifier);
    EXPECT_FALSE(qApp->activePopupWidget());
    // ViewAll opens several windows at once and has to respect the right to each: the alarms
    // appear, the command queue does not.
    item("ViewAll").trigger();
    EXPECT_FALSE(form->find("TCmdQueFrm"));
    EXPECT_TRUE(form->find("TAlarmDlg"));
    EXPECT_TRUE(item("File1").isEnabled());
    item("Logout1").trigger();
    EXPECT_FALSE(form->open("TAlarmDlg")) << "nobody is logged in";
    logOn();
    // The next round sends Alt+C, which means nothing as a test unless the form is active again.
    ASSERT_TRUE(QTest::qWaitForWindowActive(form.get()));
  }
}

TEST_F(ShellTest, TheRightToTheMusterListGivesNothingElse) {
  windows = allWindows();
  addSystem(1, true);
  addGuard();
  // ReportsMenu is spared along with the muster item, because a forbidden menu also closes what
  // lies below it.
  for (const MenuItem& each : MainMenu::instance().items())
    if (each.cmd && each.name != "ReportsMenu" && each.name != "MusterRptMenuItem") forbid(each.name);
  open();
  EXPECT_TRUE(form->allowed("DoMuster_Report"));
  for (const MenuItem& each : MainMenu::instance().popup())
    EXPECT_TRUE(each.opens.isEmpty() || !item(each.name).isEnabled()) << each.name.toStdString();
}

TEST_F(ShellTest, KeyForLoggingOffNeedsTheRight) {
  addGuard();
  forbid("Logout1");
  open();
  QTest::keyClick(form.get(), Qt::Key_L, Qt::ControlModifier);
  EXPECT_TRUE(form->isVisible());
}

TEST_F(ShellTest, EveryWindowHasARightAndOneWithoutOpensForNobody) {
  windows = allWindows();
  // The keys are taken before "Forgotten" is added, so the loop covers the real windows only.
  const QStringList keys = windows.keys();
  windows.add({.key = "Forgotten", .create = [](Workspace&) { return new QLineEdit; }});
  open();
  for (const QString& key : keys)
    EXPECT_TRUE(form->allowed(key)) << key.toStdString() << " needs an item in menu.json, or permittedBy";
  EXPECT_FALSE(form->open("Forgotten"));
}

// A crash would leave the alarms unheard.
TEST_F(ShellTest, NoControlMindsThatThereIsNothingToCopyOrPaste) {
  windows = allWindows();
  addSystem(1, true);
  addPanels();
  open();
  // Ctrl+V reads the clipboard, but a middle click may paste the selection, so both have to be
  // empty.
  QGuiApplication::clipboard()->clear();
  QGuiApplication::clipboard()->clear(QClipboard::Selection);
  int controls = 0;
  for (const QString& key : windows.keys()) {
    const QPointer<QWidget> window = form->open(key);
    if (!window) continue;
    auto* pages = window->findChild<QTabWidget*>();
    // Controls on a hidden page are not visible and would be skipped, so every page is brought
    // forward in turn. A window without tabs gets one pass.
    for (int page = 0; page < (pages ? pages->count() : 1); ++page) {
      if (pages) pages->setCurrentIndex(page);
      for (QWidget* control : window->findChildren<QWidget*>()) {
        if (!control->isVisible() || !control->isEnabled() || control->focusPolicy() == Qt::NoFocus ||
            control->inherits("QAbstractButton"))
          continue;
        control->setFocus();
        for (const Qt::Key key : {Qt::Key_C, Qt::Key_V}) QTest::keyClick(control, key, Qt::ControlModifier);
        // A scroll area receives its mouse events through the viewport, so a click on the area
        // itself would miss the text.
        auto* area = qobject_cast<QAbstractScrollArea*>(control);
        QTest::mouseClick(area ? area->viewport() : control, Qt::MiddleButton);
        ++controls;
      }
    }
  }
  // Guards against a test that passes because nearly every control was skipped.
  EXPECT_GT(controls, 500);
}

// An older program's menu had "&Areas" elsewhere, another key for "Display Maps", and an item that is gone.
TEST_F(ShellTest, RowsOfAnotherMenuAreRebuiltAndProhibitionsStay) {
  addGuard();
  database->remove("ALUMENU", {kGuard});
  Rows old = Rights::allRights(kGuard);
  std::erase_if(old, [](const Row& row) { return row.text("NAME") == "    Us&er Preferences"; });
  // Inserted at index 4 and counted from 1, this row gets CMD 5 and pushes the later ones back, so
  // the old numbers no longer fit the present menu.
  old.insert(old.begin() + 4, Row{{"USERID", kGuard}, {"NAME", "    Gone"}, {"ENABLED", false}});
  int number = 0;
  for (Row& row : old) {
    row.set("CMD", ++number);
    // The caption occurs twice. The limit picks the one with the low number, and the one in the
    // reports must stay allowed.
    if (row.text("NAME") == "    &Areas" && number < 100) row.set("ENABLED", false);
    if (row.text("NAME") == "    Displa&y Maps") row.merge({{"NAME", "    &Display Maps"}, {"ENABLED", false}});
    database->insert("ALUMENU", row);
  }
  open();
  EXPECT_FALSE(form->allowed("Areas1"));
  EXPECT_FALSE(form->allowed("DisplayMaps1"));
  EXPECT_TRUE(form->allowed("AreasRptMenuItem")) << "same caption, another parent";
  EXPECT_TRUE(form->allowed("UserPreferences1"));
  EXPECT_EQ(database->rows("ALUMENU1", {}).size(), 174u);
}

TEST_F(ShellTest, SingleWindowsComeForwardOthersOpenAgain) {
  open();
  item("Areas1").trigger();
  QWidget* first = form->find("TE_AreaFrm");
  ASSERT_TRUE(first);
  item("Areas1").trigger();
  EXPECT_NE(form->find("TE_AreaFrm"), first);

  QWidget* user = form->open("TE_UserFrm");
  // The window sits inside a frame of the MDI area, and it is the frame that is minimized and
  // restored.
  user->parentWidget()->showMinimized();
  EXPECT_EQ(form->open("TE_UserFrm"), user);
  EXPECT_FALSE(user->parentWidget()->isMinimized());
}

TEST_F(ShellTest, WindowThatOpensByItselfLeavesTheKeyboard) {
  open();
  auto* typing = qobject_cast<QLineEdit*>(form->open("TE_AreaFrm"));
  type("al");
  form->open("TE_UserFrm", Opening::WithoutKeyboard);
  type("so");
  EXPECT_EQ(typing->text(), "also");
  // The selection has to survive as well: "12" replaces the selected "also", whereas a lost
  // selection would give "also12".
  typing->selectAll();
  form->open("TE_UserFrm", Opening::WithoutKeyboard);
  type("12");
  EXPECT_EQ(typing->text(), "12");
  // In this mode the first key after gaining focus clears the field. "3" therefore replaces "12",
  // and "4" is added to give "34"; had the focus gone away and come back, only "4" would be left.
  typing->setEchoMode(QLineEdit::PasswordEchoOnEdit);
  type("3");
  form->open("TE_UserFrm", Opening::WithoutKeyboard);
  type("4");
  EXPECT_EQ(typing->text(), "34");
}

TEST_F(ShellTest, TheSaveErrorComesBackAsLongAsItLasts) {
  open();
  auto* bar = form->findChild<FaultBar*>();
  auto* reminder = bar->findChild<QTimer*>();
  // Shortened before the error is shown, so that the repeat comes at once. The second round can
  // only pass if a new message follows the deleted one.
  reminder->setInterval(10);
  form->showSaveError("MORVA SAVE ERROR");
  for (int time = 0; time < 2; ++time) {
    ASSERT_TRUE(comesTrue([&] { return form->findChild<TMessageForm*>() != nullptr; }));
    delete form->findChild<TMessageForm*>();
    EXPECT_TRUE(bar->isVisible());
  }
  form->showSaveError({});
  EXPECT_FALSE(bar->isVisible() || reminder->isActive());
}

TEST_F(ShellTest, WhatFailsAtEachPanelOpensNoWindowForEach) {
  open();
  for (int panel = 1; panel <= 100; ++panel) form->ShowMessageWindow(QString("Drovanteer %1 failed").arg(panel));
  const auto windows = form->findChildren<TMessageForm*>();
  // A hundred messages may give 21 windows at most. Later ones are gathered in the last window,
  // which therefore holds number 50 and ends with number 100.
  EXPECT_LE(windows.size(), 21);
  EXPECT_THAT(windows.last()->findChild<QPlainTextEdit*>()->toPlainText().toStdString(),
              testing::AllOf(testing::HasSubstr("Drovanteer 50 failed"), testing::EndsWith("Drovanteer 100 failed")));
}

TEST_F(ShellTest, GreenLampsHideNoFault) {
  open();
  const auto look = [this](const char* lamp) { return form->findChild<QLabel*>(lamp)->styleSheet(); };
  form->setPortLamp(1, PortLamp::Fault);
  form->setPortLamp(2, PortLamp::Open);
  form->showSaveError("The disk is full");
  // While saving fails, even the lamp of an open port looks like a fault; clearing the error gives
  // it back its own look.
  EXPECT_EQ(look("Port2"), look("Port1"));
  form->showSaveError({});
  EXPECT_NE(look("Port2"), look("Port1"));

  auto* more = form->findChild<QLabel*>("moreFaults");
  // The higher port is reported first, yet the text names the lower one and counts the other: two
  // faults give "18 and 1 more". Port 1 still has its fault but is not counted here.
  for (int port : {999, 18}) form->setPortLamp(port, PortLamp::Fault);
  EXPECT_TRUE(more->isVisible());
  EXPECT_EQ(more->text(), "Fault on port 18 and 1 more");
  for (int port : {999, 18}) form->setPortLamp(port, PortLamp::Receiving);
  EXPECT_FALSE(more->isVisible());
}

TEST_F(ShellTest, RepliesReachEveryOpenWindowOfTheirType) {
  open();
  QByteArrayList received;
  for (int i = 0; i < 2; ++i) {
    QWidget* window = form->open("TE_AreaFrm");
    form->replies().subscribe(window, RecordType::Area, [&](const QByteArray& reply) { received += reply; });
  }
  // The first byte decides the type: 01 reaches both windows and makes two entries, while 02 and
  // the empty reply add none.
  form->CommsResponse(QByteArray::fromHex("010500"));
  form->CommsResponse(QByteArray::fromHex("020500"));
  form->CommsResponse({});
  EXPECT_EQ(received.size(), 2);
  EXPECT_TRUE(form->CloseAllChildWindows(nullptr));
  // Gives the closed windows a turn of the event loop to be deleted, which ends their
  // subscriptions before the next reply.
  QTest::qWait(0);
  form->CommsResponse(QByteArray::fromHex("010500"));
  EXPECT_EQ(received.size(), 2) << "closed windows hear nothing";
}

}  // namespace
