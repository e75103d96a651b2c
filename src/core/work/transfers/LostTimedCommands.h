#pragma once

#include <QDateTime>
#include <QHash>
#include <optional>

class Marks;
class TMyDatabase;
struct TDataModule1;

// What fell due later is still to be sent. Panels that were away have a moment of their own, as have those of systems
// that weren't active.
struct LostSince {
  LostSince(const QDateTime& time) : time(time) {}

  QDateTime time;
  QHash<int, QHash<int, QDateTime>> ofPanels;  // by system and panel
};

// A database that comes back without its command queue has lost the users' timed starts and ends too, and nobody would
// expire. So it carries a mark, in CONFIG, which every version has.
void markTimedCommandsLost(TMyDatabase& database, const LostSince& since);
std::optional<LostSince> timedCommandsLostSince(TMyDatabase& database);  // nothing without the mark

// The same where a repair, or whoever emptied the queue, has cost some of them while nothing was sent.
void markTimedCommandsLostAtRest(TMyDatabase& database);

// The mark also tells that a restore has left it. Then nobody has logged in to the main program since.
void noteRestore(TMyDatabase& database);
bool isJustRestored(TMyDatabase& database);

// For each panel in use that hasn't got all timed commands that fell due until then: the second before the oldest it
// lacks.
QHash<int, QDateTime> lackingSince(TMyDatabase& database, const QDateTime& until, int system);

// The same for one system, which was copied or imported. What fell due while an earlier one of its number still ran was
// sent by that, and may have been changed since.
void markTimedCommandsLost(Marks& marks, int system, const QDateTime& since);

// Of each system: when it last ran, to the hour, in UTC. It outlasts the system.
inline const QString kMarkOfClock = "clock";

// The same for the current system, where an upload of users has brought dates that its other panels weren't sent.
void markTimedCommandsLost(TDataModule1& site);
void markTimedCommandsLost(TMyDatabase& database, int system);

// While another system with the same panels is active, that one tells them its users' starts and ends. Once this one is
// active again, what fell due meanwhile isn't sent: it may have been changed there. But panels that were away get it,
// and so do all of whom that system never knew.
void noteRest(Marks& marks, int system);  // the other one is active from now on
void forgetTimedCommandsOfRest(TDataModule1& site, int system);

// For the main program, at its start and when the system changes. It queues them anew, for all systems where it finds
// the database's mark, and for the current one where it finds that one's. That goes on in steps while the site lives,
// and last removes the mark. A failure is told, and leaves the mark for the next start. Where a copy has rested since
// an earlier day, the users of its panels are unknown from now on.
void renewLostTimedCommands(TDataModule1& site);
