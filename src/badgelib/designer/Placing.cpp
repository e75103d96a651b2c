/*
 * Sets the first size of new items and works out the place of resized ones. Edges moved to a point
 * go through resizeItem, and a size given in numbers through setItemSize; both end the automatic
 * size, so that the new size lasts.
 */
#include "badgelib/designer/Placing.h"

CardItem newItem(ItemKind kind, QPointF at) {
  CardItem item{.kind = kind, .place = {at, QSizeF(20, 12)}};
  item.autoSize = item.isText();
  item.stretch = item.isPhoto() || kind == ItemKind::TQRImage;
  if (kind == ItemKind::TQRLabel) item.text = "(none)";
  if (item.isPhoto()) item.place.setSize(photoSize({27.5, 27.5}));
  return item;
}

bool keepsProportions(const CardItem& item) {
  return item.isPhoto() || (item.kind == ItemKind::TQRImage && !item.picture.isEmpty() && item.stretch);
}

void resizeItem(CardItem& item, Qt::Edges edges, QPointF to, const QRectF& card) {
  const QRectF old = item.place;
  const bool isLeft = edges & Qt::LeftEdge, isTop = edges & Qt::TopEdge;
  const bool isAcross = isLeft || edges & Qt::RightEdge, isDown = isTop || edges & Qt::BottomEdge;
  // Room runs from the edge that stays to the card's border: with left at 10 on a card 54 wide,
  // moving the right edge allows a width of 44.
  const QSizeF room(isLeft ? old.right() : card.width() - old.left(), isTop ? old.bottom() : card.height() - old.top());
  QSizeF size = old.size();
  if (isAcross) size.setWidth(isLeft ? old.right() - to.x() : to.x() - old.left());
  if (isDown) size.setHeight(isTop ? old.bottom() - to.y() : to.y() - old.top());
  size = size.expandedTo({CardItem::kSmallest, CardItem::kSmallest}).boundedTo(room);
  if (keepsProportions(item)) {
    // A measure that is not dragged may use all its room. A picture of 20 by 10 pulled to a width
    // of 40, with 15 of height to spare, becomes 30 by 15.
    const QSizeF bounds(isAcross ? size.width() : room.width(), isDown ? size.height() : room.height());
    size = old.size().scaled(bounds.expandedTo({2, 2}), Qt::KeepAspectRatio);
    if (item.isPhoto()) size = photoSize(size);
  }
  item.autoSize = false;
  item.place = {
      QPointF(isLeft ? old.right() - size.width() : old.left(), isTop ? old.bottom() - size.height() : old.top()),
      size};
}

void setItemSize(CardItem& item, QSizeF size, const QRectF& card) {
  if (size == item.place.size()) return;
  if (item.isPhoto()) {
    // The measure that was changed leads.
    const bool isWidth = size.width() != item.place.width();
    // A new width of 30 goes to photoSize as 30 by 60, a new height of 40 as 40 by 40.
    size = photoSize({isWidth ? size.width() : size.height(), isWidth ? 2 * size.width() : size.height()});
    if (size.boundedTo(card.size()) != size) size.scale(card.size(), Qt::KeepAspectRatio);
  }
  item.autoSize = false;
  item.place.setSize(size);
}
