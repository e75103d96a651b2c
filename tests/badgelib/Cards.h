#pragma once

#include <QBuffer>
#include <QPainter>

#include "badgelib/cards/LayoutFile.h"
#include "reports/Tools.h"
#include "support/Files.h"

// The left half is red, the right one blue.
inline QByteArray pictureBytes(QSize size, const char* format = "JPEG") {
  QImage image(size, QImage::Format_RGB32);
  image.fill(Qt::blue);
  QPainter(&image).fillRect(0, 0, size.width() / 2, size.height(), Qt::red);
  QBuffer buffer;
  image.save(&buffer, format);
  return buffer.data();
}

// The expression and the photo on the front, a label on the back.
inline CardLayout twoSidedCard(const QString& expression, ItemKind photo = ItemKind::TQRDBjpegImage) {
  CardLayout layout{.isTwoSided = true};
  layout.bands[0].items = {{.kind = ItemKind::TQRExpr, .place = {5, 50, 44, 25}, .text = expression},
                           {.kind = photo, .place = {12, 10, 30, 33}, .stretch = true}};
  layout.bands[1].items = {{.place = {8, 20, 30, 5}, .text = "Return <b>me"}};
  return layout;
}
