/*
 * Derives a backup's file names and finds out which existing files they would collide with.
 */
#include "core/archives/BackupTarget.h"

#include "machine/zip/Zip.h"

QString BackupTarget::fileName(History history) const {
  const QString usual = format == Format::Table ? ".db" : ".txt";
  // Inside an archive the operator's own ending is ignored.
  return historyTable(history).filePrefix + name + (isPacked() || ending.isEmpty() ? usual : ending);
}

QStringList BackupTarget::inTheWay(const std::vector<History>& histories) const {
  if (isPacked()) return zipVolumes(path(archiveName()));
  QStringList files;
  for (const History history : histories)
    if (const QString file = path(fileName(history)); QFile::exists(file)) files += file;
  return files;
}

BackupTarget BackupTarget::withFreeName(const std::vector<History>& histories) const {
  BackupTarget free = *this;
  // All histories share one name, so a single file in the way moves them all on to NAME_2.
  for (int number = 2; !free.inTheWay(histories).isEmpty(); ++number) free.name = name + '_' + QString::number(number);
  return free;
}
