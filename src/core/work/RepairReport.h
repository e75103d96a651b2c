#pragma once

#include "database/repair/RenewDatabase.h"

// What a repair has cost, for the operator and for the event log of the new database.
QString repairResult(const Renewed& renewed);
void logRepair(TMyDatabase& fresh, const Renewed& renewed);
