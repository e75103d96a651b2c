/*
 * Describes an export in a few lines of text, and reads such an archive back as a source of rows.
 * The constructor takes the place from the description, unpacks the tables it needs into the work
 * folder and requires the place's own row. After that, walk reads a table's file row by row,
 * leaves out other places, fills fields that the export lacks and brings along the files that rows
 * name.
 */
#include "backupkeeper/jobs/systems/ExportArchive.h"

#include <QRegularExpression>

#include "backupkeeper/jobs/JobRun.h"
#include "core/records/SystemNumber.h"
#include "database/DatabaseVersion.h"
#include "database/TMyDatabase.h"
#include "machine/ServerPlace.h"
#include "machine/TRegistryKey.h"

namespace {

const QString kWholeSystem = "SYSTEM", kOnePanel = "DROVANTEER";
const QString kMoment = "dd/MM/yyyy HH:mm:ss";
constexpr qint64 kLargestContent = 16'000'000;  // of a file that a row gets a copy of
constexpr int kV8 = 1;                          // NODETYPE: there was no other before that field

[[noreturn]] void refuse(const OutsideArchive& archive, const QString& why) {
  throw JobError("Invalid Export Zip File :" + archive.path() + '\n' + why);
}

// Nine digits fit an int, and the pattern refuses signs and the text that toInt would turn into 0.
// The range of the kind is checked as well.
int numberIn(const OutsideArchive& archive, const QString& line, const ValueKind& kind, const QString& what) {
  static const QRegularExpression digits(R"(\A[0-9]{1,9}\z)");
  const int number = line.toInt();
  if (!digits.match(line.trimmed()).hasMatch() || number < kind.minimum || number > kind.maximum)
    refuse(archive, QString("%1 names no %2 number.").arg(kExportDescription, what));
  return number;
}

// A newer version may have fields that this one doesn't know, and they would be lost without a word.
void refuseNewerVersion(const OutsideArchive& archive, const QString& line) {
  // Takes what stands between the first brackets: "dbversion (7.2)" gives 7.2. A line without a
  // readable version is let through.
  const auto version = versionFromText(line.section('(', 1).section(')', 0, 0));
  if (version && *version > neededDatabaseVersion())
    throw JobError(QString("%1 was exported from a database of version %2. This Morva knows only version %3.")
                       .arg(archive.path(), versionText(*version), versionText(neededDatabaseVersion())));
}

QString machineName() {
  const QString server = TRegistryKey().Value("ServerName");
  return server.isEmpty() ? computerName() : server;
}

}  // namespace

QString entryOfTable(const TableSchema& table) {
  return table.name + ".DB";
}

QStringList ownEntriesOfExport() {
  QStringList entries{kExportDescription};
  for (const TableSchema& table : Schema::instance().tables()) entries += entryOfTable(table);
  return entries;
}

QStringList describeExported(const Place& place, const QString& version, const QDateTime& now) {
  const QString system = QString::number(place.system), panel = place.isPanel() ? QString::number(place.panel) : "";
  return {place.isPanel() ? kOnePanel : kWholeSystem,
          system,
          panel,
          "System (" + system + ')' + (place.isPanel() ? ", Drovanteer (" + panel + ')' : ""),
          now.toString(kMoment),
          "System Maintanence Operator",
          "dbversion (" + version + ')'};
}

Place exportedPlace(OutsideArchive& archive) {
  const auto lines = archive.lines(kExportDescription);
  if (!lines) refuse(archive, "It holds no " + kExportDescription + '.');
  Place place{numberIn(archive, lines->value(1), kSystemNumber, "system")};
  // Either sign makes it a panel, and then the number has to be valid. DROVANTEER without a number
  // is refused, not taken for the whole system.
  if (lines->value(0) == kOnePanel || !lines->value(2).trimmed().isEmpty())
    place.panel = numberIn(archive, lines->value(2), VFT_DROVANTEER, "drovanteer");
  refuseNewerVersion(archive, lines->value(6));
  return place;
}

QDateTime exportedAt(OutsideArchive& archive) {
  const QDateTime told =
      QDateTime::fromString(archive.lines(kExportDescription).value_or(QStringList()).value(4), kMoment);
  return told.isValid() ? told : QDateTime::currentDateTime();
}

// Of its system's tables a panel needs only the users, for their names.
ArchiveSource::ArchiveSource(LongJob::Worker& worker, OutsideArchive& archive, ArrivingFiles& files,
                             const WorkFolder& folder)
    : PlaceSource(exportedPlace(archive)),
      archive_(archive),
      files_(files),
      folder_(folder),
      machineName_(machineName()) {
  // The place is known by now, so a bad description has been refused before anything is unpacked.
  requireRoom(folder.path(), archive.unpackedSize());
  for (const TableSchema* table : copiedTables(worker.database()))
    if (!place().isPanel() || table->isKey("DROVANTEERNO") || table->name == "USERS") unpack(worker, *table);
  requireOwnRow();
  users_ = open(Schema::instance().table("USERS"));
}

void ArchiveSource::unpack(LongJob::Worker& worker, const TableSchema& table) {
  const QString name = entryOfTable(table);
  const OutsideArchive::Entry* entry = archive_.find(name);
  // A table may be absent from the archive: open then gives null, and its walk has no rows.
  if (!entry) return;
  worker.report("Unpacking " + name);
  archive_.unpack(*entry, folder_.file(name), worker);
  try {
    const auto file = open(table);
    if (!std::ranges::all_of(table.key, [&](const QString& field) { return file->has(field); }))
      refuse(archive_, QString("%1 doesn't hold the table %2.").arg(name, table.name));
  } catch (const DatabaseError&) {
    refuse(archive_, name + " is damaged, or a table file of another format.");
  }
}

void ArchiveSource::requireOwnRow() {
  // A missing file, a missing row and an empty row are all refused, so that no import begins
  // without the place itself.
  const auto file = open(Schema::instance().table(place().table()));
  if (file) file->rewind(TableFile::Order::Key, {}, place().key());
  if (file && !file->nextChecked().value_or(Row()).isEmpty()) return;
  refuse(archive_, QString("It doesn't hold the %1 that %2 names.")
                       .arg(place().isPanel() ? "drovanteer" : "system", kExportDescription));
}

std::unique_ptr<TableFile> ArchiveSource::open(const TableSchema& table) const {
  const QString file = folder_.file(entryOfTable(table));
  return QFile::exists(file) ? std::make_unique<TableFile>(file, table, TableFile::Mode::Read) : nullptr;
}

bool ArchiveSource::isOfPlace(const Row& row) const {
  // The default stands in where a row has no panel number, so such a row passes for a panel too.
  return row.integer("SYSTEMNO") == place().system &&
         (!place().isPanel() || row.integer("DROVANTEERNO", place().panel) == place().panel);
}

// The walk has three answers: nullopt ends it, an empty Row stands for one of another place, and a
// filled one is to be taken. The function keeps the file open by itself, but it also uses this
// source, which has to outlive it.
PlaceSource::Walk ArchiveSource::walk(const TableSchema& table) {
  const std::shared_ptr<TableFile> file = open(table);
  if (!file) return [] { return std::nullopt; };
  return [this, file, loose = looseKindOf(table.name), lacksModel = table.field("NODETYPE") && !file->has("NODETYPE"),
          namesMachine = table.field("MACHINENAME") != nullptr]() -> std::optional<Row> {
    std::optional<Row> row = file->nextChecked();
    if (!row) return row;
    if (!isOfPlace(*row)) return Row();
    if (lacksModel) row->set("NODETYPE", kV8);
    if (namesMachine && row->text("MACHINENAME").isEmpty()) row->set("MACHINENAME", machineName_);
    if (loose) bringFile(*loose, *row);
    return row;
  };
}

void ArchiveSource::bringFile(const LooseKind& kind, Row& row) {
  const QString stored = row.text(kind.nameField);
  if (stored.isEmpty()) return;
  const QString name = files_.add(kind, stored);
  // The row has to point to the name that add gives. Below, has is asked by the stored name, while
  // the content is read by the new one.
  row.set(kind.nameField, name);
  if (!kind.contentField.isEmpty() && row.isNothing(kind.contentField) && files_.has(kind, stored))
    row.set(kind.contentField, contentOf(dataFile(kind.folder, name)));
}

QByteArray ArchiveSource::contentOf(const QString& path) {
  // Rows that follow each other with the same file read it once. A file that is too large or can't
  // be opened gives empty content, and that is remembered too.
  if (path != lastRead_.first) {
    QFile file(path);
    lastRead_ = {path, file.size() <= kLargestContent && file.open(QFile::ReadOnly) ? file.readAll() : QByteArray()};
  }
  return lastRead_.second;
}

std::optional<Row> ArchiveSource::nameOfUser(int user) {
  if (!users_) return std::nullopt;
  users_->rewind(TableFile::Order::Key, kUserName, {place().system, user});
  return users_->nextChecked();
}

// The size of the unpacked file serves as the measure; it is 0 for a table that wasn't unpacked.
qint64 ArchiveSource::roomFor(const TableSchema& table) {
  return QFileInfo(folder_.file(entryOfTable(table))).size();
}
