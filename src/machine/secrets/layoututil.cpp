/*
 * Scrambles text with a running key and turns it back. E() and D() both feed the scrambled
 * character into the key, never the plain one, which keeps their shifts in step. The PIN functions
 * add a marker around this that protects a blank at the end.
 */
#include "machine/secrets/layoututil.h"

#include "machine/Settings.h"
#include "machine/TRegistryKey.h"

namespace {

const QString kMarker = "+sp";
const QString kOldMarker = "+s";  // in databases from earlier versions

// Each character shifts by a key that follows from all scrambled characters before it.
class RunningKey {
 public:
  int shift() const { return int(key_ % 255); }
  void advance(int scrambled) {
    key_ = (key_ + quint32(scrambled)) * numbers().multiplier + numbers().addend;
    // In 32 bits 0xFFFFFFFF becomes 1. 0x80000000 stays as it is, but the key is unsigned, so
    // shift() still gives 0 to 254.
    if (key_ > 0x7FFFFFFF) key_ = 0 - key_;  // the absolute value of a signed number
  }

 private:
  struct Numbers {
    quint32 initial, multiplier, addend;
  };
  static const Numbers& numbers() {
    // Read once, at the first use: a changed setting counts from the program's next start. A
    // missing part becomes 0.
    static const Numbers read = [] {
      const auto parts = Settings().text(kSystemKey, "Scramble", "7351 48271 20117").split(' ');
      return Numbers{parts.value(0).toUInt(), parts.value(1).toUInt(), parts.value(2).toUInt()};
    }();
    return read;
  }

  quint32 key_ = numbers().initial;
};

bool needsMarker(const QString& scrambled) {
  // Text that merely looks marked needs a marker too, or decoding would cut off scrambled
  // characters.
  return scrambled.endsWith(' ') || scrambled.endsWith(' ' + kMarker) || scrambled.endsWith(' ' + kOldMarker);
}

}  // namespace

QString layoututil::E(const QString& text) {
  RunningKey key;
  QByteArray scrambled;
  for (const char plain : text.toLatin1()) {
    // Works on 0 to 254 and adds 1, so that no zero byte arises. With shift 200, 65 becomes (64 +
    // 200) % 255 + 1 = 10; D() finds 10 not above 200 and gets 10 - 200 + 255 = 65.
    const int character = (quint8(plain) - 1 + key.shift()) % 255 + 1;
    scrambled += char(character);
    key.advance(character);
  }
  return QString::fromLatin1(scrambled);
}

QString layoututil::D(const QString& scrambled) {
  RunningKey key;
  QByteArray text;
  for (const char byte : scrambled.toLatin1()) {
    const int character = quint8(byte), shift = key.shift();
    text += char(character > shift ? character - shift : character - shift + 255);
    key.advance(character);
  }
  return QString::fromLatin1(text);
}

QString layoututil::Ver() {
  return MORVA_VERSION;
}

QString EncodeOperatorPassword(const QString& text) {
  const QString scrambled = layoututil::E(text.left(20));
  return needsMarker(scrambled) ? scrambled + kMarker : scrambled;
}

QString DecodeOperatorPassword(const QString& stored) {
  // Can't be a newer PIN: EncodeOperatorPassword() would have put "+sp" behind such an ending.
  if (stored.endsWith(' ' + kOldMarker)) return layoututil::D(stored.chopped(kOldMarker.size()));
  const QString scrambled = stored.endsWith(kMarker) ? stored.chopped(kMarker.size()) : stored;
  // "x +sp" loses its marker, as "x " needs one. "x+sp" is unscrambled in full, since "x" needs
  // none and the ending must be part of the text.
  return layoututil::D(needsMarker(scrambled) ? scrambled : stored);
}
