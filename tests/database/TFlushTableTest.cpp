/*
 * Moves a TFlushTable through small tables and compares the rows it stops at with the expected
 * order, on the engines of the list. The tests fill the tables through the database itself and
 * also change rows behind the cursor's back, to see that it keeps its place, its range and its
 * pending changes. The position carries over from one call to the next, so the order of the checks
 * within a test matters.
 */
#include "database/TFlushTable.h"

#include <gtest/gtest.h>

#include "support/Engines.h"

namespace {

class TFlushTableTest : public testing::TestWithParam<DatabaseAlias::Engine> {};
INSTANTIATE_TEST_SUITE_P(Engines, TFlushTableTest, kEngines, engineName);

const QDateTime kNoon(QDate(2026, 5, 1), QTime(12, 0));

// Five waiting commands: three without a time, two with one, in another order than their ids.
void queue(TMyDatabase& database) {
  const QDateTime none;
  for (const auto& [id, when] : std::initializer_list<std::pair<int, QDateTime>>{
           {1, none}, {2, kNoon.addSecs(60)}, {3, none}, {4, kNoon}, {5, none}})
    database.insert("CMDQUE", {{"SYSTEMNO", 1}, {"COMMANDID", id}, {"DROVANO", 7}, {"SENDDATETIME", when}});
  database.insert("CMDQUE", {{"SYSTEMNO", 2}, {"COMMANDID", 9}});
}

// Goes on from where the table stands and leaves it on the last row found, which isn't reported
// again when the direction turns.
std::vector<int> walk(TFlushTable& table, bool (TFlushTable::*step)(), const QString& field = "COMMANDID") {
  std::vector<int> found;
  while ((table.*step)()) found.push_back(table.row().integer(field));
  return found;
}

TEST_P(TFlushTableTest, WalksAnOrderWithEmptyFieldsBothWays) {
  TestDatabase database(GetParam());
  queue(*database);
  TFlushTable table(*database, "cmdque.db", {"SYSTEMNO", "SENDDATETIME"});
  table.setRange({1});
  // Commands without a time come first, in the order of their ids, then 4 at 12:00 and 2 at 12:01.
  EXPECT_EQ(walk(table, &TFlushTable::next), (std::vector{1, 3, 5, 4, 2}));
  // The walk before ended on 2, so the way back begins with 4.
  EXPECT_EQ(walk(table, &TFlushTable::prior), (std::vector{4, 5, 3, 1}));
  // The upper end belongs to the range, as 4 is due exactly at noon. Rows without a time are left
  // out although no lower end is given.
  table.setRange({1}, {}, kNoon);
  EXPECT_EQ(walk(table, &TFlushTable::next), std::vector{4});
  TFlushTable byKey(*database, "CMDQUE");
  byKey.setRange({1}, 2, 4);
  byKey.setFilter(R"("SENDDATETIME" IS NOT NULL)");
  EXPECT_EQ(walk(byKey, &TFlushTable::prior), (std::vector{4, 2}));
  byKey.setFilter({});
  // The key lies before the range of 2 to 4, so the search lands on 2.
  EXPECT_TRUE(byKey.findNearest({1, 0}));
  EXPECT_EQ(byKey.row().integer("COMMANDID"), 2) << "the range's first";
  EXPECT_EQ(walk(byKey, &TFlushTable::next), (std::vector{3, 4}));
}

TEST_P(TFlushTableTest, WalksFarByPages) {
  TestDatabase database(GetParam());
  std::vector<int> all;
  {
    Transaction transaction(*database);
    for (int area = 1; area <= 200; ++area) {
      // The division puts areas 1 to 69 on panel 1, 70 to 139 on panel 2 and 140 to 200 on panel
      // 3, so the walk has to pass from one leading key value to the next without losing a row.
      database->insert("AREA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1 + area / 70}, {"DEVICENO", area}});
      all.push_back(area);
    }
    transaction.commit();
  }
  TFlushTable table(*database, "AREA");
  EXPECT_EQ(walk(table, &TFlushTable::next, "DEVICENO"), all);
  // The table stands on 200, and the nearest row comes first: 199, 198, 197.
  EXPECT_EQ(table.preceding(3).back().integer("DEVICENO"), 197);
  EXPECT_TRUE(table.following(3).empty());
}

TEST_P(TFlushTableTest, FindsExactlyAndNearest) {
  TestDatabase database(GetParam());
  queue(*database);
  TFlushTable table(*database, "CMDQUE");
  table.setRange({1});
  EXPECT_TRUE(table.find({1, 3}));
  EXPECT_FALSE(table.find({1, 6}));
  EXPECT_EQ(table.row().integer("COMMANDID"), 3) << "a search in vain moves nothing";
  database->remove("CMDQUE", {1, 4});
  // Key 4 is gone, so the next higher one, 5, is taken.
  EXPECT_TRUE(table.findNearest({1, 4}));
  EXPECT_EQ(table.row().integer("COMMANDID"), 5);
  EXPECT_TRUE(table.findNearest({1, 6}));
  EXPECT_EQ(table.row().integer("COMMANDID"), 5) << "past the end: the last one of the range";
  // The row of system 2 exists, but the range admits system 1 only.
  EXPECT_FALSE(table.find({2, 9})) << "outside of the range";
}

TEST_P(TFlushTableTest, KeepsItsPlaceWhenRowsGo) {
  TestDatabase database(GetParam());
  queue(*database);
  TFlushTable table(*database, "CMDQUE");
  table.setRange({1});
  table.find({1, 3});
  // The table stands on the row that is deleted here by other means; next() still has to go on
  // from its key.
  database->remove("CMDQUE", {1, 3});
  EXPECT_TRUE(table.next());
  EXPECT_EQ(table.row().integer("COMMANDID"), 4);
  table.remove();
  EXPECT_EQ(table.row().integer("COMMANDID"), 5);
  // Nothing follows 5 in the range, so the table steps back to 2.
  table.remove();
  EXPECT_EQ(table.row().integer("COMMANDID"), 2) << "the last one was deleted";
  // A part of the key removes all rows that begin with it. The row of system 2 stays, outside of
  // the range.
  database->remove("CMDQUE", {1});
  table.refresh();
  EXPECT_TRUE(table.isEmpty());
}

TEST_P(TFlushTableTest, WritesOnlyWhatWasChanged) {
  TestDatabase database(GetParam());
  TFlushTable table(*database, "AREA");
  table.insert({{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"DEVICENO", 1}, {"DESCRIPTION", QString(50, 'x')}});
  table.post();
  EXPECT_EQ(table.row().text("DESCRIPTION").size(), 40) << "shows what is stored";

  table.set("DESCRIPTION", "Hall");
  // Written past the table while its own change is pending. Posting must store the description
  // alone, or it would put the old ENTRYTIME back over the 30.
  database->update("AREA", {1, 1, 1}, {{"ENTRYTIME", 30}});
  EXPECT_TRUE(table.isChangedElsewhere());
  table.post();
  const Row stored = *database->find("AREA", {1, 1, 1});
  EXPECT_EQ(stored.text("DESCRIPTION"), "Hall");
  EXPECT_EQ(stored.integer("ENTRYTIME"), 30);
  EXPECT_FALSE(table.isChangedElsewhere());

  table.set("DESCRIPTION", "Lost");
  table.cancel();
  EXPECT_EQ(table.row().text("DESCRIPTION"), "Hall");
  table.insert({{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"DEVICENO", 2}});
  table.remove();
  EXPECT_EQ(table.row().integer("DEVICENO"), 1) << "removing a row that isn't stored only drops it";

  table.set("DESCRIPTION", "Gone");
  database->remove("AREA", {1, 1, 1});
  EXPECT_THROW(table.post(), DatabaseError) << "a lost change is no success";
}

}  // namespace
