#pragma once

#include <QLineEdit>

// Turns every letter typed into this edit into its capital.
inline void typeCapitals(QLineEdit* edit) {
  QObject::connect(edit, &QLineEdit::textEdited, edit, [edit](const QString& text) {
    const int cursor = edit->cursorPosition();
    edit->setText(text.toUpper());
    edit->setCursorPosition(cursor);
  });
}
