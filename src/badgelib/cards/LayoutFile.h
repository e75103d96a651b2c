#pragma once

#include "badgelib/cards/CardLayout.h"

// A layout as a ".QR" file, which is JSON. Failures are CardErrors with the reason.
CardLayout readLayout(const QString& path);
// Only what can be read again, and wholly or not at all.
void writeLayout(const CardLayout& layout, const QString& path);
