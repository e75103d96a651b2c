#include "zeltlite/shell/StrayPresses.h"

#include <QAbstractButton>
#include <QApplication>
#include <QMdiSubWindow>
#include <QMouseEvent>

// The screen's own window is asked first, and would give the keyboard to what is there.
static QWidget* windowOf(QObject* receiver, const QMouseEvent& click) {
  auto* widget = receiver->isWindowType() ? QApplication::widgetAt(click.globalPosition().toPoint())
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
    case QEvent::MouseButtonPress:
      // The screen's own window is sent one before each double click, too.
      if (receiver->isWidgetType()) clicked_ = windowOf(receiver, static_cast<QMouseEvent&>(*event));
      return false;
    case QEvent::MouseButtonDblClick: {
      const QWidget* window = windowOf(receiver, static_cast<QMouseEvent&>(*event));
      return window && window != clicked_;
    }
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
