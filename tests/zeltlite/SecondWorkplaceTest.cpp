/*
 * Checks how the main window behaves while another workplace holds the line to the panels. The
 * fixture sets the mark "claim" for GATE through a Marks object of its own and only then opens the
 * window, so the title carries the refusal and the recorded communications stay empty. The tests
 * then drop or renew that mark, or move LIVESYSTEM in the database, and wait with comesTrue until
 * the window has followed.
 */
#include "panel/engine/PanelEngine.h"
#include "windows/editor/EditorSpec.h"
#include "zeltlite/ShellFixture.h"
#include "zeltlite/editors/Editors.h"

namespace {

const QString kGateTalks = "Computer GATE talks to the panels.";

// Another program runs system 1 when the main window opens.
struct SecondWorkplace : ShellFixture {
  // An optional, so that a test can end the other program with reset() and start it again with
  // emplace().
  std::optional<Marks> gate{std::in_place, *database, Workplace{"GATE", ""}};

  void SetUp() override {
    windows.add({.key = "TE_UserFrm", .create = [](Workspace&) { return new Unsaved; }});
    addSystem(1, true);
    addSystem(2, false);
    gate->set("claim");
    open();
  }
};

TEST_F(SecondWorkplace, RefusesWhatNeedsTheLineUntilItTakesOver) {
  EXPECT_EQ(form->windowTitle(), "Morva - System 1 (Site 1) current State Active - " + kGateTalks);
  EXPECT_EQ(told, QStringList());
  QStringList refused{"TDrovaState", "TSystemListFrm", "TCommand_AlarmBuffer"};
  QString menu;
  // An item of level 0 names the menu that the items after it belong to, so the loop gathers what
  // Control1 opens.
  for (const MenuItem& item : MainMenu::instance().items()) {
    if (item.level == 0) menu = item.name;
    if (menu == "Control1" && item.opens != "TManualIncidentDialog") refused += item.opens;
  }
  for (const QString& key : refused) {
    if (!windows.find(key)) continue;
    // Otherwise the box of the key before would already satisfy the wait below.
    boxes.texts.clear();
    EXPECT_FALSE(form->open(key)) << qPrintable(key) << " must say needsLine";
    ASSERT_TRUE(comesTrue([&] { return boxes.texts.join(' ').contains(kGateTalks); }));
  }
  EXPECT_TRUE(form->open("TAlarmDlg"));
  EXPECT_TRUE(form->open("TManualIncidentDialog")) << "a guard at any workplace writes down what he has seen";

  gate.reset();
  ASSERT_TRUE(comesTrue([&] { return told == QStringList{"start 1"}; }));
  EXPECT_EQ(form->windowTitle(), "Morva - System 1 (Site 1) current State Active");
  ASSERT_TRUE(form->open("TCommand_Door"));

  gate.emplace(*database, Workplace{"GATE", ""}).set("claim");
  ASSERT_TRUE(comesTrue([&] { return !form->find("TCommand_Door"); }));
  EXPECT_EQ(told, (QStringList{"start 1", "stop"}));
}

TEST_F(SecondWorkplace, SaysThatTheEventsAreIgnored) {
  auto* notice = form->findChild<QLabel*>("noAlarms");
  EXPECT_FALSE(notice->isVisible());
  TMyDatabase(database.alias()).update("ALRMSYS", {1}, {{"IGNOREEVENTS", true}});
  EXPECT_TRUE(comesTrue([&] { return notice->isVisible(); }));
}

TEST_F(SecondWorkplace, SavesNoSystem) {
  // The editor opens without the line; it is the save with F3 that is refused.
  ASSERT_TRUE(form->open("TE_SystemFrm"));
  QApplication::processEvents();
  press(Qt::Key_F3);
  EXPECT_TRUE(comesTrue([&] { return boxes.texts.join(' ').contains(kGateTalks); }));
}

TEST_F(SecondWorkplace, FollowsTheLiveSystem) {
  ASSERT_TRUE(form->open("TE_PortFrm"));
  // The old system goes inactive first, so that no two systems are live between the updates.
  database->update("ALRMSYS", {1}, {{"LIVESYSTEM", false}});
  database->update("ALRMSYS", {2}, {{"LIVESYSTEM", true}});
  ASSERT_TRUE(comesTrue([&] { return form->site().system() == 2; }));
  EXPECT_EQ(form->windowTitle(), "Morva - System 2 (Site 2) current State Active - " + kGateTalks);
  EXPECT_FALSE(form->find("TE_PortFrm"));
  EXPECT_EQ(told, QStringList());
}

TEST_F(SecondWorkplace, WhoTypesMeanwhileDoesntAgreeToLoseIt) {
  form->open("TE_UserFrm");
  type("new");
  boxes.meanwhile = typeOn;
  database->update("ALRMSYS", {1}, {{"LIVESYSTEM", false}});
  database->update("ALRMSYS", {2}, {{"LIVESYSTEM", true}});
  ASSERT_TRUE(comesTrue([&] { return boxes.texts.contains("Discard?"); }));
  EXPECT_TRUE(form->find("TE_UserFrm"));
}

TEST_F(SecondWorkplace, LogsItsOwnRecordChanges) {
  // Assigning alone would build the new window while the old one still exists.
  form.reset();
  form =
      std::make_unique<TMainForm>(*database, windows, [](TDataModule1& site) { return makePanelCommunications(site); });
  form->start();
  logOn();
  ASSERT_TRUE(comesTrue([&] { return form->lineRefusal() == kGateTalks; }));
  form->LogRecordChange(1, 5, RecordType::Area);
  const Row event = database->rows("ALARM", {1}).front();
  EXPECT_EQ(event.integer("DATA2"), int(RecordType::Area));
  EXPECT_EQ(event.integer("DATA3"), 5);

  // An editor that logs its changes, but whose record type has no wording, fails here by its key.
  for (const WindowSpec& window : editorWindows()) {
    if (!window.editor || !window.editor->logsChanges) continue;
    form->LogRecordChange(1, 5, window.editor->recordType);
    EXPECT_TRUE(database->rows("ALARM", {1}).front().text("ALARMDETAILS").contains(" Changed:"))
        << "the log has no words for a change in " << window.key.toStdString();
  }
}

}  // namespace
