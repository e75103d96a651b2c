#pragma once

#include <QIcon>

// For buttons that only the designer has, in the strokes of drawStrokes. The faint ones lie below.
QIcon symbol(const char* strokes, const char* faint = nullptr);
QIcon colourSymbol(const char* strokes, const QColor& colour);  // above a bar of the colour
