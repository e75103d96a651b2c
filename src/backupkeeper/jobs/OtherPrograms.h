#pragma once

#include "backupkeeper/jobs/JobRun.h"
#include "machine/ServerPlace.h"

bool isServerComputer();

// The other programs that are connected to the multi-user database, each as "host - program".
QStringList GetClientList(TMyDatabase& database);

// A program that is just ending, or whose computer is dead, is given four tries, so far apart. Throws a JobError while
// one still runs.
void refuseWhileOthersRun(JobRun& run, std::chrono::milliseconds pause);

// The systemd unit with which an administrator may keep the main program running. Only one that was stopped here is
// started, also by the next start of this program after a kill; when that fails, it is thrown.
void StopLauncherService();
void StartLauncherService();
