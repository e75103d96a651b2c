#pragma once

#include <QDateTime>
#include <QHash>
#include <map>

#include "core/records/RecordTypes.h"

class TMyDatabase;
struct QueuedCommand;
struct Session;

// What waits for each panel. It is counted once and then kept up, so that a poll tick with nothing to do asks no
// database.
class QueueCounts {
 public:
  struct Waiting {
    int count = 0;   // ordinary commands
    int lowest = 0;  // id; 0: none
    int timed = 0;
    QDateTime due;           // of the earliest timed one
    bool isCurrent = true;   // lowest and due are; else they are looked up when next asked for
    quint64 heldBackAt = 0;  // the change after which there were only commands that wait for others
    std::map<RecordType, int> uploads;
  };
  using Panels = QHash<int, Waiting>;

  QueueCounts(TMyDatabase& database, const Session& session) : database_(database), session_(session) {}

  Panels& of(int system);
  const Waiting& current(int system, int panel);
  void added(const QueuedCommand& command);
  void removed(const QueuedCommand& command);

  bool isKnown(int system) const { return systems_.contains(system); }
  int known(int system, int panel) const;  // all its commands, by the last count
  void forget(int system) { systems_.remove(system); }
  void forgetAll() { systems_.clear(); }
  void forgetOthers(int system);

  // Counts these panels anew. False when the system's other panels can't stay as they are.
  bool recount(int system, int first, int last);

  // Counts the ordinary commands anew, of which there are few. The timed ones may be millions. False when it can't.
  bool recountOrdinary(int system);

  int ordinary(int system);
  int timed(int system);
  bool isAnyUploadWaiting(int system);
  bool isUploadWaiting(int system, RecordType type, int panel);  // 0: any panel

 private:
  TMyDatabase& database_;
  const Session& session_;
  QHash<int, Panels> systems_;
};
