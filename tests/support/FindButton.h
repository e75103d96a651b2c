#pragma once

#include <gtest/gtest.h>

#include <QAbstractButton>
#include <QApplication>
#include <QTest>

// Those with just this caption, and then those that have it with a key marked, or as their hint.
inline QList<QAbstractButton*> buttonsCalled(const QWidget* window, const QString& caption) {
  QList<QAbstractButton*> exact, alike;
  for (auto* button : window->findChildren<QAbstractButton*>()) {
    if (button->text() == caption)
      exact += button;
    else if (button->text().remove('&') == caption || button->toolTip() == caption)
      alike += button;
  }
  return exact + alike;
}

// Also on a page that isn't in front. Without one the test ends.
inline QAbstractButton* findButton(const QWidget* window, const QString& caption, int skip = 0) {
  if (QAbstractButton* button = buttonsCalled(window, caption).value(skip)) return button;
  throw std::runtime_error("No button " + caption.toStdString());
}

// Nothing when none is in sight.
inline QAbstractButton* shownButton(const QWidget* window, const QString& caption) {
  for (QAbstractButton* button : buttonsCalled(window, caption))
    if (button->isVisible()) return button;
  return nullptr;
}

// With the mouse, where also a check box takes it.
inline void click(const QWidget* window, const QString& caption) {
  QAbstractButton* button = shownButton(window, caption);
  ASSERT_TRUE(button) << "No button " << caption.toStdString();
  QTest::mouseClick(button, Qt::LeftButton, {}, {8, button->height() / 2});
  QApplication::processEvents();
}
