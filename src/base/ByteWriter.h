#pragma once

#include <QByteArray>
#include <stdexcept>

// A number that doesn't fit the bytes it is to be written into.
struct RangeError : std::range_error {
  using std::range_error::range_error;
};

// Builds panel data; numbers go low byte first. What doesn't fit is a RangeError, never cut unnoticed.
class ByteWriter {
 public:
  ByteWriter& number(qint64 value, int width) {
    if (value < 0 || value >> (8 * width) != 0)
      throw RangeError(std::to_string(value) + " does not fit " + std::to_string(width) + " byte(s)");
    return low(value, width);
  }
  ByteWriter& byte(qint64 value) { return number(value, 1); }
  ByteWriter& word(qint64 value) { return number(value, 2); }

  // The low bytes of a value whose higher ones are meant to be dropped.
  ByteWriter& low(qint64 value, int width) {
    for (int i = 0; i < width; ++i) bytes_.append(char(value >> (8 * i)));
    return *this;
  }
  ByteWriter& bytes(QByteArrayView part) {
    bytes_.append(part);
    return *this;
  }
  ByteWriter& zeros(int count) {
    bytes_.append(count, '\0');
    return *this;
  }

  qsizetype size() const { return bytes_.size(); }
  const QByteArray& data() const { return bytes_; }

 private:
  QByteArray bytes_;
};
