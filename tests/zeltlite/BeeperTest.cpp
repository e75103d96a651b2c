/*
 * Plays beeps against a private sound server and checks that they are heard, also after that
 * server has restarted or the beeper's player process has frozen.
 */
#include "zeltlite/shell/notices/Beeper.h"

#include <gtest/gtest.h>

#include <csignal>

#include "support/OwnSoundServer.h"

namespace {

struct BeeperTest : testing::Test {
  void SetUp() override {
    if (!OwnSoundServer::isInstalled()) GTEST_SKIP() << "PulseAudio is not installed.";
  }
};

TEST_F(BeeperTest, IsHeardEachTime) {
  OwnSoundServer loudspeaker;
  Beeper beeper;
  for (int i = 0; i < 5; ++i) {
    beeper.beep();
    ASSERT_TRUE(loudspeaker.isHeard()) << i;
    QTest::qWait(300);  // the rest of it
  }
}

TEST_F(BeeperTest, IsHeardAgainAfterARestartOfTheSoundServer) {
  OwnSoundServer loudspeaker;
  Beeper beeper;
  beeper.beep();
  ASSERT_TRUE(loudspeaker.isHeard());
  loudspeaker.stop();
  // This beep comes while the server is stopped, so the beeper also has to recover from one that
  // had nowhere to go.
  beeper.beep();
  loudspeaker.start();
  EXPECT_TRUE(comesTrue([&] {
    beeper.beep();
    return loudspeaker.isHeard(1000);
  }));
}

// As when the sound server ends in the wrong moment.
TEST_F(BeeperTest, IsHeardAgainAfterItsPlayerHasHung) {
  OwnSoundServer loudspeaker;
  Beeper beeper;
  beeper.beep();
  ASSERT_TRUE(loudspeaker.isHeard());
  ::kill(pid_t(beeper.findChild<QProcess*>()->processId()), SIGSTOP);
  // SIGSTOP freezes the process without ending it, so the beeper gets no exit to react to.
  EXPECT_TRUE(comesTrue([&] {
    beeper.beep();
    return loudspeaker.isHeard(1000);
  }));
}

}  // namespace
