/*
 * Checks that events and journal changes are copied from the database into files, read back alike,
 * and deleted just where the copy still matches. A test fills the tables, lets Backup run copy,
 * write and removeCopied in that order inside a long job, then compares the files in a temporary
 * folder and the rows that are left. The fixture's target says where and how to write, and its
 * disks answer in the operator's place. Event -n of addEvents lies n minutes after
 * kBeforeTheEvents, so rows read in key order come newest first.
 */
#include "core/archives/Backup.h"

#include <gmock/gmock.h>

#include "support/Backups.h"
#include "support/Engines.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

QDateTime minute(int n) {
  return kBeforeTheEvents.addSecs(60 * n);
}

struct BackupTest : testing::Test {
  // Clearing the table first makes the numbers and sizes that a test expects depend on its own
  // events alone.
  explicit BackupTest(DatabaseAlias::Engine engine = TestDatabase::usualEngine()) : database(engine) {
    database->remove("ALARM", {});
  }

  TestDatabase database;
  QTemporaryDir folder;
  BackupTarget target{.folder = folder.path(), .name = "log"};
  BackupDisks disks;

  QStringList files(const QString& below = {}) { return QDir(folder.filePath(below)).entryList(QDir::Files); }
  Rows events() { return database->rows("ALARM", {1}); }
  QList<int> numbers() {
    QList<int> numbers;
    for (const Row& event : events()) numbers += event.integer("ALARMNUMBER");
    return numbers;
  }
  // A row in ALARMAC with the same system and number makes an event pending, and removal then has
  // to spare it.
  void makePending(int number) { database->insert("ALARMAC", {{"SYSTEMNO", 1}, {"ALARMNUMBER", number}}); }
  void put(const QString& name, const QByteArray& content) {
    QFile file(folder.filePath(name));
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    file.write(content);
  }
  QByteArray content(const QString& name) {
    QFile file(folder.filePath(name));
    return file.open(QFile::ReadOnly) ? file.readAll() : "missing";
  }
  // An exception inside the job comes back in its outcome instead of being thrown here, so it has
  // to be turned into a failure or the test would pass over it.
  void run(const LongJob::Work& work) {
    if (const auto error = runJob(database.alias(), work).error) ADD_FAILURE() << error->what();
  }
  // Of all events, which are deleted when it has succeeded.
  LongJob::Outcome putAway() {
    return runJob(database.alias(), [&](LongJob::Worker& worker) {
      Backup backup(worker, target);
      backup.copy({});
      // Without a room callback the backup gets no disks at all and writes straight to the target.
      // A write that returns false, as when the operator gives up, skips the deletion, yet the job
      // still counts as succeeded.
      if (backup.write(disks.room ? &disks : nullptr)) backup.removeCopied();
    });
  }
};

struct BackupOnEngine : BackupTest, testing::WithParamInterface<DatabaseAlias::Engine> {
  BackupOnEngine() : BackupTest(GetParam()) {}
};
INSTANTIATE_TEST_SUITE_P(Engines, BackupOnEngine, kEngines, engineName);

TEST_P(BackupOnEngine, HoldsTheSpanOfOneSystemFieldByFieldAndDeletesJustThat) {
  addEvents(*database, 1300);
  addEvents(*database, 20, 2);
  // The 700 ms put this event just past the upper bound minute(1298), and it must still be copied
  // and deleted. The umlaut and the line break have to survive the way through the file.
  database->update("ALARM", {1, -1298}, {{"ALARMDATE", minute(1298).addMSecs(700)}, {"ACTION", "Wächter\nsent"}});
  Transaction journal(*database);
  for (int n = 0; n < 240; ++n)
    database->insert("USRJRNL", {{"SYSTEMNO", 1},
                                 {"DEVICENO", n % 7},
                                 {"CHANGEDATE", minute(n)},
                                 {"CARDONLY", n % 2 == 0},
                                 {"PICTURE", QByteArray("\0\xFF", 2)}});
  // Without the commit the 240 changes would be rolled back when the transaction goes out of
  // scope.
  journal.commit();
  const Rows all = events();
  Rows changes = database->rows("USRJRNL");
  std::erase_if(changes, [](const Row& row) { return row.dateTime("CHANGEDATE") < minute(3); });

  target.packLevel = 5;
  run([&](LongJob::Worker& worker) {
    Backup backup(worker, target);
    for (const History history : {History::Events, History::Journal})
      backup.copy({history, 1, minute(3), minute(1298)});
    // Copied but not yet written rows exist nowhere else, so deleting them at this point has to
    // throw.
    EXPECT_THROW(backup.removeCopied(), std::logic_error);
    EXPECT_TRUE(backup.write());
    // Events -3 to -1298 are 1296, and the changes of minutes 3 to 239 are 237.
    EXPECT_EQ(backup.removeCopied().removed, 1296 + 237);
  });
  EXPECT_THAT(files(), ElementsAre("log.zip"));
  // In key order the two newest events, -1300 and -1299, come first and the two oldest last, so
  // cutting two at either end leaves the span.
  EXPECT_TRUE(readBackup(folder.filePath("log.zip")) == Rows(all.begin() + 2, all.end() - 2));
  EXPECT_TRUE(readBackup(folder.filePath("log.zip"), History::Journal) == changes);
  EXPECT_EQ(ZipReader(folder.filePath("log.zip")).entries().back().name, "jrnl_log.db");
  EXPECT_THAT(numbers(), ElementsAre(-1300, -1299, -2, -1));
  EXPECT_EQ(database->rows("ALARM", {2}).size(), 20);
  EXPECT_EQ(database->rows("USRJRNL").size(), 3);
}

TEST_P(BackupOnEngine, RemovingWithoutACopySparesPendingAlarmsAndOtherSystems) {
  addEvents(*database, 200);
  addEvents(*database, 20, 2);
  // This gives 121 events the same date, so a removal that goes on from the last date it has seen
  // would miss some or take some twice.
  database->execute("ALARM", R"(UPDATE "ALARM" SET "ALARMDATE" = ? WHERE "ALARMNUMBER" BETWEEN -150 AND -30)",
                    {minute(30)});
  makePending(-40);
  run([&](LongJob::Worker& worker) {
    // Events -2 to -199 are 198 in number, less the pending -40.
    EXPECT_EQ((HistorySelection{.from = minute(2), .to = minute(199)}.remove(worker)), 197);
  });
  EXPECT_THAT(numbers(), ElementsAre(-200, -40, -1));
  EXPECT_EQ(database->rows("ALARM", {2}).size(), 20);
}

TEST_F(BackupTest, WhatHasChangedSinceTheCopyIsNotDeleted) {
  addEvents(*database, 5);
  makePending(-1);
  run([&](LongJob::Worker& worker) {
    Backup backup(worker, target);
    backup.copy({});
    backup.write();
    TMyDatabase& live = worker.database();
    live.update("ALARM", {1, -2}, {{"ACTION", "Answered meanwhile"}});
    live.update("ALARM", {1, -5}, {{"ALARMDETAILS", "Another event has got the number"}});
    live.insert("ALARM", {{"SYSTEMNO", 1}, {"ALARMNUMBER", -6}, {"ALARMDATE", minute(3)}});
    // Kept are -1, which is pending, and -2 and -5, which no longer match their copies. Event -6
    // lies within the span in time but was not copied, so it is left alone and not counted.
    EXPECT_EQ(backup.removeCopied().kept, 3);
  });
  EXPECT_THAT(numbers(), ElementsAre(-6, -5, -2, -1));
  EXPECT_EQ(readBackup(folder.filePath("log.db")).size(), 5);
}

TEST_F(BackupTest, ATextHasALineForEachEventAndPackingTouchesNoStranger) {
  database->insert("ALARM", {{"SYSTEMNO", 1}, {"ALARMNUMBER", -1}, {"ALARMDATE", minute(0)}, {"ALARMDETAILS", "Tür"}});
  database->insert("ALARM",
                   {{"SYSTEMNO", 1}, {"ALARMNUMBER", -2}, {"ALARMDATE", minute(61)}, {"ALARMDETAILS", "a\nb"}});
  put("log.txt", "mine");
  put("log.doc", "mine too");
  target.format = BackupTarget::Format::Text;
  target.packLevel = 9;
  // Permission to replace covers the archive that is written. The text inside it is also called
  // log.txt, but the stranger's file of that name in the folder must stay.
  target.replaces = true;
  ASSERT_TRUE(putAway().succeeded());
  EXPECT_THAT(files(), ElementsAre("log.doc", "log.txt", "log.zip"));
  EXPECT_EQ(content("log.txt"), "mine");
  EXPECT_EQ(ZipReader(folder.filePath("log.zip")).entries().size(), 1);
  // Event -2 comes first as the newer one, with its line break turned into a space. Event -1
  // happened at midnight exactly, and its line carries no time.
  EXPECT_EQ(unzipFirst(folder.filePath("log.zip"), 999), "01/01/2020 01:01:00  a b\r\n01/01/2020  Tür\r\n");
}

TEST_F(BackupTest, OnlyWhatTheOperatorHasConfirmedIsReplacedAndNeverTheDatabase) {
  const QFileInfo live(database.alias().database);
  // Rights narrower than usual show whether the copy takes them over from the live database, as
  // events should not become readable to more people by a backup.
  QFile::setPermissions(live.filePath(), QFile::ReadOwner | QFile::WriteOwner);
  put("log.db", "older");
  put("log.z01", "older");
  ASSERT_TRUE(putAway().succeeded());
  EXPECT_THAT(readBackup(folder.filePath("log_2.db")), IsEmpty());
  EXPECT_EQ(QFile::permissions(folder.filePath("log_2.db")), QFile::permissions(live.filePath()));
  target.packLevel = 1;
  ASSERT_TRUE(putAway().succeeded());
  // A volume left by an older archive, log.z01, is enough to make the new one step aside. The
  // log_2.db of the first run does not stand in the way of log_2.zip.
  EXPECT_EQ(ZipReader(folder.filePath("log_2.zip")).entries().front().name, "log_2.db");
  EXPECT_EQ(content("log.db") + content("log.z01"), "olderolder");

  // The target is now the live database file itself, and even the confirmation to replace must not
  // let it through.
  target = {.folder = live.path(), .name = live.completeBaseName(), .ending = '.' + live.suffix(), .replaces = true};
  EXPECT_THAT(putAway().error.value().what(), HasSubstr("place of the database"));
}

TEST_F(BackupTest, ATableGoesOnOverDisksAndNeverOverItsOwnParts) {
  addEvents(*database, 3500);
  const Rows all = events();
  QList<qint64> rooms{200'000, 200'000, 10'000, 200'000, 200'000};  // each holds one chunk; the third none
  QStringList labels;
  const auto note = [&](const BackupDisks::Label& label) {
    labels += label.oldest.toString("d HH:mm") + '-' + label.newest.toString("d HH:mm");
  };
  disks = {.room = [&](const QString&) { return rooms.first(); },
           .afterFullDisk =
               [&](const QString& same, const BackupDisks::Label& label) {
                 note(label);
                 // Dropping the front entry makes the next question about room refer to the next
                 // disk. Four full disks leave the fifth entry for the last one, so the list does
                 // not run empty.
                 rooms.removeFirst();
                 return same;
               },
           .afterLastDisk = note};
  ASSERT_TRUE(putAway().succeeded());
  // Event -3500 lies at 3 January 10:20 and a chunk has 1000 events, so the first disk reaches
  // back to -2501, at 2 January 17:41. The third disk took nothing and has an empty label, and the
  // last holds the remaining 500.
  EXPECT_THAT(labels, ElementsAre("2 17:41-3 10:20", "2 01:01-2 17:40", "-", "1 08:21-2 01:00", "1 00:01-1 08:20"));
  // The same folder serves as each disk, so the parts need names of their own. The disk without a
  // chunk leaves no file and no gap in the numbers.
  ASSERT_THAT(files(), ElementsAre("log.db", "log_2.db", "log_3.db", "log_4.db"));
  Rows saved;
  for (const QString& file : files())
    for (const Row& event : readBackup(folder.filePath(file))) saved.push_back(event);
  EXPECT_TRUE(saved == all);
  EXPECT_THAT(events(), IsEmpty());
}

TEST_F(BackupTest, GivingUpOrFailingDeletesNothingAndLeavesNothing) {
  addEvents(*database, 3500);
  disks = {.room = [](const QString&) { return 200'000; },
           .afterFullDisk = [](const QString&, const BackupDisks::Label&) { return std::nullopt; },
           .forVolume = [](const QString&, int) { return std::nullopt; }};
  for (const int packLevel : {0, 5}) {
    target.packLevel = packLevel;
    target.folder = folder.path();
    // Giving up is no error, so the job succeeds although nothing was written or deleted.
    EXPECT_TRUE(putAway().succeeded());
    target.folder = folder.filePath("a disk that is away");
    EXPECT_THAT(putAway().error.value().what(), HasSubstr("a disk that is away"));
  }
  EXPECT_THAT(QDir(folder.path()).entryList(QDir::AllEntries | QDir::NoDotAndDotDot), IsEmpty());
  EXPECT_EQ(events().size(), 3500);
}

TEST_F(BackupTest, VolumesOfAFixedSizeAreReadBack) {
  // A megabyte counts as 1000 times 1024 bytes here, so 650 gives 665'600'000, and 1.44 comes out
  // one byte below 1'474'560.
  EXPECT_EQ(BackupTarget::volumeBytes(1.44), 1'474'559);
  EXPECT_EQ(BackupTarget::volumeBytes(650), 665'600'000);
  addEvents(*database, 2000);
  const Rows all = events();
  target.packLevel = 5;
  target.volumeSize = BackupTarget::volumeBytes(0.1);
  ASSERT_TRUE(putAway().succeeded());
  EXPECT_THAT(files(), ElementsAre("log.z01", "log.zip"));
  // Another name and capital endings, as files may come back from other media, must not keep the
  // reader from finding the first volume beside the last.
  for (const QString ending : {".z01", ".zip"})
    QFile::rename(folder.filePath("log" + ending), folder.filePath("OTHER" + ending.toUpper()));
  EXPECT_TRUE(readBackup(folder.filePath("OTHER.ZIP")) == all);
}

TEST_F(BackupTest, AFileFromOutsideIsReadByItsFieldsOrRefusedByName) {
  const auto make = [&](const QString& name, const QStringList& statements) {
    {
      // The handle lives in a block of its own because Qt wants no QSqlDatabase left in use when
      // removeDatabase is called for its connection.
      QSqlDatabase file = QSqlDatabase::addDatabase("QSQLITE", name);
      file.setDatabaseName(folder.filePath(name));
      file.open();
      for (const QString& statement : statements) EXPECT_TRUE(QSqlQuery(file).exec(statement));
    }
    QSqlDatabase::removeDatabase(name);
    return folder.filePath(name);
  };
  // Names in small letters, another order, an unknown column and a missing one: fields are found
  // by name, and the blob 4F4B under action1 is read as the text OK.
  const QString old = make("old.DB", {"CREATE TABLE alarm (action1 BLOB, other, alarmdate, alarmnumber, systemno)",
                                      "INSERT INTO alarm VALUES (x'4F4B', 1, '2020-01-01 00:05:00.000', -7, 3)"});
  const QByteArray before = content("old.DB");
  const Row event = readBackup(old).at(0);
  EXPECT_EQ(event.text("ACTION"), "OK");
  EXPECT_EQ(event.dateTime("ALARMDATE"), minute(5));
  EXPECT_TRUE(event.isNothing("ALARMDETAILS"));
  EXPECT_EQ(content("old.DB"), before);

  make("view.db", {"CREATE VIEW ALARM AS SELECT 1 SYSTEMNO, 1 ALARMNUMBER, 1 ALARMDATE"});
  make("other.db", {"CREATE TABLE ALARM (BELL)"});
  // The first 5000 bytes keep the SQLite header but not the whole database, so the file looks
  // right at its start.
  put("cut.db", before.first(5000));
  put("empty.db", "");
  put("text.zip", "no archive");
  zipFiles(folder.filePath("without.zip"), {folder.filePath("view.db")});
  for (const char* name : {"view.db", "other.db", "cut.db", "empty.db", "text.zip", "without.zip", "missing.db"}) {
    QString refusal;
    EXPECT_THAT(readBackup(folder.filePath(name), History::Events, &refusal), IsEmpty());
    EXPECT_THAT(refusal.toStdString(), HasSubstr(name));
  }
  // SQLite creates a file that it is told to open and does not find, so reading must not leave an
  // empty one behind.
  EXPECT_FALSE(QFile::exists(folder.filePath("missing.db")));
}

}  // namespace
