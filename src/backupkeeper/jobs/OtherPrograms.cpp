/*
 * Finds out whether other programs use the database, asks them to end, waits for them, and stops
 * and starts the launcher service. The main program is recognised by its lock on this computer,
 * clients by their connections to a multi-user database. A note file in the data folder remembers
 * that the service was stopped here, so that this outlives the program.
 */
#include "backupkeeper/jobs/OtherPrograms.h"

#include <QDeadlineTimer>
#include <QSet>
#include <QThread>

#include "core/site/ShutDownRequests.h"
#include "database/server/Attachments.h"
#include "machine/DatabaseAliases.h"
#include "machine/programs/InstanceLock.h"
#include "machine/programs/SimpleServiceControl.h"

namespace {

constexpr int kPauses = 3;

QString stoppedNote() {
  return dataFile(DataFolder::Itself, "MorvaLauncher.stopped");
}

bool IsMainProgramRunning() {
  return InstanceLock::isTaken(kMainProgramRuns);
}

// The main program is looked for first, which needs no connection. An empty text means that nobody
// is left.
QString whoStillRuns(JobRun& run) {
  const QString demand = " is still running. It must be shut down before performing this operation.";
  if (IsMainProgramRunning()) return "Morva" + demand;
  const QStringList clients = isMultiUser(run.alias()) ? GetClientList(run.database()) : QStringList();
  return clients.isEmpty() ? QString() : "Morva client" + demand + "\n\n" + clients.join('\n');
}

}  // namespace

// The server stands in the setting ServerName, or, at a further workplace, only in the alias.
bool isServerComputer() {
  return isThisComputer(onServerOfSettings({}).host) && isThisComputer(siteDatabase().host);
}

// A program of another account takes no wishes from this one, and only one can run.
QString otherPlaceOfRestore() {
  // Names the first of the two hosts that isn't this computer. The account matters only when both
  // are.
  for (const QString& host : {onServerOfSettings({}).host, siteDatabase().host})
    if (!isThisComputer(host)) return "on the computer " + host;
  if (!InstanceLock::isOthers(kKeeperRuns)) return {};
  return "under the account " + InstanceLock::accountOf(kKeeperRuns) + " of this computer, where backupkeeper runs";
}

QStringList GetClientList(TMyDatabase& database) {
  return otherAttachmentTexts(database);
}

void askOthersToEnd(JobRun& run) {
  run.tell(kStartMorvaAgain);  // also when the job then comes to nothing
  QSet<QString> computers;
  // The set holds each computer once, so a workplace with two connected programs gets one request.
  for (const Attachment& other : otherAttachments(run.database())) computers += other.host;
  for (const QString& computer : computers) requestShutDown(run.database(), computer, "The System Maintenance Utility");
}

// It looks before it tests the deadline, so a program that has ended at the last moment is no
// reason to refuse. With a pause of 5 seconds and no notice it gives up after about 15; with no
// pause and no notice it looks once.
void refuseWhileOthersRun(JobRun& run, std::chrono::milliseconds pause, std::chrono::milliseconds notice) {
  for (const QDeadlineTimer end(notice + kPauses * pause);;) {
    const QString refusal = whoStillRuns(run);
    if (refusal.isEmpty()) return;
    if (end.hasExpired()) throw JobError(refusal);
    run.worker().report("Waiting for Morva to end");
    // Sleeps in short steps so that cancelling takes effect within the pause.
    for (const QDeadlineTimer next(pause); !next.hasExpired(); QThread::msleep(20)) run.worker().stopIfCancelled();
  }
}

void StopLauncherService() {
  const SimpleServiceControl launcher;
  if (!launcher.isRunning()) return;
  // Written before the stop: if this program is killed in between, its next start still finds the
  // note.
  QFile(stoppedNote()).open(QFile::WriteOnly);
  try {
    launcher.Stop();
  } catch (const SimpleServiceControl::SSC_Exception&) {
    // If the service has ended in spite of the error, the note stays and it will be started again.
    if (launcher.isRunning()) QFile::remove(stoppedNote());
    throw;
  }
}

void StartLauncherService() try {
  if (!QFile::exists(stoppedNote())) return;
  SimpleServiceControl().Start();
  // Reached only when the start threw nothing; otherwise the note remains for a later try.
  QFile::remove(stoppedNote());
} catch (const SimpleServiceControl::SSC_Exception& error) {
  throw JobError("Morva could not be started again. Until it runs, nobody sees alarms.\n\n" +
                 QString::fromUtf8(error.what()));
}
