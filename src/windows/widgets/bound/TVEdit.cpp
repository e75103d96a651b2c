#include "windows/widgets/bound/TVEdit.h"

#include <QAction>
#include <QApplication>
#include <QClipboard>
#include <QFocusEvent>
#include <QPointer>
#include <QStackedWidget>
#include <QStyle>
#include <QStyleOptionFrame>
#include <algorithm>

#include "windows/dialogs/Questions.h"
#include "windows/widgets/NextInput.h"
#include "windows/widgets/Pictures.h"
#include "windows/widgets/TypeAnew.h"

namespace {

// A secret is readable from the first key until the edit is left: that would show a stored one put in meanwhile.
void endTyping(QLineEdit& edit) {
  if (edit.echoMode() != QLineEdit::PasswordEchoOnEdit) return;
  edit.setEchoMode(QLineEdit::Password);
  edit.setEchoMode(QLineEdit::PasswordEchoOnEdit);
}

// Whether the operator has turned to another page since; a closed window hides its edits too.
bool isOnTurnedPage(const QWidget* widget) {
  while (widget && !widget->isHidden()) widget = widget->parentWidget();
  auto* pages = widget ? qobject_cast<QStackedWidget*>(widget->parentWidget()) : nullptr;
  return pages && pages->isVisible();
}

}  // namespace

TVEdit::TVEdit(const ValueKind& kind, ValueUse use) : use_(use) {
  SetValidateNo(kind);
  connect(this, &QLineEdit::textChanged, this, [this] { tellChange(); });
  connect(this, &QLineEdit::textEdited, this, [this] { isFresh_ = false; });
}

void TVEdit::SetValidateNo(const ValueKind& kind) {
  const auto whole = [](const ValueKind& of) {
    return std::tie(of.code, of.label, of.minimum, of.maximum, of.disabled, of.gap.first, of.gap.last);
  };
  if (whole(kind) == whole(kind_)) return;
  kind_ = kind;
  if (kind.hasRange()) {
    setToolTip(hint(kind, use_));
    digits_ = std::max(digits_, int(QString::number(kind.maximum).size()));
  }
  updateGeometry();
}

void TVEdit::setPick(std::function<void()> pick) {
  if (!pickButton_) {
    pickButton_ = addAction(icon(Picture::Pick), TrailingPosition);
    pickButton_->setToolTip("Choose from a list");
    pickButton_->setEnabled(!isReadOnly());
    connect(pickButton_, &QAction::triggered, this, [this] { pick_(); });
  }
  pick_ = std::move(pick);
  pickButton_->setVisible(bool(pick_));
  updateGeometry();
}

std::optional<int> TVEdit::number() const {
  bool isNumber = false;
  const int number = text().toInt(&isNumber);
  return isNumber ? std::optional(number) : std::nullopt;
}

// Or parts, as a telephone number has.
bool TVEdit::hasWords() const {
  return std::ranges::any_of(text(), [](QChar sign) { return sign.isLetter() || sign.isSpace(); });
}

bool TVEdit::finish() {
  setModified(false);
  if (isEmptiedByZero_ && number() == 0) clear();
  if (text() == remembered_) return true;
  if (!accept(Blank::Allowed)) return false;
  emit left();
  return true;
}

void TVEdit::finishLater() {
  beforeNextInput(this, [this] { finish(); });
}

bool TVEdit::ValidateValue() {
  return accept(mandatory_ ? Blank::Refused : Blank::Allowed);
}

bool TVEdit::accept(Blank blank) {
  const QString fault = check(kind_, text(), use_, blank);
  if (fault.isEmpty()) {
    RememberText();
    return true;
  }
  const QString message = refusal_.isEmpty() ? fault : refusal_;  // the refusal may follow the text
  endTyping(*this);
  RestoreText();
  const QPointer<TVEdit> self(this);
  showError(this, message);
  if (self) typeAnew(this);
  return false;
}

// Whoever gives many records a value, with the keyboard in its field, types the next one over what is shown then. But
// where a record is only shown anew, since something else in it has changed, the cursor stays among its words.
void TVEdit::setValue(const QVariant& value) {
  const bool isOther = text() != value.toString();
  endTyping(*this);
  if (isOther) setText(value.toString());
  setModified(false);
  given_ = text();
  RememberText();
  if (isOther) setCursorPosition(0);
  if ((isOther || !hasWords()) && window()->focusWidget() == this) selectAll();
  isFresh_ = true;
}

void TVEdit::changeEvent(QEvent* event) {
  QLineEdit::changeEvent(event);
  if (event->type() == QEvent::ReadOnlyChange && pickButton_) pickButton_->setEnabled(!isReadOnly());
}

void TVEdit::focusInEvent(QFocusEvent* event) {
  QLineEdit::focusInEvent(event);
  // After another window or a menu, more digits behind or before a number would make it another one.
  const bool isBack = event->reason() == Qt::OtherFocusReason || event->reason() == Qt::MenuBarFocusReason;
  if (showsDots() || (kind_.hasRange() && isBack)) selectAll();
  isFresh_ = true;
  if (!isModified()) RememberText();  // what was typed before an interruption is still to be taken
}

void TVEdit::focusOutEvent(QFocusEvent* event) {
  QLineEdit::focusOutEvent(event);
  if (event->reason() == Qt::PopupFocusReason) return;
  if (event->reason() != Qt::ActiveWindowFocusReason) return leaveLater();
  // What an alarm has opened meanwhile, or a click, may have the keyboard as soon as this window is back.
  disconnect(away_);
  away_ = connect(qApp, &QApplication::focusChanged, this, [this](const QWidget*, const QWidget* now) {
    if (!now || now->window() != window()) return;
    disconnect(away_);
    leaveLater();
  });
}

// The answer waits until the focus has arrived elsewhere, since it can be a box or another record.
void TVEdit::leaveLater() {
  beforeNextInput(this, [this] {
    if (!hasFocus() && (isVisible() || isOnTurnedPage(this))) finish();
  });
}

void TVEdit::contextMenuEvent(QContextMenuEvent* event) {
  if (canPick()) return pick_();
  if (isFresh_ && !hasWords()) selectAll();  // to be copied, or replaced by what is pasted
  QLineEdit::contextMenuEvent(event);
}

void TVEdit::mouseDoubleClickEvent(QMouseEvent* event) {
  if (!canPick()) return QLineEdit::mouseDoubleClickEvent(event);
  selectAll();  // for who only looks the number up, and types it
  pick_();
}

// The first click in a number, date or PIN selects it, as Tab does; the next one sets the cursor. A key takes the place
// of a hidden secret, too. So does what is pasted: nobody sees between which dots the cursor is.
void TVEdit::mouseReleaseEvent(QMouseEvent* event) {
  const bool isFirst = std::exchange(isFresh_, false);
  if (!showsDots()) {
    QLineEdit::mouseReleaseEvent(event);
    const bool isClick = selectedText().size() < 2;  // a hand may tremble
    if (isFirst && !hasWords() && event->button() == Qt::LeftButton && isClick) selectAll();
    return;
  }
  selectAll();
  const QString marked = QGuiApplication::clipboard()->text(QClipboard::Selection);
  if (event->button() == Qt::MiddleButton && !isReadOnly() && !marked.isEmpty()) insert(marked);
}

// As wide as what may be typed.
QSize TVEdit::sizeHint() const {
  const int longest = kind_.hasRange() ? digits_ : maxLength();
  const QChar sign =
      echoMode() == Normal ? QChar('0') : QChar(style()->styleHint(QStyle::SH_LineEdit_PasswordCharacter));
  const int width = fontMetrics().horizontalAdvance(sign) * std::clamp(longest, 4, 40) + 16 + (pickButton_ ? 36 : 0);
  return {width, QLineEdit::sizeHint().height()};
}
