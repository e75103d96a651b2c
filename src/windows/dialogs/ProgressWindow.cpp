/*
 * Delays the window by a single-shot timer: begin() starts it, its timeout shows the window, and
 * end() cancels or hides.
 */
#include "windows/dialogs/ProgressWindow.h"

#include <QProgressBar>

namespace {

constexpr int kAWhile = 400;  // milliseconds

}  // namespace

ProgressWindow::ProgressWindow(const QString& caption, QWidget* parent)
    : QDialog(parent, Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint) {
  setWindowTitle(caption);
  appear_.setSingleShot(true);
  appear_.setInterval(kAWhile);
  connect(&appear_, &QTimer::timeout, this, &QWidget::show);
}

void ProgressWindow::begin() {
  // Can be called with every report: a running timer isn't restarted, or frequent reports would
  // put the window off forever.
  if (!isVisible() && !appear_.isActive()) appear_.start();
}

void ProgressWindow::end() {
  appear_.stop();
  hide();
}

void ProgressWindow::setGauge(QProgressBar& gauge, int percent) {
  // A range of 0 to 0 makes Qt show a busy bar.
  gauge.setMaximum(percent == kInWork ? 0 : 100);
  gauge.setValue(percent);
}
