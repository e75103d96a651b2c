#pragma once

class QString;
class TMyDatabase;

// The event log's way into a database that no program runs on yet, such as one that is being repaired: an event of the
// suite's own, in the log of every system.
void addOfflineEvent(TMyDatabase& database, const QString& text);

// The way of a program without a session, whether others run or not: in the log of this system, or of the live or first
// one when it is gone.
void addMaintenanceEvent(TMyDatabase& database, int system, const QString& name, const QString& text);
