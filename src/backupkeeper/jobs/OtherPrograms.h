#pragma once

#include "backupkeeper/jobs/JobRun.h"
#include "machine/ServerPlace.h"

bool isServerComputer();

// Where the site's database can be restored, as "on the computer ..."; empty when that is here.
QString otherPlaceOfRestore();

// The other programs that are connected to the multi-user database, each as "host - program".
QStringList GetClientList(TMyDatabase& database);

// Asks every connected workplace to end, as "Disconnect" does.
void askOthersToEnd(JobRun& run);

// After their notice, programs that are just ending, or whose computer is dead, are given three pauses more. Throws a
// JobError when one still runs then.
void refuseWhileOthersRun(JobRun& run, std::chrono::milliseconds pause, std::chrono::milliseconds notice);

// The systemd unit with which an administrator may keep the main program running. Only one that was stopped here is
// started, also by the next start of this program after a kill; when that fails, it is thrown.
void StopLauncherService();
void StartLauncherService();
