#pragma once

#include "core/archives/BackupTable.h"
#include "machine/files/WorkFolder.h"
#include "machine/zip/Zip.h"

// A backup from outside, whatever its name: a table file, an archive with one in it, or any volume of such an archive.
// It is never changed, and may lie on a read-only disk. What had to be unpacked goes with this object.
class BackupReader {
 public:
  // Throws a FileError that names the file when it holds no such table, is damaged, or lacks a volume. Unpacking tells
  // the worker its progress, and can be cancelled.
  BackupReader(LongJob::Worker& worker, const QString& file, History history = History::Events);

  BackupTable& table() { return *table_; }
  const QString& file() const { return file_; }  // of the table, unpacked where it had to be

 private:
  void unpack(LongJob::Worker& worker, const QString& archive);

  const History history_;
  const WorkFolder folder_;
  QString file_;
  std::unique_ptr<BackupTable> table_;
};
