/*
 * Checks by topic 11's title and text that help pages sit at their number, and that none is blank.
 */
#include "machine/HelpPages.h"

#include <gtest/gtest.h>

TEST(HelpPages, AreFoundByTopic) {
  const auto& pages = helpPages();
  EXPECT_EQ(pages[11].title, "Morva Security System");
  EXPECT_TRUE(pages[11].text.contains("| F2, F3, F4, F5 |"));
  EXPECT_FALSE(pages[11].text.contains("# 35"));
  for (const HelpPage& page : pages) EXPECT_FALSE(page.text.trimmed().isEmpty()) << page.title.toStdString();
}
