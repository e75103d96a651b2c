#include "windows/control/TControlWindow.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QHeaderView>
#include <QListView>
#include <QPushButton>
#include <QTabWidget>
#include <QTreeView>

#include "base/ByteWriter.h"
#include "windows/TestWorkspace.h"
#include "windows/lists/RowTable.h"
#include "zeltlite/control/ControlKinds.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

struct ControlWindowTest : testing::Test {
  TestWorkspace workspace;
  BoxAnswers boxes;

  ControlWindowTest() {
    workspace.windows.add(controlWindows());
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

  static void click(QWidget* window, const QString& caption) {
    for (auto* button : window->findChildren<QPushButton*>())
      if (button->text() == caption && button->isVisible()) {
        QTest::mouseClick(button, Qt::LeftButton);
        return;
      }
    ADD_FAILURE() << "no button " << caption.toStdString();
  }

  // "description panel master first-last", in the order in which they will be sent.
  QStringList queue() {
    QStringList commands;
    for (const Row& row : workspace.database->rows("CMDQUE", {1}))
      commands += QString("%1 %2 %3 %4-%5")
                      .arg(row.text("DESCRIPTION"))
                      .arg(row.integer("DROVANO"))
                      .arg(row.integer("MASTERDEVNO"))
                      .arg(row.integer("DEVSTRTNO"))
                      .arg(row.integer("DEVFNSHNO"));
    workspace.data.queue.removeAll(1);
    return commands;
  }

  static QStringList lines(QWidget* window) {
    const QAbstractItemModel* model = window->findChild<QTreeView*>()->model();
    QStringList lines;
    for (int row = 0; row < model->rowCount(); ++row) {
      QStringList cells;
      for (int column = 0; column < 3; ++column) cells += model->index(row, column).data().toString();
      lines += cells.join('|');
    }
    return lines;
  }

  void reply(RecordType type, int panel, int device, std::initializer_list<int> status) {
    ByteWriter bytes;
    bytes.byte(int(type)).low(panel, 2).low(device, 2);
    for (int each : status) bytes.byte(each);
    workspace.replies().deliver(bytes.data());
  }
};

TEST_F(ControlWindowTest, ArmsWhatWasChosenWithKeysAndShowsWhatThePanelAnswers) {
  TControlWindow* window = open("TCommand_Area");
  window->findChild<RowTable*>()->setFocus();
  press(Qt::Key_Space);
  press(Qt::Key_Down);
  press(Qt::Key_Down);
  press(Qt::Key_Return);
  click(window, "&Arm");
  EXPECT_THAT(queue(), ElementsAre("Area Arm 2 0 1-1", "Area Arm 2 0 3-3"));
  window->findChild<RowTable*>()->setFocus();
  press(Qt::Key_Return);  // a second time takes it out again
  click(window, "&Disarm");
  EXPECT_THAT(queue(), ElementsAre("Area Disarm 2 0 1-1"));

  click(window, "&Status");
  EXPECT_THAT(queue(), ElementsAre("Area Status 2 0 1-1"));
  reply(RecordType::Area, 2, 1, {0x81});
  reply(RecordType::Area, 2, 7, {0x20});
  reply(RecordType::Area, 2, 3, {});  // cut short
  reply(RecordType::Input, 2, 1, {0});
  EXPECT_THAT(lines(window), ElementsAre("0001.0002.01|Hall 1|Area Secure", "||Alarm Active",
                                         "0001.0002.07|.... Not In Database|Area Accessed", "||Local Alarms Active"));
}

TEST_F(ControlWindowTest, DeletedRecordIsToldAndTheOthersGetTheirCommand) {
  TControlWindow* window = open("TCommand_Area");
  click(window, "All");
  workspace.database->remove("AREA", {1, 2, 2});
  click(window, "&Arm");
  EXPECT_THAT(queue(), ElementsAre("Area Arm 2 0 1-1", "Area Arm 2 0 3-3"));
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Drovanteer 2 Area 0001.0002.02 has been deleted elsewhere so it "
                                             "will be deleted from the selection list."));
  click(window, "&Disarm");
  EXPECT_EQ(queue().size(), 2);
  EXPECT_THAT(boxes.takeTexts(), IsEmpty());
}

TEST_F(ControlWindowTest, RangeTakesNumbersWithoutARecord) {
  TControlWindow* window = open("TCommand_Area");
  withDialog([](QDialog&) {
    type("3");
    press(Qt::Key_Tab);
    type("5");
    press(Qt::Key_Return);
  });
  click(window, "Add...");
  click(window, "&Arm");
  EXPECT_THAT(queue(), ElementsAre("Area Arm 2 0 3-3", "Area Arm 2 0 4-4", "Area Arm 2 0 5-5"));
  EXPECT_THAT(boxes.takeTexts(), IsEmpty());
}

TEST_F(ControlWindowTest, DoorOpensForTheSecondsAsked) {
  store("DOOR", 2, 17, "Gate");
  TControlWindow* window = open("TCommand_Door");
  click(window, "All");
  withDialog([](QDialog&) {
    type("256");
    withDialog([](QDialog&) {
      type("255");
      press(Qt::Key_Return);
    });
    press(Qt::Key_Return);
  });
  click(window, "&Time Open");
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Valid Time Range : 1 to 255 (secs)"));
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
  EXPECT_THAT(queue(), ElementsAre("Drovanteer Battery Test 1 16 16-30", "Drovanteer Battery Test 2 16 16-30"));
  click(window, "&Status");
  EXPECT_THAT(queue(), ElementsAre("Drovanteer Status  1 0 0-0", "Drovanteer Status  2 0 16-16"));
  reply(RecordType::Drovanteer, 2, 16, {5, 24, 96});
  EXPECT_THAT(lines(window), ElementsAre("0001.0002|Panel|Polled", "||Isolated", "||Mains Fail", "||Battery Test Fail",
                                         "||Number of Inputs Fitted", "||Clocked Relays Selected"));
}

TEST_F(ControlWindowTest, StatesAreWordedByKind) {
  struct Case {
    const ControlKind& kind;
    TStatusRespType status;
    QStringList states;
  };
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
  };
  for (const Case& each : cases)
    EXPECT_EQ(each.kind.states(each.status, std::nullopt), each.states) << each.kind.caption.toStdString();
}

}  // namespace
