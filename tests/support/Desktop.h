#pragma once

#include <gtest/gtest.h>

#include <QTest>

#include "machine/programs/RunCaptured.h"

// Works the windows of a program that a test has started.

inline constexpr int kPatience = 120'000;

inline bool eventually(const std::function<bool()>& condition) {
  return QTest::qWaitFor(condition, kPatience);
}

inline bool hasKeyboard(const QString& caption) {
  return RunCaptured("xdotool", {"getactivewindow", "getwindowname"}).output.trimmed() == caption;
}

inline void press(const QString& caption, const QString& keys) {
  ASSERT_TRUE(eventually([&] { return hasKeyboard(caption); })) << caption.toStdString();
  RunCaptured("xdotool", QStringList{"key"} + keys.split(' '));
}

// Presses a key that closes a box, and again while that box stays: one that is just coming up can miss a key.
inline void pressUntilGone(const QString& caption, const QString& key) {
  const auto activeWindow = [] { return RunCaptured("xdotool", {"getactivewindow"}).output; };
  ASSERT_TRUE(eventually([&] { return hasKeyboard(caption); })) << caption.toStdString();
  const auto box = activeWindow();
  ASSERT_TRUE(eventually([&] {
    RunCaptured("xdotool", {"key", key});
    return QTest::qWaitFor([&] { return activeWindow() != box || !hasKeyboard(caption); }, 5000);
  })) << caption.toStdString();
}
