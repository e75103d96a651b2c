#pragma once

#include <QByteArray>
#include <QRect>

// A JPEG file or a bitmap, byte for byte.
class CardPicture {
 public:
  static constexpr qint64 kMostBytes = 16 << 20, kMostDots = 50'000'000;

  CardPicture() = default;
  explicit CardPicture(const QByteArray& bytes);  // stays empty when they are anything else, or too large

  bool operator==(const CardPicture& other) const {
    return bytes_.isSharedWith(other.bytes_) || bytes_ == other.bytes_;
  }
  bool isEmpty() const { return bytes_.isEmpty(); }
  bool isReadable() const { return !printable({{}, dots_}, {}).isEmpty(); }  // decodes it
  const QByteArray& bytes() const { return bytes_; }
  QSize dots() const { return dots_; }
  QSizeF naturalSize() const;  // in millimetres, at 96 dots to the inch

  // A part of it as a JPEG, with the dots that a place of so many millimetres needs. Empty when it can't be read.
  QByteArray printable(const QRect& part, QSizeF place) const;

 private:
  QByteArray bytes_;
  QSize dots_;
};
