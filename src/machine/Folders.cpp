#include "machine/Folders.h"

#include <QDir>
#include <QLockFile>
#include <QStandardPaths>
#include <QTemporaryDir>
#include <filesystem>

#include "machine/DatabaseAliases.h"
#include "machine/TRegistryKey.h"

namespace {

const QString kLock = "in-use.lock";

QDir temporaryFolders() {
  const QDir folder(QStandardPaths::writableLocation(QStandardPaths::GenericCacheLocation) + "/Morva");
  folder.mkpath(".");
  return folder;
}

// This program's folder. The lock in it tells others that somebody still uses it.
struct OwnFolder {
  QTemporaryDir folder{temporaryFolders().filePath("tmp-XXXXXX")};
  QLockFile lock{folder.filePath(kLock)};
  int passed = 0;

  OwnFolder() { lock.lock(); }
  ~OwnFolder() { lock.unlock(); }
};

std::filesystem::space_info disk(const QString& folder) {
  std::error_code unknown;
  return std::filesystem::space(folder.toStdString(), unknown);
}

// The library tells an unknown size as the largest number.
double size(std::uintmax_t bytes) {
  return bytes == std::uintmax_t(-1) ? -1 : double(bytes);
}

}  // namespace

QString GetFreeTempDir() {
  static OwnFolder own;
  const QDir folder(own.folder.filePath(QString::number(++own.passed)));
  folder.mkpath(".");
  return folder.path();
}

void RemoveLockFiles() {
  for (const QFileInfo& folder : temporaryFolders().entryInfoList({"tmp-*"}, QDir::Dirs)) {
    QLockFile lock(QDir(folder.filePath()).filePath(kLock));
    lock.setStaleLockTime(0);  // held by a running program, however long
    if (!lock.tryLock()) continue;
    lock.unlock();
    QDir(folder.filePath()).removeRecursively();
  }
}

QString GetAliasPath(const QString& alias) {
  const auto database = findAlias(alias);
  return database && database->isEmbedded() ? QFileInfo(database->database).absolutePath() : QString();
}

double GetDiskFreeBytes(const QString& folder) {
  return size(disk(folder).available);
}

double GetDiskSizeBytes(const QString& folder) {
  return size(disk(folder).capacity);
}

double DiskPercentToBytes(const QString& folder, double percent) {
  return GetDiskSizeBytes(folder) * percent / 100;
}
