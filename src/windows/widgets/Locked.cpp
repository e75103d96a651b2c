/*
 * Sets the look of disabled controls through palettes that hold nothing but the text colours of
 * the disabled group. An empty palette takes them back, so that the widget inherits its colours
 * again.
 */
#include "windows/widgets/Locked.h"

#include <QApplication>
#include <QWidget>

// A palette that says only how the texts of a disabled control look.
static QPalette disabledTextsLike(QPalette::ColorGroup group) {
  const QPalette usual = QApplication::palette();
  QPalette palette;
  for (const auto role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText})
    palette.setColor(QPalette::Disabled, role, usual.color(group, role));
  return palette;
}

void setLocked(QWidget* control, bool locked) {
  control->setEnabled(!locked);
  control->setPalette(locked ? disabledTextsLike(QPalette::Active) : QPalette());
}

void setApplies(QWidget* part, bool applies) {
  part->setEnabled(applies);
  // The pale colours are set outright, because a locked parent hands its readable ones down to its
  // children.
  part->setPalette(applies ? QPalette() : disabledTextsLike(QPalette::Disabled));
}

void setGrey(QWidget* part) {
  QPalette palette;
  palette.setColor(QPalette::WindowText, QApplication::palette().color(QPalette::Disabled, QPalette::WindowText));
  part->setPalette(palette);
}
