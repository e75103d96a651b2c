#pragma once

#include <QObject>

#include "core/records/RecordTypes.h"
#include "database/Row.h"

class TMyDatabase;
class ShellServices;
struct Session;

// The only writer of ALARM, the event log, and of its numbers: the newest event has the lowest. An event that is an
// alarm also gets its row in ALARMAC until an operator has dealt with it. What append() returns from is on disk, unless
// a transaction of the caller's is open.
class EventLog : public QObject {
  Q_OBJECT

 public:
  EventLog(TMyDatabase& database, ShellServices& shell, const Session& session);

  // Stores an event of the row's SYSTEMNO, or of the current system, and returns its ALARMNUMBER. Date, operator and
  // numbers that the row doesn't hold are filled in.
  int append(Row event, bool isAlarm = false);

  // Events that are no alarms, all or none. On a server that takes far less time than one by one.
  void appendAll(const Rows& events);

  // What the suite itself has to say.
  int AddInternalEvent(RecordType type, int device, const QString& text, int panel = 0);
  int AddSystemEvent(const QString& text) { return AddInternalEvent(RecordType::System, 0, text); }
  int AddInternalAlarm(const QString& text);
  int AddOperatorEvent(int panel, const QString& text);  // of modems, connections and cards

 signals:
  void stored(int system, int number, bool isAlarm);  // after the commit

 private:
  struct Stored {
    int system;
    int number;
    bool isAlarm;
  };

  int nextNumber(int system) const;
  Row numbered(Row event) const;
  Row internalEvent(RecordType type, int device, const QString& text, int panel) const;
  void tell();

  TMyDatabase& database_;
  ShellServices& shell_;
  const Session& session_;
  std::vector<Stored> untold_;
  std::pair<int, int> newest_;  // system and number, of the transaction that is open
};

// The way into a database that no program runs on yet, such as one that is being repaired: an event of the suite's own,
// in the log of every system.
void addOfflineEvent(TMyDatabase& database, const QString& text);

// The way of a program without a session, whether others run or not: in the log of this system, or of the live or first
// one when it is gone.
void addMaintenanceEvent(TMyDatabase& database, int system, const QString& name, const QString& text);
