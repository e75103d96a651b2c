#include "badgelib/designer/Symbols.h"

#include <QPainter>

#include "windows/widgets/Strokes.h"

QIcon symbol(const char* strokes, const char* faint) {
  QColor pale = ink();
  pale.setAlphaF(0.35F);
  return drawnIcon([=](QPainter& painter) {
    if (faint) drawStrokes(painter, faint, pale, 1.2);
    drawStrokes(painter, strokes, ink());
  });
}

QIcon colourSymbol(const char* strokes, const QColor& colour) {
  return drawnIcon([&](QPainter& painter) {
    drawStrokes(painter, strokes, ink());
    painter.setPen(QPen(Qt::gray, 1));
    painter.setBrush(colour.isValid() ? QBrush(colour) : QBrush());
    painter.drawRect(2, 18, 20, 5);
  });
}
