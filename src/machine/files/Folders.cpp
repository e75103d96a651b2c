#include "machine/files/Folders.h"

#include <QDir>
#include <QLockFile>
#include <QMap>
#include <QStandardPaths>
#include <QTemporaryDir>
#include <atomic>
#include <filesystem>

#include "machine/Settings.h"
#include "machine/TRegistryKey.h"
#include "machine/files/UnnamedFile.h"

namespace {

const QString kLock = "in-use.lock";

QDir temporaryFolders() {
  const QDir folder(QStandardPaths::writableLocation(QStandardPaths::GenericCacheLocation) + "/Morva");
  folder.mkpath(".");
  return folder;
}

FileError noTemporaryFolder() {
  return {"A temporary folder can't be made; the disk may be full", temporaryFolders().path()};
}

// This program's folder. The lock in it tells others that somebody still uses it.
struct OwnFolder {
  QTemporaryDir folder{temporaryFolders().filePath("tmp-XXXXXX")};
  QLockFile lock{folder.filePath(kLock)};
  std::atomic<int> passed = 0;  // long jobs ask too

  OwnFolder() {
    if (!folder.isValid() || !lock.tryLock()) throw noTemporaryFolder();
  }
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

// Files come from computers that don't tell letter cases apart. The very name goes first.
QString inAnyCase(const QDir& folder, const QString& name) {
  if (!folder.exists("./" + name))
    for (const QString& entry : folder.entryList(QDir::AllEntries | QDir::Hidden, QDir::Name))
      if (entry.compare(name, Qt::CaseInsensitive) == 0) return folder.absolutePath() + '/' + entry;
  return folder.absolutePath() + '/' + name;
}

}  // namespace

QString dataFolder(DataFolder folder) {
  static const QMap<DataFolder, QString> names{{DataFolder::Images, "Images"},
                                               {DataFolder::InputHelp, "InputHelp"},
                                               {DataFolder::CardFormat, "CardFormat"},
                                               {DataFolder::Cards, "Cards"}};
  const QDir data(Settings().text(kSystemKey, "DatabasePath"));
  const QString path = folder == DataFolder::Itself ? data.absolutePath() : inAnyCase(data, names[folder]);
  QDir().mkpath(path);
  return path;
}

QString dataFile(DataFolder folder, const QString& name) {
  const QString last = QString(name).replace('\\', '/').section('/', -1);
  if (last.isEmpty() || last == "." || last == "..") return {};
  return inAnyCase(dataFolder(folder), last);
}

QString inputHelpFile(const QString& name) {
  if (name.startsWith('/') && QFileInfo(name).isFile()) return name;
  const QFileInfo file(dataFile(DataFolder::InputHelp, name));
  if (file.filePath().isEmpty() || file.isFile() || !file.suffix().isEmpty()) return file.filePath();
  return inputHelpFile(name + ".txt");
}

// Callers remove the folder with all that is in it, and an empty path would be the current folder.
QString GetFreeTempDir() {
  static OwnFolder own;  // tried anew after a failure
  const QDir folder(own.folder.filePath(QString::number(++own.passed)));
  if (!folder.mkpath(".")) throw noTemporaryFolder();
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

double GetDiskFreeBytes(const QString& folder) {
  return size(disk(folder).available);
}

double GetDiskSizeBytes(const QString& folder) {
  return size(disk(folder).capacity);
}

double DiskPercentToBytes(const QString& folder, double percent) {
  return GetDiskSizeBytes(folder) * percent / 100;
}
