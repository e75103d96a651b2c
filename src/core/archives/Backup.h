#pragma once

#include "core/archives/BackupTarget.h"
#include "database/longwork/LongJob.h"
#include "machine/files/WorkFolder.h"

class BackupTable;
class UnnamedFile;

// The operator who changes disks. All of it is called on the job's thread; a question gives the folder to go on in, or
// nothing to give up.
struct BackupDisks {
  struct Label {
    QDateTime oldest, newest;  // empty when nothing fitted
  };

  std::function<qint64(const QString& folder)> room;                                              // bytes
  std::function<std::optional<QString>(const QString& folder, const Label& full)> afterFullDisk;  // of a table
  std::function<void(const Label& last)> afterLastDisk;                                // if there were several
  std::function<std::optional<QString>(const QString& folder, int volume)> forVolume;  // of an archive

  static qint64 roomIn(const QString& folder);  // of a real disk
};

// One backup of events and journals, made within a long job, which is told the progress and can cancel it.
//
//   Backup backup(worker, target);
//   backup.copy(selection);
//   if (backup.write()) backup.removeCopied();
//
// The rows are first copied into a temporary folder. That copy is checked, the files are made from it and read back
// before they get their names, and it tells afterwards what may be deleted, when the disks have long been taken out.
// Failures are exceptions with a text for the operator.
class Backup {
 public:
  Backup(LongJob::Worker& worker, BackupTarget target) : worker_(worker), target_(std::move(target)) {}

  // What is to be in it, once for each history: rows of the database, or events that never were in it.
  void copy(const HistorySelection& selection);
  void add(int system, const Rows& events);

  // With disks, what the first one doesn't hold goes on the next: a table in parts that are each a backup of their own,
  // an archive in volumes. False when the operator has given up.
  bool write(const BackupDisks* disks = nullptr);
  const BackupTarget& target() const { return target_; }  // after write(), with the name that it got

  // Only after write() has succeeded. In steps, the oldest first. A row stays when it is a pending alarm by now, or no
  // longer what the backup holds, as an alarm that has been answered meanwhile.
  struct Removal {
    qint64 removed = 0, kept = 0;
  };
  Removal removeCopied();

 private:
  struct Copy {
    HistorySelection selection;
    QString file;
    qint64 rows = 0;
  };

  Copy& beginCopy(const HistorySelection& selection);
  void copyFromFile(BackupTable& table, Copy& copy, qint64 total);
  void copyFromServer(BackupTable& table, Copy& copy, qint64 total);
  void refuseToReplaceTheDatabase(const QStringList& files) const;
  bool writeArchive(const BackupDisks* disks);
  void writeText(const Copy& copy, const QString& folder);
  bool writeTable(const Copy& copy, const BackupDisks* disks);
  bool writeParts(const Copy& copy, const BackupDisks& disks);
  Copy cutPart(const Copy& whole, qint64 room, QVariantList& behind);
  std::unique_ptr<UnnamedFile> place(const Copy& copy, const BackupTarget& target);
  QString accessOf() const;
  void reach(qint64 done, qint64 total);

  LongJob::Worker& worker_;
  BackupTarget target_;
  const WorkFolder work_;
  std::vector<Copy> copies_;
  bool isWritten_ = false;
};
