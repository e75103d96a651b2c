/*
 * Runs backups and purges against a small site and checks what is left in the database and what is
 * in the archives. The fixture stores six events, two journal rows and one pending alarm; a test
 * then alters a TJob and runs it, often several times in a row, so later checks build on earlier
 * runs. The last test breaks a purge off at its steps to show that no event is lost.
 */
#include "backupkeeper/KeptSite.h"
#include "backupkeeper/Mishaps.h"
#include "backupkeeper/jobs/JobFiles.h"
#include "support/InTimeZone.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

WallTime minute(int n) {
  return WallTime::of(kBeforeTheEvents.addSecs(60 * n));
}

struct HistoryJobsTest : KeptSiteOnEngine {
  HistoryJobsTest() {
    const auto database = open();
    addEvents(*database, 6);
    // At minutes 2 and 5, so that a span up to 3 or 4 takes one row and leaves the other.
    for (const int n : {2, 5})
      database->insert("USRJRNL", {{"SYSTEMNO", 1}, {"DEVICENO", n}, {"CHANGEDATE", minute(n).moment()}});
    // Makes event 2 pending; ALARMNUMBER is the event's number with a minus. That is why 2
    // outlives the purges below.
    database->insert("ALARMAC", {{"SYSTEMNO", 1}, {"ALARMNUMBER", -2}});
  }

  TJob purgeUpTo(int n) const {
    TJob purge = job(JobKind::Purge, "all");
    purge.UpTo = minute(n);
    purge.BackupFirst = true;
    return purge;
  }
  qint64 size() const { return QFileInfo(alias.database).size(); }
};

TEST_P(HistoryJobsTest, ABackupHoldsItsSpanAndReplacesOnlyWhatWasConfirmed) {
  TJob backup = job(JobKind::Backup, "bck");
  backup.Kind = HistoryKind::Both;
  backup.FromTime = minute(2);
  backup.ToTime = minute(4);
  putFile(archives.filePath("bck.zip"), "older");
  putFile(archives.filePath("old bck.zip"), "another");

  const QString archive = run(backup).written;
  // Without a confirmation the existing bck.zip stays, and the backup takes the next name.
  EXPECT_EQ(archive, archives.filePath("bck_2.zip"));
  EXPECT_THAT(numbersOf(readBackup(archive)), ElementsAre(4, 3, 2));
  EXPECT_EQ(readBackup(archive, History::Journal).size(), 1u);
  EXPECT_EQ(fileContent(archives.filePath("bck.zip")), "older");

  confirmReplacing(backup);
  EXPECT_THAT(numbersOf(readBackup(run(backup).written)), ElementsAre(4, 3, 2));
  backup.Compress = false;
  run(backup);
  // Without compression, events and journal go into a .db file each; the older archives stay
  // beside them.
  EXPECT_THAT(filesIn(archives.path()), ElementsAre("bck.db", "bck.zip", "bck_2.zip", "jrnl_bck.db", "old bck.zip"));
  EXPECT_EQ(events().size(), 6);
}

TEST_P(HistoryJobsTest, APurgeSparesPendingAlarmsAndEarlierArchives) {
  TJob purge = purgeUpTo(3);
  // Event 2 is in the archive and also stays in the database, because it is pending.
  EXPECT_THAT(numbersOf(readBackup(run(purge).written)), ElementsAre(3, 2, 1));
  EXPECT_THAT(events(), ElementsAre(6, 5, 4, 2));
  EXPECT_EQ(open()->rows("USRJRNL").size(), 2u);

  purge.Kind = HistoryKind::Journals;
  confirmReplacing(purge);
  EXPECT_EQ(readBackup(run(purge).written, History::Journal).size(), 1u);
  EXPECT_EQ(open()->rows("USRJRNL").size(), 1u);

  purge.Kind = HistoryKind::Both;
  purge.AllHistory = true;
  purge.BackupFirst = false;
  run(purge);
  EXPECT_THAT(events(), ElementsAre(2));
  EXPECT_THAT(open()->rows("USRJRNL"), IsEmpty());
  // The second run wrote all_2.zip although replacing was confirmed: a purge keeps the earlier
  // archive. The third made no backup.
  EXPECT_THAT(filesIn(archives.path()), ElementsAre("all.zip", "all_2.zip"));
}

// As a panel sends them whose own clock isn't set forward.
TEST_P(HistoryJobsTest, EventsOfTheHourThatTheClockSkipsArePurgedToo) {
  // On that day the clocks here go from 2:00 to 3:00, so 2:30 doesn't exist as local time. The
  // events carry it as UTC, which has no such gap.
  const InTimeZone berlin("Europe/Berlin");
  {
    const auto database = open();
    for (int n = 7; n <= 70; ++n)
      database->insert(
          "ALARM",
          {{"SYSTEMNO", 1}, {"ALARMNUMBER", -n}, {"ALARMDATE", QDateTime({2024, 3, 31}, {2, 30, n % 60}, Qt::UTC)}});
  }
  TJob purge = purgeUpTo(0);
  purge.AllHistory = true;
  purge.BackupFirst = false;
  run(purge);
  EXPECT_THAT(events(), ElementsAre(2));
}

TEST_P(HistoryJobsTest, ReduceSizeGivesTheRoomBack) {
  {
    const auto database = open();
    database->remove("ALARM", {});
    addEvents(*database, 10'000);
  }
  const qint64 before = size();
  TJob purge = purgeUpTo(9'999);
  purge.BackupFirst = false;
  purge.ReduceSize = true;
  EXPECT_THAT(run(purge).told, ElementsAre(kStartMorvaAgain));
  // In bytes: with 9,998 of 10,000 events gone, the file must shrink by more than a million.
  EXPECT_LT(size(), before - 1'000'000);
  EXPECT_THAT(events(), ElementsAre(10'000, 2));
}

TEST_P(HistoryJobsTest, WhateverBefallsAPurgeEveryEventIsStoredOrInAnArchive) {
  TJob purge = purgeUpTo(5);
  purge.ReduceSize = !server;  // there the swap has tests of its own
  for (const Mishap mishap : {Mishap::Kill, Mishap::FullDisk})
    atEveryStep(mishap, purge, [&](bool saidOk) {
      // Event 6 lies after minute 5 and event 2 is pending, so these two remain after a completed
      // purge.
      if (saidOk) {
        EXPECT_THAT(events(), ElementsAre(6, 2));
      }
      QList<int> known = events();
      if (QFile::exists(archives.filePath("all.zip"))) known += numbersOf(readBackup(archives.filePath("all.zip")));
      // A superset, because an event may be in both places when the purge breaks off between
      // archiving and deleting.
      EXPECT_THAT(known, testing::IsSupersetOf({1, 2, 3, 4, 5, 6}));

      // Back to the six events and no archive, so that the next round starts like the first.
      QFile::remove(archives.filePath("all.zip"));
      const auto database = open();
      database->remove("ALARM", {});
      addEvents(*database, 6);
    });
}

INSTANTIATE_TEST_SUITE_P(Engines, HistoryJobsTest, kEngines, engineName);

}  // namespace
