#pragma once

#include <QKeyEvent>
#include <QWidget>

// An Escape that no control wants closes the window, as it does an editor. Not for those that watch. Gives the window
// back.
inline QWidget* closedByEscape(QWidget* window) {
  struct Closer : QObject {
    using QObject::QObject;
    bool eventFilter(QObject* window, QEvent* event) override {
      if (event->type() != QEvent::KeyPress || !static_cast<QKeyEvent*>(event)->matches(QKeySequence::Cancel))
        return false;
      event->accept();
      static_cast<QWidget*>(window)->close();
      return true;
    }
  };
  window->installEventFilter(new Closer(window));
  return window;
}
