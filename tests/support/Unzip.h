#pragma once

#include <QDir>

#include "machine/zip/Zip.h"

// Unpacks every file of an archive that a test has had made, and gives their paths.
inline QStringList unzipFiles(const QString& archive, const QString& folder) {
  ZipReader zip(archive);
  QStringList files;
  for (const ZipReader::Entry& entry : zip.entries()) {
    if (!entry.isFile) continue;
    files += QDir(folder).filePath(entry.name);
    QDir().mkpath(QFileInfo(files.last()).path());
    zip.unpack(entry, files.last());
  }
  return files;
}
