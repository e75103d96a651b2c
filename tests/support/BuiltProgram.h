#pragma once

#include <QProcess>

#include "support/BuiltFile.h"
#include "support/Waiting.h"

// A program of this build. It doesn't outlive the test, and its complaints stand in the test's output.
class BuiltProgram : public QProcess {
 public:
  BuiltProgram() { setProcessChannelMode(ForwardedErrorChannel); }
  explicit BuiltProgram(const QString& name, const QStringList& arguments = {}) : BuiltProgram() {
    start(name, arguments);
  }
  ~BuiltProgram() override { killAndWait(); }

  void start(const QString& name, const QStringList& arguments = {}) { QProcess::start(builtFile(name), arguments); }
  bool hasEnded() const { return state() == NotRunning; }

  // Waits for its end. -1: it didn't start, crashed, or goes on.
  int awaitExitCode() {
    const bool isOver = comesTrue([this] { return hasEnded(); });
    return isOver && error() != FailedToStart && exitStatus() == NormalExit ? exitCode() : -1;
  }

  void killAndWait() {
    kill();
    waitForFinished(kPatience);
  }
};
