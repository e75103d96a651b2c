#pragma once

#include <QDialog>
#include <QTimer>

class QProgressBar;

// A window that only tells how far some work is: the work ends it, not the operator. It appears when the work takes a
// while, so that a short one passes unseen.
class ProgressWindow : public QDialog {
  Q_OBJECT

 public:
  ProgressWindow(const QString& caption, QWidget* parent);

 protected:
  void begin();
  void end();

  static constexpr int kInWork = -1;  // a percentage that isn't known
  static void setGauge(QProgressBar& gauge, int percent);

 private:
  QTimer appear_;
};
