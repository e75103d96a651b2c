#include "badgelib/designer/Symbols.h"

#include <QPainter>

#include "windows/widgets/Strokes.h"

namespace {

const QColor kInk("#2c4f7c"), kFaint("#b4bfcd");

QIcon drawn(const std::function<void(QPainter&)>& draw) {
  QIcon icon;
  for (const int size : {20, 40}) {
    QPixmap pixmap(size, size);
    pixmap.fill(Qt::transparent);
    QPainter painter(&pixmap);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.scale(size / 24.0, size / 24.0);
    draw(painter);
    painter.end();
    icon.addPixmap(pixmap);
  }
  return icon;
}

}  // namespace

QIcon symbol(const char* strokes, const char* faint) {
  return drawn([=](QPainter& painter) {
    if (faint) drawStrokes(painter, faint, kFaint, 1.2);
    drawStrokes(painter, strokes, kInk);
  });
}

QIcon colourSymbol(const char* strokes, const QColor& colour) {
  return drawn([&](QPainter& painter) {
    drawStrokes(painter, strokes, kInk);
    painter.setPen(QPen(Qt::gray, 1));
    painter.setBrush(colour.isValid() ? QBrush(colour) : QBrush());
    painter.drawRect(2, 18, 20, 5);
  });
}
