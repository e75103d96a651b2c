/*
 * Checks that pairs of card numbers become dotted raw text and come back, with fixed values for
 * three formats, then what is cut off and what is refused.
 */
#include "base/CardFormats.h"

#include <gtest/gtest.h>

TEST(CardFormats, BuildRawCardData) {
  // For 100 and 1234 in 26WIEG the bits run parity, 8 for the first number, 16 for the second,
  // parity: 10110010 00000010 01101001 00. That is 178, 2, 105 and 0, written last byte first.
  struct {
    CardNumber number;
    QString of26, of34, of27;
  } const cases[] = {
      {{1, 1}, "26.0.0.2.0.128.128", "34.0.2.0.128.0.0", "27.0.0.0.1.0.1"},
      {{100, 1234}, "26.0.0.0.105.2.178", "34.0.0.105.2.50.0", "27.0.0.0.100.4.210"},
      {{0, 0}, "26.0.0.1.0.0.0", "34.0.1.0.0.0.128", "27.0.0.0.0.0.0"},
      {{255, 65535}, "26.0.0.3.255.255.127", "34.0.3.255.255.127.128", "27.0.0.0.255.255.255"},
  };
  for (const auto& [number, of26, of34, of27] : cases) {
    EXPECT_EQ(SetKVZFormat("26WIEG", number), of26);
    EXPECT_EQ(SetKVZFormat("34HUGHS", number), of34);
    EXPECT_EQ(SetKVZFormat("27PELAR", number), of27);
    EXPECT_EQ(GetKVZFormat("26WIEG", of26), number);
    EXPECT_EQ(GetKVZFormat("34HUGHS", of34), number);
    EXPECT_EQ(GetKVZFormat("27PELAR", of27), number);
  }
}

TEST(CardFormats, WhatDoesNotFitIsDropped) {
  EXPECT_EQ(BuildRawCard26({256 + 100, 1234}), BuildRawCard26({100, 1234}));
  EXPECT_EQ(BuildRawCard34({65536 + 1, 1}), "34.0.2.0.128.0.128");  // its parity counts it all the same
  EXPECT_EQ(GetKVZFormat("27PELAR", BuildRawCard27({70000, 16'000'000})), (CardNumber{70000, 16'000'000}));
}

TEST(CardFormats, RefuseOtherCards) {
  // In turn: wrong parity, wrong leading length, a byte too few, a value over 255, a padding byte
  // that is not 0, and no numbers.
  for (const QString raw : {"26.0.0.2.0.128.129", "27.0.0.2.0.128.128", "26.0.0.2.0.128", "26.0.0.2.0.128.384",
                            "26.1.0.2.0.128.128", "x", ""})
    EXPECT_FALSE(GetKVZFormat("26WIEG", raw)) << raw.toStdString();
  EXPECT_FALSE(GetKVZFormat("27INDALA", "27.0.0.0.1.0.1"));
  EXPECT_EQ(SetKVZFormat("35HUGHS", {1, 1}), "");
}
