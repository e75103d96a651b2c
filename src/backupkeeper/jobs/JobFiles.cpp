/*
 * Chooses the files that a job writes, and reports those that an archive lacks. confirmReplacing
 * notes in the job when each file in the way was last changed. archiveTarget and jsonTarget later
 * compare these times through mayReplace, and take the wanted name if it may be replaced, else one
 * that is free.
 */
#include "backupkeeper/jobs/JobFiles.h"

#include <QFileInfo>
#include <algorithm>

#include "backupkeeper/jobs/JobRun.h"
#include "core/archives/LooseFiles.h"

namespace {

BackupTarget namedTarget(const TJob& job) {
  // Only a backup can be left unpacked; it then has level 0 and no volumes.
  const bool isPacked = job.Compress || job.kind != JobKind::Backup;
  return {.folder = job.Folder,
          .name = job.ArchiveName,
          .packLevel = isPacked ? job.PackLevel : 0,
          .volumeSize = isPacked ? BackupTarget::volumeBytes(job.VolumeSize) : 0};
}

bool mayReplace(const TJob& job) {
  const QStringList files = filesInTheWay(job);
  // One file that is new or has changed since it was confirmed is enough to forbid replacing. The
  // test for an empty list is needed because all_of is true for one. A purge never replaces.
  return job.kind != JobKind::Purge && !files.isEmpty() && std::ranges::all_of(files, [&](const QString& file) {
           return job.confirmed.contains(file) && job.confirmed[file] == QFileInfo(file).lastModified();
         });
}

}  // namespace

BackupTarget archiveTarget(const TJob& job) {
  BackupTarget target = namedTarget(job);
  target.replaces = mayReplace(job);
  return target.replaces ? target : target.withFreeName(job.histories());
}

QString jsonTarget(const TJob& job) {
  const QFileInfo named(QDir(job.Folder), job.OutFile);
  QString file = named.filePath();
  if (mayReplace(job)) return file;
  // If "Site.system" is taken, "Site_2.system" is tried, then "Site_3.system".
  for (int number = 2; QFileInfo::exists(file); ++number)
    file = named.dir().filePath(named.completeBaseName() + '_' + QString::number(number) + '.' + named.suffix());
  return file;
}

QStringList filesInTheWay(const TJob& job) {
  if (job.format == ExportFormat::Morva) return namedTarget(job).inTheWay(job.histories());
  const QString file = QDir(job.Folder).filePath(job.OutFile);
  return QFileInfo::exists(file) ? QStringList{file} : QStringList();
}

void confirmReplacing(TJob& job) {
  for (const QString& file : filesInTheWay(job)) job.confirmed[file] = QFileInfo(file).lastModified();
}

void tellWhatIsMissing(const LeavingFiles& files, JobRun& run) {
  constexpr int kMostListed = 100;
  const QStringList missing = files.missing();
  if (missing.isEmpty()) return;
  // Of 101 missing files the first 100 are named, followed by ", ...".
  const QString text = "The archive lacks these files, which are not in this computer's data folder: " +
                       missing.mid(0, kMostListed).join(", ") + (missing.size() > kMostListed ? ", ..." : ".");
  run.tell(text);
  run.log(text);
}
