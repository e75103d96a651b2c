/*
 * Draws the stored colour as a swatch on a button. A click opens the colour dialog, whose answer
 * goes through setValue as a loaded value does, so swatch and listener follow both.
 */
#include "windows/widgets/TTxtColor.h"

#include <QColorDialog>
#include <QPainter>
#include <QPointer>

TTxtColor::TTxtColor() : QPushButton("Select Color") {
  setIconSize({28, 16});
  setValue(0);
  connect(this, &QPushButton::clicked, this, &TTxtColor::choose);
}

void TTxtColor::setValue(const QVariant& value) {
  stored_ = value.toInt();
  QPixmap swatch(iconSize());
  swatch.fill(colorOfStored(stored_));
  // The pen adds a pixel to the right and below, so 28 by 16 is drawn as 27 by 15.
  QPainter(&swatch).drawRect(swatch.rect().adjusted(0, 0, -1, -1));
  setIcon(swatch);
  tellChange();
}

void TTxtColor::choose() {
  // The dialog runs an event loop of its own, in which the button can be destroyed.
  const QPointer<TTxtColor> self(this);
  const QColor color = QColorDialog::getColor(colorOfStored(stored_), window());
  if (self && color.isValid()) setValue(storedColor(color));
}
