/*
 * Makes a backup in three stages. copy() and add() fill one temporary table per history and note
 * it in copies_ with its row count. write() checks those counts, settles the name and then turns
 * the temporary tables into table files, texts or an archive. removeCopied() walks the same
 * temporary tables to decide what to delete, and isWritten_ bars it until write() has succeeded.
 * Progress and cancelling run through reach() almost everywhere, so a long loop has to call it
 * regularly.
 */
#include "core/archives/Backup.h"

#include "core/archives/BackupTable.h"
#include "database/TMyDatabase.h"
#include "database/engines/Dialect.h"
#include "database/longwork/Steps.h"
#include "machine/zip/Zip.h"

namespace {

using Mode = BackupTable::Mode;
using Order = BackupTable::Order;

constexpr int kRemovedAtOnce = 20;
constexpr qint64 kRoomForTheDisk = 256 * 1024;  // a disk needs room for its own bookkeeping

// Carries the operator's refusal out of the volume callback, through zipFiles(), to
// writeArchive(), which turns it into false.
struct GivenUp {};

QDateTime dateOfFirst(BackupTable& table, Order order, const QString& field) {
  table.rewind(order, {field});
  const Rows first = table.next(1);
  return first.empty() ? QDateTime() : first.front().dateTime(field);
}

// Newer events have the lower numbers, so key order begins with the newest row and the reversed
// order with the oldest. Without rows both dates stay invalid.
BackupDisks::Label labelOf(const QString& file, History history) {
  BackupTable table(file, history, Mode::Read);
  const QString& date = historyTable(history).date;
  return {.oldest = dateOfFirst(table, Order::Reversed, date), .newest = dateOfFirst(table, Order::Key, date)};
}

// Line breaks within the details become spaces, so "a\r\nb" turns into "a  b" and an event stays
// on one line.
QByteArray textLine(const Row& event) {
  const QString details = event.text("ALARMDETAILS").replace('\r', ' ').replace('\n', ' ');
  return (dateTimeText(event.dateTime("ALARMDATE")) + "  " + details + "\r\n").toUtf8();
}

// Numbers are given out again when the newest events have gone, so a key alone doesn't tell that it is the same event.
void removeIfSame(TMyDatabase& database, History history, const Row& copied, Backup::Removal& removal) {
  const HistoryTable& table = historyTable(history);
  const QVariantList key = table.keyOf(copied);
  const std::optional<Row> stored = database.find(table.name, key);
  // A row that has gone already counts neither as removed nor as kept.
  if (!stored) return;
  if (*stored != copied || (history == History::Events && database.exists("ALARMAC", key)))
    ++removal.kept;
  else
    removal.removed += database.remove(table.name, key);
}

}  // namespace

// A negative figure for the free space gives the default volume size instead. Otherwise 1,000,000
// free bytes leave about 735,800, and 100,000 leave 0, since the result is never below zero.
qint64 BackupDisks::roomIn(const QString& folder) {
  const double free = GetDiskFreeBytes(folder);
  return free < 0 ? ZipVolume().size : std::max<qint64>(0, qint64(free * 0.998) - kRoomForTheDisk);
}

void Backup::reach(qint64 done, qint64 total) {
  worker_.report(done, total);
  worker_.stopIfCancelled();
}

// The file of a database on a server is not one of this computer.
QString Backup::accessOf() const {
  const DatabaseAlias& alias = worker_.database().alias();
  return alias.isEmbedded() ? alias.database : QString();
}

// The file is named after the table, so a second copy of the same history would use the same file.
// The reference points into copies_ and holds only until the next beginCopy().
Backup::Copy& Backup::beginCopy(const HistorySelection& selection) {
  worker_.report("Creating table " + target_.path(target_.fileName(selection.history)));
  return copies_.emplace_back(Copy{selection, work_.file(selection.table().name)});
}

void Backup::copy(const HistorySelection& selection) {
  TMyDatabase& database = worker_.database();
  // The count only serves the progress display. What write() verifies is the number of rows that
  // were really copied.
  const qint64 total = selection.count(database);
  Copy& copy = beginCopy(selection);
  BackupTable table(copy.file, selection.history, Mode::Create);
  worker_.report("Copying Records to " + target_.path(target_.fileName(selection.history)));
  if (database.alias().engine == DatabaseAlias::Engine::SQLite)
    copyFromFile(table, copy, total);
  else
    copyFromServer(table, copy, total);
}

// The place to go on from is read back from the new table before each chunk. With chunks of 1000,
// 2500 rows take 1000, 1000 and 500, and a last chunk of 0 ends the loop.
void Backup::copyFromFile(BackupTable& table, Copy& copy, qint64 total) {
  table.attach(worker_.database().alias().database);
  while (const int rows = table.copyChunk(copy.selection, table.lastKey())) reach(copy.rows += rows, total);
}

void Backup::copyFromServer(BackupTable& table, Copy& copy, qint64 total) {
  TMyDatabase& database = worker_.database();
  const HistoryTable& source = copy.selection.table();
  // The key of the last row received is where the next query starts, so no query has to stay open
  // between chunks.
  for (QVariantList behind;;) {
    const HistorySelection::Sql chunk = copy.selection.behind(behind);
    const QString select = "SELECT * FROM " + Dialect::quoted(source.name) + chunk.text;
    const Rows rows = database.select(source.name, database.limited(select, source.chunk), chunk.values);
    if (rows.empty()) return;
    table.insert(rows);
    behind = source.keyOf(rows.back());
    reach(copy.rows += std::ssize(rows), total);
  }
}

void Backup::add(int system, const Rows& events) {
  Copy& copy = beginCopy({.system = system});
  // The table is a temporary object, so it is closed again before write() opens the file for
  // reading.
  BackupTable(copy.file, History::Events, Mode::Create).insert(events);
  copy.rows = std::ssize(events);
}

// Canonical paths see through links and relative parts. The path is empty for a database on a
// server, and also for a file that doesn't exist; without the isEmpty() test two empty paths would
// count as the same file. The -wal and -shm files belong to an SQLite database as much as its main
// file.
void Backup::refuseToReplaceTheDatabase(const QStringList& files) const {
  const QString database = QFileInfo(accessOf()).canonicalFilePath();
  for (const QString& file : files)
    if (const QString real = QFileInfo(file).canonicalFilePath();
        !database.isEmpty() && (real == database || real == database + "-wal" || real == database + "-shm"))
      throw FileError("A backup can't take the place of the database", file);
}

bool Backup::write(const BackupDisks* disks) {
  std::vector<History> histories;
  // All copies are verified before the target folder is touched.
  for (const Copy& copy : copies_) {
    BackupTable(copy.file, copy.selection.history, Mode::Read).verify(copy.rows);
    histories.push_back(copy.selection.history);
  }
  // The name must be settled before the check below, which looks at the files under that name.
  // With a free name nothing is in the way, so the check matters when the operator has agreed to
  // replace.
  if (!target_.replaces) target_ = target_.withFreeName(histories);
  refuseToReplaceTheDatabase(target_.inTheWay(histories));

  if (target_.isPacked()) return isWritten_ = writeArchive(disks);
  for (const Copy& copy : copies_)
    if (target_.format == BackupTarget::Format::Text)
      writeText(copy, target_.folder);
    else if (!writeTable(copy, disks))
      return false;
  return isWritten_ = true;
}

// The folder is the target's own for a plain text, but the work folder when the text goes into an
// archive. The progress text names the target either way.
void Backup::writeText(const Copy& copy, const QString& folder) {
  const QString name = target_.fileName(copy.selection.history);
  worker_.report("Writing text file :" + target_.path(name));
  UnnamedFile file(folder, accessOf());
  BackupTable table(copy.file, copy.selection.history, Mode::Read);
  table.rewind(Order::Key, {"ALARMDATE", "ALARMDETAILS"});
  qint64 done = 0;
  for (Rows events; !(events = table.next(copy.selection.table().chunk)).empty();) {
    QByteArray lines;
    for (const Row& event : events) lines += textLine(event);
    file.write(lines);
    reach(done += std::ssize(events), copy.rows);
  }
  // The name comes last, so a cancel or an error up to here leaves no file under it.
  file.finish([this] { worker_.stopIfCancelled(); });
  file.name(name);
}

bool Backup::writeArchive(const BackupDisks* disks) try {
  const bool isText = target_.format == BackupTarget::Format::Text;
  std::vector<ZipSource> files;
  for (const Copy& copy : copies_) {
    const QString name = target_.fileName(copy.selection.history);
    if (isText) writeText(copy, work_.path());
    // A table goes in straight from its temporary file, under the target's name for it; only a
    // text has to be written first.
    files.push_back({isText ? work_.file(name) : copy.file, name});
    giveAccessOf(accessOf(), files.back().file);  // an entry keeps its mode when it is unpacked
  }
  const QString archive = target_.path(target_.archiveName());
  worker_.report(isText ? "Creating Zip file: " + archive : "Creating Zip File: " + archive + " Please wait...");

  ZipVolume volume{target_.folder};
  if (target_.volumeSize > 0) volume.size = target_.volumeSize;
  const auto nextVolume = [&](int number) {
    if (!disks) return volume;
    // From the second volume on, the operator is asked before the room is measured, as the disk
    // has to be changed anyway. For the first, a question comes only if the room is below the
    // smallest volume. After each answer the new folder is measured, and the question is repeated
    // until one has enough room.
    for (bool asks = number > 1; asks || (volume.size = disks->room(volume.folder)) < ZipTarget::kSmallestVolume;) {
      const std::optional<QString> folder = disks->forVolume(volume.folder, number);
      if (!folder) throw GivenUp();
      volume.folder = *folder;
      asks = false;
    }
    return volume;
  };
  const ZipTarget target{target_.archiveName(), nextVolume, disks != nullptr, accessOf()};
  return zipFiles(target, files, target_.packLevel, [this](int percent) {
    reach(percent, 100);
    return true;
  });
} catch (const GivenUp&) {
  return false;
}

std::unique_ptr<UnnamedFile> Backup::place(const Copy& copy, const BackupTarget& target) {
  const QString name = target.fileName(copy.selection.history);
  worker_.report("Copying Records to " + target.path(name));
  QFile source(copy.file);
  if (!source.open(QIODevice::ReadOnly)) throw FileError("The file can't be read", copy.file);
  auto file = std::make_unique<UnnamedFile>(target.folder, accessOf());
  // While the file is being finished the source stays at its end, so the progress remains full and
  // the calls serve to notice a cancel.
  const auto meanwhile = [&] { reach(source.pos(), source.size()); };
  file->copy(source, source.size(), meanwhile);
  file->finish(meanwhile);
  file->name(name);
  return file;
}

bool Backup::writeTable(const Copy& copy, const BackupDisks* disks) {
  // A table is split only when it doesn't fit as a whole.
  if (disks && disks->room(target_.folder) < QFileInfo(copy.file).size()) return writeParts(copy, *disks);
  place(copy, target_);
  return true;
}

// As many chunks as there is room for.
Backup::Copy Backup::cutPart(const Copy& whole, qint64 room, QVariantList& behind) {
  Copy part{whole.selection, work_.file("part")};
  // Every part uses the same temporary file, so the previous one has to go first.
  QFile::remove(part.file);
  BackupTable table(part.file, part.selection.history, Mode::Create);
  table.attach(whole.file);
  // The limit makes the table report a full disk once it reaches the room, which is the usual end
  // of a part. The chunk that didn't fit isn't counted and behind stays before it, so the next
  // part begins with it.
  table.limitTo(room);
  try {
    while (const int rows = table.copyChunk(part.selection, behind)) {
      part.rows += rows;
      behind = table.lastKey();
      worker_.stopIfCancelled();
    }
  } catch (const DatabaseError& error) {
    // It may also be the temporary folder's disk, and then no other disk helps.
    if (error.kind() != DatabaseError::Kind::DiskFull || BackupDisks::roomIn(work_.path()) == 0) throw;
  }
  table.verify(part.rows);
  return part;
}

bool Backup::writeParts(const Copy& copy, const BackupDisks& disks) {
  const History history = copy.selection.history;
  BackupTarget disk = target_;
  QVariantList behind;
  for (qint64 left = copy.rows;;) {
    const qint64 room = disks.room(disk.folder);
    const Copy part = cutPart(copy, room, behind);
    // A part without rows is worth a file only when the whole backup is empty. Otherwise the disk
    // was too small for even one chunk, and another is asked for.
    const bool isWorthAFile = (part.rows > 0 || left == 0) && QFileInfo(part.file).size() <= room;
    const std::unique_ptr<UnnamedFile> file = isWorthAFile ? place(part, disk) : nullptr;
    if (file && (left -= part.rows) == 0) {
      // Fewer rows than the whole in the last part mean that there were earlier ones. Of 2500
      // rows, 1500 on the first disk leave 1000 for the second, and 1000 < 2500.
      if (part.rows < copy.rows) disks.afterLastDisk(labelOf(part.file, history));
      return true;
    }
    worker_.report(copy.rows - left, copy.rows);
    const std::optional<QString> folder = disks.afterFullDisk(disk.folder, labelOf(part.file, history));
    if (!folder) {
      if (file) file->withdraw();
      return false;
    }
    // What bears the name there may be an earlier part, on a disk that wasn't changed after all.
    disk = target_;
    disk.folder = *folder;
    // The search starts from the original name again, so a later part becomes NAME_2 and not
    // NAME_2_2.
    disk = disk.withFreeName({history});
  }
}

Backup::Removal Backup::removeCopied() {
  if (!isWritten_) throw std::logic_error("Nothing is deleted before its backup is complete.");
  worker_.report("Deleting Records from main table...");
  Removal removal;
  for (const Copy& copy : copies_) {
    BackupTable table(copy.file, copy.selection.history, Mode::Read);
    table.rewind(Order::Reversed);
    Rows rows = table.next(kRemovedAtOnce);
    qint64 done = 0;
    // Each step deletes the rows at hand and then fetches the next ones, so 45 rows take steps of
    // 20, 20 and 5. The counts are gathered in a copy and the rows replaced at the end, so an
    // exception during the deleting leaves both as they were before the step.
    Steps::write(worker_, [&] {
      Removal after = removal;
      for (const Row& row : rows) removeIfSame(worker_.database(), copy.selection.history, row, after);
      removal = after;
      worker_.report(done += std::ssize(rows), copy.rows);
      rows = table.next(kRemovedAtOnce);
      return !rows.empty();
    });
  }
  return removal;
}
