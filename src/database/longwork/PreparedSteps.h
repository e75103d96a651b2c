#pragma once

#include "database/longwork/LongJob.h"

// Steps::write for work that has to fetch what it writes. The fetching goes on in the pauses, outside of any
// transaction: however long it takes, it keeps no writer waiting, and mostly it costs no time.

enum class AfterPiece { More, NeedsPreparing, Done };

// Preparing comes before every step.
void writePreparedSteps(LongJob::Worker& worker, const std::function<void()>& prepare,
                        const std::function<AfterPiece()>& piece);
