#pragma once

#include <QString>

// Numbers and digits as panels pack them.

// Assembled low byte first. Where a whole record is read, use ByteReader.
constexpr quint16 MakePanelWord(quint8 low, quint8 high) {
  return quint16(low | high << 8);
}
constexpr quint32 MakePanelLong(quint8 b0, quint8 b1, quint8 b2, quint8 b3) {
  return MakePanelWord(b0, b1) | quint32(MakePanelWord(b2, b3)) << 16;
}

// Two characters share a byte. In panel records the first character of a pair is the low half: pass it as low.
// What isn't a digit counts as 0; a half above 9 reads as two digits.
quint8 DigitsToBcd(QChar high, QChar low);
QString NibblesToText(quint8 byte);  // the low half first

// The characters of a telephone number: digits, "P" for a pause, "#".
constexpr quint8 kDialPause = 10;
constexpr quint8 kDialHash = 12;
quint8 DialTextToByte(QChar high, QChar low, quint8 pauseCode = kDialPause, quint8 hashCode = kDialHash);
QString DialByteToText(quint8 byte, quint8 pauseCode = kDialPause, quint8 hashCode = kDialHash);
