/*
 * Asks the running main program to end, then takes its name so that no other can start. The
 * constructor returns only when the name is held; otherwise it throws on a cancel or at the time
 * limit.
 */
#include "backupkeeper/jobs/whole/MainProgramKeptOut.h"

#include <QDeadlineTimer>
#include <QThread>
#include <csignal>

namespace {

constexpr int kLookEvery = 100;  // milliseconds

}  // namespace

MainProgramKeptOut::MainProgramKeptOut(JobRun& run, std::chrono::seconds limit) : reminder_{run} {
  run.worker().report("Shutting Morva down");
  // The name is tried before the first wait, so nothing is lost when Morva isn't running.
  for (const QDeadlineTimer deadline(limit); !takeName(); QThread::msleep(kLookEvery)) {
    run.worker().stopIfCancelled();
    if (deadline.hasExpired())
      throw JobError(QString("Morva has not ended within %1 seconds. The database is unchanged.").arg(limit.count()));
  }
}

MainProgramKeptOut::Reminder::~Reminder() {
  // This also runs when the constructor throws, since the member is complete by then: a program
  // that ends after the limit is still mentioned.
  if (asked != 0) run.tellFirst(kStartMorvaAgain);
}

bool MainProgramKeptOut::takeName() {
  if (const std::optional<qint64> process = InstanceLock::holderOf(kMainProgramRuns)) {
    askToEnd(*process);
    return false;
  }
  // Another process may have taken the name since the look above; then the loop tries again.
  return name_.emplace(kMainProgramRuns).isHeld();
}

// To kill(), 0 would mean all processes of our own group.
void MainProgramKeptOut::askToEnd(qint64 process) {
  // The same process is asked once, however often the loop comes round; a new one is asked again.
  if (process <= 0 || reminder_.asked == process) return;
  if (::kill(pid_t(process), SIGTERM) == 0)
    reminder_.asked = process;
  else if (errno == EPERM)
    throw JobError("Morva runs under another account, and can't be ended from here. Shut it down, and try again.");
}
