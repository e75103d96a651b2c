#pragma once

#include "badgelib/cards/CardLayout.h"

// Draws measures to the card's edges, the band and the middle, and else to half millimetres.
class Magnet {
 public:
  Magnet(const CardLayout& layout, int side, double reach);

  QPointF point(QPointF at);
  QPointF corner(const QRectF& moved);              // the top left one, when the edges and the middle are drawn
  QList<QLineF> guides() const { return guides_; }  // the lines that have caught something

 private:
  double drawn(double start, double length, Qt::Orientation along);

  const QRectF card_, band_;
  const double reach_;
  QList<QLineF> guides_;
};
