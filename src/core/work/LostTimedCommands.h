#pragma once

#include <QDateTime>

class TMyDatabase;
struct TDataModule1;

// A database that comes back without its command queue has lost the users' timed starts and ends too, and nobody would
// expire. So it carries a mark, in CONFIG, which every version has. What fell due after `since` is still to be sent.
void markTimedCommandsLost(TMyDatabase& database, const QDateTime& since);
bool areTimedCommandsLost(TMyDatabase& database);

// For the main program. Where it finds the mark, it queues them anew for all systems, in steps that go on while the
// site lives, and last removes the mark. A failure is told, and leaves the mark for the next start.
void renewLostTimedCommands(TDataModule1& site);
