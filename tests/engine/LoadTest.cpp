#include <gmock/gmock.h>

#include <set>

#include "RunningEngine.h"
#include "panel/LoadRun.h"

namespace {

TEST(Load, NoEventIsLostOrStoredTwiceWhilePanelsComeAndGo) {
  constexpr int kPanels = 40;
  RunningEngine engine;
  std::vector<std::unique_ptr<sim::UdpLine>> lines;
  for (int panel = 1; panel <= kPanels; ++panel) {
    engine.addUdpPort(panel);
    engine.addPanel(panel, panel, DialStyle::Udp);
    lines.push_back(std::make_unique<sim::UdpLine>(loopback(1 + panel)));
    lines.back()->add({.address = panel});
    lines.back()->repeatEventsEvery(200ms);
  }
  engine.communications.start(1);

  sim::LoadRun load(lines, {.eventsASecond = 200, .vanishEvery = 50ms, .vanishFor = 300ms, .duration = 2s});
  std::optional<bool> isDelivered;
  QObject::connect(&load, &sim::LoadRun::finished, [&](bool delivered) { isDelivered = delivered; });
  ASSERT_TRUE(QTest::qWaitFor([&] { return isDelivered.has_value(); }, 120'000));
  EXPECT_TRUE(*isDelivered) << load.summary().toStdString();

  std::multiset<int> stored;
  for (const Row& event : engine.database->rows("ALARM", {1}))
    if (!event.integer("INTERNAL")) stored.insert(event.integer("DATA5") | event.integer("DATA6") << 8);
  EXPECT_EQ(int(stored.size()), load.reported());
  EXPECT_EQ(std::set<int>(stored.begin(), stored.end()).size(), stored.size());
}

}  // namespace
