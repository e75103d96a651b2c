/*
 * Cuts one zip archive into volumes, and shows several volumes as one archive. To cut, a Cutter
 * copies the source front to back into files that get their names once they are finished, notes
 * where each local header lands, and writes a new directory from those places. To join, a Joined
 * device turns a running position into a volume and an offset in it, and keeps a rewritten
 * directory in memory behind the last volume.
 */
#include "machine/zip/ZipVolumes.h"

#include <QDir>
#include <QRegularExpression>
#include <deque>

#include "base/ByteReader.h"
#include "machine/zip/ZipDirectory.h"

namespace {

using Place = ZipDirectory::Place;

constexpr int kMostVolumes = 0xFFFF;
constexpr qint64 kLargestDirectory = 64 << 20;
const QByteArray kSplitMark = "PK\7\x8";

// The path without its ending.
QString stem(const QString& archive) {
  const qsizetype ending = QFileInfo(archive).suffix().size();
  return ending > 0 ? archive.chopped(ending + 1) : archive;
}

QString volumePath(const QString& archive, int number) {
  return stem(archive) + QString::asprintf(".z%02d", number);
}

// Of a name that ends in .z01, .z02 and so on; else 0.
int volumeNumber(const QString& name) {
  static const QRegularExpression ending(R"(\.[zZ](\d{2,5})$)");
  return ending.match(name).captured(1).toInt();
}

// Disks come from computers that don't tell letter cases apart.
QString withEndingInAnyCase(const QString& path) {
  const QString capitals = stem(path) + '.' + QFileInfo(path).suffix().toUpper();
  return !QFile::exists(path) && QFile::exists(capitals) ? capitals : path;
}

ZipDirectory readDirectory(QIODevice& archive, qint64 start, const ZipDirectory::Summary& summary) {
  if (summary.size > kLargestDirectory || !archive.seek(start)) throw ZipDirectory::Unreadable();
  return ZipDirectory::read(archive.read(summary.size), summary.entries);
}

// Writes one volume after the other.
class Cutter {
 public:
  // The callback holds `this`, so a Cutter must stay where it was built. Progress is the position
  // in the source.
  Cutter(const QString& whole, const ZipTarget& target, const std::function<void(qint64)>& progress)
      : whole_(whole), target_(target), meanwhile_([this, progress] { progress(whole_.pos()); }) {
    if (!whole_.open(QIODevice::ReadOnly)) throw ZipError("The file can't be read", whole);
  }

  void run() try {
    nextVolume();
    if (whole_.size() <= room())
      putData(whole_.size());
    else
      putSplit();
    files_.back().finish(meanwhile_);
    giveNames(true);
  } catch (...) {
    for (UnnamedFile& file : files_) file.withdraw();
    throw;
  }

 private:
  int count() const { return int(files_.size()); }
  qint64 room() const { return volume_.size - files_.back().size(); }
  Place here() const { return {count() - 1, files_.back().size()}; }

  void nextVolume() {
    if (count() == kMostVolumes) throw ZipError("The volumes are too small for this archive", target_.name);
    if (count() > 0) files_.back().finish(meanwhile_);
    // giveNames() works in volume_.folder, so it must run before volume_ is replaced.
    if (count() > 0 && target_.changesDisks) giveNames(false);
    volume_ = target_.volume(count() + 1);
    if (volume_.size < ZipTarget::kSmallestVolume) throw ZipError("There is no room for a volume", volume_.folder);
    files_.emplace_back(volume_.folder, target_.accessOf);
  }

  void giveNames(bool isComplete) {
    // What is left of this list after the loop belongs to an older archive. When a.z01, a.z02 and
    // a.zip are new, an old a.z03 is removed.
    QStringList older = zipVolumes(volume_.folder + '/' + target_.name, named_ + 1);
    for (; named_ < count(); ++named_) {
      const QString name = isComplete && named_ + 1 == count() ? target_.name : volumePath(target_.name, named_ + 1);
      older.removeAll(volume_.folder + '/' + name);
      files_[named_].name(name);
    }
    for (const QString& file : older) QFile::remove(file);
  }

  void makeRoom(qint64 size) {
    // Looks only once: a size beyond a whole volume just starts a fresh one, which putDirectory()
    // relies on for a long directory.
    if (size > room()) nextVolume();
  }

  Place putHeader(const QByteArray& header) {
    makeRoom(header.size());
    const Place place = here();
    files_.back().write(header);
    return place;
  }

  void putData(qint64 until) {
    while (whole_.pos() < until) {
      // Asks for one byte, so a new volume opens only when something is left to write. 250 bytes
      // with 100 free in each volume become 100, 100 and 50.
      makeRoom(1);
      files_.back().copy(whole_, std::min(until - whole_.pos(), room()), meanwhile_);
    }
  }

  QByteArray localHeader() {
    const QByteArray fixed = whole_.read(30);
    ByteReader lengths(fixed);
    // The lengths of name and extra field stand at 26 and 28 of the fixed 30 bytes; lengths of 9
    // and 20 make a header of 59.
    lengths.skip(26);
    const int name = lengths.word().value_or(0);
    return fixed + whole_.read(name + lengths.word().value_or(0));
  }

  void putSplit() {
    const auto summary = ZipDirectory::summary(whole_);
    ZipDirectory directory = readDirectory(whole_, summary.start.offset, summary);
    whole_.seek(0);
    putHeader(kSplitMark);
    for (ZipDirectory::Entry& entry : directory.entries) {
      // The old offset is used before the new place overwrites it. The source is read only forward
      // here, so the entries must come in the order of their headers. Because of the mark, a
      // header from offset 0 lands at 4.
      putData(entry.place.offset);
      entry.place = putHeader(localHeader());
    }
    putData(summary.start.offset);
    putDirectory(directory);
  }

  // Whole in the last volume, unless it is longer than one.
  void putDirectory(const ZipDirectory& directory) {
    qint64 size = 0, listedHere = 0;
    for (const ZipDirectory::Entry& entry : directory.entries) size += entry.record().size();
    makeRoom(size + ZipDirectory::kLongestClosing);
    const Place start = here();
    for (const ZipDirectory::Entry& entry : directory.entries) {
      const QByteArray record = entry.record();
      // Each record also keeps room for the closing ones. So they don't start another volume, and
      // here() below, taken before they are written, is where they really begin.
      makeRoom(record.size() + ZipDirectory::kLongestClosing);
      // Offset 0 means that the record opened a volume, so counting starts again: of 1000 records
      // with 400 in the last volume, 400 remains.
      listedHere = putHeader(record).offset == 0 ? 1 : listedHere + 1;
    }
    putHeader(directory.closing(start, size, here(), listedHere));
  }

  QFile whole_;
  const ZipTarget& target_;
  const UnnamedFile::Meanwhile meanwhile_;
  ZipVolume volume_;
  std::deque<UnnamedFile> files_;
  int named_ = 0;
};

// The volumes one behind the other, and behind them a directory that counts from the first one's beginning.
class Joined : public QIODevice {
 public:
  Joined(const QString& last, const ZipDirectory::Summary& summary) {
    for (int number = 1; number <= summary.volumes; ++number) {
      const QFileInfo volume(number == summary.volumes ? last : withEndingInAnyCase(volumePath(last, number)));
      if (!volume.isFile()) throw ZipError("A volume of the archive is missing", volume.filePath());
      paths_ += volume.filePath();
      starts_ += starts_.last() + volume.size();
    }
    // Open before directory_ is filled, because the old directory, which may cross volumes, is
    // read through this very device.
    open(ReadOnly | Unbuffered);
    ZipDirectory directory = readDirectory(*this, position(summary.start), summary);
    for (ZipDirectory::Entry& entry : directory.entries) {
      entry.place = {0, position(entry.place)};
      directory_ += entry.record();
    }
    // size() is taken before the closing records are added, so it tells where they begin.
    directory_ += directory.closing({0, starts_.last()}, directory_.size(), {0, size()}, summary.entries);
  }

  qint64 size() const override { return starts_.last() + directory_.size(); }

 protected:
  qint64 readData(char* data, qint64 most) override {
    qint64 done = 0;
    while (done < most && pos() + done < size()) {
      // pos() stands still until this returns, hence the added `done`. A part ends with its volume
      // at the latest, so one read may take several.
      const QByteArray part = readAt(pos() + done, most - done);
      if (part.isEmpty()) return -1;
      std::ranges::copy(part, data + done);
      done += part.size();
    }
    return done;
  }
  qint64 writeData(const char*, qint64) override { return -1; }

 private:
  qint64 position(Place place) const {
    if (place.volume >= paths_.size() || place.offset > starts_[place.volume + 1] - starts_[place.volume])
      throw ZipDirectory::Unreadable();
    return starts_[place.volume] + place.offset;
  }

  QByteArray readAt(qint64 position, qint64 most) {
    if (position >= starts_.last()) return directory_.mid(position - starts_.last(), most);
    // With starts 0, 100, 200 and 240, position 100 finds 200 as the first start beyond it, and so
    // volume 1, whose first byte it is.
    const qsizetype volume = std::ranges::upper_bound(starts_, position) - starts_.begin() - 1;
    if (file_.fileName() != paths_[volume]) {
      file_.close();
      file_.setFileName(paths_[volume]);
      if (!file_.open(ReadOnly)) return {};
    }
    return file_.seek(position - starts_[volume]) ? file_.read(most) : QByteArray();
  }

  QStringList paths_;
  QList<qint64> starts_{0};  // and last the end
  QFile file_;
  QByteArray directory_;
};

}  // namespace

// Other files with the same stem, such as a.txt, have number 0. `first` must be at least 1 to
// leave them out, as giveNames() deletes files that it gets from here.
QStringList zipVolumes(const QString& archive, int first) {
  const QString name = QFileInfo(archive).fileName();
  const QString folder = archive.chopped(name.size());
  QStringList files;
  for (const QString& other : QFileInfo(archive).dir().entryList(QDir::Files | QDir::Hidden, QDir::Name))
    if (other == name || (stem(other) == stem(name) && volumeNumber(other) >= first)) files += folder + other;
  return files;
}

void cutIntoVolumes(const QString& whole, const ZipTarget& target, const std::function<void(qint64)>& progress) try {
  Cutter(whole, target, progress).run();
} catch (const ZipDirectory::Unreadable&) {
  throw ZipError("The archive is damaged", whole);
}

std::unique_ptr<QIODevice> joinVolumes(const QString& archive) try {
  // An earlier volume may be given too: a.z02 leads to a.zip, which holds the closing records.
  const bool isEarlierVolume = volumeNumber(archive) > 0;
  auto last = std::make_unique<QFile>(isEarlierVolume ? withEndingInAnyCase(stem(archive) + ".zip") : archive);
  if (!last->open(QIODevice::ReadOnly))
    throw ZipError(isEarlierVolume ? "A volume of the archive is missing" : "The file can't be read", last->fileName());
  const auto summary = ZipDirectory::summary(*last);
  if (summary.volumes == 1) return last;
  return std::make_unique<Joined>(last->fileName(), summary);
} catch (const ZipDirectory::Unreadable&) {
  throw ZipError("This is not a zip archive, or it is damaged", archive);
}
