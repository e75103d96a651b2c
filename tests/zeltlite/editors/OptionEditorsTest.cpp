/*
 * Tests the forms that show one record at a time, where the other editor test uses a grid. A test
 * prepares rows with give() or add(), types into a form, runs a command, and compares what the
 * operator was told, what is stored and what was queued for the panel. Answers go into
 * boxes.answers before the command, in the order in which the questions will come. Several forms
 * write different columns of the same SYSOPT row, so many checks are about columns that a form
 * must leave alone.
 */
#include <QCheckBox>
#include <QComboBox>
#include <QTemporaryDir>
#include <QToolButton>

#include "core/records/UnseenRecords.h"
#include "core/site/queue/UploadMarks.h"
#include "core/work/transfers/Transfers.h"
#include "machine/files/Folders.h"
#include "zeltlite/editors/EditorsFixture.h"

// The rules of the editors for what a panel has once, and of regions, departments and automation zones.
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// Adds a panel of the third kind to the fixture. In messages and queue entries kV8 is number 1,
// kNewest 2 and kBefore06 3.
struct OptionEditorsTest : EditorsTest {
  OptionEditorsTest() { addPanel(kBefore06, 0); }

  // Stores a row whose key is just system and panel, for tables that a panel has once. Rows with a
  // number of their own go through add().
  void give(const QString& table, int panel, Row row) {
    database.upsert(table, row.set("SYSTEMNO", 1).set("DROVANTEERNO", panel));
  }
  // A row that doesn't exist comes back empty, so isEmpty() on the result tells whether something
  // was stored.
  Row of(const QString& table, int panel) { return database.find(table, {1, panel}).value_or(Row()); }

  // What the operator was told.
  QString run(TZeltForm* form, EditorCommand command) {
    // The result holds everything said since the boxes were last taken, so a message caused by
    // typing before the command is in it too.
    form->run(command);
    return told();
  }
  QString save(TZeltForm* form) { return run(form, EditorCommand::Save); }
  // Several boxes become one string with '|' between them, and an empty string means that nobody
  // was asked or told anything.
  QString told() { return boxes.takeTexts().join('|'); }

  // The queue entry for a record that a panel has once: request, record type, panel, and 1-1 as
  // its range of numbers.
  static QString download(RecordType type, int panel) {
    return QString("%1 %2 %3.1-1").arg(int(RequestType::Download)).arg(int(type)).arg(panel);
  }
  static bool isEnabled(TZeltForm* form, const QString& column) {
    return form->pages().field(column).widget->isEnabled();
  }
  static void choose(TZeltForm* form, const QString& column, const QString& item) {
    form->pages().control<QComboBox>(column)->setCurrentText(item);
  }
};

TEST_F(OptionEditorsTest, OpeningTheSystemOptionsFillsInMissingRowsAndQueuesNothing) {
  // One panel has options of its own, the other two have no row. Opening the form must make rows
  // for those two and leave FLAGS at 1 here.
  give("SYSOPT", kBefore06, {{"FLAGS", 1}});
  TZeltForm* form = open("TE_SystemOptionFrm");
  EXPECT_FALSE(form->pages().control<TVEdit>("RELAYCONTROLLER")->canPick()) << "it isn't the number of a relay";
  // The defaults depend on the model: 552 is 0x228 and 568 is 0x238, so they differ in bit 4.
  EXPECT_EQ(of("SYSOPT", kV8).integer("FLAGS"), 552);
  EXPECT_EQ(of("SYSOPT", kNewest).integer("FLAGS"), 568);
  EXPECT_EQ(of("SYSOPT", kNewest).integer("FILMOUT"), 1100);
  EXPECT_EQ(of("SYSOPT", kBefore06).integer("FLAGS"), 1);
  EXPECT_THAT(takeQueue(), IsEmpty());
}

TEST_F(OptionEditorsTest, EachModelHasItsOwnSystemFlags) {
  TZeltForm* form = open("TE_SystemOptionFrm");
  const auto bits = [](std::initializer_list<int> all) {
    int word = 0;
    for (int bit : all) word |= 1 << bit;
    return word;
  };
  // Each panel is paired with the bits its form offers no box for. With every box ticked the other
  // bits of the 24 must be set: for kNewest bits 8 and 14 make 0x4100, which leaves 0xFFBEFF.
  for (const auto& [panel, lacking] :
       {std::pair(kV8, bits({7, 8, 10, 15, 16})), {kBefore06, bits({7, 8, 10, 14})}, {kNewest, bits({8, 14})}}) {
    form->FindRecord(panel, 0);
    form->pages().setCurrentIndex(1);
    // The click goes 6 pixels from the left edge, onto the box itself, because a widget can be
    // wider than its label and a click in the middle could miss.
    for (QCheckBox* box : form->pages().field("FLAGS").widget->findChildren<QCheckBox*>())
      if (!box->isChecked()) QTest::mouseClick(box, Qt::LeftButton, {}, {6, box->height() / 2});
    EXPECT_EQ(save(form), "");
    EXPECT_EQ(of("SYSOPT", panel).integer("FLAGS"), 0xFFFFFF & ~lacking) << panel;
  }
}

TEST_F(OptionEditorsTest, NewSystemOptionsKeepTheNumberingAndTheFieldsOfOtherEditors) {
  // 0x101 sets bits 0 and 8. New goes back to the defaults, so bit 0 is lost and FILMLOW returns
  // to 800. Bit 8 has no box in this form and CUSTOMRASTEXT belongs to another editor, so both
  // must stay: 568 | 0x100 is 824.
  give("SYSOPT", kNewest, {{"FLAGS", 0x101}, {"FILMLOW", 5}, {"CUSTOMRASTEXT", "Hello"}});
  TZeltForm* form = open("TE_SystemOptionFrm");
  form->FindRecord(kNewest, 0);
  EXPECT_EQ(run(form, EditorCommand::New), "");
  boxes.answers = {QMessageBox::Yes};
  save(form);
  const Row row = of("SYSOPT", kNewest);
  EXPECT_EQ(row.integer("FLAGS"), 568 | 0x100);
  EXPECT_EQ(row.integer("FILMLOW"), 800);
  EXPECT_EQ(row.integer("CARDLEARNRASNO"), 1);
  EXPECT_EQ(row.text("CUSTOMRASTEXT"), "Hello");
  EXPECT_THAT(run(form, EditorCommand::Delete).toStdString(), HasSubstr("can't be deleted"));
  EXPECT_EQ(of("SYSOPT", kNewest), row);
}

TEST_F(OptionEditorsTest, OffsetsAreFoldedIntoWhatThePanelHolds) {
  TZeltForm* form = open("TE_SystemOptionFrm");
  // The value is wrapped into 16 bits with a sign: 40000 - 65536 = -25536, and -40000 + 65536 =
  // 25536. The one value without a positive counterpart, -32768, becomes 0, and so does 32768,
  // which wraps to it. An empty field also counts as 0.
  const std::pair<const char*, int> cases[] = {{"40000", -25536}, {"-40000", 25536}, {"32768", 0},
                                               {"65535", -1},     {"-32768", 0},     {"-32767", -32767},
                                               {"65536", 0},      {"32767", 32767},  {"", 0}};
  for (const auto& [typed, kept] : cases) {
    enter(form, "OFFSETB", typed);
    EXPECT_EQ(save(form), "");
    EXPECT_EQ(of("SYSOPT", kV8).value("OFFSETB"), kept) << typed;
  }
}

TEST_F(OptionEditorsTest, WrongSystemOptionsAreRefusedInTheirOwnWords) {
  TZeltForm* form = open("TE_SystemOptionFrm");
  const std::array<const char*, 3> cases[] = {
      {"OFFSETA", "6o", "Invalid Offset"},
      {"OFFSETA", "-65537", "Invalid Offset - Valid Range: -65536 to 65536"},
      {"FILMLOW", "10000", "Invalid value in \"Film Low\" field"},
      {"NO_PREFIXDIGITS", "5", "Invalid value in \"No.Prefix Digits\" field"},
      {"EVENTTEXT", "1000", "Invalid value in \"Event Text\" field"},
      {"EVENTTEXTDESC", "FRONT DOOR",
       "No more words allowed.\nBetween apostrophes several count as one: 'Paint Store'"}};
  // The message comes as soon as the field is left, without a save. The offset may be typed up to
  // 65536 either way, although what is kept is folded into a smaller range.
  for (const auto& [column, typed, message] : cases) {
    enter(form, column, typed);
    EXPECT_EQ(told(), message);
  }
  // A refusal leaves the cursor and the text in the field, so that one Backspace takes away just
  // the last letter.
  press(Qt::Key_Backspace);  // text is corrected
  EXPECT_EQ(form->pages().text("EVENTTEXTDESC"), "FRONT DOO");
}

TEST_F(OptionEditorsTest, ASiteCodeHasSixDigitsUnlessItCameFromThePanel) {
  give("SYSOPT", kV8, {{"SITECODEB", "12P"}});
  TZeltForm* form = open("TE_SystemOptionFrm");
  enter(form, "SITECODEA", "1234567");
  EXPECT_EQ(save(form), "Site code must be a six digit number (prefill with 0 if necessary).");
  // Characters that aren't digits are dropped and the rest is filled up with zeros: 1-2x3 becomes
  // 123, then 000123. Seven digits are refused, not cut.
  enter(form, "SITECODEA", "1-2x3");
  EXPECT_EQ(form->pages().text("SITECODEA"), "000123");
  EXPECT_EQ(save(form), "");
  EXPECT_EQ(of("SYSOPT", kV8).text("SITECODEA"), "000123");
  // 12P would not pass as typed input, but it was stored before and nobody touched the field, so a
  // save of the other code must neither refuse nor change it.
  EXPECT_EQ(of("SYSOPT", kV8).text("SITECODEB"), "12P");
}

TEST_F(OptionEditorsTest, TheEventTextIsAWordBeforeTheNewestFirmware) {
  add("TXTWRD", kV8, 900, {{"DESCRIPTION", "Sixteen and more"}});
  add("TXTWRD", kV8, 901, {{"DESCRIPTION", "Zzyzx"}});
  give("SYSOPT", kV8, {{"EVENTTEXT", 900}, {"EVENTTEXTDESC", "Stale"}});
  give("SYSOPT", kNewest, {{"EVENTTEXT", 5}, {"EVENTTEXTDESC", "Own text"}});
  TZeltForm* form = open("TE_SystemOptionFrm");
  // On this panel the text follows from word 900, so the stored "Stale" is not shown. The
  // apostrophes mark several words as one entry, and correcting the stale text must not make the
  // form count as modified.
  EXPECT_EQ(form->pages().text("EVENTTEXTDESC"), "'Sixteen and more'");
  EXPECT_FALSE(form->IsModified());
  // Number and text follow each other: a word is found whatever its case, and number 0 empties
  // both fields.
  enter(form, "EVENTTEXTDESC", "zzyzx");
  EXPECT_EQ(form->pages().number("EVENTTEXT"), 901);
  enter(form, "EVENTTEXT", "0");
  EXPECT_EQ(form->pages().text("EVENTTEXT") + form->pages().text("EVENTTEXTDESC"), "");
  EXPECT_EQ(save(form), "");

  form->FindRecord(kNewest, 0);
  EXPECT_EQ(form->pages().text("EVENTTEXTDESC"), "Own text");
  // The newest firmware takes free text, which is cut to 16 characters: "Any words at all" is just
  // that long. The word number 5 left in the row is emptied by the save.
  enter(form, "EVENTTEXTDESC", "Any words at all, really");
  EXPECT_EQ(save(form), "");
  EXPECT_EQ(of("SYSOPT", kNewest).text("EVENTTEXTDESC"), "Any words at all");
  EXPECT_TRUE(of("SYSOPT", kNewest).isNothing("EVENTTEXT"));
}

// An editor that writes into the SYSOPT row, a column it owns there, and the record type that its
// save must queue.
struct SharedField {
  const char* editor;
  const char* column;
  RecordType type;
};
constexpr SharedField kSharedFields[] = {{"TE_CustRasFrm", "CUSTOMRASTEXT", RecordType::CustomRas},
                                         {"TE_NextSrvCallFrm", "DESCRIPTION", RecordType::NextService},
                                         {"TE_AutoResetFrm", "ALARMGROUPRESET", RecordType::AutoReset}};

TEST_F(OptionEditorsTest, AnEditorOfTheSharedRowChangesAndQueuesOnlyItsOwn) {
  give("SYSOPT", kV8,
       {{"FLAGS", 1},
        {"SITECODEA", "123"},
        {"SERVICEDATE", QDate(2030, 1, 2)},
        {"TIMEBEFOREALARMISRESET", 3},
        {"TAG", false}});
  // The 12 typed below is plain text for two of the editors, but an alarm group for the third, so
  // that group has to exist.
  add("ALRMGRP", kV8, 12);
  for (const auto& [editor, column, type] : kSharedFields) {
    SCOPED_TRACE(editor);
    Row before = of("SYSOPT", kV8);
    TZeltForm* form = open(editor);
    enter(form, column, "12");
    EXPECT_EQ(save(form), "");
    const Row after = of("SYSOPT", kV8);
    EXPECT_EQ(after.value(column).toString(), "12");
    // The whole rows are compared, with the one column replaced in the old one. A change to any
    // other column fails here, TAG included.
    EXPECT_TRUE(after == before.set(column, after.value(column)));
    EXPECT_THAT(takeQueue(), ElementsAre(download(type, kV8)));
    // New and Delete would affect columns of the other editors too, so neither is offered.
    EXPECT_FALSE(form->button(EditorCommand::New)->isEnabled() || form->button(EditorCommand::Delete)->isEnabled());
  }
}

TEST_F(OptionEditorsTest, ASharedRowThatIsMadeGetsTheDefaultOptions) {
  for (int panel = 0; const auto& [editor, column, type] : kSharedFields) {
    TZeltForm* form = open(editor);
    // Each editor gets a panel that has no SYSOPT row yet, from 1 to 3. Its save must make a
    // complete row with the defaults of that model, not one with a single column filled.
    form->FindRecord(++panel, 0);
    add("ALRMGRP", panel, 12);
    enter(form, column, "12");
    EXPECT_EQ(save(form), "");
    EXPECT_EQ(of("SYSOPT", panel).integer("FLAGS"), panel == kV8 ? 552 : 568) << editor;
    EXPECT_EQ(of("SYSOPT", panel).integer("FILMLOW"), 800) << editor;
  }
}

TEST_F(OptionEditorsTest, OptionsThatArriveWhileTheCustomTextIsTypedStay) {
  TZeltForm* form = open("TE_CustRasFrm");
  enter(form, "CUSTOMRASTEXT", "a|b");
  EXPECT_THAT(save(form).toStdString(), HasSubstr("Illegal character"));
  enter(form, "CUSTOMRASTEXT", "Welcome");
  // The row appears after the form was opened and filled in. The save has to join its text to that
  // row; defaults written over it would turn FLAGS from 1 into 552.
  give("SYSOPT", kV8, {{"FLAGS", 1}});
  EXPECT_EQ(save(form), "");
  EXPECT_EQ(of("SYSOPT", kV8).integer("FLAGS"), 1);
}

TEST_F(OptionEditorsTest, TheServiceDateIsTodayWhenEmptyAndOneThatAPanelCanHold) {
  give("SYSOPT", kV8, {});
  const QDate today = QDate::currentDate();
  TZeltForm* form = open("TE_NextSrvCallFrm");
  EXPECT_FALSE(form->IsModified());
  EXPECT_EQ(save(form), "");
  // The day was read before the form opened, so "not earlier" also holds when midnight passes
  // during the test.
  EXPECT_GE(of("SYSOPT", kV8).date("SERVICEDATE"), today);
  enter(form, "SERVICEDATE", "1/1/2091");
  EXPECT_EQ(save(form), "Year out of Range.\nAllowed Range 1991 to 2090");
  enter(form, "SERVICEDATE", "");
  EXPECT_EQ(save(form), "Date must be entered");
}

TEST_F(OptionEditorsTest, ABatteryTestAlwaysHasAStartTime) {
  TZeltForm* form = open("TE_BatTstForm");
  EXPECT_FALSE(isEnabled(form, "STARTTIME") || isEnabled(form, "RUNTIME"));
  // Choosing a frequency enables both fields and sets the start to midnight, but gives no run
  // time, so the first save asks for that.
  choose(form, "FREQUENCY", "Every Week");
  EXPECT_EQ(form->pages().value("STARTTIME"), QTime(0, 0));
  EXPECT_EQ(save(form), "Run Time must be entered, with 0 no battery is tested");
  enter(form, "STARTTIME", "");
  EXPECT_EQ(save(form), "Start Time must be entered");
  // The start time was emptied just before. Without a test the field can't be filled in, so the
  // save itself must put midnight back.
  choose(form, "FREQUENCY", "No Test");
  EXPECT_FALSE(isEnabled(form, "STARTTIME") || isEnabled(form, "RUNTIME"));
  EXPECT_EQ(save(form), "");
  EXPECT_EQ(of("BATTST", kV8).time("STARTTIME"), QTime(0, 0));
}

TEST_F(OptionEditorsTest, ThePanelLinkFlagStaysAndAnUnknownFlagOffersItsDescription) {
  give("EVNTFLGS", kV8, {{"PANELLINKFAILEVENT", 9}});
  TZeltForm* form = open("TE_EventFlagsFrm");
  EXPECT_FALSE(isEnabled(form, "AREASEARCHSTARTEVENT"));
  // 0 stands for no flag and opens nothing. 77 has no description yet, so the editor for
  // descriptions opens, though not at once, hence the wait.
  enter(form, "SIRENEVENTFLAG", "0");
  EXPECT_FALSE(workspace.find(workspace.editorOf("EVNTDSC")));
  EXPECT_EQ(save(form), "");
  EXPECT_EQ(of("EVNTFLGS", kV8).integer("PANELLINKFAILEVENT"), 9);
  enter(form, "SIRENEVENTFLAG", "77");
  EXPECT_TRUE(comesTrue([this] { return workspace.find(workspace.editorOf("EVNTDSC")); }));
}

TEST_F(OptionEditorsTest, SettingsThatWereNeverUploadedAreNotEmptiedUnasked) {
  TZeltForm* form = open("TE_TimersFrm");
  withDialog([](QDialog& dialog) { dialog.accept(); });
  EXPECT_EQ(run(form, EditorCommand::Download), "Nothing is transferred: Drovanteer 1 is not in use.");
  // With MODE set the panel is in use, so the first message no longer applies. Now UNSEEN matters:
  // sending timers that were never fetched would empty those in the panel.
  database.update("DROVA", {1, kV8}, {{"MODE", 1}, {"UNSEEN", unseenAtFirst()}});
  withDialog([](QDialog& dialog) { dialog.accept(); });
  boxes.answers = {QMessageBox::No};
  EXPECT_TRUE(run(form, EditorCommand::Download).startsWith("Not all of Drovanteer 1 has been uploaded yet"));
  EXPECT_FALSE(isQueuingTransfer(workspace.data));

  add("AREA", kV8, 3, {{"TAG", false}});  // from an upload of this one, or one that was broken off
  TZeltForm* areas = open("TE_AreaFrm");
  areas->FindRecord(kV8, 1);
  // The stored area 3 doesn't prove that the others were uploaded, so both saving and deleting
  // area 1 must ask.
  boxes.answers = {QMessageBox::No};
  EXPECT_TRUE(save(areas).startsWith("Not all of Drovanteer 1 has been uploaded yet"));
  EXPECT_TRUE(stored("AREA", kV8, 1).isEmpty());
  boxes.answers = {QMessageBox::No};
  EXPECT_TRUE(run(areas, EditorCommand::Delete).startsWith("Not all of Drovanteer 1 has been uploaded yet"));

  enter(form, "SIRENTIME", "5");
  // The No belongs to the first save, which may store and queue nothing. The Yes belongs to the
  // second, and after it the timers are saved without a question.
  boxes.answers = {QMessageBox::No, QMessageBox::Yes};
  EXPECT_TRUE(save(form).contains("has been uploaded yet"));
  EXPECT_TRUE(of("TIMERS", kV8).isEmpty());
  EXPECT_THAT(takeQueue(), IsEmpty());
  save(form);
  EXPECT_THAT(takeQueue(), ElementsAre(download(RecordType::Timers, kV8)));
  enter(form, "SIRENTIME", "6");
  EXPECT_EQ(save(form), "");
  // One Yes covers the record type of this panel, not just the area on the screen, so area 2 is
  // saved unasked.
  boxes.answers = {QMessageBox::Yes};
  EXPECT_TRUE(save(areas).contains("Save anyway?"));
  areas->FindRecord(kV8, 2);
  EXPECT_EQ(save(areas), "");  // the second

  markSeen(database, 1, kV8, RecordType::ClockCorrection);
  form = open("TClockForm");
  enter(form, "CLKCORRECTION", "5");
  EXPECT_EQ(save(form), "") << "the panel was asked, and has none";

  database.update("DROVA", {1, kBefore06}, {{"MODE", 1}, {"UNSEEN", QVariant()}});  // as of a site that was updated
  forgetUsersOfPanels(database);                                                    // after a restore
  form->FindRecord(kBefore06, 0);
  enter(form, "CLKCORRECTION", "5");
  boxes.answers = {QMessageBox::No};
  EXPECT_TRUE(save(form).contains("has been uploaded yet"));
  form->run(EditorCommand::Cancel);

  form = open("TE_SystemOptionFrm");  // which makes a row of defaults
  enter(form, "FILMLOW", "5");
  // The form made the defaults itself, so their row is no sign of an upload. Nor is a transfer
  // that is marked but not finished, so the second save asks again and gets the Yes.
  boxes.answers = {QMessageBox::No, QMessageBox::Yes};
  EXPECT_TRUE(save(form).contains("has been uploaded yet"));
  MarkPendingChanges(database, 1, RecordType::SystemOptions, kV8, 1);  // they are on their way
  EXPECT_TRUE(save(form).contains("has been uploaded yet"));
  enter(form, "FILMLOW", "6");
  EXPECT_EQ(save(form), "");

  form = open("TE_AutoResetFrm");  // two more settings in this row
  enter(form, "TIMEBEFOREALARMISRESET", "5");
  // The Yes given for the system options doesn't cover this editor, although both write the same
  // row. Its two settings share one answer.
  boxes.answers = {QMessageBox::Yes};
  EXPECT_TRUE(save(form).contains("has been uploaded yet"));
  enter(form, "ALARMGROUPRESET", "6");
  EXPECT_EQ(save(form), "");

  database.update("DROVA", {1, kNewest}, {{"MODE", 1}, {"UNSEEN", unseenAtFirst()}});
  form = open("TE_AreaGroupFrm");  // which makes a group of all areas
  enter(form, "DESCRIPTION", "Staff");
  // The group that the form makes on opening doesn't count as uploaded either.
  boxes.answers = {QMessageBox::No, QMessageBox::Yes};
  EXPECT_TRUE(save(form).startsWith("Not all of Drovanteer 2 has been uploaded yet"));
  save(form);
  EXPECT_EQ(stored("AREAGROUP", kNewest, 1).text("DESCRIPTION"), "Staff");
}

TEST_F(OptionEditorsTest, OnlyPrinterOptionsLeftOnAConvertedPanelCanBeDeleted) {
  for (int panel : {kV8, kNewest}) give("ALRMPRN", panel, {{"FLAGS", 1}});
  TZeltForm* form = open("TE_AlarmPrn");
  EXPECT_FALSE(form->button(EditorCommand::Delete)->isEnabled());
  enter(form, "DROVANTEERNO", "3");
  EXPECT_EQ(told(), "A Drovanteer V8 panel number must be entered.");
  // The first record shown is that of the V8 panel, where Delete is disabled. The last is the
  // leftover on the newest panel. Deleting it is a matter of the database alone, so nothing is
  // queued.
  run(form, EditorCommand::Last);
  boxes.answers = {QMessageBox::Yes};
  EXPECT_EQ(run(form, EditorCommand::Delete), "Confirm Delete");
  EXPECT_TRUE(of("ALRMPRN", kNewest).isEmpty());
  EXPECT_THAT(takeQueue(), IsEmpty());
}

TEST_F(OptionEditorsTest, PasswordAttemptsAndTheirBoxesFollowEachOther) {
  give("SECPASAT", kV8, {{"ATTEMPTS", 255}});
  TZeltForm* form = open("TE_SecPasFrm");
  // Puts the number and its two boxes into one string, so that a box that wasn't updated shows up
  // at once.
  const auto shown = [&] {
    const RecordPages& pages = form->pages();
    return pages.text("ATTEMPTS") + (pages.number("_LOCKOUT") ? " lockout" : "") +
           (pages.number("_DISABLELOCKOUT") ? " disabled" : "");
  };
  // 255 ticks Disable Lockout and 0 ticks Lockout, while a number such as 3 clears both. Ticking a
  // box writes its number in turn. Working out the boxes on opening is not a change.
  EXPECT_EQ(shown(), "255 disabled");
  EXPECT_FALSE(form->IsModified());
  click(form, "Lockout");
  EXPECT_EQ(shown(), "0 lockout");
  click(form, "Disable Lockout");
  EXPECT_EQ(shown(), "255 disabled");
  enter(form, "ATTEMPTS", "3");
  EXPECT_EQ(shown(), "3");
  enter(form, "ATTEMPTS", "");
  EXPECT_EQ(save(form), "Attempts must be entered");
  EXPECT_THAT(takeQueue(), IsEmpty());
}

TEST_F(OptionEditorsTest, TheClockCorrectionGoesToAllPanelsThatAreNotRefused) {
  // The months follow the days: SDAY 0 disables the start month, and a chosen day makes it
  // required.
  for (int panel : {kV8, kNewest})
    give("CLOCK", panel, {{"CLKCORRECTION", 1}, {"SDAY", 0}, {"SMONTH", 0}, {"EDAY", 2}, {"EMONTH", 4}});
  TZeltForm* form = open("TClockForm");
  EXPECT_TRUE(!isEnabled(form, "SMONTH") && isEnabled(form, "EMONTH"));
  choose(form, "SDAY", "Second Sunday");
  EXPECT_TRUE(isEnabled(form, "SMONTH"));
  EXPECT_EQ(save(form), "Start Month must be entered");
  choose(form, "SMONTH", "October");
  enter(form, "CLKCORRECTION", "-119");
  click(form, "Create for All Drovanteers in System");
  database.update("DROVA", {1, kBefore06}, {{"MODE", 1}, {"UNSEEN", unseenAtFirst()}});
  // The answers match the three questions in order: replace on panel 1, keep on panel 2, save on
  // panel 3 although it was never fully uploaded.
  boxes.answers = {QMessageBox::Yes, QMessageBox::No, QMessageBox::Yes};
  const QString said = save(form);
  EXPECT_TRUE(
      said.startsWith("Clock Correction exists for Drovanteer 1\n\rWould you like to replace?|"
                      "Clock Correction exists for Drovanteer 2\n\rWould you like to replace?|"
                      "Not all of Drovanteer 3 has been uploaded yet"))
      << said.toStdString();
  // Panel 2 keeps its old correction and gets no queue entry. The others hold what was typed:
  // -119, with the second Sunday as 3 and October as 10.
  EXPECT_EQ(of("CLOCK", kNewest).integer("CLKCORRECTION"), 1);
  for (int panel : {kV8, kBefore06}) {
    const Row row = of("CLOCK", panel);
    EXPECT_THAT((std::array{row.integer("CLKCORRECTION"), row.integer("SDAY"), row.integer("SMONTH")}),
                ElementsAre(-119, 3, 10));
  }
  EXPECT_THAT(takeQueue(), ElementsAre(download(RecordType::ClockCorrection, kV8),
                                       download(RecordType::ClockCorrection, kBefore06)));
}

TEST_F(OptionEditorsTest, AutomationZonesAreOfTheNewestPanels) {
  for (int zone : {1, 2, 3, 5}) add("AUTOMATIONZONE", kNewest, zone);
  TZeltForm* form = open("TE_AutomationZoneFrm");
  enter(form, "DROVANTEERNO", "3");
  EXPECT_EQ(told(), "A Drovanteer10 (V10-06 or later) panel number must be entered.");
  EXPECT_EQ(run(form, EditorCommand::New), "");
  EXPECT_EQ(save(form), "");
  // New takes the first gap, 4, and not the number after the highest.
  EXPECT_EQ(stored("AUTOMATIONZONE", kNewest, 4).integer("RASNO"), 1);
  EXPECT_EQ(stored("AUTOMATIONZONE", kNewest, 4).value("RAMPRATE"), 0);
}

TEST_F(OptionEditorsTest, RegionsAndDepartmentsSayWhenNoNumberIsFree) {
  // One transaction holds all 510 inserts, as a commit for each would be slow.
  Transaction transaction(database);
  for (int number = 1; number <= 255; ++number) {
    add("REGION", kV8, number);
    database.insert("DEPARTMENT", {{"SYSTEMNO", 1}, {"DEVICENO", number}});
  }
  transaction.commit();
  EXPECT_THAT(run(open("TE_regionFrm"), EditorCommand::New).toStdString(), HasSubstr("All regions are"));
  EXPECT_THAT(run(open("TE_DepartmentFrm"), EditorCommand::New).toStdString(), HasSubstr("All departments are"));
}

TEST_F(OptionEditorsTest, OnlySystemZeroIsRefusedAsSuch) {
  TZeltForm* form = open("TE_SystemFrm");
  enter(form, "SYSTEMNO", "0");
  EXPECT_EQ(told(), "Cannot create system 0.");
  // This number is too large for 32 bits, and a failed conversion in Qt gives 0. It must still not
  // be reported as system 0.
  enter(form, "SYSTEMNO", "9999999999");
  EXPECT_THAT(told().toStdString(), testing::AllOf(testing::Not(IsEmpty()), testing::Not(HasSubstr("create"))));
}

TEST_F(OptionEditorsTest, UsersFollowTheirRenamedDepartment) {
  database.insert("DEPARTMENT", {{"SYSTEMNO", 1}, {"DEVICENO", 1}, {"DESCRIPTION", "Stores"}});
  database.insert("DEPARTMENT", {{"SYSTEMNO", 1}, {"DEVICENO", 2}, {"DESCRIPTION", "Office"}});
  // The user of system 2 has the same department name, but the department belongs to system 1, so
  // he must stay in Stores throughout.
  const std::tuple<int, int, const char*> users[] = {{1, 1, "Stores"}, {1, 2, "Office"}, {2, 1, "Stores"}};
  for (const auto& [system, user, department] : users)
    database.insert("USERS", {{"SYSTEMNO", system}, {"DEVICENO", user}, {"DEPARTMENT", department}});
  TZeltForm* form = open("TE_DepartmentFrm");
  // Saves a new name and gives back the departments of the three users. Of a question just the
  // part before the first full stop is compared; without one that part is empty.
  const auto rename = [&](const QString& name, const QString& asked = {}) {
    enter(form, "DESCRIPTION", name);
    EXPECT_EQ(save(form).section('.', 0, 0), asked);
    QStringList departments;
    for (const Row& user : database.rows("USERS")) departments += user.text("DEPARTMENT");
    return departments.join(' ');
  };
  EXPECT_EQ(rename("Depot"), "Depot Office Stores");
  const QString merging = "Another department is called Office already";
  EXPECT_EQ(rename("Office", merging), "Depot Office Stores");
  // Users are tied to their department by its name, so this Yes merges two groups that can't be
  // told apart afterwards. That is why the next renaming moves nobody.
  boxes.answers = {QMessageBox::Yes};
  EXPECT_EQ(rename("Office", merging), "Office Office Stores");
  EXPECT_EQ(rename("Yard"), "Office Office Stores");  // the second department still has that name

  QStringList journal;
  for (const Row& entry : database.rows("USRJRNL")) journal += entry.text("DEVICENO") + ' ' + entry.text("DEPARTMENT");
  // The journal gets an entry for a user who was moved: user 1 twice, the others not at all.
  EXPECT_EQ(journal, (QStringList{"1 Depot", "1 Office"}));
}

TEST_F(OptionEditorsTest, ARenamingThatBrokeOffIsFinishedBySavingAgain) {
  database.insert("DEPARTMENT", {{"SYSTEMNO", 1}, {"DEVICENO", 1}, {"DESCRIPTION", "Stores"}});
  Transaction transaction(database);
  for (int user = 1; user <= 100; ++user)
    database.insert("USERS", {{"SYSTEMNO", 1}, {"DEVICENO", user}, {"DEPARTMENT", "Stores"}});
  transaction.commit();
  // The trigger makes the last of the 100 updates fail, so the renaming breaks off when other
  // users have already moved.
  database.execute("USERS", R"(CREATE TRIGGER "FAULT" BEFORE UPDATE ON "USERS" WHEN NEW."DEVICENO" = 100
                               BEGIN SELECT RAISE(ABORT, 'no room'); END)");
  const auto names = [&] {
    QStringList names{database.find("DEPARTMENT", {1, 1})->text("DESCRIPTION")};
    for (const int user : {1, 100}) names += database.find("USERS", {1, user})->text("DEPARTMENT");
    return names.join(' ');
  };
  TZeltForm* form = open("TE_DepartmentFrm");
  enter(form, "DESCRIPTION", "Depot");
  EXPECT_THAT(save(form).toStdString(), HasSubstr("Save it again"));
  // The names are those of the department, user 1 and user 100. The department still has the old
  // name, by which a further save finds the users who are left.
  EXPECT_EQ(names(), "Stores Depot Stores");

  // Nor does it end in silence when all users have moved, but the department itself isn't stored.
  database.execute("USERS", R"(DROP TRIGGER "FAULT")");
  database.execute("DEPARTMENT", R"(CREATE TRIGGER "FAULT" BEFORE UPDATE ON "DEPARTMENT"
                                    BEGIN SELECT RAISE(ABORT, 'no room'); END)");
  EXPECT_THAT(save(form).toStdString(), testing::AllOf(HasSubstr("no room"), HasSubstr("Save it again")));
  EXPECT_EQ(names(), "Stores Depot Depot");

  database.execute("DEPARTMENT", R"(DROP TRIGGER "FAULT")");
  EXPECT_EQ(save(form), "");
  EXPECT_EQ(names(), "Depot Depot Depot");
  // Three saves were needed, but a user has one entry, since those who had moved were not moved
  // again.
  EXPECT_EQ(database.rows("USRJRNL").size(), 100u);
}

TEST_F(OptionEditorsTest, ACardFileGoesByItsNameInTheCardFolderAndIsNeverCut) {
  const QTemporaryDir elsewhere("/tmp/XXXXXX");  // a short path
  // The same card folder can now be reached by a link as well, and the folder with 50 letters
  // makes a path too long for the column.
  const QString cards = dataFolder(DataFolder::CardFormat), far = QString(50, 'x');
  ASSERT_TRUE(QFile::link(cards, elsewhere.filePath("link")) && QDir(elsewhere.path()).mkdir(far));
  TZeltForm* form = open("TE_DepartmentFrm");
  const auto set = [&](const QString& file) {
    EXPECT_TRUE(QFile(file).open(QFile::WriteOnly));
    // The dialog's answer is arranged before the click that opens it. The name goes into the line
    // edit of Qt's own file dialog.
    withDialog([file](QDialog& dialog) {
      dialog.findChild<QLineEdit*>("fileNameEdit")->setText(file);
      dialog.accept();
    });
    click(form, "Set");
    return form->pages().text("CARDFRONT");
  };
  EXPECT_EQ(set(elsewhere.filePath("Front.QR")), elsewhere.filePath("Front.QR"));
  // A file in the card folder is kept by its bare name, even when it was reached through the link.
  // Elsewhere the full path is kept if it fits; a longer one is refused and the field keeps what
  // it had.
  EXPECT_EQ(set(elsewhere.filePath("link/Front.QR")), "Front.QR");
  EXPECT_EQ(set(elsewhere.filePath(far + "/Other.QR")), "Front.QR");
  EXPECT_THAT(told().toStdString(), HasSubstr("Put the file into the card folder"));
  EXPECT_EQ(save(form), "");
  // Text put straight into the field passes by the dialog, so the save has to check the length
  // again and leave the stored name alone.
  form->pages().control<TVEdit>("CARDFRONT")->setText('/' + far);
  EXPECT_THAT(save(form).toStdString(), HasSubstr("Put the file into the card folder"));
  EXPECT_EQ(database.find("DEPARTMENT", {1, 1})->text("CARDFRONT"), "Front.QR");
  EXPECT_THAT(workspace.changes + takeQueue(), IsEmpty());
}

}  // namespace
