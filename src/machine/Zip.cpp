#include "machine/Zip.h"

#include <quazip/quazip.h>
#include <quazip/quazipfile.h>

#include <QDir>
#include <QSaveFile>

namespace {

constexpr qint64 kBlock = 1 << 20;

ZipError failed(const QString& what, const QString& file) {
  return ZipError(QString("%1: %2").arg(what, QDir::toNativeSeparators(file)));
}

void open(QuaZip& zip) {
  if (!zip.open(QuaZip::mdUnzip)) throw failed("This is not a zip archive, or it is damaged", zip.getZipName());
}

// The entry that the archive stands on, block by block. Ends with an error unless it is whole and its checksum right.
void read(QuaZip& zip, const std::function<void(const QByteArray&)>& take) {
  QuaZipFile entry(&zip);
  bool whole = entry.open(QIODevice::ReadOnly);
  while (whole && !entry.atEnd()) {
    const QByteArray block = entry.read(kBlock);
    whole = !block.isEmpty();
    take(block);
  }
  if (whole) entry.close();
  if (!whole || entry.getZipError() != UNZ_OK) throw failed("The archive is damaged", zip.getZipName());
}

}  // namespace

bool zipFiles(const QString& archive, const QStringList& files, int level, const ZipProgress& progress) {
  qint64 total = 0, done = 0;
  for (const QString& file : files) total += QFileInfo(file).size();

  QSaveFile target(archive);
  if (!target.open(QIODevice::WriteOnly)) throw failed("The archive can't be written", archive);
  QuaZip zip(&target);
  zip.setAutoClose(false);
  zip.setZip64Enabled(true);
  zip.setUtf8Enabled(true);
  bool good = zip.open(QuaZip::mdCreate);
  for (const QString& name : files) {
    QFile file(name);
    if (!file.open(QIODevice::ReadOnly)) throw failed("The file can't be read", name);
    QuaZipFile entry(&zip);
    good = good && entry.open(QIODevice::WriteOnly, QuaZipNewInfo(QFileInfo(name).fileName(), name), nullptr, 0,
                              Z_DEFLATED, qBound(1, level, 9));
    while (good && !file.atEnd()) {
      const QByteArray block = file.read(kBlock);
      good = !block.isEmpty() && entry.write(block) == block.size();
      done += block.size();
      if (good && progress && !progress(int(done * 100 / qMax<qint64>(total, 1)))) return false;
    }
    entry.close();
    good = good && entry.getZipError() == ZIP_OK;
  }
  zip.close();
  if (!good || zip.getZipError() != ZIP_OK || !target.commit())
    throw failed("The archive can't be written; the disk may be full", archive);
  return true;
}

QStringList unzipFiles(const QString& archive, const QString& folder) {
  QuaZip zip(archive);
  open(zip);
  const QDir target(QDir(folder).absolutePath());
  QStringList files;
  for (bool more = zip.goToFirstFile(); more; more = zip.goToNextFile()) {
    const QString name = zip.getCurrentFileName().replace('\\', '/');
    const QString path = QDir::cleanPath(target.path() + '/' + name);
    if (!path.startsWith(target.path() + '/')) throw failed("The archive holds an entry that leads elsewhere", archive);
    if (name.endsWith('/')) continue;
    QDir().mkpath(QFileInfo(path).path());
    QSaveFile file(path);
    if (!file.open(QIODevice::WriteOnly)) throw failed("The file can't be written", path);
    read(zip, [&](const QByteArray& block) { file.write(block); });
    if (!file.commit()) throw failed("The file can't be written; the disk may be full", path);
    files += path;
  }
  return files;
}

QByteArray unzipFirst(const QString& archive, qint64 longest) {
  QuaZip zip(archive);
  open(zip);
  QByteArray content;
  if (!zip.goToFirstFile()) throw failed("The archive is empty", archive);
  read(zip, [&](const QByteArray& block) {
    content += block;
    if (content.size() > longest) throw failed("The file in the archive is too long", archive);
  });
  return content;
}
