/*
 * Opens the help window on a topic, searches the titles by typing and then asks for a topic that
 * has no page.
 */
#include "windows/dialogs/HelpWindow.h"

#include <gtest/gtest.h>

#include <QLineEdit>
#include <QListWidget>
#include <QTest>
#include <QTextBrowser>

TEST(HelpWindow, ShowsTheTopicAndFindsOthers) {
  HelpWindow window;
  const auto* page = window.findChild<QTextBrowser*>();
  const auto* titles = window.findChild<QListWidget*>();
  window.showTopic(70, "| Field | Range |\n|---|---|\n| Name | 30 characters |");
  ASSERT_TRUE(QTest::qWaitForWindowExposed(&window));
  if (qEnvironmentVariableIsSet("PICTURES")) window.grab().save(qEnvironmentVariable("PICTURES") + "/HelpWindow.png");
  EXPECT_TRUE(page->toPlainText().startsWith("Security Menu"));
  EXPECT_TRUE(page->toPlainText().contains("30 characters"));

  QTest::keyClicks(window.findChild<QLineEdit*>(), "summer time");
  QStringList found;
  // The search hides titles and leaves them in the list, so hidden ones must be skipped here.
  for (int i = 0; i < titles->count(); ++i)
    if (!titles->item(i)->isHidden()) found += titles->item(i)->text();
  EXPECT_EQ(found, QStringList("Clock Correction"));

  // Asking for a topic also ends the search, so the first title must be visible again.
  window.showTopic(-1);
  EXPECT_TRUE(page->toPlainText().contains("no help page"));
  EXPECT_FALSE(titles->item(0)->isHidden());
}
