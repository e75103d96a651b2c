/*
 * Shows a fault's text and emits remind() at once, then every ten seconds until an empty text ends
 * it.
 */
#include "zeltlite/shell/notices/FaultBar.h"

FaultBar::FaultBar(QWidget* parent) : QLabel(parent) {
  setTextFormat(Qt::PlainText);
  setWordWrap(true);
  setAlignment(Qt::AlignCenter);
  setStyleSheet("FaultBar { background: #c62828; color: white; font-weight: bold; padding: 6px }");
  hide();
  reminder_.setInterval(std::chrono::seconds(10));
  connect(&reminder_, &QTimer::timeout, this, [this] { emit remind(text(), false); });
}

void FaultBar::showFault(const QString& text) {
  setText(text);
  setVisible(!text.isEmpty());
  if (text.isEmpty()) return reminder_.stop();
  // A new text during a fault is shown at once but reported with the next reminder.
  if (reminder_.isActive()) return;
  reminder_.start();
  emit remind(text, true);
}
