#include "windows/program/SuiteStyle.h"

#include <QComboBox>
#include <QDialogButtonBox>
#include <QGroupBox>
#include <QKeyEvent>
#include <QLabel>
#include <QLayout>
#include <QLineEdit>
#include <QMenu>
#include <QPainter>
#include <QPushButton>
#include <QSlider>
#include <QTreeView>

#include "windows/lists/LineHeight.h"

namespace {

QIcon sign(const QString& letter, const QColor& colour) {
  constexpr int kSide = 128;
  QPixmap pixmap(kSide, kSide);
  pixmap.fill(Qt::transparent);
  QPainter painter(&pixmap);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(Qt::NoPen);
  painter.setBrush(colour);
  painter.drawEllipse(pixmap.rect().marginsRemoved({4, 4, 4, 4}));
  QFont font;
  font.setBold(true);
  font.setPixelSize(kSide * 2 / 3);
  painter.setFont(font);
  painter.setPen(Qt::white);
  painter.drawText(pixmap.rect(), Qt::AlignCenter, letter);
  painter.end();
  return pixmap;
}

// Qt measures "&To" with the o tucked under the T, but draws the underlined letter apart, and cuts off the last one.
void keepLastLetter(QLabel& label) {
  if (!label.buddy() || !label.text().contains('&')) return;
  QFont font = label.font();
  font.setKerning(false);
  label.setFont(font);
}

// Qt takes the buttons in the order of their making, but begins at the leftmost: Tab never comes to older ones.
void tabAsShown(const QDialogButtonBox& buttons) {
  QWidget* before = nullptr;
  for (int i = 0; i < buttons.layout()->count(); ++i) {
    QWidget* button = buttons.layout()->itemAt(i)->widget();
    if (button && before) QWidget::setTabOrder(before, button);
    if (button) before = button;
  }
}

bool endsRightClick(const QEvent& event) {
  return event.type() == QEvent::MouseButtonRelease &&
         static_cast<const QMouseEvent&>(event).button() == Qt::RightButton;
}

bool isTurnedByWheel(const QObject* widget) {
  return qobject_cast<const QComboBox*>(widget) || qobject_cast<const QAbstractSpinBox*>(widget) ||
         qobject_cast<const QSlider*>(widget);
}

bool isNumberBox(const QObject* widget) {
  return qobject_cast<const QAbstractSpinBox*>(widget) && !qobject_cast<const QDateTimeEdit*>(widget);
}

}  // namespace

void SuiteStyle::polish(QWidget* widget) {
  QProxyStyle::polish(widget);
  if (auto* label = qobject_cast<QLabel*>(widget)) keepLastLetter(*label);
  if (auto* buttons = qobject_cast<QDialogButtonBox*>(widget)) tabAsShown(*buttons);
  if (auto* edit = qobject_cast<QDateTimeEdit*>(widget)) dateTyping_.serve(*edit);
  if (auto* edit = qobject_cast<QLineEdit*>(widget)) {
    if (!edit->validator()) edit->setValidator(&oneLine_);
    // Qt takes a text for unchanged that a validator has put right.
    connect(edit, &QLineEdit::textEdited, edit, [edit] { edit->setModified(true); });
  }
  if (isTurnedByWheel(widget) && widget->focusPolicy() == Qt::WheelFocus) widget->setFocusPolicy(Qt::StrongFocus);
  if (qobject_cast<QAbstractButton*>(widget) || qobject_cast<QGroupBox*>(widget) || qobject_cast<QMenu*>(widget) ||
      isTurnedByWheel(widget))
    widget->installEventFilter(this);
  if (isNumberBox(widget)) widget->findChild<QLineEdit*>()->installEventFilter(this);
}

// Some desktops let Enter press any button that has the keyboard: a box that was just ticked would be turned back, and
// a held key would unlock a door again and again. There a frame also keeps it from the dialog's own button.
//
// And the first click in a number selects it, as Tab does: who wants 2 copies instead of 1 would get 12.
//
// A menu opens when the right button is pressed. If the hand moved by a hair before it let go, that would choose the
// entry beside the mouse, such as a door's "Disable".
//
// The wheel scrolls. It must change no value on the way, nor have the next letters do so: a purge became a daily one.
bool SuiteStyle::eventFilter(QObject* widget, QEvent* event) {
  if (qobject_cast<QMenu*>(widget)) return endsRightClick(*event);
  if (event->type() == QEvent::Wheel && isTurnedByWheel(widget)) {
    event->ignore();  // it is for what lies around
    return true;
  }
  if (isNumberBox(widget)) {
    if (event->type() == QEvent::FocusIn) untouched_ = widget;
    if (event->type() == QEvent::KeyPress) untouched_ = nullptr;
    return false;
  }
  if (isNumberBox(widget->parent())) {
    if (event->type() == QEvent::MouseButtonRelease && std::exchange(untouched_, nullptr) == widget->parent())
      QMetaObject::invokeMethod(static_cast<QAbstractSpinBox*>(widget->parent()), &QAbstractSpinBox::selectAll,
                                Qt::QueuedConnection);  // the click itself sets the cursor
    return false;
  }
  if (event->type() != QEvent::KeyPress || isTurnedByWheel(widget)) return false;
  const int key = static_cast<QKeyEvent*>(event)->key();
  const auto* command = qobject_cast<QPushButton*>(widget);
  const bool isMeant = command && (command->autoDefault() || command->isDefault());
  if (isMeant || (key != Qt::Key_Return && key != Qt::Key_Enter)) return false;
  event->ignore();  // it is for the window
  return true;
}

int SuiteStyle::styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                          QStyleHintReturn* more) const {
  // Where a double click switches an alarm or a system off, a click must do nothing, whatever the desktop is used to.
  if (hint == SH_DialogButtonBox_ButtonsHaveIcons || hint == SH_ItemView_ActivateItemOnSingleClick) return 0;
  return QProxyStyle::styleHint(hint, option, widget, more);
}

QSize SuiteStyle::sizeFromContents(ContentsType type, const QStyleOption* option, const QSize& contents,
                                   const QWidget* widget) const {
  constexpr int kBetweenColumns = 8;
  const QSize size = QProxyStyle::sizeFromContents(type, option, contents, widget);
  if (type != CT_ItemViewItem || !qobject_cast<const QTreeView*>(widget)) return size;
  return {size.width() + kBetweenColumns, std::max(size.height(), lineHeight())};
}

QIcon SuiteStyle::standardIcon(StandardPixmap picture, const QStyleOption* option, const QWidget* widget) const {
  if (picture == SP_MessageBoxInformation) return sign("i", "#2c4f7c");
  if (picture == SP_MessageBoxQuestion) return sign("?", "#2c4f7c");
  if (picture == SP_MessageBoxWarning) return sign("!", "#d98200");
  if (picture == SP_MessageBoxCritical) return sign("×", "#c62828");
  return QProxyStyle::standardIcon(picture, option, widget);
}
