#pragma once

#include "backupkeeper/jobs/Job.h"

// What the kinds of jobs are described as, and what they call their archives.

QString describeBackup(const TJob& job);
QString describePurge(const TJob& job);
QString describeExport(const TJob& job);
QString describeDelete(const TJob& job);
QString describeImport(const TJob& job);
QString describeCopy(const TJob& job);

QString backupName(const TJob& job);
QString purgeName(const TJob& job);
QString exportName(const TJob& job);
QString fullBackupName(const TJob& job);

// A job's selection in words, for whoever reads the queue file. No statement is ever made of them.
QString Filter(const TJob& job);
QString AlarmFilter(const TJob& job);
QString AlarmDeleteFilter(const TJob& job);
QString JournalFilter(const TJob& job);

// A file in the data folder, from before the database is exchanged until the restore is in the job log: what it takes
// back.
inline const QString kRestoreReport = "RestoreReport.txt";

inline const QString kDateAndTime = "dd/MM/yyyy HH:mm:ss";

// After an older state has come back: only the Drovanteers know who was added since then, and who was taken away.
inline const QString kUploadUsersFirst =
    "Upload the users of all Drovanteers at once (File, Upload from Drovanteer(s), Users), before anything is saved or "
    "downloaded.";
