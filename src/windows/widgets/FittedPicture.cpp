/*
 * Decodes pictures no larger than needed and fits them to a widget's screen. fittedPhoto counts
 * the room in device pixels, reads through readPhoto and readWithin, and leaves the final scaling
 * to fittedPicture.
 */
#include "windows/widgets/FittedPicture.h"

#include <QBuffer>
#include <QImageReader>

QImage readWithin(QSize room, QImageReader& reader) {
  const QSize size = reader.size();
  // Here a picture only shrinks: 4000 x 3000 in a room of 200 x 200 is read as 200 x 150. A side
  // that would round to 0 becomes 1.
  if (size.width() > room.width() || size.height() > room.height())
    reader.setScaledSize(size.scaled(room, Qt::KeepAspectRatio).expandedTo({1, 1}));
  return reader.read();
}

// However small it is read, a progressive JPEG needs memory for all its dots.
QImage readPhoto(QSize room, QImageReader& reader) {
  constexpr qint64 kMostDots = 250'000'000;
  const QSize size = reader.size();
  return qint64(size.width()) * size.height() > kMostDots ? QImage() : readWithin(room, reader);
}

QPixmap fittedPicture(const QImage& picture, QSize room, const QWidget& widget) {
  const qreal ratio = widget.devicePixelRatio();
  QPixmap pixmap = QPixmap::fromImage(picture.scaled(room * ratio, Qt::KeepAspectRatio, Qt::SmoothTransformation));
  pixmap.setDevicePixelRatio(ratio);
  return pixmap;
}

QPixmap fittedPhoto(QByteArray stored, QSize room, const QWidget& widget) {
  QBuffer source(&stored);
  QImageReader reader(&source);
  const QImage photo = readPhoto(room * widget.devicePixelRatio(), reader);
  return photo.isNull() ? QPixmap() : fittedPicture(photo, room, widget);
}
