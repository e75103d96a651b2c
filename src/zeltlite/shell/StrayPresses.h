#pragma once

#include <QObject>
#include <QPointer>

class QWidget;

// Keeps away what nobody has meant: a key for a button that is held, and the second of two quick clicks or such keys
// where the window of the first has closed meanwhile, or another has opened; also any click that was made before the
// windows became what they are now. They would press whatever is there now: "Unlock", or "Ack" for an alarm that nobody
// has read.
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
  bool hasWaited(quint64 moment) const;

  Press last_;
  bool isLastStray_ = false;
  quint64 released_ = 0;  // the moment in which a key was released
  quint32 changed_ = 0;   // the moment in which a window came or went
};
