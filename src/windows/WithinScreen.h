#pragma once

#include <QScreen>
#include <QWidget>

// Gives a window that size, or what its screen holds beside the window's frame.
inline void resizeWithinScreen(QWidget& window, QSize wanted) {
  window.resize(wanted.boundedTo(window.screen()->availableSize() * 0.9));
}
