#pragma once

#include "database/longwork/LongJob.h"

// Since when a system's event log goes back, and whether it may lack events all the same: said behind its name.
QString reachOfLog(LongJob::Worker& worker, int system);
