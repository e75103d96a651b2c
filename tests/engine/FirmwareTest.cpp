/*
 * Runs TCmdFirmwareUpload against simulated panels, over UDP and serial lines, and judges the
 * result from outside. The parameterized fixture builds engine, line and panel from a
 * TransferCase; the test body then lets the panel settle, injects the faults, starts the operation
 * and waits until the upload is idle again. The verdict comes from the "window: " messages that
 * the shell collected and from the image and blocks found in the device's slots. Separate tests
 * cover a second installation, a transfer begun anew, a panel whose type differs from its record,
 * the mark for half an image, and address 1023.
 */
#include <gmock/gmock.h>

#include "RunningEngine.h"
#include "panel/engine/firmware/TCmdFirmwareUpload.h"

namespace {

using sim::Fault;
using testing::ElementsAre;
using Slots = sim::FirmwareSlots;

constexpr quint8 kFirmware = 0x51;
constexpr quint8 kToNode = 0x7E;
constexpr char kNewVersion[] = "V10-06.20001";

// Bytes 5E take two on the wire; here one is also the last.
QByteArray image() {
  // Since 7 is odd, i * 7 runs through all 256 byte values before it repeats, so 5E also turns up
  // inside the 900 bytes. The tail adds 7 more, 907 in total. The space before "end" is needed: a
  // hex escape swallows every hex digit that follows, so "\x5Eend" would not begin with 5E.
  QByteArray bytes;
  for (int i = 0; i < 900; ++i) bytes += char(i * 7);
  return bytes + "\x5E\x5E end\x5E";
}

const std::string kDone = "window: Upgrade successfully completed.";

// The defaults describe an undisturbed upgrade over UDP, so a case names just what differs from
// that. Designated initializers must keep the order of the fields here.
struct TransferCase {
  std::string name;
  std::vector<sim::Trouble> troubles;
  std::string message = kDone;
  Slots::Status verdict = Slots::Verified;
  Slots::Status outcome = Slots::Upgraded;
  // Zero means that no restart hook is installed on the device.
  std::chrono::milliseconds restart = 0ms;
  // Without a value the target is the panel itself, whose slots are found under node 0.
  std::optional<quint8> node;
  std::chrono::milliseconds limit = 30s;
  void (TCmdFirmwareUpload::*begin)() = &TCmdFirmwareUpload::StartDownload;
  DialStyle style = DialStyle::Udp;
  std::chrono::milliseconds answer = 150ms;
};

// GoogleTest finds this by argument-dependent lookup and prints the case's name on a failure
// instead of the raw bytes of the struct.
void PrintTo(const TransferCase& test, std::ostream* out) {
  *out << test.name;
}

class FirmwareTransfer : public testing::TestWithParam<TransferCase> {
 protected:
  FirmwareTransfer() {
    const DialStyle style = GetParam().style;
    if (style == DialStyle::Udp) {
      engine_.addUdpPort(1);
      line_ = std::make_unique<sim::UdpLine>();
    } else {
      auto line = std::make_unique<sim::SerialLine>();
      // The engine keeps to the object, not to the pointer: moving the unique_ptr into line_
      // afterwards leaves the serial line at the same address.
      engine_.addSerialPort(1, *line, style == DialStyle::Usb ? CommsMode::Usb : CommsMode::Direct);
      line_ = std::move(line);
    }
    engine_.addPanel(3, 1, style);
    panel_ = &line_->add({.address = 3});
    engine_.communications.start(1);
    upload_.SetImage(kNewVersion, image());
  }

  // True says that the operation has ended, not how. The callers read the outcome from the shell's
  // messages.
  bool isAtRest() {
    return comesTrue([&] { return upload_.state() == TCmdFirmwareUpload::Idle; });
  }

  RunningEngine engine_;
  std::unique_ptr<sim::PanelLine> line_;
  sim::SimulatedPanel* panel_ = nullptr;
  // Declared last, so it is built after the engine whose communications and shell it takes, and
  // destroyed before them.
  TCmdFirmwareUpload upload_{
      engine_.communications,
      engine_.shell,
      3,
      {.answer = GetParam().answer, .nextQuery = 40ms, .beginning = 100ms, .operation = GetParam().limit}};
};

TEST_P(FirmwareTransfer, EndsAsItShould) {
  const TransferCase& test = GetParam();
  ASSERT_TRUE(engine_.isSettled(3));
  Slots& device = panel_->firmware(test.node.value_or(0));
  device.verdict = test.verdict;
  device.outcome = test.outcome;
  if (test.restart > 0ms) device.restart = [&] { panel_->restart(test.restart); };
  // The faults are set after the panel has settled, so that they strike the transfer and are not
  // used up while the engine is still connecting.
  for (const sim::Trouble& trouble : test.troubles) panel_->misbehave(trouble);

  upload_.SetTarget(test.node);
  upload_.UpgradeAfterDownload = true;
  (upload_.*test.begin)();
  // An ordinary event arrives in the middle of the operation. The checks below want it confirmed
  // and stored exactly once, whatever becomes of the firmware.
  panel_->report(0, QByteArray::fromHex("0C000100"));
  ASSERT_TRUE(isAtRest());

  // Joining the messages makes a second one fail the test too, as the text would then contain ";
  // ".
  EXPECT_EQ(engine_.shell.said.filter(QRegularExpression("^window: ")).join("; ").toStdString(), test.message);
  // In the case NeverBack the restart lasts an hour, far beyond the test, so the panel is called
  // back before its event is awaited.
  panel_->comeBack();
  EXPECT_TRUE(comesTrue([&] { return panel_->confirmedEvents() == 1; }));
  EXPECT_EQ(engine_.events().count(0), 1);
  // Failures, the rollback and the unanswered restart leave no completed upgrade whose image and
  // version could be compared.
  if (test.message != kDone) return;
  EXPECT_EQ(device.image(), image());
  EXPECT_EQ(device.blocks(), upload_.blocks());
  EXPECT_EQ(upload_.ActiveVersion(), QString(kNewVersion) + "*");
}

// The cases mark out the retry limit: four lost requests must still end in success, while requests
// that are never heard end with "Maximum retries 5 exceeded". Twelve plain refusals must be
// survived as well, so being busy does not count towards that limit, whereas refusals with the
// code Reconnect do. The lambda at the end turns the name into the test's suffix, so names must be
// unique and consist of letters, digits or underscores.
INSTANTIATE_TEST_SUITE_P(
    Panel, FirmwareTransfer,
    testing::Values(
        TransferCase{.name = "Smoothly"},
        TransferCase{
            .name = "ToADeviceBehindThePanel", .troubles = {{.fault = Fault::Mute, .command = kToNode}}, .node = 0x80},
        TransferCase{.name = "WithAnswersLost", .troubles = {{.fault = Fault::Mute, .times = 3, .command = kFirmware}}},
        TransferCase{.name = "WithRequestsLost",
                     .troubles = {{.fault = Fault::Deaf, .times = 4, .command = kFirmware}}},
        TransferCase{.name = "WhileTheDeviceIsBusy",
                     .troubles = {{.fault = Fault::Refusal, .times = 12, .command = kFirmware}},
                     .answer = 5s},
        TransferCase{.name = "WithAnswersDoubled",
                     .troubles = {{.fault = Fault::Twice, .times = -1, .command = kFirmware}}},
        TransferCase{.name = "WithAnswersSlowerThanACommandMayBe",
                     .troubles = {{.fault = Fault::Slow, .times = -1, .command = kFirmware}},
                     .answer = 5s},
        TransferCase{.name = "WithStatusesAfterTheAcknowledgement",
                     .troubles = {{.fault = Fault::AckFirst, .times = -1, .command = kFirmware}}},
        TransferCase{.name = "OverALineWithStatusesAfterTheAcknowledgement",
                     .troubles = {{.fault = Fault::AckFirst, .times = -1, .command = kFirmware}},
                     .style = DialStyle::Direct},
        TransferCase{.name = "OverALineWithAnEventAsAnswer",
                     .troubles = {{.fault = Fault::EventInstead, .command = kFirmware}},
                     .style = DialStyle::Direct},
        TransferCase{.name = "AfterARestart", .restart = 300ms},
        TransferCase{.name = "AfterARestartByUsb", .restart = 300ms, .style = DialStyle::Usb},
        TransferCase{.name = "NeverBack",
                     .message = "window: The installation was started. The Drovanteer has not answered yet.",
                     .restart = 1h,
                     .limit = 1s},
        TransferCase{.name = "Rollback",
                     .troubles = {{.fault = Fault::Mute, .command = kFirmware}},
                     .message = "window: Rollback successfully completed.",
                     .restart = 200ms,
                     .begin = &TCmdFirmwareUpload::StartRollback},
        TransferCase{.name = "NeverHeard",
                     .troubles = {{.fault = Fault::Deaf, .times = -1, .command = kFirmware}},
                     .message = "window: Maximum retries 5 exceeded. The upgrade is aborted."},
        TransferCase{
            .name = "NeverContentWithTheLogin",
            .troubles =
                {{.fault = Fault::Refusal, .times = -1, .command = kFirmware, .code = sim::PanelFrame::Reconnect}},
            .message = "window: Maximum retries 5 exceeded. The upgrade is aborted."},
        TransferCase{.name = "Damaged",
                     .message = "window: Upgrade aborted because of image CRC mismatch.",
                     .verdict = Slots::Damaged},
        TransferCase{.name = "Refused",
                     .message = "window: Failed to upgrade. The operation is aborted.",
                     .outcome = Slots::Failed}),
    [](const auto& test) { return test.param.name; });

// A suite of its own, because GoogleTest would otherwise run this test with the whole list of
// cases above.
class SecondInstallation : public FirmwareTransfer {};

TEST_P(SecondInstallation, IsNotJudgedByTheFirst) {
  ASSERT_TRUE(engine_.isSettled(3));
  Slots& device = panel_->firmware();
  // The shell's messages pile up over both runs, hence last(). It needs at least one "window: "
  // message to be there.
  const auto install = [&](Slots::Status outcome) {
    device.outcome = outcome;
    upload_.StartUpgrade();
    EXPECT_TRUE(isAtRest());
    return engine_.shell.said.filter(QRegularExpression("^window: ")).last().toStdString();
  };
  EXPECT_EQ(install(Slots::Failed), "window: Failed to upgrade. The operation is aborted.");
  // Set between the runs, because only now is there an earlier result, Failed, that a stale status
  // could bring up again.
  device.staleStatuses = 1;
  EXPECT_EQ(install(Slots::Upgraded), kDone);
}

INSTANTIATE_TEST_SUITE_P(Panel, SecondInstallation, testing::Values(TransferCase{.name = "Again", .answer = 5s}));

// On a line the answer to the first transfer looks like one to the second.
TEST(FirmwareOverALine, ArrivesWholeWhenItIsBegunAnew) {
  // Line and panel are declared before the engine and so outlive it.
  sim::SerialLine line;
  sim::SimulatedPanel& panel = line.add();
  RunningEngine engine;
  engine.addSerialPort(1, line);
  engine.addPanel(1, 1, DialStyle::Direct);
  engine.communications.start(1);
  ASSERT_TRUE(engine.isSettled(1));
  TCmdFirmwareUpload upload(engine.communications, engine.shell, 1, {.answer = 1s, .nextQuery = 40ms});
  upload.SetImage(kNewVersion, image());
  // The first request that starts with 070100 breaks the transfer off and begins it again. The
  // order of the || matters: exchange sets isAnew only for a matching request. Without the flag
  // the new transfer's own 070100 would restart it too, without end.
  QObject::connect(&panel, &sim::SimulatedPanel::heard, [&, isAnew = false](const sim::HostFrame& request) mutable {
    if (!request.data.startsWith(QByteArray::fromHex("070100")) || std::exchange(isAnew, true)) return;
    upload.stop();
    upload.StartDownload();
  });
  panel.misbehave({.fault = Fault::Deaf, .command = kFirmware, .data = QByteArray::fromHex("070400")});
  upload.StartDownload();
  EXPECT_TRUE(comesTrue([&] { return !engine.shell.said.filter("window: ").isEmpty(); }));
  EXPECT_EQ(panel.firmware().image(), image());
}

// An upgrade has made it another type than its record says. Here the record stands for the panel, and changes back.
TEST(FirmwareOfAPanelOfAnotherType, CanGoBack) {
  sim::UdpLine line;
  sim::SimulatedPanel& panel = line.add({.address = 3});
  RunningEngine engine;
  engine.addUdpPort(1);
  engine.addPanel(3, 1, DialStyle::Udp, {{"NODETYPE", 0}});
  engine.communications.start(1);
  ASSERT_TRUE(comesTrue([&] { return !engine.shell.said.filter("has been deactivated").isEmpty(); }));
  // Runs when the device restarts. From then on the record says type 2 instead of 0, and the panel
  // can be accepted again.
  panel.firmware().restart = [&] { engine.database->update("DROVA", {1, 3}, {{"NODETYPE", 2}}); };
  TCmdFirmwareUpload upload(engine.communications, engine.shell, 3, {.nextQuery = 40ms});
  // Started while the panel is deactivated: the rollback has to get through all the same, since it
  // is the way out of that state.
  upload.StartRollback();
  ASSERT_TRUE(comesTrue([&] { return engine.shell.said.contains("window: Rollback successfully completed."); }));
  EXPECT_TRUE(engine.isSettled(3));
  EXPECT_TRUE(engine.communications.SaveState().front().active);
}

TEST(FirmwareOfAPanelOfAnotherType, RaisesAnAlarmWhenItIsTheNewOne) {
  sim::UdpLine line;
  line.add({.address = 3});
  RunningEngine engine;
  engine.addUdpPort(1);
  engine.addPanel(3, 1, DialStyle::Udp);
  engine.communications.start(1);
  ASSERT_TRUE(engine.isSettled(3));
  // The record must differ before firmwareChanged is called, so that the mismatch is already there
  // when the engine looks at the panel anew.
  engine.database->update("DROVA", {1, 3}, {{"NODETYPE", 0}});
  engine.communications.borrowLine(3)->firmwareChanged();
  ASSERT_TRUE(comesTrue([&] { return !engine.shell.said.filter("has just been upgraded").isEmpty(); }));
  EXPECT_EQ(engine.database->rows("ALARMAC", {1}).size(), 1U);
}

TEST(FirmwareThatWasBrokenOff, IsNotTakenForWholeAfterARestart) {
  RunningEngine engine;
  // The second round clears the mark that the first one left in the same database, which shows
  // that the removal outlasts a restart as well as the setting.
  for (const bool isHalf : {true, false}) {
    engine.communications.start(1);
    engine.communications.setHalfAnImage(3, 147, isHalf);
    // The first engine is stopped before the next one starts on the same site.
    stop(engine.communications);
    TCommunications next(engine.site, engine.options);
    next.start(1);
    EXPECT_EQ(next.hasHalfAnImage(3, 147), isHalf);
    stop(next);
  }
}

TEST(FirmwareOfThePanelWithTheHighestAddress, Arrives) {
  sim::UdpLine line;
  // 1023 is 0x3FF and does not fit into one byte, so an address cut to its low byte would become
  // 255.
  line.add({.address = 1023});
  RunningEngine engine;
  engine.addUdpPort(1);
  engine.addPanel(1023, 1, DialStyle::Udp);
  engine.communications.start(1);
  ASSERT_TRUE(engine.isSettled(1023));
  TCmdFirmwareUpload upload(engine.communications, engine.shell, 1023, {.nextQuery = 40ms});
  upload.SetImage(kNewVersion, image());
  upload.StartDownload();
  EXPECT_TRUE(comesTrue([&] { return engine.shell.said.contains("window: Download successfully completed."); }));
}

}  // namespace
