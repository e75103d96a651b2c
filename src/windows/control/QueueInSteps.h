#pragma once

#include <vector>

struct Command;
struct TDataModule1;

// Queues commands for any number of devices, in the order of their panels, and holds up no alarm: thousands are queued
// some panels at a time, and go on when their window closes. What is given meanwhile is queued behind them. False when
// they weren't; the operator has then been told.
bool queueInSteps(TDataModule1& site, std::vector<Command> commands);
