#pragma once

#include <QWidget>

#include "database/longwork/LongJob.h"

class QLabel;
class QProgressBar;

// The blinking lamp with what the worker does, and how far its job has come.
class StatusLine : public QWidget {
 public:
  enum class State { Performing, Ready, Error };

  explicit StatusLine(std::function<State()> state);

  void showProgress(const LongJob::Progress& progress);

 protected:
  void resizeEvent(QResizeEvent* event) override;

 private:
  void tick();
  void fitText();

  const std::function<State()> state_;
  bool isOn_ = false;
  QString text_;
  QLabel *Image1, *lblStatus, *step_;
  QProgressBar* gauge_;
};
