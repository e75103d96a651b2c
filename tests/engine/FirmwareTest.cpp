#include <gmock/gmock.h>

#include "RunningEngine.h"
#include "panel/engine/TCmdFirmwareUpload.h"

namespace {

using sim::Fault;
using testing::ElementsAre;
using Slots = sim::FirmwareSlots;

constexpr quint8 kFirmware = 0x51;
constexpr quint8 kToNode = 0x7E;
constexpr char kNewVersion[] = "V10-06.20001";

// Bytes 5E take two on the wire; here one is also the last.
QByteArray image() {
  QByteArray bytes;
  for (int i = 0; i < 900; ++i) bytes += char(i * 7);
  return bytes + "\x5E\x5E end\x5E";
}

struct Case {
  std::string name;
  std::vector<sim::Trouble> troubles;
  std::string message;  // the last one
  Slots::Status verdict = Slots::Verified;
  Slots::Status outcome = Slots::Upgraded;
  std::chrono::milliseconds restart = 0ms;
  std::optional<quint8> node;
  std::chrono::milliseconds limit = 30s;
  void (TCmdFirmwareUpload::*begin)() = &TCmdFirmwareUpload::StartDownload;
};

void PrintTo(const Case& test, std::ostream* out) {
  *out << test.name;
}

class FirmwareTransfer : public testing::TestWithParam<Case> {
 protected:
  FirmwareTransfer() {
    engine_.addUdpPort(1);
    engine_.addPanel(3, 1, DialStyle::Udp);
    line_.repeatEventsEvery(30ms);
    engine_.communications.start(1);
    upload_.SetImage(kNewVersion, image());
  }

  bool isSettled() {
    return engine_.comesTrue([&] { return panel_.isLoggedIn() && engine_.site.queue.count(1) == 0; });
  }
  bool isAtRest() {
    return engine_.comesTrue([&] { return upload_.state() == TCmdFirmwareUpload::Idle; });
  }

  RunningEngine engine_;
  sim::UdpLine line_{loopback(2)};
  sim::SimulatedPanel& panel_ = line_.add({.address = 3});
  TCmdFirmwareUpload upload_{engine_.communications,
                             engine_.shell,
                             3,
                             {.answer = 150ms, .nextQuery = 40ms, .beginning = 100ms, .operation = GetParam().limit}};
};

TEST_P(FirmwareTransfer, EndsAsItShould) {
  const Case& test = GetParam();
  ASSERT_TRUE(isSettled());
  Slots& device = panel_.firmware(test.node.value_or(0));
  device.verdict = test.verdict;
  device.outcome = test.outcome;
  if (test.restart > 0ms) device.restart = [&] { panel_.restart(test.restart); };
  for (const sim::Trouble& trouble : test.troubles) panel_.misbehave(trouble);

  upload_.SetTarget(test.node);
  upload_.UpgradeAfterDownload = true;
  (upload_.*test.begin)();
  panel_.report(0, QByteArray::fromHex("0C000100"));
  ASSERT_TRUE(isAtRest());

  EXPECT_EQ(engine_.shell.said.filter(QRegularExpression("^window: ")).join("; ").toStdString(), test.message);
  panel_.comeBack();
  EXPECT_TRUE(engine_.comesTrue([&] { return panel_.confirmedEvents() == 1; }));
  if (test.message != "window: Upgrade successfully completed.") return;
  EXPECT_EQ(device.image(), image());
  EXPECT_EQ(device.blocks(), upload_.blocks());
  EXPECT_EQ(upload_.ActiveVersion(), QString(kNewVersion) + "*");
}

const std::string kDone = "window: Upgrade successfully completed.";

INSTANTIATE_TEST_SUITE_P(
    Panel, FirmwareTransfer,
    testing::Values(
        Case{"Smoothly", {}, kDone},
        Case{"ToADeviceBehindThePanel",
             {{.fault = Fault::Mute, .command = kToNode}},
             kDone,
             Slots::Verified,
             Slots::Upgraded,
             0ms,
             0x80},
        Case{"WithAnswersLost", {{.fault = Fault::Mute, .times = 3, .command = kFirmware}}, kDone},
        Case{"WithRequestsLost", {{.fault = Fault::Deaf, .times = 4, .command = kFirmware}}, kDone},
        Case{"WithAnswersDoubled", {{.fault = Fault::Twice, .times = -1, .command = kFirmware}}, kDone},
        Case{"AfterARestart", {}, kDone, Slots::Verified, Slots::Upgraded, 300ms},
        Case{"NeverBack",
             {},
             "window: The installation was started. The Drovanteer has not answered yet.",
             Slots::Verified,
             Slots::Upgraded,
             1h,
             {},
             1s},
        Case{"Rollback",
             {{.fault = Fault::Mute, .command = kFirmware}},
             "window: Rollback successfully completed.",
             Slots::Verified,
             Slots::Upgraded,
             200ms,
             {},
             30s,
             &TCmdFirmwareUpload::StartRollback},
        Case{"NeverHeard",
             {{.fault = Fault::Deaf, .times = -1, .command = kFirmware}},
             "window: Maximum retries 5 exceeded. The upgrade is aborted."},
        Case{"Damaged", {}, "window: Upgrade aborted because of image CRC mismatch.", Slots::Damaged},
        Case{"Refused", {}, "window: Failed to upgrade. The operation is aborted.", Slots::Verified, Slots::Failed}),
    [](const auto& test) { return test.param.name; });

}  // namespace
