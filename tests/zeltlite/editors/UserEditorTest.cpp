/*
 * Drives the user editor by keys, clicks, pasted text and taught cards, and checks what arrives in
 * the window, the database and the queue. A test usually stores users with addUser, opens the
 * editor, types, saves with F3, and then reads the message boxes, the rows and the queue. Answers
 * are laid ready in boxes.answers before the step that asks, and boxes.meanwhile acts while a
 * question is open. Changes made behind the editor's back are followed by refresh.Send and
 * processEvents where the window is meant to notice them. takeTexts and takeQueue empty what they
 * return, so each check sees what has come since the last one.
 */
#include <QCheckBox>
#include <QClipboard>
#include <QComboBox>
#include <QRadioButton>
#include <QTreeWidget>

#include "core/records/CommsModes.h"
#include "core/records/UnseenRecords.h"
#include "core/records/UserAccess.h"
#include "core/users/Cards.h"
#include "core/users/StoreUser.h"
#include "core/work/transfers/Transfers.h"
#include "machine/secrets/layoututil.h"
#include "support/AsRead.h"
#include "windows/Listeners.h"
#include "windows/lists/RowTable.h"
#include "windows/program/SuiteStyle.h"
#include "zeltlite/editors/EditorsFixture.h"
#include "zeltlite/editors/access/users/PanelGrid.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using enum PanelRows::Column;

// The V8 panel has no memory module. Both have door groups 1 and 2.
struct UserEditorTest : EditorsTest {
  // Both pointers stay null until openEditor has run; the helpers that type, teach or read cells
  // need them.
  TZeltForm* form = nullptr;
  PanelGrid* grid = nullptr;
  // Site code 12 and card number 345, which several tests type as numbers and expect back in this
  // raw form.
  const QString card = BuildRawCard26({12, 345});

  // Mode 1 puts both panels into use. Only the newest gets a module and a card format, so raw
  // cards belong to its row unless a test equips the other one too.
  UserEditorTest() {
    workspace.data.session.OperatorName = "Ann";
    database.update("DROVA", {1, kV8}, {{"MODE", 1}});
    database.update("DROVA", {1, kNewest}, {{"MODE", 1}, {"KVZINSTALLED", true}, {"KVZFORMAT", "26WIEG"}});
    for (const int panel : {kV8, kNewest}) {
      add("DOORGRP", panel, 1, {{"DESCRIPTION", "Staff"}});
      add("DOORGRP", panel, 2, {{"DESCRIPTION", "Cleaners"}});
    }
  }

  void openEditor() {
    form = open("TE_UserFrm");
    grid = form->findChild<PanelGrid*>();
  }
  // Stores past the editor and drops what this queues, so that later checks of the queue see the
  // editor's own entries. With a number that exists already it changes that user, which tests use
  // to act as another workplace.
  void addUser(int number, const char* name, Row fields = {}, const std::map<int, Row>& cards = {}) {
    storeUser(workspace.data, {number, fields.set("LAST_NAME", name), cards});
    takeQueue();
  }
  // Fields for addUser: a door group on each of the two panels, 0 for none, and the PIN in its
  // stored form.
  static Row doors(int onV8, int onNewest, const QString& pin = {}) {
    UserGroups groups;
    groups.set(kV8, GroupKind::Door, onV8);
    groups.set(kNewest, GroupKind::Door, onNewest);
    return {{"GROUPS", groups.bytes()}, {"PINCARDNO", EncodeOperatorPassword(pin)}};
  }
  // A missing user reads as an empty row, so a test can ask for single fields without looking
  // first.
  Row user(int number) { return database.find("USERS", {1, number}).value_or(Row()); }
  Row cardOf(int user, int panel) { return database.find("USERSCARDS", {1, user, 0, panel}).value_or(Row()); }
  // Three bytes per panel, the door group in the last of them: doors(1, 2) gives 000001 for the V8
  // panel and 000002 for the newest.
  QByteArray groupsOf(int number) { return user(number).bytes("GROUPS").left(6).toHex(); }

  // Rows follow the panel numbers from 1 on, hence the minus one. The page comes first, since the
  // keys that follow go to whatever has the focus.
  void goTo(int panel, int column) {
    form->pages().showPageOf(grid);
    grid->setFocus();
    grid->selectionModel()->setCurrentIndex(grid->rows().index(panel - 1, column), QItemSelectionModel::ClearAndSelect);
  }
  // The first key opens the cell, which stays open.
  void typeIntoCell(int panel, int column, const QString& text) {
    goTo(panel, column);
    for (const QChar key : text) type(key);
  }
  QString shown(int panel, int column) { return grid->rows().index(panel - 1, column).data().toString(); }

  // A known user other than 0 says that the card was recognised as his; the tests then leave the
  // raw data empty.
  void teach(const QString& raw, int panel = kNewest, int known = 0) {
    dynamic_cast<CardTeacher*>(form)->AssignTeachCardData(raw, known, panel, known != 0, "Offices", "Ann");
  }
  bool isTeaching() { return dynamic_cast<CardTeacher*>(form)->isTeaching(); }

  // Creates those that don't exist.
  enum class Copied { Changes, StandardValues };
  // Saves the shown user's changes, or all his standard values, to a range of numbers. The
  // controls are found by their order in the dialog, so a control added there can shift the
  // indices used here.
  void bulkSave(int first, int last, Copied copied) {
    // Set up before the click, because the dialog is served while it is open.
    withDialog([&](QDialog& dialog) {
      const auto choices = dialog.findChildren<QRadioButton*>();
      choices[1]->click();
      if (copied == Copied::StandardValues) choices.back()->click();
      dialog.findChildren<TVEdit*>()[1]->setNumber(first);
      dialog.findChildren<TVEdit*>()[2]->setNumber(last);
      dialog.findChild<QCheckBox*>()->click();
      boxes.answers = {QMessageBox::Yes};
      press(Qt::Key_Return);
      // The save runs on after the key, so the dialog has to be awaited before a test reads the
      // results.
      EXPECT_TRUE(comesTrue([&] { return !dialog.isVisible(); }));
    });
    click(form, "Bulk Save");
  }
};

// One new user goes through each refusal in turn, is put right by typing on, and is then saved,
// sent and deleted.
TEST_F(UserEditorTest, AUserIsMadeWithGroupsCardPinAndFreeFields) {
  database.insert("USRDEFLD", {{"SYSTEMNO", 1}, {"FIELDDESCRIPTION2", "Locker"}, {"FIELDDESCRIPTION12", "Car"}});
  database.insert("DEPARTMENT", {{"SYSTEMNO", 1}, {"DEVICENO", 1}, {"DESCRIPTION", "Sales"}});
  // The PIN is read back from the window further down. The next test goes without this option and
  // finds no digits there.
  workspace.data.session.OperatorOptions = 1;
  openEditor();
  enter(form, "_PIN", "0815");
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("A user needs a first or a last name."));
  // No field is chosen first: the refusal has to leave the keyboard where a name is missing.
  type("Jo");
  enter(form, "LAST_NAME", "Smith");
  form->pages().setValue("DEPARTMENT", "Sales");
  // Day before month: the end is 1 January and the start 2 January, so it is refused.
  enter(form, "START_DATE", "02/01/2020");
  enter(form, "END_DATE", "01/01/2020");
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("The end must be after the start."));
  enter(form, "END_DATE", "01/01/2050");
  auto* locker = form->findChild<QLineEdit*>("FIELDDESCRIPTION2");
  form->pages().showPageOf(locker);
  locker->setFocus();
  type("14");
  // Only free fields with a description are shown, here 2 and 12.
  EXPECT_FALSE(form->findChild<QLineEdit*>("FIELDDESCRIPTION1")->isVisible());

  // Two mistakes at once: a door group that the panel doesn't have, and a card number without a
  // site code. The card is complained of first, the group at the next save.
  typeIntoCell(kV8, DoorGroup, "3");
  typeIntoCell(kNewest, CardNo, "0000000345");
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Drovanteer 2: A card needs both a site code and a card number."));
  for (const char key : {'1', '2'}) type(QChar(key));  // the keyboard is where the site code is missing
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Drovanteer 1 has no Door Group 3."));
  // The refusal has moved the cell in hand to the wrong group, so the list opened next gives its
  // choice to this cell.
  EXPECT_EQ(grid->currentIndex(), grid->rows().index(kV8 - 1, DoorGroup));
  withDialog([](QDialog&) { press(Qt::Key_Return); });
  press(Qt::Key_F, Qt::ControlModifier);
  // Tab leads from the alarm group to the door group beside it, where the 2 is typed.
  goTo(kNewest, AlarmGroup);
  press(Qt::Key_Tab);
  type("2");
  withDialog([](QDialog&) { press(Qt::Key_Return); });  // it opens on that group
  press(Qt::Key_F, Qt::ControlModifier);
  press(Qt::Key_F3);

  ASSERT_FALSE(form->isNew() || form->IsModified()) << boxes.texts.join('|').toStdString();
  // Group 1 was picked from the list for the V8 panel, group 2 typed for the newest.
  EXPECT_EQ(groupsOf(1), "000001000002");
  // The department, then status 1 as stored, then status 1 as shown.
  EXPECT_EQ(user(1).text("DEPARTMENT") + user(1).text("STATUS") + form->pages().text("STATUS"), "Sales11");
  EXPECT_EQ(rawDataOf(cardOf(1, kNewest)), card);
  EXPECT_EQ(DecodeOperatorPassword(cardOf(1, kV8).text("PINCARDNO")), "0815");
  EXPECT_EQ(form->pages().text("_PIN"), "0815");
  EXPECT_EQ(database.find("USRDEINF", {1, 1})->text("FIELDDESCRIPTION2"), "14");
  // Without a module the V8 panel shows the user's number as the card number, here 1.
  EXPECT_EQ(shown(kV8, DoorGroup) + '/' + shown(kV8, CardNo) + '/' + shown(kNewest, Status), "1  Staff/1/Active");
  // Each entry ends in the panel and the range of users: 2.1-1 is panel 2, users 1 to 1.
  EXPECT_THAT(takeQueue(), ElementsAre("1 10 1.1-1", "1 10 2.1-1", "29 10 1.1-1", "34 10 2.1-1"));
  for (int page = 0; page < form->pages().count(); ++page) {
    form->pages().setCurrentIndex(page);
    QApplication::processEvents();
    picture(form, QString("user-%1").arg(page));
  }

  boxes.answers = {QMessageBox::Yes};
  press(Qt::Key_F5);
  // Each panel is sent a further entry besides the one that a save queues too.
  EXPECT_THAT(takeQueue(), ElementsAre("3 10 1.1-1", "3 10 2.1-1", "1 10 1.1-1", "1 10 2.1-1"));
  EXPECT_TRUE(form->isNew());
  // With the last user gone the form begins a new one, and the grid is back at its first row.
  EXPECT_EQ(grid->currentIndex(), grid->rows().index(0, AlarmGroup));
}

// The user stands above number 1000, has a department that is no longer in the list, and a PIN
// that isn't shown. Saves of other fields must carry these along untouched.
TEST_F(UserEditorTest, ASaveKeepsWhatTheOperatorLeftAloneOrMayNotSee) {
  addUser(1001, "Smith", doors(1, 1, "4711").set("DEPARTMENT", "Closed down"));
  openEditor();
  EXPECT_EQ(form->pages().text("DEPARTMENT"), "Closed down");
  EXPECT_FALSE(form->pages().text("_PIN").contains(QRegularExpression("[0-9]")));
  EXPECT_EQ(shown(kV8, RawData), "No PIN above user 1000");

  // Escape takes back what was typed into the cell, so the record counts as unchanged; Delete then
  // clears the group for good.
  typeIntoCell(kV8, DoorGroup, "2");
  press(Qt::Key_Escape);
  EXPECT_FALSE(form->IsModified());
  press(Qt::Key_Delete);
  typeIntoCell(kNewest, Status, "L");
  SuiteStyle style;
  // The cell's editor is still open here. Turning the wheel over it must not choose another status
  // than the L just typed.
  keyboard()->setStyle(&style);
  QWheelEvent wheel({5, 5}, keyboard()->mapToGlobal(QPointF(5, 5)), {}, {0, 120}, {}, {}, Qt::NoScrollPhase, false);
  QApplication::sendEvent(keyboard(), &wheel);               // to see the other panels
  // The stored group on the newest panel becomes 2 while the cleared one on the V8 panel is
  // unsaved. The save writes the operator's change alone, hence 000000 and 000002 below.
  database.update("USERS", {1, 1001}, doors(1, 2, "4711"));  // as an upload does
  workspace.data.refresh.Send();
  QApplication::processEvents();
  press(Qt::Key_F3);
  EXPECT_EQ(groupsOf(1001), "000000000002");
  EXPECT_EQ(CardStatus(cardOf(1001, kNewest).integer("STATUS")), CardStatus::Lost);
  EXPECT_EQ(DecodeOperatorPassword(cardOf(1001, kNewest).text("PINCARDNO")), "4711");
  EXPECT_EQ(user(1001).text("DEPARTMENT"), "Closed down");

  typeInto(form, "_PIN", "99");
  press(Qt::Key_F3);
  EXPECT_EQ(DecodeOperatorPassword(cardOf(1001, kNewest).text("PINCARDNO")), "99");

  // The line end must be dropped, or the PIN would be longer than the four digits expected below.
  QGuiApplication::clipboard()->setText("1234\n");  // as a spreadsheet copies a cell
  typeInto(form, "_PIN", "");
  press(Qt::Key_V, Qt::ControlModifier);
  press(Qt::Key_F3);
  EXPECT_EQ(DecodeOperatorPassword(cardOf(1001, kNewest).text("PINCARDNO")), "1234");

  // Raw data is pasted into its cell whole, without opening the cell first.
  QGuiApplication::clipboard()->setText(card);  // as the event log copies it
  goTo(kNewest, RawData);
  press(Qt::Key_V, Qt::ControlModifier);
  press(Qt::Key_F3);
  EXPECT_EQ(rawDataOf(cardOf(1001, kNewest)), card);
  EXPECT_THAT(boxes.texts, IsEmpty());
}

// A card is accepted only in teach mode, for a panel with a module, and for one card at a time. It
// is stored at once, without waiting for a save.
TEST_F(UserEditorTest, ATaughtCardGoesToTheSelectedRowAndToNobodyElse) {
  addUser(1, "Smith");
  addUser(2, "Jones");
  openEditor();
  // Teach mode is off, so the card is ignored and not refused.
  teach(card);
  EXPECT_TRUE(cardOf(1, kNewest).isEmpty());

  goTo(kV8, Panel);
  // A real click gives the button the chance to take the keyboard, and the space bar would then
  // switch the mode off.
  QTest::mouseClick(findButton(form, "KVZ Teach Mode"), Qt::LeftButton);
  press(Qt::Key_Space);
  EXPECT_TRUE(isTeaching()) << "a stray key ends it, or begins it";
  // The V8 row is selected, and that panel has no module to hold the card.
  EXPECT_THROW(teach(card), UserRefusal);
  // Left unsaved on purpose: teaching stores the card alone, which the check of PHONE below
  // confirms.
  typeInto(form, "PHONE", "12");
  goTo(kNewest, Panel);
  teach(card);
  picture(form, "user-teaching");
  EXPECT_EQ(cardOf(1, kNewest).text("CARDNO") + '/' + shown(kNewest, CardNo), "345/345");
  EXPECT_THAT(takeQueue(), ElementsAre("1 10 1.1-1", "1 10 2.1-1"));
  // One entry for the user's creation and one for the card.
  EXPECT_EQ(database.rows("USRJRNL", {1, 1}).size(), 2u);
  EXPECT_THAT(database.rows("ALARM", {1}).at(0).text("ALARMDETAILS").toStdString(),
              AllOf(HasSubstr("KVZ Teach Mode: (26."), HasSubstr("assigned to User 1 (Smith), Drova 2")));
  EXPECT_TRUE(user(1).isNothing("PHONE"));
  EXPECT_FALSE(isTeaching()) << "the next card at the reader may be a stranger's";
  click(form, "KVZ Teach Mode");
  // Saving the phone number doesn't end teach mode, but moving on to the next user does.
  press(Qt::Key_F3);
  EXPECT_TRUE(isTeaching());

  press(Qt::Key_F8);
  EXPECT_FALSE(isTeaching());
  click(form, "KVZ Teach Mode");
  // User 2 is shown now, and the card belongs to user 1 since it was taught.
  EXPECT_THROW(teach(card), UserRefusal);
  // For a card that was recognised the operator gets a message that names its holder, and nothing
  // is thrown.
  teach({}, kNewest, 1);
  EXPECT_THAT(workspace.shell.said.last().toStdString(), HasSubstr("already exists.\r\n(User 1, Drovanteer 2)"));
  database.update("DROVA", {1, kV8}, {{"KVZINSTALLED", true}});
  addUser(1, "Smith", {}, {{kV8, cardOfRawData({}, card)}});
  EXPECT_THROW(teach({}, kV8, 1), UserRefusal);  // a known card, read at another panel
  EXPECT_TRUE(cardOf(2, kNewest).isEmpty());
}

// The list of panels changes while a row is selected and teach mode is on. Selection and teaching
// must stay with their panel, or end with it.
TEST_F(UserEditorTest, WhatIsMeantForOnePanelGoesToNoOther) {
  addUser(1, "Smith", doors(1, 1));
  openEditor();
  goTo(kNewest, DoorGroup);
  click(form, "KVZ Teach Mode");
  grid->setFocus();
  const auto changePanels = [&](const std::function<void()>& change) {
    change();  // at another workplace
    workspace.data.refresh.Send();
    QApplication::processEvents();
  };
  // The other row changes its name and gets a module, which must not move the selection.
  changePanels([&] { database.update("DROVA", {1, kV8}, {{"DESCRIPTION", "Gate"}, {"KVZINSTALLED", true}}); });
  EXPECT_EQ(grid->currentPanel(), kNewest);
  teach(card);
  EXPECT_EQ(rawDataOf(cardOf(1, kNewest)), card);
  // The door group of the newest panel goes, and the one of the V8 panel stays.
  press(Qt::Key_Delete);
  EXPECT_EQ(shown(kV8, DoorGroup) + '/' + shown(kNewest, DoorGroup), "1  Staff/");

  click(form, "KVZ Teach Mode");
  // The selected panel itself disappears now. Delete must not reach the row that is left, and a
  // card must not be taught to it.
  changePanels([&] { database.remove("DROVA", {1, kNewest}); });
  press(Qt::Key_Delete);
  EXPECT_EQ(shown(kV8, DoorGroup), "1  Staff");
  EXPECT_FALSE(isTeaching());
}

// The three users differ in how their cards relate: the same card on both panels, two different
// cards, and the same card that is already void on one of them.
TEST_F(UserEditorTest, ALostCardIsLostOnEveryPanelUntilAnotherTakesItsPlace) {
  const Row format{{"KVZINSTALLED", true}, {"KVZFORMAT", "26WIEG"}};
  const auto numbered = [&](quint32 number) { return cardOfRawData(format, BuildRawCard26({12, number})); };
  database.update("DROVA", {1, kV8}, format);
  addUser(1, "Smith", doors(1, 1), {{kV8, numbered(345)}, {kNewest, numbered(345)}});
  addUser(2, "Jones", doors(1, 1), {{kV8, numbered(346)}, {kNewest, numbered(347)}});
  addUser(3, "Brown", doors(1, 1),
          {{kV8, numbered(349).set("STATUS", int(CardStatus::Void))}, {kNewest, numbered(349)}});
  openEditor();
  // The loss is entered on the newest panel. It reaches the V8 panel for user 1, leaves user 2's
  // other card active, and leaves user 3's void.
  for (const char* onV8 : {"Lost", "Active", "Void"}) {
    typeIntoCell(kNewest, Status, "L");
    press(Qt::Key_F3);
    EXPECT_EQ(shown(kNewest, Status) + '/' + shown(kV8, Status), QString("Lost/") + onV8);
    press(Qt::Key_F8);
  }
  // Back at user 1, whose loss was stored for both panels.
  press(Qt::Key_F6);
  EXPECT_EQ(shown(kV8, Status), "Lost");
  // Found works like lost: the status set on one row shows on the other as soon as the cell is
  // left, before a save.
  typeIntoCell(kV8, Status, "A");
  goTo(kV8, Panel);
  EXPECT_EQ(shown(kNewest, Status), "Active") << "it is found again";
  typeIntoCell(kV8, Status, "L");
  // A new number in place of the lost card makes both panels active again and gives both the new
  // card.
  typeIntoCell(kNewest, CardNo, "348");
  press(Qt::Key_F3);
  EXPECT_EQ(shown(kNewest, Status) + '/' + shown(kV8, Status), "Active/Active");
  EXPECT_EQ(shown(kV8, CardNo), "348");

  // Loss and replacement are typed before a single save, so the other panel gets the new card
  // without having been lost in between.
  typeIntoCell(kNewest, Status, "L");
  typeIntoCell(kNewest, CardNo, "351");
  press(Qt::Key_F3);
  EXPECT_EQ(shown(kV8, CardNo) + '/' + shown(kV8, Status), "351/Active") << "both in one save";

  typeIntoCell(kNewest, Status, "L");
  goTo(kNewest, Panel);
  click(form, "KVZ Teach Mode");
  // Teaching stores the card while the loss is still unsaved. The save that follows must not bring
  // the loss back.
  teach(rawDataOf(numbered(352)));
  press(Qt::Key_F3);
  EXPECT_EQ(shown(kV8, CardNo) + '/' + shown(kV8, Status), "352/Active") << "taught before the save";

  // Now the user himself is lost. A taught card replaces the old one on both panels and shows him
  // as active again.
  form->pages().setValue("STATUS", int(UserStatus::Lost));
  press(Qt::Key_F3);
  goTo(kV8, Panel);
  click(form, "KVZ Teach Mode");
  teach(rawDataOf(numbered(350)));
  EXPECT_EQ(shown(kNewest, CardNo) + '/' + shown(kV8, CardNo), "350/350");
  EXPECT_EQ(form->pages().number("STATUS"), int(UserStatus::Active));
}

// A new card turns a lost user active in the window first. Only a save that comes after that
// stores it, and a status chosen by hand wins.
TEST_F(UserEditorTest, ALostUserIsLetInAgainOnlyAsTheWindowShows) {
  const auto numbered = [&](int number) { return BuildRawCard26({12, quint32(number)}); };
  const Row lost = doors(0, 1).set("STATUS", statusText(UserStatus::Lost));
  addUser(1, "Smith", lost, {{kNewest, cardOfRawData({{"KVZFORMAT", "26WIEG"}}, card)}});
  openEditor();
  const auto* warning = form->findChild<QLabel*>("ShutOut");
  // The status follows the card by way of events, which have to be handled before it is read.
  const auto status = [this] {
    QApplication::processEvents();
    return UserStatus(form->pages().number("STATUS"));
  };
  const auto enterCard = [&](int number) {
    typeIntoCell(kNewest, CardNo, QString::number(number));
    press(Qt::Key_Return);
  };
  // The window proposes Active, while the database still says Lost.
  enterCard(346);
  EXPECT_EQ(status(), UserStatus::Active);
  EXPECT_EQ(warning->text(), "");
  EXPECT_EQ(statusOf(user(1)), UserStatus::Lost);
  // With the old number back nothing has changed, so the proposal is withdrawn and the form counts
  // as unmodified.
  enterCard(345);
  EXPECT_EQ(status(), UserStatus::Lost) << "that was a typing mistake";
  EXPECT_FALSE(form->IsModified());
  enterCard(346);
  // Lost is now the operator's own choice, which the next card, 347, must not overturn.
  form->pages().setValue("STATUS", int(UserStatus::Lost));
  enterCard(347);
  typeIntoCell(kNewest, DoorGroup, "2");
  press(Qt::Key_F3);
  EXPECT_EQ(rawDataOf(cardOf(1, kNewest)), numbered(347));
  EXPECT_EQ(statusOf(user(1)), UserStatus::Lost) << "as the operator has chosen";

  goTo(kNewest, Panel);
  click(form, "KVZ Teach Mode");
  teach(numbered(348));
  // The taught card is stored at once, the status isn't. It takes the next save to let the user
  // in.
  EXPECT_EQ(rawDataOf(cardOf(1, kNewest)), numbered(348));
  EXPECT_EQ(statusOf(user(1)), UserStatus::Lost);
  EXPECT_EQ(status(), UserStatus::Active);
  typeIntoCell(kNewest, DoorGroup, "1");
  press(Qt::Key_F3);
  EXPECT_EQ(statusOf(user(1)), UserStatus::Active);
}

// The cell is still open when the save begins, so the operator hasn't seen the status change yet.
// The save must stop, show it, and wait to be repeated.
TEST_F(UserEditorTest, NoSaveLetsInALostUserBeforeTheWindowHasShownIt) {
  const Row lost = doors(0, 1).set("STATUS", statusText(UserStatus::Lost));
  addUser(1, "Smith", lost, {{kNewest, cardOfRawData({{"KVZFORMAT", "26WIEG"}}, card)}});
  database.update("DROVA", {1, kNewest}, {{"MODE", 1}, {"UNSEEN", unseenAtFirst()}});  // which is asked about
  openEditor();
  const auto close = [this] { form->mayClose(); };
  // Three ways to a save: the key itself, moving on to the next user, and closing the window.
  for (const std::function<void()>& save :
       std::initializer_list<std::function<void()>>{[] { press(Qt::Key_F3); }, [] { press(Qt::Key_F8); }, close}) {
    typeIntoCell(kNewest, CardNo, "346");
    // More answers than the first question needs, so it isn't a missing Yes that holds the save
    // back.
    boxes.answers = {QMessageBox::Yes, QMessageBox::Yes, QMessageBox::Yes};
    save();
    EXPECT_THAT(boxes.takeTexts().join(" ").toStdString(), HasSubstr("from Lost to Active"));
    EXPECT_EQ(statusOf(user(1)), UserStatus::Lost);
    // The keyboard is put on the status that the operator has to look at.
    EXPECT_EQ(form->focusWidget(), form->pages().field("STATUS").widget);
    EXPECT_EQ(form->pages().number("STATUS"), int(UserStatus::Active));
    // Drops the changes, so the next way of saving starts from the stored user.
    press(Qt::Key_F4);
  }

  // A card is held to the reader while the question is open.
  goTo(kNewest, Panel);
  click(form, "KVZ Teach Mode");
  typeInto(form, "LAST_NAME", "Smythe");
  boxes.answers = {QMessageBox::Yes};
  // The card arrives between the question and its answer. The name is saved as asked for, and the
  // status, which the operator hadn't seen change, stays as stored.
  boxes.meanwhile = [&] { teach(BuildRawCard26({12, 347})); };
  press(Qt::Key_F3);
  EXPECT_EQ(user(1).text("LAST_NAME"), "Smythe");
  EXPECT_EQ(statusOf(user(1)), UserStatus::Lost);
}

// User 1 has the card on the newest panel, user 2 has none, and user 3 has one spare card on both
// panels. Giving the same card to two people on different panels is asked about, on the same panel
// refused.
TEST_F(UserEditorTest, WhoeverGivesAwayACardThatOpensForAnotherIsTold) {
  database.update("DROVA", {1, kV8}, {{"KVZINSTALLED", true}, {"KVZFORMAT", "26WIEG"}});
  addUser(1, "Smith", {}, {{kNewest, cardOfRawData({}, card)}});
  addUser(2, "Jones");
  const Row spare = cardOfRawData({}, BuildRawCard26({12, 346}));
  addUser(3, "Brown", {}, {{kV8, spare}, {kNewest, spare}});
  openEditor();
  press(Qt::Key_F8);
  const auto* state = form->findChild<QLabel*>("Unsaved");
  const auto* warning = form->findChild<QLabel*>("ShutOut");
  // The label names the first thing that is missing: a group, and once there is one, a card or PIN
  // for that panel.
  EXPECT_EQ(warning->text(), "Nothing lets this user in without a group.");
  typeIntoCell(kNewest, DoorGroup, "1");
  press(Qt::Key_Return);
  EXPECT_EQ(warning->text(), "No card and no PIN for Drovanteer 2.");
  press(Qt::Key_F4);
  typeIntoCell(kV8, RawData, card);
  // The mark for unsaved changes comes with a delay, so it is awaited.
  EXPECT_TRUE(comesTrue([&] { return state->text() == "Not saved"; }));
  const char* const told = "On Drovanteer 2 this card belongs to user 1 (Smith), and opens there for him alone.";
  // No answer is laid ready, so the question isn't agreed to and the card stays unsaved.
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(), ElementsAre(QString(told) + "\n\nSave anyway?"));
  EXPECT_EQ(rawDataOf(cardOf(2, kV8)), "");
  press(Qt::Key_F4);
  EXPECT_TRUE(comesTrue([&] { return state->text().isEmpty(); }));

  goTo(kV8, Panel);
  click(form, "KVZ Teach Mode");
  // Whoever holds a card to the reader can't answer a question, so the card is stored and the same
  // words come as a message.
  teach(card, kV8);
  EXPECT_EQ(workspace.shell.said.last(), QString("window: ") + told);
  EXPECT_EQ(rawDataOf(cardOf(2, kV8)), card);
  // Now both would hold the card on the same panel. The text lacks the question, since this can't
  // be saved at all.
  typeIntoCell(kNewest, RawData, card);
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("On Drovanteer 2 this card belongs to user 1 (Smith)."));
  press(Qt::Key_F4);

  press(Qt::Key_F8);
  // User 3 loses the card on the V8 panel only, and the newest still has it.
  goTo(kV8, RawData);
  press(Qt::Key_Delete);
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts().join("").toStdString(),
              testing::StartsWith("On Drovanteer 2 this user keeps the card that you have taken away."));
}

// The stored card was made with another format than the panel has now. Typing the same number
// makes it anew, with the site code 12 that it had.
TEST_F(UserEditorTest, ACardThatIsTypedAgainFitsTheFormatThatWasPutRight) {
  const Row wrong{{"KVZINSTALLED", true}, {"KVZFORMAT", "27PELAR"}};
  addUser(1, "Smith", doors(1, 1), {{kNewest, cardOfNumbers(wrong, "12", "345")}});
  openEditor();
  typeIntoCell(kNewest, CardNo, "345");
  press(Qt::Key_F3);
  EXPECT_EQ(rawDataOf(cardOf(1, kNewest)), card);
  // By now the card fits, so the same number is no change.
  typeIntoCell(kNewest, CardNo, "345");
  press(Qt::Key_Return);
  EXPECT_FALSE(form->IsModified());
}

// The click on the tab leaves the cell open. F3 must still reach the form, and the 2 in the cell
// must be part of the save.
TEST_F(UserEditorTest, WhoeverLooksAtAnotherPageWhileACellIsOpenCanStillSaveByKey) {
  addUser(1, "Smith", doors(1, 1));
  openEditor();
  typeIntoCell(kNewest, DoorGroup, "2");
  QTabBar* tabs = form->pages().tabBar();
  QTest::mouseClick(tabs, Qt::LeftButton, {}, tabs->tabRect(0).center());
  press(Qt::Key_F3);
  EXPECT_EQ(groupsOf(1), "000001000002");
}

// User 2 already has 2222, so it is refused. The refusal marks the PIN, and typing replaces it,
// while the group typed before is kept for the next save.
TEST_F(UserEditorTest, WhatIsTypedAfterAPinWasRefusedIsTheNewPin) {
  addUser(1, "Smith", doors(1, 1, "1111"));
  addUser(2, "Jones", doors(1, 1, "2222"));
  openEditor();
  typeInto(form, "_PIN", "2222");
  typeIntoCell(kNewest, DoorGroup, "2");
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("This PIN can't be used on Drovanteer 1. Choose another one."));
  type("3333");
  press(Qt::Key_F3);
  EXPECT_EQ(DecodeOperatorPassword(cardOf(1, kNewest).text("PINCARDNO")), "3333");
  EXPECT_EQ(groupsOf(1), "000001000002");
}

// There are no users yet, so the editor offers number 1, which another workplace then takes. The
// refusal marks the number, and what was typed stays for number 2.
TEST_F(UserEditorTest, WhatIsTypedAfterANumberWasTakenElsewhereIsTheNextNumber) {
  openEditor();
  enter(form, "FIRST_NAME", "Jo");
  addUser(1, "Smith");
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("There is already a record with this number."));
  type("2");
  press(Qt::Key_F3);
  EXPECT_EQ(user(2).text("FIRST_NAME"), "Jo");
}

// Starts the new user from user 2, so that F7 has a way back to the highest number.
TEST_F(UserEditorTest, PreviousLeadsFromANewUserToTheOneBefore) {
  for (const int number : {1, 2}) addUser(number, "Smith");
  openEditor();
  for (const auto key : {Qt::Key_F9, Qt::Key_F2, Qt::Key_F7}) press(key);
  EXPECT_EQ(form->windowTitle(), "User Details : No. 2 (Smith)");
}

// The refresh must not move the form on to user 1, who was unknown to the editor when it was
// opened.
TEST_F(UserEditorTest, ANewUserStaysWhereNoneWasKnownBefore) {
  openEditor();
  addUser(1, "Smith");
  press(Qt::Key_F2);
  workspace.data.refresh.Send();
  EXPECT_TRUE(form->isNew());
  EXPECT_EQ(form->keyEdit("DEVICENO")->number(), 2);
}

// What that panel still reports of him would be said of the next.
TEST_F(UserEditorTest, NobodyGetsTheNumberOfAUserWhomAPanelStillKnows) {
  // A deletion waits in the queue until it is sent. Number 1 is passed over until then, so 3 comes
  // first, and 1 once the queue has been taken.
  addUser(1, "Smith");
  addUser(2, "Jones");
  deleteUser(workspace.data, 1);
  openEditor();
  press(Qt::Key_F2);
  EXPECT_EQ(form->keyEdit("DEVICENO")->number(), 3);
  takeQueue();
  press(Qt::Key_F2);
  EXPECT_EQ(form->keyEdit("DEVICENO")->number(), 1);
}

// The number is typed but not yet confirmed when the mouse is used. The click has to land on the
// user with that number, not on the one still shown.
TEST_F(UserEditorTest, WhatIsClickedAfterANumberWasTypedIsThatUsers) {
  addUser(1, "Smith");
  addUser(2, "Jones");
  openEditor();
  // As from a touchpad, or when the program was busy.
  const auto tap = [this](const QWidget* button) {
    // A few pixels from the left edge, so that on a check box the press meets the box itself.
    const QPointF place = button->mapTo(form->window(), QPointF(8, button->height() / 2));
    for (const auto type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease}) {
      const Qt::MouseButtons held = type == QEvent::MouseButtonPress ? Qt::LeftButton : Qt::NoButton;
      QMouseEvent event(type, place, form->window()->mapToGlobal(place), Qt::LeftButton, held, Qt::NoModifier);
      // Sent to the window and not to the widget, so that Qt finds the target and moves the focus
      // as it does for a real mouse. Press and release follow each other with no other event
      // between them.
      QApplication::sendEvent(form->window()->windowHandle(), &event);
    }
  };
  type("2");
  tap(form->pages().control<QWidget>("USERTRACE"));
  press(Qt::Key_F3);
  // The box was ticked for user 2, whose number was typed, and not for user 1, who was shown.
  EXPECT_TRUE(user(2).boolean("USERTRACE"));
  EXPECT_FALSE(user(1).boolean("USERTRACE"));

  form->keyEdit("DEVICENO")->setFocus();
  type("1");
  tap(findButton(form, "Journal"));
  ASSERT_TRUE(comesTrue([this] { return workspace.find("TE_CrdJnlFrm"); }));
  EXPECT_EQ(workspace.find("TE_CrdJnlFrm")->findChild<TVEdit*>()->text(), "1");

  // The same by way of a tab: the page that opens has to show user 2.
  form->keyEdit("DEVICENO")->setFocus();
  type("2");
  QTabBar* tabs = form->pages().tabBar();
  QTest::mouseClick(tabs, Qt::LeftButton, {}, tabs->tabRect(1).center());
  EXPECT_TRUE(comesTrue([this] { return form->pages().value("LAST_NAME") == "Jones"; }));
}

// All keys wait in a row then.
TEST_F(UserEditorTest, WhatIsTypedWhileTheProgramIsBusyGoesToTheUserOfThatNumber) {
  addUser(1, "Smith");
  addUser(2, "Jones");
  openEditor();
  const auto typeAtOnce = [this](const QString& keys) {
    for (const QChar key : keys) {
      // For letters and digits Qt's key code is the capital's character code, so j is sent as
      // Key_J. Tab and Return have codes of their own.
      const int code = key == '\t' ? int(Qt::Key_Tab) : key == '\r' ? int(Qt::Key_Return) : key.toUpper().unicode();
      QKeyEvent typed(QEvent::KeyPress, code, Qt::NoModifier, key);
      QApplication::sendEvent(form->window()->windowHandle(), &typed);
    }
  };
  // The name follows the Tab at once, before the form has had time to load user 2.
  typeAtOnce("2\tJo");
  press(Qt::Key_F3);
  EXPECT_EQ(user(2).text("FIRST_NAME"), "Jo");
  EXPECT_EQ(user(1).text("FIRST_NAME"), "");

  form->keyEdit("DEVICENO")->setFocus();
  boxes.answers = {QMessageBox::No};
  // Number 3 doesn't exist, so Return asks. The 1 behind it was typed blind and must neither
  // answer the question nor become the number.
  typeAtOnce("3\r1");
  EXPECT_EQ(boxes.takeTexts().size(), 1);
  EXPECT_EQ(form->keyEdit("DEVICENO")->text(), "2") << "typed before the question could be read";
}

TEST_F(UserEditorTest, WhoeverLeafsOnWhileTheDatabaseIsAwayStaysAtTheUser) {
  // Each user's card number is his own number, so a half-done change of record would show in the
  // grid.
  for (const quint32 number : {1, 2, 3, 4})
    addUser(int(number), "Smith", {}, {{kNewest, {{"RAWCARDDATA", BuildRawCard26({12, number})}}}});
  openEditor();
  press(Qt::Key_F8);
  press(Qt::Key_F8);
  // Two steps have led to user 3. The third fails with one message, and number and card must both
  // still be his.
  workspace.database->connection().close();
  boxes.answers = {QMessageBox::Ok};
  press(Qt::Key_F8);
  EXPECT_EQ(boxes.takeTexts().size(), 1);
  EXPECT_EQ(form->keyEdit("DEVICENO")->text(), "3");
  EXPECT_EQ(shown(kNewest, RawData), BuildRawCard26({12, 3}));
}

TEST_F(UserEditorTest, ANewUserDoesntGetTheGroupsOfTheOneBeforeWhenTheDatabaseGoesDuringTheQuestion) {
  addUser(1, "Smith", doors(1, 2));
  openEditor();
  boxes.answers = {QMessageBox::Yes, QMessageBox::Ok};
  // The first Yes agrees to create user 5, and the connection goes while that is asked. The second
  // box reports the failure, and the form is back at user 1.
  boxes.meanwhile = [&] { workspace.database->connection().close(); };
  enter(form, "DEVICENO", "5");
  EXPECT_EQ(boxes.takeTexts().size(), 2);
  EXPECT_EQ(form->keyEdit("DEVICENO")->text(), "1");
  EXPECT_FALSE(form->isNew());
}

// One question, answered with No, is enough. Dropping the changes must not bring a second message
// about the database.
TEST_F(UserEditorTest, WhoDoesntWantHisChangesCanAlsoLeaveWhileTheDatabaseIsAway) {
  addUser(1, "Smith", doors(1, 2));
  openEditor();
  enter(form, "FIRST_NAME", "Jo");
  workspace.database->connection().close();
  boxes.answers = {QMessageBox::No};
  EXPECT_TRUE(form->mayClose());
  EXPECT_EQ(boxes.takeTexts().size(), 1);
}

// The V8 panel holds no raw card, but its site code 12 and the user's number 345 make up the same
// card, so the loss applies there too.
TEST_F(UserEditorTest, ALostCardIsAlsoLostOnAPanelThatKnowsItByItsNumbers) {
  database.insert("SYSOPT", {{"SYSTEMNO", 1}, {"DROVANTEERNO", kV8}, {"SITECODEA", "12"}});
  addUser(345, "Smith", doors(1, 1), {{kNewest, {{"RAWCARDDATA", card}, {"SITECODE", "12"}, {"CARDNO", "345"}}}});
  openEditor();
  typeIntoCell(kNewest, Status, "L");
  press(Qt::Key_F3);
  EXPECT_EQ(shown(kV8, Status), "Lost");
}

// User 1 is shown and changed, user 2 exists without a name, and number 3 is free. The new group
// goes to all three, while PIN and picture belong to one person and aren't copied.
TEST_F(UserEditorTest, ABulkSaveAddsAGroupAndTheJournalShowsIt) {
  addUser(1, "Smith", doors(1, 0, "1111"));
  addUser(2, "", doors(2, 0, "2222"));
  openEditor();
  typeInto(form, "_PIN", "3333");
  form->pages().setValue("PICTURE", QByteArray("jpeg"));
  typeIntoCell(kNewest, DoorGroup, "2");
  // Another operator from here on, so the journal can tell the two entries of user 1 apart.
  workspace.data.session.OperatorName = "Bob";
  bulkSave(1, 3, Copied::Changes);
  EXPECT_EQ(boxes.texts.last(), "3 records were changed.");
  // The V8 groups 1 and 2 stay as they were, and the newest panel gets group 2 for each.
  EXPECT_EQ(groupsOf(1) + ' ' + groupsOf(2) + ' ' + groupsOf(3), "000001000002 000002000002 000000000002");
  EXPECT_EQ(DecodeOperatorPassword(cardOf(2, kNewest).text("PINCARDNO")), "2222");
  EXPECT_TRUE(user(3).isNothing("PINCARDNO") && user(3).isNothing("PICTURE"));
  EXPECT_EQ(statusOf(user(3)), UserStatus::Active);

  click(form, "Journal");
  QApplication::processEvents();
  QWidget* journal = workspace.find("TE_CrdJnlFrm");
  ASSERT_TRUE(journal);
  picture(journal, "journal");
  const QAbstractItemModel& entries = *journal->findChild<RowTable*>()->model();
  ASSERT_EQ(entries.rowCount(), 2);
  EXPECT_EQ(entries.index(0, 2).data().toString() + entries.index(1, 2).data().toString(), "AnnBob");
  auto* groups = journal->findChild<QTreeWidget*>();
  ASSERT_EQ(groups->topLevelItemCount(), 2);
  EXPECT_EQ(groups->topLevelItem(1)->text(2), "2  Cleaners");
  // One entry back, from Bob's change to Ann's, where the user had a group on one panel only.
  press(Qt::Key_F7);
  EXPECT_EQ(groups->topLevelItemCount(), 1);
  // Without a number the journal lists everybody: two entries each for users 1 and 2, and one for
  // user 3.
  journal->findChild<TVEdit*>()->clear();
  EXPECT_EQ(entries.rowCount(), 5);
}

TEST_F(UserEditorTest, ABulkSaveTellsThatOthersKeepAnotherGroup) {
  addUser(1, "Smith", doors(1, 1));
  addUser(2, "Jones", doors(2, 1));
  openEditor();
  // Group 0 takes away group 1. User 2 has group 2 there, which isn't the one taken away, so he
  // keeps it.
  typeIntoCell(kV8, DoorGroup, "0");
  bulkSave(1, 2, Copied::Changes);
  EXPECT_EQ(groupsOf(1) + ' ' + groupsOf(2), "000000000001 000002000001");
  EXPECT_EQ(boxes.takeTexts().filter("Users who have another group keep it.").size(), 1);
}

// User 2 gets the groups but keeps name, status and end. User 3 is new and has nothing to keep, so
// he takes over the name as well.
TEST_F(UserEditorTest, ABulkSaveOfAllStandardValuesLeavesEverybodyWhoHeIs) {
  addUser(1, "Smith", doors(1, 0, "1111"));
  addUser(2, "Jones", {{"STATUS", statusText(UserStatus::Lost)}, {"END_DATE", QDate(2050, 1, 1)}});
  openEditor();
  bulkSave(2, 3, Copied::StandardValues);
  EXPECT_EQ(groupsOf(2) + ' ' + groupsOf(3), groupsOf(1) + ' ' + groupsOf(1));
  EXPECT_EQ(user(2).text("LAST_NAME"), "Jones");
  EXPECT_EQ(statusOf(user(2)), UserStatus::Lost);
  EXPECT_EQ(user(2).date("END_DATE"), QDate(2050, 1, 1));
  EXPECT_EQ(user(3).text("LAST_NAME"), "Smith");

  // The same again means what is shown by then.
  addUser(1, "Smith", doors(2, 0, "1111"));
  // The editor has to load the new group before the second run, or the values of the first would
  // be copied again.
  workspace.data.refresh.Send();
  QApplication::processEvents();
  bulkSave(2, 3, Copied::StandardValues);
  EXPECT_EQ(groupsOf(2), groupsOf(1));
}

// The new card lets user 1 in, whose card it is. User 2 takes over the group alone and stays lost.
TEST_F(UserEditorTest, ABulkSaveLetsInNoOtherLostUserWithTheNewCardOfOne) {
  const Row lost = doors(0, 1).set("STATUS", statusText(UserStatus::Lost));
  addUser(1, "Smith", lost, {{kNewest, cardOfRawData({{"KVZFORMAT", "26WIEG"}}, card)}});
  addUser(2, "Jones", lost);
  openEditor();
  typeIntoCell(kNewest, CardNo, "346");
  // Return ends the cell, so the window has shown the new status before the bulk save begins.
  press(Qt::Key_Return);
  typeIntoCell(kNewest, DoorGroup, "2");
  bulkSave(1, 2, Copied::Changes);
  EXPECT_EQ(groupsOf(2), groupsOf(1));
  EXPECT_EQ(statusOf(user(1)), UserStatus::Active);
  EXPECT_EQ(statusOf(user(2)), UserStatus::Lost);
}

// The new end would let user 1 in again, but his save is refused. What that attempt had prepared
// must not reach user 2 by the bulk save.
TEST_F(UserEditorTest, ABulkSaveLetsInNoLostUserAfterARefusedSaveOfAnExpiredOne) {
  addUser(1, "Smith", {{"STATUS", statusText(UserStatus::Expired)}, {"END_DATE", QDate(2020, 1, 1)}});
  addUser(2, "Jones", doors(0, 1).set("STATUS", statusText(UserStatus::Lost)));
  database.update("DROVA", {1, kNewest}, {{"MODE", 1}, {"UNSEEN", unseenAtFirst()}});
  openEditor();
  enter(form, "END_DATE", "01/01/2050");
  boxes.answers = {QMessageBox::No};
  press(Qt::Key_F3);
  EXPECT_EQ(statusOf(user(1)), UserStatus::Expired);
  // From here on the panel raises no question, so both answers below belong to the bulk save.
  database.update("DROVA", {1, kNewest}, {{"UNSEEN", kAllSeen}});
  withDialog([&](QDialog& dialog) {
    dialog.findChildren<QRadioButton*>()[1]->click();
    dialog.findChildren<TVEdit*>()[1]->setNumber(1);
    dialog.findChildren<TVEdit*>()[2]->setNumber(2);
    boxes.answers = {QMessageBox::Yes, QMessageBox::Yes};  // also to letting in the expired
    press(Qt::Key_Return);
    EXPECT_TRUE(comesTrue([&] { return !dialog.isVisible(); }));
  });
  click(form, "Bulk Save");
  EXPECT_EQ(user(2).date("END_DATE"), QDate(2050, 1, 1));
  EXPECT_EQ(statusOf(user(2)), UserStatus::Lost);
}

// The limit is set so that the bulk save has to stop early. It tells the last number it did, and a
// second run from the next one finishes the work.
TEST_F(UserEditorTest, ABulkSaveLeavesRoomInTheQueueForALostCardAndTellsWhereToGoOn) {
  constexpr int kUsers = 300;  // more than one step takes
  for (int number = 1; number <= kUsers; ++number) addUser(number, "Smith");
  openEditor();
  workspace.data.session.NonTimedCommandThreshold = 190'005;  // or hundreds of thousands would have to wait
  typeInto(form, "EXTENSION", "12");
  typeIntoCell(kNewest, DoorGroup, "2");
  // Neither range nor choice is changed, so Return takes what the dialog offers.
  withDialog([&](const QDialog& dialog) {
    boxes.answers = {QMessageBox::Yes};
    press(Qt::Key_Return);
    EXPECT_TRUE(comesTrue([&] { return !dialog.isVisible(); }));
  });
  click(form, "Bulk Save");
  // The numbers run from 1 without gaps, so the count of changed records equals the last number
  // done, which the back reference checks.
  const QRegularExpression told("^(\\d+) records were changed.*ended behind number \\1\\.",
                                QRegularExpression::DotMatchesEverythingOption);
  const QRegularExpressionMatch match = told.match(boxes.texts.last());
  ASSERT_TRUE(match.hasMatch()) << boxes.texts.last().toStdString();
  const int last = match.captured(1).toInt();
  // The last changed user has the 12 and the next one nothing, so together they read 12.
  EXPECT_EQ(user(last).text("EXTENSION") + user(last + 1).text("EXTENSION"), "12");
  takeQueue();
  // A change by the panel, and the refresh after it, must not make the editor forget what it has
  // to copy on.
  database.update("USERS", {1, 1}, {{"LSTDR_REGION", 2}});  // he has gone through a door
  workspace.data.refresh.Send();
  QApplication::processEvents();
  bulkSave(last + 1, kUsers, Copied::Changes);
  EXPECT_EQ(user(last + 1).text("EXTENSION"), "12");
  EXPECT_EQ(groupsOf(last + 1), groupsOf(1));
}

// User 1 has no dates and isn't sent. User 40000 has an end and goes to both panels.
TEST_F(UserEditorTest, TheDatesOptionAsksAndDownloadsTheUsersWhoHaveDates) {
  addUser(1, "Smith");
  addUser(40'000, "Jones", {{"END_DATE", QDate(2050, 1, 1)}});
  workspace.forbidden += "TE_CrdJnlFrm";
  openEditor();
  const QString option = "Send Start/End Dates to Panels (Drovanteer10 Only)";
  for (const auto answer : {QMessageBox::No, QMessageBox::Yes}) {
    // Checked again after the No, which must not have queued anything.
    EXPECT_THAT(takeQueue(), IsEmpty());
    boxes.answers = {answer};
    click(form, option);
    ASSERT_TRUE(comesTrue([&] { return boxes.answers.isEmpty(); }));
  }
  // The operator may not open the journal here, so the button has to do nothing, and it must not
  // hold up the closing either.
  click(form, "Journal");
  QApplication::processEvents();
  EXPECT_FALSE(workspace.find("TE_CrdJnlFrm"));
  EXPECT_TRUE(form->mayClose());
  EXPECT_EQ(database.find("ALRMSYS", {1})->text("SENDSTARTENDTIMETOPANEL"), "T");
  EXPECT_THAT(takeQueue(), ElementsAre("1 10 1.40000-40000", "1 10 2.40000-40000", "29 10 1.40000-40000"));
}

// Of the range 2 to 40000 only two numbers are in use. Each gets an entry of its own, and neither
// the gap between them nor users 1 and 65535 appear.
TEST_F(UserEditorTest, ARangeOfUsersIsQueuedInStepsAndTheOthersStayInThePanel) {
  for (const int user : {1, 2, 40'000, 65'535}) addUser(user, "Smith");
  openEditor();
  withDialog([](QDialog&) {
    type("2");
    press(Qt::Key_Tab);
    type("40000");
    press(Qt::Key_Return);
  });
  form->run(EditorCommand::Download);
  // The dialog is closed, but the entries are still being added, so the queue is read only after
  // the wait.
  EXPECT_TRUE(isQueuingTransfer(workspace.data));
  ASSERT_TRUE(comesTrue([&] { return !isQueuingTransfer(workspace.data); }));
  EXPECT_THAT(takeQueue(), ElementsAre("1 10 1.2-2", "1 10 1.40000-40000"));
}

TEST_F(UserEditorTest, APanelThatComesBackIntoUseIsSaidToLackTheChanges) {
  database.insert("PORTS", {{"SYSTEMNO", 1}, {"DEVICENO", 1}, {"COMMSMODE", int(CommsMode::Udp)}});
  database.update("DROVA", {1, kV8}, {{"MODE", 0}, {"PORT", 1}, {"SECPASSWD", "0000000000"}});
  forgetUsersOfPanels(database);  // as after a restore
  addUser(1, "Smith");
  TZeltForm* panel = open("TE_DrovaFrm");
  panel->pages().setValue("MODE", int(DialStyle::Udp));
  // The first save takes the panel into use and tells the operator. The second changes the name
  // alone and must not repeat the message.
  for (const char* name : {"Shop", "Yard"}) {
    typeInto(panel, "DESCRIPTION", name);
    press(Qt::Key_F3);
    EXPECT_THAT(boxes.takeTexts(), IsEmpty());
  }
  EXPECT_EQ(workspace.shell.said.filter("Download all users to it").size(), 1);
}

TEST_F(UserEditorTest, APanelThatGetsAMemoryModuleIsSaidToLackTheCards) {
  database.insert("PORTS", {{"SYSTEMNO", 1}, {"DEVICENO", 1}, {"COMMSMODE", int(CommsMode::Direct)}});
  database.update("DROVA", {1, kV8}, {{"PORT", 1}, {"SECPASSWD", "0000000000"}});
  addUser(1, "Smith", doors(1, 0));
  TZeltForm* panel = open("TE_DrovaFrm");
  panel->pages().setValue("KVZINSTALLED", true);
  press(Qt::Key_F3);
  EXPECT_TRUE(database.find("DROVA", {1, kV8})->boolean("KVZINSTALLED"));
  EXPECT_EQ(workspace.shell.said.filter("Update Raw Card Data").size(), 1);

  // The first change of format comes while nobody has a card on the panel, so nothing is said.
  // After it user 1 gets one, and the second change brings the message again, which makes two in
  // all.
  for (const QString format : {"34HUGHS", "26WIEG"}) {  // nobody has a card there before the second
    panel->pages().setValue("KVZFORMAT", format);
    press(Qt::Key_F3);
    addUser(1, "Smith", {}, {{kV8, cardOfNumbers(*database.find("DROVA", {1, kV8}), "12", "345")}});
  }
  EXPECT_EQ(workspace.shell.said.filter("Update Raw Card Data").size(), 2);
}

// Panels tell their names themselves.
TEST_F(UserEditorTest, ANameThatLooksLikeHtmlIsShownAsItIs) {
  const QString name = "<b>Offices\nand  stores";
  database.update("DROVA", {1, kNewest}, {{"DESCRIPTION", name}});
  addUser(1, "Smith");
  database.update("USERS", {1, 1}, {{"LST_DROVASTR", name}, {"LSTDR_TIME", QDateTime({2024, 1, 2}, {8, 0})}});
  openEditor();
  // asRead turns the tool tip into what a reader sees. Tags, line end and double space must all
  // survive that.
  EXPECT_EQ(asRead(grid->rows().index(kNewest - 1, Panel).data(Qt::ToolTipRole).toString()), "2  " + name);
  click(form, "Last Door");
  const auto* shown = form->window()->findChild<QLabel*>("_DrovaDesc");
  ASSERT_TRUE(shown);
  EXPECT_EQ(asRead(shown->text(), shown->textFormat()), name);
}

// User 1 was seen in a region, so the question about him says more. User 2 gets the plain one.
TEST_F(UserEditorTest, WhoeverDeletesSomebodyInsideLearnsThatTheMusterListWillMissHim) {
  for (const int number : {1, 2}) addUser(number, "Smith");
  database.update("USERS", {1, 1}, {{"LSTDR_REGION", 3}, {"LSTDR_TIME", QDateTime({2024, 1, 2}, {8, 0})}});
  openEditor();
  boxes.answers = {QMessageBox::Yes, QMessageBox::Yes};
  for (int user = 1; user <= 2; ++user) press(Qt::Key_F5);
  const QStringList asked = boxes.takeTexts();
  EXPECT_TRUE(asked.value(0).contains("last seen in region 3 (02/01/2024 08:00:00)"));
  EXPECT_EQ(asked.mid(1), QStringList{"Confirm Delete"});
  EXPECT_THAT(database.rows("USERS"), IsEmpty());
}

TEST_F(UserEditorTest, NobodyIsReplacedUnaskedInAPanelWhoseUsersWereNeverUploaded) {
  addUser(1, "Smith", doors(1, 0));
  database.update("DROVA", {1, kNewest}, {{"MODE", 1}, {"UNSEEN", unseenAtFirst()}});
  openEditor();
  enter(form, "LAST_NAME", "Jones");
  // One answer for each of the two saves: after the No nothing is queued, after the Yes the name
  // is stored.
  boxes.answers = {QMessageBox::No, QMessageBox::Yes};
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts().value(0).toStdString(),
              AllOf(HasSubstr("Not all of Drovanteer 2 has been uploaded yet"), HasSubstr("Installer & Users")))
      << "the users alone would come without the doors of their groups";
  EXPECT_THAT(takeQueue(), IsEmpty());
  press(Qt::Key_F3);
  EXPECT_EQ(user(1).text("LAST_NAME"), "Jones");
  boxes.takeTexts();
  boxes.answers = {QMessageBox::No};
  // Deleting asks in other words, since it would remove whoever holds the number in the panel.
  press(Qt::Key_F5);
  EXPECT_THAT(boxes.takeTexts().value(0).toStdString(), HasSubstr("Whoever has this number there is deleted"));
}

TEST_F(UserEditorTest, NobodyIsUploadedFromAPanelOutOfUse) {
  addUser(1, "Smith");
  openEditor();
  // In use, the upload gives one entry and no message; out of use, one message and no entry. Hence
  // mode and 1 - mode.
  for (const int mode : {1, 0}) {
    database.update("DROVA", {1, kV8}, {{"MODE", mode}});
    withDialog([](QDialog& dialog) { dialog.accept(); });
    form->run(EditorCommand::Upload);
    EXPECT_EQ(takeQueue().size(), mode);
    EXPECT_EQ(boxes.takeTexts().size(), 1 - mode);
  }
}

TEST_F(UserEditorTest, WhatIsMeantForADeletedUserDoesNotGoToTheNextHolderOfTheNumberUnasked) {
  addUser(1, "Smith", doors(1, 0));
  openEditor();
  typeIntoCell(kNewest, DoorGroup, "2");
  // Deleted and created again under the same number, so the window still shows Smith's data while
  // the number belongs to Jones.
  deleteUser(workspace.data, 1);
  addUser(1, "Jones");
  boxes.answers = {QMessageBox::No};
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts().value(0).toStdString(), HasSubstr("he is Jones now"));
  EXPECT_EQ(groupsOf(1), "000000000000");
  boxes.answers = {QMessageBox::Yes};
  // The deletion is agreed to, but Jones stays, since the window was showing Smith. A taught card
  // is refused for the same reason.
  press(Qt::Key_F5);
  EXPECT_TRUE(database.exists("USERS", {1, 1}));
  click(form, "KVZ Teach Mode");
  EXPECT_THROW(teach(card), UserRefusal);
}

// Each case types one value and lets another workplace store first. The save asks only if that
// other value differs from the typed one.
TEST_F(UserEditorTest, WhatWasChangedElsewhereLetsSomebodyInOnlyWhenWanted) {
  const auto numbered = [&](quint32 number) {
    return cardOfRawData({{"KVZFORMAT", "26WIEG"}}, BuildRawCard26({12, number}));
  };
  const auto withCard = [](const Row& card) { return UserChange{1, {}, {{kNewest, card}}}; };
  const auto withStatus = [](UserStatus status) { return UserChange{1, {{"STATUS", statusText(status)}}}; };
  const auto until = [](int year) { return Row{{"END_DATE", QDate(year, 1, 1)}, {"END_TIME", QTime(23, 59, 59)}}; };
  // The field's name as the question gives it, the typing, and two changes made elsewhere: one to
  // the very value that is typed, one to another.
  struct Case {
    const char* field;
    std::function<void()> type;
    UserChange same, other;
  };
  const char* const panel = "Groups and Cards of Drovanteer 2";
  const Case cases[] = {
      {"Status", [&] { form->pages().setValue("STATUS", int(UserStatus::Active)); }, withStatus(UserStatus::Active),
       withStatus(UserStatus::Lost)},
      {"End Date", [&] { enter(form, "END_DATE", "01/01/2050"); }, {1, until(2050)}, {1, until(2040)}},
      {"PIN",
       [&] { typeInto(form, "_PIN", "4711"); },
       {1, {{"PINCARDNO", EncodeOperatorPassword("4711")}}},
       {1, {{"PINCARDNO", EncodeOperatorPassword("0815")}}}},
      {panel, [&] { typeIntoCell(kNewest, DoorGroup, "2"); }, {1, doors(1, 2, "1111")}, {1, doors(1, 0, "1111")}},
      {panel, [&] { typeIntoCell(kNewest, Status, "A"); }, withCard({{"STATUS", int(CardStatus::Active)}}),
       withCard({{"STATUS", int(CardStatus::Void)}})},
      {panel, [&] { typeIntoCell(kNewest, CardNo, "347"); }, withCard(numbered(347)), withCard(numbered(348))},
  };
  addUser(1, "Smith");
  openEditor();
  for (const Case& each : cases)
    for (const bool isSeen : {false, true}) {  // by the editor, before the save
      // Puts the user back to a common start, loads him with F4, types, and only then lets the
      // other workplace store. That order makes the other change fall between loading and saving.
      const auto save = [&](const UserChange& elsewhere) {
        Row user = doors(1, 1, "1111").set("STATUS", statusText(UserStatus::Void));
        user.merge(until(2030));
        addUser(1, "Smith", user, {{kNewest, numbered(345).set("STATUS", int(CardStatus::Lost))}});
        press(Qt::Key_F4);
        each.type();
        storeUser(workspace.data, elsewhere);
        takeQueue();
        // Without the refresh the editor learns of the change during the save, with it before.
        // Both must lead to the same question.
        if (isSeen) workspace.data.refresh.Send();
        QApplication::processEvents();
        press(Qt::Key_F3);
        return boxes.takeTexts();
      };
      // A phone number stored elsewhere doesn't touch the typed field, so nothing is asked.
      EXPECT_THAT(save({1, {{"PHONE", "12"}}}), IsEmpty()) << each.field;
      EXPECT_THAT(save(each.same), IsEmpty()) << each.field;
      EXPECT_THAT(
          save(each.other),
          ElementsAre(QString("This has been changed elsewhere meanwhile: %1.\n\nSave anyway?").arg(each.field)));
      // The question got no Yes, so nothing is sent and the typed value is still waiting.
      EXPECT_THAT(takeQueue(), IsEmpty());
      EXPECT_TRUE(form->IsModified());
      // The repeated save is agreed to, stores the typed value and queues it.
      boxes.answers = {QMessageBox::Yes};
      press(Qt::Key_F3);
      EXPECT_FALSE(form->IsModified() || takeQueue().isEmpty());
      boxes.takeTexts();
    }
}

// Status 4 is Expired and 1 is Active. A new card alone doesn't let the user in, a new end does if
// it lies ahead.
TEST_F(UserEditorTest, AnExpiredUserWhoseEndIsPutOffIsLetInAgain) {
  addUser(1, "Smith", {{"STATUS", statusText(UserStatus::Expired)}, {"END_DATE", QDate(2020, 1, 1)}});
  openEditor();
  typeIntoCell(kNewest, RawData, card);
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(),
              ElementsAre("The end is already over, so this user isn't let in with any card.\n\nSave anyway?"));
  press(Qt::Key_F4);
  // The first end is over as well, so the status stays 4; the second is still to come and gives 1.
  for (const auto& [end, status] : {std::pair("02/01/2020", "4"), {"01/01/2050", "1"}}) {
    enter(form, "END_DATE", end);
    press(Qt::Key_F3);
    EXPECT_THAT(boxes.takeTexts(), IsEmpty());
    EXPECT_EQ(user(1).text("STATUS"), status);
    EXPECT_EQ(user(1).date("END_DATE"), QDate::fromString(end, "dd/MM/yyyy"));
  }
  form->pages().setValue("STATUS", int(UserStatus::Expired));  // by hand, before his end
  press(Qt::Key_F3);
  // He was set to Expired by hand while his end still lay ahead, so a later end isn't what he was
  // waiting for and the status stays.
  enter(form, "END_DATE", "01/01/2051");
  press(Qt::Key_F3);
  EXPECT_EQ(user(1).text("STATUS"), "4");
}

// The user is deleted elsewhere before the save, which then asks and creates him again. The new
// end must give Active there too, and not carry over the old status.
TEST_F(UserEditorTest, ANewEndLetsInTheExpiredAlsoWhereHeIsCreatedAgain) {
  addUser(1, "Smith", {{"STATUS", statusText(UserStatus::Expired)}, {"END_DATE", QDate(2020, 1, 1)}});
  openEditor();
  enter(form, "END_DATE", "01/01/2050");
  deleteUser(workspace.data, 1);
  boxes.answers = {QMessageBox::Yes};
  press(Qt::Key_F3);
  EXPECT_EQ(boxes.takeTexts().size(), 1);
  EXPECT_EQ(user(1).text("STATUS"), "1");
}

// The end passed a minute ago, so the stored status can change while the editor shows the earlier
// one. In the first case he expires under the operator's hands and is let in. In the second he is
// lost, and the new end doesn't overrule that.
TEST_F(UserEditorTest, ANewEndLetsInWhoeverExpiresWhileItIsTypedButNobodyWhoIsLostByThen) {
  const QDateTime end = QDateTime::currentDateTime().addSecs(-60);
  for (const auto& [shown, stored, saved] : {std::tuple(UserStatus::Active, UserStatus::Expired, UserStatus::Active),
                                             {UserStatus::Expired, UserStatus::Lost, UserStatus::Lost}}) {
    addUser(1, "Smith", {{"STATUS", statusText(shown)}, {"END_DATE", end.date()}, {"END_TIME", end.time()}});
    openEditor();
    enter(form, "END_DATE", "01/01/2050");
    database.update("USERS", {1, 1}, {{"STATUS", statusText(stored)}});
    workspace.data.refresh.Send();
    press(Qt::Key_F3);
    EXPECT_THAT(boxes.takeTexts(), IsEmpty());
    EXPECT_EQ(user(1).date("END_DATE"), QDate(2050, 1, 1));
    EXPECT_EQ(statusOf(user(1)), saved);
  }
}

// The Yes answers the question about the panel, not one about creating the user again. That comes
// as a second box without an answer, so he stays deleted.
TEST_F(UserEditorTest, WhoIsDeletedElsewhereDuringAQuestionIsNotLetInAgainByItsAnswer) {
  addUser(1, "Smith");
  database.update("DROVA", {1, kNewest}, {{"MODE", 1}, {"UNSEEN", unseenAtFirst()}});
  openEditor();
  enter(form, "LAST_NAME", "Jones");
  boxes.answers = {QMessageBox::Yes};
  boxes.meanwhile = [this] { deleteUser(workspace.data, 1); };
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts().value(1).toStdString(), HasSubstr("deleted meanwhile"));
  EXPECT_FALSE(database.exists("USERS", {1, 1}));
}

// The bulk save asks whether the expired are let in as well. After No the three read 434: user 4,
// whose end came without a time, now counts as expired too. After Yes they read 131, and user 3
// stays lost either way.
TEST_F(UserEditorTest, ABulkSaveOfDatesLetsInTheExpiredIfWantedButNobodyElse) {
  addUser(1, "Smith");
  addUser(2, "Jones", {{"STATUS", statusText(UserStatus::Expired)}, {"END_DATE", QDate(2020, 1, 1)}});
  addUser(3, "Miller", {{"STATUS", statusText(UserStatus::Lost)}, {"END_DATE", QDate(2020, 1, 1)}});
  // Only the panels, which know his dates, keep him out.
  addUser(4, "Baker", {{"STATUS", statusText(UserStatus::Active)}, {"END_DATE", QDate::currentDate()}});
  openEditor();
  for (const auto& [end, answer, statuses] :
       {std::tuple("01/01/2050", QMessageBox::No, "434"), {"01/01/2051", QMessageBox::Yes, "131"}}) {
    enter(form, "END_DATE", end);
    withDialog([&, answer = answer](const QDialog& dialog) {
      // The first answer decides about the expired, the second agrees to the save itself.
      boxes.answers = {answer, QMessageBox::Yes};
      press(Qt::Key_Return);
      EXPECT_TRUE(comesTrue([&] { return !dialog.isVisible(); }));
    });
    click(form, "Bulk Save");
    EXPECT_EQ(user(2).text("STATUS") + user(3).text("STATUS") + user(4).text("STATUS"), statuses);
    EXPECT_EQ(user(2).time("END_TIME"), QTime(23, 59, 59));  // which the shown user has had since the first run
  }
}

// An end without a time runs to 23:59:59, and no end has no time. A time that was entered stays
// when only the date moves on, so the last line still gives 17:30.
TEST_F(UserEditorTest, ALastDayCountsWholeUnlessATimeIsEntered) {
  addUser(1, "Smith");
  openEditor();
  // The first end is this same day, so a user for one whole day can be stored.
  enter(form, "START_DATE", "31/12/2050");
  for (const auto& [end, time, stored] : {std::tuple("31/12/2050", "", "23:59:59"),
                                          {"", "", ""},
                                          {"01/01/2051", "17:30", "17:30:00"},
                                          {"02/01/2051", "", "17:30:00"}}) {
    enter(form, "END_DATE", end);
    // An empty time means that the field isn't touched, which is not the same as clearing it.
    if (*time) enter(form, "END_TIME", time);
    press(Qt::Key_F3);
    EXPECT_THAT(boxes.takeTexts(), IsEmpty());
    EXPECT_EQ(user(1).date("END_DATE"), QDate::fromString(end, "dd/MM/yyyy"));
    EXPECT_EQ(user(1).time("END_TIME").toString("HH:mm:ss"), stored);
  }
  // Clearing the time gives the whole day back.
  enter(form, "END_TIME", "");
  press(Qt::Key_F3);
  EXPECT_EQ(user(1).time("END_TIME"), QTime(23, 59, 59));
}

TEST_F(UserEditorTest, ANewUsersEndIsStillToCome) {
  openEditor();
  form->New1Click();
  enter(form, "LAST_NAME", "Smith");
  enter(form, "END_DATE", "31/01/2020");
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("The end is already over, so this user would never be let in."));
  // Typed over the refused date, which the message has left marked. Today is accepted, since the
  // day counts to its end.
  type(QDate::currentDate().toString("dd/MM/yyyy"));
  press(Qt::Key_F3);
  EXPECT_EQ(user(1).date("END_DATE"), QDate::currentDate());

  addUser(2, "Jones", {{"END_DATE", QDate(2020, 1, 31)}, {"STATUS", statusText(UserStatus::Expired)}});
  form->FindRecord(0, 2);
  // Letting him in by hand doesn't help while his end is past, so the save is refused and the
  // stored status stays.
  form->pages().setValue("STATUS", int(UserStatus::Active));
  press(Qt::Key_F3);
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("The end is already over, so this user would never be let in."));
  EXPECT_EQ(statusOf(user(2)), UserStatus::Expired) << "he was let in for a moment, and then shut out without a word";
}

// The field shows 14 without the line end that is stored. That difference must not count as the
// operator's change.
TEST_F(UserEditorTest, ALineEndInAStoredFreeFieldIsNoChange) {
  database.insert("USRDEFLD", {{"SYSTEMNO", 1}, {"FIELDDESCRIPTION2", "Locker"}});
  for (const int user : {1, 2}) addUser(user, "Smith");
  database.insert("USRDEINF", {{"SYSTEMNO", 1}, {"DEVICENO", 2}, {"FIELDDESCRIPTION2", "14\n"}});
  openEditor();
  SuiteStyle style;
  auto* locker = form->findChild<QLineEdit*>("FIELDDESCRIPTION2");
  locker->setStyle(&style);
  form->pages().showPageOf(locker);
  locker->setFocus();
  press(Qt::Key_F8);
  ASSERT_EQ(locker->text(), "14");
  EXPECT_FALSE(form->IsModified());
  // The text is marked when the next record is shown, so typing replaces it.
  type("15");  // as in any other field of one record after the other
  EXPECT_EQ(locker->text(), "15");
}

// June has 30 days. The first F8 gets no answer and stays at the user; the second is told to save
// and then finds the date invalid. The typed text has to remain, so that it can be put right.
TEST_F(UserEditorTest, ADateThatIsNoneIsntDroppedInSilence) {
  for (const int user : {1, 2}) addUser(user, "Smith");
  openEditor();
  typeInto(form, "END_DATE", "31/06/2050");
  press(Qt::Key_F8);
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Record has Changed\nDo you want to Save"));
  boxes.answers = {QMessageBox::Yes, QMessageBox::Ok};
  press(Qt::Key_F8);
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Record has Changed\nDo you want to Save", "Invalid Date or Time"));
  EXPECT_EQ(form->pages().control<TVEdit>("END_DATE")->text(), "31/06/2050");
  type("30/06/2050");  // takes its place
  press(Qt::Key_F3);
  EXPECT_EQ(user(1).date("END_DATE"), QDate(2050, 6, 30));
}

// The panel's format changes from 26 to 34 bits. The card of user 1 can be made anew from its
// numbers, and the one of user 2 is left as it is.
TEST_F(UserEditorTest, RawCardDataIsUpdatedAfterAsking) {
  addUser(1, "Smith", {}, {{kNewest, cardOfRawData({{"KVZFORMAT", "26WIEG"}}, card)}});
  addUser(2, "Jones", {}, {{kNewest, cardOfRawData({}, "26.1.2.3.4.5.6")}});
  database.update("DROVA", {1, kNewest}, {{"KVZFORMAT", "34HUGHS"}});
  QWidget* window = workspace.open("TfrmRawCard");
  const auto isTold = [&] {
    return std::ranges::any_of(window->findChildren<QLabel*>(), [](const QLabel* label) {
      return label->text().startsWith("Cards changed: 1. Left as they are: 1.");
    });
  };
  // The card is checked at the start of each pass, so the second check shows that the No has
  // changed nothing.
  for (const auto answer : {QMessageBox::No, QMessageBox::Yes}) {
    EXPECT_EQ(rawDataOf(cardOf(1, kNewest)), card);
    boxes.answers = {answer};
    findButton(window, "&Update")->click();
  }
  EXPECT_TRUE(comesTrue(isTold));
  picture(window, "raw-cards");
  // The same site code and number as before, in the new format.
  EXPECT_EQ(rawDataOf(cardOf(1, kNewest)), BuildRawCard34({12, 345}));
}

TEST_F(UserEditorTest, TheSearchFiltersByAUserNumberAboveThoseOfPanels) {
  addUser(1, "First");
  addUser(65535, "Last");
  openEditor();
  withDialog([](QDialog& dialog) {
    // The last edit takes the user number and the last box belongs to it, so this depends on the
    // order of the controls in the dialog.
    dialog.findChildren<TVEdit*>().back()->setText("65535");
    dialog.findChildren<TVEdit*>().back()->finish();
    dialog.findChildren<QCheckBox*>().back()->click();
    dialog.accept();
  });
  form->run(EditorCommand::Search);
  EXPECT_THAT(boxes.takeTexts(), IsEmpty());
  EXPECT_EQ(form->pages().text("LAST_NAME"), "Last");
}

}  // namespace
