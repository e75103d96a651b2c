/*
 * Runs sampletool as a process of its own and compares the words it has printed by its end, joined
 * by single spaces, so that their order is checked too.
 */
#include <gtest/gtest.h>

#include "support/BuiltProgram.h"

namespace {

QString wordsAtItsEnd(BuiltProgram& tool) {
  EXPECT_EQ(tool.awaitExitCode(), 0);
  return QString::fromUtf8(tool.readAll()).simplified();
}

TEST(MorvaApplication, AtTheSessionsEndTheWindowStillHearsOfItsJob) {
  BuiltProgram tool("sampletool");
  // The first output shows that the program is up before it is told to end.
  ASSERT_TRUE(tool.waitForReadyRead(kPatience));
  tool.terminate();
  EXPECT_EQ(wordsAtItsEnd(tool), "working cleared finished");
}

TEST(MorvaApplication, AClosedWindowEndsTheProgramAfterItsJob) {
  BuiltProgram tool("sampletool", {"close"});
  EXPECT_EQ(wordsAtItsEnd(tool), "working cleared");
}

}  // namespace
