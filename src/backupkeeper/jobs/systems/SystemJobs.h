#pragma once

#include "backupkeeper/jobs/JobRun.h"

// The work of the four kinds of job that take a system, or one of its panels, as a whole.

void exportSystem(const TJob& job, JobRun& run);
void importSystem(const TJob& job, JobRun& run);
void copySystem(const TJob& job, JobRun& run);
void deleteSystem(const TJob& job, JobRun& run);
