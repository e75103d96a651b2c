/*
 * Works the editors of doors, stations, expanders, groups, time zones, holidays and relays as an
 * operator would, and checks what they refuse, ask and store. A test puts rows into the database,
 * goes to a record, types or sets values and presses F3, then reads the message boxes, the stored
 * row and sometimes the queued commands. Message texts and commands are emptied when they are
 * read, so a check covers what happened since the last one. Answers to boxes, and the handler of a
 * dialog, have to be set before the key or click that brings them up.
 */
#include <QTableWidget>
#include <QToolButton>

#include "core/records/UnseenRecords.h"
#include "core/users/UserGroups.h"
#include "support/AsRead.h"
#include "windows/editor/rows/DetailRows.h"
#include "windows/widgets/bound/TAreasPanel.h"
#include "zeltlite/editors/EditorsFixture.h"

// The rules that the editors of devices, groups and schedules have of their own. That their fields reach the panel is
// the matter of ThereAndBackTest.cpp.
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

MATCHER_P(Says, part, "") {
  return arg.contains(part);
}

struct DeviceEditorsTest : EditorsTest {
  // The base constructor has already made panels 1 and 2, so each test here has three. That
  // matters to the tests that save a record for all panels at once.
  DeviceEditorsTest() { addPanel(kBefore06, 0); }

  // FindRecord also goes to a number that has no row yet. The form then stands on a new record
  // with that number, which a later F3 stores.
  TZeltForm* openAt(const QString& key, int panel, int number) {
    TZeltForm* form = open(key);
    form->FindRecord(panel, number);
    return form;
  }

  // The answers are used up in order, one for each box, while press() is still running, so they
  // have to be in place before the key.
  void pressAnswering(Qt::Key key, const QList<QMessageBox::StandardButton>& answers) {
    boxes.answers = answers;
    press(key);
  }
};

// Controllers have four doors each, counted from 17, so door 22 is the second of controller 2.
// With k doors before it on its controller, the expected wires are first relay + k, first input +
// 3k, first input + 2 + 3k and last input - k. On the V8 panel controller 2 is numbered from 33 to
// 48, which gives 34, 36, 38 and 47. The newest panel counts from 1 to 16 within the controller:
// 2, 4, 6 and 15. Door 128, with k = 3, gets 4, 10, 12 and 13.
TEST_F(DeviceEditorsTest, NewDoorIsWiredAsUsualAndKeepsToItsController) {
  const struct {
    int panel, door;
    QList<int> wires;  // lock relay, door, egress and DOTL input
  } cases[] = {{kV8, 17, {17, 17, 19, 32}},
               {kV8, 22, {34, 36, 38, 47}},
               {kNewest, 22, {2, 4, 6, 15}},
               {kNewest, 128, {4, 10, 12, 13}}};
  // Only the newest panel's row names a card format. Its new doors are expected to get CARDFORMAT
  // 3, those of the V8 panel 2.
  database.update("DROVA", {1, kNewest}, {{"KVZFORMAT", "26WIEG"}});
  TZeltForm* form = open("TE_DoorFrm");
  for (const auto& [panel, door, wires] : cases) {
    // Each round starts on door 18, which has no row, and types another number over it. The wires
    // have to follow the typed number, or the door would be stored with those of 18.
    form->FindRecord(panel, 18);
    enter(form, "DEVICENO", QString::number(door));
    EXPECT_EQ(form->pages().control<TVEdit>("FORCEDRELAY")->canPick(), panel == kV8) << "relay 1 there is a lock";
    press(Qt::Key_F3);
    const Row row = stored("DOOR", panel, door);
    EXPECT_EQ(wires, QList({row.integer("LOCKRELAYNO"), row.integer("DOORINPUTNO"), row.integer("EGRESSINPUTNO"),
                            row.integer("DOTLINPUTNO")}));
    EXPECT_EQ(row.integer("CARDFORMAT"), panel == kV8 ? 2 : 3) << "its users' cards open nothing";
  }
  EXPECT_THAT(boxes.takeTexts(), IsEmpty());

  // A number that the panel brought stays; one that is typed must be the controller's.
  database.update("DOOR", {1, kV8, 22}, {{"FAULTRELAY", 5}});
  // Door 22 is on controller 2, whose relays begin at 33 on this panel: a typed 32 is refused and
  // 48 is taken. The stored FAULTRELAY 5 is below 33 too, but nobody typed it, so it must not stop
  // the save.
  form->FindRecord(kV8, 22);
  enter(form, "FORCEDRELAY", "32");
  EXPECT_THAT(boxes.takeTexts(), ElementsAre(Says("33")));
  enter(form, "FORCEDRELAY", "48");
  press(Qt::Key_F3);
  EXPECT_EQ(stored("DOOR", kV8, 22).integer("FORCEDRELAY"), 48);
  EXPECT_EQ(stored("DOOR", kV8, 22).integer("FAULTRELAY"), 5);
}

// Boxes that share a column must each change their own bit: 0x1006 is bits 1, 2 and 12, and 0x81
// is bits 0 and 7. The area masks hold 16 areas each except the last, where 7 is the three bits of
// areas 97 to 99.
TEST_F(DeviceEditorsTest, DoorsBoxesShareTheirWordsAndAllAreasEndAt99) {
  TZeltForm* form = openAt("TE_DoorFrm", kNewest, 17);
  for (const char* caption : {"Monitor 2nd Door Input", "Report DOTL", "Egress Reporting", "Out Denied if Area Secure",
                              "Card Pin In Reader", "Set All Areas"})
    click(form, caption);
  press(Qt::Key_F3);
  const Row door = stored("DOOR", kNewest, 17);
  EXPECT_EQ(door.integer("FLAGS"), 0x1006);
  EXPECT_EQ(door.integer("INOUTFLAGS"), 0x81);
  EXPECT_EQ(door.integer("AREASPANEL_81_96"), 0xFFFF);
  EXPECT_EQ(door.integer("AREASPANEL_97_99"), 7);
}

// The same value is treated by where it came from. Door 18 has it from the panel, so a new name
// can be saved without a word; on door 17 the operator sets it, and the save is refused.
TEST_F(DeviceEditorsTest, EgressDuringATimeZoneHasOne) {
  add("DOOR", kNewest, 18, {{"EGRESS", 2}});  // as the panel has it
  TZeltForm* form = openAt("TE_DoorFrm", kNewest, 18);
  typeInto(form, "DESCRIPTION", "Hall");
  press(Qt::Key_F3);
  EXPECT_EQ(stored("DOOR", kNewest, 18).text("DESCRIPTION"), "Hall");
  form->FindRecord(kNewest, 17);
  form->pages().setValue("EGRESS", 2);
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Nobody would get out at door 17: please look at its Egress TZ."));
  // Time zone 0 counts as none, so this is refused in the same words.
  form->pages().setValues({{"EGRESS", 3}, {"EGRESSTZ", 0}});
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Nobody would get out at door 17: please look at its Egress TZ."));
  EXPECT_FALSE(database.exists("DOOR", {1, kNewest, 17}));
}

// The panel drops it from the groups too: else whoever could pass that door could also pass the next one of its number.
TEST_F(DeviceEditorsTest, DeletedDoorOrStationLeavesItsGroupsAndNoOtherDoes) {
  for (const int group : {1, 2}) add("DOORGRP", kV8, group);
  for (const auto& [editor, table, number] : {std::tuple("TE_DoorFrm", "DOOR", 17), {"TE_RasForm", "RAS", 3}}) {
    add(table, kV8, number);
    // Group 1 lists the device and has to lose this row. The next row is of a group whose own
    // number equals the device's, and the last one is on another panel: they would go as well if
    // the delete looked at the wrong column or left out the panel.
    add("DOORGRPI", kV8, 1, {{"SUBDEVNO", number}});
    add("DOORGRPI", kV8, number, {{"SUBDEVNO", 18}});
    add("DOORGRPI", kNewest, 1, {{"SUBDEVNO", number}});
    openAt(editor, kV8, number);
    // Empties the queue, so that the check below sees what the delete alone sends.
    takeQueue();
    pressAnswering(Qt::Key_F5, {QMessageBox::Yes});
    // The changed group, record type 69, goes out first and the device itself after it.
    EXPECT_THAT(takeQueue(), ElementsAre("1 69 1.1-1", Says(QString("1.%1-%1").arg(number))));
    EXPECT_FALSE(database.exists("DOORGRPI", {1, kV8, 1, number}));
    EXPECT_TRUE(database.exists("DOORGRPI", {1, kV8, number, 18}));
    EXPECT_TRUE(database.exists("DOORGRPI", {1, kNewest, 1, number}));
  }
}

TEST_F(DeviceEditorsTest, StationsListOfAlarmGroupsOpensOnTheOneItHas) {
  TZeltForm* form = openAt("TE_RasForm", kV8, 1);
  enter(form, "AREAGROUP", "5");
  // Return is pressed without moving in the list, so the 5 comes back only if the list opened on
  // that group.
  withDialog([](QDialog&) { press(Qt::Key_Return); });
  form->pages().control<TVEdit>("AREAGROUP")->pick();
  EXPECT_EQ(form->pages().number("AREAGROUP"), 5);
}

TEST_F(DeviceEditorsTest, ControllersHaveTheirOwnNumbersAndTheExpandersName) {
  // Whether a number fits depends on the type: the V8 panel takes 13 with type 0 and refuses it
  // with type 1. isSaved also says that no box came up, so a refusal has to be told.
  const struct {
    int panel, number, type;
    bool isSaved;
  } cases[] = {{kV8, 13, 1, false},
               {kV8, 13, 0, true},
               {kNewest, 13, 2, false},
               {kNewest, 29, 1, false},
               {kNewest, 20, 1, true}};
  // Where CONTRLR has a row for the expander, its name is kept there too. Saving number 20 has to
  // put "Gate" into it, while the V8 panel, which has no such row, must not get one.
  add("CONTRLR", kNewest, 20);
  TZeltForm* form = open("TE_DGPFrm");
  for (const auto& [panel, number, type, isSaved] : cases) {
    form->FindRecord(panel, number);
    form->pages().setValues({{"DGPTYP", type}, {"DESCRIPTION", "Gate"}, {"POLLDGP", true}});
    press(Qt::Key_F3);
    EXPECT_EQ(database.exists("DGP", {1, panel, number}), isSaved) << number;
    EXPECT_EQ(boxes.takeTexts().isEmpty(), isSaved) << number;
    // Gives up what a refused save has left in the form, before the next round goes elsewhere.
    press(Qt::Key_F4);
  }
  EXPECT_EQ(stored("CONTRLR", kNewest, 20).text("DESCRIPTION"), "Gate");
  // Here CONTRLR has a row and DGP none: the form stands on a new record and still has to show the
  // name from CONTRLR.
  add("CONTRLR", kNewest, 21, {{"DESCRIPTION", "Yard"}});
  form->FindRecord(kNewest, 21);
  EXPECT_EQ(form->pages().text("DESCRIPTION"), "Yard") << "or it would be emptied";
  EXPECT_FALSE(database.exists("CONTRLR", {1, kV8}));
}

TEST_F(DeviceEditorsTest, AnInputOrDoorWhoseExpanderIsNotPolledIsTold) {
  // At first nothing counts as uploaded, then the expanders of two panels do. On the third a
  // missing expander may just not have come yet, so input 340 gives no note there.
  for (int panel : {kV8, kNewest, kBefore06}) database.update("DROVA", {1, panel}, {{"UNSEEN", unseenAtFirst()}});
  for (int panel : {kV8, kNewest}) markSeen(database, 1, panel, RecordType::Dgp);
  add("DGP", kV8, 1, {{"POLLDGP", true}, {"DGPTYP", 1}});
  // Polled, but of type 0: that is enough for input 49, which gives no note, and not for door 21,
  // which does.
  add("DGP", kNewest, 2, {{"POLLDGP", true}, {"DGPTYP", 0}});
  add("DGP", kNewest, 3, {{"POLLDGP", false}, {"DGPTYP", 1}});
  // The inputs of expanders begin at 17. The newest panel has 32 numbers for each, so 81 is on (81
  // - 17) / 32 + 1 = 3 and 340 on 11. The V8 panel has 16 for each, so 49 is on 3. Doors go by
  // fours on both: 81 is on (81 - 17) / 4 + 1 = 17.
  const struct {
    const char* editor;
    int panel, number, expander;  // 0: nothing is told
  } cases[] = {
      {"TEd_InputFrm", kNewest, 16, 0},  {"TEd_InputFrm", kNewest, 17, 1},    {"TEd_InputFrm", kNewest, 49, 0},
      {"TEd_InputFrm", kNewest, 33, 0},  {"TEd_InputFrm", kNewest, 81, 3},    {"TEd_InputFrm", kNewest, 340, 11},
      {"TEd_InputFrm", kNewest, 600, 0}, {"TEd_InputFrm", kV8, 17, 0},        {"TEd_InputFrm", kV8, 33, 0},
      {"TEd_InputFrm", kV8, 49, 3},      {"TEd_InputFrm", kBefore06, 340, 0}, {"TE_DoorFrm", kV8, 20, 0},
      {"TE_DoorFrm", kV8, 21, 2},        {"TE_DoorFrm", kNewest, 21, 2},      {"TE_DoorFrm", kNewest, 81, 17}};
  for (const auto& [editor, panel, number, expander] : cases) {
    SCOPED_TRACE(QString("%1 %2.%3").arg(editor).arg(panel).arg(number).toStdString());
    TZeltForm* form = openAt(editor, panel, number);
    const auto* note = static_cast<QLabel*>(form->pages().field("_NOTE").widget);
    // For 0 the part is a null QString, which any text contains, so there it is the next check
    // that proves the silence.
    EXPECT_THAT(note->text(), Says(expander == 0 ? QString() : QString("DGP %1, ").arg(expander)));
    EXPECT_EQ(note->text().isEmpty(), expander == 0);
    // Where expander 3 was missing or not polled, it is now polled, as if set elsewhere. The open
    // form has to drop its note after the refresh, without going to the record again.
    if (expander != 3) continue;
    database.upsert("DGP", {{"SYSTEMNO", 1}, {"DROVANTEERNO", panel}, {"DEVICENO", 3}, {"POLLDGP", true}});
    workspace.data.refresh.Send();
    EXPECT_TRUE(comesTrue([&] { return note->text().isEmpty(); }));
  }
}

TEST_F(DeviceEditorsTest, ExpanderTellsItsFirstInput) {
  TZeltForm* form = openAt("TE_DGPFrm", kNewest, 2);
  const auto* note = static_cast<QLabel*>(form->pages().field("_NOTE").widget);
  EXPECT_EQ(note->text(), "Its inputs begin with 49.");
  form->FindRecord(kV8, 2);
  EXPECT_EQ(note->text(), "Its inputs begin with 33.");
  // Expander n begins with 17 + 32 (n - 1) on the newest panel and with 17 + 16 (n - 1) on a V8
  // panel. This flag makes the newest count like the latter, so expander 3 begins with 49 and not
  // with 81.
  database.upsert("SYSOPT", {{"SYSTEMNO", 1}, {"DROVANTEERNO", kNewest}, {"FLAGS", 0x100}});  // V8 numbering
  form->FindRecord(kNewest, 3);
  EXPECT_EQ(note->text(), "Its inputs begin with 49.");
  // The note has to be emptied for expander 17, not left with the text of the one before.
  form->FindRecord(kNewest, 17);
  EXPECT_EQ(note->text(), "");
}

TEST_F(DeviceEditorsTest, ExpanderKeepsATypeThatIsNotOffered) {
  // A save that changes only the polling tick has to leave this type as it is, and not replace it
  // by one of the choices or by nothing.
  add("DGP", kNewest, 5, {{"DGPTYP", 0x11}});
  TZeltForm* form = openAt("TE_DGPFrm", kNewest, 5);
  click(form, "Poll DGP");
  press(Qt::Key_F3);
  EXPECT_TRUE(stored("DGP", kNewest, 5).boolean("POLLDGP"));
  EXPECT_EQ(stored("DGP", kNewest, 5).integer("DGPTYP"), 0x11);
}

TEST_F(DeviceEditorsTest, AreaGroupIsSavedWithItsAreasAndNeverWithout) {
  for (int area : {4, 9}) add("AREA", kNewest, area, {{"DESCRIPTION", QString("Floor %1").arg(area)}});
  TZeltForm* form = open("TE_AreaGroupFrm");
  // The test inserts no group, so opening the editor has given the panel its group 1, with a row
  // for each of the 99 areas. It can't be deleted, and New goes on with number 2.
  EXPECT_EQ(database.rows("AREAGROUPAREAS", {1, kNewest, 1}).size(), 99u);
  EXPECT_FALSE(form->button(EditorCommand::Delete)->isEnabled());

  form->New1Click();
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("You have not assigned any areas."));
  auto* areas = form->pages().control<DetailRows>("_AREAGROUPAREAS");
  for (int area : {4, 9}) areas->add(area);
  EXPECT_EQ(areas->findChild<QTableWidget*>()->item(1, 1)->text(), "Floor 9");
  // The clicks toggle. A new row starts with ARM, DISARM and RESET set and TIME not, as area 9
  // shows below, so area 4 ends with DISARM off and TIME on.
  withDialog([](QDialog& dialog) {
    dialog.findChild<QCheckBox*>("DISARM")->click();
    dialog.findChild<QCheckBox*>("TIME")->click();
    press(Qt::Key_Return);
  });
  areas->select(0);
  click(form, "Modify");
  // Modify changes the form alone; the rows are written with the next F3.
  EXPECT_FALSE(database.exists("AREAGROUPAREAS", {1, kNewest, 2}));
  press(Qt::Key_F3);
  const auto options = [&](int area) {
    // A missing row is replaced by an empty one, whose options read as false, so it fails both
    // comparisons below.
    const Row row = database.find("AREAGROUPAREAS", {1, kNewest, 2, area}).value_or(Row());
    return QList{row.boolean("ARM"), row.boolean("DISARM"), row.boolean("RESET"), row.boolean("TIME")};
  };
  EXPECT_EQ(options(4), QList({true, false, true, true}));
  EXPECT_EQ(options(9), QList({true, true, true, false}));

  takeQueue();
  // Remove, once confirmed, writes at once: without another F3 one of the two rows is gone and one
  // command waits.
  areas->select(0);
  boxes.answers = {QMessageBox::Yes};
  click(form, "Remove");
  EXPECT_EQ(database.rows("AREAGROUPAREAS", {1, kNewest, 2}).size(), 1u);
  EXPECT_EQ(takeQueue().size(), 1);
}

TEST_F(DeviceEditorsTest, AlarmGroupForAllPanelsGetsEachPanelsOwnWordAndNoAreaUnasked) {
  // Word 900 is taken on the V8 panel, so the group's name becomes word 901 there. The third panel
  // has no words yet, and the same name gets 600.
  add("TXTWRD", kV8, 900, {{"DESCRIPTION", "Cellar"}});
  TZeltForm* form = openAt("TE_AlarmGrpFrm", kNewest, 11);
  form->pages().setValues({{"DESCRIPTION", "Night Porters"}, {"AREAGROUPTYPE", 1}, {"AREAV10", 2}});
  click(form, "Create for all Drovanteers in System");
  pressAnswering(Qt::Key_F3, {QMessageBox::Yes, QMessageBox::Yes});
  EXPECT_THAT(boxes.takeTexts(), ElementsAre(Says("not programmed for users"), Says("\"Alarm System Control\""),
                                             Says("not copied to Drovanteer 1.")));
  for (int panel : {kV8, kNewest, kBefore06}) EXPECT_EQ(stored("ALRMGRP", panel, 11).integer("ALRMGRPFLAGS"), 0x20);
  EXPECT_EQ(stored("ALRMGRP", kV8, 11).integer("TEXTWORD"), 901);
  // With AREAGROUPTYPE 1 the 2 is the number of an area group. It is not turned into a V8 area
  // mask, which the third box tells, while the third panel takes it over as it is.
  EXPECT_EQ(stored("ALRMGRP", kV8, 11).integer("AREA"), 0);
  EXPECT_EQ(stored("ALRMGRP", kBefore06, 11).integer("TEXTWORD"), 600);
  EXPECT_EQ(stored("ALRMGRP", kBefore06, 11).integer("AREAV10"), 2);
  EXPECT_EQ(stored("TXTWRD", kBefore06, 600).text("DESCRIPTION"), "Night Porters");

  // A panel without a free word number: nothing is written anywhere.
  for (int word = 902; word <= 999; ++word) add("TXTWRD", kV8, word, {{"DESCRIPTION", QString("W%1").arg(word)}});
  takeQueue();
  form->FindRecord(kNewest, 12);
  form->pages().setValue("DESCRIPTION", "Day Porters");
  pressAnswering(Qt::Key_F3, {QMessageBox::No});
  EXPECT_THAT(boxes.takeTexts().last(), Says("Drovanteer 1 has no text number left"));
  // The newest panel could have stored its own record. A save for all panels is all or nothing, so
  // neither a row nor a command may remain of it.
  EXPECT_FALSE(database.exists("ALRMGRP", {1, kNewest, 12}));
  EXPECT_THAT(takeQueue(), IsEmpty());
}

// Its people would stand before the keypad while the siren sounds.
TEST_F(DeviceEditorsTest, AnAlarmGroupThatCannotDisarmItsAreasIsAskedAbout) {
  add("AREA", kNewest, 3);
  TZeltForm* form = openAt("TE_AlarmGrpFrm", kNewest, 11);
  form->pages().setValue("AREAV10", 3);
  // The No to the second question stops the whole save, although the first was answered with Yes.
  pressAnswering(Qt::Key_F3, {QMessageBox::Yes, QMessageBox::No});
  EXPECT_THAT(boxes.takeTexts(),
              ElementsAre(Says("not programmed for users"), Says("\"Alarm System Control\" and a tick for Arm")));
  EXPECT_FALSE(database.exists("ALRMGRP", {1, kNewest, 11}));
  // With 0x22 and AREAFLAGS 3 neither question comes. 0x20 alone, set further down, brings back
  // one of them.
  form->pages().setValues({{"ALRMGRPFLAGS", 0x22}, {"AREAFLAGS", 3}});
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(), IsEmpty());
  EXPECT_TRUE(database.exists("ALRMGRP", {1, kNewest, 11}));

  form->pages().setValues({{"ALRMGRPFLAGS", 0x20}, {"TIMEZONE", 0}});
  pressAnswering(Qt::Key_F3, {QMessageBox::Yes});
  EXPECT_EQ(boxes.takeTexts().size(), 1);
  // What was asked about is stored now with the operator's consent, so a save that changes
  // something else doesn't ask again.
  typeInto(form, "DESCRIPTION", "Porters");
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(), IsEmpty()) << "as the operator wants it";

  // User 7 holds alarm group 12 before that group exists. Group 11 was stored above, so New offers
  // 12, and saving it would give the user whatever it allows. One box tells this together with
  // what the group can't do.
  UserGroups groups;
  groups.set(kNewest, GroupKind::Alarm, 12);
  database.insert("USERS", {{"SYSTEMNO", 1}, {"DEVICENO", 7}, {"GROUPS", groups.bytes()}});
  form->New1Click(kNewest);
  form->pages().setValues({{"ALRMGRPFLAGS", 0x20}, {"AREAV10", 3}});
  pressAnswering(Qt::Key_F3, {QMessageBox::No});
  EXPECT_THAT(boxes.takeTexts(), ElementsAre(testing::AllOf(Says("Alarm group 12 can't arm"), Says("allows now: 7"))));
}

TEST_F(DeviceEditorsTest, AlarmGroupForAllPanelsAsksAboutItsUsersWhereItIsNew) {
  UserGroups groups;
  groups.set(kBefore06, GroupKind::Alarm, 11);
  database.insert("USERS", {{"SYSTEMNO", 1}, {"DEVICENO", 7}, {"GROUPS", groups.bytes()}});
  TZeltForm* form = openAt("TE_AlarmGrpFrm", kNewest, 11);
  click(form, "Create for all Drovanteers in System");
  pressAnswering(Qt::Key_F3, {QMessageBox::Yes, QMessageBox::No});
  EXPECT_THAT(boxes.takeTexts().last(), Says("of Drovanteer 1-3 already, and get what it allows now: 7\n"));
  EXPECT_FALSE(database.exists("ALRMGRP", {1, kNewest, 11}));

  // Once the third panel has the group, its users gain nothing new by being in it, so the question
  // about them is gone.
  add("ALRMGRP", kBefore06, 11);
  pressAnswering(Qt::Key_F3, {QMessageBox::Yes, QMessageBox::Yes});
  EXPECT_TRUE(database.exists("ALRMGRP", {1, kNewest, 11}));
  EXPECT_THAT(boxes.takeTexts().filter("allows"), IsEmpty());
}

TEST_F(DeviceEditorsTest, AlarmGroupForAllPanelsReplacesNoneUnaskedThatWasNeverUploaded) {
  // With nothing counted as uploaded, a missing group 11 doesn't prove that this panel has none.
  // The No keeps the record from the newest panel as well.
  database.update("DROVA", {1, kV8}, {{"MODE", 1}, {"UNSEEN", unseenAtFirst()}});
  TZeltForm* form = openAt("TE_AlarmGrpFrm", kNewest, 11);
  click(form, "Create for all Drovanteers in System");
  pressAnswering(Qt::Key_F3, {QMessageBox::Yes, QMessageBox::No});
  EXPECT_THAT(boxes.takeTexts().last(), Says("Not all of Drovanteer 1 has been uploaded yet"));
  EXPECT_FALSE(database.exists("ALRMGRP", {1, kNewest, 11}));
}

// Such a time zone is never on: nobody of the group could disarm, and nobody get in.
TEST_F(DeviceEditorsTest, WhatAPanelLacksIsAskedAboutBeforeARecordNamesIt) {
  for (int panel : {kV8, kNewest, kBefore06}) {
    database.update("DROVA", {1, panel}, {{"UNSEEN", unseenAtFirst()}});
    // On the first two panels all three types count as uploaded, so a missing row is really
    // missing. On the third only area groups do: its lack of area group 7 is told, that of time
    // zone 5 is not.
    for (RecordType type : {RecordType::TimeZone, RecordType::AlarmGroup, RecordType::AreaGroup})
      if (panel != kBefore06 || type == RecordType::AreaGroup) markSeen(database, 1, panel, type);
  }
  add("TIMEZONE", kNewest, 5);
  add("AREAGROUP", kNewest, 7);
  TZeltForm* form = openAt("TE_AlarmGrpFrm", kNewest, 11);
  form->pages().setValues({{"TIMEZONE", 5}, {"AREAGROUPTYPE", 1}, {"AREAV10", 7}, {"ALRMGRPFLAGS", 0x22}});
  click(form, "Create for all Drovanteers in System");
  pressAnswering(Qt::Key_F3, {QMessageBox::No});
  EXPECT_THAT(boxes.takeTexts().last(), Says("Drovanteer 1 has no time zone 5.\nDrovanteer 3 has no area group 7.\n"));
  EXPECT_FALSE(database.exists("ALRMGRP", {1, kNewest, 11}));
  click(form, "Create for all Drovanteers in System");
  pressAnswering(Qt::Key_F3, {QMessageBox::Yes});
  EXPECT_TRUE(database.exists("ALRMGRP", {1, kNewest, 11}));
  boxes.takeTexts();

  form = openAt("TE_AutoAccSec", kNewest, 1);
  form->pages().setValues({{"TIMEZONENO", 5}, {"ALARMGRPNO", 12}});
  // Time zone 5 exists on this panel and alarm group 12 doesn't, so the box names the group alone.
  pressAnswering(Qt::Key_F3, {QMessageBox::No});
  EXPECT_THAT(boxes.takeTexts(), ElementsAre(Says("Drovanteer 2 has no alarm group 12.")));
  pressAnswering(Qt::Key_F3, {QMessageBox::Yes});
  boxes.takeTexts();
  typeInto(form, "DESCRIPTION", "Hall");
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(), IsEmpty()) << "once is enough";
  form->pages().setValues({{"TIMEZONENO", 30}, {"ALARMGRPNO", 11}});  // soft time zones were never uploaded
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(), IsEmpty());
}

TEST_F(DeviceEditorsTest, FixedAlarmGroupsAreLockedAndLendTheirNames) {
  // A fixed group can be uploaded but not saved. Showing it must not count as a change, or leaving
  // it would ask for a save that can't be had. New passes over the fixed numbers and offers 11.
  TZeltForm* form = openAt("TE_AlarmGrpFrm", kV8, 2);
  EXPECT_FALSE(form->button(EditorCommand::Save)->isEnabled());
  EXPECT_TRUE(form->button(EditorCommand::Upload)->isEnabled());
  EXPECT_FALSE(form->IsModified());
  form->New1Click();
  EXPECT_EQ(form->keyEdit("DEVICENO")->number(), 11);
  // Here the link runs from the number to the name: the word is typed and the description follows.
  enter(form, "TEXTWORD", "1002");
  EXPECT_EQ(form->pages().text("DESCRIPTION"), "Alarm Control");
}

TEST_F(DeviceEditorsTest, HolidayForAllPanelsFitsEachModel) {
  const QDate first(2030, 12, 24), last(2030, 12, 26);
  // The -1 tells a column without a value from a stored type 0, which the V8 panel is expected to
  // have.
  const auto held = [&](int panel) {
    const Row row = stored("HOLIDAY", panel, 1);
    return std::tuple(row.date("DATEEND"), row.integer("HOLIDAYTYPE", -1), row.boolean("RECURRING"));
  };
  TZeltForm* form = openAt("TE_HolidaysFrm", kNewest, 1);
  EXPECT_TRUE(form->pages().value("HOLIDAYDATE").toDate().isValid());
  // The end is before the start on purpose. The refusal leaves the form as it is, so swapping the
  // dates below is enough to save it.
  form->pages().setValues({{"HOLIDAYDATE", last}, {"DATEEND", first}, {"HOLIDAYTYPE", 6}, {"RECURRING", true}});
  click(form, "Create for All Drovanteers in System");
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(),
              ElementsAre("Invalid Start/End Date!\nEnd Date: (24/12/2030)\ncomes before\nStart Date: (26/12/2030)"));
  form->pages().setValues({{"HOLIDAYDATE", first}, {"DATEEND", last}});
  press(Qt::Key_F3);
  EXPECT_EQ(boxes.takeTexts().last(),
            "V8 panels have a holiday for each single day.\nOn Drovanteer 1 this one is only on 24/12/2030. Please add "
            "the other days there.");
  // The V8 panel gets the first day alone, with type 0 and not recurring. The third panel has the
  // whole range with type 6.
  EXPECT_EQ(held(kV8), std::tuple(first, 0, false));
  EXPECT_EQ(held(kBefore06), std::tuple(last, 6, true));

  form->FindRecord(kV8, 1);
  // Now the single day of the V8 panel is the one that is copied. The last answer, No, spares the
  // third panel. The newest gets type 1, because its time zones would not follow a holiday with 0.
  pressAnswering(Qt::Key_F3, {QMessageBox::Yes, QMessageBox::Yes, QMessageBox::No});
  EXPECT_EQ(held(kNewest), std::tuple(first, 1, false));
  EXPECT_EQ(held(kBefore06), std::tuple(last, 6, true));
}

TEST_F(DeviceEditorsTest, AHolidaysLastDayComesAlongAndTimeZonesFollowIt) {
  TZeltForm* form = openAt("TE_HolidaysFrm", kNewest, 1);
  // The end date follows the start as long as nobody has set it, so the corrected year has to
  // reach both.
  for (const char* typed : {"24/12/2081", "24/12/2080"}) enter(form, "HOLIDAYDATE", typed);  // a wrong year at first
  EXPECT_EQ(form->pages().value("DATEEND"), QDate(2080, 12, 24));
  enter(form, "DATEEND", "26/12/2080");
  press(Qt::Key_F3);
  EXPECT_EQ(stored("HOLIDAY", kNewest, 1).integer("HOLIDAYTYPE"), 1) << "without a type no time zone would follow it";
  // The end was set two days after the start, and a new start keeps that length: 24/12/2081 gives
  // 26/12/2081.
  enter(form, "HOLIDAYDATE", "24/12/2081");
  press(Qt::Key_F3);
  EXPECT_EQ(stored("HOLIDAY", kNewest, 1).date("DATEEND"), QDate(2081, 12, 26));
  press(Qt::Key_F2);
  // Box numbers start at 0, so box 2 is bit 2, the value 4. The type 1 that a new holiday starts
  // with has to give way to the first choice, or 5 would be stored.
  form->pages().control<TAreasPanel>("HOLIDAYTYPE")->box(2)->click();
  press(Qt::Key_F3);
  EXPECT_EQ(stored("HOLIDAY", kNewest, 2).integer("HOLIDAYTYPE"), 1 << 2) << "no other type's hours";
  EXPECT_THAT(boxes.takeTexts(), IsEmpty());
}

TEST_F(DeviceEditorsTest, AreasAreOpenDayAndNightOnlyWhenTheOperatorSaysSo) {
  auto* form = open("TE_AutoAccSec");
  form->New1Click(kNewest);
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(), IsEmpty()) << "it opens nothing yet";
  form->pages().setValue("ALARMGRPNO", 2);
  pressAnswering(Qt::Key_F3, {QMessageBox::No});
  EXPECT_EQ(boxes.takeTexts().size(), 1);
  // The No stops the save, so the row from the first F3 still has nothing here.
  EXPECT_TRUE(stored("AUTACC", kNewest, 1).isNothing("ALARMGRPNO"));
  pressAnswering(Qt::Key_F3, {QMessageBox::Yes});
  EXPECT_EQ(boxes.takeTexts().size(), 1);
  typeInto(form, "DESCRIPTION", "Hall");
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(), IsEmpty());

  add("AUTACC", kNewest, 2, {{"TIMEZONENO", 0}, {"ALARMGRPNO", 0}});  // as a panel sends an unused one
  form->FindRecord(kNewest, 2);
  // Zone 0 counts the same as no zone, so giving this record an alarm group asks as well.
  form->pages().setValue("ALARMGRPNO", 2);
  pressAnswering(Qt::Key_F3, {QMessageBox::No});
  EXPECT_EQ(stored("AUTACC", kNewest, 2).integer("ALARMGRPNO"), 0);
}

TEST_F(DeviceEditorsTest, ARelayIsInactiveDuringATimeZoneOnly) {
  TZeltForm* form = openAt("TE_MapRelaysFrm", kNewest, 1);
  click(form, "Inactive During TimeZone");
  press(Qt::Key_F3);
  const QString refusal = "Relay 1 would never switch: it is inactive during time zone 0, or none, which is always.";
  EXPECT_THAT(boxes.takeTexts(), ElementsAre(refusal));
  // An empty time zone and a typed 0 are refused in the same words, and neither leaves a row.
  typeInto(form, "TIMEZONE", "0");
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(), ElementsAre(refusal));
  EXPECT_FALSE(database.exists("RELAYMAP", {1, kNewest, 1}));
  press(Qt::Key_F4);

  add("RELAYMAP", kNewest, 2, {{"TIMEZONE", 0}, {"INACTIVEDURINGTZ", true}});  // as the panel has it
  form->FindRecord(kNewest, 2);
  // The panel's own combination isn't questioned while something else is changed, though the
  // operator could not have set it.
  typeInto(form, "DESCRIPTION", "Siren");
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(), IsEmpty());
  EXPECT_EQ(stored("RELAYMAP", kNewest, 2).text("DESCRIPTION"), "Siren");
}

TEST_F(DeviceEditorsTest, APeriodThatIsUsedHasBothTimes) {
  TZeltForm* form = openAt("TE_TimeZonesFrm", kNewest, 1);
  enter(form, "STARTTIME2", "8:00");
  form->pages().setValue("DAYS2", 62);
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Period 2 needs its end time"));
  EXPECT_FALSE(database.exists("TIMEZONE", {1, kNewest, 1}));
  // type() goes to whatever has the focus: the refusal has put it into the missing end time, so
  // the text lands there. QTime has no 24:00, so the last second of the day is stored.
  type("24:00");
  press(Qt::Key_F3);
  EXPECT_EQ(stored("TIMEZONE", kNewest, 1).time("ENDTIME2"), QTime(23, 59, 59));
  // Both mean the end of the day here. Taken literally, 0:00 would lie before the start and 23:59
  // would leave out the last minute.
  for (const char* midnight : {"0:00", "23:59"}) {
    enter(form, "ENDTIME2", midnight);
    press(Qt::Key_F3);
    EXPECT_EQ(stored("TIMEZONE", kNewest, 1).time("ENDTIME2"), QTime(23, 59, 59)) << midnight;
  }

  // An end before the start is stored as typed, in contrast to one that equals the start, which is
  // refused below.
  enter(form, "STARTTIME2", "22:00");
  enter(form, "ENDTIME2", "6:00");
  press(Qt::Key_F3);
  EXPECT_EQ(stored("TIMEZONE", kNewest, 1).time("ENDTIME2"), QTime(6, 0))
      << "what it does past midnight, the panel knows";

  // As a panel sends a period that it doesn't use.
  add("TIMEZONE", kNewest, 2, {{"STARTTIME1", QTime(0, 0)}, {"ENDTIME1", QTime(0, 0)}, {"DAYS1", 0}});
  form->FindRecord(kNewest, 2);
  // From 0:00 to 0:00 does no harm while no day is set. As soon as the period is used, the same
  // two times are refused.
  form->pages().setValue("DAYS1", 1);
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(),
              ElementsAre("Period 1 ends as soon as it begins.\nThe whole day is from 00:00 to 24:00."));
  typeInto(form, "ENDTIME1", "24:00");
  press(Qt::Key_F3);
  EXPECT_EQ(stored("TIMEZONE", kNewest, 2).integer("DAYS1"), 1);

  enter(form, "ENDTIME2", "18:00");
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Period 2 needs its days or holiday types"));
  // Emptying the end makes period 2 unused again. Period 1 keeps its times and loses only its
  // days, which is enough to end its use.
  form->pages().setValues({{"ENDTIME2", QVariant()}, {"DAYS1", 0}});
  press(Qt::Key_F3);
  EXPECT_EQ(stored("TIMEZONE", kNewest, 2).integer("DAYS1"), 0) << "a period may be put out of use";
}

TEST_F(DeviceEditorsTest, HolidayTypesAreOneRecordAndShowInOpenEditors) {
  TZeltForm* holidays = openAt("TE_HolidaysFrm", kNewest, 1);
  TZeltForm* zones = openAt("TE_TimeZonesFrm", kNewest, 1);
  TZeltForm* form = open("TE_HolidayTypeFrm");
  enter(form, "_NAME1", "Bank");
  press(Qt::Key_F3);
  form->New1Click();
  enter(form, "_NAME2", "School \"long\"");
  press(Qt::Key_F3);
  // New must not begin a second set: the names typed before and after it end up in the same eight
  // rows.
  EXPECT_EQ(database.rows("HOLIDAYTYPE", {1, kNewest}).size(), 8u);
  // Box 1 of the holiday and box 8 of the period are the same type, as a period has its seven
  // weekdays first. The quotes have to come through the tool tip as they were typed.
  EXPECT_TRUE(comesTrue([&] {
    return asRead(holidays->pages().control<TAreasPanel>("HOLIDAYTYPE")->box(1)->toolTip()) == "School \"long\"" &&
           asRead(zones->pages().control<TAreasPanel>("DAYS1")->box(8)->toolTip()) == "School \"long\"";
  }));

  // A typed panel is gone to; the names don't move there.
  enter(form, "DROVANTEERNO", "1");
  EXPECT_EQ(form->pages().text("_NAME1"), "Bank");
  // Even with a Yes at hand the names stay, and none of this test is sent to a panel.
  pressAnswering(Qt::Key_F5, {QMessageBox::Yes});
  EXPECT_FALSE(database.exists("HOLIDAYTYPE", {1, kV8}));
  EXPECT_EQ(form->pages().text("_NAME2"), "School \"long\"");
  EXPECT_THAT(takeQueue(), IsEmpty());
}

TEST_F(DeviceEditorsTest, MacrosNumberFollowsItsType) {
  add("MCRLOGIC", kV8, 1, {{"RULE2_EVNTRLY", 0}, {"RULE2_NUMBER", 7}, {"RULE5_EVNTRLY", 1}, {"RULE5_NUMBER", 3}});
  TZeltForm* form = open("TE_McrLogFrm");
  EXPECT_EQ(form->pages().number("RULE2_NUMBER"), 7);
  // The number means something else for each type, so a change of type empties it and 7 isn't
  // carried over. Rule 5, of type 1, takes numbers up to 255.
  form->pages().setValue("RULE2_EVNTRLY", 1);
  EXPECT_EQ(form->pages().text("RULE2_NUMBER"), "");
  enter(form, "RULE5_NUMBER", "256");
  EXPECT_THAT(boxes.takeTexts(), ElementsAre(Says("255")));
}

TEST_F(DeviceEditorsTest, ServiceZoneAndTheNewestPanelsWordsAreRefused) {
  // The editor opens on zone 25, which is fixed, so both keys are answered with a box.
  open("TE_SoftTzFrm");
  press(Qt::Key_F3);
  press(Qt::Key_F5);
  EXPECT_THAT(boxes.takeTexts(),
              ElementsAre("Soft Time Zone 25 is read-only.", "Soft Time Zone 25 can not be deleted."));
  enter(open("TE_UTextWordFrm"), "DROVANTEERNO", QString::number(kNewest));
  EXPECT_THAT(boxes.takeTexts(), ElementsAre(Says("is not required")));
}

}  // namespace
