#include "database/TMyDatabase.h"

#include <gtest/gtest.h>

#include "support/TestDatabase.h"

namespace {

TEST(TMyDatabase, KeepsNothingApartFromZeroAndCutsTexts) {
  TestDatabase database;
  database->insert("Area.db", {{"SYSTEMNO", 1},
                               {"DROVANTEERNO", 2},
                               {"DEVICENO", 3},
                               {"TAG", false},
                               {"EXITTIME", 0},
                               {"DESCRIPTION", QString(50, 'x')}});
  const Row area = *database->find("AREA", {1, 2, 3});
  EXPECT_EQ(area.value("EXITTIME"), 0);
  EXPECT_TRUE(area.isNothing("ENTRYTIME"));
  EXPECT_EQ(area.value("TAG"), false);
  EXPECT_EQ(area.text("DESCRIPTION").size(), 40);
  EXPECT_THROW(database->update("AREA", {1, 2, 3}, {{"EXITTIME", 3'000'000'000LL}}), DatabaseError);
}

TEST(TMyDatabase, RollsBackOnlyItsOwnWork) {
  TestDatabase database;
  Transaction outer(*database);
  database->insert("REGION", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"DEVICENO", 1}});
  {
    Transaction inner(*database);
    database->insert("REGION", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"DEVICENO", 2}});
  }
  outer.commit();
  EXPECT_EQ(database->rows("REGION", {1}).size(), 1u);
}

}  // namespace
