/*
 * Writes a system, or one of its panels, out in the format that the job asks for. The zip way
 * copies the tables one by one from a snapshot into table files in the work folder, gathers the
 * loose files that the rows name, and packs the lot at the end. The JSON way streams one document
 * straight to the job's folder. Both record the finished path with the run, and then tell the
 * operator what couldn't be exported.
 */
#include "backupkeeper/jobs/JobFiles.h"
#include "backupkeeper/jobs/json/JsonDocument.h"
#include "backupkeeper/jobs/systems/ExportArchive.h"
#include "backupkeeper/jobs/systems/SystemJobs.h"
#include "core/archives/WriteArchive.h"
#include "database/DatabaseVersion.h"

namespace {

constexpr size_t kRowsAtOnce = 1000, kRowsWithPicturesAtOnce = 25;

// Goes through the table in batches, so that its rows are never all in memory. With 2300 rows and
// a batch of 1000, two batches go out inside the loop and the last 300 after it.
QString writeTable(JobRun& run, PlaceSource& source, const TableSchema& table, LeavingFiles& files) {
  const QString path = run.folder().file(entryOfTable(table));
  const LooseKind* loose = looseKindOf(table.name);
  const size_t most = mayHoldPictures(table) ? kRowsWithPicturesAtOnce : kRowsAtOnce;
  TableFile file(path, table, TableFile::Mode::Create);
  Rows rows;
  qint64 count = 0;
  // The count grows with each row read, also when continue skips the insert, so verify() compares
  // the file with what was walked.
  for (const PlaceSource::Walk next = source.walk(table); std::optional<Row> row = next(); ++count) {
    if (loose) row->merge(files.take(*loose, *row));
    rows.push_back(std::move(*row));
    if (rows.size() < most) continue;
    // Leaves an empty batch behind for the next rows.
    file.insert(std::exchange(rows, {}));
    run.worker().stopIfCancelled();
  }
  file.insert(rows);
  file.verify(count);
  return path;
}

QString WriteExportConfig(JobRun& run, SnapshotSource& source) {
  const QString path = run.folder().file(kExportDescription);
  const QString version = source.snapshot().find("CONFIG", {kVersionRow}).value_or(Row()).text("DATA");
  writeDescription(path, describeExported(source.place(), version, QDateTime::currentDateTime()));
  return path;
}

// The snapshot ends before the packing begins.
std::vector<ZipSource> collect(JobRun& run, const Place& place, LeavingFiles& loose) {
  SnapshotSource source(run.alias(), place);
  const Tables tables = copiedTables(source.snapshot());
  // The description comes first in the list.
  std::vector<ZipSource> files{{WriteExportConfig(run, source)}};
  for (const TableSchema* table : tables) {
    run.worker().report("Table : " + table->name);
    // The description is in the list already, hence the 1 taken off: the first of 40 tables
    // reports 0 of 40.
    run.worker().report(std::ssize(files) - 1, std::ssize(tables));
    files.push_back({writeTable(run, source, *table, loose)});
  }
  // This has to wait for the last table, since writeTable() adds loose files while it reads rows.
  files.insert(files.end(), loose.sources().begin(), loose.sources().end());
  return files;
}

void ZipExport(const TJob& job, JobRun& run, const Place& place) {
  LeavingFiles loose(ownEntriesOfExport());
  const std::vector<ZipSource> files = collect(run, place, loose);
  run.wrote(writeArchive(run.worker(), archiveTarget(job), files));
  tellWhatIsMissing(loose, run);
}

void ExportJson(const TJob& job, JobRun& run, const Place& place) {
  LongJob::Worker& worker = run.worker();
  SnapshotSource source(run.alias(), place);
  UnnamedFile file(job.Folder, run.alias().database);
  const QStringList unsupported =
      WriteJsonDocument(source.snapshot(), {.system = place.system,
                                            .panel = place.panel,
                                            .write = [&](QByteArrayView text) { file.write(text); },
                                            .progress =
                                                [&](int done, int panels) {
                                                  worker.report(done, panels);
                                                  worker.stopIfCancelled();
                                                }});
  // The file gets its name only after this. A cancel or a failure leaves before that, so no
  // unfinished document bears the export's name.
  file.finish([&] { worker.stopIfCancelled(); });
  const QString path = jsonTarget(job);
  file.name(QFileInfo(path).fileName());
  run.wrote(path);
  for (const QString& text : unsupported) run.tell(text);
}

}  // namespace

void exportSystem(const TJob& job, JobRun& run) {
  const Place place{job.SystemNo, job.PanelNo};
  job.format == ExportFormat::Json ? ExportJson(job, run, place) : ZipExport(job, run, place);
}
