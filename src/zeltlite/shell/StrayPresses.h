#pragma once

#include <QObject>
#include <QPointer>

class QWidget;

// Keeps away what nobody has meant: an Alt key that is held, and the second of two quick clicks or Alt keys where the
// window of the first has closed meanwhile, or another has opened. They would press whatever is there now: "Unlock", or
// "Ack" for an alarm that nobody has read.
class StrayPresses : public QObject {
 public:
  explicit StrayPresses(QObject* parent);

 private:
  struct Press {
    QPointer<QWidget> window;
    quint64 moment = 0;
    int key = 0;
  };

  bool eventFilter(QObject* receiver, QEvent* event) override;
  bool isStrayClick(QObject* receiver, const QEvent& event);
  bool isStrayKey(QObject* receiver, const QEvent& event);
  bool isStray(const Press& press, bool isSecond);

  Press last_;
  bool isLastStray_ = false;
  quint64 released_ = 0;  // the moment in which a key was released
};
