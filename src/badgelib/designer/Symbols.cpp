#include "badgelib/designer/Symbols.h"

#include <QPainter>

#include "windows/widgets/Strokes.h"

namespace {

const QColor kInk("#2c4f7c"), kFaint("#b4bfcd");

}  // namespace

QIcon symbol(const char* strokes, const char* faint) {
  return drawnIcon([=](QPainter& painter) {
    if (faint) drawStrokes(painter, faint, kFaint, 1.2);
    drawStrokes(painter, strokes, kInk);
  });
}

QIcon colourSymbol(const char* strokes, const QColor& colour) {
  return drawnIcon([&](QPainter& painter) {
    drawStrokes(painter, strokes, kInk);
    painter.setPen(QPen(Qt::gray, 1));
    painter.setBrush(colour.isValid() ? QBrush(colour) : QBrush());
    painter.drawRect(2, 18, 20, 5);
  });
}
