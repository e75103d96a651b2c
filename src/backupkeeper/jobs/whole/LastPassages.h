#pragma once

#include "database/TMyDatabase.h"

// Through which doors people went since a backup. A restore keeps that, or the muster list would lack whoever has come
// since. Made before the database is replaced.
class LastPassages {
 public:
  LastPassages(const DatabaseAlias& alias, const QDateTime& since);

  bool store(TMyDatabase& restored) const;  // false: the list is as it was at the time of the backup

 private:
  void read(const DatabaseAlias& alias, const QDateTime& since);

  std::optional<Rows> passages_;  // nothing when the database can't tell
  QHash<int, QString> systems_;
};
