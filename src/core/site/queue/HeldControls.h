#pragma once

#include "core/site/queue/CommandQueue.h"

struct TDataModule1;

// A control command holds for the moment in which it was given. One that is left over from earlier, such as to open a
// door, stays in the queue, but no panel gets it until somebody has said whether it is still wanted. It is held by an
// id above the threshold, as timed commands have one, without a time.

bool changesState(RequestType request);  // it opens, arms, isolates and so on
QString controlRequests();               // these, as a list for SQL

// Of the current system.
void holdControls(TDataModule1& site);  // those that wait now
std::vector<QueuedCommand> heldControls(TDataModule1& site);
void settleHeldControls(TDataModule1& site, const std::vector<QueuedCommand>& controls, bool areWanted);
