#pragma once

#include <QLineEdit>

// Turns every letter typed into this edit into its capital.
inline void typeCapitals(QLineEdit* edit) {
  QObject::connect(edit, &QLineEdit::textEdited, edit, [edit](const QString& text) {
    const qsizetype cursor = text.first(edit->cursorPosition()).toUpper().size();  // of an "ß" there are two
    edit->setText(text.toUpper());
    edit->setCursorPosition(int(cursor));
  });
}
