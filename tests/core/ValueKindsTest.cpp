/*
 * Holds what check says about a typed number, and what hint offers beforehand, to the exact
 * wording. The first test runs a table of kinds, texts and uses through check, where an empty
 * answer means that the text is accepted. The second asks hint about allowed ranges, so the limits
 * shown and the limits enforced can be compared. For an input number the use decides about 0:
 * Plain takes it as disabled, Key refuses it.
 */
#include "core/records/ValueKinds.h"

#include <gtest/gtest.h>

namespace {

// Limits are tried from both sides and inside their gaps: time zone 24 and 42 pass, 30 between
// them doesn't. 99999999999 is too big for a 32-bit int and is told as not a number, while 1000000
// is read and found out of range.
TEST(ValueKindsTest, TellsWhatIsWrongWithATypedNumber) {
  const struct {
    ValueKind kind;
    const char* text;
    ValueUse use;
    const char* message;
  } cases[] = {
      {VFT_INPUT, "300", ValueUse::Plain, "Input No. out of Range.\nAllowed Range 1 to 256 or 0 : 300"},
      {VFT_INPUT, "300", ValueUse::Key, "Input No. out of Range.\nAllowed Range 1 to 256 : 300"},
      {VFT_INPUT, "0", ValueUse::Key, "Input No. out of Range.\nAllowed Range 1 to 256 : 0"},
      {VFT_INPUT, "0", ValueUse::Plain, ""},
      {VFT_INPUT, "abc", ValueUse::Plain, "Input No. Field not a Number : abc"},
      {VFT_INPUT, "99999999999", ValueUse::Plain, "Input No. Field not a Number : 99999999999"},
      {VFT_INPUT, "", ValueUse::Key, ""},
      {VFT_NONE, "anything", ValueUse::Plain, ""},
      {VFT_DROVANTEER, "1025", ValueUse::Plain, "Drovanteer No. out of Range.\nAllowed Range 1 to 1024 : 1025"},
      {VFT_DROVANTEER, "1000000", ValueUse::Plain, "Drovanteer No. out of Range.\nAllowed Range 1 to 1024 : 1000000"},
      {VFT_TIMEZONE, "24", ValueUse::Plain, ""},
      {VFT_TIMEZONE, "42", ValueUse::Plain, ""},
      {VFT_TIMEZONE, "30", ValueUse::Plain, "Time Zone No. out of Range.\nAllowed Range 0 - 24 and 42 - 63 : 30"},
      {VFT_TIMEZONE, "255", ValueUse::Plain, "Time Zone No. out of Range.\nAllowed Range 0 - 24 and 42 - 63 : 255"},
      {VFT_TIMEZONE_PROG, "255", ValueUse::Plain, ""},
      {VFT_TIMEZONE_PROG, "64", ValueUse::Plain, "Time Zone No. out of Range.\nAllowed Range 1 to 63 or 255 : 64"},
      {VFT_RAS_AUTOMATION, "0", ValueUse::Plain, ""},
      {VFT_RAS_AUTOMATION, "17", ValueUse::Plain, "RAS No. out of Range.\nAllowed Range 0 - 16 and 65 - 80 : 17"},
      {VFT_DGP_V10, "16", ValueUse::Plain, "DGP No. out of Range.\nAllowed Range 1 - 15 and 17 - 32 or 0 : 16"},
      {VFT_CLKCORRECTION, "-119", ValueUse::Plain, ""},
  };
  for (const auto& [kind, text, use, message] : cases)
    EXPECT_EQ(check(kind, text, use), message) << kind.label.toStdString() << " " << text;
  // Empty text passes unless Blank::Refused is given, even for a key. Nothing was typed, so
  // nothing follows the colon.
  EXPECT_EQ(check(VFT_AREA, "", ValueUse::Plain, Blank::Refused), "Area No. is a mandatory Field : ");
}

TEST(ValueKindsTest, HintsSayWhatMayBeTyped) {
  EXPECT_EQ(hint(VFT_INPUT), "Input No. Allowed Range 1 to 256, Disabled: 0");
  EXPECT_EQ(hint(VFT_INPUT, ValueUse::Key), "Input No. Allowed Range 1 to 256");
  EXPECT_EQ(hint(VFT_TIMESEC), "Time Allowed Range 0 to 255");
  EXPECT_EQ(hint(VFT_TIMEZONE), "Time Zone No. Allowed Range 0 - 24 and 42 - 63");
  EXPECT_EQ(hint(VFT_RAS_AUTOMATION), "RAS No. Allowed Range 1 - 16 and 65 - 80, All: 0");
  EXPECT_EQ(hint(VFT_DOORCONTROLLER), "Door Controller No. Allowed Range 1 - 12, Disabled: 0");

  // A kind is a plain value, so a copy can be given other limits without touching the shared one.
  ValueKind narrowed = VFT_VARIABLE_RANGE;
  narrowed.minimum = 17;
  narrowed.maximum = 32;
  EXPECT_EQ(hint(narrowed), " Allowed Range 17 to 32, Disabled: 0");
}

}  // namespace
