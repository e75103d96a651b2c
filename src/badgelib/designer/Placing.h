#pragma once

#include "badgelib/cards/CardLayout.h"

// Where items come to lie when they are added, moved and resized.

CardItem newItem(ItemKind kind, QPointF at);

bool keepsProportions(const CardItem& item);  // under the mouse and the arrow keys

// The given edges go to the point, as far as the card and the item's proportions allow.
void resizeItem(CardItem& item, Qt::Edges edges, QPointF to, const QRectF& card);
void setItemSize(CardItem& item, QSizeF size, const QRectF& card);  // exactly, but for the photo's rule
