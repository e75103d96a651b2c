#pragma once

#include <QApplication>
#include <QFontMetrics>

// Of a row in any list.
inline int lineHeight() {
  return QFontMetrics(QApplication::font()).height() + 6;
}
