/*
 * Moves a point or a rectangle's corner onto the nearest line within reach, treating x and y
 * apart, and notes the lines that caught it. Guides add up over the calls made on one object.
 */
#include "badgelib/designer/Magnet.h"

Magnet::Magnet(const CardLayout& layout, int side, double reach)
    : card_(layout.card()),
      band_(layout.left, layout.top, layout.withinMargins().width(), layout.bands[side].height),
      reach_(reach) {}

QPointF Magnet::point(QPointF at) {
  return corner({at, QSizeF(0, 0)});
}

QPointF Magnet::corner(const QRectF& moved) {
  const double x = drawn(moved.left(), moved.width(), Qt::Horizontal);
  return {x, drawn(moved.top(), moved.height(), Qt::Vertical)};
}

double Magnet::drawn(double start, double length, Qt::Orientation along) {
  const bool isAcross = along == Qt::Horizontal;
  const double whole = isAcross ? card_.width() : card_.height();
  // A line, and the share of the item that lies before it.
  const std::pair<double, double> lines[] = {{0, 0},
                                             {isAcross ? band_.left() : band_.top(), 0},
                                             {whole / 2, 0.5},
                                             {isAcross ? band_.right() : band_.bottom(), 1},
                                             {whole, 1}};
  // With a length of 20 on a card 54 wide, the middle line wants the start at 27 - 10 = 17. If
  // that is the nearest line and the reach is 1, a start of 16.4 becomes 17. With no line in
  // reach, 16.3 is rounded to 16.5.
  const auto distance = [&](const auto& line) { return std::abs(line.first - line.second * length - start); };
  const auto nearest = std::ranges::min(lines, {}, distance);
  if (distance(nearest) > reach_) return std::round(start * 2) / 2;
  const double at = nearest.first;
  guides_ += isAcross ? QLineF(at, 0, at, card_.height()) : QLineF(0, at, card_.width(), at);
  return at - nearest.second * length;
}
