#pragma once

#include "backupkeeper/jobs/whole/Edition.h"
#include "backupkeeper/jobs/whole/ServerSwap.h"
#include "machine/programs/RunCaptured.h"

// The database on a server: its copy is a backup by the server's tool, which is proved by restoring it into a file of
// the work folder.
class MultiUserEdition : public Edition {
 public:
  explicit MultiUserEdition(JobRun& run) : Edition(run) {}

  QString entry() const override { return kMultiUserEntry; }
  DatabaseVersion backUp(const QString& copy, LeavingFiles& looseFiles) override;
  void requireReplaceable() override;
  Contents verify(const QString& copy) override;
  void prepare(const QString& copy, const QString& keepIn, RoomNeeded& room) override;
  void complete(const QString& copy, const Change& change) override;
  void swap(const QString& copy) override;
  void reduceSize() override;
  void repairIndexes() override;

 private:
  using Answers = QHash<QString, QStringList>;  // by the word that each question begins its lines with

  void makeCopy(const QString& copy, const QStringList& switches);
  Answers prove(const QString& copy);
  Contents check(const Answers& structure);
  Answers ask(const QStringList& questions);
  ToolOptions cancellable() const;
  ToolOptions local() const;
  QString proof() const { return run_.folder().file("proof.fdb"); }
  void refuseWhileOthersAreConnected() const;

  std::optional<ServerSwap> swap_;
};
