/*
 * Describes the eight kinds of job in constant tables and hands one out by the kind's number. A
 * table gives the fields of the job's line in the queue file, its texts, how missed runs are made
 * up, and the functions that do the work. SaveToString and LoadFromString walk the same field
 * list, so moving, adding or dropping a field changes how lines already in a queue file are read.
 * Execute takes from the table whether other programs must be stopped first, what to run, and what
 * follows a success.
 */
#include "backupkeeper/jobs/JobKinds.h"

#include "backupkeeper/jobs/JobTexts.h"
#include "backupkeeper/jobs/history/HistoryJobs.h"
#include "backupkeeper/jobs/systems/SystemJobs.h"
#include "backupkeeper/jobs/whole/WholeDatabaseJobs.h"

namespace {

using Repeats = JobKindSpec::Repeats;

// The member pointer at the call turns into a LineField first. Wrap only fields that have a
// reader: a filter function or a constant has none, and the lenient reader would call it for any
// text that isn't empty.
LineField optional(const LineField& field) {
  return field.mayBeEmpty();
}

const JobKindSpec TBackupJob{
    .line = {&TJob::ArchiveName, &TJob::Folder, AlarmFilter, &TJob::RunTime, &TJob::Compress, &TJob::PackLevel,
             &TJob::VolumeSize, &TJob::SystemNo, optional(&TJob::Kind), optional(&TJob::FromTime),
             optional(&TJob::ToTime), &TJob::AllHistory, optional(&TJob::Period), JournalFilter},
    .describe = describeBackup,
    .archiveName = backupName,
    .created = "Morva data backup created by %1 on %2. Run %3",
    .performed = "Morva data backup performed by System. Run %1. Success %2",
    .repeats = Repeats::EveryRun,
    .onlyReads = true,
    .work = backUpHistory,
};

// The three filters are written for people and skipped on loading; the span itself comes back from
// UpTo and AllHistory. As a purge deletes, onlyReads stays false.
const JobKindSpec TPurgeJob{
    .line = {AlarmDeleteFilter, JournalFilter, &TJob::RunTime, &TJob::Kind, &TJob::BackupFirst, &TJob::ReduceSize,
             &TJob::AllHistory, &TJob::ArchiveName, &TJob::Folder, AlarmFilter, &TJob::SystemNo, optional(&TJob::UpTo),
             optional(&TJob::Period)},
    .describe = describePurge,
    .archiveName = purgeName,
    .created = "Morva data purge created by %1 on %2. Run %3",
    .performed = "Morva data purge performed by System. Run %1. Success %2",
    .repeats = Repeats::EveryRun,
    .needsOthersStopped = true,
    .work = purgeHistory,
    .afterwards = tidyAfterDeleting,
};

// The choice of JSON isn't among these fields: it stands in the further fields behind them.
// PanelNo 0 means the whole system.
const JobKindSpec TExportJob{
    .line = {&TJob::ArchiveName, &TJob::Folder, Filter, &TJob::RunTime, &TJob::PackLevel, optional(&TJob::VolumeSize),
             &TJob::SystemNo, &TJob::PanelNo, optional(&TJob::Period)},
    .describe = describeExport,
    .archiveName = exportName,
    .created = "Morva data export created by %1 on %2. Run %3",
    .performed = "Morva data export performed by System. Run %1. Success %2",
    .repeats = Repeats::LatestRun,
    .onlyReads = true,
    .work = exportSystem,
};

// Period isn't in the line, so one set in such a job is lost on saving. archiveName stays null
// here: test it before calling.
const JobKindSpec TDeleteJob{
    .line = {Filter, &TJob::RunTime, &TJob::SystemNo, &TJob::PanelNo, &TJob::ReduceSize},
    .describe = describeDelete,
    .created = "Morva delete system created by %1 on %2.",
    .performed = "Morva data delete system performed by System. Run %1. Success %2",
    .needsOthersStopped = true,
    .work = deleteSystem,
    .afterwards = tidyAfterDeleting,
};

// The folder at the end is a constant that loading skips. It still has to keep its place, because
// the further fields are counted from behind it.
const JobKindSpec TImportJob{
    .line = {&TJob::ArchiveName, &TJob::Folder, Filter, &TJob::RunTime, &TJob::SourceSystemNo, &TJob::SourcePanelNo,
             &TJob::NewSystemNo, &TJob::NewPanelNo, &TJob::NewSystemDescription, &TJob::NewPanelDescription,
             R"(c:\Temp\ImpTemp)"},
    .describe = describeImport,
    .created = "Morva data import created by %1 on %2.",
    .performed = "Morva data import performed by System. Run %1. Success %2",
    .work = importSystem,
};

const JobKindSpec TCopyJob{
    .line = {Filter, &TJob::RunTime, &TJob::SourceSystemNo, &TJob::SourcePanelNo, &TJob::NewSystemNo, &TJob::NewPanelNo,
             &TJob::NewSystemDescription, &TJob::NewPanelDescription, R"(c:\Temp\CopyTemp)"},
    .describe = describeCopy,
    .created = "Morva data copy system created by %1 on %2.",
    .performed = "Morva data copy system performed by System. Run %1. Success %2",
    .work = copySystem,
};

// No system is named, since the whole database is meant. A lambda without captures can stand here
// because describe is a plain function pointer.
const JobKindSpec TFullBackupJob{
    .line = {&TJob::ArchiveName, &TJob::Folder, &TJob::RunTime, &TJob::Compress, &TJob::PackLevel, &TJob::VolumeSize,
             optional(&TJob::Period)},
    .describe = [](const TJob&) { return QString("DB Backup"); },
    .archiveName = fullBackupName,
    .created = "Morva data backup created by %1 on %2. Run %3",
    .performed = "MORVA data full backup performed by System. Run %1. Success %2",
    .repeats = Repeats::LatestRun,
    .onlyReads = true,
    .work = backUpDatabase,
};

// check() and logEnd() treat this kind apart, because the database may have another version before
// and after the work.
const JobKindSpec TRestoreJob{
    .line = {&TJob::ArchiveName, &TJob::Folder, &TJob::RunTime, R"(c:\Temp\RestoreTemp)"},
    .describe = [](const TJob&) { return QString("Restore"); },
    .created = "Morva data Restore created by %1 on %2.",
    .performed = "Morva data Restore performed by System. Run %1. Success %2",
    .work = restoreDatabase,
};

}  // namespace

const JobKindSpec& specOf(JobKind kind) {
  // The order must be that of JobKind, as its value is the index and nothing checks it here.
  // LoadFromString refuses numbers above Restore, whose table stands last.
  static const JobKindSpec* const kinds[] = {&TBackupJob, &TPurgeJob, &TExportJob,     &TDeleteJob,
                                             &TImportJob, &TCopyJob,  &TFullBackupJob, &TRestoreJob};
  return *kinds[int(kind)];
}
