/*
 * Keeps a log in a file of fixed slots used in a circle. LogMessage writes a stamped message into
 * the next slot, then the header that counts it, and then syncs the file. Opening starts by
 * closing what was open, and a failed opening ends in drop, which leaves no file and a header of
 * zeros. Close first writes the text copy, if one is named and there are messages.
 */
#include "logstore/TLogger.h"

#include <unistd.h>

#include <QDataStream>
#include <QDateTime>
#include <QLocale>
#include <QRegularExpression>

namespace {

constexpr qint64 kHeaderSize = 16;

// The long form of a time is the one with seconds, but it also names the zone.
QString timeFormat(const QLocale& locale) {
  // Quoted text is matched first and put back, so a t inside it survives; a zone outside quotes
  // goes with its brackets. "h:mm:ss AP t" becomes "h:mm:ss AP".
  static const QRegularExpression quotedOrZone(R"(('[^']*')|[(\[]?t+[)\]]?)");
  return locale.timeFormat(QLocale::LongFormat).replace(quotedOrZone, R"(\1)").simplified();
}

QByteArray timeStamp() {
  const QLocale locale;
  const QDateTime now = QDateTime::currentDateTime();
  QString stamp = locale.toString(now.date(), QLocale::ShortFormat);
  if (now.time() != QTime(0, 0)) stamp += ' ' + locale.toString(now.time(), timeFormat(locale));
  return stamp.toLocal8Bit();
}

}  // namespace

bool TLogger::OpenForWriting(const QString& file, int maxLines, int lineLength, const QString& textFile) {
  // Comes before textFile_ changes, because the closing still writes the copy of the old log under
  // the old name.
  Close();
  textFile_ = textFile;
  if (maxLines < 1 || lineLength < 1 || file.isEmpty()) return false;
  header_ = {.MaxLines = maxLines, .LineLength = lineLength};
  file_.setFileName(file);
  if (!file_.open(QFile::ReadWrite | QFile::Truncate | QFile::Unbuffered) || !writeHeader() || !Flush()) drop();
  return file_.isOpen();
}

bool TLogger::OpenForReading(const QString& file) {
  Close();
  if (file.isEmpty()) return false;
  file_.setFileName(file);
  if (!file_.open(QFile::ReadOnly | QFile::Unbuffered) || !readHeader()) drop();
  return file_.isOpen();
}

void TLogger::Close() {
  if (header_.Count > 0 && !textFile_.isEmpty()) writeTextCopy();
  drop();
}

void TLogger::drop() {
  file_.close();
  header_ = {};
}

void TLogger::LogMessage(const QByteArray& message) {
  if (!file_.isWritable()) return;
  // Exactly one slot long: a longer message is cut and a shorter one filled with zeros, so nothing
  // of an older message is left behind.
  const QByteArray slot = (timeStamp() + " - " + message).leftJustified(header_.LineLength, '\0', true);
  // On a full disk the header must not count a slot that isn't there.
  if (!file_.seek(offsetOf(header_.NextIndex)) || file_.write(slot) != slot.size()) return;
  if (header_.Count < header_.MaxLines) ++header_.Count;
  // With 3 slots, the fourth message goes to slot 0; Count stays 3 and NextIndex becomes 1.
  header_.NextIndex = (header_.NextIndex + 1) % header_.MaxLines;
  writeHeader();
  Flush();
}

// The index counts slots as they lie in the file, not by age: once the log has gone round, slot 0
// need not be the oldest. When a check fails the buffer is left untouched.
void TLogger::ReadLine(int index, char* buffer, int length) {
  if (file_.isOpen() && index >= 0 && buffer && length > 0 && file_.seek(offsetOf(index))) file_.read(buffer, length);
}

bool TLogger::Flush() {
  return file_.isOpen() && ::fsync(file_.handle()) == 0;
}

qint64 TLogger::offsetOf(int slot) const {
  return kHeaderSize + qint64(slot) * header_.LineLength;
}

// Reads straight into header_, so values that fail the checks stay there until the caller drops
// them. The range of nextIndex also rules out a maxLines of 0, and the last check wants the file
// to hold every slot that is counted.
bool TLogger::readHeader() {
  auto& [maxLines, count, lineLength, nextIndex] = header_;
  QDataStream stream(&file_);
  stream.setByteOrder(QDataStream::LittleEndian);
  stream >> maxLines >> count >> lineLength >> nextIndex;
  return stream.status() == QDataStream::Ok && lineLength >= 1 && count >= 0 && count <= maxLines && nextIndex >= 0 &&
         nextIndex < maxLines && offsetOf(count) <= file_.size();
}

bool TLogger::writeHeader() {
  QByteArray bytes;
  QDataStream stream(&bytes, QIODevice::WriteOnly);
  stream.setByteOrder(QDataStream::LittleEndian);
  stream << header_.MaxLines << header_.Count << header_.LineLength << header_.NextIndex;
  return file_.seek(0) && file_.write(bytes) == kHeaderSize;
}

void TLogger::writeTextCopy() {
  QFile text(textFile_);
  if (!text.open(QFile::WriteOnly) || !file_.seek(kHeaderSize)) return;
  for (int slot = 0; slot < header_.Count; ++slot) {
    // A full slot has no zero of its own; the byte array supplies one after its data.
    text.write(file_.read(header_.LineLength).constData());  // up to its first zero
    text.write("\r\n");
  }
}
