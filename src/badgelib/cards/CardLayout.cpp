/*
 * Works out where bands and items lie on a card, and brings them back within bounds after its size
 * or margins have changed. fitToPage alters the layout in place and hands its items to keptWithin,
 * while bandPlace and childPlace compute from the current values and store nothing.
 */
#include "badgelib/cards/CardLayout.h"

#include <cmath>

// The photo of a user is a tenth higher than wide. The longer side of what was asked for gives way.
static QSize fittedPhoto(QSize asked) {
  if (asked.isEmpty()) return asked;
  // In the hundredths that photoSize passes, 3000 x 4000 becomes 3000 x 3300, and 4000 x 3000
  // becomes 2727 x 3000.
  if (asked.width() < asked.height()) return {asked.width(), int(std::lround(asked.width() * 1.1))};
  return {int(std::lround(asked.height() / 1.1)), asked.height()};
}

QRectF CardLayout::bandPlace(int side) const {
  const CardBand& band = bands[side];
  return {left, top, withinMargins().width(), band.height - (band.hasChild ? band.childHeight : 0)};
}

QRectF CardLayout::childPlace(int side) const {
  return {bandPlace(side).bottomLeft(), QSizeF(withinMargins().width(), bands[side].childHeight)};
}

bool CardLayout::hasRoom() const {
  return std::min(withinMargins().width(), withinMargins().height()) >= 2 * kLeastBand;
}

void CardLayout::fitToPage() {
  for (CardBand& band : bands) {
    band.height = withinMargins().height();
    band.childHeight = std::min(band.childHeight, band.height - kLeastBand);
    for (CardItem& item : band.items) {
      // Pictures shrink in proportion first, since keptWithin bounds width and height
      // independently and would distort them.
      const QSizeF asked = item.place.size(), room = asked.boundedTo(card().size());
      if (room != asked && (item.isPhoto() || item.kind == ItemKind::TQRImage))
        item.place.setSize(asked.scaled(room, Qt::KeepAspectRatio));
      item.place = keptWithin(item.place, card());
    }
  }
}

CardLayout CardLayout::withoutHiddenBack() const {
  CardLayout stored = *this;
  if (!isTwoSided) stored.bands[1] = {.height = bands[0].height, .childHeight = bands[0].childHeight};
  return stored;
}

QRectF keptWithin(QRectF place, const QRectF& card) {
  // The card's bound is applied last, so that the upper limits given to clamp below can't fall
  // under 0.
  place.setSize(place.size().expandedTo({CardItem::kSmallest, CardItem::kSmallest}).boundedTo(card.size()));
  place.moveTo(std::clamp(place.left(), 0.0, card.width() - place.width()),
               std::clamp(place.top(), 0.0, card.height() - place.height()));
  return place;
}

QSizeF photoSize(QSizeF asked) {
  constexpr double kSteps = 100;  // in a millimetre
  return QSizeF(fittedPhoto((asked * kSteps).toSize())) / kSteps;
}
