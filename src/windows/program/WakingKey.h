#pragma once

#include <QDeadlineTimer>
#include <QObject>

// The key that wakes a dark screen does nothing else. A space or Enter would press the button that was clicked last,
// hours ago, and open the door again that it opened; Escape would stop an update of the database.
class WakingKey : public QObject {
 public:
  explicit WakingKey(QObject* application, std::chrono::milliseconds darkAfter = std::chrono::minutes(1));

 protected:
  bool eventFilter(QObject* receiver, QEvent* event) override;

 private:
  const std::chrono::milliseconds darkAfter_;
  QDeadlineTimer dark_;
  bool isHeld_ = false;
};
