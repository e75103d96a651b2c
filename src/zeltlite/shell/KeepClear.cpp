/*
 * Compares the window's present place with the four corners of the screen and moves it to the one
 * where it covers the least.
 */
#include "zeltlite/shell/KeepClear.h"

#include <QScreen>
#include <QWidget>
#include <algorithm>

void keepClearOf(QWidget& window, const std::vector<QRect>& onScreen) {
  const QRect frame = window.frameGeometry();
  const auto hidden = [&](QPoint place) {
    std::vector<int> pixels;
    for (const QRect& sight : onScreen) {
      const QRect part = sight & QRect(place, frame.size());
      pixels.push_back(part.width() * part.height());
    }
    return pixels;
  };
  // The window's own screen is the first one until it is shown.
  const QRect places =
      window.parentWidget()->screen()->availableGeometry().adjusted(0, 0, -frame.width(), -frame.height());
  // Lists of pixels compare from the front, so {0, 500} beats {10, 0}. Among equals the first
  // wins: the window then stays put.
  const QPoint best = std::ranges::min(
      {frame.topLeft(), places.bottomRight(), places.bottomLeft(), places.topRight(), places.topLeft()}, {}, hidden);
  if (best != frame.topLeft()) window.move(best);
}
