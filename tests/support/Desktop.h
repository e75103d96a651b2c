#pragma once

#include <gtest/gtest.h>

#include <QPoint>
#include <QProcess>

#include "machine/programs/RunCaptured.h"
#include "support/Waiting.h"

// Works the windows of a program that a test has started.

inline bool hasKeyboard(const QString& caption) {
  return RunCaptured("xdotool", {"getactivewindow", "getwindowname"}).output.trimmed() == caption;
}

inline void press(const QString& caption, const QString& keys) {
  ASSERT_TRUE(comesTrue([&] { return hasKeyboard(caption); })) << caption.toStdString();
  RunCaptured("xdotool", QStringList{"key"} + keys.split(' '));
}

// Presses a key that closes a box, and again while that box stays: one that is just coming up can miss a key.
inline void pressUntilGone(const QString& caption, const QString& key) {
  const auto activeWindow = [] { return RunCaptured("xdotool", {"getactivewindow"}).output; };
  ASSERT_TRUE(comesTrue([&] { return hasKeyboard(caption); })) << caption.toStdString();
  const auto box = activeWindow();
  ASSERT_TRUE(comesTrue([&] {
    RunCaptured("xdotool", {"key", key});
    return comesTrue([&] { return activeWindow() != box || !hasKeyboard(caption); }, 5000);
  })) << caption.toStdString();
}

// With the mouse itself, so quickly that the clicks follow each other. This program goes on meanwhile.
inline void clickOnScreen(QPoint place, int times = 1, int button = 1) {
  QProcess mouse;
  mouse.start("xdotool", {"mousemove", QString::number(place.x()), QString::number(place.y()), "click", "--repeat",
                          QString::number(times), "--delay", "60", QString::number(button)});
  ASSERT_TRUE(comesTrue([&] { return mouse.state() == QProcess::NotRunning; }));
  QTest::qWait(50);
}
