#pragma once

#include <QObject>
#include <QPointer>

class QWidget;

// Keeps away two presses that nobody has meant: the second of two clicks belongs to the window of the first, and a held
// key presses no button again. Where a window has closed or opened meanwhile, they would press what is there now.
class StrayPresses : public QObject {
 public:
  explicit StrayPresses(QObject* parent);

 private:
  bool eventFilter(QObject* receiver, QEvent* event) override;

  QPointer<QWidget> clicked_;  // the window of the last click
  quint64 released_ = 0;       // the moment in which a key was released last
};
