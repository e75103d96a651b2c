/*
 * Lets the time without input run past the limit, then checks that the next key only wakes the
 * screen, unless it goes into a text field.
 */
#include "windows/program/WakingKey.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QLineEdit>
#include <QPushButton>
#include <QTest>
#include <QVBoxLayout>

#include "support/Waiting.h"
#include "windows/EscapeKey.h"

TEST(WakingKeyTest, PressesNothingButIsTyped) {
  constexpr std::chrono::milliseconds kDarkAfter{700};
  QWidget window;
  auto* all = new QVBoxLayout(&window);
  auto* unlock = new QPushButton("Unlock");
  auto* response = new QLineEdit;
  all->addWidget(unlock);
  all->addWidget(response);
  int times = 0;
  QObject::connect(unlock, &QPushButton::clicked, [&] { ++times; });
  window.show();
  ASSERT_TRUE(QTest::qWaitForWindowActive(&window, 60'000));
  // Lives as long as the test and watches the whole application.
  const auto key = std::make_unique<WakingKey>(qApp, kDarkAfter);

  unlock->setFocus();
  // Twice the limit, 1400 ms, so that a slow timer is past it too.
  QTest::qWait(2 * kDarkAfter.count());
  // Sent to the window's handle, so the key takes the way of real input through the application.
  QTest::keyClick(window.windowHandle(), Qt::Key_Space);
  EXPECT_EQ(times, 0);
  EXPECT_TRUE(comesTrue([&] {
    QTest::keyClick(window.windowHandle(), Qt::Key_Space);
    return times > 0;
  }));

  closedByEscape(&window);
  QTest::qWait(2 * kDarkAfter.count());
  QTest::keyClick(window.windowHandle(), Qt::Key_Escape);
  EXPECT_TRUE(window.isVisible()) << "it would stop long work";

  response->setFocus();
  QTest::qWait(2 * kDarkAfter.count());
  // In a field the waking key is typed, since a lost character would go unnoticed.
  QTest::keyClick(window.windowHandle(), Qt::Key_Space);
  EXPECT_EQ(response->text(), " ");
}
