#pragma once

#include <QGraphicsView>

#include "badgelib/designer/Draft.h"

// The design surface: the card's sides in a scene of millimetres, where items are placed, selected, moved and resized.
class CardView : public QGraphicsView {
  Q_OBJECT

 public:
  enum class Zoom { ToFit, ToWidth, TrueSize };

  explicit CardView(Draft& draft);

  void setZoom(Zoom zoom);
  void setTool(std::optional<ItemKind> kind);  // what the next click places
  QPoint pixelOf(int side, QPointF place) const { return mapFromScene(originOf(side) + place); }

 signals:
  void toolDropped();
  void editWanted();  // a text was placed, or an item was double-clicked

 protected:
  void drawBackground(QPainter* painter, const QRectF&) override;
  void drawForeground(QPainter* painter, const QRectF&) override;
  void resizeEvent(QResizeEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;
  void mouseDoubleClickEvent(QMouseEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;

 private:
  struct Drag {
    QPoint start;
    CardItem item;    // as it was then
    Qt::Edges edges;  // none: it is moved
    bool hasBegun = false;
  };

  void showDraft();
  void applyZoom();
  double pixels(double count) const { return count / transform().m11(); }  // as millimetres
  QPointF originOf(int side) const;
  QPointF onSide(int side, QPoint pixel) const { return mapToScene(pixel) - originOf(side); }
  std::optional<int> sideAt(QPoint pixel) const;
  Selection selectionAt(QPoint pixel) const;
  QRectF selectedPlace() const;
  QList<std::pair<Qt::Edges, QPointF>> handles() const;
  Qt::Edges handleAt(QPoint pixel) const;
  void showCursor(QPoint pixel);
  void place(int side, QPoint pixel);
  void drag(QPoint pixel);
  void nudge(QPointF direction, Qt::KeyboardModifiers modifiers);
  void drawHelpers(QPainter& painter, int side) const;
  void drawSelection(QPainter& painter) const;

  Draft& draft_;
  Zoom zoom_ = Zoom::ToFit;
  std::optional<ItemKind> tool_;
  std::optional<Drag> drag_;
  QList<QLineF> guides_;
};
