#pragma once

#include "database/repair/RenewDatabase.h"

// What a repair has cost, for the operator and for the event log of the new database.
QString repairResult(const Renewed& renewed);
// The latter also has the users' timed starts and ends queued again that are lost.
void logRepair(TMyDatabase& fresh, const Renewed& renewed);
