#pragma once

#include "database/longwork/LongJob.h"
#include "machine/zip/Zip.h"

// An export or a full backup that may come from anywhere. Nothing is unpacked but what is asked for by name, to a path
// of the caller's choice; links and folders count as absent. Failures are FileErrors with a text for the operator.
class OutsideArchive {
 public:
  using Entry = ZipReader::Entry;

  explicit OutsideArchive(const QString& path);

  const QString& path() const { return path_; }

  // The file of the first of these names that is there, else of the first that is there in another letter case.
  const Entry* find(const QStringList& names) const;
  const Entry* find(const QString& name) const { return find(QStringList{name}); }

  // Of a description, as "Export.cfg"; nothing when it isn't there.
  std::optional<QStringList> lines(const QString& name);

  qint64 unpackedSize() const;  // of all files, as they declare it; none can outgrow that

  // Refused when the disk has no room for it. The job is told the progress, and can cancel it.
  void unpack(const Entry& entry, const QString& file, LongJob::Worker& worker);

 private:
  const QString path_;
  ZipReader zip_;
  QHash<QString, const Entry*> byName_, byFoldedName_;
};
