#include <gtest/gtest.h>

#include <QAction>
#include <QLineEdit>
#include <QMdiSubWindow>
#include <QTest>

#include "core/StoppedCommunications.h"
#include "machine/OperatorPassword.h"
#include "support/TestDatabase.h"
#include "windows/TPasswordDlg.h"
#include "zeltlite/shell/MainMenu.h"
#include "zeltlite/shell/TMainForm.h"

namespace {

constexpr int kOperator = 3;

struct ShellTest : testing::Test {
  TestDatabase database;
  WindowRegistry windows;
  std::unique_ptr<TMainForm> form;

  ShellTest() {
    static const QString password = HashOperatorPassword("SESAME");
    database->insert("ALUSER", {{"USERID", kOperator}, {"NAME", "GUARD"}, {"PASSWD", password}, {"OPTIONS", 0}});
    for (const char* key : {"TE_AreaFrm", "TE_UserFrm"})
      windows.add(
          {.key = key, .create = [](Workspace&) { return new QLineEdit; }, .single = key == QString("TE_UserFrm")});
  }

  void start() {
    form = std::make_unique<TMainForm>(*database, windows,
                                       [](TDataModule1&) { return std::make_unique<StoppedCommunications>(); });
    form->start();
  }

  // Types into whatever has the keyboard, as an operator does.
  void type(const QString& keys) {
    QTest::qWait(0);
    QTest::keyClicks(qApp->focusWidget(), keys);
  }
  void press(Qt::Key key, Qt::KeyboardModifiers modifiers = {}) {
    QTest::keyClick(qApp->focusWidget(), key, modifiers);
  }
  void logOn(const QString& name = "guard", const QString& password = "sesame") {
    ASSERT_TRUE(QTest::qWaitFor([] { return qobject_cast<TPasswordDlg*>(qApp->activeWindow()); }));
    type(name);
    press(Qt::Key_Tab);
    type(password);
    press(Qt::Key_Return);
  }
  void openForm() {
    if (!database->exists("ALUMENU", {kOperator})) Rights(*database).RebuildMenuRights();
    start();
    logOn();
    ASSERT_TRUE(QTest::qWaitForWindowActive(form.get()));
  }

  QAction& item(const QString& name) { return *form->findChild<QAction*>(name); }
};

TEST_F(ShellTest, StoredRightsEnableTheMenuAndKeepTheirPlace) {
  openForm();
  EXPECT_EQ(database->find("ALUMENU", {kOperator, 3})->text("NAME"), "    System Maintenance");
  EXPECT_EQ(database->rows("ALUMENU", {kOperator}).size(), 174u);
  EXPECT_TRUE(item("Areas1").isEnabled());
  EXPECT_FALSE(item("Inputs1").isEnabled()) << "nothing to open yet";

  database->update("ALUMENU", {kOperator, MainMenu::instance().find("Areas1")->cmd}, {{"ENABLED", false}});
  press(Qt::Key_L, Qt::ControlModifier);
  EXPECT_FALSE(form->isVisible());
  logOn();
  EXPECT_FALSE(item("Areas1").isEnabled());
  EXPECT_FALSE(form->open("TE_AreaFrm"));
  EXPECT_TRUE(form->allowed("Users2"));
}

// An older program's menu had "&Areas" elsewhere, and an item that is gone.
TEST_F(ShellTest, RowsOfAnotherMenuAreRebuiltAndProhibitionsStay) {
  Rows old = Rights::allRights(kOperator);
  std::erase_if(old, [](const Row& row) { return row.text("NAME") == "    Us&er Preferences"; });
  old.insert(old.begin() + 4, Row{{"USERID", kOperator}, {"NAME", "    Gone"}, {"ENABLED", false}});
  int number = 0;
  for (Row& row : old) {
    row.set("CMD", ++number);
    if (row.text("NAME") == "    &Areas" && number < 100) row.set("ENABLED", false);
    database->insert("ALUMENU", row);
  }
  openForm();
  EXPECT_FALSE(form->allowed("Areas1"));
  EXPECT_TRUE(form->allowed("AreasRptMenuItem")) << "same caption, another parent";
  EXPECT_TRUE(form->allowed("UserPreferences1"));
  EXPECT_EQ(database->rows("ALUMENU1", {}).size(), 174u);
}

TEST_F(ShellTest, SingleWindowsComeForwardOthersOpenAgain) {
  openForm();
  item("Areas1").trigger();
  QWidget* first = form->find("TE_AreaFrm");
  ASSERT_TRUE(first);
  item("Areas1").trigger();
  EXPECT_NE(form->find("TE_AreaFrm"), first);

  QWidget* user = form->open("TE_UserFrm");
  user->parentWidget()->showMinimized();
  EXPECT_EQ(form->open("TE_UserFrm"), user);
  EXPECT_FALSE(user->parentWidget()->isMinimized());
}

TEST_F(ShellTest, WindowThatOpensByItselfLeavesTheKeyboard) {
  openForm();
  auto* typing = qobject_cast<QLineEdit*>(form->open("TE_AreaFrm"));
  QTest::keyClicks(qApp->focusWidget(), "al");
  form->open("TE_UserFrm", Opening::WithoutKeyboard);
  QTest::keyClicks(qApp->focusWidget(), "so");
  EXPECT_EQ(typing->text(), "also");
}

TEST_F(ShellTest, RepliesReachEveryOpenWindowOfTheirType) {
  openForm();
  QByteArrayList received;
  for (int i = 0; i < 2; ++i) {
    QWidget* window = form->open("TE_AreaFrm");
    form->replies().subscribe(window, RecordType::Area, [&](const QByteArray& reply) { received += reply; });
  }
  form->CommsResponse(QByteArray::fromHex("010500"));
  form->CommsResponse(QByteArray::fromHex("020500"));
  form->CommsResponse({});
  EXPECT_EQ(received.size(), 2);
  EXPECT_TRUE(form->CloseAllChildWindows(nullptr));
  QTest::qWait(0);
  form->CommsResponse(QByteArray::fromHex("010500"));
  EXPECT_EQ(received.size(), 2) << "closed windows hear nothing";
}

}  // namespace
