#pragma once

#include "backupkeeper/jobs/JobRun.h"

// One archive of the whole database and of the layouts, help files and maps that it names.
void backUpDatabase(const TJob& job, JobRun& run);

// Puts such an archive in the database's place. All that can be refused is refused before the main program is ended,
// and nothing that it replaces is lost.
void restoreDatabase(const TJob& job, JobRun& run);

// What is left to do for a damaged single-user database when there is no archive: everything readable goes into a new
// file, but for the command queue and the events that aren't pending. The old file stays beside it.
void renewWithoutArchive(JobRun& run);

// After a purge or a delete: "Reduce Size" where the job asks for it, and on a server the repair of the indexes.
void tidyAfterDeleting(const TJob& job, JobRun& run);
