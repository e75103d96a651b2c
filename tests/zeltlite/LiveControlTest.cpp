#include <gmock/gmock.h>

#include <QComboBox>
#include <QDateTimeEdit>
#include <QFileDialog>
#include <QListWidget>
#include <QProgressBar>
#include <QSlider>
#include <QTemporaryDir>
#include <set>

#include "engine/RunningEngine.h"
#include "machine/zip/Zip.h"
#include "support/FindButton.h"
#include "windows/control/FloorList.h"
#include "windows/control/ResultLines.h"
#include "windows/control/StatusLines.h"
#include "windows/lists/RowTable.h"
#include "zeltlite/ShellFixture.h"
#include "zeltlite/control/FirmwareDevices.h"
#include "zeltlite/control/TE_FirmwareUpgradeFrm.h"
#include "zeltlite/shell/dialogs/TFailDialog.h"

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

constexpr quint8 kReaderRecord = 0x16;
constexpr quint8 kPasswordCommand = 0x4A;
constexpr quint8 kFirmwareCommand = 0x51;

// The main window with two panels on the network, each on a port of its own.
struct LiveControl : ShellFixture {
  sim::UdpLine line;
  sim::UdpLine otherLine{loopback(3)};
  sim::SimulatedPanel& panel = line.add({.address = 1});
  sim::SimulatedPanel& other = otherLine.add({.address = 2, .version = "V10-06.20000"});

  void SetUp() override {
    database->insert("ALRMSYS", {{"SYSTEMNO", 1}, {"LIVESYSTEM", true}, {"POLLRATE", 20}});
    for (const int number : {1, 2}) {
      database->insert("PORTS", udpPort(number));
      database->insert("DROVA", {{"SYSTEMNO", 1},
                                 {"DROVANTEERNO", number},
                                 {"DESCRIPTION", number == 1 ? "Quay" : "Mill"},
                                 {"PORT", number},
                                 {"MODE", int(DialStyle::Udp)},
                                 {"NODETYPE", 2},
                                 {"SECPASSWD", "5819273642"}});
    }
    addGuard();
    form = std::make_unique<TMainForm>(*database, windows, [](TDataModule1& site) {
      return makePanelCommunications(
          site, {.ownAddress = QHostAddress::LocalHost, .timings = {.second = 100ms, .beforeReopening = 20ms}});
    });
    form->start();
    logOn();
    ASSERT_TRUE(comesTrue([&] { return form->isActiveWindow() && isKnown(1) && isKnown(2) && isQueueEmpty(); }));
    boxes.takeTexts();
  }
  void TearDown() override { form.reset(); }

  bool isKnown(int number) {
    const auto found = form->communications().FindDrova(number);
    return found && found->onLine && found->build > 0;
  }
  bool isQueueEmpty() { return form->site().queue.count(1) == 0; }

  void store(const QString& table, int number, const QString& description) {
    database->insert(table, {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"DEVICENO", number}, {"DESCRIPTION", description}});
  }
  QWidget* openByMenu(const QString& menuItem) {
    item(menuItem).trigger();
    QApplication::processEvents();
    return form->findChild<QMdiArea*>()->currentSubWindow()->widget();
  }
  static void click(QWidget* window, const QString& caption) {
    ASSERT_TRUE(comesTrue([&] { return shownButton(window, caption) && shownButton(window, caption)->isEnabled(); }))
        << caption.toStdString();
    ::click(window, caption);
  }
  static QString text(QWidget* window, const QString& label) { return window->findChild<QLabel*>(label)->text(); }

  // Once every request is answered.
  template <class Lines>
  QStringList answers(QWidget* window) {
    EXPECT_TRUE(comesTrue([&] { return isQueueEmpty(); }));
    const QAbstractItemModel* model = window->findChild<Lines*>();
    QStringList lines;
    for (int row = 0; row < model->rowCount(); ++row)
      lines += model->index(row, 1).data().toString() + '|' + model->index(row, 2).data().toString();
    return lines;
  }
};

TEST_F(LiveControl, RelayStationFloorAndZoneObeyAndTellSo) {
  store("RELAYMAP", 3, "Siren");
  store("RAS", 2, "Keypad");
  store("LIFTS", 21, "Lift");
  store("FLOOR", 1, "Lobby");
  store("AUTOMATIONZONE", 4, "Lights");

  QWidget* relays = openByMenu("Relay1");
  for (const char* caption : {"All", "&Set", "S&tatus"}) click(relays, caption);
  EXPECT_THAT(answers<StatusLines>(relays), ElementsAre("Siren|Active"));

  QWidget* stations = openByMenu("RAS1");
  for (const char* caption : {"All", "&Isolate", "S&tatus"}) click(stations, caption);
  EXPECT_THAT(answers<StatusLines>(stations), ElementsAre("Keypad|Polled", "|Isolated"));

  for (const int floor : {0, 1}) panel.devices().happen({sim::Device::Lift, floor, 0, 1}, 21);
  QWidget* floors = openByMenu("Lift1");
  click(floors, "Add");
  click(floors, "&Secure");
  floors->findChild<FloorList*>()->setFocus();
  press(Qt::Key_Return);
  press(Qt::Key_Down);
  press(Qt::Key_Return);
  click(floors, "S&tatus");
  EXPECT_THAT(answers<StatusLines>(floors),
              ElementsAre("Lift  Lobby|Floor Secure", "Lift  Floor 2 not programmed|Floor Accessed"));

  QWidget* zones = openByMenu("AutomationZone1");
  click(zones, "All");
  zones->findChild<QSlider*>()->setFocus();
  press(Qt::Key_PageDown);
  press(Qt::Key_Tab);
  type("300");
  click(zones, "&Dim");
  ASSERT_TRUE(comesTrue([&] { return isQueueEmpty(); }));
  click(zones, "&Status");
  EXPECT_THAT(answers<StatusLines>(zones),
              ElementsAre("Lights|Zone Level: 40%", "|Zone On Time: 300s", "|Event Flag Active"));
  EXPECT_THAT(boxes.takeTexts(), IsEmpty());
}

TEST_F(LiveControl, NightLightFillsBothLists) {
  const QByteArray stillToBeWritten = QByteArray::fromHex("0000000080000000000000");
  store("RAS", 2, "Lobby");
  store("RAS", 3, "Yard");
  panel.records().put(kReaderRecord, 0, stillToBeWritten, 1);
  QObject::connect(&panel, &sim::SimulatedPanel::heard, &panel,
                   [&] { panel.records().put(kReaderRecord, 0, stillToBeWritten, 2); });  // it keeps nothing
  const auto shown = [&] {
    QStringList lines;
    for (auto* list : form->findChildren<TFailDialog*>())
      for (const QListWidgetItem* line : list->findChild<QListWidget*>()->findItems("", Qt::MatchContains))
        if (list->isVisible()) lines += list->windowTitle() + ": " + line->text();
    lines.sort();
    return lines;
  };

  QWidget* stations = openByMenu("RAS1");
  click(stations, "All");
  click(stations, "&Set night light LED");
  ASSERT_TRUE(comesTrue([&] { return isQueueEmpty(); }));
  EXPECT_THAT(shown(), ElementsAre("Failed RAS LED Update: Drovanteer 1 Ras 3 (Yard)",
                                   "Successful RAS LED Update: Drovanteer 1 Ras 2 (Lobby)"));
  QTest::mouseClick(shownButton(stations, "&Set night light LED"), Qt::LeftButton);
  EXPECT_THAT(shown(), IsEmpty());
}

TEST_F(LiveControl, ClockIsSetAndRecalled) {
  QWidget* window = openByMenu("TimeDate1");
  click(window, "&Set");
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("At least one drovanteer must be selected"));
  window->findChild<QTableView*>()->setFocus();
  press(Qt::Key_Return);
  click(window, "User Defined Time");
  window->findChild<QDateEdit*>()->setDate({2054, 1, 1});
  window->findChild<QTimeEdit*>()->setTime({7, 30, 0});
  for (const char* caption : {"&Set", "Re&call", "Re&call"}) click(window, caption);
  const QStringList chosen = answers<ResultLines>(window);
  ASSERT_EQ(chosen.size(), 1);
  EXPECT_THAT(chosen.front().toStdString(), testing::StartsWith("Quay|31/12/2053 07:3"));

  for (const char* caption : {"Computer System Time", "&Set", "Re&call"}) click(window, caption);
  const QDateTime told = QDateTime::fromString(answers<ResultLines>(window).value(0), "'Quay|'dd/MM/yyyy HH:mm:ss");
  ASSERT_TRUE(told.isValid());
  EXPECT_LT(std::abs(told.secsTo(QDateTime::currentDateTime())), 600);
}

TEST_F(LiveControl, VersionsAreListedAndShortRepliesDropped) {
  QWidget* window = openByMenu("DrovanteerVersionNo1");
  form->replies().deliver(QByteArray::fromHex("3A09000602") + "V10.1");
  form->replies().deliver(QByteArray::fromHex("3A01000602") + "V10");
  form->replies().deliver(QByteArray::fromHex("3A02"));
  EXPECT_THAT(answers<ResultLines>(window), ElementsAre(" |V10.1"));
  click(window, "All");
  click(window, "Re&call");
  EXPECT_THAT(answers<ResultLines>(window), testing::UnorderedElementsAre("Quay|V10-06.19251", "Mill|V10-06.20000"));
}

TEST_F(LiveControl, PasswordHoldsThoughTheWindowIsClosedAtOnce) {
  QWidget* window = openByMenu("SecurityCode1");
  const auto save = [&](const QString& password) {
    press(Qt::Key_F4);
    type(password);
    press(Qt::Key_F3);
  };
  for (const char* wrong : {"", "123", "12345678x0"}) save(wrong);
  EXPECT_THAT(boxes.takeTexts(),
              ElementsAre("Password cannot be blank", "Password must be 10 digits long", "Invalid password entered"));
  EXPECT_TRUE(isQueueEmpty());

  press(Qt::Key_F4);
  type("01234567899");
  for (const Qt::Key key : {Qt::Key_F3, Qt::Key_F9, Qt::Key_Escape}) QTest::keyClick(window, key);
  ASSERT_TRUE(comesTrue([&] { return isQueueEmpty() && !form->find("TSecCode"); }));
  EXPECT_EQ(database->find("DROVA", {1, 1})->text("SECPASSWD"), "0123456789");
  EXPECT_EQ(database->find("DROVA", {1, 2})->text("SECPASSWD"), "5819273642");

  panel.restart(1ms);
  EXPECT_TRUE(comesTrue([&] { return panel.isLoggedIn(); }));
}

TEST_F(LiveControl, PasswordWindowTellsWhatBecameOfIt) {
  QWidget* window = openByMenu("SecurityCode1");
  const auto save = [&] {
    form->activateWindow();
    press(Qt::Key_F3);
    EXPECT_TRUE(comesTrue([&] { return text(window, "pStatus") != "Waiting"; }));
    return text(window, "pStatus");
  };
  const auto told = [&] {
    return comesTrue([&] { return !boxes.texts.isEmpty(); }) ? boxes.takeTexts().join('|').toStdString() : "";
  };
  type("1111111111");
  panel.misbehave({.fault = sim::Fault::Refusal, .command = kPasswordCommand, .code = sim::PanelFrame::CommandFailed});
  EXPECT_EQ(save(), "Not Updated");
  EXPECT_EQ(told(), "Command Failed - Drovanteer Not Found");
  panel.misbehave({.fault = sim::Fault::Deaf, .times = -1, .command = kPasswordCommand});
  EXPECT_EQ(save(), "Not Updated");
  EXPECT_THAT(told(), HasSubstr("was given up"));
  EXPECT_EQ(database->find("DROVA", {1, 1})->text("SECPASSWD"), "5819273642");
  panel.behave();
  EXPECT_EQ(save(), "Updated Ok");

  database->remove("DROVA", {1, 1});  // at another workplace; panel 2 takes its place in the list
  form->site().refresh.Send();
  ASSERT_TRUE(comesTrue([&] { return window->findChild<RowTable*>()->model()->rowCount() == 1; }));
  save();
  EXPECT_EQ(told(), "Drovanteer must be selected");
}

struct FirmwareWindow : LiveControl {
  static constexpr char kInvalid[] = "The image file is invalid for the selected panel or device.";

  QTemporaryDir folder;
  QWidget* window = nullptr;
  QByteArray image;

  void SetUp() override {
    LiveControl::SetUp();
    window = openByMenu("FirmwareUpgrade1");
    ASSERT_TRUE(comesTrue([&] { return !boxes.texts.isEmpty() && isAtRest(); }));
    EXPECT_THAT(boxes.takeTexts(),
                ElementsAre("Morva will not respond to commands while a Drovanteer is being upgraded."));
  }

  bool isAtRest() {
    return comesTrue([&] { return shownButton(window, "Recall")->isEnabled(); });
  }
  bool ends(const QString& status) {
    return comesTrue([&] { return text(window, "StatusBar") == status; }) && isAtRest();
  }
  void write(const QString& name, const QByteArray& content) {
    QFile file(folder.filePath(name));
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    file.write(content);
  }
  void browse() {
    withDialog([&](QDialog& dialog) {
      dialog.findChild<QLineEdit*>("fileNameEdit")->setText(folder.filePath("image.zip"));
      press(Qt::Key_Return);
    });
    click(window, "Browse");
  }
  void load(const QByteArray& board, const QByteArray& version = "V10-06.21000", qsizetype size = 9000) {
    image = ("ver=" + version + " pcb=" + board).leftJustified(size, 'x');
    write("image.bin", image);
    zipFiles(folder.filePath("image.zip"), {folder.filePath("image.bin")});
    browse();
  }
  void enter(const QString& edit, const QString& number) {
    form->activateWindow();
    window->findChild<QLineEdit*>(edit)->setFocus();
    press(Qt::Key_A, Qt::ControlModifier);
    type(number);
  }
};

TEST_F(FirmwareWindow, DownloadsInstallsAndRollsBackWhileAnotherPortReports) {
  EXPECT_EQ(text(window, "Version1"), "V10-06.19251*");
  load("BRD7301");
  auto* progress = window->findChild<QProgressBar*>();
  std::set<int> steps;
  QObject::connect(progress, &QProgressBar::valueChanged, window, [&](int value) { steps.insert(value); });
  panel.misbehave({.fault = sim::Fault::Slow, .times = 5, .command = kFirmwareCommand});
  bool couldCancel = true;
  int alarmsMeanwhile = 0;
  panel.firmware().restart = [&] {
    couldCancel = shownButton(window, "Cancel") && shownButton(window, "Cancel")->isEnabled();
    alarmsMeanwhile = other.confirmedEvents();
  };

  click(window, "Download / Upgrade");
  other.report(0, QByteArray::fromHex("0C000100"));
  ASSERT_TRUE(ends("Upgrade successfully completed"));
  EXPECT_EQ(panel.firmware().image(), image);
  EXPECT_GE(steps.size(), 50u);
  EXPECT_EQ(progress->value(), progress->maximum());
  EXPECT_FALSE(couldCancel);
  EXPECT_EQ(alarmsMeanwhile, 1);
  EXPECT_EQ(text(window, "Version1"), "V10-06.21000*");
  EXPECT_FALSE(shownButton(window, "Upgrade")->isEnabled());

  click(window, "Download");
  EXPECT_THAT(boxes.takeTexts(), Contains("The image version is the same as the Drovanteer's version."));
  boxes.answers = {QMessageBox::Ok, QMessageBox::Yes};
  click(window, "Rollback");
  ASSERT_TRUE(ends("Rollback successfully completed"));
  EXPECT_EQ(text(window, "Version1"), "V10-06.19251*");
  progress->disconnect(window);
}

TEST_F(FirmwareWindow, SendsNoImageThatDoesNotFit) {
  const auto isRefused = [&](const char* message) {
    EXPECT_THAT(boxes.takeTexts().join('|').toStdString(), HasSubstr(message));
    return text(window, "lblFileName") == "Firmware Image File Name" && !shownButton(window, "Download")->isEnabled();
  };
  load("BRD7302");
  EXPECT_TRUE(isRefused(kInvalid));
  load("BRD7301", QByteArray(12, '\0'));
  EXPECT_TRUE(isRefused(kInvalid));
  load("BRD7301", "V10-06.21000", 65'535 * 180 + 1);
  EXPECT_TRUE(isRefused("too long"));
  write("image.zip", "no archive");
  browse();
  EXPECT_TRUE(isRefused("image.zip"));

  load("BRD7301");
  database->update("DROVA", {1, 1}, {{"FIRMWARETYPE", 17}});
  click(window, "Download");
  EXPECT_TRUE(isRefused(kInvalid));
  EXPECT_EQ(panel.firmware().blocks(), 0);

  load("BRD7302");
  EXPECT_THAT(boxes.takeTexts(), IsEmpty());
  enter("DrovanteerNo", "2");
  EXPECT_EQ(text(window, "Version1"), "V10-06.19251*") << "the number isn't finished";
  press(Qt::Key_Return);
  ASSERT_TRUE(isAtRest());
  EXPECT_TRUE(isRefused(kInvalid));
  EXPECT_EQ(text(window, "Version1"), "V10-06.20000*");
}

TEST_F(FirmwareWindow, ReachesAnExpanderAndAsksBeforeItStops) {
  store("DGP", 3, "Yard");
  store("DGP", 20, "Gate");
  window->findChild<QComboBox*>()->setCurrentText("DGP");
  EXPECT_EQ(window->findChild<QLineEdit*>("DeviceNo")->text(), "3");
  enter("DeviceNo", "16");
  press(Qt::Key_Return);
  ASSERT_TRUE(comesTrue([&] { return !boxes.texts.isEmpty(); }));
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("DGP number must be in the range [1-15] or [17-32]."));
  press(Qt::Key_F8);
  press(Qt::Key_F8);
  ASSERT_TRUE(isAtRest());
  load("BRD7306");

  panel.misbehave({.fault = sim::Fault::Slow, .times = -1});
  click(window, "Download");
  press(Qt::Key_Space);  // a stray one
  ASSERT_TRUE(comesTrue([&] { return panel.firmware(147).blocks() > 0; }));
  boxes.answers = {QMessageBox::No};
  EXPECT_FALSE(form->CloseAllChildWindows(nullptr));
  EXPECT_THAT(boxes.takeTexts(), ElementsAre("Firmware is being sent. Stop it and close?"));
  click(window, "Cancel");
  panel.behave();
  ASSERT_TRUE(ends("Download cancelled"));
  for (const auto key : {Qt::Key_F7, Qt::Key_F8}) {  // the other expander, and back
    press(key);
    ASSERT_TRUE(isAtRest());
  }
  EXPECT_FALSE(shownButton(window, "Upgrade")->isEnabled()) << "half an image";
  EXPECT_FALSE(shownButton(window, "Rollback")->isEnabled());
  click(window, "Download");
  ASSERT_TRUE(ends("Download successfully completed"));
  EXPECT_EQ(panel.firmware(147).image(), image);
  click(window, "Upgrade");
  ASSERT_TRUE(ends("Upgrade successfully completed"));
  EXPECT_EQ(panel.firmware(147).running(), "V10-06.21000");
}

TEST_F(FirmwareWindow, SilenceAfterTheRestartIsNoSuccess) {
  ASSERT_TRUE(form->CloseAllChildWindows(nullptr));
  QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
  TE_FirmwareUpgradeFrm impatient(*form, {.answer = 500ms, .nextQuery = 40ms, .beginning = 100ms, .operation = 5s});
  window = &impatient;
  impatient.show();
  panel.firmware().restart = [&] { panel.vanish(); };
  ASSERT_TRUE(comesTrue([&] { return !boxes.takeTexts().isEmpty(); }));
  boxes.answers = {QMessageBox::No, QMessageBox::Yes};
  for (int asked = 0; asked < 2; ++asked) click(window, "Upgrade");
  EXPECT_THAT(
      boxes.takeTexts(),
      testing::Each(QString("The Drovanteer reports no new firmware. Replace version V10-06.19251 by V10-06.01925?")));
  ASSERT_TRUE(comesTrue([&] { return text(window, "lblStatus").isEmpty(); }));
  EXPECT_EQ(text(window, "StatusBar"), "The installation was started. The Drovanteer has not answered yet.");
}

// A panel that takes its line with it when it restarts.
struct VanishingPanel : StoppedCommunications {
  struct Line : BorrowedLine {
    explicit Line(VanishingPanel& panel) : panel(panel) {}
    Kind kind() const override { return panel.kind; }
    bool isOpen() const override { return true; }
    void logIn() override { answer({}); }
    void send(const QByteArray& payload) override { answer(panel.answer(payload)); }
    void firmwareChanged() override {}
    void sendAgain() override {}
    void answer(const sim::PanelFrame& frame) {
      if (!panel.isGone)
        QTimer::singleShot(0, &alive, [frame, tell = answered] { tell(frame.code, frame.command, frame.data, false); });
    }

    VanishingPanel& panel;
    QObject alive;
  };

  sim::PanelFrame answer(const QByteArray& payload) {
    return payload[0] == kFirmwareCommand ? firmware.answer(payload.sliced(1)) : firmware.version();
  }
  std::optional<RunningPanel> FindDrova(int) const override { return RunningPanel{.onLine = !isGone}; }
  std::unique_ptr<BorrowedLine> borrowLine(int) override { return isGone ? nullptr : std::make_unique<Line>(*this); }

  BorrowedLine::Kind kind = BorrowedLine::Kind::Usb;
  sim::FirmwareSlots firmware{"V10-06.19251"};
  bool isGone = false;
};

TEST(FirmwareRestart, IsToldOnceOnUsbAndByModem) {
  struct : TestWorkspace {
    VanishingPanel panel;
    PanelCommunications& communications() override { return panel; }
  } workspace;
  BoxAnswers boxes;
  VanishingPanel& panel = workspace.panel;
  panel.firmware.restart = [&] { panel.isGone = true; };
  workspace.database->insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"NODETYPE", 1}});
  EXPECT_EQ(TE_FirmwareUpgradeFrm::refusal(workspace), "No Drovanteer10 panel found.");
  workspace.database->insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 2}, {"NODETYPE", 2}});
  TE_FirmwareUpgradeFrm window(workspace, {.answer = 500ms, .nextQuery = 40ms, .beginning = 100ms});
  window.show();
  const auto told = [&](int count) {
    return comesTrue([&] { return workspace.shell.said.filter("window: ").size() == count; });
  };

  boxes.answers = {QMessageBox::Ok, QMessageBox::Yes};
  LiveControl::click(&window, "Upgrade");
  ASSERT_TRUE(told(1));
  panel.isGone = false;
  ASSERT_TRUE(told(2));
  panel.kind = BorrowedLine::Kind::Modem;
  LiveControl::click(&window, "Recall");
  boxes.answers = {QMessageBox::Ok, QMessageBox::Yes};
  LiveControl::click(&window, "Rollback");
  ASSERT_TRUE(told(3));
  EXPECT_THAT(
      workspace.shell.said.filter("window: "),
      ElementsAre("window: Morva needs to reinitialise the USB panel connection. Please wait until it is complete.",
                  "window: Upgrade successfully completed.",
                  "window: Firmware rollback is complete. Please close the Firmware Upgrade form and dial panel again "
                  "in a few minutes."));
  boxes.takeTexts();
  EXPECT_TRUE(window.mayClose());
  EXPECT_THAT(boxes.takeTexts(), IsEmpty());
}

TEST(FirmwareDevices, AreAddressedByKindAndNumber) {
  const auto devices = firmwareDevices();
  EXPECT_EQ(devices[0].node(0), std::nullopt);
  EXPECT_EQ(devices[2].node(1), 0);
  EXPECT_EQ(devices[2].node(70), 21);
  EXPECT_EQ(devices[4].node(3), 0xF1);
}

TEST(FirmwareDevices, VersionsAreShownInOneForm) {
  const std::pair<QString, QString> cases[] = {
      {"V10-02.02691", "V10-02.02691"},     {"RAS 1", "RAS 1"},
      {QString(12, QChar::Null) + '*', ""}, {"", ""},
      {"V0103.1234", "V01-03.01234"},       {"V0103.1234*", "V01-03.01234*"},
      {"DGP0207_12345", "V02-07.12345"},    {"DGP0207_" + QString(4, QChar::Null), ""},
  };
  for (const auto& [told, shown] : cases) EXPECT_EQ(FormatVersion(told), shown);
}

}  // namespace
