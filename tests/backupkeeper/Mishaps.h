#pragma once

#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QProcess>

#include "backupkeeper/jobs/JobLine.h"
#include "support/BuiltFile.h"

enum class Mishap { Kill, FullDisk };

// Runs the job in a program of its own, on the database that the settings name, again and again: the mishap comes at
// its first step, then at its second, until it gets through before. After each run `check` is told whether the job
// said "Ok", and is to put back what the next run needs.
inline void atEveryStep(Mishap mishap, const TJob& job, const std::function<void(bool saidOk)>& check) {
  for (int step = 1; !testing::Test::HasFailure(); ++step) {
    QProcess program;
    program.start(builtFile("unluckyjob"),
                  {mishap == Mishap::Kill ? "kill" : "full", QString::number(step), SaveToString(job)});
    ASSERT_TRUE(program.waitForFinished(-1)) << program.errorString().toStdString();
    const QByteArray said = program.readAllStandardOutput();
    SCOPED_TRACE("step " + std::to_string(step) + ": " + (said + program.readAllStandardError()).toStdString());
    const bool hasEnded = program.exitStatus() == QProcess::NormalExit;
    ASSERT_TRUE(hasEnded || (mishap == Mishap::Kill && program.exitCode() == 9));
    check(said.startsWith("Ok\n"));
    if (!hasEnded || program.exitCode() != 0) continue;
    EXPECT_TRUE(said.startsWith("Ok\n"));
    EXPECT_GT(step, 1) << "it has met with no mishap";
    return;
  }
}
