#include "zeltlite/shell/StrayPresses.h"

#include <QAbstractButton>
#include <QApplication>
#include <QMdiSubWindow>
#include <QMouseEvent>
#include <chrono>

static QWidget* windowOf(QObject* receiver) {
  auto* widget = qobject_cast<QWidget*>(receiver);
  while (widget && !widget->isWindow() && !qobject_cast<QMdiSubWindow*>(widget)) widget = widget->parentWidget();
  return widget;
}

// What closes within the main window hides its contents alone.
static bool isWindow(QObject* receiver) {
  const auto* widget = qobject_cast<QWidget*>(receiver);
  if (!widget || widget->windowType() == Qt::Popup || widget->windowType() == Qt::ToolTip) return false;
  return widget->isWindow() || qobject_cast<QMdiSubWindow*>(widget->parentWidget());
}

// As the display counts them, unless it belongs to another computer.
static quint32 milliseconds() {
  return quint32(std::chrono::steady_clock::now().time_since_epoch() / std::chrono::milliseconds(1));
}

StrayPresses::StrayPresses(QObject* parent) : QObject(parent) {
  qApp->installEventFilter(this);
}

bool StrayPresses::eventFilter(QObject* receiver, QEvent* event) {
  switch (event->type()) {
    case QEvent::Show:
    case QEvent::Hide:
      if (isWindow(receiver)) changed_ = milliseconds();
      return false;
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
      return isStrayClick(receiver, *event);
    case QEvent::KeyRelease:
      released_ = static_cast<QKeyEvent*>(event)->timestamp();
      return false;
    case QEvent::ShortcutOverride:
    case QEvent::KeyPress:
      if (!isStrayKey(receiver, *event)) return false;
      event->accept();  // or it would still be a shortcut
      return true;
    default:
      return false;
  }
}

bool StrayPresses::isStrayClick(QObject* receiver, const QEvent& event) {
  const auto& click = static_cast<const QMouseEvent&>(event);
  const bool isSecond = event.type() == QEvent::MouseButtonDblClick;
  if (receiver->isWindowType()) {
    // The screen's window is asked first, or what is there would get the keyboard nevertheless.
    QWidget* menu = QApplication::activePopupWidget();
    receiver = menu ? menu : QApplication::widgetAt(click.globalPosition().toPoint());
    if (!isSecond || !receiver) return hasWaited(click.timestamp());
  }
  if (!receiver->isWidgetType()) return false;
  return isStray({.window = windowOf(receiver), .moment = click.timestamp()}, isSecond) || hasWaited(click.timestamp());
}

// A held key comes as a release and a press of the same moment, which Qt takes for real ones when the second isn't
// there yet.
bool StrayPresses::isStrayKey(QObject* receiver, const QEvent& event) {
  if (!receiver->isWidgetType()) return false;  // the screen's window gets each key first, and holds all of ours
  constexpr quint64 kUnseen = 1000;  // milliseconds; whoever presses in a rhythm doesn't see so soon what has changed
  const auto& key = static_cast<const QKeyEvent&>(event);
  const bool isForButton = key.key() == Qt::Key_Space && qobject_cast<QAbstractButton*>(receiver);
  if ((!key.modifiers().testFlag(Qt::AltModifier) || key.key() == Qt::Key_Alt) && !isForButton) return false;
  if (key.isAutoRepeat() || (released_ != 0 && key.timestamp() == released_)) return true;
  const Press press{.window = windowOf(receiver), .moment = key.timestamp(), .key = key.key()};
  const bool isUnseen = press.moment - last_.moment < kUnseen || hasWaited(press.moment);
  return isStray(press, press.key == last_.key && isUnseen);
}

// Whether the program was busy then, and a window has come or gone before it got to the press.
bool StrayPresses::hasWaited(quint64 moment) const {
  constexpr quint32 kLongest = 60'000;  // beyond that the display has another clock
  const quint32 time = changed_ - quint32(moment);
  return time > 0 && time < kLongest;
}

// The same press comes several times: to a control, and to those around it when that doesn't take it.
bool StrayPresses::isStray(const Press& press, bool isSecond) {
  if (press.moment == last_.moment) return isLastStray_;
  const Press before = std::exchange(last_, press);
  isLastStray_ = isSecond && before.window != press.window;
  if (isLastStray_) last_.window = before.window;  // a third one in the same rhythm means it, too
  return isLastStray_;
}
