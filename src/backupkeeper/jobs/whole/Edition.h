#pragma once

#include <memory>

#include "backupkeeper/jobs/JobRun.h"
#include "core/archives/LooseFiles.h"
#include "database/DatabaseVersion.h"

// The entries of a full backup beside its loose files: the description, and the database of one edition.
inline const QString kFullBackupDescription = "FullBackup.cfg";
inline const QString kSingleUserEntry = "morva.db";
inline const QString kMultiUserEntry = "morva.gbk";
inline const QStringList kFullBackupEntries{kFullBackupDescription, kSingleUserEntry, kMultiUserEntry};

// The room that a job is going to need, added up for each disk.
class RoomNeeded {
 public:
  void add(const QString& folder, qint64 bytes);  // throws FileError when its disk has no more

 private:
  QHash<QByteArray, qint64> bytes_;
};

// What is done with the database as a whole, and differs between the embedded one and the one on a server.
class Edition {
 public:
  // What a sound copy of a database holds.
  struct Contents {
    DatabaseVersion version;
    std::vector<std::pair<const LooseKind*, QString>> looseNames = {};
  };

  using Change = std::function<void(TMyDatabase& restored)>;

  static std::unique_ptr<Edition> of(JobRun& run);
  virtual ~Edition() = default;

  virtual QString entry() const = 0;

  // Copies one state of the database, without its commands, while others write; and proves the copy sound.
  virtual DatabaseVersion backUp(const QString& copy, LeavingFiles& looseFiles) = 0;

  // A restore, in this order. Only swap() changes the site, and only for that must the main program have ended.
  virtual void requireReplaceable() {}
  virtual Contents verify(const QString& copy) = 0;
  virtual void prepare(const QString& copy, const QString& keepIn, RoomNeeded& room) = 0;
  virtual void complete(const QString& copy, const Change& change) = 0;  // with what is known last
  virtual void swap(const QString& copy) = 0;
  virtual void putOldAway(const QString& /*keepIn*/) {}  // last: it takes long, and nothing waits for it

  virtual void reduceSize() = 0;
  virtual void repairIndexes() {}

 protected:
  explicit Edition(JobRun& run) : run_(run) {}

  void requireTables(const QStringList& present) const;  // of the copy that a backup has made
  static void requireKnownVersion(const DatabaseVersion& version);
  [[noreturn]] static void refuseAsForeign(const QStringList& objects);
  [[noreturn]] static void refuseAsDamaged(const QStringList& faults);

  JobRun& run_;
};

// Makes a database that has lost its command queue fit to run on: nothing waits for a command any more. It may be of an
// older version.
void forgetCommands(TMyDatabase& database);

// The same for a database out of a backup: the panels may have got other users since.
void makeRestoredFit(TMyDatabase& database);

// The stem with the date and time of now, and with "_2", "_3" ... where that is taken.
QString datedPath(const QString& stem);
