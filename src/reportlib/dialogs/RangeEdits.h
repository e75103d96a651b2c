/*
 * Finds the two number edits of a range dialog by their object names and can limit edits to
 * digits, though empty text still passes.
 */
#pragma once

#include <QLineEdit>
#include <QRegularExpressionValidator>

// The two edits that SelectionDialog::addRange() has added.
inline QList<QLineEdit*> rangeEdits(const QWidget& dialog) {
  return {dialog.findChild<QLineEdit*>("ED_DevStrt"), dialog.findChild<QLineEdit*>("ED_DevFnsh")};
}

inline void takeOnlyDigits(const QList<QLineEdit*>& edits) {
  for (QLineEdit* edit : edits) edit->setValidator(new QRegularExpressionValidator(QRegularExpression("[0-9]*"), edit));
}
