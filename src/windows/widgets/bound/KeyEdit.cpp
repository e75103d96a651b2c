/*
 * Shows one key as up to 32 byte fields and as a text above them. The byte fields hold the key:
 * typed text is spread over them, and a typed byte rebuilds the text, with isShowing_ keeping one
 * from answering the other. The loaded value is kept beside them, so that value() can give it back
 * unchanged while the bytes in sight still match it.
 */
#include "windows/widgets/bound/KeyEdit.h"

#include <QGridLayout>
#include <QScopedValueRollback>

#include "windows/widgets/OneLine.h"
#include "windows/widgets/bound/TVEdit.h"

namespace {

constexpr int kShortKey = 16;
constexpr int kLongKey = 32;
constexpr int kInRow = 8;

QRegularExpression keyText() {
  return QRegularExpression(QRegularExpression::anchoredPattern("[A-Za-z0-9 .&-]*"));
}

}  // namespace

KeyEdit::KeyEdit(bool hasText, bool isSecret) : text_(new TVEdit) {
  auto* grid = new QGridLayout(this);
  grid->setContentsMargins(0, 0, 0, 0);
  grid->setSpacing(3);
  grid->addWidget(text_, 0, 0, 1, kInRow);
  text_->setVisible(hasText);
  text_->setSecret(isSecret);
  text_->setValidator(new OneLine(keyText(), text_));
  text_->setToolTip("The key as a text: letters, digits, blank, . - and &");
  text_->whenChanged([this] {
    if (isShowing_) return;
    showBytes(text_->text().toLatin1());
    tellChange();
  });
  for (int i = 0; i < kLongKey; ++i) {
    auto* edit = bytes_.emplace_back(new TVEdit(VFT_GENERAL_0TO255));
    edit->setMaxLength(3);
    edit->setSecret(isSecret);
    edit->whenChanged([this] {
      if (isShowing_) return;
      showText();
      tellChange();
    });
    grid->addWidget(edit, 1 + i / kInRow, i % kInRow);
  }
  setFocusProxy(hasText ? text_ : bytes_.front());
  // The length is still 0 here, so this also sets the text's maximum length.
  setLength(kShortKey, true);
}

void KeyEdit::setLength(int length, bool takesBytes) {
  for (int i = 0; i < kLongKey; ++i) {
    // A field beyond the length is only hidden: its number stays and is back when the length grows
    // again.
    bytes_[size_t(i)]->setVisible(i < length);
    bytes_[size_t(i)]->setEnabled(i < length && takesBytes);
  }
  if (std::exchange(length_, length) != length) showText();
}

void KeyEdit::cutToLength() {
  // Must be looked up before showBytes, which puts zeros into the fields beyond the length.
  const bool isCut = std::any_of(bytes_.begin() + length_, bytes_.end(),
                                 [](const TVEdit* edit) { return edit->number().value_or(0) != 0; });
  const QByteArray key = bytes();
  // Otherwise value() would find the first bytes equal and give back the longer stored key. A null
  // stays null.
  if (!stored_.isNull()) stored_ = key;
  showBytes(key);
  if (isCut && tellCut_) tellCut_();
}

void KeyEdit::setValue(const QVariant& value) {
  stored_ = value;
  showBytes(value.toByteArray());
  showText();
  tellChange();
}

QVariant KeyEdit::value() const {
  const QByteArray key = bytes();
  // The stored key is padded with zeros or cut for the comparison: at length 16, one of 5 bytes
  // equals the same 5 with 11 zeros behind them, and is returned as the 5.
  return key == stored_.toByteArray().leftJustified(length_, '\0', true) ? stored_ : key;
}

QByteArray KeyEdit::bytes() const {
  QByteArray key;
  for (int i = 0; i < length_; ++i) key += char(bytes_[size_t(i)]->number().value_or(0));
  return key;
}

void KeyEdit::showBytes(const QByteArray& key) {
  const QScopedValueRollback showing(isShowing_, true);
  // Through uchar, since a byte of 200 would read as -56 where char is signed.
  for (int i = 0; i < kLongKey; ++i) bytes_[size_t(i)]->setValue(i < key.size() ? int(uchar(key[i])) : 0);
}

void KeyEdit::showText() {
  const QScopedValueRollback showing(isShowing_, true);
  // Zeros at the end are padding: 65, 66 and fourteen zeros read as "AB". A zero further in fails
  // the pattern and leaves the text empty.
  QByteArray key = bytes();
  while (key.endsWith('\0')) key.chop(1);
  const QString text = QString::fromLatin1(key.data(), key.size());
  // Set before the text, which would otherwise be cut to the former length when the key grows.
  text_->setMaxLength(length_);
  text_->setValue(keyText().match(text).hasMatch() ? text : QString());
}
