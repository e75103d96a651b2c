/*
 * Tries the file as a table first and then as an archive, whose table entries are unpacked one by
 * one until one opens for the wanted history. The constructor leaves table_ set or throws.
 */
#include "core/archives/BackupReader.h"

namespace {

bool endsIn(const QString& name, const char* ending) {
  return name.endsWith(QLatin1String(ending), Qt::CaseInsensitive);
}

}  // namespace

BackupReader::BackupReader(LongJob::Worker& worker, const QString& file, History history)
    : history_(history), file_(file) {
  if (!QFileInfo(file).isFile() || !QFileInfo(file).isReadable()) throw FileError("The file can't be read", file);
  table_ = BackupTable::tryOpen(file, history);
  if (!table_ && !endsIn(file, ".db")) unpack(worker, file);
  if (!table_)
    throw FileError(QString("This is no backup of %1, or it is damaged").arg(historyTable(history).what), file);
}

void BackupReader::unpack(LongJob::Worker& worker, const QString& archive) {
  ZipReader zip(archive);
  std::vector<ZipReader::Entry> entries = zip.entries();
  // The name tells which table an entry is likely to be; only its inside is sure.
  std::ranges::stable_partition(entries, [&](const ZipReader::Entry& entry) {
    // For events, the entries without the journal prefix come first; for journals, those with it.
    // The others are still tried afterwards, so a renamed entry is found too.
    return entry.name.startsWith(historyTable(History::Journal).filePrefix) == (history_ == History::Journal);
  });
  file_ = folder_.file("backup.db");
  for (const ZipReader::Entry& entry : entries) {
    if (!entry.isFile || !endsIn(entry.name, ".db")) continue;
    zip.unpack(entry, file_, [&](int percent) {
      worker.report(percent, 100);
      worker.stopIfCancelled();
      return true;
    });
    // Each entry is unpacked to the same path, so file_ ends up naming the one that opened.
    if ((table_ = BackupTable::tryOpen(file_, history_))) return;
  }
}
