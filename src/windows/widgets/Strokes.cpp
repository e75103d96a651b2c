/*
 * Turns short texts into line drawings, and drawings into icons. drawnIcon scales the painter, so
 * that the drawing function works on the same field of 24 x 24 whatever the size of the pixmap.
 */
#include "windows/widgets/Strokes.h"

#include <QApplication>
#include <QPainter>

void drawStrokes(QPainter& painter, const char* strokes, const QColor& ink, double width) {
  painter.setPen(QPen(ink, width, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
  for (QString stroke : QString(strokes).split('|')) {
    const bool filled = stroke.startsWith('#');
    const bool circle = stroke.startsWith('o');
    // The mark has to go before the numbers are read: "o10" isn't a number and would give 0.
    if (filled || circle) stroke.remove(0, 1);
    // Set for each stroke, or a circle after a filled stroke would be filled too.
    painter.setBrush(filled ? QBrush(ink) : QBrush(Qt::NoBrush));
    if (circle) {
      const QStringList numbers = stroke.split(',');
      painter.drawEllipse(QPointF(numbers[0].toDouble(), numbers[1].toDouble()), numbers[2].toDouble(),
                          numbers[2].toDouble());
      continue;
    }
    QPolygonF points;
    for (const QString& point : stroke.split(' '))
      points << QPointF(point.section(',', 0, 0).toDouble(), point.section(',', 1).toDouble());
    filled ? painter.drawPolygon(points) : painter.drawPolyline(points);
  }
}

QColor ink() {
  return QApplication::palette().color(QPalette::ButtonText);
}

QIcon drawnIcon(const std::function<void(QPainter&)>& draw) {
  QIcon icon;
  for (const int size : {16, 20, 24, 32, 40, 48}) {
    QPixmap pixmap(size, size);
    pixmap.fill(Qt::transparent);
    QPainter painter(&pixmap);
    painter.setRenderHint(QPainter::Antialiasing);
    // At size 48 the scale is 2, so a pen of width 2 draws lines of 4 dots.
    painter.scale(size / 24.0, size / 24.0);
    draw(painter);
    painter.end();
    icon.addPixmap(pixmap);
  }
  return icon;
}
