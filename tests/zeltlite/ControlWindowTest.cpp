/*
 * Gives commands to panels through the control windows and checks what enters the command queue,
 * what the status page shows and which messages appear. The fixture makes panels 1 and 2 reachable
 * and stores three areas on panel 2. A test typically opens a window by its key, selects devices,
 * clicks a command and compares queue(), which also empties the queue, so the next comparison
 * starts afresh. reply() delivers an answer as if a panel had sent it, and lines() reads back how
 * the window words it. Answers to message boxes must be prepared in boxes before the click that
 * asks.
 */
#include "windows/control/TControlWindow.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QHeaderView>
#include <QLabel>
#include <QListView>
#include <QMenu>
#include <QPushButton>
#include <QScrollBar>
#include <QTabWidget>
#include <QTreeView>

#include "base/ByteWriter.h"
#include "support/FindButton.h"
#include "windows/TestWorkspace.h"
#include "windows/control/FloorList.h"
#include "windows/control/QueueInSteps.h"
#include "windows/control/StatusLines.h"
#include "windows/lists/RowTable.h"
#include "zeltlite/control/ControlKinds.h"
#include "zeltlite/control/PanelWindows.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

struct ControlWindowTest : testing::Test {
  TestWorkspace workspace;
  BoxAnswers boxes;

  ControlWindowTest() {
    workspace.data.session.GlobalSystemLive = true;
    for (int panel : {1, 2}) workspace.panels.states.push_back({.panel = panel, .active = true, .onLine = true});
    workspace.windows.add(controlWindows());
    // The two panels differ in node type, and later tests depend on it: panel 1 is refused
    // automation zones and is asked for its status as device 0, panel 2 as device 16.
    for (int panel : {1, 2})
      workspace.database->insert(
          "DROVA",
          {{"SYSTEMNO", 1}, {"DROVANTEERNO", panel}, {"NODETYPE", panel == 1 ? 1 : 2}, {"DESCRIPTION", "Panel"}});
    for (int area = 1; area <= 3; ++area) store("AREA", 2, area, QString("Hall %1").arg(area));
  }

  void store(const QString& table, int panel, int number, const QString& description) {
    workspace.database->insert(
        table, {{"SYSTEMNO", 1}, {"DROVANTEERNO", panel}, {"DEVICENO", number}, {"DESCRIPTION", description}});
  }

  TControlWindow* open(const QString& key) { return static_cast<TControlWindow*>(workspace.open(key)); }

  // "description panel master first-last", in the order in which they will be sent.
  QStringList queue() {
    // Arming area 3 of panel 2 reads "Area Arm 2 0 3-3". The 0 is the master number, which holds
    // the lift when floors are commanded, as in "Lift Access 2 17 1-1".
    QStringList commands;
    for (const Row& row : workspace.database->rows("CMDQUE", {1}))
      commands += QString("%1 %2 %3 %4-%5")
                      .arg(row.text("DESCRIPTION"))
                      .arg(row.integer("DROVANO"))
                      .arg(row.integer("MASTERDEVNO"))
                      .arg(row.integer("DEVSTRTNO"))
                      .arg(row.integer("DEVFNSHNO"));
    // Some tests call queue() just for this, to drop commands they don't compare.
    workspace.data.queue.removeAll(1);
    return commands;
  }

  // Gives one string per line of the status page, its three columns joined by bars. A device with
  // several states takes several lines, and those after its first have an empty number and name,
  // as in "||Alarm Active".
  static QStringList lines(QWidget* window) {
    const QAbstractItemModel* model = window->findChild<StatusLines*>();
    QStringList lines;
    for (int row = 0; row < model->rowCount(); ++row) {
      QStringList cells;
      for (int column = 0; column < 3; ++column) cells += model->index(row, column).data().toString();
      lines += cells.join('|');
    }
    return lines;
  }

  // The pop-up menu of the status page, with these lines highlighted.
  static QMenu* menuOf(QWidget* window, std::initializer_list<int> highlighted) {
    QTreeView* view = window->findChild<QTabWidget*>()->widget(1)->findChild<QTreeView*>();
    // A click with Ctrl toggles a line and leaves the others as they are, so earlier highlights
    // have to go first.
    view->clearSelection();
    for (int line : highlighted)
      QTest::mouseClick(view->viewport(), Qt::LeftButton, Qt::ControlModifier,
                        view->visualRect(view->model()->index(line, 0)).center());
    // Stands in for a right click. The menu has to open without blocking, because it is fetched as
    // the active popup after the signal returns; if none opened, the result is null.
    emit view->customContextMenuRequested({5, 5});
    return qobject_cast<QMenu*>(QApplication::activePopupWidget());
  }
  static void choose(QMenu* menu, const QString& caption) {
    const auto actions = menu->actions();
    // Compares the full text of the action, ampersands included, so a caption must be passed
    // exactly as the menu holds it.
    const auto action = std::ranges::find(actions, caption, &QAction::text);
    // A failed ASSERT leaves just this function, not the test that called it.
    ASSERT_NE(action, actions.end()) << caption.toStdString();
    QTest::mouseClick(menu, Qt::LeftButton, {}, menu->actionGeometry(*action).center());
    QApplication::processEvents();
  }

  // Builds a record from the type, the panel, the device and then one byte for each status value.
  // An empty list gives a record that ends after the device, as if the transmission had been cut
  // off.
  void reply(RecordType type, int panel, int device, std::initializer_list<int> status) {
    ByteWriter bytes;
    bytes.byte(int(type)).low(panel, 2).low(device, 2);
    for (int each : status) bytes.byte(each);
    workspace.replies().deliver(bytes.data());
  }
};

TEST_F(ControlWindowTest, WhatIsGivenWhileThousandsAreQueuedComesBehindThem) {
  constexpr int kPanels = 40, kAreas = 50;
  TDataModule1& site = workspace.data;
  // Slows the writing down. At one write for each of the 40 * 50 = 2000 commands the pauses add up
  // to at least 0.4 seconds, so the queueing is still going on when the next commands are given.
  QObject::connect(&*workspace.database, &TMyDatabase::written, &site.queue, [] { QThread::usleep(200); });
  std::vector<Command> commands;
  for (int panel = 1; panel <= kPanels; ++panel)
    for (int area = 1; area <= kAreas; ++area)
      commands.push_back(
          {.request = RequestType::Disarm, .record = RecordType::Area, .panel = panel, .first = area, .last = area});
  EXPECT_TRUE(queueInSteps(site, commands));
  // The call must return with part of the commands still unwritten, or the commands below would
  // have nothing to overtake.
  ASSERT_LT(site.queue.count(1), kPanels * kAreas);
  for (const RequestType request : {RequestType::Arm, RequestType::Isolate})
    EXPECT_TRUE(queueInSteps(site, {{.request = request, .record = RecordType::Area, .panel = kPanels, .first = 1}}));
  EXPECT_TRUE(comesTrue([&] { return site.queue.count(1) == kPanels * kAreas + 2; }));
  const Rows queued = workspace.database->rows("CMDQUE", {1});
  // The two late commands have to be the last rows, in the order in which they were given.
  EXPECT_EQ(queued[queued.size() - 2].integer("REQTYPE"), int(RequestType::Arm));
  EXPECT_EQ(queued.back().integer("REQTYPE"), int(RequestType::Isolate));
}

TEST_F(ControlWindowTest, ArmsWhatWasChosenWithKeysAndShowsWhatThePanelAnswers) {
  TControlWindow* window = open("TCommand_Area");
  window->findChild<RowTable*>()->setFocus();
  // Return puts the current area into the selection or takes it out again. Area 1 goes in, area 2
  // goes in and out, and area 3 goes in, which leaves 1 and 3 for Arm.
  press(Qt::Key_Return);
  press(Qt::Key_Space);  // belongs to a name that is looked for
  press(Qt::Key_Down);
  press(Qt::Key_Return);
  press(Qt::Key_Return);  // a second time takes it out again
  press(Qt::Key_Down);
  press(Qt::Key_Return);
  click(window, "Arm");
  EXPECT_THAT(queue(), ElementsAre("Area Arm 2 0 1-1", "Area Arm 2 0 3-3"));
  // The cursor still stands on area 3. The first choice after a command begins a new selection, so
  // area 1 isn't disarmed along with it.
  window->findChild<RowTable*>()->setFocus();
  press(Qt::Key_Return);  // only this one is meant now
  click(window, "&Disarm");
  EXPECT_THAT(queue(), ElementsAre("Area Disarm 2 0 3-3"));

  window->findChild<RowTable*>()->setFocus();
  press(Qt::Key_Up);
  press(Qt::Key_Return);
  click(window, "&Status");
  EXPECT_THAT(queue(), ElementsAre("Area Status 2 0 2-2"));
  // The highest bit tells secure from accessed, and other bits add a line each. 0x81 gives Area
  // Secure and Alarm Active, while 0x20 gives Area Accessed and Local Alarms Active.
  reply(RecordType::Area, 2, 1, {0x81});
  reply(RecordType::Area, 2, 7, {0x20});
  reply(RecordType::Area, 2, 3, {});  // cut short
  // Input 1 has the same panel and number as area 1, so the window must also compare the record
  // type, or this answer would overwrite the area's state.
  reply(RecordType::Input, 2, 1, {0});
  EXPECT_THAT(lines(window),
              ElementsAre("0001.0002.02|Hall 2|No answer yet", "0001.0002.01|Hall 1|Area Secure", "||Alarm Active",
                          "0001.0002.07|.... Not In Database|Area Accessed", "||Local Alarms Active"));
  // A new answer replaces the lines of its device in place. Area 1 shrinks from two lines to one,
  // and area 7 grows to four, because 0xA3 has the highest bit and three others set.
  reply(RecordType::Area, 2, 1, {0});  // asked twice, and disarmed in between
  reply(RecordType::Area, 2, 7, {0xA3});
  EXPECT_THAT(lines(window), ElementsAre("0001.0002.02|Hall 2|No answer yet", "0001.0002.01|Hall 1|Area Accessed",
                                         "0001.0002.07|.... Not In Database|Area Secure", "||Alarm Active",
                                         "||UnSealed Inputs", "||Local Alarms Active"));
  const QAbstractItemModel* answers = window->findChild<StatusLines*>();
  EXPECT_TRUE(answers->headerData(2, Qt::Horizontal).toString().startsWith("State at "));

  window->findChild<QTabWidget*>()->setCurrentIndex(0);
  click(window, "Clear All");
  window->findChild<RowTable*>()->setFocus();
  press(Qt::Key_Home);
  press(Qt::Key_Return);
  click(window, "Arm");
  // A command makes the last known state of its area obsolete, so that state is withdrawn until
  // the panel answers again.
  EXPECT_EQ(lines(window)[1], "0001.0002.01|Hall 1|Not known since \"Arm\"");
  EXPECT_EQ(lines(window).size(), 6) << "the others are as they were";
  queue();
  window->findChild<QTabWidget*>()->setCurrentIndex(1);
  choose(menuOf(window, {2}), "Arm");
  EXPECT_THAT(queue(), ElementsAre("Area Arm 2 0 7-7", "Area Status 2 0 2-2", "Area Status 2 0 7-7"))
      << "asks for what was listed, not for what is selected now";
}

TEST_F(ControlWindowTest, WhatAPanelAnswersToACommandIsNotSaidToBeFiltered) {
  TControlWindow* window = open("TCommand_Area");
  reply(RecordType::Area, 2, 1, {0x81});
  auto* filter = window->findChild<QTabWidget*>()->widget(1)->findChild<QPushButton*>();
  filter->menu()->actions()[2]->trigger();
  EXPECT_EQ(filter->text(), "Alarm Active");
  choose(menuOf(window, {0}), "Disarm");
  // The answer 0 means accessed and without an alarm, which the filter "Alarm Active" would hide.
  // The filter has to return to "All" so that the result of the command can be seen.
  reply(RecordType::Area, 2, 1, {0});
  EXPECT_EQ(filter->text(), "All");
}

TEST_F(ControlWindowTest, AnAreaThatDoesNotAnswerIsNotTakenForArmed) {
  TControlWindow* window = open("TCommand_Area");
  for (const char* caption : {"All", "&Status"}) click(window, caption);
  // The answers come in the order 3, 1, but the lines keep the order in which the areas were asked
  // for.
  reply(RecordType::Area, 2, 3, {0x80});
  reply(RecordType::Area, 2, 1, {0x80});
  EXPECT_THAT(lines(window), ElementsAre("0001.0002.01|Hall 1|Area Secure", "0001.0002.02|Hall 2|No answer yet",
                                         "0001.0002.03|Hall 3|Area Secure"));
  const auto filters =
      window->findChild<QTabWidget*>()->widget(1)->findChild<QPushButton*>()->menu()->findChildren<QAction*>();
  (*std::ranges::find(filters, "Area Accessed", &QAction::text))->trigger();
  // Area 2 passes the filter for accessed areas although its state is unknown. Whoever looks for
  // areas that aren't armed must not miss one that is silent.
  EXPECT_THAT(lines(window), ElementsAre("0001.0002.02|Hall 2|No answer yet"));
}

TEST_F(ControlWindowTest, AfterACommandADoubleClickAtTheSamePlaceMeansTheSameArea) {
  // With these there are six areas on two panels, so the three rows awaited below show that the
  // panel number has taken effect.
  for (int area = 1; area <= 3; ++area) store("AREA", 1, area, QString("Office %1").arg(area));
  TControlWindow* window = open("TCommand_Area");
  auto* areas = window->findChild<RowTable*>();
  window->findChild<QLineEdit*>()->setFocus();
  type("2");
  press(Qt::Key_Tab);
  ASSERT_TRUE(comesTrue([&] { return areas->model()->rowCount() == 3; }));
  // Taken once for all three rounds, so the list must not scroll or change its order after a
  // command. Each double-click also has to begin a new selection: if it took area 2 out of the old
  // one, the next command would have no area.
  const QPoint place = areas->visualRect(areas->model()->index(1, 0)).center();
  for (const char* command : {"Arm", "&Disarm", "&Status"}) {
    QTest::mouseClick(areas->viewport(), Qt::LeftButton, {}, place);
    QTest::mouseDClick(areas->viewport(), Qt::LeftButton, {}, place);
    click(window, command);
  }
  EXPECT_THAT(queue(), ElementsAre("Area Arm 2 0 2-2", "Area Disarm 2 0 2-2", "Area Status 2 0 2-2"));
}

TEST_F(ControlWindowTest, OnlyACommandThatChangesSomethingEndsASelection) {
  TControlWindow* window = open("TCommand_Area");
  const auto* areas = window->findChild<RowTable*>();
  const auto clickArea = [&](int row) {
    window->findChild<QTabWidget*>()->setCurrentIndex(0);
    QTest::mouseClick(areas->viewport(), Qt::LeftButton, {}, areas->visualRect(areas->model()->index(row, 0)).center());
  };
  const auto heading = [&] {
    for (const auto* label : window->findChildren<QLabel*>())
      if (label->text().startsWith("Selected")) return label->text();
    return QString();
  };
  click(window, "All");
  click(window, "&Status");
  queue();
  // Status changes nothing at the panel, so the selection of three outlives it and also this
  // click. Return then takes area 1 out, which leaves 2 and 3 for Arm.
  clickArea(0);
  EXPECT_EQ(heading(), "Selected: 3");
  press(Qt::Key_Return);
  click(window, "Arm");
  EXPECT_THAT(queue(), ElementsAre("Area Arm 2 0 2-2", "Area Arm 2 0 3-3"));
  // Arm did change something, so moving to another area now drops its selection, and Disarm finds
  // nothing to act on.
  clickArea(0);
  click(window, "&Disarm");
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Double-click an area first."));
  EXPECT_THAT(queue(), IsEmpty())
      << "a click selects nothing, and whoever clicks another area doesn't mean the last ones";
  // Here no command lies between the choice and the click elsewhere, so area 3 stays selected
  // while the cursor moves to area 1.
  clickArea(2);
  press(Qt::Key_Return);
  clickArea(0);
  click(window, "&Disarm");
  EXPECT_THAT(queue(), ElementsAre("Area Disarm 2 0 3-3"));
}

TEST_F(ControlWindowTest, AnArrowKeyEndsTheSelectionOfACommandToo) {
  struct Case {
    QString window, table, command;
  };
  // Two lifts give the Down key a second row to move to.
  for (int lift : {17, 21}) store("LIFTS", 2, lift, "Lift");
  workspace.windows.add(panelWindows());
  for (const Case& each : {Case{"TCommand_Area", "AREA", "Arm"},
                           {"TCommand_Lift", "LIFTS", "Acc&ess"},
                           {"TCommand_DateTime", "DROVA", "&Set"}}) {
    QWidget* window = workspace.open(each.window);
    auto* devices = window->findChild<RowTable*>();
    auto* floors = window->findChild<FloorList*>();
    // The window with a floor list selects floors rather than devices; the others have no such
    // list, and the pointer is null.
    floors ? floors->chooseCurrent() : devices->chooseCurrent();
    click(window, each.command);
    // Changes the table directly, so that the refresh has new text to load while the selection of
    // the first command is still in place.
    workspace.database->execute(each.table, QString(R"(UPDATE "%1" SET "DESCRIPTION" = 'New')").arg(each.table));
    devices->refresh();
    click(window, each.command);
    // One command from each click. Reloading the list must not be mistaken for the user moving to
    // another row, which would end the selection.
    EXPECT_EQ(queue().size(), 2) << each.command.toStdString() << " once more";
    devices->setFocus();
    press(Qt::Key_Down);
    click(window, each.command);
    EXPECT_EQ(boxes.takeTexts().size(), 1) << "nothing is selected";
    EXPECT_THAT(queue(), IsEmpty()) << each.command.toStdString();
  }
}

TEST_F(ControlWindowTest, ClocksThatWereSetAreNotSetAgainWithTheNext) {
  workspace.windows.add(panelWindows());
  QWidget* window = workspace.open("TCommand_DateTime");
  auto* panels = window->findChild<RowTable*>();
  for (int row : {0, 1}) {
    const QPoint place = panels->visualRect(panels->model()->index(row, 0)).center();
    QTest::mouseClick(panels->viewport(), Qt::LeftButton, {}, place);
    QTest::mouseDClick(panels->viewport(), Qt::LeftButton, {}, place);
    click(window, "&Set");
  }
  // Both rounds are compared together. Had panel 1 stayed selected after its Set, the second round
  // would have queued it again, giving three commands.
  EXPECT_THAT(queue(), ElementsAre("Drovanteer Set 1 0 0-0", "Drovanteer Set 2 0 0-0"));
}

TEST_F(ControlWindowTest, EscapeClosesFromEveryControl) {
  workspace.windows.add(panelWindows());
  for (const char* key : {"TCommand_Lift", "TCommand_AutomationZone", "TCommand_DateTime"})
    for (int tabs = 0; tabs < 8; ++tabs) {
      // Opened anew in each round, since Escape has closed it, so that the number of tabs alone
      // decides which control has the focus.
      const QWidget* window = workspace.open(key);
      for (int i = 0; i < tabs; ++i) press(Qt::Key_Tab);
      press(Qt::Key_Escape);
      EXPECT_FALSE(window->isVisible()) << key << " after " << tabs << " tabs";
    }
}

TEST_F(ControlWindowTest, DeletedRecordIsToldAndTheOthersGetTheirCommand) {
  TControlWindow* window = open("TCommand_Area");
  click(window, "All");
  // The key names system 1, panel 2 and area 2. The area is already selected in the window, so the
  // command itself has to notice that its record is gone.
  workspace.database->remove("AREA", {1, 2, 2});
  click(window, "Arm");
  EXPECT_THAT(queue(), ElementsAre("Area Arm 2 0 1-1", "Area Arm 2 0 3-3"));
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Drovanteer 2 Area 0001.0002.02 has been deleted elsewhere so it "
                                             "will be deleted from the selection list."));
  // The message also dropped area 2 from the selection, so this command goes to areas 1 and 3
  // without another one.
  click(window, "&Disarm");
  EXPECT_EQ(queue().size(), 2);
  EXPECT_THAT(boxes.takeTexts(), IsEmpty());
}

TEST_F(ControlWindowTest, ShowsTheNamesThatAnotherWorkplaceGives) {
  const QAbstractItemModel* areas = open("TCommand_Area")->findChild<RowTable*>()->model();
  // A second connection to the same database plays the other workplace. The test sends no refresh
  // itself, so the window has to learn of the change on its own.
  TMyDatabase other(workspace.database->alias());
  other.update("AREA", {1, 2, 1}, {{"DESCRIPTION", "Vault"}});
  EXPECT_TRUE(comesTrue([&] { return areas->index(0, 1).data() == "Vault"; }));
}

TEST_F(ControlWindowTest, ADoubleClickBehindATurnOfTheWheelMeansTheAreaBelowIt) {
  for (int area = 4; area <= 90; ++area) store("AREA", 2, area, QString("Hall %1").arg(area));
  TControlWindow* window = open("TCommand_Area");
  auto* areas = window->findChild<RowTable*>();
  workspace.data.refresh.Send();  // as after any save
  QApplication::processEvents();
  areas->verticalScrollBar()->setValue(3);
  // Measured after the scrolling, where row 5 is area 6. A list that still reckoned with the old
  // scroll position would arm a different area.
  const QPoint place = areas->visualRect(areas->model()->index(5, 0)).center();
  QTest::mouseClick(areas->viewport(), Qt::LeftButton, {}, place);
  QTest::mouseDClick(areas->viewport(), Qt::LeftButton, {}, place);
  click(window, "Arm");
  EXPECT_THAT(queue(), ElementsAre("Area Arm 2 0 6-6"));
}

TEST_F(ControlWindowTest, RangeTakesNumbersWithoutARecord) {
  TControlWindow* window = open("TCommand_Area");
  const auto add = [window](const QString& first, const QString& last) {
    // The input is prepared before the click on "Add...", because that click doesn't return until
    // the dialog is gone.
    withDialog([&](QDialog&) {
      type(first);
      press(Qt::Key_Tab);
      type(last);
      press(Qt::Key_Return);
    });
    click(window, "Add...");
  };
  // Area 3 has a record while 4 and 5 have none, yet each number of the range gets its command
  // without a message.
  add("3", "5");
  click(window, "Arm");
  EXPECT_THAT(queue(), ElementsAre("Area Arm 2 0 3-3", "Area Arm 2 0 4-4", "Area Arm 2 0 5-5"));
  add("7", "7");
  click(window, "&Disarm");
  EXPECT_THAT(queue(), ElementsAre("Area Disarm 2 0 7-7")) << "a command begins the selection anew";
  EXPECT_THAT(boxes.takeTexts(), IsEmpty());
}

TEST_F(ControlWindowTest, DoorOpensForTheSecondsAsked) {
  store("DOOR", 2, 17, "Gate");
  TControlWindow* window = open("TCommand_Door");
  click(window, "All");
  withDialog([](QDialog& first) {
    type("256");
    // Prepared before OK is clicked: 256 is one above the limit, and after the message the user is
    // asked for the time again within that same click.
    withDialog([](QDialog& dialog) {
      auto* time = dialog.findChild<QLineEdit*>();
      EXPECT_TRUE(time->hasFocus());
      // A click into the field before typing must still lead to 255 alone, not to digits mixed
      // with the refused number.
      QTest::mouseClick(time, Qt::LeftButton, {}, time->rect().center());
      type("255");
      press(Qt::Key_Return);
    });
    QTest::mouseClick(findButton(&first, "OK"), Qt::LeftButton);
  });
  click(window, "&Time Open");
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Valid Time Range : 1 to 255 (secs)"));
  // The first number is the door and the second one the seconds, so 17-255 is door 17 for 255
  // seconds and not a range of doors.
  EXPECT_THAT(queue(), ElementsAre("Door Time Open 2 0 17-255"));
}

TEST_F(ControlWindowTest, PanelsAddressThemselvesByModel) {
  TControlWindow* window = open("TCmd_Drovanteer");
  click(window, "All");
  click(window, "&Isolate");
  EXPECT_THAT(queue(), ElementsAre("Drovanteer Isolate 1 0 16-16", "Drovanteer Isolate 2 0 16-16"));
  withDialog([](QDialog&) {
    type("30");
    press(Qt::Key_Return);
  });
  click(window, "&Battery Test");
  // The number typed into the dialog, 30, takes the place of the last device, and the master
  // number becomes 16 instead of 0.
  EXPECT_THAT(queue(), ElementsAre("Drovanteer Battery Test 1 16 16-30", "Drovanteer Battery Test 2 16 16-30"));
  click(window, "&Status");
  EXPECT_THAT(queue(), ElementsAre("Drovanteer Status  1 0 0-0", "Drovanteer Status  2 0 16-16"));
  // Each set bit gives a line. 5 is 4 + 1, 24 is 16 + 8 and 96 is 64 + 32, so the three bytes
  // yield two states each, six lines in all.
  reply(RecordType::Drovanteer, 2, 16, {5, 24, 96});
  EXPECT_THAT(lines(window),
              ElementsAre("0001.0001|Panel|No answer yet", "0001.0002|Panel|Polled", "||Isolated", "||Mains Fail",
                          "||Battery Test Fail", "||Number of Inputs Fitted", "||Clocked Relays Selected"));
}

TEST_F(ControlWindowTest, RelaysSpeakInTheWordsOfTheirRecords) {
  for (int relay : {5, 9}) store("RELAYMAP", 2, relay, "");
  workspace.database->update("RELAYMAP", {1, 2, 5}, {{"RELAYINVERTED", true}, {"SETRELAYTEXT", "Bell & Lamp"}});
  TControlWindow* window = open("TCommand_Relay");
  window->SelectDevice(2, 9);
  // Selecting from outside replaces what was selected before, so relay 9 must not appear in the
  // queue.
  window->SelectDevice(2, 5);  // instead
  click(window, "S&tatus");
  EXPECT_THAT(queue(), ElementsAre("Relay Status 2 0 5-5"));
  // Relay 5 is shown with the text from its own record. Relay 6 was not asked for and has no
  // record, so its answer is listed under a substitute name with the general word "Active".
  reply(RecordType::RelayMap, 2, 5, {2});
  reply(RecordType::RelayMap, 2, 6, {1});
  EXPECT_THAT(lines(window), ElementsAre("0001.0002.005|.... Unnamed (Inverted)|Bell & Lamp",
                                         "0001.0002.006|.... Not In Database|Active"));
  // A single ampersand in a menu caption marks a shortcut key and isn't drawn, so the menu has to
  // double the one from the record.
  choose(menuOf(window, {0}), "Bell && Lamp");
  EXPECT_THAT(queue(), ElementsAre("Relay Set 2 0 5-5", "Relay Status 2 0 5-5"));
}

TEST_F(ControlWindowTest, StationsLeaveOutTheGapAndGetThreeReaderRequestsEach) {
  store("RAS", 2, 16, "Lobby");
  TControlWindow* window = open("TCommand_RAS");
  withDialog([](QDialog&) {
    // The range 16 to 65 yields just its two ends, since 17 to 64 are the gap. Each station gets
    // upload, download and followup in this order, before the next one begins: 2 * 3 = 6 commands.
    type("16");
    press(Qt::Key_Tab);
    type("65");
    press(Qt::Key_Return);
  });
  click(window, "Add...");
  click(window, "&Set night light LED");
  EXPECT_THAT(queue(), ElementsAre("RAS Upload Reader 2 0 16-16", "RAS Download Reader 2 0 16-16",
                                   "RAS Upload Reader Followup 2 0 16-16", "RAS Upload Reader 2 0 65-65",
                                   "RAS Download Reader 2 0 65-65", "RAS Upload Reader Followup 2 0 65-65"));
}

TEST_F(ControlWindowTest, FloorsAreAskedForByLiftAndListedWhenSelected) {
  store("LIFTS", 2, 17, "East");
  store("LIFTS", 2, 21, "");
  store("FLOOR", 2, 1, "Lobby");
  TControlWindow* window = open("TCommand_Lift");
  auto* floors = window->findChild<FloorList*>();
  floors->setFocus();
  // Return and the "Add" button do the same for the current floor, so floors 1 and 2 of lift 17
  // are selected by different means.
  press(Qt::Key_Return);
  press(Qt::Key_Down);
  click(window, "Add");
  window->findChildren<QLineEdit*>().back()->setFocus();
  type("21");
  // Leaving the field turns the list to lift 21 while the cursor stays on floor 2. The next "Add"
  // therefore takes floor 2 of lift 21 and keeps what was chosen for lift 17.
  press(Qt::Key_Tab);
  ASSERT_TRUE(comesTrue([&] { return floors->topLevelItem(0)->text(0) == "1.2.21.1 - Lobby"; }));
  click(window, "Add");
  click(window, "Acc&ess");
  EXPECT_THAT(queue(), ElementsAre("Lift Access 2 17 1-1", "Lift Access 2 17 2-2", "Lift Access 2 21 2-2"));
  // States are asked for by lift, not by floor, so the three selected floors need two requests.
  click(window, "S&tatus");
  EXPECT_THAT(queue(), ElementsAre("Lift Status 2 0 17-17", "Lift Status 2 0 21-21"));

  // The first status byte holds the state and the second the floor. 6 is 4 + 2, which gives the
  // call button and landed lines; its lowest bit is clear, so the floor is secure.
  reply(RecordType::Lift, 2, 17, {6, 1});
  // Floor 1 of lift 21 was not selected, so this answer must not add a line.
  reply(RecordType::Lift, 2, 21, {1, 1});
  reply(RecordType::Lift, 2, 21, {1, 2});
  EXPECT_THAT(lines(window), ElementsAre("0001.0002.17.01|East  Lobby|Floor Secure", "||Call Button Latched",
                                         "||Landed", "0001.0002.17.02|East  Floor 2 not programmed|No answer yet",
                                         "0001.0002.21.02|Lift 21  Floor 2 not programmed|Floor Accessed"));
  choose(menuOf(window, {1, 2, 4}), "Secure");
  EXPECT_THAT(queue(), ElementsAre("Lift Secure 2 17 1-1", "Lift Secure 2 21 2-2", "Lift Status 2 0 17-17",
                                   "Lift Status 2 0 21-21"));

  reply(RecordType::Lift, 2, 21, {1, 2});
  window->findChild<QTabWidget*>()->setCurrentIndex(0);
  click(window, "Clear All");
  window->findChild<QTabWidget*>()->setCurrentIndex(1);
  choose(menuOf(window, {2}), "Secure");
  EXPECT_THAT(queue(), ElementsAre("Lift Secure 2 21 2-2", "Lift Status 2 0 17-17", "Lift Status 2 0 21-21"));
  reply(RecordType::Lift, 2, 21, {0, 2});
  EXPECT_EQ(lines(window).last(), "0001.0002.21.02|Lift 21  Floor 2 not programmed|Floor Secure");

  window->findChild<QTabWidget*>()->setCurrentIndex(0);
  click(window, "All");
  click(window, "&Secure");
  // Just one floor has a record here, so "All" also takes those that aren't programmed.
  EXPECT_EQ(queue().size(), 64);
}

TEST_F(ControlWindowTest, NoCommandWaitsUnaskedForASystemOrPanelThatIsAway) {
  workspace.data.session.GlobalSystemLive = false;
  TControlWindow* window = open("TCommand_Area");
  click(window, "All");
  click(window, "&Disarm");
  EXPECT_THAT(boxes.takeTexts().join('|').toStdString(), HasSubstr("The system is not active."));
  EXPECT_THAT(queue(), IsEmpty());
  // Without a prepared answer nothing was queued above. With Yes the commands for the three areas
  // may wait until the system is active.
  boxes.answers = {QMessageBox::Yes};
  click(window, "&Disarm");
  EXPECT_EQ(queue().size(), 3);

  workspace.data.session.GlobalSystemLive = true;
  store("AREA", 1, 1, "Gate");
  click(window, "All");
  // In each of these states panel 2 can't be reached, while panel 1 can. The last, empty state
  // leaves panel 2 without an entry.
  for (const PanelState& state :
       {PanelState{.panel = 2, .onLine = true},             // of another type than its record says
        PanelState{.panel = 2, .mode = 3},                  // behind a modem without a call
        PanelState{.panel = 2, .mode = 2, .active = true},  // or with one to another
        PanelState{.panel = 2, .active = true, .onLine = true, .portIsLent = true}, PanelState{}}) {  // not in use
    workspace.panels.states = {{.panel = 1, .active = true}, state};
    // Runs while the question is open. The command for panel 1 must be queued by then, and queue()
    // removes it, so the check after the click would find anything that was queued for panel 2.
    boxes.meanwhile = [this] { EXPECT_THAT(queue(), ElementsAre("Area Disarm 1 0 1-1")) << "it waits for nobody"; };
    click(window, "&Disarm");
    EXPECT_THAT(boxes.takeTexts().join('|').toStdString(),
                HasSubstr("Drovanteer 2 can't be reached now. The command waits"));
    EXPECT_THAT(queue(), IsEmpty());
  }
  workspace.panels.states = {{.panel = 1, .active = true}, {.panel = 2, .active = true}};  // it is tried for a while
  click(window, "&Disarm");
  // One area of panel 1 and three of panel 2. Being active is enough to be commanded without a
  // question, even when not on line.
  EXPECT_EQ(queue().size(), 4);

  // Another program begins to talk to the panels while the question is open.
  workspace.data.session.GlobalSystemLive = false;
  // Deletes the window once events are processed, that is, under its own open question. The answer
  // Yes is still used up, but the code after the question must neither queue anything nor touch
  // the window again.
  QTimer::singleShot(0, qApp, [window] { delete window; });
  boxes.answers = {QMessageBox::Yes};
  click(window, "&Disarm");
  EXPECT_THAT(boxes.answers, IsEmpty());
  EXPECT_THAT(queue(), IsEmpty());
}

TEST_F(ControlWindowTest, AChosenTimeWaitsForNoPanel) {
  workspace.windows.add(panelWindows());
  workspace.panels.states = {{.panel = 1, .active = true}, {.panel = 2, .mode = 3}};  // behind a modem without a call
  QWidget* window = workspace.open("TCommand_DateTime");
  for (const char* caption : {"All", "User Defined Time", "&Set"}) click(window, caption);
  // A fixed time would be wrong by the time a waiting command is sent, so waiting isn't offered.
  // Even panel 1, which can be reached, gets nothing.
  EXPECT_THAT(boxes.takeTexts().join('|').toStdString(), HasSubstr("can't wait for Drovanteer 2,"));
  EXPECT_THAT(queue(), IsEmpty());
  // The computer's own time may wait, so after Yes the command for panel 2 is queued as well.
  boxes.answers = {QMessageBox::Yes, QMessageBox::Yes};
  for (const char* caption : {"Computer System Time", "&Set"}) click(window, caption);
  EXPECT_THAT(queue(), ElementsAre("Drovanteer Set 1 0 0-0", "Drovanteer Set 2 0 0-0"));
  press(Qt::Key_Space);
  EXPECT_THAT(queue(), IsEmpty()) << "a stray key sets it again, hours later";
}

TEST_F(ControlWindowTest, APanelWithoutZonesIsRefused) {
  TControlWindow* window = open("TCommand_AutomationZone");
  for (const char* panel : {"1", "2"}) {
    withDialog([panel](QDialog& dialog) {
      dialog.findChild<QLineEdit*>()->setFocus();
      // Marks what the panel field already holds, so that the typed number replaces it instead of
      // being added to it.
      press(Qt::Key_A, Qt::ControlModifier);
      for (const char* number : {panel, "3", "4"}) {
        type(number);
        press(Qt::Key_Tab);
      }
      press(Qt::Key_Return);
    });
    click(window, "Add...");
  }
  // Panel 1 is refused in the dialog already and leaves nothing in the selection, so "O&n" reaches
  // just the zones of panel 2.
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Drovanteer 1 has no Automation Zones."));
  click(window, "O&n");
  EXPECT_THAT(queue(), ElementsAre("AutomationZone On 2 0 3-3", "AutomationZone On 2 0 4-4"));
}

TEST_F(ControlWindowTest, ZoneTakesNoTimeOutOfRange) {
  store("AUTOMATIONZONE", 2, 1, "Lights");
  TControlWindow* window = open("TCommand_AutomationZone");
  click(window, "All");
  window->findChildren<QLineEdit*>().back()->setFocus();
  type("65536");
  // The shortcut gives the command while the focus is still in the field, so the number has to be
  // checked without the user leaving it first.
  press(Qt::Key_N, Qt::AltModifier);
  ASSERT_TRUE(comesTrue([&] { return !boxes.texts.isEmpty(); }));
  click(window, "O&n");
  // The refused attempt must have queued nothing, and the second must go through with data that
  // hold no trace of 65536.
  ASSERT_EQ(workspace.data.queue.count(1), 1);
  EXPECT_EQ(workspace.database->rows("CMDQUE", {1}).front().text("DATASTR"), "1,50,");
}

TEST_F(ControlWindowTest, StatesAreWordedByKind) {
  struct Case {
    const ControlKind& kind;
    TStatusRespType status;
    QStringList states;
  };
  // Some states hide others: a first byte of 0 gives "Not Polled" alone whatever the other bytes
  // say, and a lock fault takes the place of locked or unlocked. Bits without a meaning add no
  // line, such as the 8 in the second byte of a door. In the last case 9 is the time in seconds,
  // and a level of 2 is shown as 1%, while 1 is shown as 0%.
  const Case cases[] = {
      {TCommand_DGP, {.Status1 = 0, .Status2 = 1, .Status3 = 0x9F}, {"Not Polled"}},
      {TCommand_DGP, {.Status1 = 7}, {"Polled", "OffLine", "Isolated"}},
      {TCommand_Area, {.Status1 = 0x03}, {"Area Accessed", "Alarm Active", "UnSealed Inputs"}},
      {TCommand_Input, {.Status1 = 0x60}, {"CURRENT: Sealed", ""}},
      {TCommand_Input, {.Status1 = 0x92}, {"LATCHED: Active", "Reported Alarm", "CURRENT: Short", "Test Failed"}},
      {TCommand_Input, {.Status1 = 0x06}, {"LATCHED: ", "CURRENT: Short", ""}},
      {TCommand_Door, {.Status1 = 0, .Status2 = 8}, {"Door Locked"}},
      {TCommand_Door, {.Status1 = 0x0A, .Status2 = 1}, {"Door Unlocked", "Door Open", "Reader Fault"}},
      {TCommand_Door, {.Status1 = 0, .Status2 = 4}, {"Lock Fault"}},
      {TCommand_Relay, {.Status1 = 0}, {"Normal"}},
      {TCommand_Relay, {.Status1 = 7}, {"Normal"}},
      {TCommand_RAS, {.Status1 = 0}, {"Not Polled"}},
      {TCommand_RAS, {.Status1 = 0xF9}, {"Polled", "Isolated"}},
      {TCommand_AutomationZone, {.Status2 = 1}, {"Zone Level: 0%", "Zone On Time: 0s"}},
      {TCommand_AutomationZone,
       {.Status1 = 9, .Status2 = 2, .Status3 = 0xD0},
       {"Zone Level: 1%", "Zone On Time: 9s", "Inverted"}},
  };
  for (const Case& each : cases)
    EXPECT_EQ(each.kind.states(each.status, std::nullopt), each.states) << each.kind.caption.toStdString();
}

}  // namespace
