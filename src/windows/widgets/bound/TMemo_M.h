#pragma once

#include <QMimeData>
#include <QPlainTextEdit>

#include "windows/widgets/bound/BoundControl.h"

// Text of several lines. What is typed beyond its length is dropped; a longer stored text is shown whole.
class TMemo_M : public QPlainTextEdit, public BoundControl {
 public:
  explicit TMemo_M(int length = 0) : length_(length) {  // 0: any
    setTabChangesFocus(true);
    connect(this, &QPlainTextEdit::textChanged, this, [this] {
      keepToLength();
      tellChange();
    });
  }

  void setValue(const QVariant& value) override {
    accepted_ = int(value.toString().size());
    setPlainText(value.toString());
  }
  QVariant value() const override { return toPlainText().isEmpty() ? QVariant() : toPlainText(); }
  void setReadOnlyState(bool readOnly) override { setReadOnly(readOnly); }

 protected:
  // Qt 6.4 crashes when there is nothing to paste.
  void insertFromMimeData(const QMimeData* source) override {
    if (!source->formats().isEmpty()) QPlainTextEdit::insertFromMimeData(source);
  }

 private:
  void keepToLength() {
    const int excess = int(toPlainText().size()) - std::max(length_, accepted_);
    if (length_ > 0 && excess > 0) {
      QTextCursor cursor = textCursor();
      cursor.movePosition(QTextCursor::PreviousCharacter, QTextCursor::KeepAnchor, excess);
      cursor.removeSelectedText();
    }
    accepted_ = int(toPlainText().size());
  }

  const int length_;
  int accepted_ = 0;
};
