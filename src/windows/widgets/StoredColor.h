#pragma once

#include <QColor>

// Colours are stored as numbers with red in the low byte.
inline QColor colorOfStored(int stored) {
  return QColor(stored & 0xFF, stored >> 8 & 0xFF, stored >> 16 & 0xFF);
}
inline int storedColor(const QColor& color) {
  return color.red() | color.green() << 8 | color.blue() << 16;
}
