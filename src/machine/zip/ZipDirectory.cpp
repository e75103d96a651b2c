/*
 * Reads and writes the records that end a zip archive: the directory of its entries and the
 * closing that tells where the directory lies. Reading starts from the back: summary() finds the
 * closing in the last volume, and read() then turns the directory's bytes into entries. Parts of
 * an entry that aren't interpreted stay raw bytes, so that record() can write them out again
 * unchanged. Input that ends too early or has a wrong signature throws Unreadable.
 */
#include "machine/zip/ZipDirectory.h"

#include "base/ByteReader.h"
#include "base/ByteWriter.h"

namespace {

constexpr quint32 kEntry = 0x02014B50, kEnd = 0x06054B50, kEnd64 = 0x06064B50, kLocator = 0x07064B50;
constexpr int kEndSize = 22, kEnd64Size = 56, kLocatorSize = 20;
constexpr int kZip64Field = 1, kZip64Version = 45;

// A number too large for its field is written as the largest, and stands in a Zip64 record.
constexpr qint64 kLargestWord = 0xFFFF, kLargestLong = 0xFFFFFFFF;

struct Reader : ByteReader {
  using ByteReader::ByteReader;

  QByteArrayView take(qsizetype count) {
    const auto part = bytes(count);
    if (!part) throw ZipDirectory::Unreadable();
    return *part;
  }
  qint64 integer(int width) {
    ByteReader part(take(width));
    // Eight bytes are read as two halves, the low one first: halves of 0 and 1 make 4294967296.
    // For a width up to 4 nothing is left for the second half, which counts as 0. Values from 2^63
    // on don't fit a qint64 and are refused.
    const quint64 low = *part.number(std::min(width, 4));
    const auto value = qint64(low | quint64(part.number(4).value_or(0)) << 32);
    if (value < 0) throw ZipDirectory::Unreadable();
    return value;
  }
  int volume(int width) {
    const qint64 number = integer(width);
    if (number > kLargestWord) throw ZipDirectory::Unreadable();
    return int(number);
  }
  void expect(quint32 signature) {
    if (integer(4) != signature) throw ZipDirectory::Unreadable();
  }
};

void readExtra(Reader in, ZipDirectory::Entry& entry) {
  // Each field starts with two bytes of kind and two of length, so a rest of fewer than four bytes
  // holds none and is dropped.
  while (in.left() >= 4) {
    const qint64 kind = in.integer(2);
    const QByteArrayView field = in.take(in.integer(2));
    // Other fields are kept as they came. The Zip64 field isn't, because record() makes a new one
    // from the numbers.
    if (kind != kZip64Field) {
      entry.extra += ByteWriter().word(kind).word(field.size()).bytes(field).data();
      continue;
    }
    Reader large(field);
    // The field holds only the numbers whose usual place has the largest value, in this fixed
    // order. If size and offset are marked but the packed size is 1000, the first eight bytes are
    // the size and the next eight the offset.
    for (qint64* value : {&entry.size, &entry.packedSize, &entry.place.offset})
      if (*value == kLargestLong) *value = large.integer(8);
    if (entry.place.volume == kLargestWord) entry.place.volume = large.volume(4);
  }
}

ZipDirectory::Entry readEntry(Reader& in) {
  ZipDirectory::Entry entry;
  in.expect(kEntry);
  // Versions, flags, method, time and checksum.
  entry.before = in.take(16).toByteArray();
  entry.packedSize = in.integer(4);
  entry.size = in.integer(4);
  const qint64 name = in.integer(2), extra = in.integer(2), comment = in.integer(2);
  entry.place.volume = in.volume(2);
  entry.attributes = in.take(6).toByteArray();
  entry.place.offset = in.integer(4);
  entry.name = in.take(name).toByteArray();
  // Must follow the plain numbers, since readExtra() replaces those among them that are marked as
  // too large.
  readExtra(Reader(in.take(extra)), entry);
  entry.comment = in.take(comment).toByteArray();
  return entry;
}

// Serves both end records, from behind their signature and versions. Width 2 is the plain one,
// with counts of 2 bytes and sizes of 4; width 4 is Zip64, with 8 for both. Volumes are numbered
// from 0, so the last number plus 1 is how many there are.
ZipDirectory::Summary readEnd(Reader in, int width) {
  ZipDirectory::Summary summary;
  summary.volumes = in.volume(width) + 1;
  summary.start.volume = in.volume(width);
  const int count = width == 2 ? 2 : 8;
  // The number of entries in the last volume alone, which isn't needed.
  in.take(count);
  summary.entries = in.integer(count);
  summary.size = in.integer(2 * width);
  summary.start.offset = in.integer(2 * width);
  return summary;
}

}  // namespace

QByteArray ZipDirectory::Entry::record() const {
  ByteWriter large, fields;
  for (const qint64 value : {size, packedSize, place.offset})
    if (value >= kLargestLong) large.low(value, 8);
  if (large.size() > 0) fields.word(kZip64Field).word(large.size()).bytes(large.data());
  fields.bytes(extra);

  ByteWriter out;
  out.number(kEntry, 4).bytes(before);
  out.number(std::min(packedSize, kLargestLong), 4).number(std::min(size, kLargestLong), 4);
  out.word(name.size()).word(fields.size()).word(comment.size());
  out.word(place.volume).bytes(attributes).number(std::min(place.offset, kLargestLong), 4);
  return out.bytes(name).bytes(fields.data()).bytes(comment).data();
}

QByteArray ZipDirectory::closing(Place start, qint64 size, Place end, qint64 entriesThere) const {
  const auto count = qint64(entries.size());
  ByteWriter out;
  // One number too large is enough for the Zip64 record, which then holds all of them in full; the
  // plain record still follows, with its values capped.
  if (count >= kLargestWord || size >= kLargestLong || start.offset >= kLargestLong) {
    // The record's stated size leaves out the signature and the size field itself, 4 + 8 bytes, so
    // it says 44.
    out.number(kEnd64, 4).low(kEnd64Size - 12, 8).word(kZip64Version).word(kZip64Version);
    out.number(end.volume, 4).number(start.volume, 4).low(entriesThere, 8).low(count, 8);
    out.low(size, 8).low(start.offset, 8);
    // Points back to the Zip64 record, which starts at the given end because it is written first.
    out.number(kLocator, 4).number(end.volume, 4).low(end.offset, 8).number(end.volume + 1, 4);
  }
  out.number(kEnd, 4).word(end.volume).word(start.volume);
  out.word(std::min(entriesThere, kLargestWord)).word(std::min(count, kLargestWord));
  out.number(std::min(size, kLargestLong), 4).number(std::min(start.offset, kLargestLong), 4);
  // The length of the archive's comment: there is none.
  return out.word(0).data();
}

ZipDirectory::Summary ZipDirectory::summary(QIODevice& lastVolume) {
  lastVolume.seek(std::max<qint64>(0, lastVolume.size() - kLargestWord - kLongestClosing));  // a comment may follow
  const QByteArray tail = lastVolume.readAll();
  // The search starts where a whole end record still fits. Shorter input is sorted out first, as a
  // negative start would count from the end of the tail.
  const qsizetype end = tail.size() < kEndSize ? -1 : tail.lastIndexOf("PK\5\6", tail.size() - kEndSize);
  if (end < 0) throw Unreadable();
  // The locator, if there is one, stands directly before the end record. Without its signature
  // there, the archive is a plain one.
  if (end >= kLocatorSize) {
    Reader locator(QByteArrayView(tail).sliced(end - kLocatorSize));
    if (locator.integer(4) == kLocator) {
      // Passes over the volume number: the offset is sought in this volume, and expect() refuses
      // anything but the record there.
      locator.take(4);
      lastVolume.seek(locator.integer(8));
      const QByteArray record = lastVolume.read(kEnd64Size);
      Reader in(record);
      in.expect(kEnd64);
      // The record's stated size and its two versions, 8 + 2 + 2 bytes.
      in.take(12);
      return readEnd(in, 4);
    }
  }
  return readEnd(Reader(QByteArrayView(tail).sliced(end + 4)), 2);
}

ZipDirectory ZipDirectory::read(QByteArrayView records, qint64 entries) {
  ZipDirectory directory;
  // The caller's count decides how many are read. Records that run out before that throw
  // Unreadable; bytes left over are ignored.
  for (Reader in(records); entries > 0; --entries) directory.entries.push_back(readEntry(in));
  return directory;
}
