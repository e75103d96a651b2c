/*
 * Carries the files that rows name from the data folders into an archive, and back. LeavingFiles
 * looks each file up and lists it as a source for packing. ArrivingFiles unpacks entries into a
 * work folder first; from there an import puts them beside what exists with add() and confirms
 * with keep(), while a restore calls unpack() for every name and then replaceAll(). Both classes
 * remember the names they have looked up, misses included, so many rows with one name cost one
 * search.
 */
#include "core/archives/LooseFiles.h"

#include "database/Schema.h"

namespace {

constexpr qint64 kBlock = 1 << 20;

// A file that can't be opened counts as different, so callers never take it for a copy they may
// reuse.
bool isSameContent(const QString& one, const QString& other) {
  QFile first(one), second(other);
  if (first.size() != second.size() || !first.open(QFile::ReadOnly) || !second.open(QFile::ReadOnly)) return false;
  for (QByteArray block; !(block = first.read(kBlock)).isEmpty();)
    if (block != second.read(kBlock)) return false;
  // A read error in the first file also ends the loop; what is then left of the second shows that
  // the comparison wasn't finished.
  return second.atEnd();
}

// The name as it stands comes first: "pump" is tried as "pump" and then "pump.txt", but "pump.doc"
// only as itself.
QStringList spellingsOf(const LooseKind& kind, const QString& name) {
  if (kind.usualEnding.isEmpty() || !QFileInfo(name).suffix().isEmpty()) return {name};
  return {name, name + kind.usualEnding};
}

// "plan.bmp" as "plan_2.bmp", shortened where the field is too narrow for it.
QString numbered(const LooseKind& kind, const QString& name, int number) {
  const int width = Schema::instance().table(kind.table).field(kind.nameField)->width;
  const qsizetype dot = name.lastIndexOf('.');
  // An ending that takes half the field or more is treated as part of the stem, or it could leave
  // no room for the number.
  const qsizetype stem = dot > 0 && name.size() - dot < width / 2 ? dot : name.size();
  const QString tail = '_' + QString::number(number) + name.mid(stem);
  // With a width of 12, "building.bmp" and number 2 give the tail "_2.bmp", which leaves 6
  // characters of the stem: "buildi_2.bmp".
  return name.left(std::min(stem, width - tail.size())) + tail;
}

}  // namespace

const std::vector<LooseKind>& looseKinds() {
  static const std::vector<LooseKind> kinds{
      {"DEPARTMENT", "CARDFRONT", {}, DataFolder::CardFormat, "CardFormat"},
      {"INPUTS", "HELPFNAME", "HELPDOC", DataFolder::InputHelp, "InputHelp", ".txt"},
      {"MAPS", "IMAGENAME", "RAWIMAGE", DataFolder::Images, "Images"},
  };
  return kinds;
}

const LooseKind* looseKindOf(const QString& table) {
  const auto kind = std::ranges::find(looseKinds(), table, &LooseKind::table);
  return kind == looseKinds().end() ? nullptr : &*kind;
}

// Both separators count on every platform, as names may have been stored on another one. The
// result is appended to a data folder, so "." and ".." become empty, as does a name that ends in a
// separator.
QString lastPartOf(const QString& name) {
  const QString last = QString(name).replace('\\', '/').section('/', -1);
  return last == "." || last == ".." || last.contains(QChar::Null) ? QString() : last;
}

LeavingFiles::LeavingFiles(const QStringList& ownEntries) {
  for (const QString& entry : ownEntries) entries_ += entry.toCaseFolded();
}

QString LeavingFiles::take(const LooseKind& kind, const QString& stored) {
  const QString name = lastPartOf(stored);
  if (name.isEmpty()) return {};
  if (const auto known = paths_.constFind({kind.table, name}); known != paths_.cend()) return *known;
  for (const QString& spelling : spellingsOf(kind, name))
    if (const QFileInfo file(dataFile(kind.folder, spelling)); file.isFile()) {
      add(kind, file);
      return paths_[{kind.table, name}] = file.filePath();
    }
  // operator[] stores an empty path here, which spares another search and is what missing() looks
  // for.
  return paths_[{kind.table, name}];
}

QStringList LeavingFiles::missing() const {
  QStringList files;
  for (const auto& [name, path] : paths_.asKeyValueRange())
    if (path.isEmpty()) files += looseKindOf(name.first)->folderName + '/' + name.second;
  // The hash gives its keys in no fixed order.
  files.sort();
  return files;
}

void LeavingFiles::add(const LooseKind& kind, const QFileInfo& file) {
  // Two stored names can lead to one file, as "pump" and "pump.txt" do.
  if (added_.contains(file.filePath())) return;
  added_ += file.filePath();
  const QString name = file.fileName();
  // Has to be asked before the name itself is entered. Letter case is ignored: after "PLAN.BMP", a
  // map's "plan.bmp" is packed as "Images/plan.bmp".
  const bool isTaken = entries_.contains(name.toCaseFolded());
  entries_ += name.toCaseFolded();
  // A link would be packed as one, and never be unpacked.
  sources_.push_back({file.canonicalFilePath(), isTaken ? kind.folderName + '/' + name : name});
}

Row LeavingFiles::take(const LooseKind& kind, const Row& row) {
  const QString stored = row.text(kind.nameField);
  const QString file = take(kind, stored);
  Row changes;
  if (file.isEmpty()) return changes;
  if (kind.folder == DataFolder::InputHelp && stored != lastPartOf(stored)) {
    // The row's own copy of the content stays as it is too, since the file that was packed isn't
    // the one the row means.
    if (QFileInfo(inputHelpFile(stored)) != QFileInfo(file)) return changes;  // it means its namesake elsewhere
    changes.set(kind.nameField, lastPartOf(stored));
  }
  if (!row.bytes(kind.contentField).isEmpty()) changes.set(kind.contentField, readFile(file));
  return changes;
}

ArrivingFiles::ArrivingFiles(LongJob::Worker& worker, OutsideArchive& archive, const QStringList& ownEntries,
                             const QString& databaseFile)
    : worker_(worker), archive_(archive), ownEntries_(ownEntries), databaseFile_(databaseFile) {}

ArrivingFiles::~ArrivingFiles() {
  // Holds only files that were copied here; one that already existed with the same content was
  // never entered, and stays.
  for (const QString& file : added_) QFile::remove(file);
}

const OutsideArchive::Entry* ArrivingFiles::entryOf(const LooseKind& kind, const QString& name) const {
  for (const QString& spelling : spellingsOf(kind, name)) {
    // The entry with the folder goes first: the bare name may belong to a file of another kind.
    QStringList entries{kind.folderName + '/' + spelling};
    // A bare name that is one of the archive's own entries is never taken for a loose file.
    if (!ownEntries_.contains(spelling, Qt::CaseInsensitive)) entries += spelling;
    if (const auto* entry = archive_.find(entries)) return entry;
  }
  return nullptr;
}

std::optional<ArrivingFiles::Unpacked> ArrivingFiles::fetch(const LooseKind& kind, const QString& name) {
  const OutsideArchive::Entry* entry = name.isEmpty() ? nullptr : entryOf(kind, name);
  if (!entry) return std::nullopt;
  // The work file is called after the entry's index, so different names for one entry share one
  // unpacked file. The name is the archive's own spelling, with its ending.
  const Unpacked unpacked{&kind, lastPartOf(entry->name), work_.file(QString::number(entry->index))};
  if (!QFile::exists(unpacked.file)) archive_.unpack(*entry, unpacked.file, worker_);
  return unpacked;
}

QString ArrivingFiles::add(const LooseKind& kind, const QString& stored) {
  const QString name = lastPartOf(stored);
  if (const auto known = names_.constFind({kind.table, name}); known != names_.cend()) return *known;
  const std::optional<Unpacked> unpacked = fetch(kind, name);
  const QString given = unpacked ? putUnderFreeName(*unpacked) : name;
  // Rows keep their own spelling unless the file had to be renamed: "pump" stays "pump" when
  // "pump.txt" could be placed, and becomes "pump_2.txt" when a different file had that name.
  return names_[{kind.table, name}] = unpacked && given != unpacked->name ? given : name;
}

QString ArrivingFiles::putUnderFreeName(const Unpacked& unpacked) {
  for (int number = 1;; ++number) {
    const QString name = number == 1 ? unpacked.name : numbered(*unpacked.kind, unpacked.name, number);
    const QString path = dataFile(unpacked.kind->folder, name);
    // Only a different file moves the search on to the next number; one with the same content is
    // used as it is, without a copy.
    if (QFileInfo::exists(path) && !isSameContent(unpacked.file, path)) continue;
    if (!QFileInfo::exists(path)) {
      copyToDisk(unpacked.file, path, databaseFile_);
      added_ += path;
    }
    return name;
  }
}

void ArrivingFiles::unpack(const LooseKind& kind, const QString& stored) {
  const QString name = lastPartOf(stored);
  // add() and unpack() share this memory, so a name that went through one is passed over by the
  // other.
  if (names_.contains({kind.table, name})) return;
  names_.insert({kind.table, name}, name);
  if (const std::optional<Unpacked> unpacked = fetch(kind, name)) unpacked_.push_back(*unpacked);
}

qint64 ArrivingFiles::unpackedBytes() const {
  qint64 bytes = 0;
  for (const Unpacked& unpacked : unpacked_) bytes += QFileInfo(unpacked.file).size();
  return bytes;
}

// A place that is still empty adds 0. Files that replaceAll() will skip as equal are counted too.
qint64 ArrivingFiles::replacedBytes() const {
  qint64 bytes = 0;
  for (const Unpacked& unpacked : unpacked_) bytes += QFileInfo(dataFile(unpacked.kind->folder, unpacked.name)).size();
  return bytes;
}

void ArrivingFiles::replaceAll(const QString& keepIn) {
  for (const Unpacked& unpacked : unpacked_) {
    const QFileInfo place(dataFile(unpacked.kind->folder, unpacked.name));
    // Equal files are left alone, so a repeated run touches only what still differs.
    if (isSameContent(unpacked.file, place.filePath())) continue;
    if (place.exists()) {
      const QString folder = keepIn + '/' + unpacked.kind->folderName;
      const QString kept = folder + '/' + place.fileName();
      if (QDir().mkdir(folder)) putOnDisk(keepIn);
      // The old file is kept before its place is overwritten. A copy that is already there stays,
      // so a second run can't put a newer file in place of the first one kept.
      if (!QFile::exists(kept)) copyToDisk(place.filePath(), kept, place.filePath());
    }
    copyToDisk(unpacked.file, place.filePath(), place.exists() ? place.filePath() : databaseFile_);
  }
}
