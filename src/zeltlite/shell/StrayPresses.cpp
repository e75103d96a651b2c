#include "zeltlite/shell/StrayPresses.h"

#include <QAbstractButton>
#include <QApplication>
#include <QCursor>
#include <QMdiSubWindow>
#include <QMouseEvent>
#include <QWindow>

// The screen's own window is asked first, and would give the keyboard to what is there.
static QWidget* widgetIn(const QWindow& window, QPoint place) {
  auto* widget = QWidget::find(window.winId());
  QWidget* inside = widget ? widget->childAt(widget->mapFromGlobal(place)) : nullptr;
  return inside ? inside : widget;
}

// An open menu is sent all clicks, also those beside it; a double click doesn't close it again.
static QWidget* windowOf(QObject* receiver, const QMouseEvent& click) {
  const QPoint place = click.globalPosition().toPoint();
  const bool isSentToMenu = click.type() == QEvent::MouseButtonPress && QApplication::activePopupWidget();
  auto* widget = isSentToMenu               ? QApplication::widgetAt(place)
                 : receiver->isWindowType() ? widgetIn(*static_cast<QWindow*>(receiver), place)
                                            : qobject_cast<QWidget*>(receiver);
  while (widget && !widget->isWindow() && !qobject_cast<QMdiSubWindow*>(widget)) widget = widget->parentWidget();
  return widget;
}

static bool pressesButton(const QObject* receiver, const QKeyEvent& key) {
  return key.modifiers().testFlag(Qt::AltModifier) ||
         (key.key() == Qt::Key_Space && qobject_cast<const QAbstractButton*>(receiver));
}

StrayPresses::StrayPresses(QObject* parent) : QObject(parent) {
  qApp->installEventFilter(this);
}

bool StrayPresses::eventFilter(QObject* receiver, QEvent* event) {
  switch (event->type()) {
    case QEvent::Close:
    case QEvent::WindowStateChange:
      if (const auto* window = qobject_cast<QWidget*>(receiver)) titleBarClicked(*window);
      return false;
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
      return isStray(receiver, static_cast<QMouseEvent&>(*event));
    case QEvent::KeyRelease:
      released_ = static_cast<QKeyEvent*>(event)->timestamp();
      return false;
    case QEvent::ShortcutOverride:
    case QEvent::KeyPress: {
      // A held key comes as a release and a press of one moment, which Qt takes for real ones when the second is late.
      const auto& key = static_cast<QKeyEvent&>(*event);
      const bool isHeld = key.isAutoRepeat() || (released_ != 0 && key.timestamp() == released_);
      if (!isHeld || !receiver->isWidgetType() || !pressesButton(receiver, key)) return false;
      event->accept();  // or it would still be a shortcut
      return true;
    }
    default:
      return false;
  }
}

bool StrayPresses::isStray(QObject* receiver, const QMouseEvent& click) {
  QWidget* window = windowOf(receiver, click);
  const bool isStray = window && window != clicked_ && follows(click);
  if (!isStray) clicked_ = window;
  place_ = click.globalPosition();
  moment_ = click.timestamp();
  button_ = click.button();
  closed_ = {};
  if (isStray && keptAway) keptAway();
  return isStray;
}

// Qt only marks the second of three clicks.
bool StrayPresses::follows(const QMouseEvent& click) const {
  if (click.type() == QEvent::MouseButtonDblClick) return true;
  const bool isSoon = click.timestamp() - moment_ < quint64(QApplication::doubleClickInterval());
  const bool isThere = (click.globalPosition() - place_).manhattanLength() <= QApplication::startDragDistance();
  return isThere && click.button() == button_ && (isSoon || !closed_.hasExpired());
}

// The click itself went to the window manager, which has the window closed or made smaller.
void StrayPresses::titleBarClicked(const QWidget& window) {
  const QPoint place = QCursor::pos();
  const QWindow* frame = window.windowHandle();  // on a busy desktop frameGeometry() of a widget can lack the frame
  if (!frame || !frame->frameGeometry().contains(place) || window.geometry().contains(place)) return;
  clicked_ = nullptr;
  place_ = place;
  button_ = Qt::LeftButton;
  closed_.setRemainingTime(QApplication::doubleClickInterval());
}
