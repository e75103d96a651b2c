#pragma once

#include <QTest>
#include <functional>

inline constexpr int kPatience = 120'000;  // milliseconds: as long as a loaded machine may need

// Events are handled meanwhile.
inline bool comesTrue(const std::function<bool()>& condition, int patience = kPatience) {
  return QTest::qWaitFor(condition, patience);
}
