#include <gmock/gmock.h>

#include "RunningEngine.h"

namespace {

using testing::ElementsAre;

class Udp : public testing::Test {
 protected:
  Udp() {
    engine_.addUdpPort(1);
    engine_.addPanel(3, 1, DialStyle::Udp);
    engine_.communications.start(1);
  }

  RunningEngine engine_;
  sim::UdpLine line_{loopback(2)};
  sim::SimulatedPanel& panel_ = line_.add({.address = 3});
};

TEST_F(Udp, LogsInAndStoresEvents) {
  ASSERT_TRUE(engine_.comesTrue([&] { return panel_.isLoggedIn(); }));
  panel_.report(0, QByteArray::fromHex("0C000100"));
  ASSERT_TRUE(engine_.comesTrue([&] { return panel_.confirmedEvents() == 1; }));
  EXPECT_THAT(engine_.events(), ElementsAre(-201, 0));
  const Row event = engine_.database->rows("ALARM", {1}).front();
  EXPECT_EQ(event.text("ALARMDETAILS"), "Drova 3 Input Alarm: Input 12 Area 1");
}

}  // namespace
