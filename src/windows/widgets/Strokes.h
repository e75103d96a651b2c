#pragma once

class QColor;
class QPainter;

// Draws a symbol on a field of 24 x 24, its strokes parted by "|": "x,y x,y ..." is a line through these points, closed
// and filled with a "#" before it; "o" followed by x,y,r is a circle.
void drawStrokes(QPainter& painter, const char* strokes, const QColor& ink, double width = 2);
