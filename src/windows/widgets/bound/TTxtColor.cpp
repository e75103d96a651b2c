/*
 * Shows a stored colour number as a framed swatch beside the button's caption. Choosing a colour
 * in the dialog takes the same way as loading one: setValue keeps the number, redraws the icon and
 * tells the change.
 */
#include "windows/widgets/bound/TTxtColor.h"

#include <QColorDialog>
#include <QPainter>
#include <QPointer>

#include "windows/widgets/StoredColor.h"

namespace {

constexpr QSize kIconSize{32, 16};
constexpr QRect kSwatch{0, 0, 28, 16};  // the rest keeps the caption at a distance

QPixmap swatch(const QColor& color, qreal ratio) {
  // At a ratio of 2 the pixmap has 64 by 32 pixels, while the painter still counts in 32 by 16.
  QPixmap pixmap(kIconSize * ratio);
  pixmap.setDevicePixelRatio(ratio);
  // A new pixmap's content is undefined, and the strip beside the swatch is never painted.
  pixmap.fill(Qt::transparent);
  QPainter painter(&pixmap);
  painter.fillRect(kSwatch, Qt::black);
  painter.fillRect(kSwatch.adjusted(1, 1, -1, -1), color);
  painter.end();
  return pixmap;
}

}  // namespace

TTxtColor::TTxtColor() : QPushButton("Select Color") {
  setIconSize(kIconSize);
  // The number is 0 already; this draws the first icon.
  setValue(0);
  connect(this, &QPushButton::clicked, this, &TTxtColor::choose);
}

void TTxtColor::setValue(const QVariant& value) {
  stored_ = value.toInt();
  setIcon(swatch(colorOfStored(stored_), devicePixelRatio()));
  tellChange();
}

void TTxtColor::choose() {
  const QPointer<TTxtColor> self(this);
  const QColor color = QColorDialog::getColor(colorOfStored(stored_), window());
  // A cancelled dialog returns an invalid colour, which changes nothing.
  if (self && color.isValid()) setValue(storedColor(color));
}
