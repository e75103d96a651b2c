#pragma once

#include <QDeadlineTimer>
#include <QObject>
#include <QPointF>
#include <QPointer>
#include <functional>

class QMouseEvent;
class QWidget;

// Keeps away two presses that nobody has meant: clicks that follow each other at one place all belong to the window of
// the first, and a held key presses no button again. Where a window has closed or opened meanwhile, they would press
// what is there now.
class StrayPresses : public QObject {
 public:
  explicit StrayPresses(QObject* parent);

  std::function<void()> keptAway;  // is told of each such click

 private:
  bool eventFilter(QObject* receiver, QEvent* event) override;
  bool isStray(QObject* receiver, const QMouseEvent& click);
  bool follows(const QMouseEvent& click) const;
  void titleBarClicked(const QWidget& window);

  QPointer<QWidget> clicked_;  // the window that the last click was meant for
  QPointF place_;              // of the last click, on the screen
  quint64 moment_ = 0;
  Qt::MouseButton button_ = Qt::NoButton;
  QDeadlineTimer closed_;  // runs for a moment after a click on a title bar
  quint64 released_ = 0;   // the moment in which a key was released last
};
