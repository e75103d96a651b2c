#pragma once

#include "database/repair/RenewDatabase.h"

// What a repair has cost, for the operator and for the event log of the new database.
QString repairResult(const Renewed& renewed);
// The latter also has lost timed starts and ends of users queued again, and downloads ask before they delete in a panel
// what is lost here.
void logRepair(TMyDatabase& fresh, const Renewed& renewed);
