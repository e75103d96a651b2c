#pragma once

#include <QDateTime>
#include <QHash>
#include <map>
#include <optional>

class TMyDatabase;
struct TDataModule1;

// Panels that can't be told a user's dates get a timed command for his start and one for his end. The dates are the
// truth: where some of these commands are lost, or were never made, a mark says until when each panel has been told,
// and the main program queues what the dates ask for from then on. A restore, a repair, a copy and an upload of users
// leave such a mark, in CONFIG, which every version of the database has.

// Until when a system's panels have been told of starts and ends: until the oldest timed command fell due that still
// waits for the panel or, when none waits, until the system last ran.
struct ToldUntil {
  ToldUntil(const QDateTime& time) : time(time) {}

  QDateTime of(int panel) const { return ofPanels.value(panel, time); }

  QDateTime time;
  QHash<int, QDateTime> ofPanels;  // where it is another, as of one that was away
};

std::optional<ToldUntil> toldUntil(TMyDatabase& database, int system);  // nothing when the system never ran
std::map<int, ToldUntil> toldUntil(TMyDatabase& database);              // of all systems

// Of one system the earlier time counts. Of all: those that are known, and one time for the others.
void markTimedCommandsLost(TMyDatabase& database, int system, const ToldUntil& told);
void markTimedCommandsLost(TMyDatabase& database, const QDateTime& toldOthers,
                           const std::map<int, ToldUntil>& told = {});
std::optional<ToldUntil> timedCommandsLostSince(TMyDatabase& database, int system);  // nothing without the mark

// The same where a repair, or whoever empties the queue, costs some of them while nothing is sent.
void markTimedCommandsLostAtRest(TMyDatabase& database);

// A restore notes itself until somebody has logged in to the main program.
void noteRestore(TMyDatabase& database);
bool isJustRestored(TMyDatabase& database);
void forgetRestore(TMyDatabase& database);

// Of each system: when it last ran, in UTC. Written once an hour and when it stops. It outlasts the system, which may
// be imported again.
inline const QString kMarkOfClock = "clock";
void markRun(TMyDatabase& database, int system);
std::optional<QDateTime> lastRun(TMyDatabase& database, int system);

// For the main program, at its start and when the current system changes. Goes on in steps while the site lives, and
// last removes the mark. A failure is told, and leaves the mark for the next start.
void renewLostTimedCommands(TDataModule1& site);

// Before a system becomes active. What fell due while another one with the same panels was active isn't sent: that one
// has told it, perhaps with later dates.
void dropTimedCommandsToldElsewhere(TDataModule1& site, int system);
