#include <QCoreApplication>
#include <QProcess>

#include <gtest/gtest.h>

#include "support/BuiltFile.h"

namespace {

constexpr int kPatience = 120'000;

void start(QProcess& tool, const QStringList& arguments) {
  tool.start(builtFile("sampletool"), arguments);
  ASSERT_TRUE(tool.waitForReadyRead(kPatience));
}

QString wordsAtItsEnd(QProcess& tool) {
  tool.waitForFinished(kPatience);
  EXPECT_EQ(tool.state(), QProcess::NotRunning);
  EXPECT_EQ(tool.exitStatus(), QProcess::NormalExit);
  EXPECT_EQ(tool.exitCode(), 0);
  return QString::fromUtf8(tool.readAll()).simplified();
}

TEST(MorvaApplication, AtTheSessionsEndTheWindowStillHearsOfItsJob) {
  QProcess tool;
  start(tool, {});
  tool.terminate();
  EXPECT_EQ(wordsAtItsEnd(tool), "working cleared finished");
}

TEST(MorvaApplication, AClosedWindowEndsTheProgramAfterItsJob) {
  QProcess tool;
  start(tool, {"close"});
  EXPECT_EQ(wordsAtItsEnd(tool), "working cleared");
}

}  // namespace
