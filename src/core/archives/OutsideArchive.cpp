/*
 * Indexes the files of a zip by exact and by case-folded name when it is opened, and answers
 * lookups from these two hashes. Their pointers lead into the reader's own list, so an entry is
 * usable only while this object lives.
 */
#include "core/archives/OutsideArchive.h"

#include <QRegularExpression>

namespace {

constexpr qint64 kLongestDescription = 64 * 1024;

}  // namespace

OutsideArchive::OutsideArchive(const QString& path) : path_(path), zip_(path) {
  for (const Entry& entry : zip_.entries()) {
    if (!entry.isFile) continue;
    byName_.insert(entry.name, &entry);
    byFoldedName_.insert(entry.name.toCaseFolded(), &entry);
  }
}

// Every name is tried exactly before letter case is ignored, so an exact second name beats a
// folded first one.
const OutsideArchive::Entry* OutsideArchive::find(const QStringList& names) const {
  for (const QString& name : names)
    if (const Entry* entry = byName_.value(name)) return entry;
  for (const QString& name : names)
    if (const Entry* entry = byFoldedName_.value(name.toCaseFolded())) return entry;
  return nullptr;
}

std::optional<QStringList> OutsideArchive::lines(const QString& name) {
  const Entry* entry = find(name);
  if (!entry) return std::nullopt;
  // Checked before reading, as the whole text is held in memory.
  if (entry->size > kLongestDescription) throw FileError(name + " in the archive is too long", path_);
  QByteArray text;
  zip_.read(*entry, [&](const QByteArray& block) { text += block; });
  QStringList lines = QString::fromUtf8(text).split(QRegularExpression("\r?\n"));
  // The line break at the end leaves an empty last piece.
  if (lines.last().isEmpty()) lines.removeLast();
  return lines;
}

qint64 OutsideArchive::unpackedSize() const {
  qint64 size = 0;
  // Stops at the largest qint64 instead of overflowing.
  for (const Entry* entry : byName_) size += std::min(entry->size, std::numeric_limits<qint64>::max() - size);
  return size;
}

void OutsideArchive::unpack(const Entry& entry, const QString& file, LongJob::Worker& worker) {
  zip_.unpack(entry, file, [&](int percent) {
    worker.report(percent, 100);
    worker.stopIfCancelled();
    return true;
  });
}
