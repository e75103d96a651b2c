#pragma once

#include <QStringList>
#include <functional>
#include <limits>
#include <memory>
#include <vector>

#include "machine/files/UnnamedFile.h"

class QuaZip;

// Zip archives, whole or split into the volumes NAME.z01, NAME.z02 ... and last NAME.zip.

using ZipError = FileError;

// Called with the share done, from 0 to 100; false, or an exception, ends the work, and what is half written goes.
using ZipProgress = std::function<bool(int percent)>;

struct ZipVolume {
  QString folder;
  qint64 size = std::numeric_limits<qint64>::max();  // at most, in bytes
};

// Where an archive goes.
struct ZipTarget {
  static constexpr qint64 kSmallestVolume = 64 * 1024;

  QString name;                                 // "NAME.zip"
  std::function<ZipVolume(int number)> volume;  // asked from 1 on, for as many as it takes; may throw
  // Each volume has its name before the next is asked for, since its disk may be taken out. Otherwise all lie in one
  // folder, and get their names together at the end.
  bool changesDisks = false;
  QString accessOf = {};  // see UnnamedFile
};

struct ZipSource {
  QString file;
  QString entry = {};  // empty: the file's bare name
};

// The level is 1 (fast) to 9 (small). What fits the first volume is a plain archive. It is packed in a temporary
// folder, tested, and gets its name only when it was read back; only then does an older archive of the name go, with
// its volumes. False when the progress has ended it.
bool zipFiles(const ZipTarget& target, const std::vector<ZipSource>& files, int level,
              const ZipProgress& progress = {});
bool zipFiles(const QString& archive, const QStringList& files, int level = 6, const ZipProgress& progress = {});

// The files that writing this archive, from the volume of that number on, would replace or remove.
QStringList zipVolumes(const QString& archive, int first = 1);

// An archive from outside. Its volumes lie side by side, and any of them opens it; a missing one is named.
class ZipReader {
 public:
  struct Entry {
    QString name;  // as the archive has it: it may be any path
    qint64 size = 0;
    bool isFile = true;  // no folder, no link
    int index = 0;
  };

  explicit ZipReader(const QString& archive);
  ~ZipReader();

  const std::vector<Entry>& entries() const { return entries_; }

  // Block by block. Ends with an error as soon as the entry outgrows its size, and unless its checksum is right.
  void read(const Entry& entry, const std::function<void(const QByteArray&)>& take);

  // Refused when the disk has no room for it. False when the progress has ended it.
  bool unpack(const Entry& entry, const QString& file, const ZipProgress& progress = {});

 private:
  const QString archive_;
  std::unique_ptr<QIODevice> bytes_;
  std::unique_ptr<QuaZip> zip_;
  std::vector<Entry> entries_;
  int current_ = std::numeric_limits<int>::max();
};

// The first file of an archive, no longer than given.
QByteArray unzipFirst(const QString& archive, qint64 longest);
