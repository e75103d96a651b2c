/*
 * Splits descriptions into words with numbers, stores new text words for panels, and looks for the
 * lowest free number of a record. Adding a word needs the panel's record, as its type decides
 * where numbers start, and it queues a command for the panel. Results are compared as short texts
 * or plain numbers.
 */
#include "core/work/TextWords.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core/records/FreeNumbers.h"
#include "core/site/TDataModule1.h"
#include "support/TestDatabase.h"
#include "support/ToldShell.h"

namespace {

// The remark always stands last, so a closing "|" means that there is none. Without words and
// remark the text is empty.
QString told(const DescriptionWords& description) {
  QStringList parts;
  for (const DescribedWord& word : description.words)
    parts += word.number.isEmpty() ? word.word : word.word + '=' + word.number;
  return (parts + QStringList{description.remark}).join('|');
}

TEST(TextWordsTest, ADescriptionIsWordsAndTheirNumbers) {
  EXPECT_EQ(told(ParseDescription("FRONT DOOR 3")), "FRONT|DOOR=3|");
  EXPECT_EQ(told(ParseDescription("12 ZONE")), "12|ZONE|");
  // A word takes one number, so a second one becomes a word itself. So does 300 in the next line.
  EXPECT_EQ(told(ParseDescription("ZONE 5 6")), "ZONE=5|6|");
  EXPECT_EQ(told(ParseDescription("ZONE 300")), "ZONE|300|");
  EXPECT_EQ(told(ParseDescription("'NORTH WING' 2")), "NORTH WING=2|");
  EXPECT_EQ(told(ParseDescription("ZONE 5", 1, 0)), "ZONE|No more numbers allowed");
  EXPECT_EQ(told(ParseDescription(" A  B C D E F")), "A|B|C|D|" + kNoMoreWords);
  EXPECT_EQ(told(ParseDescription("")), "");
  EXPECT_EQ(told(ParseDescription("'' DOOR ' '")), "DOOR|");
}

TEST(TextWordsTest, NewWordsGetThePanelsNextNumberAndAreSent) {
  TestDatabase database;
  ToldShell shell;
  TDataModule1 site(*database, shell);
  for (int panel : {1, 2})
    database->insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", panel}, {"NODETYPE", panel == 1 ? 1 : 0}});
  for (int number : {900, 901, 903})
    database->insert("TXTWRD", {{"SYSTEMNO", 1},
                                {"DROVANTEERNO", 1},
                                {"DEVICENO", number},
                                {"DESCRIPTION", "Old " + QString::number(number)}});
  // An area was uploaded without its name's word.
  database->insert("AREA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"DEVICENO", 1}, {"TEXTWORD", 904}});
  // 902 is the free number between 901 and 903.
  EXPECT_EQ(addTextWord(site, 1, "Main vault of the bank"), 902);
  // 903 is a stored word and 904 is used by the area, so 905 is next.
  EXPECT_EQ(addTextWord(site, 1, "Cellar"), 905);
  // Numbers start at 600 on panel 2, which has another node type.
  EXPECT_EQ(addTextWord(site, 2, "Cellar"), 600);
  EXPECT_EQ(site.queue.count(1), 3);
  // The whole text is found in any case, though reading it gives only its first 16 characters,
  // "Main vault of th".
  EXPECT_EQ(findTextWord(*database, 1, 1, "MAIN VAULT OF THE BANK"), 902);
  EXPECT_EQ(addTextWord(site, 1, "Küche"), 906);
  EXPECT_EQ(findTextWord(*database, 1, 1, "Küche"), 906);
  EXPECT_EQ(GetTextWordText(*database, 1, 1, 902, " "), "'Main vault of th' ");
  EXPECT_EQ(GetTextWordText(*database, 1, 2, 902), "");
}

TEST(FreeNumbersTest, TheLowestFreeNumberOutsideTheGap) {
  TestDatabase database;
  const auto add = [&](int first, int last) {
    for (int number = first; number <= last; ++number)
      database->insert("TIMEZONE", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"DEVICENO", number}});
  };
  // 25 to 41 are never given out, so 42 follows 24.
  const auto free = [&](int from = 1) { return firstFreeNumber(*database, "TIMEZONE", {1, 1}, {from, 63}, {25, 41}); };
  add(0, 0);
  EXPECT_EQ(free(), 1);
  add(1, 3);
  add(5, 23);
  EXPECT_EQ(free(), 4);
  add(4, 4);
  add(24, 24);
  EXPECT_EQ(free(), 42);
  EXPECT_EQ(free(43), 43);
  add(42, 63);
  EXPECT_EQ(free(), std::nullopt);
}

}  // namespace
