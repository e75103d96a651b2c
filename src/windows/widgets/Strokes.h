#pragma once

#include <QIcon>
#include <functional>

// Draws a symbol on a field of 24 x 24, its strokes parted by "|": "x,y x,y ..." is a line through these points, closed
// and filled with a "#" before it; "o" followed by x,y,r is a circle.
void drawStrokes(QPainter& painter, const char* strokes, const QColor& ink, double width = 2);

// Of symbols on buttons and in menus: legible on a dark desktop, too.
QColor ink();

// What is drawn on that field, sharp in menus and on buttons, also on a screen of twice the scale.
QIcon drawnIcon(const std::function<void(QPainter&)>& draw);
