/*
 * Drives the editors for door and lift controllers, macros, groups, lifts and floors as an
 * operator would, with typed fields and function keys: F3 saves and F5 deletes. Results are read
 * in three places: the database rows, the queue of commands for the panels, and the texts of the
 * message boxes. Answers to boxes must be laid ready before the key that raises the question.
 * Taking the texts or the queue also empties them, so each check sees only what came since the
 * last one.
 */
#include <QComboBox>
#include <QLabel>

#include "core/records/UnseenRecords.h"
#include "core/users/UserGroups.h"
#include "core/work/transfers/Requests.h"
#include "zeltlite/editors/EditorsFixture.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Adds to the common fixture what several of these tests share: making a macro together with its
// controller, reaching the list of kinds of a rule, and deleting with the question answered.
struct AccessEditorsTest : EditorsTest {
  // Makes the controller row too, but no DGP row. A test that wants the macro sent has to add the
  // DGP itself.
  void addMacro(int panel, int controller, Row fields) {
    add("CONTRLR", panel, controller);
    add("CONTRLRM", panel, controller, fields.set("SUBDEVICENO", 1));
  }
  static QComboBox* kinds(TZeltForm* form, int rule) {
    return form->pages().control<QComboBox>(QString("RULE%1_EVNTRLY").arg(rule));
  }
  // Throws away the texts of the deletion, so that a later check of the boxes doesn't meet them.
  void deleteShown() {
    boxes.answers = {QMessageBox::Yes};
    press(Qt::Key_F5);
    boxes.takeTexts();
  }
};

// The name is kept in the DGP row and not in the controller's own, so saving here has to write
// both tables.
TEST_F(AccessEditorsTest, AControllerIsNamedLikeItsExpanderAndTakesItsMacrosAlong) {
  add("DGP", kNewest, 3, {{"DESCRIPTION", "East wing"}, {"DGPTYP", 1}, {"POLLDGP", false}});
  TZeltForm* form = open("TE_DoorCtrlrFrm");
  form->FindRecord(kNewest, 3);
  EXPECT_EQ(form->pages().text("DESCRIPTION"), "East wing");
  enter(form, "DESCRIPTION", "West wing");
  press(Qt::Key_F3);
  EXPECT_EQ(stored("DGP", kNewest, 3).text("DESCRIPTION"), "West wing");
  // The controller had no row before. Saving made one, with 1 as its starting area.
  EXPECT_EQ(stored("CONTRLR", kNewest, 3).integer("STARTINGAREANO"), 1);
  const auto* note = static_cast<QLabel*>(form->pages().field("_NOTE").widget);
  EXPECT_TRUE(note->text().startsWith("Nothing is sent: DGP 3 is not a polled door or lift controller."));

  // Changed behind the open editor. Saving again must read the DGP afresh, or the note would stay.
  database.update("DGP", {1, kNewest, 3}, {{"POLLDGP", true}});
  press(Qt::Key_F3);
  EXPECT_EQ(note->text(), "");
  EXPECT_THAT(boxes.takeTexts(), IsEmpty());

  add("CONTRLRM", kNewest, 3, {{"SUBDEVICENO", 1}});
  addMacro(kNewest, 4, {});
  // Empties the queue of what the saves have put there, so that the next check sees the commands
  // of the deletion alone.
  takeQueue();
  deleteShown();
  // The end of an entry is the panel and the range of numbers: 2.3-3 is panel 2, from 3 to 3. The
  // first command, with 0-0, belongs to no single controller.
  EXPECT_THAT(takeQueue(), ElementsAre("3 34 2.0-0", "3 8 2.3-3"));
  EXPECT_FALSE(database.exists("CONTRLRM", {1, kNewest, 3}));
  EXPECT_TRUE(database.exists("CONTRLRM", {1, kNewest, 4}));

  form->FindRecord(kNewest, 4);  // which has no expander
  boxes.answers = {QMessageBox::No};
  press(Qt::Key_F5);
  EXPECT_TRUE(boxes.takeTexts().join("").contains("its settings and macros stay there"));
}

// Saving a record that the panel may hold with other contents has to be confirmed. The loop shows
// that a Yes for controller 3 doesn't count for controller 4, which is asked about again.
TEST_F(AccessEditorsTest, AControllerThatWasNeverUploadedIsNotEmptiedUnasked) {
  database.update("DROVA", {1, kNewest}, {{"MODE", 1}, {"UNSEEN", unseenAtFirst()}});
  TZeltForm* form = open("TE_DoorCtrlrFrm");
  for (const int controller : {3, 4}) {
    add("DGP", kNewest, controller, {{"DGPTYP", 1}, {"POLLDGP", true}});
    form->FindRecord(kNewest, controller);
    enter(form, "DESCRIPTION", "West wing");
    // The No meets the first F3, which must neither store nor queue anything. The Yes is left for
    // the second F3, which saves the same entry.
    boxes.answers = {QMessageBox::No, QMessageBox::Yes};
    press(Qt::Key_F3);
    EXPECT_THAT(boxes.takeTexts().join("").toStdString(), testing::HasSubstr("has been uploaded yet")) << controller;
    EXPECT_FALSE(database.exists("CONTRLR", {1, kNewest, controller}));
    EXPECT_THAT(takeQueue(), IsEmpty());
    press(Qt::Key_F3);
    EXPECT_EQ(boxes.takeTexts().size(), 1);
    takeQueue();
  }
}

// Their users keep the number, which the next new group gets.
TEST_F(AccessEditorsTest, ANewGroupLetsInTheUsersOfADeletedOneOnlyAfterAsking) {
  const struct {
    const char *editor, *table;
    GroupKind kind;
  } editors[] = {{"TInstall_DoorGroup", "DOORGRP", GroupKind::Door},
                 {"TInstall_FloorGroup", "FLOORGRP", GroupKind::Floor},
                 {"TE_AlarmGrpFrm", "ALRMGRP", GroupKind::Alarm}};
  for (const auto& [editor, table, kind] : editors) {
    SCOPED_TRACE(editor);
    UserGroups groups;
    // User 7 has door, floor or alarm group 12 while no such group is stored, which is what a
    // deleted group leaves behind.
    groups.set(kNewest, kind, 12);
    database.upsert("USERS", {{"SYSTEMNO", 1}, {"DEVICENO", 7}, {"GROUPS", groups.bytes()}});
    TZeltForm* form = open(editor);
    // ASSERT_TRUE returns from the lambda only, not from the test, and needs a lambda without a
    // result. It keeps the name from being typed into a group that exists already.
    const auto saveNew = [&](int number, const QList<QMessageBox::StandardButton>& answers) {
      form->New1Click(kNewest);
      form->FindRecord(kNewest, number);
      ASSERT_TRUE(form->isNew());
      enter(form, "DESCRIPTION", "Vault");
      boxes.answers = answers;
      press(Qt::Key_F3);
    };
    saveNew(12, {QMessageBox::No});
    // The question names the users who would be let in, here number 7.
    EXPECT_THAT(boxes.takeTexts().last().toStdString(), testing::HasSubstr("allows now: 7\n"));
    EXPECT_FALSE(database.exists(table, {1, kNewest, 12}));
    // The refused group is still in the editor, so F3 is enough to try once more.
    boxes.answers = {QMessageBox::Yes, QMessageBox::Yes};
    press(Qt::Key_F3);
    boxes.takeTexts();
    EXPECT_TRUE(database.exists(table, {1, kNewest, 12}));
    // No user has 13. The No would hold the save back if the question came, so the stored row
    // shows that it didn't.
    saveNew(13, {QMessageBox::No});
    EXPECT_EQ(boxes.takeTexts().filter("allows").size(), 0);
    EXPECT_TRUE(database.exists(table, {1, kNewest, 13}));
    form->close();
  }
}

// Only the CALCVAL of a rule decides what is shown. Rule 1 is stored with kind 1 and number 9, but
// its value 4093 reads as Area Secure 3. Values that can't be read leave the list without a choice
// instead of showing a wrong one.
TEST_F(AccessEditorsTest, ARuleIsShownFromItsValueAlone) {
  // A kind that is out of date, a value that no kind covers, and one of V8 panels.
  addMacro(kNewest, 3,
           {{"RULE1_CALCVAL", 4093},
            {"RULE1_EVNTRLY", 1},
            {"RULE1_NUMBER", 9},
            {"RULE2_CALCVAL", 700},
            {"RULE2_EVNTRLY", 2},
            {"RULE3_CALCVAL", 515}});
  TZeltForm* form = open("TE_CtlMcrlogicFrm");
  EXPECT_EQ(kinds(form, 1)->currentText(), "Area Secure");
  EXPECT_EQ(form->pages().number("RULE1_NUMBER"), 3);
  EXPECT_EQ(kinds(form, 2)->currentIndex(), -1);
  EXPECT_EQ(kinds(form, 3)->currentIndex(), -1);
  EXPECT_EQ(kinds(form, 1)->findText("Not Used"), -1);
  // What is shown differs from the stored kind and number, yet opening alone must not count as a
  // change.
  EXPECT_FALSE(form->IsModified());

  kinds(form, 4)->setCurrentText("Door Open");
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("A number must be entered for this rule."));
  enter(form, "RULE4_NUMBER", "24");
  // Door 24 is refused as soon as it is entered, before any save. Door 26 is accepted.
  EXPECT_EQ(boxes.takeTexts().size(), 1);
  enter(form, "RULE4_NUMBER", "26");
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(), IsEmpty());
  // addMacro made controller 3 without a DGP, so the macro is stored but not sent.
  EXPECT_EQ(static_cast<QLabel*>(form->pages().field("_NOTE").widget)->text(),
            "Nothing is sent while there is no DGP 3. Save this again when there is.");
  const Row macro = *database.find("CONTRLRM", {1, kNewest, 3, 1});
  // The three rules that nobody touched keep their values, even the two that couldn't be shown.
  // Rule 4 gets all its columns from the choice: Door Open with 26 gives 614 and kind 7.
  for (const auto& [field, value] : {std::pair("RULE1_CALCVAL", 4093),
                                     {"RULE2_CALCVAL", 700},
                                     {"RULE3_CALCVAL", 515},
                                     {"RULE4_CALCVAL", 614},
                                     {"RULE4_EVNTRLY", 7},
                                     {"RULE4_NUMBER", 26}})
    EXPECT_EQ(macro.integer(field), value) << field;
}

TEST_F(AccessEditorsTest, AMacroNeedsItsControllerAndGetsTheAreasOfItsModel) {
  TZeltForm* form = open("TE_CtlMcrlogicFrm");
  kinds(form, 1)->setCurrentText("Area in Alarm");
  enter(form, "RULE1_NUMBER", "16");
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Controller 1 does not exist"));
  // The refused macro is still in the editor, so the next F3 saves it now that its controller
  // exists.
  add("CONTRLR", kV8, 1);
  add("DGP", kV8, 1);
  press(Qt::Key_F3);
  // The empty row stands in for a macro that wasn't saved, so that the test fails by comparison
  // instead of reading an empty optional.
  EXPECT_EQ(database.find("CONTRLRM", {1, kV8, 1, 1}).value_or(Row()).integer("RULE1_CALCVAL"), 544);

  // On its way to a panel of another model a condition must not get lost.
  add("CONTRLR", kNewest, 1);
  form->New1Click(kV8);
  kinds(form, 2)->setCurrentText("Area Secure");
  enter(form, "RULE2_NUMBER", "16");
  form->keyEdit("DROVANTEERNO")->setFocus();
  // The typed digit has to replace the old panel number, not be added to it.
  form->keyEdit("DROVANTEERNO")->selectAll();
  type(QString::number(kNewest));
  press(Qt::Key_F3);
  // The condition was chosen for the V8 panel. After the change of panel its kind is open again,
  // and the save is refused instead of leaving the rule out.
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("A kind must be chosen for this rule."));
}

// The numbers fit four lifts to a controller, counted from 17: lift 17 is at controller 1, lift 21
// at controller 2, and lift 128 at (128 - 17) / 4 + 1 = 28.
TEST_F(AccessEditorsTest, LiftsReachTheirControllerUpToTheLast) {
  database.update("DROVA", {1, kNewest}, {{"MODE", 1}, {"UNSEEN", kAllSeen}});
  add("LIFTS", kNewest, 128, {{"LASTFLOOR", 5}});
  TCommand(workspace.data, RecordType::Lift).DownloadAll(kNewest);
  EXPECT_THAT(takeQueue(), ElementsAre("1 17 2.128-128"));

  TZeltForm* form = open("TE_LiftFrm");
  enter(form, "STARTFLOOR", "6");
  press(Qt::Key_F3);
  // Lift 128 has 5 as its last floor, so a start at 6 is refused.
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("The starting floor must not be above the last floor."));
  deleteShown();
  ASSERT_EQ(database.rows("CMDQUE").size(), 1u);
  // The command for lift 128 has to be addressed to controller 28, the last one.
  EXPECT_EQ(database.rows("CMDQUE").front().integer("MASTERDEVNO"), 28);

  takeQueue();
  // The two DGPs differ only in their type. Lift 17 is refused at the first, and lift 21 is sent
  // through the second.
  add("DGP", kNewest, 1, {{"DGPTYP", 1}});
  add("DGP", kNewest, 2, {{"DGPTYP", 2}});
  form->FindRecord(kNewest, 17);
  press(Qt::Key_F3);
  EXPECT_TRUE(boxes.takeTexts().join("").contains("Lifts need a lift controller"));
  form->FindRecord(kNewest, 21);
  press(Qt::Key_F3);
  EXPECT_THAT(takeQueue(), ElementsAre("1 17 2.21-21"));
}

TEST_F(AccessEditorsTest, AGroupTakesOnlyDoorsThatExistEachInItsTimeZone) {
  add("RAS", kNewest, 65);
  add("DOOR", kNewest, 17);
  add("DOORGRPI", kNewest, 1, {{"SUBDEVNO", 17}, {"TIMEZONE", 5}});  // of an earlier group 1, as these two are
  add("DOORGRPI", kNewest, 1, {{"SUBDEVNO", 20}});
  TZeltForm* form = open("TInstall_DoorGroup");
  form->FindRecord(kNewest, 1);
  // Gives the group door 17 and one more, saves, and returns what was said. Time zone 0 is a valid
  // choice, whereas an empty QVariant means that none was chosen.
  const auto saveWith = [&](int door, const QVariant& timeZone = 0) {
    form->pages().setValue("_DOORGRPI", QVariantList{QVariantList{17, 0}, QVariantList{door, timeZone}});
    press(Qt::Key_F3);
    return boxes.takeTexts();
  };
  EXPECT_THAT(saveWith(18), ElementsAre("Door 18 does not exist"));
  EXPECT_THAT(saveWith(65, QVariant()), ElementsAre("Door 65 needs a time zone"));
  // Door 65 has no DOOR row. It counts as existing because there is a RAS 65.
  EXPECT_THAT(saveWith(65), IsEmpty());
  // Doors 17 and 65. The leftover door 20 of the earlier group must be gone.
  EXPECT_EQ(database.rows("DOORGRPI").size(), 2u);

  add("DOORGRPI", kNewest, 1, {{"SUBDEVNO", 30}, {"TIMEZONE", 0}});  // which the panel has, as an upload has told
  form->FindRecord(kNewest, 1);
  enter(form, "DESCRIPTION", "Staff");
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(), IsEmpty());
  EXPECT_EQ(stored("DOORGRP", kNewest, 1).text("DESCRIPTION"), "Staff");
  // Door 30 has no record of its own, but saving another field must not drop it from the group.
  EXPECT_EQ(database.rows("DOORGRPI").size(), 3u);
  form->pages().setValue("_DOORGRPI", QVariantList{QVariantList{30, 0}, QVariantList{31, 0}});
  press(Qt::Key_F3);
  // Only door 31 is complained about: 30 was in the group already, and a new member has to exist.
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Door 31 does not exist"));
}

// Neither saving nor deleting a floor queues a command, and the floor groups that contain it keep
// their entry.
TEST_F(AccessEditorsTest, AFloorIsOnlyAName) {
  add("FLOOR", kV8, 2);
  add("FLRGRPI", kV8, 1, {{"SUBDEVNO", 2}});
  enter(open("TE_FloorFrm"), "DESCRIPTION", "Canteen");
  press(Qt::Key_F3);
  deleteShown();
  EXPECT_FALSE(database.exists("FLOOR", {1}));
  EXPECT_TRUE(database.exists("FLRGRPI", {1}));
  EXPECT_THAT(takeQueue(), IsEmpty());
}

}  // namespace
