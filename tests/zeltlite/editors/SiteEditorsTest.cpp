/*
 * Works the editors of ports, systems and panels as a user would, and checks the stored records,
 * the message texts and the commands left waiting. In these forms F2 begins a new record, F3
 * saves, F4 drops the edit and F5 deletes. Questions are answered from boxes.answers, which must
 * be filled before the key that raises them; a question without a prepared answer counts as
 * cancelled. takeTexts() hands over the messages since its last call, so a skipped call would let
 * old texts reach the next check. Several tests write to the database directly to play another
 * workplace, sometimes while a question or a job is still open.
 */
#include <QCheckBox>
#include <QDialogButtonBox>
#include <QLabel>

#include "core/records/UnfinishedPlaces.h"
#include "core/site/Marks.h"
#include "core/site/queue/UploadMarks.h"
#include "core/work/transfers/Requests.h"
#include "windows/dialogs/TMessageForm.h"
#include "windows/editor/rows/RecordGrid.h"
#include "zeltlite/editors/EditorsFixture.h"
#include "zeltlite/editors/site/TSysOp.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

using SiteEditorsTest = EditorsTest;

// --- ports

TEST_F(SiteEditorsTest, AnUnpluggedUsbPortKeepsItsNumber) {
  // Mode 5 is USB. Saving another field must leave the stored COMMSPORT of 6 alone, although the
  // form has no such plug to offer.
  database.insert("PORTS", {{"SYSTEMNO", 1}, {"DEVICENO", 1}, {"COMMSMODE", 5}, {"COMMSPORT", 6}});
  typeInto(open("TE_PortFrm"), "DESCRIPTION", "Plug");
  press(Qt::Key_F3);
  EXPECT_EQ(database.find("PORTS", {1, 1})->text("DESCRIPTION"), "Plug");
  EXPECT_EQ(database.find("PORTS", {1, 1})->integer("COMMSPORT"), 6);
}

// All USB ports are the one plug, and a line belongs to one port.
TEST_F(SiteEditorsTest, AUsbPortSharesItsPlugWithNoOtherPort) {
  database.insert("PORTS", {{"SYSTEMNO", 1}, {"DEVICENO", 1}, {"COMMSMODE", 5}});
  TZeltForm* form = open("TE_PortFrm");
  // Begins port 2, as number 1 is taken. The save is refused because port 1 already has the USB
  // mode, and F4 then clears the entry for the second half of the test.
  press(Qt::Key_F2);
  form->pages().setValue("COMMSMODE", 5);
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("USB mode has already been set for Port 1."));
  EXPECT_FALSE(database.exists("PORTS", {1, 2}));
  press(Qt::Key_F4);

  // COMMSPORT counts from 0 and the message from 1, so the stored 6 is reported as Comm Port 7.
  // The clash is found although one port is in USB mode and the other is not.
  database.update("PORTS", {1, 1}, {{"COMMSPORT", 6}});
  database.insert("PORTS", {{"SYSTEMNO", 1}, {"DEVICENO", 2}, {"COMMSMODE", 1}, {"COMMSPORT", 6}, {"BAUDRATE", 5}});
  // Loads port 1 again, since its row was changed behind the form's back.
  form->FindRecord(0, 1);
  typeInto(form, "DESCRIPTION", "Plug");
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Comm Port 7 used by Port 2"));
}

TEST_F(SiteEditorsTest, APortShowsTheFieldsOfItsModeAlsoAfterTheDatabaseWasAway) {
  if (workspace.database.alias().engine != DatabaseAlias::Engine::SQLite) GTEST_SKIP() << "Only SQLite renames tables";
  TZeltForm* form = open("TE_PortFrm");
  // With the table renamed, reading the system fails and one message appears. The form stays open
  // through this, and must react to a change of mode once the table has its name back.
  database.execute("ALRMSYS", R"(ALTER TABLE "ALRMSYS" RENAME TO "AWAY")");
  form->FindRecord(0, 1);
  EXPECT_EQ(boxes.takeTexts().size(), 1);
  database.execute("ALRMSYS", R"(ALTER TABLE "AWAY" RENAME TO "ALRMSYS")");
  form->pages().setValue("COMMSMODE", 4);
  EXPECT_TRUE(form->pages().field("IP_ADDRESS").widget->isVisible());
}

TEST_F(SiteEditorsTest, WhoDeletesAPortIsToldWhichPanelsNobodyWatchesThen) {
  database.insert("PORTS", {{"SYSTEMNO", 1}, {"DEVICENO", 1}, {"COMMSMODE", 0}});
  // PORT and MODE tie this panel to the port, so the question has to name it before the port goes.
  database.update("DROVA", {1, kNewest}, {{"PORT", 1}, {"MODE", 1}});
  open("TE_PortFrm");
  boxes.answers = {QMessageBox::No};
  press(Qt::Key_F5);
  EXPECT_THAT(boxes.takeTexts(), ElementsAre(QString("Through this port come the alarms of Drovanteers: %1\n"
                                                     "Nobody watches them without it.\n\nConfirm Delete")
                                                 .arg(kNewest)));
  EXPECT_TRUE(database.exists("PORTS", {1, 1}));
}

TEST_F(SiteEditorsTest, AModemNeedsItsName) {
  // Empties the table so that the row added next is the first in the grid, where index(0, 0) is
  // its name and index(0, 1) its string.
  database.remove("MODEMINIT", {});
  database.insert("MODEMINIT", {{"MODEMDESC", "Old"}, {"INITSTRING", "ATZ"}});
  TZeltForm* form = open("TE_PortFrm");
  form->pages().setValue("COMMSMODE", 2);
  // The steps are handed over before the button is clicked, because the dialog opened by the click
  // is modal and the click returns when it has been closed.
  withDialog([&](QDialog& dialog) {
    auto* grid = dialog.findChild<RecordGrid*>();
    grid->editCell(grid->model()->index(0, 0));
    press(Qt::Key_Delete);
    // Closing tries to store the grid and is refused for the blank name, so the dialog must still
    // be visible. Cancel is the way out that gives up the edit, and the row "Old" stays.
    dialog.close();
    EXPECT_TRUE(dialog.isVisible());
    dialog.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Cancel)->click();
  });
  form->pages().field("MODEMINIT").button->click();
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Modem Description cannot be blank"));
  EXPECT_TRUE(database.exists("MODEMINIT", {"Old"}));
}

TEST_F(SiteEditorsTest, OnlyCancelDropsAnEditOfTheModemStrings) {
  database.remove("MODEMINIT", {});
  database.insert("MODEMINIT", {{"MODEMDESC", "Old"}, {"INITSTRING", "ATZ"}});
  TZeltForm* form = open("TE_PortFrm");
  form->pages().setValue("COMMSMODE", 2);
  // The order of the rounds matters: cancelling first leaves "ATZ" in place, so the second round
  // shows that plain closing is what stores "ATE0".
  for (const bool cancel : {true, false}) {
    withDialog([&](QDialog& dialog) {
      auto* grid = dialog.findChild<RecordGrid*>();
      grid->editCell(grid->model()->index(0, 1));
      type("ATE0");
      if (cancel)
        dialog.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Cancel)->click();
      else
        dialog.close();
    });
    form->pages().field("MODEMINIT").button->click();
    EXPECT_EQ(database.find("MODEMINIT", {"Old"})->text("INITSTRING"), cancel ? "ATZ" : "ATE0");
  }
}

TEST_F(SiteEditorsTest, ALockedPanelOffersNoListsAndShowsTheUsualCardFormat) {
  // A format the list doesn't know is shown as the usual one, and that replacement must not count
  // as an edit: otherwise a form that can't be saved would be marked as modified.
  database.upsert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", kV8}, {"KVZFORMAT", "UNKNOWN"}});
  database.upsert("ALRMSYS", {{"SYSTEMNO", 1}, {"LIVESYSTEM", true}});
  TZeltForm* form = open("TE_DrovaFrm");
  EXPECT_EQ(form->pages().text("KVZFORMAT"), "27PELAR");
  EXPECT_FALSE(form->IsModified());
  // Both ways to the list have to be shut, the editor's own and the action beside the text.
  EXPECT_FALSE(form->pages().control<TVEdit>("PORT")->canPick());
  EXPECT_FALSE(form->pages().control<TVEdit>("PORT")->actions().front()->isEnabled());
  picture(form, "LockedPanel");
}

TEST_F(SiteEditorsTest, PortsAreLockedWhileASystemIsLive) {
  database.insert("PORTS", {{"SYSTEMNO", 1}, {"DEVICENO", 1}, {"COMMSMODE", 1}, {"COMMSPORT", 2}, {"BAUDRATE", 5}});
  database.insert("PORTS", {{"SYSTEMNO", 1}, {"DEVICENO", 2}, {"COMMSMODE", 4}, {"IP_PORT", "5000"}, {"BAUDRATE", 8}});
  TZeltForm* form = open("TE_PortFrm");
  // Moves on to port 2, the one in mode 4 whose address is edited next.
  press(Qt::Key_F8);
  typeInto(form, "IP_ADDRESS", "010.001.002.300");
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Invalid IP address"));
  typeInto(form, "IP_ADDRESS", "010.001.002.003");
  press(Qt::Key_F3);
  EXPECT_EQ(database.find("PORTS", {1, 2})->text("IP_ADDRESS"), "10.1.2.3");
  press(Qt::Key_F2);
  form->pages().setValue("COMMSMODE", 4);
  // A new port in this mode starts with 3001, whatever the existing port uses; port 2 has 5000.
  EXPECT_EQ(form->pages().text("IP_PORT"), "3001");
  press(Qt::Key_F4);
  press(Qt::Key_F9);

  // COMMSPORT 2 already belongs to port 1, and the message counts it from 1 as Comm Port 3.
  form->pages().setValue("COMMSMODE", 1);
  form->pages().setValue("COMMSPORT", 2);
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Comm Port 3 used by Port 1"));
  press(Qt::Key_F4);

  database.upsert("ALRMSYS", {{"SYSTEMNO", 1}, {"LIVESYSTEM", true}});
  // Opened after the system went live, so the form starts out locked and says so in its title.
  TZeltForm* locked = open("TE_PortFrm");
  EXPECT_EQ(locked->windowTitle(), "Ports - READ ONLY : No. 1");
  typeInto(locked, "DESCRIPTION", "x");
  EXPECT_FALSE(locked->IsModified());
  // Beginning, saving and deleting are each refused with the same message, also when nothing has
  // been edited.
  for (Qt::Key key : {Qt::Key_F2, Qt::Key_F3, Qt::Key_F5}) {
    press(key);
    EXPECT_THAT(boxes.takeTexts(), ElementsAre(testing::Truly([](const QString& text) {
                  return text.startsWith("It is illegal to edit this dialog while a system is active");
                })));
  }
}

// --- systems and panels

TEST_F(SiteEditorsTest, SavingASystemMakesItTheCurrentOneAndAtMostOneIsLive) {
  database.upsert("ALRMSYS", {{"SYSTEMNO", 1}, {"LIVESYSTEM", true}, {"POLLRATE", 750}});
  database.insert("ALRMSYS", {{"SYSTEMNO", 2}, {"DESCRIPTION", "Shop"}, {"LIVESYSTEM", false}});
  TZeltForm* form = open("TE_SystemFrm");
  EXPECT_EQ(form->windowTitle(), "System 1 - Bank");
  EXPECT_EQ(dynamic_cast<QLabel*>(form->pages().field("_HEARTBEATTIMEOUT").widget)->text(), "375");
  // Address zero is barred while the V8 panel exists. Its row is removed directly in the database,
  // so the form learns of it through the refresh, and the test has to wait for the field.
  const auto canHaveAddressZero = [&] { return form->pages().field("ZEROADDRESS").widget->isEnabled(); };
  EXPECT_FALSE(canHaveAddressZero());
  database.remove("DROVA", {1, kV8});
  workspace.data.refresh.SendExcept(nullptr, 5000, 6000);
  EXPECT_TRUE(comesTrue(canHaveAddressZero));
  picture(form, "TE_SystemFrm");

  // A system that is saved starts its communications anew, which would end a firmware transfer.
  workspace.windows.add({.key = "TE_FirmwareUpgradeFrm", .create = [](Workspace&) { return new QWidget; }});
  // A plain widget under the right key is enough: the save is refused because a window of that
  // name is open, not because of anything it does.
  QWidget* transfer = workspace.open("TE_FirmwareUpgradeFrm");
  form->run(EditorCommand::Save);
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Firmware Upgrade form is open"));
  // Closes the window around the widget, then waits until the workspace no longer finds it; a save
  // before that would be refused again.
  transfer->parentWidget()->close();
  EXPECT_TRUE(comesTrue([&] { return !workspace.find("TE_FirmwareUpgradeFrm"); }));

  press(Qt::Key_F8);
  form->pages().setValue("LIVESYSTEM", true);
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(),
              ElementsAre("You must deactivate system 1.\nbefore you can save this as the active system."));
  // The refused save must not make system 2 the current one. After the second F3, answered with
  // Yes, system 2 is current and system 1 is no longer live.
  EXPECT_THAT(workspace.said, IsEmpty());
  boxes.answers = {QMessageBox::Yes};
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(),
              ElementsAre("Saving changes will deactivate system. Are you sure you wish to continue."));
  EXPECT_THAT(workspace.said, ElementsAre("system 2"));
  EXPECT_FALSE(database.find("ALRMSYS", {1})->boolean("LIVESYSTEM"));
  EXPECT_EQ(database.find("ALRMSYS", {2})->integer("REDIALTIMEOUT"), 14);

  press(Qt::Key_F2);
  EXPECT_EQ(form->keyEdit("SYSTEMNO")->text(), "3");
  // 19 is just below the limit of 20. The check comes on leaving the field, and it puts 30 in
  // place of the entry.
  typeInto(form, "DIRECTPOLLTIMEOUT", "19");
  press(Qt::Key_Tab);
  EXPECT_TRUE(comesTrue([&] { return !boxes.texts.isEmpty(); }));
  EXPECT_EQ(boxes.takeTexts().front(), "Enter a Poll Timeout value 20 or above");
  EXPECT_EQ(form->pages().number("DIRECTPOLLTIMEOUT"), 30);
  // Typed without choosing a field, so it shows that the focus returned to the refused one and
  // that the new digits replace the 30.
  type("45");
  typeInto(form, "DESCRIPTION", "Depot");
  // Accepted without a complaint this time, as system 1 was deactivated above.
  form->pages().setValue("LIVESYSTEM", true);
  press(Qt::Key_F3);
  const Row depot = *database.find("ALRMSYS", {3});
  EXPECT_EQ(depot.integer("DIRECTPOLLTIMEOUT"), 45);
  EXPECT_EQ(depot.integer("COMMANDTIMEOUT"), 15);
  EXPECT_TRUE(depot.boolean("LIVESYSTEM"));
}

// Its other panels go unwatched too, which has to be said.
TEST_F(SiteEditorsTest, ASystemWithoutItsUsbPanelBecomesInactiveAndSaysSo) {
  database.update("ALRMSYS", {1}, {{"LIVESYSTEM", true}});
  database.update("DROVA", {1, kNewest}, {{"MODE", 5}});
  // An unsaved edit in another editor, which the system editor has to ask about before it saves.
  typeInto(open("TE_MapRelaysFrm"), "DESCRIPTION", "Pump");
  TZeltForm* form = open("TE_SystemFrm");
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Record has Changed\nDo you want to Save"));
  EXPECT_TRUE(form->pages().number("LIVESYSTEM"));  // that was cancelled, and nothing is saved
  // No drops the other edit and lets the save go on, whereas the unanswered question before
  // stopped it. The system was to stay live, but is stored as inactive.
  boxes.answers = {QMessageBox::No};
  press(Qt::Key_F3);
  EXPECT_FALSE(database.find("ALRMSYS", {1})->boolean("LIVESYSTEM"));
  const QString told = workspace.shell.said.join('|');
  EXPECT_TRUE(told.contains("No USB panel detected. Please connect panel."));
  EXPECT_TRUE(told.contains("None of the Drovanteers is watched until you activate system 1 again."));
}

TEST_F(SiteEditorsTest, SystemsAreCopiedAndDeletedWhole) {
  // A record below the system, which shows later that the copy takes in more than the row in
  // ALRMSYS.
  add("AREA", kV8, 5, {{"DESCRIPTION", "Yard"}});
  TZeltForm* form = open("TE_SystemFrm");
  // The system on display can't be deleted while it is the current one and there is no other to
  // change to.
  press(Qt::Key_F5);
  EXPECT_THAT(boxes.takeTexts(),
              ElementsAre("Cannot DELETE Current System!\r\nPlease change to different system first."));
  withDialog([&](QDialog& dialog) {
    ASSERT_EQ(dialog.findChildren<TVEdit*>().size(), 2) << dialog.windowTitle().toStdString();
    dialog.findChild<QCheckBox*>()->click();
    // What the system editor would refuse, too.
    const auto enter = [&](int edit, const char* text) {
      dialog.findChildren<TVEdit*>()[edit]->setText(text);
      press(Qt::Key_Return);
      return boxes.takeTexts().join('|');
    };
    EXPECT_TRUE(enter(0, "123456").startsWith("System No. out of Range"));
    // 1 is the system being copied, so the number is taken.
    dialog.findChildren<TVEdit*>()[0]->setText("1");
    ::click(&dialog, "Clone");
    EXPECT_THAT(boxes.takeTexts(), ElementsAre("Destination system already exists. Try Again!"));
    // Replaces the refused 1 instead of adding to it, so the entry must be selected again after
    // the message.
    type("2");
    EXPECT_EQ(dialog.findChildren<TVEdit*>()[0]->text(), "2");
    EXPECT_TRUE(enter(1, "Co|py").startsWith("Illegal character entry"));
    dialog.findChildren<TVEdit*>()[1]->setText("Copy");
    picture(&dialog, "TCloneSysFrm");
    press(Qt::Key_Return);
  });
  click(form, "Clone");
  EXPECT_THAT(boxes.takeTexts(), IsEmpty());
  ASSERT_EQ(form->windowTitle(), "System 2 - Copy");
  EXPECT_EQ(database.find("AREA", {2, kV8, 5})->text("DESCRIPTION"), "Yard");

  // Another workplace may watch it, and may even begin to while the question is open.
  const auto activate = [&](bool live) { database.update("ALRMSYS", {2}, {{"LIVESYSTEM", live}}); };
  // The first round has the system live before F5. The second makes it live by a queued call that
  // runs while the question waits for its answer, so a check made before the question wouldn't be
  // enough. Both must end with the refusal and with the areas still there.
  for (const bool meanwhile : {false, true}) {
    activate(!meanwhile);
    if (meanwhile)
      QMetaObject::invokeMethod(
          form, [&] { activate(true); }, Qt::QueuedConnection);
    boxes.answers = {QMessageBox::Yes};
    press(Qt::Key_F5);
    EXPECT_EQ(boxes.takeTexts().back(), "You must deactivate system 2 first.");
    EXPECT_TRUE(database.exists("AREA", {2}));
  }
  activate(false);
  boxes.answers = {QMessageBox::Yes};
  // Inactive at last, system 2 goes together with its areas. Those of system 1 stay, and the form
  // returns to that system.
  press(Qt::Key_F5);
  EXPECT_FALSE(database.exists("ALRMSYS", {2}));
  EXPECT_FALSE(database.exists("AREA", {2}));
  EXPECT_TRUE(database.exists("AREA", {1}));
  EXPECT_EQ(form->windowTitle(), "System 1 - Bank");
}

// Whether the copy is whole by the time of the answer or not.
TEST_F(SiteEditorsTest, ACancelledCloneLeavesNothing) {
  add("AREA", kV8, 5);
  TZeltForm* form = open("TE_SystemFrm");
  // Answers the question whether to cancel the operation, which the rejected dialog raises.
  boxes.answers = {QMessageBox::Yes};
  const auto cancel = [&] {
    auto* dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
    ASSERT_TRUE(dialog);
    picture(dialog, "TSysOp");
    dialog->reject();
  };
  // Queued before CopySystem() is called, because that call keeps control until the job is over;
  // the events it handles meanwhile run the lambda, which rejects the dialog.
  QMetaObject::invokeMethod(form, cancel, Qt::QueuedConnection);  // heard before the job's end
  EXPECT_FALSE(TSysOp::CopySystem(workspace.site(), 1, 2, "Copy", form));
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Cancel System Operation"));
  EXPECT_FALSE(database.exists("ALRMSYS", {2}) || database.exists("AREA", {2}));
  // A mark left behind would keep the number 2 taken, as
  // NumbersOfUnfinishedSystemsAndPanelsAreTaken shows.
  EXPECT_THAT(unfinishedPlaces(database), IsEmpty());
}

TEST_F(SiteEditorsTest, NothingIsStoredForASystemThatAnotherWorkplaceHasDeleted) {
  database.insert("ALRMSYS", {{"SYSTEMNO", 2}});
  TZeltForm* form = open("TE_UserFrm");
  // Removes the current system while the user form is open on it; system 2 remains as one to
  // change to.
  database.remove("ALRMSYS", {1});
  typeInto(form, "FIRST_NAME", "Ada");
  const auto expectRefused = [&] {
    press(Qt::Key_F3);
    EXPECT_THAT(boxes.takeTexts(),
                ElementsAre("System 1 has been deleted.\r\nPlease change to a different system first."));
    EXPECT_THAT(database.rows("USERS"), IsEmpty());
  };
  expectRefused();
  // Sent while the row is missing, so that the form can notice the loss. The system inserted next
  // has the same number but is another site, and what was typed for the old one must still be
  // refused.
  emit database.changedElsewhere();
  database.insert("ALRMSYS", {{"SYSTEMNO", 1}, {"DESCRIPTION", "Another site"}});
  expectRefused();
  // Dropping the old edit ends the refusal: a user typed afterwards belongs to the new system 1
  // and is stored.
  press(Qt::Key_F4);
  typeInto(form, "FIRST_NAME", "Ben");
  press(Qt::Key_F3);
  EXPECT_EQ(database.rows("USERS").size(), 1u);
}

TEST_F(SiteEditorsTest, NumbersOfUnfinishedSystemsAndPanelsAreTaken) {
  Marks otherProgram(database);
  // Marks a number as unfinished after the form has already proposed it. The save must then be
  // refused and store nothing, and after F4 the next new record must skip the number: with panel 3
  // marked, F2 proposes 4.
  const auto expectTaken = [&](TZeltForm* form, const char* key, const UnfinishedPlace& unfinished, const char* next) {
    otherProgram.set(UnfinishedPlace::kKind, unfinished.subject(), unfinished.data());
    typeInto(form, "DESCRIPTION", "Depot");
    press(Qt::Key_F3);
    EXPECT_THAT(boxes.takeTexts(), testing::Contains(unfinished.refusal()));
    EXPECT_FALSE(database.exists(unfinished.place.table(), unfinished.place.key()));
    press(Qt::Key_F4);
    press(Qt::Key_F2);
    EXPECT_EQ(form->keyEdit(key)->text(), next);
  };
  // The port and the panel both get mode 4, so that the unfinished number is what stands in the
  // way of the save.
  database.insert("PORTS", {{"SYSTEMNO", 1}, {"DEVICENO", 1}, {"COMMSMODE", 4}});
  TZeltForm* panels = open("TE_DrovaFrm");
  press(Qt::Key_F2);
  panels->pages().setValue("NODETYPE", 2);
  panels->pages().setValue("MODE", 4);
  typeInto(panels, "PORT", "1");
  expectTaken(panels, "DROVANTEERNO", {{1, 3}, true}, "4");

  database.update("ALRMSYS", {1}, {{"LIVESYSTEM", false}});
  TZeltForm* systems = open("TE_SystemFrm");
  press(Qt::Key_F2);
  // The same for systems: 2 is marked, so 3 is proposed.
  expectTaken(systems, "SYSTEMNO", {{2}}, "3");
}

// When it is used again, the upload would bring back who was deleted meanwhile.
TEST_F(SiteEditorsTest, APanelThatGoesOutOfUseIsNoLongerUploaded) {
  database.insert("PORTS", {{"SYSTEMNO", 1}, {"DEVICENO", 1}, {"COMMSMODE", 1}});
  for (const int panel : {kV8, kNewest})
    database.update("DROVA", {1, panel}, {{"PORT", 1}, {"MODE", 1}, {"SECPASSWD", "1234567890"}});
  // Queues the users' upload for both panels, which are in use on the same port.
  TCommand(workspace.data, RecordType::User).UploadAll(0);
  TZeltForm* form = open("TE_DrovaFrm");
  form->pages().setValue("MODE", 0);
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(), IsEmpty());
  QStringList waiting;
  // Each entry is the panel's number followed by its data. Nothing is left for panel 1, while
  // panel 2 keeps its own upload and gets a second entry that says the other was given up.
  for (const Row& command : database.rows("CMDQUE", {1})) waiting += command.text("DROVANO") + command.text("DATASTR");
  EXPECT_THAT(waiting, ElementsAre("2", "2" + kGivenUpUpload)) << "the other's upload makes nobody void";

  // Put into the queue by hand while the panel is out of use. Taking the panel into use again must
  // clear it, or the old upload would start after all.
  workspace.data.queue.AddCommand({.request = RequestType::Upload, .record = RecordType::User, .panel = kV8});
  form->pages().setValue("MODE", 1);
  press(Qt::Key_F3);
  EXPECT_EQ(workspace.data.queue.count(1, kV8), 0) << "an older version had left it";
}

TEST_F(SiteEditorsTest, TheWrongTypeOfANewPanelIsCorrectedUnasked) {
  database.insert("PORTS", {{"SYSTEMNO", 1}, {"DEVICENO", 1}, {"COMMSMODE", 1}});
  // Unlike the panel in PanelConversionTest, this one is not programmed first, so its type changes
  // without a question and without a summary.
  database.update("DROVA", {1, kV8},
                  {{"PORT", 1}, {"MODE", 1}, {"SECPASSWD", "1234567890"}, {"AUTHENTICATIONMETHOD", 0}});
  TZeltForm* form = open("TE_DrovaFrm");
  form->pages().setValue("NODETYPE", 2);
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(), ElementsAre());
  EXPECT_EQ(workspace.data.model(kV8), PanelModel::Drovanteer10);
  EXPECT_FALSE(form->window()->findChild<TMessageForm*>());
}

// As records can be from when there was but one type.
TEST_F(SiteEditorsTest, APanelWithoutATypeCanBeGivenAnyOne) {
  database.insert("PORTS", {{"SYSTEMNO", 1}, {"DEVICENO", 1}, {"COMMSMODE", 1}});
  // An empty NODETYPE leaves the field open for a choice, where a panel with a settled type has it
  // locked.
  database.update("DROVA", {1, kV8},
                  {{"NODETYPE", {}}, {"PORT", 1}, {"MODE", 1}, {"SECPASSWD", "1234567890"}, {"KVZINSTALLED", true}});
  TZeltForm* form = open("TE_DrovaFrm");
  EXPECT_TRUE(form->pages().field("NODETYPE").widget->isEnabled());
  form->pages().setValue("NODETYPE", 1);
  boxes.answers = {QMessageBox::Yes};
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Is KVZ installed?"));
  EXPECT_EQ(workspace.data.model(kV8), PanelModel::V8);
}

TEST_F(SiteEditorsTest, APanelFitsItsPortAndHasItsFirstTimeZone) {
  database.insert("PORTS", {{"SYSTEMNO", 1}, {"DEVICENO", 1}, {"COMMSMODE", 4}});
  // Gives panel 2 the route that the new panel will ask for below.
  database.upsert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", kNewest}, {"ROUTE", "12"}});
  database.update("DROVA", {1, kV8}, {{"KVZFORMAT", "26WIEG"}});
  TZeltForm* form = open("TE_DrovaFrm");
  press(Qt::Key_F2);
  EXPECT_EQ(form->keyEdit("DROVANTEERNO")->text(), "3");
  // Tries to save, makes sure that the record is still a new one and returns the messages. Each
  // call below mends one thing and meets the next check, so the entries have to stay in this
  // order.
  const auto refused = [&] {
    press(Qt::Key_F3);
    EXPECT_TRUE(form->isNew());
    return boxes.takeTexts().join('|');
  };
  typeInto(form, "DESCRIPTION", "Gate");
  EXPECT_EQ(refused(), "Drovanteer type cannot be blank");
  form->pages().setValue("NODETYPE", 2);
  typeInto(form, "SECPASSWD", "123");
  EXPECT_EQ(refused(), "Password must be 10 digits long");
  typeInto(form, "SECPASSWD", "1234567890");
  EXPECT_EQ(refused(), "Mode must be selected");
  form->pages().setValue("MODE", 1);
  typeInto(form, "ROUTE", "12");
  EXPECT_EQ(refused(), "Route Address 12 used by Drovanteer 2");
  typeInto(form, "ROUTE", "13");
  // Turns to a page without the port, so that the refusal has to bring the port into view. The
  // digits typed after it, "7" and then "1", land there without the field being chosen.
  form->pages().setCurrentIndex(1);
  EXPECT_TRUE(refused().startsWith("The port number is blank"));
  EXPECT_TRUE(form->pages().control<TVEdit>("PORT")->isVisible());
  type("7");
  EXPECT_EQ(refused(), "Port 7 does not exist");
  type("1");
  EXPECT_EQ(refused(), "Cannot have Direct Mode\n-- Must set the Port \"Comms Mode\" to \"Direct\"");
  // Fits the port, which has mode 4 too, and so the last hindrance is gone.
  form->pages().setValue("MODE", 4);
  database.insert("USERS", {{"SYSTEMNO", 1}, {"DEVICENO", 5}});
  press(Qt::Key_F3);
  EXPECT_THAT(workspace.shell.said, IsEmpty());
  EXPECT_THAT(boxes.takeTexts(), IsEmpty());
  EXPECT_FALSE(form->isNew());
  const Row panel = *database.find("DROVA", {1, 3});
  EXPECT_EQ(panel.integer("ADDRESS"), 3);
  EXPECT_EQ(panel.text("KVZFORMAT"), "26WIEG");  // of the panel shown before: a site's cards are alike
  // Saving the panel has also stored its time zone 0, which lasts to the end of the day.
  EXPECT_EQ(stored("TIMEZONE", 3, 0).time("ENDTIME8"), QTime(23, 59, 59));
  EXPECT_THAT(takeQueue(), ElementsAre("1 2 3.16-16"));
  picture(form, "TE_DrovaFrm");

  // Its programming isn't sent from here.
  press(Qt::Key_D, Qt::ControlModifier);
  EXPECT_THAT(boxes.takeTexts(), IsEmpty());
  EXPECT_THAT(takeQueue(), ElementsAre("1 2 3.16-16"));

  // Its model stays; a V8 panel can't become another one yet, and none goes back.
  EXPECT_FALSE(form->pages().field("NODETYPE").widget->isEnabled());
  // Goes back to the V8 panel. The type set there is not saved, and F4 brings back its stored 1.
  press(Qt::Key_F6);
  form->pages().setValue("NODETYPE", 0);
  press(Qt::Key_F4);
  EXPECT_EQ(form->pages().number("NODETYPE"), 1);

  add("AREA", kV8, 1);
  const auto activate = [&](bool live) { database.update("ALRMSYS", {1}, {{"LIVESYSTEM", live}}); };
  // Runs when the question after F5 is already open, so the system turns live between the question
  // and its answer. The deletion must look again and leave the panel as it is.
  QMetaObject::invokeMethod(
      form, [&] { activate(true); }, Qt::QueuedConnection);  // while the question is open
  boxes.answers = {QMessageBox::Yes};
  press(Qt::Key_F5);
  EXPECT_TRUE(boxes.takeTexts().back().startsWith("It is illegal to edit this dialog while a system is active"));
  EXPECT_TRUE(database.exists("DROVA", {1, kV8}));
  activate(false);
  boxes.answers = {QMessageBox::Yes};
  // With the system inactive, the panel goes together with its area, and the form moves on to
  // panel 2.
  press(Qt::Key_F5);
  EXPECT_FALSE(database.exists("DROVA", {1, kV8}));
  EXPECT_FALSE(database.exists("AREA", {1, kV8}));
  EXPECT_EQ(form->keyEdit("DROVANTEERNO")->text(), "2");
}

}  // namespace
