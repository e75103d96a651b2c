#include "base/CardFormats.h"

#include <QStringList>
#include <bit>

namespace {

QString joined(int bits, const QList<quint64>& bytes) {
  QStringList parts{QString::number(bits)};
  for (const quint64 byte : bytes) parts += QString::number(byte & 0xFF);
  return parts.join('.');
}

// Parity over bits 0 to top.
quint64 Parity(quint64 value, int start, int top) {
  return (start + std::popcount(value & ((quint64(2) << top) - 1))) % 2;
}

// A card's bit stream: parity, site code, card number, parity. Raw card data has its last two bits first, as a byte of
// their own, then the whole bytes from the last to the first, all behind as many zeros as it takes to make six.
QString fromStream(int bits, quint64 leading, CardNumber number, quint64 trailing) {
  const quint64 site = number.site & ((1 << (bits - 18)) - 1), card = number.card & 0xFFFF;
  quint64 stream = leading << (bits - 1) | site << 17 | card << 1 | trailing;
  QList<quint64> bytes{stream & 3};
  for (stream >>= 2; bytes.size() < bits / 8 + 1; stream >>= 8) bytes += stream;
  while (bytes.size() < 6) bytes.prepend(0);
  return joined(bits, bytes);
}

template <int bits>
std::optional<CardNumber> readStream(const QList<quint8>& bytes) {
  quint64 stream = 0;
  for (int i = 5; i > 5 - bits / 8; --i) stream = stream << 8 | bytes[i];
  stream = stream << 2 | bytes[5 - bits / 8];
  return CardNumber{quint32(stream >> 17 & ((1 << (bits - 18)) - 1)), quint32(stream >> 1 & 0xFFFF)};
}

std::optional<CardNumber> read27(const QList<quint8>& bytes) {
  return CardNumber{quint32(bytes[0] << 16 | bytes[2] << 8 | bytes[3]),
                    quint32(bytes[1] << 16 | bytes[4] << 8 | bytes[5])};
}

}  // namespace

QString BuildRawCard26(CardNumber number) {
  const quint64 first = (number.site & 0xFF) << 4 | (number.card >> 12 & 0xF), last = number.card & 0xFFF;
  return fromStream(26, Parity(first, 0, 12), number, Parity(last, 1, 12));
}

QString BuildRawCard27(CardNumber number) {
  const auto [site, card] = number;
  return joined(27, {site >> 16, card >> 16, site >> 8, site, card >> 8, card});
}

// Bit 16 counts in both parities, though it isn't on the card.
QString BuildRawCard34(CardNumber number) {
  return fromStream(34, Parity(number.site, 1, 16), number, Parity(number.card, 1, 16));
}

std::span<const TKVZType> KVZFormats() {
  static const TKVZType formats[] = {
      {"0USRDEF", "User Defined", 1},
      {"27PELAR", "27Pelar", 2, BuildRawCard27, read27},
      {"26WIEG", "26 Bit Wiegand", 3, BuildRawCard26, readStream<26>},
      {"34HUGHS", "34 Bit Hughs", 4, BuildRawCard34, readStream<34>},
      {"35HUGHS", "35 Bit Hughs", 5},
      {"C_36BIT", "36 Bit", 8},
      {"26INDALA", "26 Bit Indala", 9},
      {"27INDALA", "27 Bit Indala", 10},
  };
  return formats;
}

const TKVZType* findKVZFormat(const QString& code) {
  for (const TKVZType& type : KVZFormats())
    if (type.Code.compare(code, Qt::CaseInsensitive) == 0) return &type;
  return nullptr;
}

QString SetKVZFormat(const QString& format, CardNumber number) {
  const auto type = findKVZFormat(format);
  return type && type->build ? type->build(number) : QString();
}

std::optional<CardNumber> GetKVZFormat(const QString& format, const QString& rawCardData) {
  const auto type = findKVZFormat(format);
  const QStringList parts = rawCardData.split('.');
  if (!type || !type->read || parts.size() != 7) return std::nullopt;
  QList<quint8> bytes;
  for (const QString& part : parts.sliced(1)) bytes += quint8(part.toUInt());
  // Written anew it must be the same: that checks length, parity and form at once.
  const auto number = type->read(bytes);
  return number && type->build(*number) == rawCardData ? number : std::nullopt;
}
