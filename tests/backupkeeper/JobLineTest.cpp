/*
 * Checks the text form of a TJob: SaveToString() and LoadFromString() must undo each other, and
 * checkFields() must accept sound jobs and refuse bad values. A line is a row of fields parted by
 * semicolons, led by the number of the kind, and the fields after it depend on that kind. The
 * tests go from job to line and from line to job, and share no state.
 */
#include "backupkeeper/jobs/JobLine.h"

#include <gtest/gtest.h>

#include "backupkeeper/jobs/JobChecks.h"

namespace {

// The time is saved as a fraction of a day, so rounding could lose a second. Steps of 7 share no
// divisor with 60, so all seconds of a minute still come up, at a seventh of the runs.
TEST(JobLineTest, EverySecondOfADayComesBack) {
  TJob job{.kind = JobKind::Restore};
  for (int second = 0; second < 24 * 60 * 60; second += 7) {
    job.RunTime = {{2024, 3, 1}, QTime(0, 0).addSecs(second)};
    ASSERT_EQ(LoadFromString(SaveToString(job)).RunTime.time, job.RunTime.time);
  }
}

TEST(JobLineTest, EachKindHasItsFieldsInTheirOrder) {
  // Dates become day numbers and times fractions: 1 March 2024 06:00 is 45352.25 and 29 February
  // 12:00 is 45351.5.
  const WallTime run{{2024, 3, 1}, {6, 0}}, from{{2024, 2, 1}, {0, 0}}, to{{2024, 2, 29}, {12, 0}};
  const QString span = " where systemno=2 and %1 >= '02/01/2024 00:00:00' and %1 <= '02/29/2024 12:00:00'";
  // clang-format off
  const std::pair<TJob, QString> cases[] = {
      {{.kind = JobKind::Backup, .Period = RunPeriod::Monthly, .SystemNo = 2, .Kind = HistoryKind::Both, .FromTime = from,
        .ToTime = to, .Folder = "/b/", .ArchiveName = "n", .PackLevel = 7, .VolumeSize = 1.44},
       "0;d;n;/b/;" + span.arg("alarmdate") + ";45352.25;Y;7;1.44;2;2;45323;45351.5;N;3;" + span.arg("changedate") + ';'},
      {{.kind = JobKind::Purge, .Period = RunPeriod::Daily, .SystemNo = 2, .AllHistory = true, .UpTo = to,
        .BackupFirst = true, .Folder = "/b/", .ArchiveName = "n"},
       "1;d; where systemno=2 and alarmnumber not in (select alarmnumber from alarmac where systemno=2);"
       " where systemno=2;45352.25;0;Y;N;Y;n;/b/; where systemno=2;2;45351.5;1;"},
      {{.kind = JobKind::Export, .Period = RunPeriod::Weekly, .SystemNo = 2, .PanelNo = 3, .Folder = "/b/", .ArchiveName = "n"},
       "2;d;n;/b/; where systemno=2;45352.25;5;0;2;3;2;"},
      {{.kind = JobKind::Delete, .SystemNo = 2, .PanelNo = 3, .ReduceSize = true}, "3;d; where systemno='2';45352.25;2;3;Y;"},
      {{.kind = JobKind::Import, .SourceSystemNo = 2, .SourcePanelNo = 3, .NewSystemNo = 4, .NewPanelNo = 5,
        .NewPanelDescription = "Büro", .Folder = "/b/", .ArchiveName = "n.zip"},
       R"(4;d;n.zip;/b/; where systemno=2;45352.25;2;3;4;5;;Büro;c:\Temp\ImpTemp;)"},
      {{.kind = JobKind::Copy, .SourceSystemNo = 2, .NewSystemNo = 4, .NewSystemDescription = "New"},
       R"(5;d; where systemno=2;45352.25;2;0;4;0;New;;c:\Temp\CopyTemp;)"},
      {{.kind = JobKind::FullBackup, .Period = RunPeriod::Yearly, .Folder = "/b/", .ArchiveName = "n", .VolumeSize = 650},
       "6;d;n;/b/;45352.25;Y;5;650;6;"},
      {{.kind = JobKind::Restore, .Folder = "/b/", .ArchiveName = "n.zip"}, R"(7;d;n.zip;/b/;45352.25;c:\Temp\RestoreTemp;)"}};
  // clang-format on
  for (auto [job, line] : cases) {
    job.Description = "d";
    job.RunTime = run;
    // Compares the beginning alone, as a saved line may go on with further fields.
    EXPECT_EQ(SaveToString(job).left(line.size()), line);
    // The expected line stops early, so this also shows that fields missing at the end of a line
    // get the defaults of a TJob.
    EXPECT_TRUE(LoadFromString(line) == job) << line.toStdString();
    EXPECT_NO_THROW(checkFields(job)) << line.toStdString();
  }
}

// A decimal comma is read like a point: 45352,25 is 06:00 and 1,44 is 1.44. The fields set below
// don't occur in the table of kinds, so their round trip is proved here.
TEST(JobLineTest, FurtherFieldsComeBack) {
  TJob job = LoadFromString("2;d;n;/b/;;45352,25;5;1,44;2;3;;");
  EXPECT_EQ(job.RunTime.text(), "01/03/2024 06:00:00");
  EXPECT_EQ(job.VolumeSize, 1.44);
  job.Status = JobStatus::Suspended;
  job.runDay = 31, job.endDay = 30, job.eventSystem = 7;
  job.format = ExportFormat::Json;
  job.OutFile = "n.panel";
  job.ForceExit = true;
  EXPECT_TRUE(LoadFromString(SaveToString(job)) == job);
}

// Either call may throw, while the line is read or while its values are checked. The first field
// after the kind tells what is wrong. The lines show limits too: panel 1025, system 100000 and a
// volume of 0.05 are refused.
TEST(JobLineTest, WhatNoTabWouldQueueIsRefused) {
  for (const char* line : {
           "8;no such kind;",
           "6;no time;n;/b/;;Y;5;0;0;",
           "6;no time;n;/b/;nan;Y;5;0;0;",
           "6;period;n;/b/;45352;Y;5;0;7;",
           "6;level;n;/b/;45352;Y;0;0;0;",
           "6;volume;n;/b/;45352;Y;5;0.05;0;",
           "6;name;../n;/b/;45352;Y;5;0;0;",
           "6;folder;n;b/;45352;Y;5;0;0;",
           "6;ended;n;/b/;45352;Y;5;0;0;Ok;",
           "2;another file;n;/b/;;45352;5;0;2;0;0;Waiting;0;JSON;morva.db;",
           "3;no panel;;45352;2;;N;",
           "3;panel;;45352;2;1025;N;",
           "3;system;;45352;2 or 1=1;0;N;",
           "5;a panel as a system;;45352;2;3;4;0;;;;",
           "5;a system as a panel;;45352;2;0;4;1;;;;",
           "5;new system;;45352;2;0;100000;0;;;;",
           "7;path;../n.zip;/b/;45352;;",
       })
    EXPECT_THROW(checkFields(LoadFromString(line)), JobError) << line;
}

}  // namespace
