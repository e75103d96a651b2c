/*
 * A plain text box bound to a record field: each change of its text, typed or set, is told on, and
 * an empty text is stored as null.
 */
#pragma once

#include <QPlainTextEdit>

#include "windows/widgets/BoundControl.h"

// Text of any length.
class TMemo_M : public QPlainTextEdit, public BoundControl {
 public:
  TMemo_M() {
    setTabChangesFocus(true);
    connect(this, &QPlainTextEdit::textChanged, this, [this] { tellChange(); });
  }

  void setValue(const QVariant& value) override { setPlainText(value.toString()); }
  QVariant value() const override { return toPlainText().isEmpty() ? QVariant() : toPlainText(); }
  void setReadOnlyState(bool readOnly) override { setReadOnly(readOnly); }
};
