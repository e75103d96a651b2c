/*
 * Opens record editors, mainly from small EditorSpec declarations, drives them with keys and
 * clicks, and checks what reaches the database, the message boxes and the transfer queue. kDoors
 * is shared by several tests, while the other declarations stand beside the steps that use them.
 * The fixture's boxes object carries both sides of a dialogue: answers are set before the key that
 * raises the question, and takeTexts hands over the messages gathered so far. A message left
 * untaken after one step therefore turns up in the result of a later one.
 */
#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QToolButton>

#include "core/work/defaults/DefaultRecords.h"
#include "core/work/transfers/Transfers.h"
#include "support/AsRead.h"
#include "windows/editor/EditorHelp.h"
#include "windows/editor/rows/DetailRows.h"
#include "windows/widgets/bound/KeyEdit.h"
#include "windows/widgets/bound/TAreasPanel.h"
#include "zeltlite/editors/EditorsFixture.h"

// What a declaration can say, shown with small editors of the tests' own.
namespace {

using namespace fields;
using testing::ElementsAre;
using testing::IsEmpty;

struct DeclarationTest : EditorsTest {
  // Matches the caption exactly and returns the first hit. Throwing on a miss ends the test with
  // the wrong caption named, where a null pointer would crash at the caller's click.
  QCheckBox* box(TZeltForm* form, const QString& caption) {
    for (auto* each : form->findChildren<QCheckBox*>())
      if (each->text() == caption) return each;
    throw std::logic_error("No box " + caption.toStdString());
  }
  // Joins the messages with '|', so an empty result means that F3 raised none. Messages from
  // earlier steps that were not taken are included.
  QString save() {
    press(Qt::Key_F3);
    return boxes.takeTexts().join('|');
  }
  // Runs the transfer dialog for a range of numbers, or for all of them when from is empty, and
  // returns what was queued. The dialog's edits are found by position, so a new edit placed before
  // the third or fourth would receive the range instead.
  QStringList transfer(Qt::Key key, const QString& from, const QString& to) {
    // The handler is set up before the key is pressed, because it has to act while the dialog is
    // open. It captures by value, so it does not depend on the caller's arguments.
    withDialog([=](QDialog& dialog) {
      dialog.findChildren<TVEdit*>()[2]->setText(from);
      dialog.findChildren<TVEdit*>()[3]->setText(to);
      if (from.isEmpty()) dialog.findChild<QCheckBox*>()->click();
      press(Qt::Key_Return);
    });
    QWidget* window = QApplication::activeWindow();
    press(key, Qt::ControlModifier);
    // After so quick a dialog the window manager may leave the keyboard nowhere.
    if (window) window->activateWindow();
    // Queuing can go on after the dialog has closed; reading the queue earlier could return only
    // part of it.
    EXPECT_TRUE(comesTrue([&] { return !isQueuingTransfer(workspace.data); }));
    return takeQueue();
  }
};

// Door numbers count from 17 in fours: 17 to 20 give 1, 21 to 24 give 2, so door 22 gives (22 -
// 17) / 4 + 1 = 2.
int controllerOf(const Shown& door) {
  return (door.number("DEVICENO") - 17) / 4 + 1;
}

// The two FLAGS groups share one column, each box owning a single bit, except "In", which writes
// bit 0 of INOUTFLAGS. Where initially takes two values, the first is for V8 and the second for
// the newer model: Shunt Time starts empty on the one and at 60 on the other.
const EditorSpec kDoors{
    .caption = "Doors",
    .recordType = RecordType::Door,
    .numberLabel = "Door",
    .number = {VFT_DOORNO, VFT_DOOR_V10},
    .numberMissing = "Door Number must be entered",
    .dependents = {{"DOORGRPI", "SUBDEVNO"}},
    .pages = {{"",
               {{"",
                 {description("Name"), boxes("FLAGS", "", {{"A", 0}, {"In", 0, "INOUTFLAGS"}}, 2).keptByNew(),
                  boxes("FLAGS", "",
                        {bit("B", 1).captioned(Models::V8, "Old B"), bit("C", 2).locked(), bit("D", 3).on(Models::V8)},
                        3)
                      .keptByNew(),
                  areas("AREASPANEL_97_99", "Areas", 97).onlyOn(Models::Drovanteer10),
                  number("LOWSECURITY", "Low Security", range("Zone", 1, 63)).refusal("Invalid Low Security Value"),
                  number("LOCKRELAYNO", "Lock Relay", range("Relay No.", 1, 16))
                      .follows({},
                               [](const Shown& door) {
                                 // On V8 each controller has its own block of 16 relays: door 22
                                 // is on controller 2, so first is 33 and the range 33 to 48.
                                 // Other models take 1 to 16 whatever the door. The initial value
                                 // below uses the same formula and must stay inside this range.
                                 const int first = door.model == PanelModel::V8 ? 16 * controllerOf(door) + 1 : 1;
                                 return Look{.kind = range("Relay No.", first, first + 15)};
                               })
                      .initially([](const Shown& door) { return 16 * controllerOf(door) + 1; }, 1),
                  number("ACCESSTIME", "Access Time", VFT_TIMESEC).initially(5),
                  number("SHUNTTIME", "Shunt Time", VFT_TIMESEC).initially({}, 60).neverSent(),
                  number("WARNINGTIME", "Warning Time", VFT_TIMESEC).whenEmpty(15),
                  number("ACTIVETIME", "Trigger", VFT_TIMESEC).on(Models::Newest).emptied(),
                  reference("ALARMGRP", "Alarm Group", VFT_ALARMGROUP, TAlarmGrpSrchlst),
                  recordName("Its name", TAlarmGrpSrchlst, "ALARMGRP")}}}}},
};

// 0x10C has bits 2, 3 and 8 set. Bit 2 is the locked box C, bit 3 belongs to D, which this model
// lacks, and bit 8 has no box, so a save must leave all three alone.
TEST_F(DeclarationTest, BoxesWriteOnlyTheirOwnBits) {
  add("DOOR", kNewest, 17, {{"FLAGS", 0x10C}, {"AREASPANEL_97_99", 4}});
  add("AREA", kNewest, 97, {{"DESCRIPTION", "<b>Roof"}});
  TZeltForm* form = open(kDoors);
  EXPECT_TRUE(box(form, "C")->isChecked() && !box(form, "C")->isEnabled());
  EXPECT_TRUE(!box(form, "D")->isChecked() && !box(form, "D")->isEnabled());
  // An area's description is data, so its "<b>" has to be readable in the tool tip and not be
  // taken as markup.
  EXPECT_EQ(asRead(box(form, "97")->toolTip()), "<b>Roof");
  for (const char* caption : {"A", "B", "In", "99"}) box(form, caption)->click();
  picture(form, "Declaration");
  EXPECT_EQ(save(), "");
  // Clicking A and B adds bits 0 and 1: 0x10C + 3 = 0x10F.
  EXPECT_EQ(stored("DOOR", kNewest, 17).integer("FLAGS"), 0x10F);
  EXPECT_EQ(stored("DOOR", kNewest, 17).integer("INOUTFLAGS"), 1);
  // The panel of areas starts at 97, so the stored 4, bit 2, is area 99, and the click on it
  // clears the column.
  EXPECT_EQ(stored("DOOR", kNewest, 17).value("AREASPANEL_97_99"), 0);

  // F2 starts a new record that keeps the boxes of the old one. Bit 3 comes along even though D
  // was shown unchecked, while bit 8, having no box, does not: 0x10F becomes 0xF.
  press(Qt::Key_F2);
  enter(form, "DROVANTEERNO", "1");
  EXPECT_TRUE(box(form, "Old B")->isChecked() && box(form, "D")->isEnabled());
  EXPECT_FALSE(form->IsModified());
  EXPECT_EQ(save(), "");
  EXPECT_EQ(stored("DOOR", kV8, 17).integer("FLAGS"), 0xF);
}

// The visible region equals the whole rectangle only when nothing clips the last field. The check
// is repeated until it holds, since the window may be resized after FindRecord returns.
TEST_F(DeclarationTest, AWindowGrowsForAPanelWithMoreToShow) {
  TZeltForm* form = open("TE_TimeZonesFrm");
  QWidget* last = form->pages().field("DAYS8").widget;
  form->FindRecord(kNewest, 1);
  EXPECT_TRUE(comesTrue([&] { return last->visibleRegion() == last->rect(); }));
}

// A default is worked out again when the door or panel changes, as long as the user has not
// replaced it, and does not count as a modification.
TEST_F(DeclarationTest, UntouchedDefaultsFollowTheKey) {
  TZeltForm* form = open(kDoors);
  const auto shown = [&] {
    return QStringList{form->pages().text("LOCKRELAYNO"), form->pages().text("ACCESSTIME"),
                       form->pages().text("SHUNTTIME")};
  };
  EXPECT_THAT(shown(), ElementsAre("17", "5", ""));
  // Door 22 lies on controller 2, so the relay default moves from 17 to 16 * 2 + 1 = 33.
  enter(form, "DEVICENO", "22");
  EXPECT_THAT(shown(), ElementsAre("33", "5", ""));
  EXPECT_FALSE(form->IsModified());
  // 17 was valid for door 17 but lies outside 33 to 48 now. The refused entry does not count as
  // the user's own value, so the relay still follows the change of panel below.
  enter(form, "LOCKRELAYNO", "17");
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Relay No. out of Range.\nAllowed Range 33 to 48 : 17"));
  enter(form, "ACCESSTIME", "9");
  // The typed 9 survives the change of panel, while the two untouched fields take the defaults of
  // the newer model, 1 and 60.
  enter(form, "DROVANTEERNO", "2");
  EXPECT_THAT(shown(), ElementsAre("1", "9", "60"));
  EXPECT_TRUE(form->IsModified());

  // 2 is valid on this panel, and being typed it is kept on the way back to V8, where it is out of
  // range. The expected 17 to 32 is the block of controller 1, so door 22 did not come back with
  // the panel.
  enter(form, "LOCKRELAYNO", "2");
  enter(form, "DROVANTEERNO", "1");
  EXPECT_EQ(save(), "Relay No. out of Range.\nAllowed Range 17 to 32 : 2");
  // The letter o makes this no number at all; the field's own refusal text is expected in place of
  // the range message.
  enter(form, "LOWSECURITY", "6o");
  enter(form, "DROVANTEERNO", "");
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Invalid Low Security Value", "Drovanteer number must be entered"));
}

// The stored 0 and 200 are both outside their declared ranges, yet the save passes and keeps them,
// because the user did not type them. Trigger is declared for the newest model and marked emptied,
// so its 7 is removed on V8.
TEST_F(DeclarationTest, WhatIsShownIsSavedAndAPanelsOwnValuesStopNothing) {
  add("DOOR", kV8, 17, {{"LOWSECURITY", 0}, {"LOCKRELAYNO", 200}, {"ACTIVETIME", 7}});
  TZeltForm* form = open(kDoors);
  EXPECT_EQ(form->pages().text("LOWSECURITY"), "");
  EXPECT_EQ(form->pages().text("WARNINGTIME"), "15");
  // The 15 shown for the empty Warning Time is not a modification, but F3 still writes it.
  EXPECT_FALSE(form->IsModified());
  EXPECT_EQ(save(), "");
  const Row door = stored("DOOR", kV8, 17);
  EXPECT_EQ(door.value("LOWSECURITY"), 0);
  EXPECT_EQ(door.value("LOCKRELAYNO"), 200);
  EXPECT_EQ(door.value("WARNINGTIME"), 15);
  EXPECT_TRUE(door.isNothing("ACTIVETIME"));

  // The help is built from the same declaration, so neverSent and the models of a field show up in
  // its table.
  const QString help = editorHelp(kDoors);
  EXPECT_TRUE(help.contains("| Shunt Time | 0 to 255 | never sent |")) << help.toStdString();
  EXPECT_TRUE(help.contains("| Name | text | sent only to Drovanteer10 from V10-06 |"));
}

// Deleting door 17 on V8 must take the row whose SUBDEVNO is 17 on that panel. The row numbered 17
// with SUBDEVNO 18 stays, and so does the matching row of the other panel, which leaves two.
TEST_F(DeclarationTest, DependentRowsGoByTheirColumn) {
  add("DOOR", kV8, 17);
  add("DOORGRPI", kV8, 17, {{"SUBDEVNO", 18}});
  add("DOORGRPI", kV8, 2, {{"SUBDEVNO", 17}});
  add("DOORGRPI", kNewest, 2, {{"SUBDEVNO", 17}});
  open(kDoors);
  boxes.answers = {QMessageBox::Yes};
  press(Qt::Key_F5);
  EXPECT_FALSE(database.exists("DOORGRPI", {1, kV8, 2}));
  EXPECT_EQ(database.rows("DOORGRPI").size(), 2u);
}

// The test stores no alarm group, yet Return in the list opened by Ctrl+F picks group 1, which is
// then found in the database.
TEST_F(DeclarationTest, TheListOfAlarmGroupsIsNeverEmptyAndALineNamesTheChoice) {
  TZeltForm* form = open(kDoors);
  typeInto(form, "ALARMGRP", "");
  withDialog([](QDialog&) { press(Qt::Key_Return); });
  press(Qt::Key_F, Qt::ControlModifier);
  EXPECT_EQ(form->pages().number("ALARMGRP"), 1);
  const QString name = stored("ALRMGRP", kV8, 1).text("DESCRIPTION");
  // Without this, the comparison below would also pass with two empty texts.
  EXPECT_NE(name, "");
  EXPECT_EQ(form->pages().control<QLabel>("_NAMEOF_ALARMGRP")->text(), name);
}

TEST_F(DeclarationTest, AFieldFollowsAnother) {
  static const EditorSpec macros{
      .caption = "Macros",
      .recordType = RecordType::MacroLogic,
      .number = VFT_MACRO_NUMBER,
      .pages = {{"",
                 {{"",
                   {eventFlag("RULE1_NUMBER", "Flag")
                        .when({is("RULE1_EVNTRLY", {1})}, {.label = "Relay", .kind = {VFT_RELAY, VFT_RELAY_V10}})
                        .cleared(),
                    combo("FUNCTIONTYP", "Function", numbered({"One"}))
                        .when({is("RULE1_EVNTRLY", {1})}, {.items = numbered({"One", "Two"})}),
                    combo("RULE1_EVNTRLY", "Type", numbered({"Event Flag", "Relay"}))}}}}}};
  // The type column decides what RULE1_NUMBER means: 0 makes it an event flag, 1 a relay. 500 is
  // valid only as a relay, and function 1 exists only in the longer list.
  add("MCRLOGIC", kNewest, 1, {{"RULE1_EVNTRLY", 0}, {"RULE1_NUMBER", 5}});
  add("MCRLOGIC", kNewest, 2, {{"RULE1_EVNTRLY", 1}, {"RULE1_NUMBER", 500}, {"FUNCTIONTYP", 1}});
  TZeltForm* form = open(macros);
  // The field and its edit are fetched once and used across both types, so a change of type has to
  // alter the widget in place and not replace it.
  const RecordField& number = form->pages().field("RULE1_NUMBER");
  auto* edit = static_cast<TVEdit*>(number.widget);
  EXPECT_TRUE(edit->canPick());
  press(Qt::Key_F8);
  EXPECT_EQ(edit->text(), "500");
  EXPECT_EQ(number.label->text(), "Relay");
  EXPECT_FALSE(edit->canPick());
  EXPECT_EQ(form->pages().control<QComboBox>("FUNCTIONTYP")->currentText(), "Two");
  enter(form, "RULE1_NUMBER", "200");
  EXPECT_FALSE(workspace.find("TInstaller_Events"));

  // Back to event flags, the number is emptied because of cleared, and function 1 becomes null
  // because the shorter list has only entry 0.
  form->pages().setValue("RULE1_EVNTRLY", 0);
  EXPECT_EQ(edit->text(), "");
  EXPECT_TRUE(form->pages().value("FUNCTIONTYP").isNull());
  enter(form, "RULE1_NUMBER", "500");
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Event No. out of Range.\nAllowed Range 0 to 255 : 500"));
  // As a relay the same 200 opened no window; as an event flag it brings up the events window,
  // possibly a little later, hence the wait.
  enter(form, "RULE1_NUMBER", "200");
  EXPECT_TRUE(comesTrue([this] { return workspace.find("TInstaller_Events"); }));
}

TEST_F(DeclarationTest, AnEditorKeepsToThePanelsThatItAdmits) {
  static const EditorSpec clock{
      .caption = "Clock",
      .recordType = RecordType::ClockCorrection,
      .models = Models::Newest,
      .wrongModel = "Not this one",
      .logsChanges = false,
      .pages = {{"",
                 {{"",
                   {number("CLKCORRECTION", "Correction", VFT_CLKCORRECTION), panelNumber("SDAY", "Own"),
                    fields::boxes("EDAY", "", {{"One", 0}}, 1)}}}}}};
  // Gives the editor a record on a panel that it does not admit. The form must still open on
  // kNewest.
  database.insert("CLOCK", {{"SYSTEMNO", 1}, {"DROVANTEERNO", kV8}});
  TZeltForm* form = open(clock);
  EXPECT_EQ(form->keyEdit("DROVANTEERNO")->number(), kNewest);
  enter(form, "CLKCORRECTION", "7");
  EXPECT_EQ(save(), "");
  // Changes the record behind the open form: 5 is bit 0, which has the box "One", plus bit 2,
  // which has none.
  database.update("CLOCK", {1, kNewest}, {{"EDAY", 5}});
  // F2 stays on the only admitted panel, so saving replaces the record there. The correction
  // becomes null, SDAY takes the panel's number, and EDAY loses just the bit of its box: 5 becomes
  // 4.
  press(Qt::Key_F2);
  EXPECT_EQ(form->keyEdit("DROVANTEERNO")->number(), kNewest);
  boxes.answers = {QMessageBox::Yes};
  save();
  EXPECT_TRUE(database.find("CLOCK", {1, kNewest})->isNothing("CLKCORRECTION"));
  EXPECT_EQ(database.find("CLOCK", {1, kNewest})->integer("SDAY"), kNewest);
  EXPECT_EQ(database.find("CLOCK", {1, kNewest})->integer("EDAY"), 4);
  EXPECT_THAT(workspace.changes, IsEmpty());
  // Empties the queue, so that the check at the end sees only what the deletion adds.
  takeQueue();

  // F6 reaches the V8 record. It can be looked at and deleted but not saved, and deleting it
  // queues nothing.
  press(Qt::Key_F6);
  EXPECT_TRUE(form->pages().control<TVEdit>("CLKCORRECTION")->isReadOnly());
  EXPECT_EQ(save(), "Not this one");
  boxes.answers = {QMessageBox::Yes};
  press(Qt::Key_F5);
  EXPECT_FALSE(database.exists("CLOCK", {1, kV8}));
  EXPECT_THAT(takeQueue(), IsEmpty());
}

TEST_F(DeclarationTest, CommandsAndTransfersKeepToTheDeclaration) {
  static const EditorSpec zones{.caption = "Soft Time Zone",
                                .recordType = RecordType::SoftTimeZone,
                                .number = VFT_SOFTTZ,
                                .without = {EditorCommand::New},
                                .fill = CreateDefaultServiceTimeZone,
                                .uploadsFirst = {RecordType::Timers},
                                .deletesBeforeDownload = false,
                                .fixed = FixedRecords{{25, 25}, FixedRecords::Changing, "Stays", "Read-only"},
                                .pages = {{"", {{"", {description("Name")}}}}}};
  // Record 25 is the fixed one and record 26 the only other in the table, so the ranges below show
  // both how 25 is cut off and how missing numbers are treated.
  database.update("DROVA", {1, kV8}, {{"MODE", 1}});
  add("SOFTTZ", kV8, 26);
  TZeltForm* form = open(zones);
  EXPECT_EQ(form->pages().text("DESCRIPTION"), "Service");
  press(Qt::Key_F2);
  EXPECT_FALSE(form->isNew() || form->button(EditorCommand::New)->isEnabled());
  press(Qt::Key_F5);
  // "Stays" answers the F5 pressed before, "Read-only" the F3 pressed by save.
  EXPECT_EQ(save(), "Stays|Read-only");
  // Of 25 to 30, the download keeps just 26, the one number that is stored and not fixed. Asking
  // for all gives the same.
  EXPECT_THAT(transfer(Qt::Key_D, "25", "30"), ElementsAre("1 25 1.26-26"));
  EXPECT_THAT(transfer(Qt::Key_D, "", ""), ElementsAre("1 25 1.26-26"));
  // An upload keeps the end asked for, 26 to 30, since the panel may hold records that are not
  // here. The entries for the timers come first, as uploadsFirst demands.
  EXPECT_THAT(transfer(Qt::Key_U, "25", "30"), ElementsAre("0 12 1.1-1", "4 12 1.0-0", "0 25 1.26-30"));
  // Without the fixed 25 nothing remains of this range, so a message appears and the queue stays
  // empty.
  EXPECT_THAT(transfer(Qt::Key_U, "25", "25"), IsEmpty());
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Only the numbers 26 to 41 are transferred."));
  database.remove("SOFTTZ", {1, kV8, 26});
  EXPECT_THAT(transfer(Qt::Key_U, "26", "26"), testing::Contains("4 25 1.0-0")) << "all, while none is here";
}

TEST_F(DeclarationTest, ARecordIsCreatedForAllPanelsOrForNone) {
  static const EditorSpec groups{
      .caption = "Groups",
      .recordType = RecordType::AlarmGroup,
      .number = VFT_ALARMGROUP_PROG,
      .allPanels = AllPanelsSpec{"Exists in %1",
                                 [](Row& record, const OtherPanel& other) {
                                   // Throwing for one panel has to undo the whole save, including
                                   // panels already dealt with.
                                   if (other.panel == 3 && record.integer("TIMEZONE") == 9) throw Refusal{"Full"};
                                   return QString("Look at %1");
                                 }},
      .pages = {{"",
                 {{"",
                   {number("TIMEZONE", "Zone", VFT_TZ_ASSIGNMENT), areas("AREA", "Areas").onlyOn(Models::V8),
                    number("AREAV10", "Area", VFT_AREA_V10).onlyOn(Models::Drovanteer10).initially(4),
                    fields::boxes("ALRMGRPFLAGS", "", {{"Both", 0}, bit("Old", 3).on(Models::V8)}, 2)}}}}}};
  for (int panel : {3, 4}) addPanel(panel, 2);
  // Panels 2 and 4 already have group 11, so a save for all panels asks about each of them; panels
  // 1 and 3 get a new record.
  add("ALRMGRP", kNewest, 11, {{"AREAV10", 7}, {"ALRMGRPFLAGS", 0x100}});
  add("ALRMGRP", 4, 11);
  TZeltForm* form = open(groups);
  form->FindRecord(kV8, 11);
  for (const char* caption : {"Both", "Old", "1", "Create for All Drovanteers in System"}) box(form, caption)->click();
  enter(form, "TIMEZONE", "9");
  // The first save uses Yes and Cancel and stops there. The second uses Yes for panel 2 and No for
  // panel 4, then fails on panel 3 with "Full". Neither may leave a record or a queue entry.
  boxes.answers = {QMessageBox::Yes, QMessageBox::Cancel, QMessageBox::Yes, QMessageBox::No};
  EXPECT_EQ(save(), "Exists in 2|Exists in 4");
  EXPECT_EQ(save(), "Exists in 2|Exists in 4|Full");
  EXPECT_EQ(database.rows("ALRMGRP").size(), 2u);
  EXPECT_THAT(takeQueue(), IsEmpty());

  enter(form, "TIMEZONE", "8");
  boxes.answers = {QMessageBox::Yes, QMessageBox::No};
  // Panels that return the same advice share one message, with their numbers listed in place of
  // %1.
  EXPECT_EQ(save(), "Exists in 2|Exists in 4|Look at 2, 3");
  QStringList all;
  for (const Row& row : database.rows("ALRMGRP"))
    all += QStringList{row.text("TIMEZONE"), row.text("AREA"), row.text("AREAV10"), row.text("ALRMGRPFLAGS")}.join(' ');
  // Panel 1 has both boxes, bits 0 and 3, which make 9. Panel 2 keeps its own area 7 and bit 8, so
  // 0x100 + 1 = 257, without the V8 bit. Panel 3 starts with the default area 4. Panel 4 was
  // answered with No and is unchanged.
  EXPECT_THAT(all, ElementsAre("8 1 4 9", "8  7 257", "8  4 1", "   "));
  EXPECT_THAT(takeQueue(), ElementsAre("1 11 1.11-11", "1 11 2.11-11", "1 11 3.11-11"));
}

TEST_F(DeclarationTest, SeveralRowsAreSelectedAtOnce) {
  static const EditorSpec groups{
      .caption = "Area Groups",
      .recordType = RecordType::AreaGroup,
      .number = VFT_AREA_GROUP_V10,
      .models = Models::Drovanteer10,
      .fixed = FixedRecords{{1, 1}, FixedRecords::Deleting},
      .pages = {{"",
                 {{"",
                   {detail("AREAGROUPAREAS", "Areas",
                           {reference("AREANO", "Area", range("Area", 1, 99), TAreaSrchlst).refusal("Wrong"),
                            check("ARM", "Arm")})
                        .rowTexts({.taken = "Taken", .remove = "Remove?"})
                        .button("Modify")}}}}},
      .checks = {notEmpty("_AREAGROUPAREAS", "No areas")}};
  add("AREAGROUP", kNewest, 1);
  for (int area : {1, 2, 3, 4}) add("AREAGROUPAREAS", kNewest, 1, {{"AREANO", area}});
  TZeltForm* form = open(groups);
  auto* rows = form->pages().control<DetailRows>("_AREAGROUPAREAS");
  EXPECT_FALSE(form->button(EditorCommand::Delete)->isEnabled());
  // 2 is already in the second row and 100 is above the limit of 99, which gives one message of
  // each kind.
  for (const char* number : {"2", "100"}) {
    rows->edits()[0]->setFocus();
    rows->edits()[0]->setText(number);
    rows->edits()[0]->finish();
  }
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Taken", "Wrong"));

  // Selects the first and third rows, areas 1 and 3. Area 2 between them must not be armed.
  QTest::mouseClick(rows->edits()[0], Qt::LeftButton);
  QTest::mouseClick(rows->edits()[2], Qt::LeftButton, Qt::ControlModifier);
  rows->changeSelected({{"ARM", true}});
  picture(form, "SelectedRows");
  EXPECT_EQ(save(), "");
  EXPECT_TRUE(database.find("AREAGROUPAREAS", {1, kNewest, 1, 3})->boolean("ARM"));
  EXPECT_FALSE(database.find("AREAGROUPAREAS", {1, kNewest, 1, 2})->boolean("ARM"));

  // Down moves to the second row and the two shifted steps extend the selection to the fourth, so
  // one question covers three rows and area 1 is left.
  QTest::mouseClick(rows->edits()[0], Qt::LeftButton);
  press(Qt::Key_Down);
  for (int i = 0; i < 2; ++i) press(Qt::Key_Down, Qt::ShiftModifier);
  boxes.answers = {QMessageBox::Yes, QMessageBox::Yes};
  ::click(form, "Remove");
  EXPECT_EQ(database.rows("AREAGROUPAREAS").size(), 1u);
  // The last row is confirmed with the second Yes, but notEmpty then refuses the change and the
  // row stays stored.
  rows->select(0);
  click(form, "Remove");
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Remove?", "Remove?", "No areas"));
  EXPECT_EQ(database.rows("AREAGROUPAREAS").size(), 1u);
}

TEST_F(DeclarationTest, SettingsTakeOnlyWhatCanBeSent) {
  static const EditorSpec paths{.caption = "Paths",
                                .recordType = RecordType::CommPath,
                                .numberLabel = "Location",
                                .number = VFT_COMM_TASK,
                                .numberNames = "COMMBOARDLOCATION",
                                .pages = {{"",
                                           {{"",
                                             {phone("COMPUTERPHONE", "Phone"), hourMinute("_TIME", "Time"),
                                              date("_DAY", "Day").years(1991, 2090), memo("_MEMO", "Memo", 5),
                                              keyBytes("ENCRYPTION_KEY", "Key")
                                                  .withText(Models::All)
                                                  .secret()
                                                  .when({is("KEYLENGTH", {1})}, {.length = 32}),
                                              hidden("KEYLENGTH")}}}}}};
  // 32 bytes, the length that KEYLENGTH 1 asks for. The byte 1 among them cannot be shown as text,
  // so the text edit stays empty.
  const QByteArray binary = "ab\x01" + QByteArray(29, 'c');
  add("COMMPATH", kNewest, 1, {{"ENCRYPTION_KEY", binary}, {"KEYLENGTH", 1}, {"TAG", false}});
  // The explicit size keeps the two zero bytes, at which a plain literal would end.
  add("COMMPATH", kNewest, 2, {{"ENCRYPTION_KEY", QByteArray("Word\0\0", 6)}, {"TAG", false}});
  TZeltForm* form = open(paths);
  auto* key = form->pages().control<KeyEdit>("ENCRYPTION_KEY");
  EXPECT_EQ(key->textEdit()->text(), "");
  // 97 is the code of 'a', the first byte of the key; a secret key must not display it.
  EXPECT_NE(key->byteEdit(0)->displayText(), "97");
  picture(form, "Settings");
  // The dash is dropped and the p made a capital on the way to the database.
  enter(form, "COMPUTERPHONE", "02-12p#4567");
  form->pages().field("_MEMO").widget->setFocus();
  type("1234567");
  EXPECT_EQ(form->pages().text("_MEMO"), "12345");
  enter(form, "_TIME", "24:00");
  EXPECT_EQ(save(), "Invalid Date or Time");
  enter(form, "_TIME", "8:5");
  EXPECT_EQ(form->pages().control<TVEdit>("_TIME")->text(), "08:05");
  enter(form, "_DAY", "1/1/1990");
  EXPECT_EQ(save(), "Year out of Range.\nAllowed Range 1991 to 2090");
  enter(form, "_DAY", "");
  // An empty date is accepted, although a year outside the range is not.
  EXPECT_EQ(save(), "");
  EXPECT_EQ(stored("COMMPATH", kNewest, 1).text("COMPUTERPHONE"), "0212P#4567");
  EXPECT_EQ(stored("COMMPATH", kNewest, 1).bytes("ENCRYPTION_KEY"), binary);
  // Without KEYLENGTH 1 the key is 16 bytes long, so the save cuts the stored 32 to the first
  // half.
  form->pages().setValue("KEYLENGTH", 0);
  EXPECT_EQ(save(), "");
  EXPECT_EQ(stored("COMMPATH", kNewest, 1).bytes("ENCRYPTION_KEY"), binary.left(16));

  form->findChild<QComboBox*>()->setFocus();
  press(Qt::Key_Down);
  EXPECT_EQ(key->textEdit()->text(), "Word");
  key->textEdit()->setText("New");
  EXPECT_EQ(save(), "");
  // A shorter text is filled up with zero bytes: 3 + 13 = 16.
  EXPECT_EQ(stored("COMMPATH", kNewest, 2).bytes("ENCRYPTION_KEY"), "New" + QByteArray(13, '\0'));
}

TEST_F(DeclarationTest, TheRowsOfAPanelCanBeOneRecord) {
  static const EditorSpec types{.caption = "Types",
                                .table = "HOLIDAYTYPE",
                                .transfers = false,
                                .rowsAreOneRecord = true,
                                .pages = {{"", {{"", {text("DESCRIPTION", "First")}}}}}};
  // Two rows on each panel make two records here, not four: there is no number to choose, F8 goes
  // straight to the next panel, and F5 deletes both rows of that panel.
  for (int panel : {kV8, kNewest})
    for (int number : {1, 2}) add("HOLIDAYTYPE", panel, number);
  TZeltForm* form = open(types);
  EXPECT_FALSE(form->keyEdit("DEVICENO"));
  press(Qt::Key_F8);
  EXPECT_EQ(form->keyEdit("DROVANTEERNO")->number(), kNewest);
  boxes.answers = {QMessageBox::Yes};
  press(Qt::Key_F5);
  // The key names only the system and the panel, so any row left on that panel would fail the
  // check.
  EXPECT_FALSE(database.exists("HOLIDAYTYPE", {1, kNewest}));
  EXPECT_EQ(form->keyEdit("DROVANTEERNO")->number(), kV8);
}

}  // namespace
