#pragma once

#include <QWidget>
#include <vector>

#include "windows/widgets/Locked.h"
#include "windows/widgets/bound/BoundControl.h"

class TVEdit;

// A key of 16 or 32 bytes, each a small number, and above them the same as a text where it is one: letters, digits and
// a few signs, then zeros. Its value is the stored one for as long as the bytes in sight are.
class KeyEdit : public QWidget, public BoundControl {
 public:
  KeyEdit(bool hasText, bool isSecret);

  TVEdit* textEdit() const { return text_; }
  TVEdit* byteEdit(size_t place) const { return bytes_[place]; }
  int length() const { return length_; }
  void setLength(int length, bool takesBytes);
  void cutToLength();  // the operator has chosen it: what lies beyond is dropped
  void whenCut(std::function<void()> tell) { tellCut_ = std::move(tell); }  // when there was anything

  void setValue(const QVariant& value) override;
  QVariant value() const override;
  void setReadOnlyState(bool readOnly) override { setLocked(this, readOnly); }

 private:
  QByteArray bytes() const;
  void showBytes(const QByteArray& key);
  void showText();

  TVEdit* text_;
  std::vector<TVEdit*> bytes_;
  int length_ = 0;
  QVariant stored_;
  bool isShowing_ = false;  // one side follows the other
  std::function<void()> tellCut_;
};
