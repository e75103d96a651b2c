/*
 * Checks how records lost in a database repair are reported: in a text for the user, in the alarm
 * log of each system and as a mark on the panels.
 */
#include "core/work/RepairReport.h"

#include <gtest/gtest.h>

#include "core/records/UnseenRecords.h"
#include "core/work/transfers/LostTimedCommands.h"
#include "database/DatabaseVersion.h"
#include "support/TestDatabase.h"

TEST(RepairReport, BoxAndEveryLogNameWhatWasLost) {
  // A loss without a number means that nobody knows how many records are gone.
  const Renewed renewed{.oldFile = "/srv/old", .losses = {{"INPUTS", 624}, {"ALUSER", std::nullopt}}};
  const QString box = repairResult(renewed);
  EXPECT_TRUE(box.contains("INPUTS (624)") && box.contains("ALUSER") && box.contains("/srv/old"));
  EXPECT_FALSE(box.contains("repaired"));

  TestDatabase database;
  for (int system : {2, 5}) database->insert("ALRMSYS", {{"SYSTEMNO", system}});
  database->insert("DROVA", {{"SYSTEMNO", 2}, {"DROVANTEERNO", 1}});
  logRepair(*database, renewed);
  for (int system : {2, 5}) {
    const Rows log = database->rows("ALARM", {system});
    ASSERT_EQ(log.size(), 2u);
    // The log reads newest first, so the last loss in the list comes at the top.
    EXPECT_EQ(log[0].text("ALARMDETAILS"), "Database repair: ALUSER lost an unknown number of records");
    EXPECT_EQ(log[1].text("ALARMDETAILS"), "Database repair: INPUTS lost 624 records");
  }
  const Row panel = *database->find("DROVA", {2, 1});
  EXPECT_TRUE(isUnseen(panel, RecordType::Input)) << "a download would delete those that are lost here";
  // No areas were lost, so their mark stays off.
  EXPECT_FALSE(isUnseen(panel, RecordType::Area));
}
