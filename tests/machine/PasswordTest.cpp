/*
 * Checks the reversible scramble for operator passwords, whose output has to stay the same, and
 * the salted hash, which can only be compared.
 */
#include <gtest/gtest.h>

#include "machine/secrets/OperatorPassword.h"
#include "machine/secrets/layoututil.h"

TEST(Scramble, UndoesItself) {
  int marked = 0;
  for (int pin = 0; pin < 20'000; ++pin) {
    // The largest product, 19,999 * 49,999 = 999,930,001, still fits an int.
    const QString text = QString::number(pin * 49'999), stored = EncodeOperatorPassword(text);
    ASSERT_EQ(DecodeOperatorPassword(stored), text);
    ASSERT_FALSE(stored.endsWith(' '));
    ASSERT_FALSE(stored.contains(QChar(0)));
    marked += stored.endsWith("+sp") && stored.size() == text.size() + 3;
  }
  // Makes sure the marked form occurred among the samples.
  EXPECT_GT(marked, 0);
}

// Databases and exports move between machines: what one wrote, all others must read.
TEST(Scramble, StaysAsItIs) {
  EXPECT_EQ(layoututil::E("1234").toLatin1(), QByteArray::fromHex("0576865f"));
}

TEST(OperatorPassword, IsASaltedHash) {
  const QString stored = HashOperatorPassword("SESAME");
  EXPECT_TRUE(stored.startsWith("$argon2id$"));
  EXPECT_LT(stored.size(), 128);
  EXPECT_NE(stored, HashOperatorPassword("SESAME"));
  EXPECT_TRUE(IsOperatorPassword("SESAME", stored));
  EXPECT_FALSE(IsOperatorPassword("SESAMF", stored));
  // An empty stored value doesn't let the empty password match.
  EXPECT_FALSE(IsOperatorPassword("", ""));
}
