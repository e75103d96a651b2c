/*
 * Leads the operator step by step from a damaged database back to a working one. start() reserves
 * the worker, collects the full backups and queues a restore of the newest; restored() hears how
 * it ended and, after a failure, offers the one before it, until none is left and a new database
 * may be offered instead. The steps don't wait for one another: boxes and jobs call back later,
 * and archives_, job_ and isUnderWay_ carry the state between them. leave() lifts the reservation
 * and lets start() work again.
 */
#include "backupkeeper/window/AutoRestore.h"

#include "backupkeeper/jobs/OtherPrograms.h"
#include "backupkeeper/jobs/queue/RecentBackups.h"
#include "backupkeeper/jobs/whole/WholeDatabaseJobs.h"
#include "backupkeeper/window/JobTab.h"
#include "windows/program/Box.h"

namespace {

const QString kNoBackup = "Unable to perform Auto-Restore because the last backup file\ncannot be located.";

}  // namespace

AutoRestore::AutoRestore(TBackupkeeper_Form& window) : window_(window) {
  connect(&window.worker(), &TJobThread::ended, this, &AutoRestore::restored);
  // The operator may take its job out of the queue while it waits for another.
  connect(&window.queue(), &TQueue::changed, this, &AutoRestore::leaveIfWithdrawn, Qt::QueuedConnection);
}

void AutoRestore::start(bool isForMainProgram) {
  if (std::exchange(isUnderWay_, true)) return;
  isForMainProgram_ = isForMainProgram;
  window_.reserveWorker(0);
  window_.showAndRaise();
  window_.showTab(JobKind::Restore);
  archives_ = recentFullBackups();
  if (archives_.isEmpty()) return offerRenewal();
  isPermitted() ? restoreNewest() : leave();
}

// A database that can't be asked counts as a refusal, once its error has been shown.
bool AutoRestore::isPermitted() try {
  return isForMainProgram_ || window_.mayReplaceDatabase();
} catch (const DatabaseError& error) {
  window_.report({.error = error.message()});
  return false;
}

// No event tells of its creation: nothing may write into that database any more.
void AutoRestore::restoreNewest() {
  // Taken out of the list, so that a failed archive isn't offered again and last() is then the
  // next older one. With A, B and C in the list, C is restored first, and offerOlder then names B.
  const QString archive = archives_.takeLast();
  try {
    JobTab& tab = window_.showTab(JobKind::Restore);
    tab.choose(archive);
    job_ = window_.queue().AddJob(tab.job());
    // Until here the reservation doesn't name the new job, so it can't begin, and end, before job_
    // is known.
    window_.reserveWorker(job_);
  } catch (const JobError& refusal) {
    offerOlder(QString("Auto-Restore of\n%1\nfailed.\n\n%2").arg(archive, QString::fromUtf8(refusal.what())));
  }
}

void AutoRestore::restored(const TJob& job, const JobResult& result) {
  if (job.Id != job_ || result.wasInterrupted()) return;
  // Cleared before any box opens, so that leaveIfWithdrawn doesn't take the finished job's absence
  // from the queue for a withdrawal. After an interruption job_ stays set, and that job is still
  // watched.
  job_ = 0;
  const QString what = "Auto-Restore of\n" + job.archiveToRead();
  if (result.status == JobStatus::Ok) return succeed(what + "\ncompleted successfully.", result);
  offerOlder((QStringList{what + "\nfailed.", result.error} + result.told).join("\n\n"));
}

void AutoRestore::leaveIfWithdrawn() {
  const auto isAlive = [this](const TJob& job) { return job.Id == job_ && job.Status != JobStatus::Suspended; };
  if (job_ == 0 || std::ranges::any_of(window_.queue().jobs(), isAlive)) return;
  job_ = 0;
  leave();
}

void AutoRestore::offerOlder(const QString& failure) {
  if (!archives_.isEmpty())
    return ask(failure + (isForMainProgram_ ? "\n\n" + kUnwatchedUntilRestored : QString()) +
                   "\n\nDo you want to restore the backup before it?\n" + archives_.last(),
               &AutoRestore::restoreNewest, &AutoRestore::leave);
  // The list is read afresh. One file that still exists is enough to rule out a new database; an
  // empty list counts as all gone.
  const bool areAllGone =
      std::ranges::none_of(recentFullBackups(), [](const QString& file) { return QFile::exists(file); });
  if (!areAllGone || isMultiUser(window_.site().alias())) return fail({.error = failure});
  showBox(&window_, QMessageBox::Critical, failure, QMessageBox::Ok, [this](auto) { offerRenewal(); });
}

void AutoRestore::offerRenewal() {
  if (isMultiUser(window_.site().alias()))
    return fail({.error = kNoBackup + "\n\nPlease choose a full backup on the DB Restore tab."});
  // Backups that are only away, with their disk, can still be chosen by hand.
  ask(kNoBackup +
          " Do you want to reinitialise command queue and alarm history?\n\n"
          "Note that a backup will be made prior to the initialisation.",
      &AutoRestore::renew, recentFullBackups().isEmpty() ? &AutoRestore::end : &AutoRestore::leave);
}

void AutoRestore::renew() {
  // When there is no backup, start() comes to offerRenewal without having asked for permission, so
  // it is asked for here.
  if (!isPermitted()) return leave();
  window_.worker().perform(renewWithoutArchive, [this](const JobResult& result) { renewed(result); });
}

void AutoRestore::renewed(const JobResult& result) {
  window_.site().refresh();
  if (result.status == JobStatus::Ok) return succeed("Command queue and alarm history have been reinitialised", result);
  if (!result.wasInterrupted())
    fail({.error = "Command queue and alarm history can't be reinitialised.\n\n" + result.error, .told = result.told});
}

void AutoRestore::ask(const QString& question, void (AutoRestore::*yes)(), void (AutoRestore::*no)()) {
  showBox(&window_, QMessageBox::Question, question, QMessageBox::Yes | QMessageBox::No, [=, this](auto answer) {
    QTimer::singleShot(0, this, answer == QMessageBox::Yes ? yes : no);  // when the box is gone
  });
}

void AutoRestore::succeed(const QString& text, const JobResult& result) {
  showBox(&window_, QMessageBox::Information, (QStringList(text) + result.told).join("\n\n"), QMessageBox::Ok,
          [this](auto) { end(); });
}

void AutoRestore::fail(JobResult result) {
  if (isForMainProgram_) result.told += kUnwatchedUntilRestored;
  window_.report(result);
  leave();
}

void AutoRestore::leave() {
  isUnderWay_ = false;
  // Empty, not 0: without a reservation the queue runs as usual, while 0 would go on holding up
  // all jobs.
  window_.reserveWorker({});
  window_.showTab(JobKind::Restore);
}

void AutoRestore::end() {
  leave();
  emit over();
}
