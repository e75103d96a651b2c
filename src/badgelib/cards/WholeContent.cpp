/*
 * Checks that a path is an ordinary file within the size limit before reading it in one go, and
 * turns a failure on the way into a CardError.
 */
#include "badgelib/cards/WholeContent.h"

#include <QFile>

QByteArray wholeContent(const QString& path, qint64 mostBytes) {
  if (!QFileInfo(path).isFile()) throw CardError("There is no file " + path);  // a pipe would never end
  QFile file(path);
  if (file.size() > mostBytes) throw CardError(QString("The file is larger than %1 MB.").arg(mostBytes >> 20));
  const QByteArray content = file.open(QFile::ReadOnly) ? file.read(file.size()) : QByteArray();
  // A failed open sets error() as well, so the empty array above can't pass for an empty file.
  if (file.error() != QFile::NoError) throw CardError(path + ": " + file.errorString());
  return content;
}
