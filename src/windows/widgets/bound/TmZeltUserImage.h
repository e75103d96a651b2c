#pragma once

#include <QSize>
#include <cmath>

// The photo of a user on a page is a tenth higher than wide. The longer side of what was asked for gives way.
struct TmZeltUserImage {
  static QSize fitted(QSize asked) {
    if (asked.isEmpty()) return asked;
    if (asked.width() < asked.height()) return {asked.width(), int(std::lround(asked.width() * 1.1))};
    return {int(std::lround(asked.height() / 1.1)), asked.height()};
  }
};
