/*
 * Exercises the editors that decide how a panel reaches its station and the computer: V8
 * communications, panel link, IP configuration, event map, communication devices and paths. Most
 * tests enter a value through a helper and compare the text of the boxes, where an empty string
 * means that it was taken without a word. Stored rows are compared as one line of values, and the
 * command queue shows what would be sent. Much of it concerns settings that could cut a panel off,
 * which are sent only after a question. Boxes and queue are emptied by reading them, so the order
 * of the checks matters.
 */
#include <QClipboard>
#include <QComboBox>
#include <QLabel>
#include <QScopeGuard>
#include <QTemporaryDir>

#include "core/records/UnseenRecords.h"
#include "core/site/queue/UploadMarks.h"
#include "core/site/rights/MainMenu.h"
#include "core/work/transfers/Transfers.h"
#include "machine/Settings.h"
#include "windows/widgets/bound/KeyEdit.h"
#include "windows/widgets/bound/TAreasPanel.h"
#include "zeltlite/editors/EditorsFixture.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Keeps the editor under test in form and gives each action of the operator as a function that
// returns what the program said in reply.
struct CommunicationEditorsTest : EditorsTest {
  // Null until show or the test itself has opened an editor. Most of the helpers below use it
  // without asking.
  TZeltForm* form = nullptr;

  CommunicationEditorsTest() {
    workspace.forbidden += workspace.editorOf("EVNTDSC");
    addPanel(kBefore06, 0);
  }

  void show(const QString& editor, int panel, int number) {
    form = open(editor);
    form->FindRecord(panel, number);
  }
  // Joins several boxes with a bar, so a comparison with a single text also proves that there was
  // only one.
  QString said() { return boxes.takeTexts().join('|'); }
  QString save() {
    form->run(EditorCommand::Save);
    return said();
  }
  // Setting the index from code doesn't emit activated, which Qt keeps for choices of the user, so
  // it is emitted here. A value that the list doesn't offer gives index -1.
  QString choose(const QString& column, int value) {
    auto* list = form->pages().control<QComboBox>(column);
    list->setCurrentIndex(list->findData(value));
    emit list->activated(list->currentIndex());
    return said();
  }
  QString put(const QString& column, const QString& text) {
    enter(form, column, text);
    return said();
  }
  bool isEnabled(const QString& column) const { return form->pages().field(column).widget->isEnabled(); }
  QString shown(const QString& column) const { return form->pages().text(column); }
  // An absent row comes back empty, so that comparisons fail with a readable text instead of
  // reading an empty optional.
  Row ofPanel(const QString& table, int panel) { return database.find(table, {1, panel}).value_or(Row()); }

  // Writes the columns in the order asked for, with a dash for a null. This tells a null from a 0:
  // "- 0" is a null followed by a zero.
  static QString values(const Row& row, const QStringList& columns) {
    QStringList all;
    for (const QString& column : columns) all += row.isNothing(column) ? "-" : row.value(column).toString();
    return all.join(' ');
  }
};

TEST_F(CommunicationEditorsTest, EachHasAMenuItemWithARightAndItsReportToo) {
  for (const char* editor : {"TE_CommsFrm", "TE_CommPathsFrm", "TE_CommDevicesFrm", "TIpConfigForm", "TPanelLinkForm",
                             "TE_PLRelayMapForm", "TE_RasLedsFrm", "TEventMapForm"}) {
    SCOPED_TRACE(editor);
    const QString report = open(editor)->spec().report;
    EXPECT_FALSE(MainMenu::instance().permitting(editor).isEmpty());
    // The IP configuration is the one editor here whose report has no menu item of its own.
    EXPECT_EQ(MainMenu::instance().permitting(report).isEmpty(), editor == QString("TIpConfigForm"));
  }
  EXPECT_THAT(takeQueue(), IsEmpty());
  // Opening the editors has filled in these rows, and none of that was sent. The 8 devices fit
  // four for each of the two panels that aren't V8. The IP configuration gets no row by being
  // opened.
  EXPECT_EQ(database.rows("COMMPATH").size(), 20u);
  EXPECT_EQ(database.rows("COMMDEVICE").size(), 8u);
  EXPECT_THAT(database.rows("IPCFG"), IsEmpty());
}

TEST_F(CommunicationEditorsTest, DownloadingAllNeverDeletesTheWayToThePanel) {
  database.insert("COMMS", {{"SYSTEMNO", 1}, {"DROVANTEERNO", kV8}});
  database.insert("IPCFG", {{"SYSTEMNO", 1}, {"DROVANTEERNO", kV8}});
  for (const auto& [editor, panel, count] :
       {std::tuple("TE_CommsFrm", kV8, 1), {"TIpConfigForm", kV8, 1}, {"TE_CommDevicesFrm", kNewest, 4}}) {
    database.update("DROVA", {1, panel}, {{"MODE", 1}});
    show(editor, panel, 1);
    withDialog([](QDialog& dialog) {
      // Only some of these dialogs have the check box, so it is clicked where it is found.
      if (auto* all = dialog.findChild<QCheckBox*>()) all->click();
      dialog.accept();
    });
    boxes.answers = {QMessageBox::Yes};
    form->run(EditorCommand::Download);
    // The commands are put into the queue in the background. Reading it earlier could miss some.
    EXPECT_TRUE(comesTrue([&] { return !isQueuingTransfer(workspace.data); }));
    const QStringList queue = takeQueue();
    EXPECT_EQ(queue.size(), count) << editor;
    // An entry that starts with 1 sends a record, while one for a deletion would start with 3.
    EXPECT_THAT(queue, testing::Each(testing::Truly([](const QString& each) { return each.startsWith("1 "); })));
  }
}

TEST_F(CommunicationEditorsTest, V8Communications) {
  addPanel(7, 1);
  show("TE_CommsFrm", 7, 0);
  // Eleven digits without the space, one more than a panel dials. The number is refused and not
  // cut short.
  put("FIRSTPHONE", "07911 123456");
  EXPECT_EQ(save(), "A Drovanteer dials at most 10 digits") << "without its end it would reach nobody";
  // Stored as 0212P#: the hyphen is dropped and the letter made a capital.
  put("FIRSTPHONE", "02-12p#");
  EXPECT_FALSE(isEnabled("TESTCALLTIME"));
  // With a test call chosen the time becomes compulsory. Taking the choice back lifts that again.
  choose("TESTCALL", 1);
  EXPECT_EQ(save(), "Test Time cannot be blank");
  choose("TESTCALL", 0);
  EXPECT_EQ(save(), "");
  EXPECT_EQ(values(ofPanel("COMMS", 7), {"FIRSTPHONE", "COMPUTER", "NORINGS", "NOCALLS", "COMMSFLAGS"}),
            "0212P# 7 3 1 64");
  // Panel 2 exists but isn't a V8, and this editor takes no other.
  EXPECT_EQ(put("DROVANTEERNO", "2"), "A Drovanteer V8 panel number must be entered.");
}

TEST_F(CommunicationEditorsTest, PanelLink) {
  database.insert(
      "PANELLNK",
      {{"SYSTEMNO", 1}, {"DROVANTEERNO", kV8}, {"LINKADDRESS", 9}, {"GLOBALAREAS", 5}, {"RPTPRIORITY2", 4}});
  database.update("PANELLNK", {1, kV8}, {{"RPTPRIORITY1", 255}});
  show("TPanelLinkForm", kV8, 0);
  EXPECT_EQ(form->pages().control<QLabel>("_LINKADDRESS")->text(), "9");
  // A stored 255 stands for no priority and is shown as an empty field. Typing 255 has the same
  // effect, and a null is stored.
  EXPECT_EQ(shown("RPTPRIORITY1"), "");
  EXPECT_EQ(put("RPTPRIORITY2", "255"), "");
  form->pages().control<TAreasPanel>("COMMONAREALINK1")->box(0)->click();
  form->pages().control<TAreasPanel>("COMMONAREALINK16")->box(15)->click();
  save();
  const QStringList columns{"RPTPRIORITY2", "COMMONAREALINK1", "COMMONAREALINK16", "LINKADDRESS", "GLOBALAREAS"};
  // The boxes of an area panel are bits counted from 0: box 0 gives 1 and box 15 gives 32768. Link
  // address and global areas can't be edited here and must come through the save unchanged.
  EXPECT_EQ(values(ofPanel("PANELLNK", kV8), columns), "- 1 32768 9 5");
  form->run(EditorCommand::New);
  // The panel has a row already, so saving the new one over it needs a Yes. The areas are cleared,
  // but the two columns that the editor only carries along survive.
  boxes.answers = {QMessageBox::Yes};
  save();
  EXPECT_EQ(values(ofPanel("PANELLNK", kV8), columns), "- 0 0 9 5");

  database.remove("DROVA", {1});
  form->run(EditorCommand::New);
  EXPECT_EQ(said(), "No drovanteers available.");
}

TEST_F(CommunicationEditorsTest, WhatMayCutAPanelOffIsSentOnlyAfterAWarning) {
  database.update("DROVA", {1, kV8}, {{"MODE", 1}});
  const struct {
    const char* editor;
    EditorCommand command;
    const char* warning;
  } steps[] = {{"TPanelLinkForm", EditorCommand::Save, "Not all of Drovanteer 1 has been uploaded yet"},
               {"TPanelLinkForm", EditorCommand::Delete, "link address 0"},
               {"TIpConfigForm", EditorCommand::Save, "begins with 0"},
               {"TIpConfigForm", EditorCommand::Delete, "0.0.0.1"}};
  // Each step runs twice. Without an answer laid ready nothing may reach the queue. With a Yes
  // exactly one question and one command are expected.
  for (const auto& [editor, command, warning] : steps) {
    SCOPED_TRACE(warning);
    // Opened afresh for each step, so that no step works on what the one before has left in the
    // editor.
    show(editor, kV8, 0);
    form->run(command);
    EXPECT_TRUE(said().contains(warning));
    EXPECT_THAT(takeQueue(), IsEmpty());
    boxes.answers = {QMessageBox::Yes};
    if (command == EditorCommand::Download) withDialog([](QDialog& dialog) { dialog.accept(); });
    form->run(command);
    EXPECT_EQ(boxes.takeTexts().size(), 1);
    EXPECT_TRUE(comesTrue([&] { return !isQueuingTransfer(workspace.data); }));
    EXPECT_EQ(takeQueue().size(), 1);
  }
}

// An upload doesn't bring the key by which the panel reaches its station, and a download takes it away.
TEST_F(CommunicationEditorsTest, AMissingKeyIsAskedAboutOnceWhereThereIsAStation) {
  const QString question = "Drovanteer 1 has no encryption key";
  // Everything counts as uploaded, so the question about the key is the only one that can come.
  database.update("DROVA", {1, kV8}, {{"MODE", 1}, {"UNSEEN", kAllSeen}});
  show("TIpConfigForm", kV8, 0);
  form->pages().setValues({{"DROVANTEER_IP3", 10}});
  // The panel has an address but no station is entered, so there is nobody to need a key for.
  EXPECT_EQ(save(), "");
  const auto download = [&] {
    withDialog([](QDialog& dialog) { dialog.accept(); });
    form->run(EditorCommand::Download);
    return said();
  };
  form->pages().setValues({{"CID_CS2_IP3", 10}});
  EXPECT_TRUE(save().contains(question));
  // Drops the refused entry. The station comes into the database past the editor instead, and the
  // download has to notice the missing key by itself.
  form->run(EditorCommand::Cancel);
  database.update("IPCFG", {1, kV8}, {{"CID_CS2_IP3", 10}});  // by an upload
  EXPECT_TRUE(download().contains(question));
  // Loads the row again, since the editor doesn't have the station that was written behind its
  // back.
  form->FindRecord(kV8, 0);
  put("PORTNUMBER", "3002");
  boxes.answers = {QMessageBox::Yes};
  EXPECT_TRUE(save().contains(question));
  // The Yes is remembered: neither another save nor a download asks again.
  put("PORTNUMBER", "3003");
  EXPECT_EQ(save(), "");
  EXPECT_EQ(download(), "");
}

TEST_F(CommunicationEditorsTest, EventMapOffersAreasOnlyForTypesThatHaveThem) {
  show("TEventMapForm", kV8, 1);
  // Type 0 has no area. Type 3 takes one and offers a list to pick from. Type 4 takes a number
  // that has to be typed.
  for (const auto& [type, enabled, picks] : {std::tuple(0, false, false), {3, true, true}, {4, true, false}}) {
    choose("EM_TYPE", type);
    EXPECT_EQ(isEnabled("EM_AREA"), enabled) << type;
    EXPECT_EQ(form->pages().control<TVEdit>("EM_AREA")->canPick(), picks) << type;
  }
  EXPECT_EQ(put("EM_ADDRESS", "255"), "Panel number must be between 0 and 15");
}

TEST_F(CommunicationEditorsTest, OnlySaveMakesAnIpConfiguration) {
  addPanel(5, 1);
  addPanel(7, 1);
  // Panel 7 is left without a row, which makes it the only one that New can choose.
  for (int panel : {kV8, 5}) database.insert("IPCFG", {{"SYSTEMNO", 1}, {"DROVANTEERNO", panel}});
  form = open("TIpConfigForm");
  EXPECT_EQ(save(), "IP Address cannot be blank");
  // No answer is laid ready, so the offer is declined and panel 7 still has no row.
  EXPECT_EQ(put("DROVANTEERNO", "7"),
            "Quorva Flo Record for selected Drovanteer does not exist\nWould you like to create it?");
  form->run(EditorCommand::New);
  EXPECT_EQ(shown("DROVANTEERNO"), "7");
  put("PORTNUMBER", "");
  EXPECT_EQ(save(), "Port number cannot be blank");
  // Neither New nor a refused save may leave a row behind.
  EXPECT_TRUE(ofPanel("IPCFG", 7).isEmpty());
  EXPECT_THAT(takeQueue(), IsEmpty());

  put("PORTNUMBER", "3001");
  put("ETHERNET_TIMEOUT", "0");
  click(form, "Mins");
  click(form, "Enable Telnet");
  form->pages().setValue("ENCRYPTION_KEY", QByteArray(16, 'k'));
  // The address is still empty. The warning isn't confirmed, so the row is stored only by the save
  // after the address is set.
  EXPECT_TRUE(save().startsWith("With an IP address that begins with 0"));
  form->pages().setValues(
      {{"DROVANTEER_IP3", 10}, {"DROVANTEER_IP2", 0}, {"DROVANTEER_IP1", 0}, {"DROVANTEER_IP0", 7}});
  EXPECT_EQ(save(), "");
  EXPECT_EQ(values(ofPanel("IPCFG", 7), {"PROTOCOL_SETTINGS", "GATEWAY_IP0", "NETMASK", "EVENT_REPLY_TIMEOUT", "MINS"}),
            "19 0 8 5 false");
  form->run(EditorCommand::New);
  // Panels 1, 5 and 7 all have a row by now.
  EXPECT_EQ(said(), "All Drovanteers have Quorvalink records");
}

TEST_F(CommunicationEditorsTest, IpConfigurationRefusesInItsOwnWords) {
  form = open("TIpConfigForm");
  // One above the limit and far above it are refused in different words.
  EXPECT_EQ(put("ETHERNET_TIMEOUT", "32768"), "Ethernet Activity Timeout cannot be set to 32768");
  EXPECT_TRUE(put("ETHERNET_TIMEOUT", "40000").contains("0 to 32767"));
  EXPECT_EQ(put("EVENT_REPLY_TIMEOUT", "256"), "Event Reply Timeout cannot be greater than 255");
  EXPECT_EQ(put("EVENT_REPLY_TIMEOUT", "x"), "Event Reply Timeout must be within the range of 0 and 255");
  EXPECT_EQ(put("PORTNUMBER", "0"), "IP Port must be in the range 1-65535");
  const auto octets = form->pages().field("GATEWAY_IP3").widget->findChildren<TVEdit*>();
  // The first octet ends at 223, the others at 255. A refused octet falls back to 0.
  for (const auto& [place, text, highest] : {std::tuple(0, "224", "223"), {1, "256", "255"}}) {
    octets[place]->setText(text);
    octets[place]->finish();
    EXPECT_EQ(said(), QString("IP Octet must be in the range 0-") + highest);
    EXPECT_EQ(octets[place]->text(), "0");
  }
}

TEST_F(CommunicationEditorsTest, WhatACommDeviceHasFollowsLocationAndType) {
  // One letter for each column in the order of the list, x for enabled. So "x--xx--" means that
  // the expander type, the parity and the wired address can be edited.
  const auto state = [&] {
    QString all = shown("BOARDDESCRIPTION") + ':';
    for (const char* column : {"EXPANDERTYPE", "MODEMFLAGS", "USBFLAGS", "PARITY", "IP0", "WIFI_IP0", "SIM_APN2"})
      all += isEnabled(column) ? 'x' : '-';
    return all;
  };
  show("TE_CommDevicesFrm", kNewest, 1);
  // The first location is built in, so its type can't be chosen.
  EXPECT_EQ(state(), "RS232 - STU, Ethernet, Modem, and USB:-xxxx--");
  form->run(EditorCommand::Next);
  // Location 2 is expander 1: the numbers of expanders lag one behind those of locations.
  EXPECT_EQ(form->windowTitle(), "Drova 2 (Expander 1)");
  // The types count up from 0 in the order of the expected texts.
  for (int type = 0; const char* expected : {"None:x------", "RS232:x--x---", "RS232 & Ethernet:x--xx--",
                                             "WiFi, RS232 & Ethernet:x--xxx-", "3G Communication Module:x-----x"}) {
    EXPECT_EQ(choose("EXPANDERTYPE", type++), "");
    EXPECT_EQ(state(), expected);
  }
}

TEST_F(CommunicationEditorsTest, ACommDeviceTakesOnlyWhatThePanelCan) {
  add("COMMDEVICE", kNewest, 1, {{"BAUDRATE", 1}});
  show("TE_CommDevicesFrm", kNewest, 1);
  // The stored rate isn't offered any more. Opening doesn't count as a change, but the next save
  // replaces it with 8.
  EXPECT_FALSE(form->IsModified());
  save();
  EXPECT_EQ(stored("COMMDEVICE", kNewest, 1).integer("BAUDRATE"), 8);
  EXPECT_TRUE(choose("BAUDRATE", 1).startsWith("Baud rate 300 is not supported"));
  EXPECT_EQ(shown("BAUDRATE"), "8");
  // The same type is refused for two reasons: by the place, as location 4 is expander 3, and by
  // the kind of panel. Both times the list must go back to 0.
  for (const auto& [panel, location, where] :
       {std::tuple(kNewest, 4, "Expander 3."), {kBefore06, 2, "this panel type."}}) {
    form->FindRecord(panel, location);
    EXPECT_EQ(choose("EXPANDERTYPE", 4), QString("Dual SIM 3G is not available for ") + where);
    EXPECT_EQ(shown("EXPANDERTYPE"), "0");
  }
}

TEST_F(CommunicationEditorsTest, EverySaveCountsTheTextsOfSimCards) {
  // The text is stored without its length, and nobody edits it below. The save has to count it
  // nevertheless.
  add("COMMDEVICE", kNewest, 2, {{"EXPANDERTYPE", 4}, {"SIM_APN2", "internet"}});
  show("TE_CommDevicesFrm", kNewest, 2);
  put("SIM_PIN", "1a");
  EXPECT_EQ(save(), "A GSM PIN must be 2 or more digits.");
  put("SIM_PIN", "123");
  // The euro sign isn't in Latin-1, so it has no single byte there.
  form->pages().setValue("SIM_APN_PASSWORD", QString(QChar(0x20AC)));
  EXPECT_EQ(save(), "This text has a character that cannot be sent to a Drovanteer.");
  put("SIM_APN_PASSWORD", "pw");
  EXPECT_EQ(save(), "");
  // The counts of "123", "pw", the empty first name and "internet".
  EXPECT_EQ(values(stored("COMMDEVICE", kNewest, 2),
                   {"SIM_PIN_LENGTH", "SIM_APN_PASSWORD_LENGTH", "SIM_APN_LENGTH", "SIM_APN_LENGTH2"}),
            "3 2 0 8");
}

TEST_F(CommunicationEditorsTest, APathKeepsItsKeyUntilTheOperatorChangesIt) {
  // Contains a zero byte and others that can't be shown as text, so passing it through the text
  // field would spoil it.
  const QByteArray binary = QByteArray::fromHex("41ff0042030405060708090a0b0c0d0e");
  for (int panel : {kNewest, kBefore06})
    add("COMMPATH", panel, 1, {{"ENCRYPTION_KEY", binary}, {"KEYLENGTH", 0}, {"ENCRYPTIONTYPE", 0}});
  for (int panel : {kNewest, kBefore06}) {
    show("TE_CommPathsFrm", panel, 1);
    TVEdit* text = form->pages().control<KeyEdit>("ENCRYPTION_KEY")->textEdit();
    // A widget on a hidden page can't take the focus, and the test is about walking through the
    // field with Tab.
    form->pages().showPageOf(text);
    text->setFocus();
    EXPECT_EQ(text->text(), "");
    press(Qt::Key_Tab);
    put("DESCRIPTION", "Centre");
    EXPECT_EQ(save(), "");
    // The field looked empty, but leaving it so must not empty the stored key.
    EXPECT_EQ(stored("COMMPATH", panel, 1).bytes("ENCRYPTION_KEY"), binary);
    EXPECT_EQ(values(stored("COMMPATH", panel, 1), {"DESCRIPTION", "KEYLENGTH"}), "Centre 0");

    for (const auto& [type, length] : {std::pair(3, 32), {1, 16}, {0, 32}}) {
      choose("ENCRYPTIONTYPE", type);
      // The line break at the end must not become part of the key.
      text->setText("Key\n");  // as a spreadsheet copies a cell
      save();
      // The type decides how long the stored key is: 32 bytes for types 3 and 0, 16 for type 1.
      // The rest is filled with zero bytes.
      EXPECT_EQ(stored("COMMPATH", panel, 1).bytes("ENCRYPTION_KEY"), QByteArray("Key").leftJustified(length, '\0'));
      // The division gives 1 for 32 bytes and 0 for 16. A null would read as -1 and not pass for a
      // 0.
      EXPECT_EQ(stored("COMMPATH", panel, 1).integer("KEYLENGTH", -1), length / 32);
    }
    const QString key = "Twenty-four letters long";
    text->setText(key);
    EXPECT_EQ(save(), "");
    EXPECT_EQ(stored("COMMPATH", panel, 1).bytes("ENCRYPTION_KEY"), key.toLatin1().leftJustified(32, '\0'));
    // Only 16 of the 24 letters fit the shorter type. The field is cut to the first 16 and the
    // operator is told of it.
    choose("ENCRYPTIONTYPE", 1);
    EXPECT_TRUE(comesTrue([this] { return boxes.takeTexts().join("").contains("was dropped"); }));
    EXPECT_EQ(text->text(), key.left(16));
    form->run(EditorCommand::Cancel);
  }
}

TEST_F(CommunicationEditorsTest, TriggersOfAPathLieInOtherColumns) {
  add("COMMPATH", kNewest, 1, {{"FORMATFLAGS", 0x301}, {"FILTEROPTION", 1}, {"EVENTREPORTINGFLAGS", 16}});
  show("TE_CommPathsFrm", kNewest, 1);
  for (const char* box : {"Isolated Inputs Trigger Path", "Communication Event Triggers Path", "Report Open/Close"})
    click(form, box);
  save();
  // The three clicks reach all three columns: 0x301 loses 0x300 and becomes 1, 1 gains 128 and 32
  // and becomes 161, and 16 gains 8 and becomes 24.
  EXPECT_EQ(values(stored("COMMPATH", kNewest, 1), {"FORMATFLAGS", "FILTEROPTION", "EVENTREPORTINGFLAGS"}), "1 161 24");
}

// Path 6 names 1 as its partner. Path 1 may name neither itself nor 6, as both would close a
// circle. Path 5 doesn't point back and is accepted.
TEST_F(CommunicationEditorsTest, NoTwoPathsWaitForEachOtherToFail) {
  add("COMMPATH", kNewest, 1);
  add("COMMPATH", kNewest, 6, {{"TASKTOBACKUP", 1}});
  show("TE_CommPathsFrm", kNewest, 1);
  put("TASKTOBACKUP", "1");
  EXPECT_EQ(save(), "Path 1 can't be the backup for path 1, which is its own backup: neither would report.");
  put("TASKTOBACKUP", "6");
  EXPECT_EQ(save(), "Path 1 can't be the backup for path 6, which is its own backup: neither would report.");
  put("TASKTOBACKUP", "5");
  EXPECT_EQ(save(), "");
}

TEST_F(CommunicationEditorsTest, FormatDefaultsAreChangesLikeAnyOther) {
  const QTemporaryDir folder;
  // Puts the variable back on every way out of the test. It is declared after the folder, so it
  // runs before the folder is removed.
  const auto restore = qScopeGuard([before = qgetenv("MORVA_SETTINGS")] { qputenv("MORVA_SETTINGS", before); });
  // Has to come before Settings is used, so that the password goes into the temporary folder.
  qputenv("MORVA_SETTINGS", folder.filePath("settings.json").toUtf8());
  Settings().setText("Communications", "DefaultSecurityPassword", "1112223334");
  const QString applied = "Apply the default format settings.";
  const QStringList columns{"FORMAT", "SUBFORMAT", "LOCATIONSLOT", "FORMATFLAGS", "PASSWORD", "KEYLENGTH"};
  const auto saved = [&](int path) {
    EXPECT_EQ(save(), "");
    return values(stored("COMMPATH", kNewest, path), columns);
  };
  show("TE_CommPathsFrm", kNewest, 2);
  // No notice here, unlike the changes of format below.
  EXPECT_EQ(choose("FORMAT", 4), "");
  choose("ENCRYPTIONTYPE", 3);
  EXPECT_EQ(saved(2), "4 0 4 25 1112223334 1");
  takeQueue();
  database.update("COMMPATH", {1, kNewest, 2}, {{"STATIONNO", 12}});  // which a converted panel had as a V8
  // Needed because the station number was written past the editor.
  form->FindRecord(kNewest, 2);

  EXPECT_EQ(choose("FORMAT", 0), applied);
  EXPECT_EQ(shown("DESCRIPTION"), "Spare");
  // The defaults were only on show. Cancel brings the old name back, and nothing was sent.
  form->run(EditorCommand::Cancel);
  EXPECT_EQ(shown("DESCRIPTION"), "Computer USB");
  EXPECT_THAT(takeQueue(), IsEmpty());
  choose("FORMAT", 0);
  EXPECT_EQ(choose("FORMAT", 5), applied);
  // Choosing the format that is already set changes nothing and says nothing.
  EXPECT_EQ(choose("FORMAT", 5), "");
  EXPECT_EQ(saved(2), "5 1 1 73 - 1");
  // The defaults of a format leave a station number alone that they have no value for.
  EXPECT_EQ(stored("COMMPATH", kNewest, 2).integer("STATIONNO"), 12);

  form->run(EditorCommand::New);
  EXPECT_TRUE(said().startsWith("All Comm Paths are currently used!"));
  // Frees number 6 in the database, and New takes it, as the save at the end shows.
  database.remove("COMMPATH", {1, kNewest, 6});
  form->run(EditorCommand::New);
  EXPECT_EQ(
      values(form->pages().values(), {"FORMATFLAGS", "FILTEROPTION", "EVENTREPORTINGFLAGS", "CLIENT", "PASSWORD"}),
      "25 248 3 1 1112223334");
  EXPECT_EQ(choose("FORMAT", 10), applied);
  boxes.answers = {QMessageBox::Yes};
  EXPECT_THAT(save().toStdString(), testing::HasSubstr("uploaded yet")) << "the panel has one";
  EXPECT_EQ(values(stored("COMMPATH", kNewest, 6), columns), "10 - 2 25 1112223334 1");
}

TEST_F(CommunicationEditorsTest, PortsOfAPathFollowItsInterface) {
  show("TE_CommPathsFrm", kNewest, 2);
  // Port 80 is accepted as long as the path doesn't use slot 2. The same number is refused below,
  // once that slot is chosen.
  EXPECT_EQ(put("PORTNUMBER", "80"), "");
  choose("LOCATION", 2);
  // A change of interface brings its own slot along: 4 for interface 2, and 0 for interface 4.
  EXPECT_EQ(shown("LOCATIONSLOT"), "4");
  choose("LOCATION", 4);
  EXPECT_EQ(shown("LOCATIONSLOT"), "0");
  put("PASSWORD", "123");
  // A password is either empty or complete.
  EXPECT_EQ(save(), "Password must be 10 digits long");
  put("PASSWORD", "");
  EXPECT_EQ(save(), "");
  choose("LOCATIONSLOT", 2);
  EXPECT_TRUE(save().contains("1024 to 65535"));
  put("PORTNUMBER", "");
  EXPECT_EQ(save(), "Port number cannot be blank");
}

// Opening the editor fills in settings without an address, which would take the panel off the network.
TEST_F(CommunicationEditorsTest, WhatWasOnlyFilledInIsSentAfterAQuestion) {
  database.update("DROVA", {1, kNewest}, {{"MODE", 1}});
  for (const auto& [editor, type] :
       {std::pair("TE_CommDevicesFrm", RecordType::CommDevice), {"TE_CommPathsFrm", RecordType::CommPath}}) {
    SCOPED_TRACE(editor);
    const QString table = recordType(type).table;
    show(editor, kNewest, 1);
    put("DESCRIPTION", "Lobby");
    boxes.answers = {QMessageBox::No};
    EXPECT_TRUE(save().contains("Not all of Drovanteer 2 has been uploaded yet (Ctrl+U).")) << "not all of it";
    EXPECT_THAT(takeQueue(), IsEmpty());

    // An upload is begun and given up, so the contents of the panel remain unknown and the
    // question must come again.
    MarkPendingChanges(database, 1, type, kNewest, 1);  // the panel is silent
    abandonUpload(database, 1, type, kNewest);
    boxes.answers = {QMessageBox::Yes};
    EXPECT_TRUE(save().contains("has been uploaded yet"));
    EXPECT_EQ(stored(table, kNewest, 1).text("DESCRIPTION"), "Lobby");
    EXPECT_FALSE(takeQueue().isEmpty());
    // Once confirmed, the same record is saved without another question.
    put("DESCRIPTION", "Hall");
    EXPECT_EQ(save(), "");
    takeQueue();

    for (const bool isUploaded : {false, true}) {
      // Rows with a false TAG count as brought by an upload, even though the last one was broken
      // off.
      if (isUploaded) database.execute(table, QString(R"(UPDATE "%1" SET "TAG" = 'F')").arg(table));
      MarkPendingChanges(database, 1, type, kNewest, 1);
      abandonUpload(database, 1, type, kNewest);
      show(editor, kNewest, 2);
      withDialog([](QDialog& dialog) { dialog.accept(); });
      boxes.answers = {QMessageBox::No};
      form->run(EditorCommand::Download);
      // EXPECT_NE on two booleans asks for exactly one of them to be true: the question comes only
      // where the rows weren't uploaded, and the No then leaves the queue empty.
      EXPECT_NE(said().contains("has been uploaded yet"), isUploaded);
      EXPECT_NE(takeQueue().isEmpty(), isUploaded);
      if (type == RecordType::CommDevice) continue;  // can't be deleted
      boxes.answers = {QMessageBox::No};
      form->run(EditorCommand::Delete);
      EXPECT_NE(said().contains("has been uploaded yet"), isUploaded) << "the path to the station may be there";
    }
  }
}

TEST_F(CommunicationEditorsTest, APathIsSentAsItIsShown) {
  const QStringList columns{"PORTNUMBER", "EVENTREPLYTIMEOUT", "STATIONNO"};
  add("COMMPATH", kNewest, 1, {{"FORMAT", 4}, {"LOCATIONSLOT", 2}, {"PORTNUMBER", 0}, {"STATIONNO", 7}});
  show("TE_CommPathsFrm", kNewest, 1);
  put("LISTENINGPORTNUMBER", "3001");
  put("EVENTREPLYTIMEOUT", "9");
  EXPECT_EQ(save(), "");
  put("EVENTREPLYTIMEOUT", "");
  // An emptied timeout isn't an error. It is filled with 5, and the editor has to show what was
  // stored.
  EXPECT_EQ(save(), "");
  EXPECT_EQ(shown("EVENTREPLYTIMEOUT"), "5");
  EXPECT_EQ(values(stored("COMMPATH", kNewest, 1), columns), "0 5 7");
  // With format 4 the port stays 0. With format 0 it is stored as 3001, the same as the listening
  // port.
  choose("FORMAT", 0);
  EXPECT_EQ(save(), "");
  EXPECT_EQ(values(stored("COMMPATH", kNewest, 1), columns), "3001 5 7");
}

TEST_F(CommunicationEditorsTest, AStoredSecretDoesNotShowAfterTypingIsTakenBack) {
  show("TE_CommPathsFrm", kNewest, 2);
  put("PASSWORD", "1234567890");
  ASSERT_EQ(save(), "");
  auto* edit = form->pages().control<QLineEdit>("PASSWORD");
  edit->setFocus();
  QTest::keyClicks(edit, "7");
  // The first key replaces the hidden password as a whole and is readable itself. None of the old
  // digits may appear beside it.
  EXPECT_EQ(edit->displayText(), "7");
  form->run(EditorCommand::Cancel);
  EXPECT_EQ(edit->text(), "1234567890");
  // text holds the real password and displayText what is on the screen, so a difference means that
  // it is hidden again.
  EXPECT_NE(edit->displayText(), edit->text());
}

TEST_F(CommunicationEditorsTest, APastedSecretTakesThePlaceOfTheHiddenOne) {
  show("TE_CommPathsFrm", kNewest, 2);
  put("PASSWORD", "1234567890");
  ASSERT_EQ(save(), "");
  auto* edit = form->pages().control<QLineEdit>("PASSWORD");
  QGuiApplication::clipboard()->setText("9876543210");
  // A real click, because the focus it gives belongs to what is tested. The pasted digits must
  // replace the password and not be inserted into it.
  QTest::mouseClick(edit, Qt::LeftButton);
  QTest::keyClick(edit, Qt::Key_V, Qt::ControlModifier);
  EXPECT_EQ(edit->text(), "9876543210");
  // The selection is a clipboard of its own, as X11 has it, and the middle button pastes from it.
  QGuiApplication::clipboard()->setText("1357924680", QClipboard::Selection);
  QTest::mouseClick(edit, Qt::MiddleButton);
  EXPECT_EQ(edit->text(), "1357924680");
}

}  // namespace
