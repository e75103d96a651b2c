/*
 * Drives the main form through menu items, keys and buttons to check how the card designer and the
 * issuing of cards behave at log-off, at the end of a session, without rights and without the
 * badge library. The fixture provides system 1 with user 7, who has no department. Tests count MDI
 * child windows to see whether the designer or its preview is open, and they prepare answers in
 * boxes before the step that asks.
 */
#include <QCheckBox>
#include <QComboBox>

#include "reports/Tools.h"
#include "support/FindButton.h"
#include "zeltlite/ShellFixture.h"
#include "zeltlite/shell/libraries/BadgeLibrary.h"

namespace {

struct CardsTest : ShellFixture {
  CardsTest() {
    addSystem(1, false);
    addGuard();
    database->insert("USERS", {{"SYSTEMNO", 1}, {"DEVICENO", 7}, {"DESCRIPTION", "Ada"}});
  }
  QAbstractButton& issueCard() { return *findButton(form->open("TE_UserFrm"), "Issue Card"); }
  qsizetype childWindows() { return form->findChildren<QMdiSubWindow*>().size(); }
};

TEST_F(CardsTest, TheDesignerIsAskedAtLogOffLikeAnEditor) {
  open();
  item("CardLayoutEditor1").trigger();
  ASSERT_TRUE(comesTrue([&] { return childWindows() == 1; }));
  press(Qt::Key_N, Qt::ControlModifier);
  form->findChild<QCheckBox*>("Two sided")->click();
  press(Qt::Key_F5);
  press(Qt::Key_W, Qt::ControlModifier);
  ASSERT_TRUE(comesTrue([&] { return childWindows() == 1; })) << "the preview closes by its key";
  press(Qt::Key_F5);
  // The answers are used in this order: Cancel keeps the session with the designer and its preview
  // open, and No lets the second log-off close both without saving.
  boxes.answers = {QMessageBox::Cancel, QMessageBox::No};
  item("Logout1").trigger();
  EXPECT_TRUE(form->isEnabled());
  EXPECT_EQ(childWindows(), 2);
  item("Logout1").trigger();
  EXPECT_TRUE(comesTrue([&] { return childWindows() == 0; }));
  EXPECT_EQ(boxes.texts, QStringList(2, "Save current card layout?"));
}

TEST_F(CardsTest, ADesignerThatWaitsForThePanelsDoesNotOpenAfterTheLogOff) {
  using Waiting = std::vector<std::function<void()>>;
  struct SlowPanels : StoppedCommunications {
    Waiting& waiting;
    explicit SlowPanels(Waiting& waiting) : waiting(waiting) {}
    // Stores the callback instead of running it, so the test decides when the panels count as
    // idle.
    void whenIdle(std::function<void()> then, int) override { waiting.push_back(then); }
  };
  Waiting waiting;
  form = std::make_unique<TMainForm>(*database, windows,
                                     [&](TDataModule1&) { return std::make_unique<SlowPanels>(waiting); });
  form->start();
  logOn();
  ASSERT_TRUE(QTest::qWaitForWindowActive(form.get()));
  item("CardLayoutEditor1").trigger();
  item("Logout1").trigger();
  ASSERT_EQ(waiting.size(), 2u);
  // The exchange empties the list before the callbacks run, so one that asks to wait again can't
  // disturb the loop.
  for (const auto& then : std::exchange(waiting, {})) then();
  logOn();
  ASSERT_TRUE(comesTrue([&] { return form->isEnabled(); }));
  EXPECT_EQ(childWindows(), 0);
}

TEST_F(CardsTest, TheEndOfTheSessionWaitsForNoAnswer) {
  open();
  item("CardLayoutEditor1").trigger();
  ASSERT_TRUE(comesTrue([&] { return childWindows() == 1; }));
  press(Qt::Key_N, Qt::ControlModifier);
  form->findChild<QCheckBox*>("Two sided")->click();
  // Prepared before the save that opens the dialog, so the session ends while that dialog is open
  // and the layout is unsaved. Neither may hold up the closing.
  withDialog([&](QDialog&) { form->endSession(); });
  form->findChild<QAction*>("Save Card Layout")->trigger();
  EXPECT_TRUE(comesTrue([&] { return hasClosed && childWindows() == 0; }));
  EXPECT_EQ(boxes.texts, QStringList());
}

TEST_F(CardsTest, IssuingNeedsNoRightToTheDesigner) {
  forbid("CardLayoutEditor1");
  open();
  EXPECT_FALSE(item("CardLayoutEditor1").isEnabled());
  // The missing department stops the issuing, and getting as far as that error shows that the
  // button works without the designer's right.
  issueCard().click();
  EXPECT_TRUE(comesTrue(
      [&] { return boxes.texts.value(0).startsWith("ERROR issuing card: User 1.7 has an invalid department"); }));
}

TEST_F(CardsTest, ACardIsIssuedOnlyWhenWhatTheEditorShowsIsSettled) {
  open();
  QAbstractButton& issue = issueCard();
  database->insert("DEPARTMENT", {{"SYSTEMNO", 1}, {"DEVICENO", 1}, {"DESCRIPTION", "Staff"}});
  form->site().refresh.Send();
  auto* departments = form->findChild<QComboBox*>("DEPARTMENT");
  ASSERT_TRUE(comesTrue([&] { return departments->findText("Staff") > 0; })) << "made while the editor is open";
  departments->setCurrentText("Staff");
  // This second refresh arrives while the chosen department is unsaved and must not reset it.
  form->site().refresh.Send();
  boxes.answers = {QMessageBox::Cancel};
  issue.click();
  QApplication::processEvents();
  EXPECT_EQ(boxes.takeTexts(), QStringList{"Record has Changed\nDo you want to Save"});
  EXPECT_EQ(departments->currentText(), "Staff");
}

TEST_F(CardsTest, WithoutTheLibraryBothAreGrey) {
  open();
  BadgeLibrary::of(*form)->UnloadBadgeLibrary();
  item("Logout1").trigger();
  logOn();
  ASSERT_TRUE(comesTrue([&] { return form->isEnabled(); }));
  EXPECT_FALSE(item("CardLayoutEditor1").isEnabled());
  EXPECT_FALSE(issueCard().isEnabled());
}

}  // namespace
