/*
 * Reads record lists page by page and searches them by text, against a test database that the
 * fixture fills with the inputs of two systems. A test builds a TSearchList from a list
 * description, may narrow it with the Set methods, and then asks for pages or runs a search. A
 * page goes on from a row of an earlier one, while a search carries its own progress and is handed
 * to searchOn again and again until that returns false. The later tests add rows of other tables,
 * whose lists differ in text, filter or choice of rows.
 */
#include "core/records/SearchLists.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "support/TestDatabase.h"

namespace {

using testing::ElementsAre;

QStringList descriptions(const SearchRows& rows) {
  QStringList texts;
  for (const SearchRow& row : rows) texts += row.description;
  return texts;
}

// Device 2 of panels 1, 2 and 3 is the "front door", so the same text turns up once per panel. The
// one row of system 2 shows whether the system filter holds.
struct SearchListsTest : testing::Test {
  TestDatabase database;

  SearchListsTest() {
    for (int panel : {1, 2, 3})
      for (int number : {1, 2, 3})
        database->insert("INPUTS", {{"SYSTEMNO", 1},
                                    {"DROVANTEERNO", panel},
                                    {"DEVICENO", number},
                                    {"DESCRIPTION", number == 2 ? "front door" : "Window"}});
    database->insert("INPUTS", {{"SYSTEMNO", 2}, {"DROVANTEERNO", 1}, {"DEVICENO", 1}, {"DESCRIPTION", "Frost"}});
  }
};

TEST_F(SearchListsTest, PagesRunThroughEveryPanelInBothDirections) {
  TSearchList inputs(*database, TInputSrchlst);
  inputs.SetSystemNo(1);
  // Four rows reach past the three devices of panel 1 into panel 2, so the order is by panel first
  // and then by device.
  SearchRows rows = inputs.first(4);
  EXPECT_THAT(descriptions(rows),
              ElementsAre("1.1.1    - Window", "1.1.2    - front door", "1.1.3    - Window", "1.2.1    - Window"));
  rows = inputs.after(rows.back(), 10);
  EXPECT_THAT(descriptions(rows), ElementsAre("1.2.2    - front door", "1.2.3    - Window", "1.3.1    - Window",
                                              "1.3.2    - front door", "1.3.3    - Window"));
  // The page now begins at 1.2.2, and four rows lie before it: the three of panel 1 and 1.2.1.
  EXPECT_EQ(inputs.before(rows.front(), 10).size(), 4u);
  // Going back takes the rows nearest to the given one but still returns them in rising order:
  // 1.1.3 and then 1.2.1, so the front is device 3.
  EXPECT_EQ(inputs.before(rows.front(), 2).front().device, 3);
  // System 0 lifts the filter, and the row after 1.3.3 is then the one of system 2.
  inputs.SetSystemNo(0);
  EXPECT_EQ(inputs.after(rows.back(), 10).front().system, 2);
}

TEST_F(SearchListsTest, FilterNarrowsByPanelThenDevice) {
  TSearchList inputs(*database, TInputSrchlst);
  inputs.SetSystemNo(1);
  // A device number has no effect as long as no panel is chosen, so nine rows remain. With panel 3
  // it leaves just 1.3.2.
  inputs.SetDeviceNo(2);
  EXPECT_EQ(inputs.first(20).size(), 9u);
  inputs.SetPanelNo(3);
  EXPECT_THAT(descriptions(inputs.first(20)), ElementsAre("1.3.2    - front door"));
}

// Takes the search by value, so the caller's stays as it was. A true from searchOn means that
// there is more to look through, and found stays empty if nothing matches.
std::optional<SearchRow> find(const TSearchList& list, TSearchList::Search search) {
  while (list.searchOn(search)) continue;
  return search.found;
}

TEST_F(SearchListsTest, FindsByTheStartOfTheTextInAnyCase) {
  using enum TSearchList::Direction;
  TSearchList inputs(*database, TInputSrchlst);
  const auto found = find(inputs, {"FRO"});
  ASSERT_TRUE(found);
  EXPECT_EQ(found->device, 2);
  // Searching on from a position leaves out the row at that position, otherwise 1.1.2 would be
  // found again instead of 1.2.2.
  const auto next = find(inputs, {"fr", Forward, found->position});
  ASSERT_TRUE(next);
  EXPECT_EQ(next->panel, 2);
  EXPECT_EQ(find(inputs, {"fr", Back, next->position})->panel, 1);
  EXPECT_FALSE(find(inputs, {"fr", Back, found->position}));
  // A percent sign counts as an ordinary character. As a wildcard it would match "front door".
  EXPECT_FALSE(find(inputs, {"%door"}));
  // Letters outside ASCII must match in either case too.
  database->update("INPUTS", {1, 3, 3}, {{"DESCRIPTION", QString::fromUtf8("Éöl")}});
  EXPECT_TRUE(find(inputs, {QString::fromUtf8("éÖ")}));
}

TEST_F(SearchListsTest, ALongListIsSearchedInPiecesAndNoRowIsPassedOver) {
  using enum TSearchList::Direction;
  Transaction filling(*database);
  // Panels hold 900 devices here: 2699 is the last device of panel 3, 2700 the first of panel 4,
  // and 11999 is device 300 of panel 14.
  for (int i = 0; i < 12'000; ++i)
    database->insert("INPUTS", {{"SYSTEMNO", 9},
                                {"DROVANTEERNO", 1 + i / 900},
                                {"DEVICENO", 1 + i % 900},
                                {"DESCRIPTION", QString("No. %1.").arg(i)}});
  filling.commit();
  TSearchList inputs(*database, TInputSrchlst);
  inputs.SetSystemNo(9);
  TSearchList::Search search{"none"};
  // One call must not get through 12,000 rows, so it reports that the search isn't finished.
  EXPECT_TRUE(inputs.searchOn(search));
  // These are the first and last rows and neighbours at round numbers and at a change of panel,
  // where a piece that starts wrongly would pass over a row.
  for (const int number : {0, 1999, 2000, 2699, 2700, 9999, 10000, 11999})
    for (const auto direction : {Forward, Back}) {
      const QString text = QString("No. %1.").arg(number);
      // An empty row stands in for a failed search, so that the comparison fails instead of the
      // access.
      EXPECT_EQ(find(inputs, {text, direction}).value_or(SearchRow()).name, text);
    }
}

TEST_F(SearchListsTest, ListsWithRulesOfTheirOwn) {
  // Users belong to a system and not to a panel, so their row goes without the panel's column.
  const auto add = [&](const char* table, int number, const Row& more) {
    Row row{{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"DEVICENO", number}};
    if (QString(table) == "USERS") row.remove("DROVANTEERNO");
    row.merge(more);
    database->insert(table, row);
  };
  // Group 1 has the same flag as 2 and 12, yet of these only it is listed, beside 11. The flag
  // alone doesn't decide.
  for (int number : {1, 2, 11, 12}) add("ALRMGRP", number, {{"ALRMGRPFLAGS", number == 11 ? 0x20 : 0x40}});
  for (int number : {1, 2, 4}) add("COMMDEVICE", number, {});
  // The text of a link comes from the area of its number: area 1 has one, area 2 doesn't exist and
  // area 3 has no description.
  for (int number : {1, 2, 3}) add("AREALK", number, {});
  add("AREA", 1, {{"DESCRIPTION", "Office"}});
  add("AREA", 3, {});
  add("RASLEDS", 1, {});
  add("REGION", 7, {{"DESCRIPTION", "Yard"}});
  add("TXTWRD", 900, {{"DESCRIPTION", "CRYPT"}});
  add("USERS", 1, {{"LAST_NAME", "Zander"}, {"FIRST_NAME", "Ann"}});
  add("USERS", 2, {{"LAST_NAME", "Abel"}});
  add("USERS", 3, {{"FIRST_NAME", "Jo"}});

  const auto all = [&](const SearchListInfo& info) {
    TSearchList list(*database, info);
    list.SetSystemNo(1);
    return descriptions(list.first(50));
  };
  EXPECT_THAT(all(TUserAlarmGrpSrchlst), ElementsAre("1.1.1    - ", "1.1.11   - "));
  EXPECT_EQ(all(TCommDeviceSrchlst).size(), 2);
  EXPECT_THAT(all(TAreaLinkSrchlst), ElementsAre("1.1.1    - Office", "1.1.2    - Not Programmed ", "1.1.3    - "));
  EXPECT_THAT(all(TRASLEDSSrchlst), ElementsAre("1.1.1   "));
  EXPECT_THAT(all(TRegionSrchlst), ElementsAre("1. 7     - Yard"));
  EXPECT_THAT(all(TUsersSrchlst), ElementsAre("1. .1    - Zander Ann", "1. .2    - Abel", "1. .3    - Jo"));

  TSearchList users(*database, TUsersSrchlst);
  EXPECT_EQ(find(users, {"jo"})->device, 3);
  EXPECT_EQ(users.after(users.first(1).front(), 5).back().name, "Jo");
  users.SetSystemNo(1);
  // For users the panel filter picks the user's number, here 2.
  users.SetPanelNo(2);
  EXPECT_THAT(descriptions(users.first(9)), ElementsAre("1. .2    - Abel"));

  TSearchList words(*database, TTxtWordsSrchlst);
  words.SetSystemNo(1);
  words.SetPanelNo(1);
  EXPECT_EQ(find(words, {"crypt"})->description, "1.1.900  - CRYPT");
  words.SetPanelNo(2);
  EXPECT_FALSE(find(words, {"crypt"}));
  // Panel 2 was given no word, yet its list has rows.
  EXPECT_FALSE(words.first(5).empty());
}

TEST_F(SearchListsTest, EveryListCanBeRead) {
  // The fixture fills only the inputs, so this tries whether the queries themselves can be run,
  // once for a page and once for a search.
  for (const SearchListInfo* info :
       {&TInputSrchlst,      &TAreaSrchlst,     &TAreasSrchlst,        &TAreaGroupSrchlst,     &TAutomationZoneSrchlst,
        &TCommDeviceSrchlst, &TCommPathSrchlst, &TAreaLinkSrchlst,     &TDrovaSrchlst,         &TSysSrchlst,
        &TDGPSrchlst,        &TRASSrchlst,      &TDoorSrchlst,         &TRelaySrchlst,         &TDepartmentSrchlst,
        &TAutoAccSecSrchlst, &THolidaySrchlst,  &TMcrDrCtrlrSrchlst,   &TDrCtrlrSrchlst,       &TDoorGrpSrchlst,
        &TFloorGrpSrchlst,   &TFloorSrchlst,    &TPortSrchlst,         &TInputShuntSrchLst,    &TLiftsSrchLst,
        &TMacroLogicSrchlst, &TAlarmGrpSrchlst, &TUserAlarmGrpSrchlst, &TRegionSrchlst,        &TSoftTzSrchlst,
        &TTimeZoneSrchlst,   &TTxtWordsSrchlst, &TUsrTxtWordsSrchlst,  &TUserCatSrchlst,       &TUsersSrchlst,
        &TEventSrchlst,      &TEventMapSrchlst, &TRASLEDSSrchlst,      &TPanelLinkRelaySrchlst}) {
    SCOPED_TRACE(info->table);
    TSearchList list(*database, *info);
    EXPECT_NO_THROW(list.first(1));
    EXPECT_NO_THROW(find(list, {"x"}));
  }
}

}  // namespace
