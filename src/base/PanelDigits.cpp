#include "base/PanelDigits.h"

#include "base/ByteWriter.h"

namespace {

int digit(QChar character) {
  return character >= u'0' && character <= u'9' ? character.unicode() - u'0' : 0;
}

int dialCode(QChar character, quint8 pauseCode, quint8 hashCode) {
  if (character.toUpper() == u'P') return pauseCode;
  return character == u'#' ? hashCode : digit(character);
}

QString dialText(int code, quint8 pauseCode, quint8 hashCode) {
  if (code == pauseCode) return "P";
  return code == hashCode ? QString("#") : QString::number(code);
}

}  // namespace

quint8 DigitsToBcd(QChar high, QChar low) {
  return quint8(digit(high) * 16 + digit(low));
}

QString NibblesToText(quint8 byte) {
  return QString::number(byte & 0x0F) + QString::number(byte >> 4);
}

quint8 DialTextToByte(QChar high, QChar low, quint8 pauseCode, quint8 hashCode) {
  const int value = dialCode(high, pauseCode, hashCode) * 16 + dialCode(low, pauseCode, hashCode);
  if (value > 0xFF) throw RangeError("a dial code does not fit half a byte");
  return quint8(value);
}

QString DialByteToText(quint8 byte, quint8 pauseCode, quint8 hashCode) {
  return dialText(byte & 0x0F, pauseCode, hashCode) + dialText(byte >> 4, pauseCode, hashCode);
}
