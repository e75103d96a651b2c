/*
 * Checks what the editors have in common: opening, saving, deleting, searching, going to a typed
 * number, following changes from elsewhere, turning names into words and keeping the rows of a
 * record. A change from elsewhere is written to the database past the form and mostly announced
 * with refresh.Send(). Where something has to happen, comesTrue() waits for it; where nothing may
 * happen, the test lets events run for a moment and then looks. F2 starts a new record, F3 saves,
 * F5 deletes, F6 goes to the first record and F8 to the next.
 */
#include <QCheckBox>
#include <QListView>
#include <QPushButton>
#include <QTemporaryDir>
#include <QToolButton>

#include "core/records/UnseenRecords.h"
#include "core/site/queue/UploadMarks.h"
#include "core/users/UserGroups.h"
#include "windows/widgets/bound/TAreasPanel.h"
#include "zeltlite/editors/EditorsFixture.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

TEST_F(EditorsTest, OnlyPlainTextIsHandedToTheDesktopAsAnInputsHelp) {
  const QTemporaryDir folder;
  // This file has no suffix but begins like a script, so a look at the name alone would let it
  // through. flush() puts the text on disk before the editor can read it.
  QFile script(folder.filePath("fire"));
  ASSERT_TRUE(script.open(QIODevice::WriteOnly) && script.write("#!/bin/sh\n") > 0 && script.flush());
  add("INPUTS", kV8, 1);
  TZeltForm* form = open("TEd_InputFrm");
  for (const QString& name : {QString("fire.desktop"), script.fileName()}) {
    form->pages().setValue("HELPFNAME", name);
    form->pages().field("HELPFNAME").button->click();
    EXPECT_TRUE(boxes.takeTexts().join("").startsWith("Only a plain text file")) << name.toStdString();
  }
}

TEST_F(EditorsTest, AListFindsTheEditorOfItsTable) {
  const std::pair<SearchListInfo, QString> cases[] = {
      {TSysSrchlst, "TE_SystemFrm"},         {TDrovaSrchlst, "TE_DrovaFrm"},      {TPortSrchlst, "TE_PortFrm"},
      {TAreaSrchlst, "TE_AreaFrm"},          {TInputSrchlst, "TEd_InputFrm"},     {TRelaySrchlst, "TE_MapRelaysFrm"},
      {TTimeZoneSrchlst, "TE_TimeZonesFrm"}, {TEventSrchlst, "TInstaller_Events"}};
  for (const auto& [list, key] : cases) EXPECT_EQ(workspace.editorOf(list.table), key);
  // Asking which editor belongs to a table must not open it.
  EXPECT_FALSE(workspace.find("TE_MapRelaysFrm"));

  // The newest panel has no relay, so the form has to come up on a new record of that panel.
  ASSERT_TRUE(OpenEditorByName(workspace, TRelaySrchlst.table, kNewest));
  auto* form = dynamic_cast<TZeltForm*>(workspace.find("TE_MapRelaysFrm"));
  ASSERT_TRUE(form);
  EXPECT_TRUE(form->isNew());
  EXPECT_EQ(form->keyEdit("DROVANTEERNO")->number(), kNewest);

  EXPECT_FALSE(OpenEditorByName(workspace, "CmdQue"));
  EXPECT_THAT(boxes.texts, ElementsAre("Unknown Database Table Name: CmdQue"));
}

TEST_F(EditorsTest, SavingWritesOnlyWhatTheOperatorChanged) {
  add("RELAYMAP", kV8, 4, {{"DESCRIPTION", "Siren"}, {"TIMEZONE", 2}, {"SETRELAYTEXT", "On"}});
  TZeltForm* form = open("TE_MapRelaysFrm");
  EXPECT_EQ(form->windowTitle(), "Map Relays : Drova 1 (Vaults) , No. 4 (Siren)");
  typeInto(form, "DESCRIPTION", "Horn");
  // Time zone 7 comes from elsewhere while the name is being edited. The form keeps the typed
  // name, and the save has to write that column alone, or the old 2 would replace the 7.
  database.upsert("RELAYMAP", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"DEVICENO", 4}, {"TIMEZONE", 7}});
  workspace.data.refresh.Send();
  // Nothing visible is expected here, so there is no condition to wait for. The short wait gives
  // the refresh time to arrive.
  QTest::qWait(20);
  EXPECT_EQ(form->pages().text("DESCRIPTION"), "Horn");

  press(Qt::Key_F3);
  const Row row = stored("RELAYMAP", kV8, 4);
  EXPECT_EQ(row.text("DESCRIPTION"), "Horn");
  EXPECT_EQ(row.integer("TIMEZONE"), 7);
  EXPECT_EQ(row.text("SETRELAYTEXT"), "On");
  // One command and one notice, both for record 4 of type 22, although two columns differ from
  // what the form had loaded.
  EXPECT_THAT(takeQueue(), ElementsAre("1 22 1.4-4"));
  EXPECT_THAT(workspace.changes, ElementsAre("1.4.22"));

  // An unmodified record follows what others do.
  database.upsert("RELAYMAP", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"DEVICENO", 4}, {"TIMEZONE", 9}});
  workspace.data.refresh.Send();
  QTest::qWait(20);
  EXPECT_EQ(form->pages().number("TIMEZONE"), 9);

  // Also while its number has just been typed again.
  typeInto(form, "DEVICENO", "4");
  press(Qt::Key_Return);
  database.update("RELAYMAP", {1, 1, 4}, {{"TIMEZONE", 8}});
  workspace.data.refresh.Send();
  QTest::qWait(20);
  EXPECT_EQ(form->pages().number("TIMEZONE"), 8);

  // But not while the number of another one is being typed, or what follows would go to this one.
  type("5");
  database.update("RELAYMAP", {1, 1, 4}, {{"TIMEZONE", 3}});
  workspace.data.refresh.Send();
  QTest::qWait(20);
  EXPECT_EQ(form->keyEdit("DEVICENO")->text(), "5");
  EXPECT_THAT(boxes.texts, IsEmpty());

  // Also one that comes back in place of a new one.
  for (const auto& [key, zone] : {std::pair(Qt::Key_F4, 3), {Qt::Key_F8, 5}}) {
    // F2 leaves relay 4 for a new record, and its zone changes without a refresh. Coming back has
    // to read the row again and not show what the form held before.
    press(Qt::Key_F2);
    database.update("RELAYMAP", {1, kV8, 4}, {{"TIMEZONE", zone}});
    press(key);
    EXPECT_EQ(form->pages().number("TIMEZONE"), zone);
  }

  // And one of which the operator drops his own change.
  typeInto(form, "DESCRIPTION", "Bell");
  database.update("RELAYMAP", {1, kV8, 4}, {{"TIMEZONE", 6}});
  // The No drops "Bell". Relay 4 is the only one, so F8 stays on it and has to show the stored
  // zone 6.
  boxes.answers = {QMessageBox::No};
  press(Qt::Key_F8);
  EXPECT_EQ(form->pages().number("TIMEZONE"), 6);
}

TEST_F(EditorsTest, WhatWasChangedElsewhereIsOverwrittenOnlyWhenWanted) {
  add("AREA", kV8, 1, {{"ENTRYTIME", 30}, {"EXITTIME", 30}});
  TZeltForm* form = open("TE_AreaFrm");
  const auto save = [&](int typed, const Row& elsewhere) {
    // The operator types first and the other change comes after that, so the save has to tell
    // apart three values: the one shown before, the typed one and the one stored now.
    enter(form, "ENTRYTIME", QString::number(typed));
    database.update("AREA", {1, kV8, 1}, elsewhere);
    workspace.data.refresh.Send();
    QApplication::processEvents();
    press(Qt::Key_F3);
    return boxes.takeTexts();
  };
  const char* const question = "This has been changed elsewhere meanwhile: Entry Time (sec).\n\nSave anyway?";
  // The form opened with 30 and follows to 50. Later saves have to be compared with this 50; with
  // the 30 the next one would ask without need.
  database.update("AREA", {1, kV8, 1}, {{"ENTRYTIME", 50}});
  workspace.data.refresh.Send();
  ASSERT_TRUE(comesTrue([&] { return form->pages().number("ENTRYTIME") == 50; }));
  // Another column that changed is no conflict, nor is the same value, 10, on both sides. A typed
  // 90 against a stored 20 is one: without an answer the save is dropped, the row keeps 20, the
  // form keeps 90 and nothing is queued.
  EXPECT_THAT(save(60, {{"EXITTIME", 45}}), IsEmpty());
  EXPECT_THAT(save(10, {{"ENTRYTIME", 10}}), IsEmpty());
  takeQueue();
  EXPECT_THAT(save(90, {{"ENTRYTIME", 20}}), ElementsAre(question));
  EXPECT_EQ(stored("AREA", kV8, 1).integer("ENTRYTIME"), 20);
  EXPECT_EQ(form->pages().number("ENTRYTIME"), 90);
  EXPECT_THAT(takeQueue(), IsEmpty());
  // Yes writes the typed 90, while EXITTIME keeps the 45 from elsewhere, since the operator didn't
  // touch it.
  boxes.answers = {QMessageBox::Yes};
  press(Qt::Key_F3);
  EXPECT_EQ(stored("AREA", kV8, 1).integer("ENTRYTIME"), 90);
  EXPECT_EQ(stored("AREA", kV8, 1).integer("EXITTIME"), 45);
  boxes.takeTexts();

  add("TIMEZONE", kV8, 2, {{"STARTTIME1", QTime(8, 0)}, {"ENDTIME1", QTime(17, 0)}, {"DAYS1", 0x3E}});
  form = open("TE_TimeZonesFrm");
  form->FindRecord(kV8, 2);
  enter(form, "ENDTIME1", "18:00");
  // No refresh is sent this time, so the conflict has to be found by reading the row during the
  // save. The question for this column names no field.
  database.update("TIMEZONE", {1, kV8, 2}, {{"ENDTIME1", QTime(12, 0)}});
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("This has been changed elsewhere meanwhile.\n\nSave anyway?"));
}

TEST_F(EditorsTest, AnAreaDoesntBecomeTheGroupOfThatNumber) {
  add("AREA", kNewest, 7);
  add("INPUTS", kNewest, 1, {{"TYPEDESC", 2}, {"AREAGROUPTYPE", 0}, {"AREAV10", 5}});
  TZeltForm* form = open("TEd_InputFrm");
  // The number is an area with AREAGROUPTYPE 0 and an area group with 1. Only the number is set
  // here, but the type has to be written along with it: 7 beside the 1 from elsewhere would be
  // area group 7.
  form->pages().setValues({{"AREAV10", 7}});
  database.update("INPUTS", {1, kNewest, 1}, {{"AREAGROUPTYPE", 1}, {"AREAV10", 200}});
  boxes.answers = {QMessageBox::Yes};
  press(Qt::Key_F3);
  EXPECT_EQ(boxes.takeTexts().size(), 1);
  EXPECT_EQ(stored("INPUTS", kNewest, 1).integer("AREAGROUPTYPE"), 0);
  EXPECT_EQ(stored("INPUTS", kNewest, 1).integer("AREAV10"), 7);
}

TEST_F(EditorsTest, ARecordThatIsSavedDuringAnUploadIsNeitherGoneNorConfirmed) {
  for (int relay : {4, 5, 6}) add("RELAYMAP", kV8, relay);
  add("TIMEZONE", kV8, 7);
  TZeltForm* form = open("TE_MapRelaysFrm");
  // The save falls between this mark and the end of the upload. Relay 4 has to keep its new zone
  // and end without a TAG, so that it still counts as unconfirmed, while the untouched relay 5 has
  // one.
  MarkPendingChanges(database, 1, RecordType::RelayMap, kV8, 1);
  typeInto(form, "TIMEZONE", "7");
  press(Qt::Key_F3);
  EXPECT_EQ(stored("RELAYMAP", kV8, 4).integer("TIMEZONE"), 7);
  EXPECT_TRUE(stored("RELAYMAP", kV8, 4).isNothing("TAG"));
  EXPECT_TRUE(stored("RELAYMAP", kV8, 5).boolean("TAG"));
}

TEST_F(EditorsTest, ABoxThatWasTickedElsewhereStaysSo) {
  // This reads the row without checking that there is one, so it can be called only after the
  // editor has been opened, which writes it.
  const auto flags = [&] { return database.find("SYSOPT", {1, kV8})->integer("FLAGS"); };
  TZeltForm* form = open("TE_SystemOptionFrm");
  ASSERT_EQ(flags(), 0x228);
  click(form, "Siren Testing");
  click(form, "Name File ");
  // The two clicks turn the shown 0x228 into 0x828: 0x200 goes and 0x800 comes. Meanwhile 0x20A is
  // stored, with 0x20 cleared and 0x2 set. The save applies just the two clicked bits to it: 0x20A
  // without 0x200 and with 0x800 is 0x80A.
  database.update("SYSOPT", {1, kV8}, {{"FLAGS", 0x20A}});
  press(Qt::Key_F3);
  EXPECT_EQ(flags(), 0x80A);
  click(form, "Siren Testing");
  click(form, "Name File ");
  // The clicks are reversed, so 0x800 goes and 0x200 comes. With nothing stored any more the
  // result is 0x200 alone, without the 0xA that the form still showed.
  database.update("SYSOPT", {1, kV8}, {{"FLAGS", QVariant()}});  // both clear there already
  press(Qt::Key_F3);
  EXPECT_EQ(flags(), 0x200);
}

TEST_F(EditorsTest, AnEditorThatOpenedWithoutRecordsShowsThemWhenTheyCome) {
  TZeltForm* form = open("TE_MapRelaysFrm");
  EXPECT_TRUE(form->isNew());
  add("RELAYMAP", kV8, 6, {{"DESCRIPTION", "Pump"}});
  // The form began with a new record just because there was none, so the first one that arrives
  // takes its place.
  workspace.data.refresh.Send();
  EXPECT_TRUE(comesTrue([&] { return form->pages().text("DESCRIPTION") == "Pump"; }));
  // After F2 the new record is what the operator asked for, and a refresh has to leave it alone.
  press(Qt::Key_F2);
  workspace.data.refresh.Send();
  QTest::qWait(20);
  EXPECT_TRUE(form->isNew());
}

TEST_F(EditorsTest, WhatAPanelHoldsIsNotLostToANewRecordThatWasThereFirst) {
  // Timers have one record for each panel and no number of their own, so a new record can turn out
  // to be there already.
  const int typedInto = kNewest, untouched = 3;
  database.insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", untouched}});
  database.insert("TIMERS", {{"SYSTEMNO", 1}, {"DROVANTEERNO", kV8}});
  TZeltForm* form = open("TE_TimersFrm");
  const auto upload = [&](int panel) {
    form->FindRecord(panel, 0);
    EXPECT_TRUE(form->isNew());
    // On panel 2 a 5 is typed before the upload brings 8 and 3: the save writes the 5 and keeps
    // the 3. On panel 3 nothing is typed, so the form takes over what came.
    if (panel == typedInto) typeInto(form, "SIRENTIME", "5");
    database.insert("TIMERS", {{"SYSTEMNO", 1}, {"DROVANTEERNO", panel}, {"SIRENTIME", 8}, {"WARNINGTIME", 3}});
    workspace.data.refresh.Send();
    QTest::qWait(20);
  };
  const auto saved = [&](int panel) {
    press(Qt::Key_F3);
    const Row row = database.find("TIMERS", {1, panel}).value_or(Row());
    return std::pair(row.integer("SIRENTIME"), row.integer("WARNINGTIME"));
  };
  upload(typedInto);
  EXPECT_EQ(saved(typedInto), std::pair(5, 3));
  upload(untouched);
  EXPECT_EQ(form->pages().text("SIRENTIME"), "8");

  // But New says that the operator wants another, which has to be sure.
  press(Qt::Key_F2);
  workspace.data.refresh.Send();
  QTest::qWait(20);
  EXPECT_TRUE(form->isNew());
  // Without an answer the save is dropped, and 8 and 3 stay. With Yes the empty new record
  // replaces them, which reads as 0 and 0.
  EXPECT_EQ(saved(untouched), std::pair(8, 3));
  EXPECT_THAT(boxes.takeTexts(),
              ElementsAre("Drovanteer 3 has these settings already. Saving replaces them.\n\nSave anyway?"));
  boxes.answers = {QMessageBox::Yes};
  EXPECT_EQ(saved(untouched), std::pair(0, 0));
}

TEST_F(EditorsTest, ATypedNumberSaysWhereToGoAndNeverWhereToSave) {
  add("RELAYMAP", kV8, 1, {{"DESCRIPTION", "One"}});
  add("RELAYMAP", kV8, 2, {{"DESCRIPTION", "Two"}});
  TZeltForm* form = open("TE_MapRelaysFrm");
  typeInto(form, "DESCRIPTION", "First");
  // The number is typed but not yet left when F3 comes. The Yes has to save "First" to relay 1,
  // into which it was typed, before the form goes to relay 2.
  typeInto(form, "DEVICENO", "2");
  boxes.answers = {QMessageBox::Yes};
  press(Qt::Key_F3);  // shows the other record, so the command has nothing to do there
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Record has Changed\nDo you want to Save"));
  EXPECT_EQ(stored("RELAYMAP", kV8, 1).text("DESCRIPTION"), "First");
  EXPECT_EQ(stored("RELAYMAP", kV8, 2).text("DESCRIPTION"), "Two");
  EXPECT_EQ(form->pages().text("DESCRIPTION"), "Two");
  EXPECT_THAT(takeQueue(), ElementsAre("1 22 1.1-1"));

  typeInto(form, "DEVICENO", "9");
  boxes.answers = {QMessageBox::No};
  // The "n" of the name that is typed next answers, and the rest doesn't go to the record that is still shown.
  boxes.meanwhile = [] { type("Nancy Ann"); };
  press(Qt::Key_Tab);
  EXPECT_TRUE(comesTrue([&] { return boxes.texts.size() == 1; }));
  EXPECT_EQ(boxes.takeTexts().front(), "Record not found\nDo you want to create a new record");
  EXPECT_EQ(form->keyEdit("DEVICENO")->text(), "2");
  EXPECT_EQ(form->focusWidget(), form->keyEdit("DEVICENO"));
  EXPECT_EQ(form->pages().text("DESCRIPTION"), "Two");

  // Leaving with Cancel keeps the record, and what was typed into it.
  typeInto(form, "DESCRIPTION", "Second");
  // No answers are set here, which the form takes as Cancel for each of the three keys.
  for (Qt::Key key : {Qt::Key_F2, Qt::Key_F6, Qt::Key_Escape}) {
    press(key);
    EXPECT_THAT(boxes.takeTexts(), ElementsAre("Record has Changed\nDo you want to Save"));
    EXPECT_EQ(form->pages().text("DESCRIPTION"), "Second");
  }
  // With No the typed name is dropped and F6 goes to relay 1, while relay 2 keeps its stored name.
  boxes.answers = {QMessageBox::No};
  press(Qt::Key_F6);
  EXPECT_EQ(form->pages().text("DESCRIPTION"), "First");
  EXPECT_EQ(stored("RELAYMAP", kV8, 2).text("DESCRIPTION"), "Two");

  // What is typed after the number of a Drovanteer that isn't there is the next number.
  database.insert("TIMERS", {{"SYSTEMNO", 1}, {"DROVANTEERNO", kV8}});
  // Drops the texts so far, since the wait below looks for exactly one box.
  boxes.takeTexts();
  form = open("TE_TimersFrm");
  typeInto(form, "DROVANTEERNO", "9");
  press(Qt::Key_Tab);
  EXPECT_TRUE(comesTrue([&] { return boxes.texts.size() == 1; }));
  EXPECT_EQ(boxes.takeTexts().front(), "Drovanteer does not exist\nWould you like to create it?");
  EXPECT_EQ(form->focusWidget(), form->keyEdit("DROVANTEERNO"));
}

TEST_F(EditorsTest, NewRecordsTakeTheFirstFreeNumberOfTheirPanel) {
  {
    Transaction transaction(database);
    // The V8 panel has a gap at 3. The newest has 1 to 16 in use and still offers 17, where a V8
    // panel ends.
    for (int area : {1, 2, 4}) add("AREA", kV8, area);
    for (int area = 1; area <= 16; ++area) add("AREA", kNewest, area);
    transaction.commit();
  }
  TZeltForm* form = open("TE_AreaFrm");
  press(Qt::Key_F2);
  EXPECT_EQ(form->keyEdit("DEVICENO")->text(), "3");
  typeInto(form, "ENTRYTIME", "45");
  typeInto(form, "DROVANTEERNO", "2");
  // The panel changes under a record that is still new: a free number is looked for again, and the
  // typed 45 stays.
  press(Qt::Key_Tab);
  EXPECT_TRUE(comesTrue([&] { return form->keyEdit("DEVICENO")->text() == "17"; }));
  EXPECT_EQ(form->pages().text("ENTRYTIME"), "45");
  press(Qt::Key_F3);
  EXPECT_EQ(stored("AREA", kNewest, 17).integer("ENTRYTIME"), 45);

  {
    Transaction transaction(database);
    // Fills the gaps, so that 1 to 16 are all in use. New is then refused and the form stays on
    // area 2.
    for (int area : {3, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16}) add("AREA", kV8, area);
    transaction.commit();
  }
  form->FindRecord(kV8, 2);
  press(Qt::Key_F2);
  EXPECT_THAT(boxes.takeTexts(),
              ElementsAre("All areas are currently used!\nPlease delete one or more entries if required."));
  EXPECT_EQ(form->keyEdit("DEVICENO")->text(), "2");
  EXPECT_FALSE(form->isNew());

  // The range goes by the panel, so 40 is refused here although the newest panel can have such an
  // area.
  typeInto(form, "DEVICENO", "40");
  press(Qt::Key_Tab);
  EXPECT_TRUE(comesTrue([&] { return boxes.texts.size() == 1; }));
  EXPECT_EQ(boxes.takeTexts().front(), "Area No. out of Range.\nAllowed Range 1 to 16 : 40");
}

TEST_F(EditorsTest, ARefusedSaveKeepsTheRecordAsTyped) {
  add("AREA", kNewest, 1, {{"DESCRIPTION", "Hall"}});
  TZeltForm* form = open("TE_AreaFrm");
  typeInto(form, "DESCRIPTION", "Hall | Stairs");
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Illegal character entry:\nCannot use ~ or ^ or | or \\ or { or }"));
  EXPECT_EQ(form->pages().text("DESCRIPTION"), "Hall | Stairs");
  // F9 asks about the change first, and the Yes leads to the same refusal, which makes two boxes.
  // The form has to stay on the record with the typed text in it.
  boxes.answers = {QMessageBox::Yes, QMessageBox::Ok};
  press(Qt::Key_F9);
  EXPECT_EQ(boxes.takeTexts().size(), 2);
  EXPECT_EQ(form->pages().text("DESCRIPTION"), "Hall | Stairs");
  EXPECT_TRUE(form->IsModified());
  EXPECT_EQ(stored("AREA", kNewest, 1).text("DESCRIPTION"), "Hall");
  EXPECT_THAT(takeQueue(), IsEmpty());
}

TEST_F(EditorsTest, DeletingNamesWhatGoesByTheRecord) {
  add("AREA", kV8, 3);
  // On the V8 panel AREA is a mask: 4 is bit 2, which is area 3. Input 6 has the same mask but
  // reports to an alarm group, so the question about area 3 names input 5 alone, and input 6
  // appears for its word 900.
  add("INPUTS", kV8, 5, {{"AREA", 4}});
  add("INPUTS", kV8, 6, {{"AREA", 4}, {"ALARMGROUP", 11}, {"TEXTWORDSA2", 900}});
  add("TXTWRD", kV8, 900);
  add("AREA", kNewest, 3);
  // Here AREAV10 is a number and AREAGROUPTYPE says of what: input 7 is in area 3, input 8 in area
  // group 3. Alarm groups, area links and the vault repeat this below, so a mix-up of the two
  // would show in the lists.
  add("INPUTS", kNewest, 7, {{"AREAGROUPTYPE", 0}, {"AREAV10", 3}});
  add("INPUTS", kNewest, 8, {{"AREAGROUPTYPE", 1}, {"AREAV10", 3}});
  add("INPTSHNT", kNewest, 2, {{"INPUTNOTOSHUNT", 8}, {"RASDOORNO", 3}});
  add("RAS", kNewest, 3);
  for (const auto& [path, main] : {std::pair(1, 0), {2, 1}})
    add("COMMPATH", kNewest, path, {{"TASKTOBACKUP", main}, {"TAG", false}});
  add("AREAGROUP", kNewest, 3);
  add("RELAYMAP", kNewest, 9);
  add("SOFTTZ", kNewest, 26, {{"RELAYTOEFFECTTZ", 9}});
  add("ALRMGRP", kNewest, 12, {{"AREAGROUPTYPE", 1}, {"AREAV10", 3}});
  add("AREALK", kNewest, 9, {{"AREAGROUPTYPE", 1}, {"AREAV10", 3}});
  // This link goes with area 3 by its own number, although its value is 5. Link 9 above goes with
  // area group 3 by its value.
  add("AREALK", kNewest, 3, {{"AREAV10", 5}});
  add("AREALK", kV8, 3);
  for (int group : {1, 4})
    database.insert("AREAGROUPAREAS", {{"SYSTEMNO", 1}, {"DROVANTEERNO", kNewest}, {"DEVICENO", group}, {"AREANO", 3}});
  // Group 11 has area 3 alone and is named. Group 13 has all 16 areas and isn't, since it doesn't
  // depend on this one.
  for (const auto& [group, areas] : {std::pair(11, 4), {13, 0xFFFF}}) add("ALRMGRP", kV8, group, {{"AREA", areas}});
  add("ALRMGRP", kNewest, 14, {{"AREA", 0xFFFF}, {"AREAGROUPTYPE", 0}, {"AREAV10", 3}});
  database.insert("VAULT", {{"SYSTEMNO", 1}, {"DROVANTEERNO", kNewest}, {"AREAGROUPTYPE", 1}, {"AREAV10", 3}});
  database.insert("SYSOPT", {{"SYSTEMNO", 1}, {"DROVANTEERNO", kV8}, {"TOTAREADISARM", 4}});
  add("TIMEZONE", kNewest, 5);
  add("AUTACC", kNewest, 2, {{"TIMEZONENO", 5}});
  // Two rows of the same door group have to give a single mention of group 4.
  for (int door : {17, 18})
    database.insert("DOORGRPI",
                    {{"SYSTEMNO", 1}, {"DROVANTEERNO", kNewest}, {"DEVICENO", 4}, {"SUBDEVNO", door}, {"TIMEZONE", 5}});
  add("AUTOMATIONZONE", kNewest, 3, {{"TZTOACTIVATEZONE", 5}});
  add("DOOR", kNewest, 17, {{"ALARMGRP", 12}, {"EGRESSTZ", 26}});
  add("AREA", kNewest, 18);
  add("REGION", kNewest, 5);
  add("FLOOR", kNewest, 2);
  database.insert("FLRGRPI", {{"SYSTEMNO", 1}, {"DROVANTEERNO", kNewest}, {"DEVICENO", 3}, {"SUBDEVNO", 2}});
  // 2 is bit 1 of the mask for areas 17 to 32, which is area 18.
  add("DOOR", kNewest, 21, {{"AREASPANEL_17_32", 2}, {"REGIONOUT", 5}, {"AUTHRAS", 3}});
  add("MCRLOGIC", kNewest, 6, {{"RULE5_EVNTRLY", 1}, {"RULE5_NUMBER", 8}});
  UserGroups groups;
  groups.set(kNewest, GroupKind::Alarm, 12);
  groups.set(kNewest, GroupKind::Door, 4);
  database.insert("USERS", {{"SYSTEMNO", 1}, {"DEVICENO", 7}, {"GROUPS", groups.bytes()}});
  // Each question is answered with No, so no row is lost and the next ones can rely on the same
  // data.
  const auto question = [this](const char* editor, int panel, int number) {
    TZeltForm* form = open(editor);
    form->FindRecord(panel, number);
    boxes.answers = {QMessageBox::No};
    form->run(EditorCommand::Delete);
    return boxes.takeTexts().join('|');
  };
  const QString uses = "Drovanteer %1 still uses it for:\n%2\n\nConfirm Delete";
  EXPECT_EQ(question("TE_AreaFrm", kV8, 3), uses.arg(kV8).arg("Inputs 5\nAlarm Groups 11\nTotal Disarm"));
  EXPECT_EQ(question("TE_UTextWordFrm", kV8, 900), uses.arg(kV8).arg("Inputs 6"));
  EXPECT_EQ(question("TE_AreaFrm", kNewest, 3),
            uses.arg(kNewest).arg("Inputs 7\nAlarm Groups 14\nArea Groups 4\nArea Links 3"));
  EXPECT_EQ(question("TE_TimeZonesFrm", kNewest, 5),
            uses.arg(kNewest).arg("Door Groups 4\nAuto Access/Secure 2\nAutomation Zones 3"));
  // For expander 1 it is the number of door 17 that counts: doors 17 to 20 belong to it, and door
  // 21 isn't named.
  for (const auto& [editor, number, followers] :
       {std::tuple("TE_SoftTzFrm", 26, "Doors 17"),
        {"TE_MapRelaysFrm", 9, "Soft Time Zones 26"},
        {"TE_DoorFrm", 17, "Door Groups 4"},
        {"TE_DGPFrm", 1, "Doors 17"},
        {"TE_RasForm", 3, "Doors 21\nInput Shunts 2"},
        {"TE_AreaFrm", 18, "Doors 21"},
        {"TE_regionFrm", 5, "Doors 21"},
        {"TE_FloorFrm", 2, "Floor Groups 3"},
        {"TEd_InputFrm", 8, "Input Shunts 2\nMacro Logic 6"},
        {"TE_CommPathsFrm", 1, "Backup Comm Paths 2"},
        {"TE_AreaGroupFrm", 3, "Inputs 8\nAlarm Groups 12\nArea Links 9\nVault"},
        {"TE_AlarmGrpFrm", 12, "Users 7\nDoors 17"},
        {"TInstall_DoorGroup", 4, "Users 7"}})
    EXPECT_EQ(question(editor, kNewest, number), uses.arg(kNewest).arg(followers)) << editor;
}

TEST_F(EditorsTest, WhatWentByADeletedRecordDoesNotGoByTheNextNewOne) {
  // Zones 1 and 2 have rows. 3, 4 and 5 have none but are still named by a door, by the system
  // options and by a controller macro, so New has to offer 6. A new zone 3 would at once take
  // effect at that door.
  for (const int zone : {1, 2}) add("TIMEZONE", kNewest, zone);
  add("DOOR", kNewest, 17, {{"OVERRIDETZ", 3}});
  add("AUTACC", kNewest, 1, {{"ALARMGRPNO", 11}});
  add("INPUTS", kNewest, 5, {{"AREAGROUPTYPE", 1}, {"AREAV10", 2}});
  add("FLOORGRP", kNewest, 1);
  add("LIFTS", kNewest, 17, {{"LIFTOVERRIDEGRP", 2}});
  database.insert("SYSOPT",
                  {{"SYSTEMNO", 1}, {"DROVANTEERNO", kNewest}, {"AREASEARCHTIMEZONE", 4}, {"ALARMGROUPRESET", 12}});
  // The macro holds 544 plus the number of the zone, for soft time zones too: 5 gives 549 and 26
  // gives 570.
  constexpr int kInZone5 = 549, kInZone26 = 570;
  add("CONTRLRM", kNewest, 1, {{"SUBDEVICENO", 1}, {"RULE1_CALCVAL", kInZone26}, {"RULE4_CALCVAL", kInZone5}});
  // Alarm groups 11 and 12 and the area and floor groups 2 are also named without having a row,
  // hence 13, 3 and 3. Of the soft time zones 25 is fixed and 26 is in the macro, which leaves 27.
  for (const auto& [editor, offered] : {std::pair("TE_TimeZonesFrm", 6),
                                        {"TE_SoftTzFrm", 27},
                                        {"TE_AlarmGrpFrm", 13},
                                        {"TE_AreaGroupFrm", 3},
                                        {"TInstall_FloorGroup", 3}}) {
    TZeltForm* form = open(editor);
    form->FindRecord(kNewest, 1);
    form->New1Click();
    EXPECT_EQ(form->keyEdit("DEVICENO")->number(), offered) << editor;
  }
}

TEST_F(EditorsTest, DeletingAsksAndTellsThePanel) {
  add("AREA", kV8, 1);
  add("AREA", kV8, 2);
  TZeltForm* form = open("TE_AreaFrm");
  // The No keeps area 1; the Yes removes it, and the form moves on to area 2. The panel is told by
  // request 3, where a save sends request 1.
  boxes.answers = {QMessageBox::No, QMessageBox::Yes};
  press(Qt::Key_F5);
  EXPECT_TRUE(database.exists("AREA", {1, kV8, 1}));
  press(Qt::Key_F5);
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Confirm Delete", "Confirm Delete"));
  EXPECT_FALSE(database.exists("AREA", {1, kV8, 1}));
  EXPECT_EQ(form->keyEdit("DEVICENO")->text(), "2");
  EXPECT_THAT(takeQueue(), ElementsAre("3 1 1.1-1"));

  // An answer is for the record that was asked about, also when that has gone meanwhile.
  for (int area : {3, 4}) add("AREA", kV8, area);
  for (const auto answer : {QMessageBox::No, QMessageBox::Yes}) {
    const int shown = form->keyEdit("DEVICENO")->number().value();
    boxes.answers = {answer};
    // This runs while the box is open. In the first round area 2 goes and the answer is No, so F8
    // leads to 3. In the second 3 goes and the answer is Yes: the form shows 4, which the Yes
    // meant for 3 must not delete.
    boxes.meanwhile = [&] {
      database.remove("AREA", {1, kV8, shown});
      emit database.changedElsewhere();
    };
    press(Qt::Key_F5);
    if (answer == QMessageBox::No) press(Qt::Key_F8);
    EXPECT_TRUE(comesTrue([&] { return form->keyEdit("DEVICENO")->number() == shown + 1; }));
  }
  EXPECT_TRUE(database.exists("AREA", {1, kV8, 4}));

  // The next New is meant for the same panel, also when its last record has gone.
  add("AREA", kV8, 3);
  add("AREA", kNewest, 1);
  // Deleting area 4 shows area 3. Deleting that, the last one of the panel, starts a new area 1 on
  // the V8 panel and doesn't go to the existing area 1 of the newest.
  for (const char* shown : {"3", "1"}) {
    boxes.answers = {QMessageBox::Yes};
    press(Qt::Key_F5);
    EXPECT_EQ(form->keyEdit("DROVANTEERNO")->number(), kV8);
    EXPECT_EQ(form->keyEdit("DEVICENO")->text(), shown);
  }
  EXPECT_TRUE(form->isNew());
  boxes.texts.clear();
  takeQueue();

  TZeltForm* zones = open("TE_TimeZonesFrm");
  EXPECT_EQ(zones->keyEdit("DEVICENO")->text(), "0");
  // The button is disabled, but the key still gets an answer. F3 queues nothing for this zone.
  EXPECT_FALSE(zones->button(EditorCommand::Delete)->isEnabled());
  press(Qt::Key_F5);
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Time Zone 0 can not be deleted."));
  press(Qt::Key_F3);
  EXPECT_THAT(takeQueue(), IsEmpty());
}

TEST_F(EditorsTest, KeysOfTheEditorComeBeforeThoseOfItsEdits) {
  add("RELAYMAP", kV8, 5, {{"DESCRIPTION", "Gate"}});
  TZeltForm* form = open("TE_MapRelaysFrm");
  typeInto(form, "SETRELAYTEXT", "Open");
  press(Qt::Key_P, Qt::ControlModifier);  // a report has only what is stored
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Record has Changed\nDo you want to Save"));
  // This No is for Ctrl+U, which asks as Ctrl+P did. It drops "Open", so the form is unmodified at
  // the end.
  boxes.answers = {QMessageBox::No};
  withDialog([](QDialog& dialog) {
    EXPECT_EQ(dialog.windowTitle(), "Down/Up Load");
    // The edits come in the order of the dialog's children: the first is the panel and the fourth
    // the end of the range, as the queued 1.5-8 shows. A range with panel 0 is refused and the
    // dialog stays open; the second Return, with panel 1, is accepted.
    const auto edits = dialog.findChildren<TVEdit*>();
    edits[3]->setText("8");
    edits[0]->setText("0");
    press(Qt::Key_Return);
    EXPECT_TRUE(dialog.isVisible());
    edits[0]->setText("1");
    press(Qt::Key_Return);
  });
  press(Qt::Key_U, Qt::ControlModifier);
  EXPECT_THAT(boxes.texts, ElementsAre("Record has Changed\nDo you want to Save",
                                       "A range is for one Drovanteer: enter its number, or choose \"All\"."));
  EXPECT_THAT(workspace.shell.said, IsEmpty());
  EXPECT_THAT(takeQueue(), ElementsAre("0 22 1.5-8"));
  EXPECT_FALSE(form->IsModified());
}

TEST_F(EditorsTest, AHeldKeySendsARecordOnce) {
  add("RELAYMAP", kV8, 5, {{"DESCRIPTION", "Gate"}});
  open("TE_MapRelaysFrm");
  press(Qt::Key_F3);
  // The last argument marks the event as the repeat of a held key. It is sent right after the real
  // one and must not queue a second command.
  QKeyEvent repeated(QEvent::KeyPress, Qt::Key_F3, {}, {}, true);
  QApplication::sendEvent(keyboard(), &repeated);
  EXPECT_EQ(takeQueue().size(), 1);
}

TEST_F(EditorsTest, ATypedNumberReplacesTheShownOne) {
  for (int relay : {1, 2, 3}) add("RELAYMAP", kV8, relay);
  TZeltForm* form = open("TE_MapRelaysFrm");
  type("1");  // is shown already
  press(Qt::Key_Return);
  // Return has to leave the number selected, or this would make "13" of it.
  type("3");
  EXPECT_EQ(form->keyEdit("DEVICENO")->text(), "3");
  press(Qt::Key_Return);
  EXPECT_TRUE(comesTrue([&] { return form->windowTitle().contains("No. 3"); }));
  press(Qt::Key_F7);
  type("3");
  EXPECT_EQ(form->keyEdit("DEVICENO")->text(), "3");
  press(Qt::Key_F4);
  // Closing the other window gives the focus back to the relays, where the number has to be ready
  // to be typed over again.
  workspace.open("TE_AreaFrm")->parentWidget()->close();
  type("1");
  EXPECT_EQ(form->keyEdit("DEVICENO")->text(), "1");

  // Likewise in a field that all records get the same value in.
  add("TIMEZONE", kV8, 5);
  press(Qt::Key_F6);
  form->pages().field("TIMEZONE").widget->setFocus();
  // F8 goes to the next relay with the focus still in this field. Its text has to be selected
  // again each time, so that the 5 replaces what is shown.
  for (int relay : {1, 2, 3}) {
    type("5");
    press(Qt::Key_F3);
    EXPECT_EQ(stored("RELAYMAP", kV8, relay).integer("TIMEZONE"), 5);
    press(Qt::Key_F8);
  }
}

TEST_F(EditorsTest, ANewRecordIsTypedFromItsStart) {
  TZeltForm* form = open("TE_DoorFrm");
  form->pages().setCurrentIndex(1);
  // The focus starts on a box of another page. F2 has to bring it to the number, and Tab from
  // there to the description, or "Gate" would go somewhere else.
  form->pages().currentWidget()->findChild<QCheckBox*>()->setFocus();
  press(Qt::Key_F2);
  type("20");
  press(Qt::Key_Tab);
  type("Gate");
  EXPECT_TRUE(comesTrue([&] { return form->windowTitle().endsWith("No. 20"); }));
  EXPECT_EQ(form->pages().text("DESCRIPTION"), "Gate");

  form = open("TE_DepartmentFrm");  // which has any number
  // The name is typed right after F2, so a new department has to start in its description and not
  // in its number.
  for (const char* name : {"Sales", "Stores"}) {
    type(name);
    EXPECT_EQ(form->pages().text("DESCRIPTION"), name);
    press(Qt::Key_F3);
    press(Qt::Key_F2);
  }
}

TEST_F(EditorsTest, NumberZeroCanBePicked) {
  add("RELAYMAP", kNewest, 5, {{"TIMEZONE", 3}});
  for (int zone : {0, 3, 9, 44}) add("TIMEZONE", kNewest, zone);
  TZeltForm* form = open("TE_MapRelaysFrm");
  form->pages().field("TIMEZONE").widget->setFocus();
  // Home goes to the first entry, zone 0. The -1 in the check below tells a stored 0 from an empty
  // column.
  withDialog([](QDialog& dialog) {
    dialog.findChild<QListView*>()->setFocus();
    press(Qt::Key_Home);
    press(Qt::Key_Return);
  });
  press(Qt::Key_F, Qt::ControlModifier);
  press(Qt::Key_F3);
  EXPECT_EQ(stored("RELAYMAP", kNewest, 5).integer("TIMEZONE", -1), 0);
  takeQueue();
  QWidget* zone = form->pages().field("TIMEZONE").widget;
  for (const Qt::Key leaves : {Qt::Key_Return, Qt::Key_Escape}) {
    // A double click opens the list too. Whether it is left with a choice or without, the 9 has to
    // replace the text of the field and not be added to it.
    withDialog([leaves](QDialog&) { press(leaves); });
    QTest::mouseDClick(zone, Qt::LeftButton, {}, {5, 5});
    QTest::mouseRelease(zone, Qt::LeftButton);
    type("9");
    EXPECT_EQ(form->pages().number("TIMEZONE"), 9);
  }

  TZeltForm* zones = open("TE_TimeZonesFrm");
  zones->FindRecord(kNewest, 9);
  withDialog([](QDialog&) { press(Qt::Key_Return); });
  press(Qt::Key_D, Qt::ControlModifier);  // offers the first to the last in use
  EXPECT_THAT(takeQueue(), testing::SizeIs(3));

  // Whatever leaves a changed record asks once.
  typeInto(zones, "DESCRIPTION", "Night");
  // With the focus in the number, Ctrl+F looks for a zone to go to, and Return takes the first
  // one, 0. The change is asked about before that and must not be asked about again when the form
  // moves.
  zones->keyEdit("DEVICENO")->setFocus();
  boxes.answers = {QMessageBox::No};
  withDialog([](QDialog&) { press(Qt::Key_Return); });
  press(Qt::Key_F, Qt::ControlModifier);
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Record has Changed\nDo you want to Save"));
  EXPECT_EQ(zones->keyEdit("DROVANTEERNO")->number(), kNewest);
  EXPECT_EQ(zones->keyEdit("DEVICENO")->number(), 0);
  EXPECT_FALSE(zones->isNew());
}

TEST_F(EditorsTest, RowsOfAnotherSystemAreRefused) {
  add("RELAYMAP", kV8, 5, {{"TIMEZONE", 3}});
  // The rows of system 2 are there to be hit by End in each list that is searched below: relays,
  // panels and time zones.
  add("RELAYMAP", kV8, 6, {{"SYSTEMNO", 2}});
  add("TIMEZONE", kV8, 4, {{"SYSTEMNO", 2}});
  database.insert("DROVA", {{"SYSTEMNO", 2}, {"DROVANTEERNO", kNewest}});
  const std::pair<const char*, const char*> searches[] = {{"TE_MapRelaysFrm", "DEVICENO"},
                                                          {"TE_MapRelaysFrm", "DROVANTEERNO"},
                                                          {"TE_MapRelaysFrm", "TIMEZONE"},
                                                          {"TE_TimersFrm", "DROVANTEERNO"}};
  for (const auto& [editor, column] : searches) {
    TZeltForm* form = open(editor);
    const QString shown = form->windowTitle();
    form->findChild<TVEdit*>(column)->setFocus();
    withDialog([](QDialog& dialog) {
      QCheckBox* bySystem = dialog.findChild<QCheckBox*>();
      // Lifts the limit to the current system, so that the other system's rows are listed.
      bySystem->click();
      dialog.findChild<QAbstractItemView*>()->setFocus();
      press(Qt::Key_End);
      dialog.accept();
    });
    press(Qt::Key_F, Qt::ControlModifier);
    EXPECT_THAT(
        boxes.takeTexts(),
        ElementsAre("This record belongs to system 2.\nOnly records of the current system, 1, can be used here."))
        << column;
    // The refusal has to leave the form on its record and unmodified, also where the search was
    // for a value such as TIMEZONE.
    EXPECT_EQ(form->windowTitle(), shown);
    EXPECT_FALSE(form->IsModified());
  }
}

TEST_F(EditorsTest, ARecordDeletedElsewhereComesBackOnlyWhenWanted) {
  add("RELAYMAP", kV8, 5);
  TZeltForm* form = open("TE_MapRelaysFrm");
  typeInto(form, "DESCRIPTION", "Gate");
  database.remove("RELAYMAP", {1, kV8, 5});
  // With No the relay stays deleted and nothing is sent. With Yes it is inserted again, with the
  // name that was typed.
  boxes.answers = {QMessageBox::No, QMessageBox::Yes};
  press(Qt::Key_F3);
  EXPECT_FALSE(database.exists("RELAYMAP", {1, kV8, 5}));
  EXPECT_THAT(takeQueue(), IsEmpty());
  press(Qt::Key_F3);
  EXPECT_EQ(stored("RELAYMAP", kV8, 5).text("DESCRIPTION"), "Gate");
}

TEST_F(EditorsTest, NoOtherRecordTakesThePlaceOfOneDeletedElsewhere) {
  add("RELAYMAP", kV8, 5);
  add("RELAYMAP", kV8, 6, {{"DESCRIPTION", "Gate"}});
  TZeltForm* form = open("TE_MapRelaysFrm");
  database.remove("RELAYMAP", {1, kV8, 5});
  workspace.data.refresh.Send();
  QApplication::processEvents();
  // Relay 6 is there and could be shown, but the form stays on 5 and says that it is deleted.
  EXPECT_THAT(form->windowTitle().toStdString(), testing::HasSubstr("No. 5 - DELETED"));
  typeInto(form, "DESCRIPTION", "Yard");
  // The No drops "Yard", and Escape leaves the list without a choice. The form must still not slip
  // to relay 6, where the F5 below would delete the wrong record.
  boxes.answers = {QMessageBox::No};
  withDialog([](QDialog&) { press(Qt::Key_Escape); });
  press(Qt::Key_F, Qt::ControlModifier);
  EXPECT_TRUE(comesTrue([form] { return form->windowTitle().endsWith("DELETED"); }));
  boxes.answers = {QMessageBox::Yes};
  press(Qt::Key_F5);
  // The shown relay had already gone, so the Yes deletes nothing, and the form only now turns to
  // relay 6.
  EXPECT_EQ(stored("RELAYMAP", kV8, 6).text("DESCRIPTION"), "Gate");
  EXPECT_EQ(form->pages().text("DESCRIPTION"), "Gate");

  for (const int event : {4, 6}) add("EVNTDSC", kV8, event, {{"DESCRIPTION", "Bell"}});
  workspace.open("TInstaller_Events");
  database.remove("EVNTDSC", {1, kV8, 4});
  workspace.data.refresh.Send();
  QApplication::processEvents();
  // The same for event names: the Yes is meant for 4, which has gone, and 6 has to stay.
  boxes.answers = {QMessageBox::Yes};
  press(Qt::Key_F5);
  EXPECT_TRUE(database.exists("EVNTDSC", {1, kV8, 6}));
}

TEST_F(EditorsTest, SearchFollowsTheReferenceEditEnteredLast) {
  add("RELAYMAP", kV8, 5);
  add("TIMEZONE", kV8, 3, {{"DESCRIPTION", "Night"}});
  add("RELAYMAP", kNewest, 6);
  TZeltForm* form = open("TE_MapRelaysFrm");
  // The typed 1 also puts the focus here, which is why Ctrl+F lists time zones and not relays.
  // "ni" finds Night, and its number replaces the 1.
  typeInto(form, "TIMEZONE", "1");
  withDialog([](QDialog& dialog) {
    EXPECT_EQ(dialog.windowTitle(), "Time Zone List");
    type("ni");
    press(Qt::Key_Return);
  });
  press(Qt::Key_F, Qt::ControlModifier);
  EXPECT_EQ(form->pages().number("TIMEZONE"), 3);

  form->keyEdit("DROVANTEERNO")->setFocus();
  // Going to another panel leaves the changed relay 5, so the form asks first. The No drops the
  // time zone that was just picked.
  boxes.answers = {QMessageBox::No};
  withDialog([](QDialog& dialog) {
    EXPECT_EQ(dialog.windowTitle(), "Drovanteer List");
    type("off");
    press(Qt::Key_Return);
  });
  press(Qt::Key_F, Qt::ControlModifier);
  EXPECT_EQ(form->windowTitle(), "Map Relays : Drova 2 (Offices) , No. 6");

  // An event flag of another panel is for a record there.
  add("EVNTDSC", kV8, 9, {{"DESCRIPTION", "Fan"}});
  // The empty text puts the focus here without leaving a number. The second box of the dialog lets
  // in the flags of other panels. Flag 9 is one of panel 1, so the form moves to relay 5 there and
  // puts the 9 into that one.
  typeInto(form, "MAPTOEVENTFLAGNO", "");
  withDialog([](QDialog& dialog) {
    dialog.findChildren<QCheckBox*>()[1]->click();
    dialog.findChildren<QLineEdit*>()[0]->setFocus();
    type("fan");
    press(Qt::Key_Return);
  });
  press(Qt::Key_F, Qt::ControlModifier);
  EXPECT_EQ(form->windowTitle(), "Map Relays : Drova 1 (Vaults) , No. 5");
  EXPECT_EQ(form->pages().number("MAPTOEVENTFLAGNO"), 9);
}

TEST_F(EditorsTest, AnEventFlagWithoutDescriptionIsOffered) {
  add("RELAYMAP", kNewest, 5);
  TZeltForm* form = open("TE_MapRelaysFrm");
  // Leaving a flag that has no description opens the window for its name. It isn't modal and takes
  // the focus from the relays, so what is typed next goes there.
  typeInto(form, "MAPTOEVENTFLAGNO", "33");
  press(Qt::Key_Tab);
  EXPECT_TRUE(comesTrue([&] { return QApplication::activeModalWidget() == nullptr; }));
  EXPECT_TRUE(
      comesTrue([&] { return QApplication::focusWidget() && !form->isAncestorOf(QApplication::focusWidget()); }));
  add("EVNTDSC", kNewest, 33, {{"DESCRIPTION", "Event 33"}});  // as a save of the relay does meanwhile
  type("Siren");
  press(Qt::Key_F3);
  EXPECT_EQ(stored("EVNTDSC", kNewest, 33).text("DESCRIPTION"), "Siren");
  EXPECT_THAT(takeQueue(), ElementsAre("1 70 2.33-33"));

  // The box that is clicked to leave the number is ticked, though a finger takes its time.
  const QWidget* names = workspace.find("TInstaller_Events");
  form->activateWindow();
  typeInto(form, "MAPTOEVENTFLAGNO", "34");
  auto* box = form->pages().control<QCheckBox>("RELAYINVERTED");
  QWindow* window = form->window()->windowHandle();
  // The click is sent to the whole window, as a mouse would do, 8 pixels into the box, where its
  // tick is. The 50 ms between press and release are time in which the window for flag 34 could
  // open and take the release away.
  const QPoint onBox = box->mapTo(form->window(), QPoint(8, box->height() / 2));
  QTest::mousePress(window, Qt::LeftButton, {}, onBox);
  QTest::qWait(50);
  QTest::mouseRelease(window, Qt::LeftButton, {}, onBox);
  EXPECT_TRUE(box->isChecked());
  // A window other than the one for flag 33 comes up, and nobody has typed into it, so it may be
  // closed without a question.
  EXPECT_TRUE(comesTrue([&] { return workspace.find("TInstaller_Events") != names; }));
  EXPECT_TRUE(dynamic_cast<UnsavedWork*>(workspace.find("TInstaller_Events"))->mayClose());
  EXPECT_THAT(boxes.takeTexts(), IsEmpty());
}

// --- areas and inputs

TEST_F(EditorsTest, TheGlobalAreaIsABitOfThePanelLink) {
  // Area n is bit n - 1 of this mask: 1 is area 1 alone, and ticking area 3 makes it 1 + 4 = 5.
  // The save then sends the area and, as type 52, its bit of the link.
  database.insert("PANELLNK", {{"SYSTEMNO", 1}, {"DROVANTEERNO", kV8}, {"GLOBALAREAS", 1}});
  add("AREA", kV8, 3);
  add("AREA", kNewest, 40);
  TZeltForm* form = open("TE_AreaFrm");
  const auto areas = [&] { return database.find("PANELLNK", {1, kV8})->integer("GLOBALAREAS"); };
  QWidget* box = form->pages().field("_GLOBALAREA").widget;
  QTest::mouseClick(box, Qt::LeftButton, {}, {8, box->height() / 2});
  press(Qt::Key_F3);
  EXPECT_EQ(areas(), 5);
  EXPECT_THAT(takeQueue(), ElementsAre("1 1 1.3-3", "1 52 1.3-3"));
  // The upload takes the bit of area 3 away. The next save didn't touch the box, so it must not
  // write the 5 back, and it sends the area alone.
  database.update("PANELLNK", {1, kV8}, {{"GLOBALAREAS", 1}});  // by an upload
  press(Qt::Key_F3);
  EXPECT_EQ(areas(), 1);
  EXPECT_THAT(takeQueue(), ElementsAre("1 1 1.3-3"));
  boxes.answers = {QMessageBox::Yes};
  press(Qt::Key_F5);
  EXPECT_EQ(areas(), 1);
  form->FindRecord(kV8, 1);
  EXPECT_EQ(form->pages().number("_GLOBALAREA"), 1);
  // Area 2 has no row yet, but the box still has to show its own bit and not that of area 1.
  enter(form, "DEVICENO", "2");
  EXPECT_EQ(form->pages().number("_GLOBALAREA"), 0);
  // The mask is of no use to area 40 of the newest panel, so the box can't be ticked there.
  form->FindRecord(kNewest, 40);
  EXPECT_FALSE(box->isEnabled());
}

TEST_F(EditorsTest, ANameIsTurnedIntoTheWordsOfOlderPanels) {
  add("INPUTS", kV8, 1, {{"TYPEDESC", 2}});
  // The number of the built-in word is looked up by its text, so that the test doesn't depend on
  // it.
  const int door = database.select("BASEWRD", R"(SELECT "DEVICENO" FROM "BASEWRD" WHERE "DESCRIPTION" = 'Door')")
                       .front()
                       .integer("DEVICENO");
  database.update("DROVA", {1, kV8}, {{"MODE", 1}, {"UNSEEN", unseenAtFirst()}});
  TZeltForm* form = open("TEd_InputFrm");
  typeInto(form, "DESCRIPTION", "xyzzy door 3");
  // The panel has no word "xyzzy", so a dialog has to agree to a new one. It warns about the
  // panel's own words because the panel counts here as not yet uploaded.
  withDialog([](QDialog& dialog) {
    EXPECT_EQ(dialog.windowTitle(), "Words Not Found");
    EXPECT_TRUE(dialog.findChild<QLabel*>()->text().contains("New ones may replace its own"));
    dialog.accept();
  });
  press(Qt::Key_F3);
  const Row row = stored("INPUTS", kV8, 1);
  // The three parts go to three columns: the new word 900 to A1, the built-in one to A2 and the
  // number 3 to B2. The name is then put together from them again, which gives "Door" its capital
  // letter.
  EXPECT_EQ(row.integer("TEXTWORDSA1"), 900);
  EXPECT_EQ(row.integer("TEXTWORDSA2"), door);
  EXPECT_EQ(row.integer("TEXTWORDSB2"), 3);
  EXPECT_EQ(row.text("DESCRIPTION"), "xyzzy Door 3");
  EXPECT_EQ(stored("TXTWRD", kV8, 900).text("DESCRIPTION"), "xyzzy");

  // The name follows the words, also when the operator turns to another page behind them.
  typeInto(form, "TEXTWORDSA1", QString::number(door));
  // The page is turned while the word edit still has the focus, so leaving it in this way has to
  // update the name as well.
  form->pages().setCurrentIndex(1);
  QApplication::processEvents();
  press(Qt::Key_F3);
  EXPECT_EQ(stored("INPUTS", kV8, 1).text("DESCRIPTION"), "Door Door 3");
  // 0 means no word. Both parts go from the name, and the column is emptied instead of keeping a
  // 0.
  for (const char* column : {"TEXTWORDSA1", "TEXTWORDSB2"}) typeInto(form, column, "0");
  press(Qt::Key_F3);
  EXPECT_EQ(stored("INPUTS", kV8, 1).text("DESCRIPTION"), "Door");
  EXPECT_TRUE(stored("INPUTS", kV8, 1).isNothing("TEXTWORDSA1"));
}

TEST_F(EditorsTest, ANewRecordsNameIsMadeOfTheWordsOfThePanelThatItMovesTo) {
  constexpr int kOtherV8 = 4;
  addPanel(kOtherV8, 1);
  add("TXTWRD", kV8, 900, {{"DESCRIPTION", "Xyzzy"}});
  // On this panel 900 is another word and "Xyzzy" is 901. If the 900 were carried over, the area
  // would be called "Plugh" there.
  add("TXTWRD", kOtherV8, 900, {{"DESCRIPTION", "Plugh"}});
  add("TXTWRD", kOtherV8, 901, {{"DESCRIPTION", "Xyzzy"}});
  TZeltForm* form = open("TE_AreaFrm");
  enter(form, "DESCRIPTION", "xyzzy");
  EXPECT_EQ(form->pages().number("TEXTWORD"), 900);
  enter(form, "DROVANTEERNO", QString::number(kOtherV8));
  press(Qt::Key_F3);
  EXPECT_EQ(stored("AREA", kOtherV8, 1).integer("TEXTWORD"), 901);
}

TEST_F(EditorsTest, ANameFollowsThePanelsOwnWords) {
  add("TXTWRD", kV8, 900, {{"DESCRIPTION", "Vault"}});
  add("AREA", kV8, 3, {{"TEXTWORD", 900}, {"DESCRIPTION", "Vault"}});
  add("INPUTS", kV8, 7, {{"TEXTWORDSA2", 900}, {"TEXTWORDSB2", 4}, {"TEXTWORDSB3", 0}, {"DESCRIPTION", "Vault 4"}});
  add("INPUTS", kV8, 8, {{"TEXTWORDSA1", 901}, {"DESCRIPTION", "Hall"}});
  TZeltForm* areas = open("TE_AreaFrm");
  TZeltForm* words = open("TE_UTextWordFrm");
  // Renaming word 900 has to rewrite the stored names of the records that use it: area 3 and input
  // 7, where the 4 from TEXTWORDSB2 still follows the word. Input 8 uses 901 and keeps its name.
  enter(words, "DESCRIPTION", "Xyzzy");
  press(Qt::Key_F3);
  EXPECT_EQ(areas->pages().text("DESCRIPTION"), "Xyzzy");
  EXPECT_FALSE(areas->IsModified());
  EXPECT_EQ(stored("AREA", kV8, 3).text("DESCRIPTION"), "Xyzzy");
  EXPECT_EQ(stored("INPUTS", kV8, 7).text("DESCRIPTION"), "Xyzzy 4") << "an alarm would name the old place";
  EXPECT_EQ(stored("INPUTS", kV8, 8).text("DESCRIPTION"), "Hall");

  database.update("TXTWRD", {1, kV8, 900}, {{"DESCRIPTION", "Plugh"}});  // by an upload
  // Going to the record makes the name from the word as it is now. That must not count as a change
  // by the operator, yet the next save stores it.
  areas->FindRecord(kV8, 3);
  EXPECT_EQ(areas->pages().text("DESCRIPTION"), "Plugh");
  EXPECT_FALSE(areas->IsModified());
  // Calls the command directly, because the editor of the words was opened last and would get the
  // key.
  areas->run(EditorCommand::Save);
  EXPECT_EQ(stored("AREA", kV8, 3).text("DESCRIPTION"), "Plugh");
}

TEST_F(EditorsTest, AnInputThatBeginsToReportToAnAlarmGroupGetsTheFirst) {
  add("INPUTS", kV8, 1, {{"TYPEDESC", 2}, {"ALARMGROUP", 0}});  // as panels send it
  TZeltForm* form = open("TEd_InputFrm");
  // With type 6 the input reports to an alarm group. The 0 that the panel sent would be none, so
  // group 1 is filled in.
  form->pages().setValue("TYPEDESC", 6);
  EXPECT_EQ(form->pages().number("ALARMGROUP"), 1);
}

TEST_F(EditorsTest, ANewInputReportsWhatItsTypeSaysUntilTheInstallerChooses) {
  constexpr int kSecure = 2, kHoldup = 8, kFire = 14;
  constexpr int kSmoke = 6, kBurglary = 24, kFireAlarm = 5, kHoldupAlarm = 34;
  TZeltForm* form = open("TEd_InputFrm");
  // As long as the input is new and nobody has chosen a contact number, each type brings its own:
  // 34, 24 and 5 for the three that follow.
  const auto contactWith = [form](int type) {
    form->pages().setValue("TYPEDESC", type);
    return form->pages().number("CONTACTID");
  };
  EXPECT_EQ(contactWith(kHoldup), kHoldupAlarm);
  EXPECT_EQ(contactWith(kSecure), kBurglary);
  EXPECT_EQ(contactWith(kFire), kFireAlarm);
  press(Qt::Key_F3);
  EXPECT_EQ(stored("INPUTS", kV8, 1).integer("CONTACTID"), kFireAlarm);
  EXPECT_EQ(contactWith(kSecure), kFireAlarm) << "a stored one is the installer's";
  press(Qt::Key_F3);
  form->New1Click(kV8);
  // The contact number is chosen before the type this time, so the type has to leave the 6 alone,
  // and so does the change of the number below.
  form->pages().setValue("CONTACTID", kSmoke);
  EXPECT_EQ(contactWith(kFire), kSmoke);
  enter(form, "DEVICENO", "8");
  EXPECT_EQ(form->pages().number("CONTACTID"), kSmoke);
  press(Qt::Key_F3);

  form->New1Click(kV8);
  EXPECT_EQ(contactWith(kHoldup), kHoldupAlarm);
  // A contact number that came with the type also has to survive a new number and then a new
  // panel.
  for (const auto& [key, number] : {std::pair("DEVICENO", 9), {"DROVANTEERNO", kNewest}}) {
    enter(form, key, QString::number(number));
    EXPECT_EQ(form->pages().number("CONTACTID"), kHoldupAlarm) << key;
  }
}

TEST_F(EditorsTest, AnInputThatReportsToNoAlarmGroupIsInAnArea) {
  add("AREA", kNewest, 1);
  // The two columns count differently: AREA is a mask in which area 1 is 1, AREAV10 is the number
  // of the area. So 1 is expected for both, but a second tick on the V8 panel makes it 0b11.
  for (const auto& [panel, area] : {std::pair(kV8, "AREA"), std::pair(kNewest, "AREAV10")}) {
    add("INPUTS", panel, 1, {{"TYPEDESC", 6}, {"ALARMGROUP", 1}});
    auto* form = open("TEd_InputFrm");
    form->FindRecord(panel, 1);
    form->pages().setValue("TYPEDESC", 2);
    EXPECT_EQ(form->pages().values().integer(area), 1) << area;
    if (panel == kV8) form->pages().control<TAreasPanel>(area)->box(1)->click();
    press(Qt::Key_F3);
    EXPECT_EQ(stored("INPUTS", panel, 1).integer(area), panel == kV8 ? 0b11 : 1) << area;
    form->New1Click(panel);
    EXPECT_EQ(form->pages().values().integer(area), 1) << area;
    // 0 takes the input out of its area, which brings up the question. The No keeps input 2 from
    // being stored.
    form->pages().setValues({{area, 0}});
    boxes.answers = {QMessageBox::No};
    press(Qt::Key_F3);
    EXPECT_THAT(boxes.takeTexts().join("").toStdString(), testing::HasSubstr("in no area"));
    EXPECT_FALSE(database.exists("INPUTS", {1, panel, 2}));
    // Takes the editor away together with its unsaved input 2, so that the next round starts with
    // a fresh one.
    delete form;
  }
}

// --- records with rows of their own

TEST_F(EditorsTest, RowsOfARecordAreStoredAndDeletedWithIt) {
  add("RAS", kNewest, 5, {{"DESCRIPTION", "Lobby"}});
  add("DOOR", kNewest, 20, {{"DESCRIPTION", "Back entrance"}});
  add("DOOR", kNewest, 90, {{"DESCRIPTION", "Garage"}});
  add("TIMEZONE", kNewest, 3, {{"DESCRIPTION", "Night"}});
  add("DOORGRP", kNewest, 2, {{"DESCRIPTION", "Cleaners"}});
  // Makes a row of door group 2. SUBDEVNO holds stations, such as 5, and doors, such as 20, alike.
  const auto row = [&](int door, int zone) {
    return Row{{"SYSTEMNO", 1}, {"DROVANTEERNO", kNewest}, {"DEVICENO", 2}, {"SUBDEVNO", door}, {"TIMEZONE", zone}};
  };
  database.insert("DOORGRPI", row(5, 1));
  database.insert("DOORGRPI", row(20, 0));
  // Hides the fixture's stored() in this test. A row reads as group:number zone, for example "2:20
  // 3".
  const auto stored = [&] {
    QStringList rows;
    for (const Row& item : database.rows("DOORGRPI", {1, kNewest}))
      rows +=
          QString("%1:%2 %3").arg(item.integer("DEVICENO")).arg(item.integer("SUBDEVNO")).arg(item.text("TIMEZONE"));
    return rows;
  };

  TZeltForm* form = open(*workspace.windows.find("TInstall_DoorGroup")->editor);
  EXPECT_EQ(form->windowTitle(), "Door Groups");
  // Tab goes from the description through the doors; the last row is for the next one.
  const auto goTo = [&](int tabs) {
    // Each row has two stops, its number and its time zone. From the description 1 Tab leads to
    // the first number, 3 to the second number and 4 to the time zone of the second row.
    form->pages().field("DESCRIPTION").widget->setFocus();
    for (int i = 0; i < tabs; ++i) press(Qt::Key_Tab);
  };
  goTo(4);
  // This 3 is the time zone of door 20. The next Tab leads into the empty last row, where 90 and 3
  // make a new one.
  type("3");
  press(Qt::Key_Tab);
  type("90");
  press(Qt::Key_Tab);
  type("3");
  // Meanwhile an upload changes a row that the operator didn't touch.
  database.upsert("DOORGRPI", row(5, 7));
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(), IsEmpty());
  EXPECT_THAT(stored(), ElementsAre("2:5 7", "2:20 3", "2:90 3"));
  EXPECT_THAT(takeQueue(), ElementsAre("1 69 2.2-2"));
  EXPECT_FALSE(form->IsModified());
  picture(form, "Detail");

  // And one that he did.
  goTo(4);
  type("1");
  // The row had 3 and the operator has typed 1. With 7 stored from elsewhere the save asks and,
  // without an answer, is dropped. With 1 stored both sides agree and no box comes. The check
  // compares the count with a bool, so it means one box or none.
  for (const int zone : {7, 1}) {
    database.upsert("DOORGRPI", row(20, zone));
    press(Qt::Key_F3);
    EXPECT_EQ(boxes.takeTexts().size(), zone == 7);
  }
  EXPECT_THAT(stored(), ElementsAre("2:5 7", "2:20 1", "2:90 3"));
  takeQueue();

  goTo(3);
  // Turns door 20 into a second 5, which is refused. Emptying the number then takes the row away
  // with the next save.
  type("5");
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("There is already a row with this number."));
  EXPECT_THAT(takeQueue(), IsEmpty());
  press(Qt::Key_Delete);
  press(Qt::Key_F3);
  EXPECT_THAT(stored(), ElementsAre("2:5 7", "2:90 3"));

  // The form has no changes of its own now, so a row that comes by an upload has to appear in it
  // without being asked for.
  database.upsert("DOORGRPI", row(17, 0));
  workspace.data.refresh.Send();
  EXPECT_TRUE(comesTrue([&] { return form->pages().values().value("_DOORGRPI").toList().size() == 3; }));

  goTo(1);
  // A new group starts without the rows of the one shown before. F4 gives it up, and then a free
  // number is typed instead.
  press(Qt::Key_F2);
  EXPECT_TRUE(form->pages().values().value("_DOORGRPI").toList().isEmpty());
  press(Qt::Key_F4);
  typeInto(form, "DEVICENO", "7");
  press(Qt::Key_Tab);
  EXPECT_TRUE(comesTrue([&] { return form->isNew(); }));
  EXPECT_THAT(boxes.takeTexts(), IsEmpty());
  // Shift and Down select the first two entries of the list, station 5 and door 20. Assign adds
  // both at once, with time zone 0.
  withDialog([](QDialog& dialog) {
    press(Qt::Key_Down, Qt::ShiftModifier);
    press(Qt::Key_Return);
    EXPECT_FALSE(dialog.isVisible());
  });
  const auto click = [&](const QString& text) { findButton(form, text)->click(); };
  click("Assign");
  press(Qt::Key_F3);
  EXPECT_THAT(stored(), ElementsAre("2:5 7", "2:17 0", "2:90 3", "7:5 0", "7:20 0"));
  // Remove takes the row that has the focus, here station 5, and F3 stores that.
  goTo(1);
  click("Remove");
  press(Qt::Key_F3);
  EXPECT_THAT(stored(), ElementsAre("2:5 7", "2:17 0", "2:90 3", "7:20 0"));

  boxes.answers = {QMessageBox::Yes};
  // Deletes group 7 together with its remaining row. The rows of group 2, one of the same panel,
  // have to stay.
  press(Qt::Key_F5);
  EXPECT_THAT(stored(), ElementsAre("2:5 7", "2:17 0", "2:90 3"));
}

// --- records of a panel's device

const EditorSpec kControllerMacros{
    .caption = "Controller Macro Logic",
    .recordType = RecordType::ControllerMacro,
    .list = &TMcrDrCtrlrSrchlst,
    .masterLabel = "Controller No",
    .master = {VFT_DOORCONTROLLER, VFT_DOORCONTROLLER_V10},
    .numberLabel = "Macro No",
    .number = VFT_DOORCTRL_MACRONO,
    .pages = {{"", {{"", {fields::number("DURATION", "Duration", VFT_MACROLOGIC_DURATION)}}}}},
};

// The parts are system, panel, controller and macro. New counts within the controller: after the
// stored macro 1 comes 2, and when the new record moves to controller 4, which has none, the
// number is 1 again.
TEST_F(EditorsTest, RecordsOfADeviceHaveFourPartsToTheirKey) {
  TZeltForm* form = open(kControllerMacros);
  EXPECT_EQ(form->keyEdit("DEVICENO")->text(), "1");
  typeInto(form, "DURATION", "30");
  press(Qt::Key_F3);
  press(Qt::Key_F2);
  EXPECT_EQ(form->keyEdit("SUBDEVICENO")->text(), "2");
  // The controller is checked against a range of its own. Nothing is stored for 13, as the list of
  // changes below shows.
  typeInto(form, "DEVICENO", "13");
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Door Controller No. out of Range.\nAllowed Range 1 to 12 : 13"));
  typeInto(form, "DEVICENO", "4");
  press(Qt::Key_Tab);
  EXPECT_TRUE(comesTrue([&] { return form->keyEdit("SUBDEVICENO")->text() == "1"; }));
  press(Qt::Key_F3);
  EXPECT_TRUE(database.exists("CONTRLRM", {1, kV8, 4, 1}));
  EXPECT_EQ(form->windowTitle(), "Controller Macro Logic : Drova 1 (Vaults) , No. 4");
  EXPECT_THAT(workspace.changes, ElementsAre("1.1.34", "1.4.34"));
  const Rows queue = database.rows("CMDQUE", {1});
  // The macro number alone would be ambiguous, as controllers 1 and 4 both have a macro 1, so the
  // command has to name the controller as well.
  EXPECT_EQ(queue.back().integer("MASTERDEVNO"), 4);
  EXPECT_EQ(queue.back().integer("DEVSTRTNO"), 1);
  // F6 goes back to the first record, the macro of controller 1, whose 30 must not have been
  // touched by the later saves.
  press(Qt::Key_F6);
  EXPECT_EQ(form->pages().number("DURATION"), 30);
}

}  // namespace
