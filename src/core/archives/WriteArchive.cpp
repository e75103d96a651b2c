/*
 * Packs files into a zip in the target's folder while reporting progress, and writes the small
 * text files that describe an archive.
 */
#include "core/archives/WriteArchive.h"

#include "database/TMyDatabase.h"

QString writeArchive(LongJob::Worker& worker, const BackupTarget& wanted, const std::vector<ZipSource>& files) {
  requireFolder(wanted.folder);
  BackupTarget target = wanted;
  target.packLevel = std::max(1, target.packLevel);
  // Has to happen before the archive's name and path are taken from the target below.
  if (!target.replaces) target = target.withFreeName({});

  ZipVolume volume{target.folder};
  if (target.volumeSize > 0) volume.size = target.volumeSize;
  const QString archive = target.path(target.archiveName());
  worker.report("Writing " + archive);
  zipFiles({.name = target.archiveName(),
            .volume = [&](int) { return volume; },
            .accessOf = worker.database().alias().database},
           files, target.packLevel, [&](int percent) {
             worker.report(percent, 100);
             worker.stopIfCancelled();
             return true;
           });
  return archive;
}

void requireFolder(const QString& folder) {
  if (!QFileInfo(folder).isDir()) throw FileError("The folder doesn't exist, or its disk is away", folder);
}

void writeDescription(const QString& path, const QStringList& lines) {
  // The last line gets a line break too, which OutsideArchive::lines() drops again.
  const QByteArray text = (lines.join("\r\n") + "\r\n").toUtf8();
  QFile file(path);
  // Writes are buffered, so a full disk may show only at the flush.
  if (!file.open(QIODevice::WriteOnly) || file.write(text) != text.size() || !file.flush())
    throw FileError("The file can't be written; the disk may be full", path);
}
