#include "machine/devices/TFileHandling.h"

namespace {

// The characters behind a marker in the header; empty without it.
QString told(const QByteArray& image, const char* marker, int length) {
  const QByteArray header = image.left(100);
  const qsizetype at = header.indexOf(marker);
  return at < 0 ? QString() : QString::fromLatin1(header.mid(at + qstrlen(marker), length));
}

}  // namespace

TFileHandling::TFileHandling(const QString& fileName, const QByteArray& image)
    : FileName(fileName), Data(image), VersionText(told(image, "ver=", 12)), BoardCode(told(image, "pcb=", 7)) {}

QByteArrayView TFileHandling::Next(qsizetype count) {
  const auto block = QByteArrayView(Data).sliced(at_, qBound<qsizetype>(0, count, Data.size() - at_));
  at_ += block.size();
  return block;
}
