#pragma once

#include <QLineEdit>

// Brings the operator back to a control whose value was refused: what he types next takes its place.
inline void typeAnew(QWidget* control) {
  control->setFocus();
  if (auto* edit = qobject_cast<QLineEdit*>(control)) edit->selectAll();
}
