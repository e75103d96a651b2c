#pragma once

#include <QDateTime>
#include <optional>

class Marks;
class TMyDatabase;
struct TDataModule1;

// Panels that can't be told a user's dates get a timed command for his start and one for his end. The dates are the
// truth: where some of these commands are lost, or were never made, a mark says since when, and the main program queues
// what the dates ask for. A restore, a repair, a copy and an upload of users leave such a mark, in CONFIG, which every
// version of the database has.
struct LostSince {
  LostSince(const QDateTime& time) : starts(time), ends(time) {}

  QDateTime starts, ends;
};

// Of one system, or of all; the earlier time counts.
void markTimedCommandsLost(TMyDatabase& database, int system, const LostSince& since);
void markTimedCommandsLost(TMyDatabase& database, const LostSince& since);
std::optional<LostSince> timedCommandsLostSince(TMyDatabase& database, int system);  // nothing without the mark

// The same where a repair, or whoever emptied the queue, has cost some of them while nothing was sent.
void markTimedCommandsLostAtRest(TMyDatabase& database);

// A restore notes itself until somebody has logged in to the main program.
void noteRestore(TMyDatabase& database);
bool isJustRestored(TMyDatabase& database);

// Of each system: when it last ran, to the hour, in UTC. It outlasts the system.
inline const QString kMarkOfClock = "clock";
std::optional<QDateTime> lastRun(Marks& marks, int system);
std::optional<QDateTime> lastRun(TMyDatabase& database);  // of any

// What fell due before has been told by this system. But a panel that was away still lets in whoever has expired since.
// Nothing when the system never ran.
std::optional<LostSince> toldUntil(TMyDatabase& database, int system);

// For the main program, at its start and when the current system changes. Goes on in steps while the site lives, and
// last removes the mark. A failure is told, and leaves the mark for the next start.
void renewLostTimedCommands(TDataModule1& site);

// Before a system becomes active. What fell due while another one with the same panels was active isn't sent: that one
// has told it, perhaps with later dates.
void dropTimedCommandsToldElsewhere(TDataModule1& site, int system);
