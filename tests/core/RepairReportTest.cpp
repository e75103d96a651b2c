#include "core/work/RepairReport.h"

#include <gtest/gtest.h>

#include "support/TestDatabase.h"

TEST(RepairReport, BoxAndEveryLogNameWhatWasLost) {
  const Renewed renewed{.oldFile = "/srv/old", .losses = {{"INPUTS", 624}, {"ALUSER", std::nullopt}}};
  const QString box = repairResult(renewed);
  EXPECT_TRUE(box.contains("INPUTS (624)") && box.contains("ALUSER") && box.contains("/srv/old"));
  EXPECT_FALSE(box.contains("repaired"));

  TestDatabase database;
  for (int system : {2, 5}) database->insert("ALRMSYS", {{"SYSTEMNO", system}});
  logRepair(*database, renewed);
  for (int system : {2, 5}) {
    const Rows log = database->rows("ALARM", {system});
    ASSERT_EQ(log.size(), 2u);
    EXPECT_EQ(log[0].text("ALARMDETAILS"), "Database repair: ALUSER lost an unknown number of records");
    EXPECT_EQ(log[1].text("ALARMDETAILS"), "Database repair: INPUTS lost 624 records");
  }
}
