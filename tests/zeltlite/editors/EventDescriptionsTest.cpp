/*
 * Drives the grid editor of event descriptions by keys and typed text, then checks the boxes
 * shown, the EVNTDSC rows and the queue of transfers to the panel. Refused input has to stay in
 * its own pending row, and a stored, renumbered or deleted row has to reach the queue. takeTexts()
 * and takeQueue() empty what they return, so an expectation covers what happened since the last
 * one. Some messages and saves come later through the event loop, which is why comesTrue() waits
 * for them.
 */
#include <QToolButton>

#include "core/site/queue/UploadMarks.h"
#include "windows/editor/rows/RecordGrid.h"
#include "zeltlite/editors/EditorsFixture.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

using EventDescriptionsTest = EditorsTest;

TEST_F(EventDescriptionsTest, EventFlagsAreDescribedInAGrid) {
  add("EVNTDSC", kNewest, 4, {{"DESCRIPTION", "Bell"}});
  QWidget* window = workspace.open("TInstaller_Events");
  auto* grid = window->findChild<RecordGrid*>();
  press(Qt::Key_F2);
  type("256\t");
  EXPECT_TRUE(comesTrue([&] { return !boxes.texts.isEmpty(); }));
  EXPECT_EQ(boxes.takeTexts().front(), "Event No. Out of Range.\nAllowed Range 1 to 255!");
  // The refusal keeps the new row with its panel number, but the 256 isn't put into DEVICENO.
  EXPECT_EQ(grid->current().integer("DROVANTEERNO"), kNewest);
  EXPECT_TRUE(grid->current().isNothing("DEVICENO"));

  // Flag 4 of this panel is stored as Bell, so the pair is taken. The row stays pending, and its
  // cell is opened again to type 5 instead.
  type("4");
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Ensure the pair of Drovanteer number and event number is unique."));
  EXPECT_TRUE(grid->isPending());
  grid->editCell(grid->currentIndex());
  type("5");
  press(Qt::Key_Tab);
  type("Siren");
  press(Qt::Key_F3);
  EXPECT_EQ(stored("EVNTDSC", kNewest, 5).text("DESCRIPTION"), "Siren");
  // A queue entry reads request, record type, panel, then first and last number: here flag 5 of
  // panel 2.
  EXPECT_THAT(takeQueue(), ElementsAre("1 70 2.5-5"));
  picture(window, "TInstaller_Events");
  // Of a macro's numbers some are relays.
  for (const auto& [macro, kind] : {std::pair(3, 0), {4, 1}})
    add("MCRLOGIC", kNewest, macro, {{"RULE2_EVNTRLY", kind}, {"RULE2_NUMBER", 5}});
  add("RELAYMAP", kNewest, 7, {{"MAPTOEVENTFLAGNO", 5}});
  // Both macros hold 5 in RULE2_NUMBER, but macro 4 has kind 1 and means relay 5. The question may
  // therefore name macro 3 and the relay map, not macro 4.
  boxes.answers = {QMessageBox::Yes};
  press(Qt::Key_F5);
  EXPECT_THAT(boxes.takeTexts(),
              ElementsAre("Drovanteer 2 still uses it for:\nMap Relays 7\nMacro Logic 3\n\nConfirm Delete"));
  EXPECT_FALSE(database.exists("EVNTDSC", {1, kNewest, 5}));

  // 0 is no flag, but panels name it.
  add("EVNTDSC", kNewest, 0);
  press(Qt::Key_F6);
  // The range 1 to 255 binds what is typed. A stored row 0 can still be deleted, and the question
  // lists no users of it.
  press(Qt::Key_F5);
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Confirm Delete"));
}

// A quick click can come before the message about what was typed.
TEST_F(EventDescriptionsTest, ARefusedNumberIsTypedAnewInItsOwnRow) {
  for (const int flag : {98, 99}) {
    auto* window = static_cast<EditorWindow*>(workspace.open("TInstaller_Events"));
    press(Qt::Key_F2);
    type("999");
    // The second click comes while the first refusal may still be waiting. Neither may leave the
    // pending row, and together they bring one message, not two.
    for (int clicks : {1, 2}) {
      SCOPED_TRACE(clicks);
      window->button(EditorCommand::Next)->click();
      EXPECT_TRUE(window->findChild<RecordGrid*>()->isPending());
    }
    EXPECT_TRUE(comesTrue([&] { return !boxes.texts.isEmpty(); }));
    EXPECT_THAT(boxes.takeTexts(), ElementsAre("Event No. Out of Range.\nAllowed Range 1 to 255!"));
    type(QString::number(flag));
    press(Qt::Key_F3);
    // One row more is stored in each round: 98 - 97 = 1, then 99 - 97 = 2.
    EXPECT_EQ(database.rows("EVNTDSC").size(), flag - 97u);
  }
}

// The panel learns of every row that is stored, however that came about, and no name stays there for nothing.
TEST_F(EventDescriptionsTest, EachStoredEventDescriptionIsSent) {
  add("EVNTDSC", kNewest, 4, {{"DESCRIPTION", "Bell"}});
  add("EVNTDSC", kNewest, 6, {{"DESCRIPTION", "Horn"}});
  MarkPendingChanges(database, 1, RecordType::EventFlagName, kNewest, 1);  // as an upload does
  auto* grid = workspace.open("TInstaller_Events")->findChild<RecordGrid*>();
  // Column 0 is the panel, 1 the event number and 2 the description. Moving to another row is
  // enough to store the edited one, without F3.
  grid->editCell(grid->model()->index(0, 2));
  type("Gong");
  grid->setCurrentIndex(grid->model()->index(1, 2));
  EXPECT_TRUE(comesTrue([&] { return stored("EVNTDSC", kNewest, 4).text("DESCRIPTION") == "Gong"; }));
  EXPECT_THAT(takeQueue(), ElementsAre("1 70 2.4-4"));
  EXPECT_FALSE(stored("EVNTDSC", kNewest, 4).boolean("TAG"));

  grid->editCell(grid->model()->index(1, 1));
  type("7");
  // No Yes is set for this first question, so the row stays pending and F6 has to ask again. That
  // second question gets the Yes and stores the row.
  press(Qt::Key_P, Qt::ControlModifier);
  boxes.answers = {QMessageBox::Yes};
  press(Qt::Key_F6);
  const QString question = "Do you want to save your changes ?";
  EXPECT_THAT(boxes.takeTexts(), ElementsAre(question, question));
  // A changed number is two transfers: 6 is removed from the panel and 7 is sent. Their order
  // doesn't matter here.
  EXPECT_THAT(takeQueue(), testing::UnorderedElementsAre("3 70 2.6-6", "1 70 2.7-7"));
  press(Qt::Key_F3);
  EXPECT_THAT(takeQueue(), ElementsAre("1 70 2.4-4"));

  grid->editCell(grid->model()->index(0, 0));
  type("9");
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Drovanteer 9 does not exist"));
  EXPECT_FALSE(database.exists("EVNTDSC", {1, 9}));
  press(Qt::Key_F4);
}

TEST_F(EventDescriptionsTest, TheGridEditsOneRowAndDeletesWhatItLoaded) {
  add("EVNTDSC", kNewest, 4, {{"DESCRIPTION", "Bell"}});
  add("EVNTDSC", kNewest, 6, {{"DESCRIPTION", "Horn"}});
  auto* grid = workspace.open("TInstaller_Events")->findChild<RecordGrid*>();
  press(Qt::Key_F2);
  type("4");
  press(Qt::Key_F3);
  // The refused new row stands at index 0, so index 2 is flag 6. While the new row is pending, no
  // other row takes data.
  grid->setCurrentIndex(grid->model()->index(2, 2));
  EXPECT_FALSE(grid->model()->setData(grid->currentIndex(), "Lost"));
  EXPECT_TRUE(comesTrue([&] { return grid->currentIndex().row() == 0; }));  // back in the refused row
  boxes.answers = {QMessageBox::Yes};
  press(Qt::Key_F5);
  EXPECT_FALSE(grid->isPending());
  EXPECT_THAT(takeQueue(), IsEmpty());

  // The row was loaded as 6 and shows 4 when it is deleted. The loaded key counts, so 6 goes and
  // Bell stays.
  grid->editCell(grid->model()->index(1, 1));
  type("4");
  boxes.answers = {QMessageBox::Yes};
  press(Qt::Key_F5);
  EXPECT_THAT(takeQueue(), ElementsAre("3 70 2.6-6"));
  EXPECT_FALSE(database.exists("EVNTDSC", {1, kNewest, 6}));
  EXPECT_EQ(stored("EVNTDSC", kNewest, 4).text("DESCRIPTION"), "Bell");

  // A refused number stops the command that ended its edit.
  boxes.takeTexts();
  // Two cells of one row are edited. As 300 is refused, F3 must not store the description alone.
  grid->editCell(grid->model()->index(0, 2));
  type("Gong");
  grid->editCell(grid->model()->index(0, 1));
  type("300");
  press(Qt::Key_F3);
  EXPECT_TRUE(comesTrue([&] { return !boxes.texts.isEmpty(); }));
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Event No. Out of Range.\nAllowed Range 1 to 255!"));
  EXPECT_EQ(stored("EVNTDSC", kNewest, 4).text("DESCRIPTION"), "Bell");
  boxes.answers = {QMessageBox::Yes};
  press(Qt::Key_F4);

  grid->editCell(grid->model()->index(0, 2));
  type(QString(35, 'x'));
  // A refresh in the middle of typing must not throw the text away. Of the 35 characters typed, 30
  // are stored.
  workspace.data.refresh.Send();
  QTest::qWait(20);
  press(Qt::Key_F3);
  EXPECT_EQ(stored("EVNTDSC", kNewest, 4).text("DESCRIPTION"), QString(30, 'x'));
}

}  // namespace
