/*
 * Checks how two characters share one byte: the first goes into the high half, but reading back
 * starts with the low half.
 */
#include "base/PanelDigits.h"

#include <gtest/gtest.h>

#include "base/ByteWriter.h"

namespace {

TEST(PanelDigits, PairsOfDigits) {
  EXPECT_EQ(DigitsToBcd('2', '1'), 0x21);
  EXPECT_EQ(DigitsToBcd('x', '9'), 0x09);
  EXPECT_EQ(NibblesToText(0x21), "12");
  EXPECT_EQ(NibblesToText(0x1A), "101");
}

TEST(PanelDigits, PairsOfDialCharacters) {
  EXPECT_EQ(DialTextToByte('2', '1'), 0x21);
  EXPECT_EQ(DialTextToByte('#', 'P'), 0xCA);
  EXPECT_EQ(DialTextToByte('#', 'p'), 0xCA);
  EXPECT_EQ(DialTextToByte('A', '5'), 0x05);
  EXPECT_EQ(DialByteToText(0xCA), "P#");
  // A half above 9 that has no dial character is written as its number: 1, then 15.
  EXPECT_EQ(DialByteToText(0xF1), "115");
  EXPECT_THROW(DialTextToByte('P', '0', 16, 12), RangeError);
}

TEST(PanelDigits, LowByteFirst) {
  EXPECT_EQ(MakePanelWord(0x34, 0x12), 0x1234);
  EXPECT_EQ(MakePanelLong(0x78, 0x56, 0x34, 0xF2), 0xF2345678u);
}

}  // namespace
