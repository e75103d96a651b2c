#pragma once

#include "core/archives/HistorySelection.h"
#include "core/archives/TableFile.h"

// The file of a backup of events or journals.
class BackupTable : public TableFile {
 public:
  BackupTable(const QString& file, History history, Mode mode);

  // Opened for reading; nothing when it is no such file, or holds no such table.
  static std::unique_ptr<BackupTable> tryOpen(const QString& file, History history);

  // The fast way from another SQLite file, the database or a backup: one chunk of the selection behind that key, whole
  // or not at all. Gives how many rows that were.
  void attach(const QString& source);
  int copyChunk(const HistorySelection& selection, const QVariantList& behind);
  // The same for events from outside, which may be of any type: the chunk behind so many rows.
  int copyEvents(const BackupTable& source, qint64 behind);
  QVariantList lastKey();  // as it is stored, for copyChunk; empty without rows

 private:
  const HistoryTable& table_;
};
