/*
 * Checks the exit code and merged output of captured tools, and what happens on a failed start, a
 * kill or an exception.
 */
#include <gtest/gtest.h>

#include <QFile>
#include <QTemporaryDir>

#include "machine/programs/RunCaptured.h"

TEST(RunCapturedTest, GivesBothOutputsAndTheCodeOfAToolThatAsksAndSaysMuch) {
  // read meets the end of the input instead of waiting, and about 589,000 bytes from seq don't fit
  // a pipe's usual buffer, so they must be taken while the tool runs.
  const ToolResult result = RunCaptured("sh", {"-c", R"(read answer; echo "$SECRET" >&2; seq 100000; exit 3)"},
                                        {.environment = {{"SECRET", "told"}}});
  EXPECT_EQ(result.exitCode, 3);
  EXPECT_TRUE(result.output.startsWith("told\n1\n") && result.output.endsWith("\n100000"));
  EXPECT_FALSE(qEnvironmentVariableIsSet("SECRET"));
}

TEST(RunCapturedTest, NeitherAMissingToolNorAKilledOneCountsAsSuccess) {
  EXPECT_THROW(RunCaptured("no-such-tool", {}), ToolError);
  EXPECT_FALSE(RunCaptured("sh", {"-c", "kill -9 $$"}).succeeded());
}

TEST(RunCapturedTest, WhatIsThrownMeanwhileEndsTheTool) {
  const QTemporaryDir folder;
  QFile id(folder.filePath("id"));
  const auto stopOnceStarted = [&] {
    if (id.size() > 0) throw std::logic_error("stop");
  };
  // exec keeps the shell's process id, so the noted one is that of sleep.
  EXPECT_THROW(
      RunCaptured("sh", {"-c", R"(echo $$ >"$0"; exec sleep 1000)", id.fileName()}, {.meanwhile = stopOnceStarted}),
      std::logic_error);
  ASSERT_TRUE(id.open(QFile::ReadOnly));
  EXPECT_FALSE(QFile::exists("/proc/" + id.readAll().trimmed()));
}
