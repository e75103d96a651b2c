#pragma once

#include "backupkeeper/jobs/JobRun.h"

// Why a job isn't queued or run as it stands.
struct JobRefusal : JobError {
  explicit JobRefusal(const QString& text, int TJob::*field = nullptr) : JobError(text), field(field) {}
  int TJob::*field;  // the number that is to be corrected, if it is one
};

inline constexpr int kLongestDescription = 40;
inline constexpr double kSmallestVolume = 0.1;  // megabytes
inline const QString kBadVolumeSize = "The volume size must be a number of megabytes from 0.1 to 1000000.";
inline const QString kBadFileName =
    "Invalid Filename Entered.\n\nA name begins with a letter, and holds only letters, digits, blanks and _.";

bool isArchiveName(const QString& name);
bool writesFiles(const TJob& job);

// What can be told from the job alone: for what was typed into a tab and what was read from the queue file alike.
void checkFields(const TJob& job);

// What may change while it waits, and so is asked again when it runs.
void checkFolder(const TJob& job);
void checkSource(TMyDatabase& database, const TJob& job);
void refuseNewerSite(const DatabaseAlias& alias);  // for work that replaces the database, which may be damaged

// For the tabs. The work of an import or a copy looks for itself, in its first and its last step.
void checkTarget(TMyDatabase& database, const TJob& job);
