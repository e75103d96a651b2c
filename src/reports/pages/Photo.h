#pragma once

#include <optional>

#include "reports/pages/Page.h"

// A stored photo, as large as fits the place in its own proportions, and with no more dots than are printed. Nothing
// when it can't be read, or would need too much memory.
std::optional<PageMark> photoIn(const QRectF& place, const QByteArray& stored, int dotsPerInch = 200);
