/*
 * Turns a queued job into calls of SystemWork, which does the copying and the deleting. An import
 * and a copy differ in their source, an archive or a snapshot of the database, and share the rest:
 * the target comes from copyOf(), and what was left out is told afterwards. Each job that writes
 * first erases the leftovers, before it looks at its target or source.
 */
#include "backupkeeper/jobs/systems/SystemJobs.h"

#include "backupkeeper/jobs/JobTexts.h"
#include "backupkeeper/jobs/systems/ExportArchive.h"
#include "core/systems/SystemWork.h"
#include "database/TMyDatabase.h"

namespace {

Place sourceOf(const TJob& job) {
  return {job.SourceSystemNo, job.SourcePanelNo};
}

// A panel number of 0 stands for a whole system, which then gets the system's description; with
// panel 3 it is the panel's. Only an import goes on past refused rows.
SystemWork::Copy copyOf(const TJob& job) {
  return {.target = {job.NewSystemNo, job.NewPanelNo},
          .description = job.NewPanelNo == 0 ? job.NewSystemDescription : job.NewPanelDescription,
          .skipsRefusedRows = job.kind == JobKind::Import,
          .buildsCards = true};
}

void tellLeftOut(JobRun& run, const SystemWork::LeftOut& leftOut) {
  QStringList tables;
  for (const auto& [table, rows] : leftOut.refused.asKeyValueRange()) tables += QString("%1: %2").arg(table).arg(rows);
  if (!tables.isEmpty()) run.tell("These rows were refused, and are left out:\n" + tables.join('\n'));
  if (leftOut.cardsOfOthers > 0)
    run.tell(QString("Cards that are left out, since the system has no user of the same number and name: %1")
                 .arg(leftOut.cardsOfOthers));
}

void tellToDownload(const TJob& job, JobRun& run) {
  const Place target = copyOf(job).target;
  // A whole system, or a panel that goes back to its own numbers, needs none of these hints.
  if (!target.isPanel() || target == sourceOf(job)) return;
  run.tell(QString("The users' groups aren't copied, and without them Drovanteer %1 will let nobody in. Give them "
                   "before you download: Users, Users, Groups and Cards, with Bulk Save for many at once. Its port is "
                   "still that of the source; Admin, Drovanteer changes it.")
               .arg(target.panel));
  run.tell(QString("Drovanteer %1 itself still has its own settings. Once it is online, send it the copied ones: File, "
                   "Download to Drovanteer(s), Installer & Users (Full Download), and there \"Only Drovanteer %1\". "
                   "Until then a full upload would replace them by its own.")
               .arg(target.panel));
}

}  // namespace

// The file may have been replaced since the job was queued.
void importSystem(const TJob& job, JobRun& run) {
  SystemWork::Copy copy = copyOf(job);
  SystemWork::eraseLeftovers(run.worker());
  SystemWork::checkTarget(run.database(), copy.target);
  OutsideArchive archive(job.archiveToRead());
  // The job's numbers were taken from the archive as it was then, so they are compared before
  // anything is copied.
  if (exportedPlace(archive) != sourceOf(job))
    throw JobError(archive.path() + " doesn't hold the system or drovanteer that it held when the job was made.");
  copy.asOf = exportedAt(archive);
  // Declared outside the try, since both the handler and the normal end call keep().
  ArrivingFiles files(run.worker(), archive, ownEntriesOfExport(), run.alias().database);
  try {
    auto source = std::make_unique<ArchiveSource>(run.worker(), archive, files, run.folder());
    tellLeftOut(run, SystemWork::copy(run.worker(), std::move(source), copy));
  } catch (const DatabaseError& error) {
    // With an unconfirmed end nobody knows whether the rows were stored. If they were, they name
    // these files, so the files stay; the job fails all the same.
    if (error.kind() == DatabaseError::Kind::Unconfirmed) files.keep();  // the system may be there
    throw;
  }
  files.keep();
  tellToDownload(job, run);
  // Only a whole system that is out of date gets this hint; for a panel tellToDownload() has said
  // what to do.
  if (!copy.target.isPanel() && copy.isOld())
    run.tell(QString("System %1 is as it was on %2.\n").arg(copy.target.system).arg(copy.asOf.toString(kDateAndTime)) +
             kUploadUsersFirst);
}

void copySystem(const TJob& job, JobRun& run) {
  SystemWork::eraseLeftovers(run.worker());
  // The snapshot is handed over to copy(), which owns it from then on.
  auto source = std::make_unique<SnapshotSource>(run.alias(), sourceOf(job));
  tellLeftOut(run, SystemWork::copy(run.worker(), std::move(source), copyOf(job)));
  tellToDownload(job, run);
}

void deleteSystem(const TJob& job, JobRun& run) {
  SystemWork::eraseLeftovers(run.worker());
  SystemWork::remove(run.worker(), {job.SystemNo, job.PanelNo});
}
