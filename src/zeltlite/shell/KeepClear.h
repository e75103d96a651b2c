#pragma once

#include <QRect>
#include <vector>

class QWidget;

// Moves a window that lies above the main one to a corner of the screen, if it hides something of this. There it hides
// as little as it can, and least of the first.
void keepClearOf(QWidget& window, const std::vector<QRect>& onScreen);
