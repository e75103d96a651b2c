#pragma once

#include <QLineEdit>

// Gives a control the keyboard, mostly since its value was refused: what is typed next takes its place.
inline void typeAnew(QWidget* control) {
  control->setFocus();
  if (auto* edit = qobject_cast<QLineEdit*>(control)) edit->selectAll();
}
