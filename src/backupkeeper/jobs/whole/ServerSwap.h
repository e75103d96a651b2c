#pragma once

#include "backupkeeper/jobs/JobRun.h"

// The one way in which a database on a server gets another file. The server makes the new one beside the live one, and
// it takes the name in one step while the live one is shut down: renamed under a connected workplace, every alarm that
// this stored afterwards would be lost. The old file stays in that folder. Failures are exceptions, and leave the live
// database online and as it was.
class ServerSwap {
 public:
  // Refuses, and says what is lacking, unless the server is this computer and its folder may be written.
  ServerSwap(LongJob::Worker& worker, const DatabaseAlias& live);
  ~ServerSwap();  // a new file that hasn't taken the name goes
  Q_DISABLE_COPY_MOVE(ServerSwap)

  QString folder() const;
  const DatabaseAlias& fresh() const { return fresh_; }

  void create(const QString& backup);  // the new file, of which every table is then asked

  // These need all connections closed.
  void replaceUnchanged();   // only if nobody has written since the backup was made; an earlier old file goes
  QStringList replaceAny();  // also one that is missing or damaged. Gives what the operator must know.

 private:
  bool canBeOpened() const;
  void underNote(const QString& oldFile, const std::function<void()>& steps);  // so that a kill can be made good
  void takeName(const QString& oldFile);

  LongJob::Worker& worker_;
  DatabaseAlias live_, fresh_;
};

// Others are connected to the database.
struct DatabaseInUse : JobError {
  DatabaseInUse();
};

// For the start of the program: puts a database online again that a killed swap has left shut down. Where that is a
// new file that was still to be compared with the old one, the old one takes its name back.
void finishInterruptedSwap(const DatabaseAlias& live);
