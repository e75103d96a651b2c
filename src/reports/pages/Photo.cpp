/*
 * Asks for the size of a JPEG before decoding it, so that one too large is turned away early, then
 * shrinks it while reading and packs it again for the mark.
 */
#include "reports/pages/Photo.h"

#include <QBuffer>
#include <QImageReader>

std::optional<PageMark> photoIn(const QRectF& place, const QByteArray& stored, int dotsPerInch) {
  // A progressive JPEG needs memory for all its dots, however small it is decoded.
  constexpr qint64 kMostDots = 64'000'000;
  QBuffer source;
  source.setData(stored);
  QImageReader reader(&source, "JPEG");
  reader.setAutoDetectImageFormat(false);
  const QSize size = stored.isEmpty() ? QSize() : reader.size();
  if (size.isEmpty() || qint64(size.width()) * size.height() > kMostDots) return {};

  PageMark mark{.kind = PageMark::Kind::Picture, .place = {{}, QSizeF(size).scaled(place.size(), Qt::KeepAspectRatio)}};
  mark.place.moveCenter(place.center());
  const QSize printed = (mark.place.size() * dotsPerInch / kMillimetresPerInch).toSize().expandedTo({1, 1});
  // A place 100 mm wide at 200 dots per inch takes 787 dots, so a photo 4000 wide is reduced,
  // while one 600 wide keeps its dots.
  if (size.width() > printed.width()) reader.setScaledSize(printed);
  const QImage image = reader.read();
  QBuffer target(&mark.jpeg);
  if (image.isNull() || !image.save(&target, "JPEG", 88)) return {};
  return mark;
}
