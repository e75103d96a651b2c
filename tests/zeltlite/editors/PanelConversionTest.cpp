/*
 * Converts a V8 panel to another type by saving the panel editor with a changed NODETYPE, and
 * checks what happens to the records, the command queue and the summary window. The fixture's
 * constructor prepares a programmed V8 panel on a port, queues one command and opens the editor,
 * so every test starts from there. saveAs() then drives the save, with the answers to the coming
 * questions laid out beforehand. Where nothing may change, a test takes recordsOfPanel() first and
 * compares it with the state afterwards.
 */
#include <QComboBox>
#include <QPlainTextEdit>

#include "core/users/StoreUser.h"
#include "machine/secrets/layoututil.h"
#include "support/V8Programming.h"
#include "windows/dialogs/TMessageForm.h"
#include "zeltlite/editors/EditorsFixture.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

constexpr auto Yes = QMessageBox::Yes, No = QMessageBox::No, Cancel = QMessageBox::Cancel;

struct PanelConversionTest : EditorsTest {
  TZeltForm* form = nullptr;

  PanelConversionTest() {
    database.insert("PORTS", {{"SYSTEMNO", 1}, {"DEVICENO", 1}, {"COMMSMODE", 1}});
    database.update(
        "DROVA", {1, kV8},
        {{"PORT", 1}, {"MODE", 1}, {"SECPASSWD", "1234567890"}, {"AUTHENTICATIONMETHOD", 0}, {"KVZINSTALLED", false}});
    programV8Panel(database, kV8);
    // This command waits for the V8 panel; after the conversion in ChoosingTheCardFormatSaves the
    // queue is expected to be empty, so it must not outlive the old type.
    workspace.data.queue.AddCommand({.request = RequestType::Arm, .record = RecordType::Area, .panel = kV8});
    form = open("TE_DrovaFrm");
  }

  // The answers are used up in the order of the questions, so they have to be set before F3 starts
  // the save.
  void saveAs(int type, const QList<QMessageBox::StandardButton>& answers) {
    form->pages().setValue("NODETYPE", type);
    boxes.answers = answers;
    press(Qt::Key_F3);
  }
  // Null as long as no summary window belongs to the editor's window.
  TMessageForm* summary() { return form->window()->findChild<TMessageForm*>(); }
};

TEST_F(PanelConversionTest, AnyDeclinedQuestionChangesNothing) {
  const auto before = recordsOfPanel(database, kV8);
  // A refusal ends the questions at once: {Yes, No} must show two texts, not three. The edit is
  // dropped as well, which is why saveAs() sets NODETYPE anew in each round.
  for (const auto& answers : {QList{No}, {Yes, No}, {Yes, Yes, Cancel}}) {
    saveAs(2, answers);
    EXPECT_EQ(boxes.takeTexts().size(), answers.size());
    EXPECT_FALSE(form->IsModified());
    EXPECT_TRUE(recordsOfPanel(database, kV8) == before);
  }
}

TEST_F(PanelConversionTest, ConvertsAndTellsWhatIsLeftToDo) {
  // Both users get the same PIN, and the message must name 1001, the second of them, as the one
  // left without it.
  for (const int user : {7, 1001})
    storeUser(workspace.data, {user, {{"PINCARDNO", EncodeOperatorPassword("4711")}}, {{kV8, {{"STATUS", 1}}}}});
  takeQueue();
  saveAs(2, {Yes, Yes, Yes});
  EXPECT_EQ(workspace.data.model(kV8), PanelModel::Drovanteer10);
  EXPECT_TRUE(database.find("DROVA", {1, kV8})->boolean("KVZINSTALLED"));
  EXPECT_EQ(stored("INPUTS", kV8, 33).integer("CONTACTID"), 33);
  EXPECT_TRUE(workspace.shell.said.filter("no PIN").value(0).endsWith(" 1001"))
      << "the PIN of another user, which reaches the panel now";
  EXPECT_THAT(takeQueue(), ElementsAre("1 2 1.16-16"));
  EXPECT_FALSE(form->pages().field("NODETYPE").widget->isEnabled());
  // Has to stop the test here, because the next lines dereference the window.
  ASSERT_TRUE(summary());
  EXPECT_THAT(summary()->findChild<QPlainTextEdit*>()->toPlainText().toStdString(), HasSubstr(" Alarm Group 13\n"));
  picture(summary()->findChild<QPlainTextEdit*>(), "conversion-summary");
}

TEST_F(PanelConversionTest, WhatWasTypedBeforeGoesToNoOtherInput) {
  TZeltForm* inputs = open("TEd_InputFrm");
  inputs->FindRecord(kV8, 49);
  inputs->pages().setValue("CONTACTID", 24);
  ASSERT_TRUE(inputs->IsModified());
  // press() is given no widget, so the focus must be back in the panel editor before F3 is sent.
  form->setFocus();
  saveAs(2, {Yes, Yes, No});
  ASSERT_EQ(workspace.data.model(kV8), PanelModel::Drovanteer10);
  // Taken after the conversion, so that the comparison is about the late save of the input editor
  // alone.
  const auto before = recordsOfPanel(database, kV8);
  inputs->setFocus();
  inputs->run(EditorCommand::Save);
  EXPECT_TRUE(recordsOfPanel(database, kV8) == before);
}

TEST_F(PanelConversionTest, ChoosingTheCardFormatSaves) {
  form->pages().setValue("NODETYPE", 0);
  auto* formats = form->pages().control<QComboBox>("KVZFORMAT");
  form->pages().showPageOf(formats);
  boxes.answers = {Yes};
  // No F3 follows: picking another format in the list must itself ask the question and convert.
  // The summary may come later than the key, hence the wait.
  QTest::keyClick(formats, Qt::Key_Down);
  ASSERT_TRUE(comesTrue([&] { return summary() != nullptr; }));
  EXPECT_EQ(boxes.takeTexts().size(), 1);
  EXPECT_EQ(database.find("DROVA", {1, kV8})->text("KVZFORMAT"), formats->currentData().toString());
  EXPECT_EQ(stored("INPUTS", kV8, 49).integer("CONTACTID"), 33);
  EXPECT_THAT(takeQueue(), ElementsAre());
}

TEST_F(PanelConversionTest, AFailureInTheLastStepLeavesTheDatabaseAndWhatWasTyped) {
  const auto before = recordsOfPanel(database, kV8);
  QObject::connect(&database, &TMyDatabase::written, form, [this](const QString& table) {
    // Waits until the panel's TXTWRD record is gone before it throws, so the failure comes when
    // much has already been changed and must be undone.
    if (table == "CMDQUE" && !database.exists("TXTWRD", {1, kV8}))
      throw DatabaseError(DatabaseError::Kind::Other, "Forced");
  });
  typeInto(form, "LOCATION", "Cellar");
  saveAs(2, {Yes, Yes, No});
  EXPECT_TRUE(boxes.takeTexts().back().endsWith("Error details: Forced\r\n\r\nNothing has been changed."));
  EXPECT_TRUE(recordsOfPanel(database, kV8) == before);
  // The records are back as they were, but the form keeps the chosen type and the typed text for
  // another try.
  EXPECT_EQ(form->pages().number("NODETYPE"), 2);
  EXPECT_EQ(form->pages().text("LOCATION"), "Cellar");
  EXPECT_FALSE(summary());
}

TEST_F(PanelConversionTest, WhatOnlyV8PanelsHaveIsShownLockedAndCanBeDeleted) {
  saveAs(0, {Yes});
  for (const char* name : {"TE_CommsFrm", "TIpConfigForm", "TPanelLinkForm", "TE_PLRelayMapForm", "TE_RasLedsFrm",
                           "TEventMapForm", "TE_AlarmPrn", "TE_SecPasFrm"}) {
    SCOPED_TRACE(name);
    TZeltForm* editor = open(name);
    editor->run(EditorCommand::First);
    ASSERT_FALSE(editor->isNew());
    EXPECT_TRUE(editor->windowTitle().contains("READ ONLY"));
    for (const TVEdit* edit : editor->pages().findChildren<TVEdit*>())
      EXPECT_TRUE(edit->isReadOnly() || !edit->isEnabled());
    // Drops what opening and moving may have said, so that the next check sees the texts of the
    // deletion alone.
    boxes.takeTexts();
    boxes.answers = {Yes};
    editor->run(EditorCommand::Delete);
    EXPECT_THAT(boxes.takeTexts(), ElementsAre("Confirm Delete"));
    EXPECT_FALSE(database.exists(recordType(editor->spec().recordType).table, {1, kV8}));
    EXPECT_THAT(takeQueue(), ElementsAre());
  }
}

}  // namespace
