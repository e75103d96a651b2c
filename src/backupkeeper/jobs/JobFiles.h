#pragma once

#include "backupkeeper/jobs/Job.h"
#include "core/archives/BackupTarget.h"

class JobRun;
class LeavingFiles;

// Where a job writes. It replaces only the files that the operator has confirmed, and only as they were then;
// otherwise it takes the next free name (NAME_2, NAME_3 ...). So ask when the job runs.

// Of a backup, a purge, a full backup or an export to an archive: folder, name, pack level and volume size.
BackupTarget archiveTarget(const TJob& job);

// Of a JSON export, with its folder.
QString jsonTarget(const TJob& job);

// What bears the job's name now, and what it takes to let the job replace that.
QStringList filesInTheWay(const TJob& job);
void confirmReplacing(TJob& job);

// Names the files that an archive lacks, to the operator and in the log.
void tellWhatIsMissing(const LeavingFiles& files, JobRun& run);
