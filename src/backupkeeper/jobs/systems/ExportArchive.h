#pragma once

#include "core/archives/LooseFiles.h"
#include "core/archives/TableFile.h"
#include "core/systems/PlaceSource.h"

// The archive of an export: a file for each table ("INPUTS.DB"), the files that its rows name, and "Export.cfg", which
// says what was exported.

inline const QString kExportDescription = "Export.cfg";
QString entryOfTable(const TableSchema& table);
QStringList ownEntriesOfExport();

QStringList describeExported(const Place& place, const QString& version, const QDateTime& now);

// What an archive says that it holds. Throws, with the reason, when it is no export or one of a newer version.
Place exportedPlace(OutsideArchive& archive);
QDateTime exportedAt(OutsideArchive& archive);  // now, when it doesn't say

// An archive from outside as the source of an import. When it has been made, all the tables that will be read are
// unpacked and known to be tables, and nothing has been changed. The loose files arrive as their rows are read.
class ArchiveSource : public PlaceSource {
 public:
  ArchiveSource(LongJob::Worker& worker, OutsideArchive& archive, ArrivingFiles& files, const WorkFolder& folder);

  Walk walk(const TableSchema& table) override;
  std::optional<Row> nameOfUser(int user) override;
  qint64 roomFor(const TableSchema& table) override;

 private:
  void unpack(LongJob::Worker& worker, const TableSchema& table);
  void requireOwnRow();
  std::unique_ptr<TableFile> open(const TableSchema& table) const;  // nullptr: the archive lacks it
  bool isOfPlace(const Row& row) const;
  void bringFile(const LooseKind& kind, Row& row);
  QByteArray contentOf(const QString& path);

  OutsideArchive& archive_;
  ArrivingFiles& files_;
  const WorkFolder& folder_;
  const QString machineName_;
  std::unique_ptr<TableFile> users_;
  std::pair<QString, QByteArray> lastRead_;  // many inputs name one file
};
