/*
 * Writes a file under a temporary name, proves that the disk holds it, and only then renames it.
 * write() and copy() keep a running size and CRC-32, finish() syncs the file and compares what it
 * reads back with both, and name() puts it in place. The calls must come in that order;
 * copyToDisk() and writeToDisk() run the whole chain. A step that fails throws FileError, and the
 * destructor then removes the unnamed file.
 */
#include "machine/files/UnnamedFile.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>
#include <zlib.h>

#include <QDir>
#include <QLocale>
#include <QScopeGuard>
#include <QUuid>
#include <optional>

#include "machine/files/Folders.h"
#include "machine/files/WriteBehind.h"

namespace {

constexpr qint64 kCopiedAtOnce = 1 << 20;
// 16 MiB. Above this copy() has a WriteBehind push the data out as it goes.
constexpr qint64 kLarge = 16 * kCopiedAtOnce;
const QString kUnfinished = "unfinished-";

// An empty view may hold a null pointer, for which zlib returns its starting value 0; the sum so
// far would be lost.
quint32 added(quint32 checksum, QByteArrayView bytes) {
  return bytes.isEmpty() ? checksum
                         : quint32(crc32_z(checksum, reinterpret_cast<const Bytef*>(bytes.data()), bytes.size()));
}

// What killed programs have left. No file that is still being written goes untouched for a day.
void removeAbandoned(const QString& folder) {
  // The pattern below must match the names that the constructor makes: the prefix and twelve
  // hexadecimal digits.
  const QDateTime yesterday = QDateTime::currentDateTime().addDays(-1);
  for (const QFileInfo& file :
       QDir(folder).entryInfoList({kUnfinished + QString("[0-9a-f]").repeated(12)}, QDir::Files))
    if (file.lastModified() < yesterday) QFile::remove(file.filePath());
}

}  // namespace

bool putOnDisk(const QString& name) {
  const int file = ::open(qPrintable(name), O_RDONLY | O_CLOEXEC);
  if (file < 0) return false;
  const auto close = qScopeGuard([file] { ::close(file); });
  return ::fsync(file) == 0;
}

void giveAccessOf(const QString& model, const QString& file) {
  struct stat old {};
  if (::stat(qPrintable(model), &old) != 0) return;
  // Giving a file to another owner takes privileges, so the second try sets the group alone; uid
  // -1 leaves the owner. If that fails too, a mode of 0664 becomes 0644: the group gets the 4 that
  // everybody had.
  const bool hasGroup =
      ::chown(qPrintable(file), old.st_uid, old.st_gid) == 0 || ::chown(qPrintable(file), uid_t(-1), old.st_gid) == 0;
  // Another group gets no more than everybody had. Some disks know no modes.
  ::chmod(qPrintable(file), hasGroup ? old.st_mode & 0777 : (old.st_mode & 0707) | (old.st_mode & 07) << 3);
}

UnnamedFile::UnnamedFile(const QString& folder, const QString& accessOf)
    : folder_(folder), file_(folder + '/' + kUnfinished + QUuid::createUuid().toString(QUuid::Id128).left(12)) {
  removeAbandoned(folder);
  // NewOnly refuses a name that exists already instead of emptying that file. ReadWrite lets
  // finish() read back through the same handle.
  if (!file_.open(QIODevice::ReadWrite | QIODevice::NewOnly | QIODevice::Unbuffered,
                  QFile::ReadOwner | QFile::WriteOwner | QFile::ReadGroup | QFile::WriteGroup))
    fail(file_.errorString());
  giveAccessOf(accessOf, file_.fileName());
}

UnnamedFile::~UnnamedFile() {
  if (named_.isEmpty()) file_.remove();
}

void UnnamedFile::fail(const QString& reason) const {
  throw FileError("A file can't be written in " + folder_, reason);
}

void UnnamedFile::write(QByteArrayView bytes) {
  // A disk that fills up can take part of the bytes without an error being set, so the reason is
  // supplied here.
  if (file_.write(bytes.data(), bytes.size()) != bytes.size())
    fail(file_.error() == QFile::NoError ? qt_error_string(ENOSPC) : file_.errorString());
  size_ += bytes.size();
  checksum_ = added(checksum_, bytes);
}

void UnnamedFile::copy(QIODevice& source, qint64 count, const Meanwhile& meanwhile) {
  std::optional<WriteBehind> writeBehind;
  // Its destructor waits for its thread, so copy() doesn't return or throw before that has ended.
  if (count > kLarge) writeBehind.emplace(file_.fileName());
  while (count > 0) {
    const QByteArray block = source.read(std::min(count, kCopiedAtOnce));
    // The source ended before count bytes or can't be read. Going on would loop forever, as count
    // no longer shrinks.
    if (block.isEmpty()) fail(source.errorString());
    write(block);
    count -= block.size();
    meanwhile();
  }
}

void UnnamedFile::finish(const Meanwhile& meanwhile) {
  if (::fsync(file_.handle()) != 0) fail(qt_error_string(errno));
  ::posix_fadvise(file_.handle(), 0, 0, POSIX_FADV_DONTNEED);  // the disk is to answer, not the memory
  file_.seek(0);
  quint32 checksum = 0;
  for (QByteArray block; !(block = file_.read(kCopiedAtOnce)).isEmpty(); meanwhile()) checksum = added(checksum, block);
  // A failed read also ends the loop above, but then the position falls short of size_.
  if (file_.pos() != size_ || checksum != checksum_) fail("it doesn't read back as it was written");
  file_.close();
}

void UnnamedFile::name(const QString& name) {
  const QString path = folder_ + '/' + name;
  if (::rename(qPrintable(file_.fileName()), qPrintable(path)) != 0) fail(name + ": " + qt_error_string(errno));
  // Set right after the rename: if syncing the folder below throws, the destructor must not look
  // for the old name.
  named_ = path;
  written_ = QFileInfo(path).lastModified();
  if (!putOnDisk(folder_) && errno != EINVAL) fail(qt_error_string(errno));  // not every disk can do it for folders
}

void UnnamedFile::withdraw() {
  const QFileInfo file(named_);
  if (file.isFile() && file.size() == size_ && file.lastModified() == written_) QFile::remove(named_);
}

void copyToDisk(const QString& from, const QString& to, const QString& accessOf) {
  QFile source(from);
  if (!source.open(QIODevice::ReadOnly)) throw FileError("The file can't be read", from);
  // Made in the target's own folder, because a rename can't cross from one file system to another.
  UnnamedFile file(QFileInfo(to).path(), accessOf);
  file.copy(source, source.size(), [] {});
  file.finish([] {});
  file.name(QFileInfo(to).fileName());
}

void writeToDisk(const QString& path, QByteArrayView bytes, const QString& accessOf) {
  UnnamedFile file(QFileInfo(path).path(), accessOf);
  if (!bytes.isEmpty()) file.write(bytes);
  file.finish([] {});
  file.name(QFileInfo(path).fileName());
}

QByteArray readFile(const QString& path) {
  QFile file(path);
  const QByteArray content = file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
  // An empty file and a failed read both give no bytes; only error() tells them apart.
  if (file.error() != QFile::NoError) throw FileError(path + " can't be read", file.errorString());
  return content;
}

void requireRoom(const QString& folder, qint64 bytes) {
  const auto text = [](qint64 size) { return QLocale::c().formattedDataSize(size, 1, QLocale::DataSizeSIFormat); };
  // A negative size means that the room is unknown, and then the work may go ahead.
  if (const double room = GetDiskFreeBytes(folder); room >= 0 && room < double(bytes))
    throw FileError(QString("There is no room in %1: %2 are needed, and %3 are free.")
                        .arg(folder, text(bytes), text(qint64(room))));
}
