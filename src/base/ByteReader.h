#pragma once

#include <QByteArrayView>
#include <optional>

// The one way to read bytes that come from outside: a wire, a file, an archive. It never reads past the end; what isn't
// wholly there is nothing, and the reader then stands at its end.
class ByteReader {
 public:
  explicit ByteReader(QByteArrayView bytes) : bytes_(bytes) {}

  qsizetype left() const { return bytes_.size() - at_; }
  qsizetype position() const { return at_; }
  bool atEnd() const { return left() == 0; }

  // A number of 1 to 4 bytes, low byte first.
  std::optional<quint32> number(int width) {
    const auto part = bytes(width);
    if (!part) return std::nullopt;
    quint32 value = 0;
    for (int i = width; i-- > 0;) value = value << 8 | quint8((*part)[i]);
    return value;
  }
  std::optional<quint8> byte() {
    const auto value = number(1);
    return value ? std::optional(quint8(*value)) : std::nullopt;
  }
  std::optional<quint16> word() {
    const auto value = number(2);
    return value ? std::optional(quint16(*value)) : std::nullopt;
  }
  std::optional<QByteArrayView> bytes(qsizetype count) {
    if (count < 0 || count > left()) {
      at_ = bytes_.size();
      return std::nullopt;
    }
    const auto part = bytes_.sliced(at_, count);
    at_ += count;
    return part;
  }
  QByteArrayView rest() { return *bytes(left()); }
  bool skip(qsizetype count) { return bytes(count).has_value(); }

 private:
  QByteArrayView bytes_;
  qsizetype at_ = 0;
};
