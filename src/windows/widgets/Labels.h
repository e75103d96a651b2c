#pragma once

#include <QLabel>

// Bold, and so many times as large.
inline void emphasize(QWidget& widget, double size = 1) {
  QFont font = widget.font();
  font.setBold(true);
  font.setPointSizeF(font.pointSizeF() * size);
  widget.setFont(font);
}

inline QLabel* boldLabel(const QString& text, double size = 1) {
  auto* label = new QLabel(text);
  emphasize(*label, size);
  return label;
}

inline QLabel* paragraph(const QString& text) {
  auto* label = new QLabel(text);
  label->setTextFormat(Qt::PlainText);
  label->setWordWrap(true);
  return label;
}

// Red letters, for a light desktop or a dark one.
inline void setRedText(QLabel& label, const QString& text) {
  if (label.text() == text) return;
  const bool isDark = label.palette().color(QPalette::Window).lightness() < 128;
  label.setStyleSheet(isDark ? "color: #ff8a80" : "color: #c62828");
  label.setText(text);
}

// A bar that can't be overlooked.
inline QLabel* warningBar(const QString& text = {}) {
  auto* label = paragraph(text);
  label->setStyleSheet("background: #c62828; color: white; font-weight: bold; padding: 6px");
  return label;
}
