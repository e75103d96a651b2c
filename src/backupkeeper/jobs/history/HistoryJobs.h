#pragma once

#include "backupkeeper/jobs/JobRun.h"

// Copies a system's events, its users' journal or both into files that the history program can open.
void backUpHistory(const TJob& job, JobRun& run);

// Deletes them, the oldest first; pending alarms stay. After a backup, exactly the rows that its archive holds go.
void purgeHistory(const TJob& job, JobRun& run);
