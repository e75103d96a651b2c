/*
 * Packs files into zip archives and reads them back through QuaZip. Writing has three stages that
 * share one percentage: packing a temporary archive, reading it back, and cutting it into volumes.
 * ZipReader joins the volumes into one device, lists the entries when it is made and then hands
 * out their content in blocks. A progress callback that says no raises a private exception, which
 * unwinds the work and becomes the result false; failures leave as ZipError.
 */
#include "machine/zip/Zip.h"

#include <quazip/quazip.h>
#include <quazip/quazipfile.h>

#include "machine/files/WholeFile.h"
#include "machine/files/WorkFolder.h"
#include "machine/zip/ZipVolumes.h"

namespace {

constexpr qint64 kBlock = 1 << 20;
// 16 MiB short of the 4 GiB at which the 32-bit sizes of a plain zip end.
constexpr qint64 kNeedsZip64 = 0xFF000000;  // packing can make a file a little longer

struct Ended {};

// One stage of the work, as a stretch of the whole percentage.
struct Stage {
  // A reference only: the callback must outlive the stage.
  const ZipProgress& progress;
  int from, to;
  qint64 total;

  void reach(qint64 done) const {
    // In a stage from 0 to 80, 50 of 200 bytes give 20. With a total of 0, as for empty files, the
    // stage counts as done, which also avoids a division by zero.
    if (progress && !progress(total > 0 ? from + int(double(done) / double(total) * (to - from)) : to)) throw Ended();
  }
};

void pack(const QString& archive, const std::vector<ZipSource>& files, int level, const Stage& stage) {
  QuaZip zip(archive);
  zip.setUtf8Enabled(true);
  zip.setDataDescriptorWritingEnabled(false);
  // Once false it stays so: the remaining files are not packed, and the error is thrown after the
  // archive is closed.
  bool good = zip.open(QuaZip::mdCreate);
  qint64 done = 0;
  for (const ZipSource& source : files) {
    QFile file(source.file);
    if (!file.open(QIODevice::ReadOnly)) throw ZipError("The file can't be read", source.file);
    zip.setZip64Enabled(file.size() >= kNeedsZip64);  // other programs find fault with it where it isn't needed
    const QuaZipNewInfo info(source.entry.isEmpty() ? QFileInfo(file).fileName() : source.entry, source.file);
    QuaZipFile entry(&zip);
    good = good && entry.open(QIODevice::WriteOnly, info, nullptr, 0, Z_DEFLATED, qBound(1, level, 9));
    while (good && !file.atEnd()) {
      const QByteArray block = file.read(kBlock);
      // An empty block before the end is a read error. Without the throw, the loop would never
      // end.
      if (block.isEmpty()) throw ZipError("The file can't be read", source.file);
      good = entry.write(block) == block.size();
      stage.reach(done += block.size());
    }
    if (entry.isOpen()) entry.close();
    // Closing writes what the compressor still holds, so the entry's error is asked for only
    // afterwards.
    good = good && entry.getZipError() == ZIP_OK;
  }
  zip.close();
  // Closing the archive writes its directory, which can fail too.
  if (!good || zip.getZipError() != ZIP_OK)
    throw ZipError("The archive can't be written; the disk may be full", archive);
}

void test(const QString& archive, size_t entries, const Stage& stage) {
  ZipReader zip(archive);
  if (zip.entries().size() != entries) throw ZipError("The archive is damaged", archive);
  qint64 done = 0;
  // The content itself isn't compared: read() throws when an entry is cut short or its checksum is
  // wrong, and the blocks only move the progress.
  for (const ZipReader::Entry& entry : zip.entries())
    zip.read(entry, [&](const QByteArray& block) { stage.reach(done += block.size()); });
}

}  // namespace

bool zipFiles(const ZipTarget& target, const std::vector<ZipSource>& files, int level,
              const ZipProgress& progress) try {
  qint64 total = 0;
  for (const ZipSource& source : files) total += QFileInfo(source.file).size();
  const WorkFolder work;
  const QString whole = work.file("whole.zip");
  pack(whole, files, level, {progress, 0, 80, total});
  test(whole, files.size(), {progress, 80, 90, total});
  // Cutting counts bytes of the packed archive, while the two stages before count those of the
  // source files.
  const Stage cutting{progress, 90, 100, QFileInfo(whole).size()};
  cutIntoVolumes(whole, target, [&](qint64 done) { cutting.reach(done); });
  return true;
} catch (const Ended&) {
  return false;
}

bool zipFiles(const QString& archive, const QStringList& files, int level, const ZipProgress& progress) {
  std::vector<ZipSource> sources;
  for (const QString& file : files) sources.push_back({file});
  const QFileInfo place(archive);
  // No size is given, so the limit is the largest qint64 and the archive stays in one piece.
  return zipFiles(ZipTarget{place.fileName(), [&](int) { return ZipVolume{place.path()}; }}, sources, level, progress);
}

ZipReader::ZipReader(const QString& archive)
    : archive_(archive), bytes_(joinVolumes(archive)), zip_(std::make_unique<QuaZip>(bytes_.get())) {
  if (!zip_->open(QuaZip::mdUnzip)) throw ZipError("This is not a zip archive, or it is damaged", archive);
  const QList<QuaZipFileInfo64> listed = zip_->getFileInfoList64();
  // A list shorter than the number that the archive states means that an entry couldn't be read.
  if (listed.size() != zip_->getEntriesCount()) throw ZipError("The archive is damaged", archive);
  for (const QuaZipFileInfo64& info : listed) {
    const QString name = QString(info.name).replace('\\', '/');
    // A stated size of 2^63 or more turns negative here.
    if (qint64(info.uncompressedSize) < 0) throw ZipError("The archive is damaged", archive);
    entries_.push_back({.name = name,
                        .size = qint64(info.uncompressedSize),
                        .isFile = !name.endsWith('/') && !info.isSymbolicLink(),
                        .index = int(entries_.size())});
  }
}

// Defined here, where QuaZip is a complete type; the header only declares it, and unique_ptr
// couldn't delete it there.
ZipReader::~ZipReader() = default;

void ZipReader::read(const Entry& entry, const std::function<void(const QByteArray&)>& take) {
  // QuaZip steps forward only. After entry 3, entry 5 takes two steps, while entry 1 starts over
  // from the first. current_ begins as the largest int, so the first call starts over too.
  if (entry.index < current_) {
    zip_->goToFirstFile();
    current_ = 0;
  }
  for (; current_ < entry.index; ++current_) zip_->goToNextFile();
  QuaZipFile file(zip_.get());
  bool whole = file.open(QIODevice::ReadOnly);
  for (qint64 left = entry.size; whole && left > 0;) {
    const QByteArray block = file.read(std::min(left, kBlock));
    whole = !block.isEmpty();
    left -= block.size();
    take(block);
  }
  // The checksum is compared on closing, so the error is asked for after it.
  if (whole) file.close();
  if (!whole || file.getZipError() != UNZ_OK) throw ZipError("The archive is damaged", archive_);
}

bool ZipReader::unpack(const Entry& entry, const QString& path, const ZipProgress& progress) try {
  const double room = GetDiskFreeBytes(QFileInfo(path).path());
  // A negative room doesn't refuse the work.
  if (room >= 0 && room < double(entry.size))
    throw ZipError(QString("There is no room to unpack %1 of %2").arg(entry.name, archive_), QFileInfo(path).path());
  WholeFile file(path);
  if (!file.open(QIODevice::WriteOnly)) throw ZipError("The file can't be written", path);
  const Stage stage{progress, 0, 100, entry.size};
  read(entry, [&](const QByteArray& block) {
    file.write(block);
    stage.reach(file.pos());
  });
  // Reached only after read() has accepted the whole entry; an exception on the way leaves the
  // file uncommitted.
  if (!file.commit()) throw ZipError("The file can't be written; the disk may be full", path);
  return true;
} catch (const Ended&) {
  return false;
}

QByteArray unzipFirst(const QString& archive, qint64 longest) {
  ZipReader zip(archive);
  if (zip.entries().empty()) throw ZipError("The archive is empty", archive);
  // The stated size is enough to go by, as read() takes no more than that from an entry.
  if (zip.entries().front().size > longest) throw ZipError("The file in the archive is too long", archive);
  QByteArray content;
  zip.read(zip.entries().front(), [&](const QByteArray& block) { content += block; });
  return content;
}
