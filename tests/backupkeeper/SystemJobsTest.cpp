/*
 * Runs the jobs that export, import, copy and delete systems and panels, through run() on a real
 * database, and compares the rows of the places before and after. forge() alters an export between
 * its making and its import, to play older, damaged or false archives. Other tests break a job off
 * at one step after another and demand a whole result or none, or run jobs beside a panel that
 * reports alarms. The fixtures build on system 1, which their constructor fills, and on exp.zip,
 * which an export must write before an import can read it.
 */
#include "backupkeeper/jobs/systems/SystemJobs.h"

#include <QJsonDocument>
#include <QSysInfo>

#include "backupkeeper/KeptSite.h"
#include "backupkeeper/Mishaps.h"
#include "backupkeeper/jobs/JobTexts.h"
#include "backupkeeper/jobs/systems/ExportArchive.h"
#include "core/records/UnseenRecords.h"
#include "core/site/Marks.h"
#include "core/systems/SystemWork.h"
#include "core/work/transfers/LostTimedCommands.h"
#include "database/DatabaseVersion.h"
#include "engine/RunningEngine.h"
#include "support/Unzip.h"
#include "support/WholeSystem.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

struct SystemJobs : KeptSite {
  explicit SystemJobs(DatabaseAlias::Engine engine = DatabaseAlias::Engine::SQLite) : KeptSite(engine) {
    addWholeSystem(*open(), 1);
  }

  // Panel 0 stands for the whole system. The name has no ending here; the export adds ".zip", and
  // jobAs() names the finished file.
  TJob exportOf(int panel = 0) const {
    TJob made = job(JobKind::Export, "exp");
    made.PanelNo = panel;
    return made;
  }
  // The source is in system 1. The new description goes to the panel or to the system, whichever
  // the target is.
  TJob jobAs(JobKind kind, const Place& target, int sourcePanel = 0) const {
    TJob made = job(kind, "exp.zip");
    made.SourceSystemNo = 1;
    made.SourcePanelNo = sourcePanel;
    made.NewSystemNo = target.system;
    made.NewPanelNo = target.panel;
    (target.isPanel() ? made.NewPanelDescription : made.NewSystemDescription) = "New";
    return made;
  }
  TJob importAs(const Place& target, int sourcePanel = 0) const { return jobAs(JobKind::Import, target, sourcePanel); }
  QMap<QString, Rows> rows(const Place& place) const { return rowsOfPlace(*open(), place); }

  // Packs the export anew, after a change to its files.
  void forge(const std::function<void(const QDir&)>& change) const {
    // The change works on loose files, and the archive is packed from what is there afterwards, so
    // files that it removes or renames count as well.
    const QTemporaryDir unpacked;
    const QDir folder(unpacked.path());
    unzipFiles(archive, folder.path());
    change(folder);
    QStringList files;
    for (const QString& name : filesIn(folder.path())) files += folder.filePath(name);
    zipFiles(archive, files, 1);
  }
  static void alter(const QString& file, const QStringList& statements) {
    TMyDatabase table({.database = file});
    for (const QString& statement : statements) table.execute("CONFIG", statement);
    // Brings all content into the one file, with no write-ahead log beside it that would have to
    // be packed too.
    table.select("CONFIG", "PRAGMA journal_mode = DELETE");
  }
  // Without types, checks or key.
  static void loosen(const QDir& folder, const QString& table, const QStringList& statements) {
    // CREATE TABLE AS takes over names and values but no constraints, so the tests can then add
    // rows that the real table would refuse.
    alter(folder.filePath(table + ".DB"), QStringList{"CREATE TABLE loose AS SELECT * FROM " + table,
                                                      "DROP TABLE " + table, "ALTER TABLE loose RENAME TO " + table} +
                                              statements);
  }

  const QString archive = archives.filePath("exp.zip");
};

struct SystemJobsTest : SystemJobs, testing::WithParamInterface<DatabaseAlias::Engine> {
  SystemJobsTest() : SystemJobs(GetParam()) {}
};
// Runs on SQLite alone, the default of SystemJobs, as these tests are about the archive and not
// about the engine.
struct ExportArchiveTest : SystemJobs {};

TEST_P(SystemJobsTest, WhatIsImportedOrCopiedEqualsItsSourceFieldByField) {
  const auto system = rows({1});
  // The rows of panel 2 are changed here into what a copy of it should hold: some tables stay
  // behind, and marks of what passed between the old panel and the database are cleared.
  auto panel = rows({1, 2});
  for (const char* table : {"MAPLIST", "IPCFG", "PANELLNK"}) panel.remove(table);
  panel["DROVA"].front().setNothing("SYNCHRONISED").setNothing("DOWNLOADEDNAMES");
  for (const char* table : kFilledInTables)
    for (Row& row : panel[table]) row.setNothing("TAG");  // not uploaded from the panel that the copy is for
  panel["DROVA"][0].set("UNSEEN", unseenWithUsers(panel["DROVA"][0]));
  open()->update("INPUTS", {1, 2, 2}, {{"TAG", true}});
  EXPECT_EQ(run(exportOf()).written, archive);
  EXPECT_THAT(run(importAs({7})).told, IsEmpty());
  expectSameRows(rows({7}), system);
  EXPECT_EQ(open()->find("ALRMSYS", {7})->text("DESCRIPTION"), "New");
  // An import doesn't overwrite a system; the number has to be free.
  EXPECT_EQ(run(importAs({7}), JobStatus::Failed).error, "System number 7 already exists.");
  run(jobAs(JobKind::Copy, {8}));
  expectSameRows(rows({8}), system);

  // Otherwise the new export would be named exp_2.zip and the import would read the older one, of
  // the whole system.
  QFile::remove(archive);
  run(exportOf(2));
  EXPECT_THAT(run(importAs({7, 1024}, 2)).told, ElementsAre(Says("Drovanteer 1024 will let nobody in"),
                                                            Says("Drovanteer 1024 itself still has its own settings")));
  EXPECT_THAT(run(jobAs(JobKind::Copy, {8, 3}, 2)).told,
              ElementsAre(Says("will let nobody in"), Says("Download to Drovanteer(s)")));
  for (const Place& place : {Place{7, 1024}, Place{8, 3}}) {
    panel["COMMS"].front().set("COMPUTER", place.panel);  // the address that the panel is told to listen to
    expectSameRows(rows(place), panel);
  }
  // The address follows the new panel number.
  EXPECT_EQ(open()->find("DROVA", {7, 1024})->integer("ADDRESS"), 1024);

  TJob removal = job(JobKind::Delete, {});
  // job() has filled in system 1, the source, which must stay.
  removal.SystemNo = 7;
  run(removal);
  EXPECT_THAT(rows({7}), IsEmpty());
}

TEST_P(SystemJobsTest, ATimeThatThisComputersClockSkipsComesAlong) {
  const QByteArray zone = qgetenv("TZ");
  const auto back = qScopeGuard([&] {
    // A variable that wasn't set differs from an empty one, so the former is removed again.
    // tzset() makes the C library read the change.
    zone.isNull() ? qunsetenv("TZ") : qputenv("TZ", zone);
    tzset();
  });
  qputenv("TZ", "Europe/Berlin");
  tzset();
  // In Berlin the clock went from 02:00 to 03:00 that night. As UTC the value can exist, but a
  // step that took it for local time would shift it.
  const QDateTime skipped({2024, 3, 31}, {2, 30}, Qt::UTC);
  open()->insert("USRJRNL", {{"SYSTEMNO", 1}, {"DEVICENO", 9}, {"CHANGEDATE", skipped}, {"END_TIME", skipped}});
  run(exportOf());
  EXPECT_THAT(run(importAs({7})).told, IsEmpty());
  run(jobAs(JobKind::Copy, {8}));
  const QString having = R"(SELECT "SYSTEMNO" FROM "USRJRNL" WHERE "CHANGEDATE" = ? AND "END_TIME" = ?)";
  // One row each in the source, the import and the copy, all with the very same times.
  EXPECT_EQ(open()->select("USRJRNL", having, {skipped, skipped}).size(), 3u);
}

INSTANTIATE_TEST_SUITE_P(Engines, SystemJobsTest, kEngines, engineName);

TEST_F(ExportArchiveTest, SaysWhatItHoldsAndIsNoMoreReadableThanTheDatabase) {
  // The archive holds the same data as the database, so it must not be readable by more people.
  // The narrow permissions make a difference visible.
  QFile::setPermissions(alias.database, QFile::ReadOwner | QFile::WriteOwner);
  run(exportOf(2));
  OutsideArchive written(archive);
  // Kind, numbers, description, date, operator and database version, in lines of a fixed order.
  // The import relies on these places to know what the archive holds.
  EXPECT_THAT(
      *written.lines("Export.cfg"),
      ElementsAre("DROVANTEER", "1", "2", "System (1), Drovanteer (2)", Says(QDate::currentDate().toString("/yyyy ")),
                  "System Maintanence Operator", "dbversion (" + versionText(neededDatabaseVersion()) + ')'));
  // The users belong to the system, yet a panel's export needs them too; the tables of events are
  // left out.
  EXPECT_TRUE(written.find("USERS.DB") && !written.find("ALARM.DB") && !written.find("ALUSER.DB"));
  EXPECT_EQ(QFile::permissions(archive), QFile::permissions(alias.database));
  OutsideArchive opened(archive);
  EXPECT_EQ(exportedPlace(opened), (Place{1, 2}));
  // exp.zip is still there, and an export that nobody has confirmed as a replacement takes the
  // next free name.
  EXPECT_EQ(run(exportOf()).written, archives.filePath("exp_2.zip"));
}

TEST_F(ExportArchiveTest, UsersWhoExpiredSinceTheExportAreStillToBeCancelled) {
  run(exportOf());
  // Puts the export two hours back, so that there is a stretch of time in which users may have
  // expired.
  const QDateTime exported = QDateTime::currentDateTime().addSecs(-2 * 3600);
  forge([&](const QDir& folder) {
    putFile(folder.filePath(kExportDescription), describeExported({1}, "1.00", exported).join("\r\n").toUtf8());
  });
  EXPECT_THAT(run(importAs({2})).told,
              ElementsAre(Says("System 2 is as it was on " + exported.toString(kDateAndTime))));
  // The panel may still know users who have expired since, so its users have to count as not yet
  // sent.
  EXPECT_TRUE(isUnseen(open()->find("DROVA", {2, 1}).value_or(Row()), RecordType::User));
  const auto lostSince = [this](int system) {
    return timedCommandsLostSince(*open(), system)->time.toSecsSinceEpoch();
  };
  EXPECT_EQ(lostSince(2), exported.toSecsSinceEpoch());
  // One hour after the export. Up to then the commands were carried out, so the later of the two
  // times has to count.
  const QDateTime lastRun = exported.addSecs(3600);  // of a system 3 that was deleted for the import
  const auto database = open();
  Marks(*database).set(kMarkOfClock, "3", lastRun.toUTC().toString(Qt::ISODate));
  run(importAs({3}));
  EXPECT_EQ(lostSince(3), lastRun.toSecsSinceEpoch());
}

TEST_F(ExportArchiveTest, JsonGoesToTheFileOfTheJob) {
  TJob json = exportOf();
  json.format = ExportFormat::Json;
  json.OutFile = "exp.system";
  putFile(archives.filePath("exp.system"), "older");
  const QString written = run(json).written;
  // The older file is kept, and no zip archive is made beside the JSON.
  EXPECT_THAT(filesIn(archives.path()), ElementsAre("exp.system", "exp_2.system"));
  EXPECT_FALSE(QJsonDocument::fromJson(fileContent(written)).isEmpty());
  EXPECT_EQ(QFile::permissions(written), QFile::permissions(alias.database));
}

TEST_F(ExportArchiveTest, LooseFilesComeAlongAndOverwriteNothing) {
  const QString layout = dataFile(DataFolder::CardFormat, "card.qr"), help = dataFile(DataFolder::InputHelp, "x.txt"),
                plan = dataFile(DataFolder::Images, "plan.bmp");
  for (const QString& file : {layout, help, plan}) putFile(file, "exported");
  // The path leads out of the folder, and the one below is a Windows path with a drive. After the
  // import just the file name may be left of either.
  open()->update("DEPARTMENT", {1, 1}, {{"CARDFRONT", R"(..\..\card.qr)"}});
  // HELPDOC is emptied, so the content can come only from the loose file.
  open()->update("INPUTS", {1, 1, 1}, {{"HELPFNAME", R"(C:\Help\x.txt)"}, {"HELPDOC", {}}});
  open()->update("MAPS", {1, 1}, {{"IMAGENAME", "plan.bmp"}});
  run(exportOf());
  // Three cases for the import: the layout is missing and is put back, the plan exists with other
  // content and the imported one gets a new name, the help text is the same and keeps its name.
  QFile::remove(layout);
  putFile(plan, "another system's");

  run(importAs({2}));
  EXPECT_EQ(open()->find("DEPARTMENT", {2, 1})->text("CARDFRONT"), "card.qr");
  EXPECT_EQ(fileContent(layout), "exported");
  const Row input = *open()->find("INPUTS", {2, 1, 1}), map = *open()->find("MAPS", {2, 1});
  EXPECT_EQ(input.text("HELPFNAME") + ' ' + input.bytes("HELPDOC"), "x.txt exported");
  // The record has to follow the new name, or the map would show the picture of the other system.
  EXPECT_EQ(map.text("IMAGENAME") + ' ' + map.bytes("RAWIMAGE"), "plan_2.bmp exported");
  EXPECT_EQ(fileContent(dataFile(DataFolder::Images, "plan_2.bmp")), "exported");
  EXPECT_EQ(fileContent(plan), "another system's");
}

TEST_F(ExportArchiveTest, OlderTablesAreTakenByNameAndRefusedRowsAreTold) {
  const QString position = open()->find("USERS", {1, 1})->text("POSITION1");
  run(exportOf());
  forge([](const QDir& folder) {
    // A field that is missing in the archive gets its default, here node type 1, and one that is
    // unknown is passed over.
    loosen(folder, "DROVA", {"ALTER TABLE DROVA DROP NODETYPE", "ALTER TABLE DROVA ADD FORGOTTEN"});
    // An empty machine name is filled with the name of this computer, in lower case.
    loosen(folder, "PORTS", {"UPDATE PORTS SET MACHINENAME = ''"});
    // This field has to be found under its other name, POSITION.
    loosen(folder, "USERS", {"ALTER TABLE USERS RENAME POSITION1 TO POSITION"});
    // Six rows are refused: a duplicate, one of another system, one with panel 5000, and three
    // with no number, a word, or 4294967305, which is 9 more than 2 to the 32nd and would pass for
    // 9 if it were cut to 32 bits.
    loosen(folder, "REGION",
           {"INSERT INTO REGION SELECT * FROM REGION WHERE DEVICENO = 1",
            "INSERT INTO REGION (SYSTEMNO, DROVANTEERNO, DEVICENO) VALUES "
            "(5, 1, 9), (1, 5000, 9), (1, 1, NULL), (1, 1, 'nine'), (1, 1, 4294967305)"});
    loosen(folder, "AREA", {"UPDATE AREA SET TAG = 'maybe' WHERE DEVICENO = 2"});
    // A missing VAULT gives no rows and no error, whereas USERSCARDS is built from the users and
    // panels: two times two rows.
    QFile::remove(folder.filePath("VAULT.DB"));
    QFile::remove(folder.filePath("USERSCARDS.DB"));
    // Names in the archive must be found whatever their case.
    QFile::rename(folder.filePath("INPUTS.DB"), folder.filePath("Inputs.db"));
  });
  EXPECT_THAT(run(importAs({2})).told, ElementsAre(Says("\nAREA: 1\nREGION: 6")));
  const auto found = rows({2});
  EXPECT_EQ(found["DROVA"].at(0).integer("NODETYPE"), 1);
  EXPECT_EQ(found["PORTS"].at(0).text("MACHINENAME"), QSysInfo::machineHostName().toLower());
  EXPECT_EQ(found["USERS"].at(0).text("POSITION1"), position);
  // Two regions and two inputs, none from VAULT.
  EXPECT_EQ(found["REGION"].size() + found["INPUTS"].size() + found["VAULT"].size(), 4u);
  EXPECT_EQ(found["USERSCARDS"].size(), 4u) << "built for two users on two panels";
}

TEST_F(ExportArchiveTest, ABadArchiveChangesNothing) {
  const QString layout = dataFile(DataFolder::CardFormat, "card.qr");
  putFile(layout, "exported");
  open()->update("DEPARTMENT", {1, 1}, {{"CARDFRONT", "card.qr"}});
  run(exportOf());
  // Only the archive has the layout now, so its return would show that a failed import had put
  // files in place.
  QFile::remove(layout);
  const QByteArray sound = fileContent(archive);
  using Change = std::function<void(const QDir&)>;
  const auto put = [](const QString& name, const QByteArray& content) -> Change {
    // Copies name and content, as the change is run long after this call has returned.
    return [=](const QDir& folder) { putFile(folder.filePath(name), content); };
  };
  const auto sql = [](const QString& table, const QStringList& statements) -> Change {
    return [=](const QDir& folder) { alter(folder.filePath(table + ".DB"), statements); };
  };
  // Each change goes with a part of the error that it must cause. One archive names a single panel
  // though the job asks for a system, and one uses a view in place of a table.
  const std::pair<Change, const char*> cases[] = {
      {[](const QDir& folder) { QFile::remove(folder.filePath("Export.cfg")); }, "no Export.cfg"},
      {put("Export.cfg", "SYSTEM\r\n1 or 1=1\r\n\r\n"), "no system number"},
      {put("Export.cfg", "DROVANTEER\r\n1\r\n0\r\n"), "no drovanteer number"},
      {put("Export.cfg", "DROVANTEER\r\n1\r\n2\r\n"), "held when the job was made"},
      {put("Export.cfg", "SYSTEM\n1\n\n\n\n\ndbversion (99)\n"), "version 99"},
      {sql("ALRMSYS", {"UPDATE ALRMSYS SET SYSTEMNO = 2"}), "doesn't hold the system"},
      {put("MAPLIST.DB", QByteArray(4096, 'P')), "MAPLIST.DB is damaged, or a table file of another format"},
      {put("MAPLIST.DB", ""), "doesn't hold the table MAPLIST"},
      {sql("MAPS", {"ALTER TABLE MAPS RENAME TO other", "CREATE VIEW MAPS AS SELECT * FROM other"}),
       "doesn't hold the table MAPS"},
      // This one shows only when it is read.
      {[](const QDir& folder) {
         const QString file = folder.filePath("MAPLIST.DB");
         const QByteArray bytes = fileContent(file);
         // The first 4096 bytes hold the header of SQLite and stay, so the file still opens. The
         // damage comes up later, when some work may already have been done that has to be undone.
         putFile(file, bytes.left(4096) + QByteArray(bytes.size() - 4096, 'x'));
       },
       "malformed"},
  };
  for (const auto& [change, reason] : cases) {
    SCOPED_TRACE(reason);
    // Starts from the sound archive, or the changes would add up.
    putFile(archive, sound);
    forge(change);
    EXPECT_THAT(run(importAs({2}), JobStatus::Failed).error, Says(reason));
    EXPECT_THAT(rows({2}), IsEmpty());
    // Not even a mark of an unfinished place may remain, as nothing would be left to erase.
    EXPECT_THAT(unfinishedPlaces(*open()), IsEmpty());
    EXPECT_FALSE(QFile::exists(layout));
  }
}

struct UnluckySystemJobTest : SystemJobs, testing::WithParamInterface<Mishap> {
  void eraseLeftovers() {
    EXPECT_TRUE(runJob(alias, [](LongJob::Worker& worker) { SystemWork::eraseLeftovers(worker); }).succeeded());
    EXPECT_THAT(unfinishedPlaces(*open()), IsEmpty());
  }
  // A job that broke off may leave rows behind as long as the place itself doesn't exist. If it
  // exists it must be complete, and erasing leftovers must not touch it; if not, no row may be
  // left after the erasing.
  void expectWholeOrAbsent(const Place& place, const QMap<QString, Rows>& whole) {
    const bool exists = open()->exists(place.table(), place.key());
    if (exists) expectSameRows(rows(place), whole);
    eraseLeftovers();
    expectSameRows(rows(place), exists ? whole : QMap<QString, Rows>());
  }
  void remove(int system) {
    runJob(alias, [=](LongJob::Worker& worker) { SystemWork::remove(worker, {system}); });
  }
};

TEST_P(UnluckySystemJobTest, AnExportLeavesTheOlderOneOrAWholeOne) {
  putFile(archive, "older");
  atEveryStep(GetParam(), exportOf(), [&](bool saidOk) {
    // A job that didn't say "Ok" may have left the older file. In all other cases the archive must
    // unpack, even if the program was killed just after the exchange.
    if (!saidOk && fileContent(archive) == "older") return;
    EXPECT_NO_THROW(unzipFiles(archive, QTemporaryDir().path()));
    putFile(archive, "older");
  });
}

TEST_P(UnluckySystemJobTest, AnImportOrACopyIsWholeOrAbsent) {
  const auto whole = rows({1});
  run(exportOf());
  for (const JobKind kind : {JobKind::Import, JobKind::Copy})
    atEveryStep(GetParam(), jobAs(kind, {2}), [&](bool saidOk) {
      // "Ok" may be said only once the system is there. The reverse is allowed: a job can be
      // killed between its last write and its word.
      EXPECT_TRUE(!saidOk || open()->exists("ALRMSYS", {2}));
      expectWholeOrAbsent({2}, whole);
      // The next round needs the number free, since an import into an existing system is refused.
      remove(2);
    });
}

TEST_P(UnluckySystemJobTest, ADeletedSystemIsWholeOrAbsent) {
  const auto whole = rows({1});
  atEveryStep(GetParam(), job(JobKind::Delete, {}), [&](bool saidOk) {
    EXPECT_FALSE(saidOk && open()->exists("ALRMSYS", {1}));
    expectWholeOrAbsent({1}, whole);
    // Gives the next round a whole system to delete, whatever this one left.
    addWholeSystem(*open(), 1);
  });
}

INSTANTIATE_TEST_SUITE_P(Mishaps, UnluckySystemJobTest, testing::Values(Mishap::Kill, Mishap::FullDisk),
                         [](const auto& mishap) { return mishap.param == Mishap::Kill ? "Kill" : "FullDisk"; });

struct BesideAPanelTest : testing::TestWithParam<DatabaseAlias::Engine> {};

TEST_P(BesideAPanelTest, EveryAlarmIsStoredWhileSystemsAreBackedUpExportedImportedAndCopied) {
  RunningEngine engine(inAHurry(), GetParam());
  engine.addUdpPort(1);
  engine.addPanel(3, 1, DialStyle::Udp);
  addWholeSystem(*engine.database, 2);
  // One transaction for 197 users with pictures of 30,000 bytes, nearly 6 MB, so that the jobs
  // last long enough for alarms to come in between.
  Transaction users(*engine.database);
  for (int user = 3; user < 200; ++user)
    engine.database->insert("USERS", {{"SYSTEMNO", 2}, {"DEVICENO", user}, {"PICTURE", QByteArray(30'000, 'p')}});
  users.commit();
  sim::UdpLine line;
  sim::SimulatedPanel& panel = line.add({.address = 3});
  // An event is sent again after 30 ms without an answer, so an engine that is held up gets
  // repeats as well.
  line.repeatEventsEvery(30ms);
  engine.communications.start(1);
  ASSERT_TRUE(engine.isSettled(3));

  int reported = 0;
  QTimer alarms;
  alarms.callOnTimeout([&] {
    // A new alarm is made when the one before has been taken, so reported counts alarms and not
    // repeats. The first byte runs from 1 to 200: it is 2 for the first alarm and 1 again for the
    // 200th.
    if (panel.waitingEvents() == 0) panel.report(0, char(++reported % 200 + 1) + QByteArray::fromHex("000100"));
  });
  alarms.start(10);
  const QTemporaryDir folder;
  // The server's tools can't share a local file with us.
  const JobKind backup = GetParam() == DatabaseAlias::Engine::SQLite ? JobKind::FullBackup : JobKind::Backup;
  // The order matters: the import reads what the export wrote, and the copy takes the system that
  // the import made. The timer fires meanwhile because runJob() keeps an event loop going.
  for (const TJob& job : std::initializer_list<TJob>{
           {.kind = backup, .SystemNo = 1, .AllHistory = true, .Folder = folder.path(), .ArchiveName = "all"},
           {.kind = JobKind::Export, .SystemNo = 2, .Folder = folder.path(), .ArchiveName = "exp"},
           {.kind = JobKind::Import,
           .SourceSystemNo = 2,
           .NewSystemNo = 3,
           .Folder = folder.path(),
           .ArchiveName = "exp.zip"},
           {.kind = JobKind::Copy, .SourceSystemNo = 3, .NewSystemNo = 4}})
    EXPECT_EQ(runJob(job, engine.database.alias()).error, "");
  alarms.stop();
  // The last alarm may still be under way when the timer stops, so the count has to wait for it.
  ASSERT_TRUE(comesTrue([&] { return panel.waitingEvents() == 0; }));
  EXPECT_GT(reported, 0);
  const auto isInputAlarm = [](const Row& event) { return event.text("ALARMDETAILS").contains("Input Alarm"); };
  // Equal numbers mean that no alarm was lost and no repeat was stored twice.
  EXPECT_EQ(std::ranges::count_if(engine.database->rows("ALARM", {1}), isInputAlarm), reported);
  expectSameRows(rowsOfPlace(*engine.database, {4}), rowsOfPlace(*engine.database, {3}));
}

INSTANTIATE_TEST_SUITE_P(Engines, BesideAPanelTest, kEngines, engineName);

}  // namespace
