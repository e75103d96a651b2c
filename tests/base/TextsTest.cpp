/*
 * Checks small text helpers, odd inputs included: dotted numbers, IP addresses and paths shortened
 * to a length.
 */
#include "base/Texts.h"

#include <gtest/gtest.h>

TEST(Texts, DottedNumbers) {
  // A part is cut to a byte, 300 - 256 = 44; a position past the end gives the last part.
  EXPECT_EQ(GetDottedNumber("10.20.300.40", 3), 44);
  EXPECT_EQ(GetDottedNumber("10.20.300.40", 6), 40);
  EXPECT_EQ(GetDottedNumber("10.20.x.40", 3), 0);
  EXPECT_EQ(GetDottedNumber("10.20", 0), 0);
  EXPECT_EQ(GetDottedNumber("", 1), 0);
  EXPECT_EQ(StripDottedLeadingZeros("26.01.002.0.00.10.0"), "26.1.2.0.0.10.0");
}

TEST(Texts, IpAddresses) {
  EXPECT_EQ(NormaliseIpAddress("192.168.001.010"), "192.168.1.10");
  for (const QString text :
       {"", "1..2.3", "1.2.3", "1.2.3.4.", "1.2.3.256", "1.2.3.-4", "1.2.3.4 ", "1.2.3.99999999999"})
    EXPECT_FALSE(NormaliseIpAddress(text)) << text.toStdString();
}

TEST(Texts, ShortPaths) {
  EXPECT_EQ(ShortenPath("/a/b/c/d/e/f.txt", 10), "/.../f.txt");
  // This result has 14 characters; the whole path has 16 and so needs a limit of 16.
  EXPECT_EQ(ShortenPath("/a/b/c/d/e/f.txt", 15), "/a/.../e/f.txt");
  EXPECT_EQ(ShortenPath("/a/b/c/d/e/f.txt", 16), "/a/b/c/d/e/f.txt");
  EXPECT_EQ(ShortenPath("/very-long/name.txt", 5), "/very-long/name.txt");
}
