#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QAction>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QTabWidget>
#include <QTreeView>

#include "base/ByteWriter.h"
#include "base/PanelTime.h"
#include "core/work/transfers/Transfers.h"
#include "engine/RunningEngine.h"
#include "panel/Demonstration.h"
#include "support/FindButton.h"
#include "support/V8Programming.h"
#include "windows/TestWorkspace.h"
#include "windows/dialogs/HelpWindow.h"
#include "windows/dialogs/TMessageForm.h"
#include "windows/editor/TZeltForm.h"
#include "windows/lists/RowTable.h"
#include "zeltlite/AllWindows.h"
#include "zeltlite/shell/TMainForm.h"

namespace {

using testing::Contains;
using testing::HasSubstr;
using testing::IsEmpty;

constexpr quint8 kAreaRecord = 0x31, kUserRecord = 0x1D, kUnknownCard = 75;

// An operator's first day, from the empty database to the log-off, with a programmed panel on the network.
struct MainRoad : testing::Test {
  TestDatabase database;
  BoxAnswers boxes;
  sim::UdpLine line;
  sim::SimulatedPanel& panel = line.add({.address = 1});
  sim::Demonstration office{panel, 0};
  TMainForm form{*database, allWindows(), [](TDataModule1& site) {
                   return makePanelCommunications(site, {.ownAddress = QHostAddress::LocalHost,
                                                         .timings = {.second = 20ms, .beforeReopening = 20ms}});
                 }};

  void choose(const QString& menuItem) {
    auto* item = form.findChild<QAction*>(menuItem);
    ASSERT_TRUE(item && item->isEnabled()) << menuItem.toStdString();
    item->trigger();
    QApplication::processEvents();
  }
  TZeltForm* edit(const QString& menuItem, const QString& window) {
    choose(menuItem);
    return dynamic_cast<TZeltForm*>(form.find(window));
  }

  static void fill(TZeltForm* editor, const QString& column, const QString& text) {
    auto* edit = dynamic_cast<QLineEdit*>(editor->pages().field(column).widget);
    QTest::mouseClick(edit, Qt::LeftButton);
    edit->selectAll();
    type(text);
  }

  static bool asksForLogin() {
    return comesTrue([] {
      auto* window = QApplication::activeWindow();
      return window && window->isAncestorOf(QApplication::focusWidget()) && qobject_cast<QDialog*>(window);
    });
  }
  void startAndLogIn() {
    form.start();
    ASSERT_TRUE(asksForLogin());
    type("sesame12");
    press(Qt::Key_Tab);
    type("sesame12");
    press(Qt::Key_Return);
    ASSERT_TRUE(asksForLogin());
    type("sesame12");
    press(Qt::Key_Return);
    ASSERT_TRUE(comesTrue([&] { return form.isActiveWindow(); }));
  }
  // Where the main window sends an operator whose site doesn't work yet.
  std::string nextStep() {
    for (const QLabel* label : form.findChildren<QLabel*>())
      if (label->isVisible() && label->text().startsWith("Next: ")) return label->text().section('(', 1).toStdString();
    return {};
  }
  void switchActiveSystem() {
    click(edit("System1", "TE_SystemFrm"), "Active System");
    press(Qt::Key_F3);
    press(Qt::Key_Escape);
  }
  std::vector<std::string> log() {
    std::vector<std::string> texts;
    for (const Row& event : database->rows("ALARM", {1})) texts.push_back(event.text("ALARMDETAILS").toStdString());
    return texts;
  }
};

TEST_F(MainRoad, FromTheFirstStartToTheLogOff) {
  ASSERT_NO_FATAL_FAILURE(startAndLogIn());

  // A site, the way to its panel, the panel.
  EXPECT_EQ(nextStep(), "File, Open / System).");
  TZeltForm* system = edit("System1", "TE_SystemFrm");
  fill(system, "DESCRIPTION", "Harbour");
  fill(system, "POLLRATE", "50");
  press(Qt::Key_F3);
  EXPECT_EQ(nextStep(), "Admin, Ports).");
  TZeltForm* port = edit("Ports1", "TE_PortFrm");
  fill(port, "DESCRIPTION", "Network");
  click(port, "UDP/IP");
  fill(port, "IP_ADDRESS", loopback(2));
  fill(port, "IP_PORT", QString::number(sim::freePort()));
  press(Qt::Key_F3);
  press(Qt::Key_Escape);
  EXPECT_EQ(nextStep(), "Admin, Drovanteer).");
  TZeltForm* drova = edit("Drovanteer1", "TE_DrovaFrm");
  fill(drova, "DESCRIPTION", "Quay");
  auto* model = dynamic_cast<QComboBox*>(drova->pages().field("NODETYPE").widget);
  model->setFocus();
  while (model->currentText() != "Drovanteer10" && model->currentIndex() < model->count() - 1) press(Qt::Key_Down);
  click(drova, "UDP/IP");
  fill(drova, "PORT", "1");
  press(Qt::Key_F3);
  press(Qt::Key_Escape);
  EXPECT_THAT(boxes.takeTexts(), IsEmpty());

  // It goes live, and everything that the panel knows is fetched.
  EXPECT_EQ(nextStep(), "File, Open / System).");
  switchActiveSystem();
  EXPECT_EQ(nextStep(), "File, Upload from Drovanteer(s)).");
  ASSERT_TRUE(comesTrue([&] { return panel.isLoggedIn(); }));
  boxes.answers = {QMessageBox::Ok};
  choose("Installer2");
  ASSERT_TRUE(comesTrue([&] { return form.site().queue.count(1) > 0; }));
  ASSERT_TRUE(comesTrue([&] { return !isQueuingTransfer(form.site()) && form.site().queue.count(1) == 0; }));
  EXPECT_EQ(database->find("AREA", {1, 1, 2})->text("DESCRIPTION"), "Server Room");
  EXPECT_EQ(boxes.takeTexts().size(), 1);
  EXPECT_TRUE(comesTrue([&] { return nextStep().empty(); }));

  // A changed area arrives.
  const auto before = panel.records().find(kAreaRecord, 1);
  TZeltForm* area = edit("Areas1", "TE_AreaFrm");
  fill(area, "ENTRYTIME", "45");
  press(Qt::Key_F3);
  press(Qt::Key_Escape);
  EXPECT_TRUE(comesTrue([&] { return panel.records().find(kAreaRecord, 1) != before; }));

  // A door opens, and says so.
  choose("Door3");
  QWidget* doors = form.find("TCommand_Door");
  doors->findChild<RowTable*>()->setFocus();
  press(Qt::Key_Return);
  click(doors, "&Unlock");
  click(doors, "&Status");
  auto* answers = doors->findChild<QTreeView*>()->model();
  EXPECT_TRUE(comesTrue([&] { return answers->index(0, 2).data() == "Door Unlocked"; }));
  doors->close();

  // An alarm comes, is seen and dealt with.
  office.raiseAlarm(1);
  ASSERT_TRUE(comesTrue([&] { return form.find("TAlarmDlg"); }));
  auto* alarms = static_cast<RowTable*>(form.find("TAlarmDlg"));
  ASSERT_TRUE(alarms->currentRow());
  alarms->setFocus();
  press(Qt::Key_Return);
  ASSERT_TRUE(asksForLogin());
  type("Guard sent");
  click(form.find("TAlarmRespFrm"), "&Ack");
  EXPECT_TRUE(form.site().alarms.isEmpty());
  EXPECT_THAT(log(), Contains(HasSubstr("Alarm Response (")));

  // A new user holds his card to a reader. Such an event has the card's number of bits in place of its year.
  database->update("DROVA", {1, 1}, {{"KVZTEACHDEVICE", 17}, {"KVZFORMAT", "26WIEG"}});
  TZeltForm* user = edit("Users2", "TE_UserFrm");
  fill(user, "LAST_NAME", "Newman");
  boxes.answers = {QMessageBox::Yes};  // the panel has no users either
  press(Qt::Key_F3);
  EXPECT_EQ(boxes.takeTexts().size(), 1);
  user->pages().setCurrentIndex(1);
  click(user, "KVZ Teach Mode");
  const QByteArray card = QByteArray::fromHex("0600AC020000");
  const quint32 stamp = EncodePanelTime1990({QDate(1990 + 26, 1, 1), QTime(8, 0)});
  panel.report(ByteWriter().number(stamp, 4).byte(kUnknownCard).bytes(card).byte(17).data());
  EXPECT_TRUE(comesTrue([&] { return panel.records().find(kUserRecord, 1).value_or("").mid(12, 6) == card; }));
  EXPECT_THAT(log(), Contains(HasSubstr("KVZ Teach Mode: (26.0.0.2.172.0.6)")));
  user->parentWidget()->close();

  // Off, and on again.
  QTest::keyClick(&form, Qt::Key_L, Qt::ControlModifier);  // no window is left in it
  ASSERT_TRUE(asksForLogin());
  EXPECT_FALSE(form.isVisible());
  type("pelar master");
  press(Qt::Key_Tab);
  type("sesame12");
  press(Qt::Key_Return);
  ASSERT_TRUE(comesTrue([&] { return form.isActiveWindow(); }));
  EXPECT_THAT(log(), Contains("OPERATOR: PELAR MASTER, Logged off PC"));
  EXPECT_THAT(boxes.takeTexts(), IsEmpty());
  QTest::keyClick(&form, Qt::Key_F1);
  EXPECT_TRUE(form.findChild<HelpWindow*>());
}

TEST_F(MainRoad, AConvertedPanelIsOfferedItsProgrammingAlsoAfterANoAboutAnother) {
  constexpr auto Yes = QMessageBox::Yes, No = QMessageBox::No;
  const auto addPanel = [&](int number, Row row) {
    row.merge({{"SYSTEMNO", 1}, {"DROVANTEERNO", number}, {"PORT", 1}, {"MODE", int(DialStyle::Udp)}});
    database->insert("DROVA", row.set("SECPASSWD", QString::fromLatin1(panel.settings().code)));
  };
  database->upsert("ALRMSYS", {{"SYSTEMNO", 1}, {"DESCRIPTION", "Harbour"}, {"POLLRATE", 50}, {"LIVESYSTEM", false}});
  database->insert("PORTS", udpPort());
  addPanel(1, {{"NODETYPE", 2}, {"SYNCHRONISED", false}, {"DOWNLOADEDNAMES", false}});
  ASSERT_NO_FATAL_FAILURE(startAndLogIn());
  boxes.answers = {No, No};
  switchActiveSystem();
  ASSERT_TRUE(comesTrue([&] { return boxes.texts.size() == 2; })) << boxes.texts.join('|').toStdString();
  switchActiveSystem();
  ASSERT_TRUE(comesTrue([&] { return !form.communications().isRunning(); }));

  database->remove("DROVA", {1, 1});
  addPanel(2, {{"NODETYPE", 1}});
  programV8Panel(*database, 2);
  sim::SimulatedPanel& replacement = line.add({.address = 2});
  edit("Drovanteer1", "TE_DrovaFrm")->pages().setValue("NODETYPE", 2);
  boxes.answers = {Yes, Yes, No};
  press(Qt::Key_F3);
  ASSERT_TRUE(form.findChild<TMessageForm*>()) << boxes.texts.join('|').toStdString();
  form.findChild<TMessageForm*>()->close();

  boxes.takeTexts();
  boxes.answers = {Yes, Yes};
  switchActiveSystem();
  ASSERT_TRUE(comesTrue([&] { return database->find("DROVA", {1, 2})->boolean("DOWNLOADEDNAMES"); }));
  ASSERT_TRUE(comesTrue([&] { return !isQueuingTransfer(form.site()) && form.site().queue.count(1, 2) == 0; }));
  EXPECT_EQ(boxes.takeTexts().size(), 2);
  EXPECT_TRUE(database->find("DROVA", {1, 2})->boolean("SYNCHRONISED"));
  EXPECT_EQ(replacement.records().description(kAreaRecord, 1), "Main Hall");
}

}  // namespace
