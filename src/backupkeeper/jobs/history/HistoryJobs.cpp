#include "backupkeeper/jobs/history/HistoryJobs.h"

#include "backupkeeper/jobs/JobFiles.h"
#include "core/archives/Backup.h"

namespace {

void write(Backup& backup, const TJob& job, JobRun& run) {
  for (const HistorySelection& selection : job.selections()) backup.copy(selection);
  backup.write();
  const BackupTarget& target = backup.target();
  run.wrote(target.path(target.isPacked() ? target.archiveName() : target.fileName(job.histories().front())));
}

}  // namespace

void backUpHistory(const TJob& job, JobRun& run) {
  Backup backup(run.worker(), archiveTarget(job));
  write(backup, job, run);
}

void purgeHistory(const TJob& job, JobRun& run) {
  if (!job.BackupFirst) {
    for (const HistorySelection& selection : job.selections()) selection.remove(run.worker());
    return;
  }
  Backup backup(run.worker(), archiveTarget(job));
  write(backup, job, run);
  backup.removeCopied();
}
