/*
 * Drives the shell's windows as an operator would, with keys, clicks and menu items, and checks
 * the outcome mainly in the database and in the texts of the message boxes. A test prepares its
 * rows, calls open(), and often changes rows behind an open window to play a second workplace.
 * Answers to message boxes go into boxes.answers before the step that raises them, and withDialog
 * takes its handler before the key or click that opens the dialog. Transfers are queued in the
 * background, so those tests wait with comesTrue before they count commands.
 */
#include <gmock/gmock.h>

#include <QCheckBox>
#include <QComboBox>
#include <QPushButton>
#include <QTreeWidget>

#include "core/records/UnseenRecords.h"
#include "core/work/transfers/Requests.h"
#include "core/work/transfers/Transfers.h"
#include "core/work/transfers/UnknownRecords.h"
#include "support/FindButton.h"
#include "zeltlite/ShellFixture.h"
#include "zeltlite/shell/PanelTransfers.h"

namespace {

using testing::ElementsAre;

struct ShellWindowsTest : ShellFixture {
  // Return toggles the right on the current line. The match is exact and covers top-level items,
  // so the leading spaces of an indented entry such as "    Ports" belong to the text. A failed
  // ASSERT leaves just this helper, and the test goes on.
  static void activate(QTreeWidget* list, const QString& text) {
    const auto items = list->findItems(text, Qt::MatchExactly);
    ASSERT_FALSE(items.isEmpty()) << text.toStdString();
    // press names no widget, so the list must have the keyboard first.
    list->setFocus();
    list->setCurrentItem(items.first());
    press(Qt::Key_Return);
  }
  // ALUMENU has a row for each pair of operator and menu command. Both lookups are dereferenced
  // unchecked, so the menu item and the operator's row must exist.
  bool isEnabled(int user, const QString& menuItem) {
    return database->find("ALUMENU", {user, MainMenu::instance().find(menuItem)->cmd})->boolean("ENABLED");
  }
};

// The guard lacks Department1 himself, so the operator he creates starts without it but with
// Ports1. The rest walks through toggling rights, the rights that have to stay, and operators out
// of his reach.
TEST_F(ShellWindowsTest, OperatorGivesOnlyRightsThatHeHas) {
  addGuard();
  forbid("Department1");
  open();
  QWidget* editor = form->open("TSecurityFrm");
  auto* rights = editor->findChild<QTreeWidget*>("rights");
  withDialog([](QDialog&) {
    type(" relief ");
    press(Qt::Key_Tab);
    // The first round confirms "open" with "oben" and gets the message. The second starts typing
    // at once, so the keyboard must be back in the password field by then, with the name kept.
    for (const char* confirmation : {"oben", "open"}) {
      type("open");
      press(Qt::Key_Tab);
      type(confirmation);
      press(Qt::Key_Return);
    }
  });
  press(Qt::Key_F2);
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Operator Password confirmation is incorrect"));
  // Typed as " relief " and looked up as "Relief": neither the outer spaces nor the case count.
  const auto relief = FindOperator(*database, "Relief", "open");
  ASSERT_TRUE(relief);
  const int id = relief->integer("USERID");
  EXPECT_EQ(id, 1);
  EXPECT_FALSE(isEnabled(id, "Department1"));
  EXPECT_TRUE(isEnabled(id, "Ports1"));

  activate(rights, "    Ports");
  EXPECT_FALSE(isEnabled(id, "Ports1"));
  // This pointer is used across two activations, so the editor has to update its items in place.
  // Rebuilding the list would leave it dangling.
  const QTreeWidgetItem* maps = rights->findItems("    Display Maps", Qt::MatchExactly).front();
  activate(rights, "Admin");
  EXPECT_EQ(maps->toolTip(1), "\"Admin\" is forbidden, and with it this item.");
  activate(rights, "Admin");
  EXPECT_EQ(maps->toolTip(1), "");
  activate(rights, "    Exit");
  EXPECT_FALSE(isEnabled(id, "FileExitItem"));
  // Exit is already off, so switching off Log off too is refused, as is switching off File. The
  // third box belongs to Department, which the guard does not have; just its appearance is
  // checked.
  boxes.answers = {QMessageBox::Ok, QMessageBox::Ok, QMessageBox::Ok};
  activate(rights, "    Log off");
  activate(rights, "File");
  activate(rights, "    Department");
  // ASSERT rather than EXPECT, because the next lines index into the texts.
  ASSERT_EQ(boxes.texts.size(), 3);
  EXPECT_TRUE(boxes.texts[0].startsWith("Cannot disable both"));
  EXPECT_TRUE(boxes.texts[1].startsWith("Cannot disable \"File\""));
  boxes.takeTexts();

  auto* operators = editor->findChild<QTreeWidget*>("operators");
  operators->setCurrentItem(operators->findItems("GUARD", Qt::MatchExactly).front());
  // The guard now changes his own rights. The first activation takes Ports from him, and the
  // second must be able to give it back although his own row says no at that moment.
  activate(rights, "    Ports");
  EXPECT_FALSE(isEnabled(kGuard, "Ports1"));
  activate(rights, "    Ports");
  EXPECT_TRUE(isEnabled(kGuard, "Ports1")) << "he meant somebody else";
  operators->setCurrentItem(operators->findItems("RELIEF", Qt::MatchExactly).front());

  // An operator who may do more than the one at the keyboard can't be touched.
  database->update("ALUMENU", {id, MainMenu::instance().find("Department1")->cmd}, {{"ENABLED", true}});
  // One answer for the refused change and one for the refused deletion by F5.
  boxes.answers = {QMessageBox::Ok, QMessageBox::Ok};
  activate(rights, "    Ports");
  press(Qt::Key_F5);
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("You do not have permission to edit this operator",
                                             "You do not have permission to delete this operator"));
}

// The list remembers an operator whose number meanwhile belongs to someone else. The number alone
// must not decide who is changed: a differing name has to stop both a change of rights and the
// saving of the edit dialog.
TEST_F(ShellWindowsTest, ARightForADeletedOperatorGoesToNobodyElse) {
  database->insert("ALUSER", {{"USERID", 1}, {"NAME", "RELIEF"}, {"OPTIONS", 0}});
  addGuard();
  open();
  QWidget* editor = form->open("TSecurityFrm");
  auto* operators = editor->findChild<QTreeWidget*>("operators");
  operators->setCurrentItem(operators->topLevelItem(0));
  database->update("ALUSER", {1}, {{"NAME", "NIGHT"}});  // another workplace has given the number anew
  boxes.answers = {QMessageBox::Ok};
  activate(editor->findChild<QTreeWidget*>("rights"), "    Ports");
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("The operators have changed meanwhile. Please choose again."));
  EXPECT_TRUE(isEnabled(1, "Ports1"));

  // While his new password is typed.
  database->update("ALUSER", {1}, {{"PASSWD", HashOperatorPassword("OLD")}});
  operators->setCurrentItem(operators->topLevelItem(0));
  withDialog([this](QDialog& dialog) {
    // The name is already filled in; selecting it makes the typing replace it. Then follow the old
    // password, the new one and its confirmation.
    dialog.findChild<QLineEdit*>("EName")->selectAll();
    for (const char* typed : {"night", "old", "new", "new"}) {
      type(typed);
      press(Qt::Key_Tab);
    }
    // Done inside the handler, so the name changes after the dialog has read the record and before
    // Return tries to save it.
    database->update("ALUSER", {1}, {{"NAME", "DAY"}});
    boxes.answers = {QMessageBox::Ok};
    press(Qt::Key_Return);
  });
  click(editor, "Edit Operator");
  EXPECT_EQ(boxes.takeTexts().size(), 1);
  // Saving would have written NIGHT back together with the new password, so finding nobody shows
  // that the row was left alone.
  EXPECT_FALSE(FindOperator(*database, "NIGHT", "NEW"));
}

// Here it is the operator at the keyboard whose rows vanish, not the one selected in the list.
// Without them he has no rights left, so F5 must be refused although he was allowed to open the
// editor.
TEST_F(ShellWindowsTest, AnOperatorWhomAnotherWorkplaceHasDeletedDeletesNobody) {
  database->insert("ALUSER", {{"USERID", 1}, {"NAME", "RELIEF"}, {"OPTIONS", 0}});
  addGuard();
  open();
  auto* operators = form->open("TSecurityFrm")->findChild<QTreeWidget*>("operators");
  operators->setCurrentItem(operators->topLevelItem(0));
  for (const char* table : {"ALUMENU", "ALUSER"}) database->remove(table, {kGuard});
  boxes.answers = {QMessageBox::Ok};
  press(Qt::Key_F5);
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("You do not have permission to delete this operator"));
}

// CloseAllChildWindows is called from within the modal dialog that F2 opened. It has to end that
// dialog as if cancelled and then close the editor below it; a second ALUSER row would mean that
// the question had been taken as answered.
TEST_F(ShellWindowsTest, ClosingAllWindowsClosesAnOpenQuestionUnanswered) {
  open();
  form->open("TSecurityFrm");
  withDialog([this](QDialog&) { EXPECT_TRUE(form->CloseAllChildWindows(nullptr)); });
  press(Qt::Key_F2);
  EXPECT_FALSE(form->find("TSecurityFrm"));
  EXPECT_EQ(database->rows("ALUSER").size(), 1u);
}

// Without a record any key in it would end the program.
TEST_F(ShellWindowsTest, AnEditorThatCannotReadItsRecordsIsNotOpened) {
  open();
  // Dropped after open(), so that the shell starts normally and just the editor fails to read.
  database->execute("AREA", R"(DROP TABLE "AREA")");
  EXPECT_FALSE(form->open("TE_AreaFrm"));
  EXPECT_EQ(boxes.takeTexts().size(), 1);
}

// Both commands are in the table before open(), so the counts come from what the database holds at
// the start. The second has a send time a day ahead and can't fall due during the test. Each count
// must give 1, not 2.
TEST_F(ShellWindowsTest, ALoweredThresholdCountsWhenTheQueueHasBeenSent) {
  addSystem(1, false);
  const QDateTime tomorrow = QDateTime::currentDateTime().addDays(1);
  database->insert("CMDQUE", {{"SYSTEMNO", 1}, {"COMMANDID", 700'000}, {"DROVANO", 3}});
  database->insert("CMDQUE", {{"SYSTEMNO", 1}, {"COMMANDID", 800'001}, {"DROVANO", 3}, {"SENDDATETIME", tomorrow}});
  open();
  EXPECT_EQ(form->site().queue.count(1), 1);
  EXPECT_EQ(form->site().queue.timedCount(1), 1);
}

// A stored threshold that the combo box does not offer must be shown and survive OK, instead of
// turning into one of the listed values. The deleted ShowMap row shows that a preference without a
// row can still be saved.
TEST_F(ShellWindowsTest, PreferencesKeepAThresholdThatIsNotInTheList) {
  database->execute("CONFIG", R"(UPDATE "CONFIG" SET "DATA" = '600000' WHERE "DESCRIPTION" = 'CmdThreshold')");
  database->execute("CONFIG", R"(DELETE FROM "CONFIG" WHERE "DESCRIPTION" = 'ShowMap')");
  open();
  EXPECT_EQ(form->site().session.NonTimedCommandThreshold, 600'000);
  QWidget* dialog = form->open("TPreferencesForm");
  EXPECT_EQ(dialog->findChild<QComboBox*>("CmdThreshold")->currentText(), "600000");
  // Real clicks, since setChecked would also work on a disabled box. The position near the left
  // edge hits the box itself. Whatever the first click does, BeepContinuousCheck has to be off
  // once BeepCheck has been clicked.
  QTest::mouseClick(dialog->findChild<QCheckBox*>("BeepContinuousCheck"), Qt::LeftButton, {}, {8, 8});
  QTest::mouseClick(dialog->findChild<QCheckBox*>("BeepCheck"), Qt::LeftButton, {}, {8, 8});
  dialog->findChild<QCheckBox*>("ShowMap")->setChecked(true);
  click(dialog, "OK");

  // Loaded into a fresh object, so these checks see what was written and not what the session
  // holds; the last one checks the session's own copy.
  TMorvaPreferences stored;
  stored.Load(*database);
  EXPECT_EQ(stored.CmdThreshold, 600'000);
  EXPECT_TRUE(stored.ShowMap);
  EXPECT_TRUE(stored.BeepCheck);
  EXPECT_FALSE(stored.BeepContinuousCheck);
  EXPECT_TRUE(form->site().preferences.BeepCheck);
}

TEST_F(ShellWindowsTest, PreferencesThatAnotherWorkplaceHasSetStay) {
  addSystem(1, false);
  addSystem(2, false);
  open();
  TMorvaPreferences others;
  // Plays the other workplace: it loads everything, sets one preference and saves everything.
  // Without the Load it would write back its own old values over those saved in between.
  const auto setElsewhere = [&](bool TMorvaPreferences::*preference) {
    others.Load(*database);
    others.*preference = true;
    others.Save(*database);
  };
  // Set before the dialog opens, so the dialog must read the database again to show it.
  setElsewhere(&TMorvaPreferences::BeepContinuousCheck);
  form->ChangeSystem(2);
  QWidget* dialog = form->open("TPreferencesForm");
  EXPECT_TRUE(dialog->findChild<QCheckBox*>("BeepContinuousCheck")->isChecked());
  // Set while the dialog is open, so the dialog still holds the old value. OK must write what was
  // changed here, ShowMap, and not everything it once read, or AllowAlarmAck would fall back to
  // false.
  setElsewhere(&TMorvaPreferences::AllowAlarmAck);
  dialog->findChild<QCheckBox*>("ShowMap")->setChecked(true);
  click(dialog, "OK");

  others.Load(*database);
  EXPECT_TRUE(others.BeepContinuousCheck);
  EXPECT_TRUE(others.AllowAlarmAck);
  EXPECT_TRUE(others.ShowMap);
  EXPECT_EQ(others.DefaultSystem, 2);
}

TEST_F(ShellWindowsTest, EnterInThePreferencesIsOkUnlessAnotherButtonHasTheKeyboard) {
  open();
  // Flips ShowMap in the dialog, presses Return and gives back what the session then holds. The
  // first call saves true; the second flips it to false but has the focus on Cancel, so true must
  // remain.
  const auto toggleMap = [this](bool cancels) {
    QWidget* dialog = form->open("TPreferencesForm");
    dialog->findChild<QCheckBox*>("ShowMap")->toggle();
    // A check box does not take Return for itself, so the key reaches the default button.
    dialog->findChild<QCheckBox*>("AlarmRespCheck")->setFocus();
    if (cancels) findButton(dialog, "Cancel")->setFocus();
    press(Qt::Key_Return);
    EXPECT_TRUE(comesTrue([this] { return !form->find("TPreferencesForm"); }));
    return form->site().preferences.ShowMap;
  };
  EXPECT_TRUE(toggleMap(false));
  EXPECT_TRUE(toggleMap(true));
}

TEST_F(ShellWindowsTest, EventKindBecomesAnAlarmAndBack) {
  open();
  QWidget* dialog = form->open("TAlarmSelectDlg");
  // Reads the row anew at each call, so it sees what the dialog has written.
  const auto isAlarm = [this] {
    return database->select("ALARMCD", R"(SELECT * FROM "ALARMCD" WHERE "DESCRIPTION" = 'Access Denied, Wrong PIN')")
        .front()
        .text("ISALARM");
  };
  dialog->findChild<QLineEdit*>()->setFocus();
  // Part of the description in lower case is enough to bring the kind to the list's current line.
  // The second Return relies on that line staying current after the first change.
  type("access denied, wrong p");
  dialog->findChild<QTreeWidget*>()->setFocus();
  press(Qt::Key_Return);
  EXPECT_EQ(isAlarm(), "T");
  press(Qt::Key_Return);
  EXPECT_EQ(isAlarm(), "F");
}

TEST_F(ShellWindowsTest, TitlesThatAnotherWorkplaceHasChangedStay) {
  addSystem(1, false);
  open();
  QWidget* dialog = form->open("TUsrDefFrm");
  // Inserted after the dialog has read its titles. Apply may write just the title that was typed;
  // writing its whole set would empty "Car".
  database->insert("USRDEFLD", {{"SYSTEMNO", 1}, {"FIELDDESCRIPTION5", "Car"}});
  dialog->findChild<QLineEdit*>("FIELDDESCRIPTION3")->setFocus();
  type("Locker");
  click(dialog, "Apply");
  const Row titles = *database->find("USRDEFLD", {1});
  EXPECT_EQ(titles.text("FIELDDESCRIPTION3"), "Locker");
  EXPECT_EQ(titles.text("FIELDDESCRIPTION5"), "Car");
}

TEST_F(ShellWindowsTest, IncidentIsNumberedLikeEveryEvent) {
  open();
  QWidget* dialog = form->open("TManualIncidentDialog");
  // A lone space must count as empty. It is deleted again so that the text does not begin with it.
  type(" ");
  EXPECT_FALSE(findButton(dialog, "Add")->isEnabled()) << "an empty one would stand in the log for good";
  press(Qt::Key_Backspace);
  type("Gate found open");
  click(dialog, "Add");
  const Rows events = database->rows("ALARM", {form->site().system()});
  // One other event is in the log besides the incident. Numbers run downwards, so the incident
  // gets -2 and comes first in the rows.
  ASSERT_EQ(events.size(), 2u);
  EXPECT_EQ(events[0].integer("ALARMNUMBER"), -2);
  EXPECT_EQ(events[0].text("ALARMDETAILS"), "GUARD: Gate found open");
  EXPECT_EQ(events[0].integer("DATA5"), kGuard);
}

TEST_F(ShellWindowsTest, AnIncidentThatWasNotAddedIsAskedForAtTheLogOff) {
  open();
  form->open("TManualIncidentDialog");
  type("Gate found open");
  const auto incidents = [this] {
    // The last argument is a projection: each row is reduced to its ALARMDETAILS before it is
    // compared with the text.
    return std::ranges::count(database->rows("ALARM", {form->site().system()}), QString("GUARD: Gate found open"),
                              [](const Row& event) { return event.text("ALARMDETAILS"); });
  };
  // One answer for each log off. Cancel keeps the operator logged in and writes nothing; Yes adds
  // the incident first and then logs off.
  boxes.answers = {QMessageBox::Cancel, QMessageBox::Yes};
  item("Logout1").trigger();
  EXPECT_TRUE(form->isEnabled());
  EXPECT_EQ(incidents(), 0);
  item("Logout1").trigger();
  EXPECT_FALSE(form->isEnabled());
  EXPECT_EQ(incidents(), 1);
}

TEST_F(ShellWindowsTest, FullDownloadAsksAndEndsWithTheCommunications) {
  addSystem(1, false);
  database->insert("DROVA",
                   {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"MODE", 1}, {"NODETYPE", 1}, {"UNSEEN", unseenAtFirst()}});
  database->insert("COMMS", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}});
  database->insert(
      "IPCFG", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"CID_CS1_IP3", 10}, {"ENCRYPTION_KEY", QByteArray(16, '\0')}});
  database->update("ALRMSYS", {1}, {{"POLLRATE", 1000}});
  // One user per poll of 1000 ms makes 400 s, which the warning gives as 6 whole minutes.
  for (int user = 1; user <= 400; ++user) database->insert("USERS", {{"SYSTEMNO", 1}, {"DEVICENO", user}});
  open();
  boxes.answers = {QMessageBox::Cancel, QMessageBox::Ok};
  item("InstallerUsers1").trigger();
  // The warnings come some time after the trigger. Waiting until no modal widget is left makes
  // sure that Cancel has taken effect before the queue is checked.
  EXPECT_TRUE(comesTrue([this] { return !boxes.texts.isEmpty() && !qApp->activeModalWidget(); }));
  EXPECT_EQ(form->site().queue.count(1), 0);
  const QString warnings = boxes.takeTexts().join(' ');
  EXPECT_TRUE(warnings.contains("Drovanteer 1 has no encryption key"));
  EXPECT_TRUE(warnings.contains("Not yet uploaded from Drovanteer 1:"));
  EXPECT_TRUE(warnings.contains("The last of the 400 users are not let in for 6 minutes or more."));
  item("InstallerUsers1").trigger();
  // Both conditions are needed: the transfer may not have begun while the count is 0, and the
  // queue may be half filled while it is still being written.
  ASSERT_TRUE(comesTrue([this] { return form->site().queue.count(1) > 0 && !isQueuingTransfer(form->site()); }));
  const Rows commands = database->rows("CMDQUE", {1});
  EXPECT_EQ(commands.back().integer("DEVTYPE"), int(RecordType::Comms));
  for (const Row& command : commands)
    EXPECT_FALSE(command.integer("DEVTYPE") == int(RecordType::Comms) &&
                 command.integer("REQTYPE") == int(RequestType::Delete))
        << "a panel without communications can't be reached";
}

TEST_F(ShellWindowsTest, AFullDownloadCanLeaveTheOtherPanelsAlone) {
  addSystem(1, false);
  for (const int panel : {1, 4}) {
    database->insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", panel}, {"MODE", 1}, {"NODETYPE", 2}});
    database->insert("AREA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", panel}, {"DEVICENO", 1}});
  }
  database->insert("USERS", {{"SYSTEMNO", 1}, {"DEVICENO", 1}});
  open();
  const auto panelsReached = [this](const QString& choice) {
    // Runs while the question is open and picks the panel before OK is given. The choice is copied
    // because the handler stays in boxes after this call has returned.
    boxes.meanwhile = [choice] {
      auto* panel = qApp->activeModalWidget()->findChild<QComboBox*>();
      EXPECT_EQ(panel->currentText(), "All Drovanteers");
      panel->setCurrentIndex(panel->findText(choice, Qt::MatchStartsWith));
    };
    boxes.answers = {QMessageBox::Ok};
    // Commands of an earlier call are still queued, so the wait is for more than before and not
    // for more than none.
    const int before = form->site().queue.count(1);
    item("InstallerUsers1").trigger();
    EXPECT_TRUE(comesTrue([&] { return form->site().queue.count(1) > before && !isQueuingTransfer(form->site()); }));
    std::set<int> reached;
    for (const Row& command : database->rows("CMDQUE", {1})) reached.insert(command.integer("DROVANO"));
    return reached;
  };
  // This has to come before "All", since CMDQUE is not cleared between the calls: the rows for
  // panel 4 remain, and what the second call proves is that panel 1 is reached too.
  EXPECT_EQ(panelsReached("Only Drovanteer 4"), std::set{4});
  EXPECT_EQ(panelsReached("All"), (std::set{1, 4}));
}

// On a serial line they get their users one after the other.
TEST_F(ShellWindowsTest, FullDownloadTellsHowLongUsersAreShutOut) {
  addSystem(1, false);
  database->update("ALRMSYS", {1}, {{"POLLRATE", 200}});
  // With 16 panels on one port, 16 x 2000 polls of 200 ms make 6400 s, or 106 whole minutes. The
  // 13 minutes for a single panel correspond to 800 s, two such polls for each user.
  for (int panel = 1; panel <= 16; ++panel)
    database->insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", panel}, {"PORT", 1}, {"MODE", 1}, {"NODETYPE", 2}});
  for (int user = 1; user <= 2000; ++user) database->insert("USERS", {{"SYSTEMNO", 1}, {"DEVICENO", user}});
  open();
  boxes.answers = {QMessageBox::Cancel};
  item("Users4").trigger();
  ASSERT_TRUE(comesTrue([this] { return !boxes.texts.isEmpty(); }));
  EXPECT_TRUE(
      boxes.takeTexts().join(' ').contains("The last of the 2000 users are not let in for 106 minutes or more, or for "
                                           "13 if only one Drovanteer gets them."));
}

TEST_F(ShellWindowsTest, FullDownloadTellsWhatThePanelLosesUnseen) {
  addSystem(1, false);
  database->insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"MODE", 1}, {"NODETYPE", 2}});
  database->insert("SYSOPT", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}});
  // UNSEEN lists record types by number between bars; this replaces the whole list with a single
  // type.
  const auto neverUploaded = [this](RecordType type) {
    database->update("DROVA", {1, 1}, {{"UNSEEN", QString("|%1|").arg(int(type))}});
  };
  open();
  // Asks for the download and always cancels, so it can be repeated without queuing anything.
  const auto isTold = [this] {
    boxes.answers = {QMessageBox::Cancel};
    item("InstallerUsers1").trigger();
    EXPECT_TRUE(comesTrue([this] { return !boxes.texts.isEmpty() && !qApp->activeModalWidget(); }));
    return boxes.takeTexts().join(' ').contains("Not yet uploaded from Drovanteer 1:");
  };
  EXPECT_TRUE(isTold()) << "an editor has merely filled in its options";
  database->update("SYSOPT", {1, 1}, {{"TAG", false}});
  EXPECT_FALSE(isTold());
  for (const RecordType type : {RecordType::User, RecordType::DoorGroup}) {
    neverUploaded(type);
    EXPECT_TRUE(isTold()) << int(type);
  }
  neverUploaded(RecordType::AreaGroup);
  EXPECT_FALSE(isTold()) << "none are here, so the panel keeps its own";
  EXPECT_EQ(panelsWithUnseen(form->site(), {{RecordType::AreaGroup}}), std::set{1}) << "a saved one would replace it";
  database->update("DROVA", {1, 1}, {{"UNSEEN", QVariant()}});
  EXPECT_FALSE(isTold());
  // A queued upload is enough to bring the warning back, even with UNSEEN empty.
  TCommand(form->site(), RecordType::Area).UploadAll(1);
  EXPECT_TRUE(isTold()) << "the upload is still to come";
}

TEST_F(ShellWindowsTest, AnUploadTellsWhatAConvertedPanelMayNotHoldYet) {
  addSystem(1, false);
  database->insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"MODE", 1}, {"NODETYPE", 2}});
  open();
  for (const bool isConverted : {true, false}) {
    // SYNCHRONISED false marks the panel as converted. The second round, with true, makes sure
    // that the notice is not shown to everybody.
    database->update("DROVA", {1, 1}, {{"SYNCHRONISED", !isConverted}});
    boxes.answers = {QMessageBox::Cancel};
    item("Installer2").trigger();
    EXPECT_TRUE(comesTrue([this] { return !boxes.texts.isEmpty() && !qApp->activeModalWidget(); }));
    const QString text = boxes.takeTexts().join(' ');
    EXPECT_EQ(text.contains("Drovanteer 1 was converted"), isConverted);
  }
}

TEST_F(ShellWindowsTest, FullDownloadOverwritesCommDevices) {
  addSystem(1, false);
  database->insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"MODE", 1}, {"NODETYPE", 2}});
  database->insert("COMMDEVICE", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"DEVICENO", 1}});
  open();
  boxes.answers = {QMessageBox::Ok};
  item("Installer3").trigger();
  EXPECT_TRUE(comesTrue([this] { return boxes.texts.join("").contains("Not yet uploaded from Drovanteer 1:"); }));
  ASSERT_TRUE(comesTrue([this] { return form->site().queue.count(1) > 0 && !isQueuingTransfer(form->site()); }));
  // A set, so the number of commands does not matter. Any Delete for these devices would add a
  // second element, and no command at all would leave it empty.
  std::set<RequestType> requests;
  for (const Row& command : database->rows("CMDQUE", {1}))
    if (command.integer("DEVTYPE") == int(RecordType::CommDevice))
      requests.insert(RequestType(command.integer("REQTYPE")));
  EXPECT_EQ(requests, std::set{RequestType::Download});
}

}  // namespace
