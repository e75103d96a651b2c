/*
 * Turns typed site codes, card numbers or raw data into the three card fields of a row, and
 * compares such rows. Numbers are first encoded in the panel's format and then take the same way
 * as raw data, so both kinds of input meet the same checks. Input that a panel can't take ends in
 * a UserRefusal with the panel's number and the field at fault.
 */
#include "core/users/Cards.h"

#include <QRegularExpression>

#include "core/records/UserRefusal.h"

namespace {

constexpr int kRawNumbers = 7;
const QString kZeros = "0.0.0.0.0.0.0";  // what panels hold for no card

Row noCard() {
  return {{"RAWCARDDATA", {}}, {"SITECODE", {}}, {"CARDNO", {}}};
}

[[noreturn]] void refuse(const Row& panel, const QString& why, const char* field = "RAWCARDDATA") {
  const int number = panel.integer("DROVANTEERNO");
  throw UserRefusal(QString("Drovanteer %1: %2").arg(number).arg(why), number, field);
}

// The number in the format's code; 0: any.
int bitCount(const QString& format) {
  // The first run of digits counts: "A26B4" gives 26. Without digits the captured text is empty
  // and gives 0.
  static const QRegularExpression digits("[0-9]+");
  return digits.match(format).captured().toInt();
}

int bitCountOfCard(const QString& raw) {
  return raw.section('.', 0, 0).toInt();
}

// Nothing for an empty text, for letters or for more than 32 bits hold.
std::optional<quint32> numberIn(const QString& text) {
  bool isNumber = false;
  const quint32 number = text.toUInt(&isNumber);
  return isNumber ? std::optional(number) : std::nullopt;
}

// Without leading zeros, since cards are compared as texts.
QString plainRawData(const Row& panel, const QString& typed) {
  QStringList numbers = typed.split('.');
  // Changes the parts in place: "026.1.02.3.4.5.6" becomes "26.1.2.3.4.5.6". Even an empty text
  // splits into one part, so the count is always checked.
  for (QString& text : numbers) {
    const auto number = numberIn(text);
    if (!number || *number > 255 || numbers.size() != kRawNumbers)
      refuse(panel, "Raw card data is seven numbers from 0 to 255, with points between them.");
    text = QString::number(*number);
  }
  return numbers.join('.');
}

}  // namespace

Row cardOfNumbers(const Row& panel, const QString& siteCode, const QString& cardNumber) {
  if (siteCode.isEmpty() && cardNumber.isEmpty()) return noCard();
  if (!takesNumbers(panel)) refuse(panel, "Its card format takes raw card data only.");
  const auto numbers = numbersOf({{"SITECODE", siteCode}, {"CARDNO", cardNumber}});
  if (!numbers)
    refuse(panel, "A card needs both a site code and a card number.", siteCode.isEmpty() ? "SITECODE" : "CARDNO");
  const QString format = panel.text("KVZFORMAT"), raw = SetKVZFormat(format, *numbers);
  // Decoding must give back what was encoded; otherwise the card would be stored with numbers
  // other than those typed.
  if (GetKVZFormat(format, raw) != numbers)
    refuse(panel, QString("Site code %1 and card number %2 don't fit its card format.").arg(siteCode, cardNumber),
           "CARDNO");
  return cardOfRawData(panel, raw);
}

Row cardOfRawData(const Row& panel, const QString& typed) {
  // Nothing typed and seven zeros both mean no card, also when typed as "000.0.0.0.0.0.0", since
  // the comparison comes after the zeros are stripped.
  const QString raw = typed.isEmpty() ? kZeros : plainRawData(panel, typed);
  if (raw == kZeros) return noCard();
  if (const int bits = bitCount(panel.text("KVZFORMAT")); bits != 0 && bitCountOfCard(raw) != bits)
    refuse(panel, QString("It reads cards of %1 bits, so raw card data begins with %1.").arg(bits));
  // Raw data that the format can't decode is still accepted, with both numbers marked as
  // undefined.
  const auto numbers = GetKVZFormat(panel.text("KVZFORMAT"), raw);
  return {{"RAWCARDDATA", raw},
          {"SITECODE", numbers ? QString::number(numbers->site) : kUndefinedNumber},
          {"CARDNO", numbers ? QString::number(numbers->card) : kUndefinedNumber}};
}

// Tries to encode an empty CardNumber: a format that gives no text for it takes raw data only.
bool takesNumbers(const Row& panel) {
  return !SetKVZFormat(panel.text("KVZFORMAT"), {}).isEmpty();
}

QString rawDataOf(const Row& card) {
  const QString raw = card.text("RAWCARDDATA");
  return raw == kZeros ? QString() : raw;
}

std::optional<CardNumber> numbersOf(const Row& card) {
  const auto site = numberIn(card.text("SITECODE")), number = numberIn(card.text("CARDNO"));
  return site && number ? std::optional(CardNumber{*site, *number}) : std::nullopt;
}

// Raw data decides when both cards have it, even if their numbers agree. Otherwise both numbers
// must be readable and equal, so two empty cards are not the same.
bool isSameCard(const Row& card, const Row& other) {
  const QString raw = rawDataOf(card), otherRaw = rawDataOf(other);
  if (!raw.isEmpty() && !otherRaw.isEmpty()) return raw == otherRaw;
  const auto numbers = numbersOf(card);
  return numbers && numbers == numbersOf(other);
}
