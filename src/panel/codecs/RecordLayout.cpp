#include "panel/codecs/RecordLayout.h"

#include <QDate>
#include <cmath>
#include <stdexcept>

#include "base/PanelDigits.h"
#include "base/TypedTime.h"

namespace {

using Entry = RecordLayout::Entry;
using Reading = RecordLayout::Reading;

void writeNumber(const Entry& entry, const Row& row, ByteWriter& out) {
  const bool nothing = row.isNothing(entry.field);
  const qint64 value = row.integer(entry.field);
  const qint64 wire = nothing && entry.nothing   ? *entry.nothing
                      : value == 0 && entry.zero ? *entry.zero
                                                 : value + entry.offset;
  entry.cut ? out.low(wire, entry.width) : out.number(wire, entry.width);
}

void readNumber(const Entry& entry, ByteReader in, Row& row) {
  const quint32 wire = *in.number(entry.width);
  for (const auto& [special, reading] : entry.readings) {
    if (special != wire) continue;
    if (reading != Reading::Keep) row.set(entry.field, reading == Reading::Zero ? QVariant(0) : QVariant());
    return;
  }
  row.set(entry.field, int(wire) - entry.offset);
}

quint32 lowest(int bits) {
  return (quint32(1) << bits) - 1;
}

void writeBits(const Entry& entry, const Row& row, ByteWriter& out) {
  quint32 wire = 0;
  for (const BitPart& part : entry.parts) {
    const quint32 value = quint32(row.integer(part.field)) >> part.from;
    if (part.mustFit && value > lowest(part.width))
      throw RangeError(part.field.toStdString() + " does not fit its bits: " + std::to_string(value));
    const quint32 bits = part.onlyOne ? value == 1 : part.width == 0 ? value != 0 : value & lowest(part.width);
    wire |= bits << part.bit;
  }
  out.number(wire, entry.width);
}

void readBits(const Entry& entry, ByteReader in, Row& row) {
  const quint32 wire = *in.number(entry.width);
  for (const BitPart& part : entry.parts) {
    const int width = part.readWidth ? part.readWidth : std::max(part.width, 1);
    const quint32 value = wire >> part.bit & lowest(width);
    if (part.width == 0 && !part.onlyOne)
      row.set(part.field, value != 0);
    else
      row.set(part.field, int(quint32(row.integer(part.field)) | value << part.from));
  }
}

void writeSignMagnitude(const Entry& entry, const Row& row, ByteWriter& out) {
  const int value = row.integer(entry.field);
  if (std::abs(value) > 0x7FFF) throw RangeError(entry.field.toStdString() + " is too large");
  out.word(value < 0 ? 0x8000 - value : value);
}
void readSignMagnitude(const Entry& entry, ByteReader in, Row& row) {
  const int wire = *in.word();
  row.set(entry.field, wire & 0x8000 ? 0x8000 - wire : wire);
}

void writeMagnitudeThenSign(const Entry& entry, const Row& row, ByteWriter& out) {
  const int value = row.integer(entry.field);
  out.byte(std::abs(value)).byte(value < 0 ? 0x80 : 0);
}
void readMagnitudeThenSign(const Entry& entry, ByteReader in, Row& row) {
  const int magnitude = *in.byte();
  row.set(entry.field, *in.byte() == 0x80 ? -magnitude : magnitude);
}

void writePercent(const Entry& entry, const Row& row, ByteWriter& out) {
  out.byte(qint64(std::floor(row.value(entry.field).toDouble() * 255 / 100)));
}
void readPercent(const Entry& entry, ByteReader in, Row& row) {
  row.set(entry.field, int(std::lround(*in.byte() * 100 / 255.0)));
}

void writeText(const Entry& entry, const Row& row, ByteWriter& out) {
  out.bytes(panelText(row.text(entry.field), entry.characters).leftJustified(entry.width, '\0'));
}
void readText(const Entry& entry, ByteReader in, Row& row) {
  const QByteArrayView bytes = in.rest();
  const qsizetype end = bytes.indexOf('\0');
  row.set(entry.field, QString::fromLatin1(end < 0 ? bytes : bytes.first(end)));
}

void writeBlob(const Entry& entry, const Row& row, ByteWriter& out) {
  const QByteArray bytes = row.bytes(entry.field);
  out.bytes(entry.width ? bytes.left(entry.width).leftJustified(entry.width, '\0') : bytes);
}
void readBlob(const Entry& entry, ByteReader in, Row& row) {
  row.set(entry.field, in.rest().toByteArray());
}

constexpr int kDigitBytes = 5;

void writeDigits(const Entry& entry, const Row& row, ByteWriter& out, quint8 pair(QChar high, QChar low)) {
  const QString digits = row.text(entry.field).left(20);
  const QString ten = digits.left(2 * kDigitBytes).leftJustified(2 * kDigitBytes, '0');
  for (int i = 0; i < ten.size(); i += 2) out.byte(pair(ten[i + 1], ten[i]));
  if (entry.width > kDigitBytes) out.byte(digits.size());
}
void readDigits(const Entry& entry, ByteReader in, Row& row, QString digits(quint8 pair)) {
  QString text;
  for (int i = 0; i < kDigitBytes; ++i) text += digits(*in.byte());
  const int count = entry.width > kDigitBytes ? *in.byte() : 2 * kDigitBytes;
  row.set(entry.field, text.left(std::min(count, 15)));
}

void writePackedCode(const Entry& entry, const Row& row, ByteWriter& out) {
  writeDigits(entry, row, out, DigitsToBcd);
}
void readPackedCode(const Entry& entry, ByteReader in, Row& row) {
  readDigits(entry, in, row, NibblesToText);
}
void writeDialDigits(const Entry& entry, const Row& row, ByteWriter& out) {
  writeDigits(entry, row, out, [](QChar high, QChar low) { return DialTextToByte(high, low); });
}
void readDialDigits(const Entry& entry, ByteReader in, Row& row) {
  readDigits(entry, in, row, [](quint8 pair) { return DialByteToText(pair); });
}

void writeTime(const Entry& entry, const Row& row, ByteWriter& out) {
  const QTime time = row.time(entry.field);
  if (entry.endOfDay && time == kEndOfDay)
    out.byte(24).byte(0);
  else
    out.byte(time.isValid() ? time.hour() : 0).byte(time.isValid() ? time.minute() : 0);
}
void readTime(const Entry& entry, ByteReader in, Row& row) {
  const int hour = *in.byte(), minute = *in.byte();
  const QTime time = entry.endOfDay && hour == 24 && minute == 0 ? kEndOfDay : QTime(hour, minute);
  if (time.isValid())
    row.set(entry.field, time);
  else if (entry.mustBeValid)
    throw std::runtime_error(QString("'%1:%2' is not a valid time").arg(hour).arg(minute).toStdString());
}

void writeDate(const Entry& entry, const Row& row, ByteWriter& out) {
  const QDate own = row.date(entry.field);
  const QDate date = own.isValid() || entry.otherwise.isEmpty() ? own : row.date(entry.otherwise);
  if (date.isValid())
    out.byte(date.day()).byte(date.month()).byte(date.year() - (date.year() < 2000 ? 1900 : 2000));
  else
    out.zeros(3);
}
void readDate(const Entry& entry, ByteReader in, Row& row) {
  const int day = *in.byte(), month = *in.byte(), year = *in.byte();
  if (day == 0 || month == 0) {
    row.set(entry.field, row.value(entry.otherwise));
  } else if (const QDate date((year > 90 ? 1900 : 2000) + year, month, day); date.isValid()) {
    row.set(entry.field, date);
  } else if (entry.impossible.isValid()) {
    row.set(entry.field, entry.impossible);
  }
}

void writeAreaPair(const Entry&, const Row& row, ByteWriter& out) {
  const int number = row.integer("AREAV10");
  row.integer("AREAGROUPTYPE") == 0 ? out.byte(number).byte(0) : out.byte(0).byte(number);
}
void readAreaPair(const Entry& entry, ByteReader in, Row& row) {
  const int area = *in.byte(), group = *in.byte();
  const bool isGroup = entry.firstDecides ? area == 0 : group != 0;
  row.set("AREAGROUPTYPE", int(isGroup)).set("AREAV10", isGroup ? group : area);
}

}  // namespace

QByteArray panelText(const QString& text, int atMost) {
  return text.left(atMost).toLatin1();
}

RecordLayout::RecordLayout(std::initializer_list<RecordLayout> parts) {
  for (const RecordLayout& part : parts) entries_.insert(entries_.end(), part.entries_.begin(), part.entries_.end());
}

int RecordLayout::size(PanelModel model) const {
  int size = 0;
  for (const Entry& entry : entries_)
    if (entry.models.testFlag(model)) size += entry.width;
  return size;
}

QByteArray RecordLayout::encode(const Row& row, PanelModel model) const {
  ByteWriter out;
  for (const Entry& entry : entries_)
    if (entry.models.testFlag(model)) entry.write(entry, row, out);
  return out.data();
}

Row RecordLayout::decode(QByteArrayView bytes, PanelModel model, Row row) const {
  row.reserve(size_t(row.size()) + entries_.size());
  ByteReader in(bytes);
  bool isCut = false;
  for (const Entry& entry : entries_) {
    if (!entry.models.testFlag(model)) continue;
    const auto part = entry.width ? in.bytes(entry.width) : isCut ? std::nullopt : std::optional(in.rest());
    isCut |= !part;
    if (entry.writeOnly) continue;
    if (part) {
      entry.read(entry, ByteReader(*part), row);
      row.merge(entry.sets);
    } else {
      // Of a field in several parts the first ones may have come.
      for (const BitPart& missing : entry.parts) row.remove(missing.field);
      if (entry.missingIsNothing) row.setNothing(entry.field);
    }
  }
  return row;
}

RecordLayout RecordLayout::only(const QString& field) const {
  RecordLayout found;
  for (const Entry& entry : entries_)
    if (entry.field == field) found.entries_.push_back(entry);
  return found;
}

void RecordLayout::keepLongerTexts(Row& received, const Row& stored, PanelModel model) const {
  for (const Entry& entry : entries_) {
    if (!entry.models.testFlag(model) || !entry.characters || !received.has(entry.field)) continue;
    if (panelText(stored.text(entry.field), entry.characters) == received.text(entry.field).toLatin1())
      received.remove(entry.field);
  }
}

bool RecordLayout::hasTexts() const {
  return std::any_of(entries_.begin(), entries_.end(), [](const Entry& entry) { return entry.characters > 0; });
}

QStringList RecordLayout::eventFlags() const {
  QStringList fields;
  for (const Entry& entry : entries_)
    if (entry.isEventFlag) fields += entry.field;
  return fields;
}

RecordLayout& RecordLayout::on(PanelModelSet models) {
  return each([&](Entry& entry) { entry.models &= models; });
}
RecordLayout& RecordLayout::writeOnly() {
  return each([](Entry& entry) { entry.writeOnly = true; });
}
RecordLayout& RecordLayout::missingIsNothing() {
  return each([](Entry& entry) { entry.missingIsNothing = true; });
}
RecordLayout& RecordLayout::andSets(const QString& field, const QVariant& value) {
  return each([&](Entry& entry) { entry.sets.set(field, value); });
}

RecordLayout& RecordLayout::bytes(int width) {
  return each([=](Entry& entry) { entry.width = width; });
}
RecordLayout& RecordLayout::offset(int offset) {
  return each([=](Entry& entry) { entry.offset = offset; });
}
RecordLayout& RecordLayout::cut() {
  return each([](Entry& entry) { entry.cut = true; });
}
RecordLayout& RecordLayout::nothingAs(int wire) {
  return sendNothingAs(wire).readNothing(wire);
}
RecordLayout& RecordLayout::zeroAs(int wire) {
  return sendZeroAs(wire).readZero(wire);
}
RecordLayout& RecordLayout::sendNothingAs(int wire) {
  return each([=](Entry& entry) { entry.nothing = wire; });
}
RecordLayout& RecordLayout::sendZeroAs(int wire) {
  return each([=](Entry& entry) { entry.zero = wire; });
}
RecordLayout& RecordLayout::readNothing(int wire) {
  return each([=](Entry& entry) { entry.readings.emplace_back(wire, Reading::Nothing); });
}
RecordLayout& RecordLayout::readZero(int wire) {
  return each([=](Entry& entry) { entry.readings.emplace_back(wire, Reading::Zero); });
}
RecordLayout& RecordLayout::keepOn(int wire) {
  return each([=](Entry& entry) { entry.readings.emplace_back(wire, Reading::Keep); });
}

RecordLayout& RecordLayout::endOfDay() {
  return each([](Entry& entry) { entry.endOfDay = true; });
}
RecordLayout& RecordLayout::mustBeValid() {
  return each([](Entry& entry) { entry.mustBeValid = true; });
}
RecordLayout& RecordLayout::otherwise(const QString& field) {
  return each([&](Entry& entry) { entry.otherwise = field; });
}
RecordLayout& RecordLayout::impossibleAs(QDate date) {
  return each([=](Entry& entry) { entry.impossible = date; });
}
RecordLayout& RecordLayout::readAsDialDigits() {
  return each([](Entry& entry) { entry.read = readDialDigits; });
}
RecordLayout& RecordLayout::firstDecides() {
  return each([](Entry& entry) { entry.firstDecides = true; });
}

RecordLayout number(const QString& field) {
  return Entry{.field = field, .write = writeNumber, .read = readNumber};
}

RecordLayout eventFlag(const QString& field) {
  return Entry{.field = field, .write = writeNumber, .read = readNumber, .isEventFlag = true};
}

RecordLayout series(const QString& pattern, int first, int last) {
  RecordLayout layout;
  for (int i = first; i <= last; ++i) layout = {layout, number(pattern.arg(i))};
  return layout;
}

RecordLayout ipAddress(const QString& prefix) {
  return numbers(prefix + "IP3", prefix + "IP2", prefix + "IP1", prefix + "IP0");
}

RecordLayout bits(std::vector<BitPart> parts, int bytes) {
  return Entry{.width = bytes, .write = writeBits, .read = readBits, .parts = std::move(parts)};
}

RecordLayout yesOrNo(const QString& field) {
  return bits({{.field = field, .readWidth = 8}});
}

RecordLayout padding(int bytes) {
  return Entry{.width = bytes,
               .write = [](const Entry& entry, const Row&, ByteWriter& out) { out.zeros(entry.width); },
               .writeOnly = true};
}

RecordLayout signMagnitude(const QString& field) {
  return Entry{.field = field, .width = 2, .write = writeSignMagnitude, .read = readSignMagnitude};
}
RecordLayout magnitudeThenSign(const QString& field) {
  return Entry{.field = field, .width = 2, .write = writeMagnitudeThenSign, .read = readMagnitudeThenSign};
}
RecordLayout percent(const QString& field) {
  return Entry{.field = field, .write = writePercent, .read = readPercent};
}

RecordLayout text(const QString& field, int bytes) {
  return Entry{.field = field, .width = bytes, .write = writeText, .read = readText, .characters = bytes};
}
RecordLayout textToEnd(const QString& field, int atMost) {
  return Entry{.field = field, .width = 0, .write = writeText, .read = readText, .characters = atMost};
}
RecordLayout blob(const QString& field, int bytes) {
  return Entry{.field = field, .width = bytes, .write = writeBlob, .read = readBlob};
}

RecordLayout packedCode(const QString& field) {
  return Entry{.field = field, .width = kDigitBytes + 1, .write = writePackedCode, .read = readPackedCode};
}
RecordLayout dialDigits(const QString& field) {
  return Entry{.field = field, .width = kDigitBytes + 1, .write = writeDialDigits, .read = readDialDigits};
}

RecordLayout timeOfDay(const QString& field) {
  return Entry{.field = field, .width = 2, .write = writeTime, .read = readTime};
}
RecordLayout date(const QString& field) {
  return Entry{.field = field, .width = 3, .write = writeDate, .read = readDate};
}

RecordLayout areaPair() {
  return Entry{.width = 2, .write = writeAreaPair, .read = readAreaPair};
}

RecordLayout custom(int bytes, std::function<void(const Row&, ByteWriter&)> write,
                    std::function<void(ByteReader, Row&)> read) {
  return Entry{.width = bytes,
               .write = [write](const Entry&, const Row& row, ByteWriter& out) { write(row, out); },
               .read = [read](const Entry&, ByteReader in, Row& row) { read(in, row); }};
}
