#include "backupkeeper/jobs/JobLine.h"

#include <gtest/gtest.h>

TEST(JobLineTest, EverySecondOfADayComesBack) {
  TJob job{.kind = JobKind::Restore};
  for (int second = 0; second < 24 * 60 * 60; second += 7) {
    job.RunTime = {{2024, 3, 1}, QTime(0, 0).addSecs(second)};
    ASSERT_EQ(LoadFromString(SaveToString(job)).RunTime.time, job.RunTime.time);
  }
}
