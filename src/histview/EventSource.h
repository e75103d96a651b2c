#pragma once

#include "database/longwork/LongJob.h"
#include "machine/files/WorkFolder.h"

// Where the events are searched: the site's log, or the copy of a backup. The copy goes with the last source that
// names it.
struct EventSource {
  DatabaseAlias database;
  QList<int> systems;
  QString backup = {};  // the file that the operator has chosen
  std::shared_ptr<const WorkFolder> scratch = {};

  bool isLive() const { return backup.isEmpty(); }

  // Copies its events into a database of their own, so that a backup is searched like the log and is never changed.
  static EventSource ofBackup(LongJob::Worker& worker, const QString& file);
};
