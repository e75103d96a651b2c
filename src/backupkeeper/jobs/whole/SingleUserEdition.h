#pragma once

#include "backupkeeper/jobs/whole/Edition.h"

// The embedded database: its copy is a database file itself.
class SingleUserEdition : public Edition {
 public:
  explicit SingleUserEdition(JobRun& run) : Edition(run) {}

  QString entry() const override { return kSingleUserEntry; }
  DatabaseVersion backUp(const QString& copy, LeavingFiles& looseFiles) override;
  Contents verify(const QString& copy) override;
  void prepare(const QString& copy, const QString& keepIn, RoomNeeded& room) override;
  void complete(const QString& copy, const Change& change) override;
  void swap(const QString& copy) override;
  void putOldAway(const QString& keepIn) override;
  void reduceSize() override;

 private:
  QString liveFile() const;
  DatabaseVersion check(TMyDatabase& copy);
  QStringList faultsOfTables(TMyDatabase& copy);
  void takeLooseFiles(TMyDatabase& copy, const LooseKind& kind, LeavingFiles& looseFiles);

  QString oldFile_;  // where the swap has left the old database
};
