/*
 * Exercises the Bulk Save of the input editor, which carries fields of the record on show over to
 * many others. The dialog chooses whether the changed fields or all of them are given, and to
 * which panels and inputs. A question with the counts comes before the run and a summary after it.
 * Values are fitted to each record, and a record that can't take them is left as it was and named
 * in the summary. What the dialog should do is handed to withDialog before the click that opens
 * it.
 */
#include <QCheckBox>
#include <QRadioButton>

#include "core/records/UnseenRecords.h"
#include "zeltlite/editors/EditorsFixture.h"

namespace {

using testing::ElementsAre;

using BulkSaveTest = EditorsTest;

// Input 1 is shown and inputs 5 to 8 are the range. Of these 5 and 7 exist, while 6 and 8 have to
// be made, so 4 records are affected and 2 exist already. Input 7 is refused for want of an alarm
// group, which leaves 3 changed.
TEST_F(BulkSaveTest, GivesChangedFieldsToARangeOfRecords) {
  database.update("DROVA", {1, kV8}, {{"MODE", 1}, {"UNSEEN", unseenAtFirst()}});  // the upload was broken off
  add("INPUTS", kV8, 1, {{"TAG", false}, {"TYPEDESC", 2}, {"TESTTYPE", 1}});
  add("INPUTS", kV8, 5, {{"TAG", false}, {"TYPEDESC", 2}, {"TESTTYPE", 2}});
  // Reports to an alarm group, and has none.
  add("INPUTS", kV8, 7, {{"TAG", false}, {"TYPEDESC", 6}, {"TESTTYPE", 3}, {"ALARMGROUP", 0}});
  TZeltForm* form = open("TEd_InputFrm");
  form->pages().setValue("CONTACTID", 11);
  // Yes is for the question before the run, Ok for the summary after it.
  boxes.answers = {QMessageBox::Yes, QMessageBox::Ok};
  withDialog([&](QDialog& dialog) {
    EXPECT_EQ(dialog.windowTitle(), "Bulk Input Save");
    dialog.findChildren<QRadioButton*>()[1]->click();
    dialog.findChild<QCheckBox*>()->click();
    const auto edits = dialog.findChildren<TVEdit*>();
    // The limit follows the V8 panel that is shown.
    EXPECT_EQ(edits[2]->kind().maximum, 256);
    edits[1]->setText("5");
    edits[2]->setText("8");
    picture(&dialog, "TBulkSaveOptionsForm");
    press(Qt::Key_Return);
    EXPECT_TRUE(comesTrue([&] { return !dialog.isVisible(); }));
  });
  click(form, "Bulk Save");
  EXPECT_THAT(
      boxes.takeTexts(),
      ElementsAre("Are you sure you would like to overwrite existing data?\r\n4 records are affected.\r\n1 fields "
                  "have been modified.\r\n\r\n2 of the records exist already.\r\nNot all of Drovanteer 1 has been "
                  "uploaded yet (File, Upload from Drovanteer(s), Installer & Users).\nNew records replace what it has "
                  "under their numbers.\r\nThe one shown is saved already.",
                  "3 records were changed.\n1 were left as they are: Alarm Group cannot be blank"));
  EXPECT_EQ(stored("INPUTS", kV8, 5).integer("CONTACTID"), 11);
  // An existing record gets only the changed field: input 5 keeps test type 2 although the shown
  // input has 1.
  EXPECT_EQ(stored("INPUTS", kV8, 5).integer("TESTTYPE"), 2);
  EXPECT_EQ(stored("INPUTS", kV8, 8).integer("CONTACTID"), 11);
  EXPECT_EQ(stored("INPUTS", kV8, 8).integer("TYPEDESC"), 2) << "else the panel would ignore it";
  EXPECT_EQ(stored("INPUTS", kV8, 8).integer("AREA"), 1);
  EXPECT_TRUE(stored("INPUTS", kV8, 7).isNothing("CONTACTID"));
  // Input 1 is sent as well, because the shown record is saved before the run. Input 7 was left
  // alone and isn't sent.
  EXPECT_THAT(takeQueue(), ElementsAre("1 0 1.1-1", "1 0 1.5-5", "1 0 1.6-6", "1 0 1.8-8"));
}

// One form goes through all the cases, so every run starts from the rows that the runs before it
// have left.
TEST_F(BulkSaveTest, FitsEachValueToItsRecord) {
  for (int panel : {3, 4}) addPanel(panel, 1);
  // The same word has another number on each panel: xyzzy is 900 on the V8 panel and 901 on panel
  // 3, where 900 is plugh. Panel 4 has no words.
  add("TXTWRD", kV8, 900, {{"DESCRIPTION", "xyzzy"}});
  add("TXTWRD", 3, 900, {{"DESCRIPTION", "plugh"}});
  add("TXTWRD", 3, 901, {{"DESCRIPTION", "xyzzy"}});
  for (int panel : {kV8, 3, 4}) add("INPUTS", panel, 1, {{"TYPEDESC", 2}});
  for (int input : {1, 2, 3})
    add("INPUTS", kNewest, input, {{"TYPEDESC", 2}, {"AREAGROUPTYPE", input < 3 ? 1 : 0}, {"AREAV10", 5}});
  TZeltForm* form = open("TEd_InputFrm");
  QString question;
  // Returns the last text, the summary or a refusal, and keeps the first one in question. Without
  // choose the dialog runs as it opens.
  const auto bulkSave = [&](const std::function<void(QDialog&)>& choose = [](QDialog&) {}) {
    boxes.answers = {QMessageBox::Yes, QMessageBox::Ok};
    withDialog([&](QDialog& dialog) {
      choose(dialog);
      press(Qt::Key_Return);
      // A refusal leaves the dialog open, so waiting for it to close wouldn't be enough.
      EXPECT_TRUE(comesTrue([&] { return !dialog.isVisible() || boxes.texts.join("").contains("not exist"); }));
    });
    click(form, "Bulk Save");
    // Has to be read before takeTexts empties the list.
    question = boxes.texts.front();
    return boxes.takeTexts().back();
  };

  typeInto(form, "DESCRIPTION", "xyzzy");
  // There are 6 inputs, one on each of panels 1, 3 and 4 and three on the newest. Only that of
  // panel 4 can't get the name.
  EXPECT_EQ(bulkSave(), "5 records were changed.\n1 were left as they are: Drovanteer 4 has no text word \"xyzzy\"");
  EXPECT_TRUE(question.contains("All of them get the name \"xyzzy\"."));
  // The word is looked up again on the receiving panel. A copied 900 would read plugh there.
  EXPECT_EQ(stored("INPUTS", 3, 1).integer("TEXTWORDSA1"), 901);
  EXPECT_TRUE(stored("INPUTS", 4, 1).isNothing("TEXTWORDSA1"));
  EXPECT_EQ(stored("INPUTS", kNewest, 1).text("DESCRIPTION"), "xyzzy");

  // What a V8 input doesn't have isn't taken from the others.
  bulkSave([](QDialog& dialog) { dialog.findChildren<QRadioButton*>().back()->click(); });
  EXPECT_EQ(stored("INPUTS", kNewest, 1).integer("AREAV10"), 5);

  // The newest panels have names without words.
  form->FindRecord(kNewest, 1);
  typeInto(form, "DESCRIPTION", "plugh 2");
  bulkSave();
  // The free text is taken apart for panel 3: plugh becomes word 900 and the 2 goes into the
  // column after it.
  EXPECT_EQ(stored("INPUTS", 3, 1).integer("TEXTWORDSA1"), 900);
  EXPECT_EQ(stored("INPUTS", 3, 1).integer("TEXTWORDSB1"), 2);
  // The V8 panel has no word plugh, so its input keeps the earlier name.
  EXPECT_EQ(stored("INPUTS", kV8, 1).text("DESCRIPTION"), "xyzzy");

  // Another panel may have no such group, and its inputs would be in no area.
  database.execute("DROVA", R"(UPDATE "DROVA" SET "UNSEEN" = NULL)");
  database.insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 5}, {"NODETYPE", 2}, {"UNSEEN", unseenAtFirst()}});
  // With its area groups marked as uploaded, a group that isn't stored for panel 5 counts as one
  // that the panel doesn't have.
  markSeen(database, 1, 5, RecordType::AreaGroup);
  add("INPUTS", 5, 1, {{"TYPEDESC", 2}, {"AREAV10", 3}});
  form->pages().field("AREAV10").control->load({{"AREAGROUPTYPE", 1}, {"AREAV10", 201}});
  EXPECT_TRUE(bulkSave().endsWith("\n1 were left as they are: Drovanteer 5 has no area group 201."));
  EXPECT_EQ(stored("INPUTS", 5, 1).integer("AREAV10"), 3);
  // Taken away so that it isn't refused again in the runs below.
  database.remove("INPUTS", {1, 5, 1});

  database.update("DROVA", {1, kV8}, {{"UNSEEN", kAllSeen}});
  form->pages().field("AREAV10").control->load({{"AREAGROUPTYPE", 0}, {"AREAV10", 9}});
  form->pages().setValue("TESTTYPE", 2);
  bulkSave();
  EXPECT_EQ(stored("INPUTS", kV8, 1).integer("TESTTYPE"), 2) << "it isn't sent that area";

  form->pages().field("AREAV10").control->load({{"AREAGROUPTYPE", 1}, {"AREAV10", 200}});
  bulkSave();
  // Number and type have to travel together. Both inputs had type 0 from the run before, and 200
  // alone would be read as an area.
  for (int input : {2, 3}) {
    EXPECT_EQ(stored("INPUTS", kNewest, input).integer("AREAV10"), 200);
    EXPECT_EQ(stored("INPUTS", kNewest, input).integer("AREAGROUPTYPE"), 1);  // there is no area 200
  }

  // Inputs that leave their alarm group, or weren't used, would otherwise be in no area, and raise no alarm.
  add("INPUTS", kNewest, 4, {{"TYPEDESC", 6}, {"ALARMGROUP", 12}});
  add("INPUTS", kNewest, 5, {{"TYPEDESC", 0}, {"AREAV10", 0}});
  form->pages().setValue("TYPEDESC", 5);
  bulkSave();
  for (int input : {4, 5}) {
    EXPECT_EQ(stored("INPUTS", kNewest, input).integer("TYPEDESC"), 5);
    // They get area 1 and not the group 200 of the shown input, since only the type was changed.
    EXPECT_EQ(stored("INPUTS", kNewest, input).integer("AREAV10"), 1);
  }

  // The area that an unused input gets with its type isn't meant for the others.
  add("INPUTS", kNewest, 6, {{"TYPEDESC", 0}, {"AREAV10", 0}});
  form->FindRecord(kNewest, 6);
  form->pages().setValue("TYPEDESC", 3);
  bulkSave();
  EXPECT_EQ(stored("INPUTS", kNewest, 6).integer("AREAV10"), 1);
  EXPECT_EQ(stored("INPUTS", kNewest, 2).integer("TYPEDESC"), 3);
  // The shown input 6 got area 1 along with its type. Input 2 takes over the type and keeps its
  // group 200.
  EXPECT_EQ(stored("INPUTS", kNewest, 2).integer("AREAV10"), 200);

  form->pages().setValue("CONTACTID", 11);
  EXPECT_EQ(bulkSave([](QDialog& dialog) {
              dialog.findChildren<QRadioButton*>()[1]->click();
              dialog.findChild<QCheckBox*>()->click();
              // Puts 9 into every number of the dialog, the panel included, and there is no panel
              // 9. Nothing may be made for it.
              for (TVEdit* edit : dialog.findChildren<TVEdit*>()) edit->setText("9");
            }),
            "Drovanteer 9 does not exist");
  EXPECT_FALSE(database.exists("INPUTS", {1, 9}));
}

// Input 1 is shown, input 2 receives. The first round gives only the two clicked events, the
// second gives all fields. The name stays out of both.
TEST_F(BulkSaveTest, LeavesTheNamesAndTheEventsThatWereNotClicked) {
  constexpr int kSecureAlarm = 0x2, kAlarm24Hours = 0x80, kConsole = 0x2000, kSiren = 0x4000;
  // A type that no list has.
  add("INPUTS", kV8, 1, {{"TYPEDESC", 29}, {"EVENTS", kSecureAlarm | kConsole}, {"TEXTWORDSA1", 66}});
  add("INPUTS", kV8, 2, {{"TYPEDESC", 3}, {"EVENTS", kAlarm24Hours | kConsole}, {"TEXTWORDSA1", 72}});
  TZeltForm* form = open("TEd_InputFrm");
  for (const bool onlyModified : {true, false}) {
    if (onlyModified)
      for (const char* event : {"Siren Event", "Console Warning"}) click(form, event);
    boxes.answers = {QMessageBox::Yes, QMessageBox::Ok};
    withDialog([&](QDialog& dialog) {
      if (!onlyModified) dialog.findChildren<QRadioButton*>().back()->click();
      press(Qt::Key_Return);
      EXPECT_TRUE(comesTrue([&] { return !dialog.isVisible(); }));
    });
    click(form, "Bulk Save");
    EXPECT_TRUE(boxes.takeTexts().first().contains("These are the records of all Drovanteers."));
    // Siren is switched on and Console off in both rounds. The first leaves input 2 its own 0x80,
    // giving 0x4080. The second replaces it with the 0x2 of input 1, giving 0x4002.
    EXPECT_EQ(stored("INPUTS", kV8, 2).integer("EVENTS"), (onlyModified ? kAlarm24Hours : kSecureAlarm) | kSiren);
    EXPECT_EQ(stored("INPUTS", kV8, 2).integer("TYPEDESC"), onlyModified ? 3 : 29);
    EXPECT_EQ(stored("INPUTS", kV8, 2).integer("TEXTWORDSA1"), 72);
  }
}

TEST_F(BulkSaveTest, CancelEndsARunAndCloseTheDialog) {
  // Enough records that the run is still going when Cancel is clicked.
  constexpr int kInputs = 1000;
  {
    // One transaction for all the rows, committed and closed before the editor opens.
    Transaction transaction(database);
    for (int input = 1; input <= kInputs; ++input) add("INPUTS", kNewest, input, {{"TYPEDESC", 2}});
    transaction.commit();
  }
  TZeltForm* form = open("TEd_InputFrm");
  form->pages().setValue("TESTTYPE", 1);
  // In order: start the run, confirm the cancelling, close the summary.
  boxes.answers = {QMessageBox::Yes, QMessageBox::Yes, QMessageBox::Ok};
  withDialog([](QDialog& dialog) {
    QAbstractButton *close = findButton(&dialog, "Close"), *cancel = findButton(&dialog, "Cancel");
    EXPECT_TRUE(close->isEnabled() && !cancel->isEnabled());
    findButton(&dialog, "Apply")->click();
    // The click on Apply returns while the run goes on, so the buttons must already have changed
    // places.
    EXPECT_TRUE(!close->isEnabled() && cancel->isEnabled());
    cancel->click();
    EXPECT_FALSE(dialog.isVisible());
  });
  click(form, "Bulk Save");
  EXPECT_EQ(boxes.texts.value(1), "Cancel saving. Are you sure?");
  // The last input still has no test type, so the run really stopped before its end.
  EXPECT_EQ(stored("INPUTS", kNewest, kInputs).integer("TESTTYPE"), 0);
}

}  // namespace
