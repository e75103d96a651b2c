#pragma once

#include <QPixmap>
#include <QWidget>

// As large as the room allows, with as many dots as the widget's screen has there.
inline QPixmap fittedPicture(const QImage& picture, QSize room, const QWidget& widget) {
  const qreal ratio = widget.devicePixelRatio();
  QPixmap pixmap = QPixmap::fromImage(picture.scaled(room * ratio, Qt::KeepAspectRatio, Qt::SmoothTransformation));
  pixmap.setDevicePixelRatio(ratio);
  return pixmap;
}
