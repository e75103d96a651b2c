#pragma once

#include <QString>
#include <optional>
#include <span>

// What is printed on a card: its site code and its number.
struct CardNumber {
  quint32 site = 0, card = 0;
  bool operator==(const CardNumber&) const = default;
};

// Raw card data is what a reader sees of a card, as a text: the number of bits, then six bytes, all separated by
// points. Two cards are the same exactly when their texts are equal.
QString BuildRawCard26(CardNumber number);
QString BuildRawCard27(CardNumber number);
QString BuildRawCard34(CardNumber number);

// One format that panels read cards in. Only some have a layout known here.
struct TKVZType {
  QString Code;  // as panels' records hold it in KVZFORMAT
  QString Name;  // as the operator sees it
  int Reader;    // as doors' records hold it in CARDFORMAT
  QString (*build)(CardNumber) = nullptr;
  std::optional<CardNumber> (*read)(const QList<quint8>& bytes) = nullptr;
};
std::span<const TKVZType> KVZFormats();
const TKVZType* findKVZFormat(const QString& code);  // in any case of letters; null: it is unknown

// The raw card data of a card; empty when the format has no layout.
QString SetKVZFormat(const QString& format, CardNumber number);
// What raw card data says in a format; nothing when it isn't a card of that format.
std::optional<CardNumber> GetKVZFormat(const QString& format, const QString& rawCardData);
