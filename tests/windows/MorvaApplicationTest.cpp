
#include <gtest/gtest.h>

#include "support/Program.h"

namespace {

QString wordsAtItsEnd(Program& tool) {
  EXPECT_EQ(tool.awaitExitCode(), 0);
  return QString::fromUtf8(tool.readAll()).simplified();
}

TEST(MorvaApplication, AtTheSessionsEndTheWindowStillHearsOfItsJob) {
  Program tool("sampletool");
  ASSERT_TRUE(tool.waitForReadyRead(kPatience));
  tool.terminate();
  EXPECT_EQ(wordsAtItsEnd(tool), "working cleared finished");
}

TEST(MorvaApplication, AClosedWindowEndsTheProgramAfterItsJob) {
  Program tool("sampletool", {"close"});
  EXPECT_EQ(wordsAtItsEnd(tool), "working cleared");
}

}  // namespace
