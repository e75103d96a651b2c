#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QCheckBox>
#include <QVBoxLayout>

#include "windows/PickList.h"
#include "windows/RangeDialog.h"
#include "windows/TestWorkspace.h"
#include "windows/controls/TVEdit.h"

namespace {

using testing::ElementsAre;

struct ControlsTest : testing::Test {
  TestWorkspace workspace;
  BoxAnswers boxes;

  ControlsTest() {
    TMyDatabase& database = *workspace.database;
    for (int panel : {1, 2}) {
      database.insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", panel}, {"NODETYPE", panel == 1 ? 1 : 2}});
      for (int number = 1; number <= 150; ++number)
        database.insert("AREA", {{"SYSTEMNO", 1},
                                 {"DROVANTEERNO", panel},
                                 {"DEVICENO", number},
                                 {"DESCRIPTION", number == 140 ? "Vault" : "Office"}});
    }
  }
};

TEST_F(ControlsTest, NumberEditRefusesWhenLeftAndTakesTheLastValidTextBack) {
  auto* window = new QWidget;
  auto* layout = new QVBoxLayout(window);
  auto* edit = new TVEdit(VFT_AREA);
  auto* other = new TVEdit;
  layout->addWidget(edit);
  layout->addWidget(other);
  edit->setValue(7);
  workspace.show(window);
  QStringList left;
  QObject::connect(edit, &TVEdit::left, [&] { left += edit->text(); });

  edit->setFocus();
  edit->selectAll();
  type("300");
  press(Qt::Key_Tab);
  EXPECT_TRUE(soon([&] { return boxes.texts.size() == 1; }));
  EXPECT_EQ(boxes.takeTexts().front(), "Area No. out of Range.\nAllowed Range 1 to 16 or 0 : 300");
  EXPECT_EQ(edit->text(), "7");
  EXPECT_TRUE(edit->hasFocus());

  edit->selectAll();
  type("12");
  press(Qt::Key_Tab);
  EXPECT_TRUE(soon([&] { return left == QStringList{"12"}; }));
  other->setFocus();
  edit->setFocus();
  press(Qt::Key_Tab);
  QTest::qWait(20);
  EXPECT_EQ(left.size(), 1);
  edit->clear();
  edit->setMandatory(true);
  EXPECT_TRUE(edit->finish());
  EXPECT_FALSE(edit->ValidateValue());
  EXPECT_EQ(boxes.takeTexts().front(), "Area No. is a mandatory Field : ");
}

TEST_F(ControlsTest, PickListFindsWhatIsTypedInAnyPageAndWidensItsFilter) {
  withDialog([](QDialog& dialog) {
    type("vau");
    press(Qt::Key_F8);
    QTest::mouseClick(dialog.findChildren<QCheckBox*>().at(1), Qt::LeftButton);
    EXPECT_EQ(dialog.windowTitle(), "Area List");
    EXPECT_TRUE(dialog.grab().save("/tmp/editors-picklist.png"));
    press(Qt::Key_F8);
    press(Qt::Key_F8);
    press(Qt::Key_F7);
    press(Qt::Key_Return);
  });
  const auto picked = pickRecord(workspace, TAreaSrchlst, 2, nullptr);
  ASSERT_TRUE(picked);
  EXPECT_EQ(picked->panel, 1);
  EXPECT_EQ(picked->device, 140);
}

TEST_F(ControlsTest, SeveralAreasArePickedAtOnce) {
  TGenSrchLstobjFrm dialog(workspace, TAreasSrchlst, 1, nullptr);
  dialog.show();
  static_cast<void>(QTest::qWaitForWindowActive(&dialog));
  press(Qt::Key_Down);
  press(Qt::Key_Down, Qt::ShiftModifier);
  press(Qt::Key_Down, Qt::ShiftModifier);
  std::vector<int> numbers;
  for (const SearchRow& row : dialog.chosen()) numbers.push_back(row.device);
  EXPECT_THAT(numbers, ElementsAre(2, 3, 4));
}

TEST_F(ControlsTest, RangeDialogChecksWhenAccepted) {
  const RangeQuestion question{.caption = "Control", .title = "Control", .v8 = VFT_AREA, .drovanteer10 = VFT_AREA_V10};
  boxes.answers = {QMessageBox::Ok, QMessageBox::Ok, QMessageBox::Ok};
  withDialog([](QDialog& dialog) {
    const auto edits = dialog.findChildren<TVEdit*>();
    edits[2]->setText("9");
    edits[3]->setText("3");
    press(Qt::Key_Return);
    EXPECT_TRUE(edits[2]->hasFocus());
    edits[3]->setText("20");
    press(Qt::Key_Return);
    edits[0]->setText("2");
    edits[3]->setText("20");
    dialog.grab().save("/tmp/editors-range.png");
    press(Qt::Key_Return);
  });
  const auto range = askRange(workspace.data, question, {.panel = 1}, nullptr);
  ASSERT_TRUE(range);
  EXPECT_EQ(range->panel, 2);
  EXPECT_EQ(range->first, 9);
  EXPECT_EQ(range->last, 20);
  EXPECT_THAT(boxes.texts, ElementsAre(QString("Please specify Range where From No > To No"),
                                       QString("Area No. out of Range.\nAllowed Range 1 to 16 : 20")));
}

}  // namespace
