#include <QDirIterator>
#include <QTest>
#include <csignal>

#include "backupkeeper/KeptSite.h"
#include "backupkeeper/Mishaps.h"
#include "backupkeeper/WatchedTool.h"
#include "backupkeeper/jobs/JobTexts.h"
#include "backupkeeper/jobs/whole/Edition.h"
#include "backupkeeper/jobs/whole/MainProgramKeptOut.h"
#include "backupkeeper/jobs/whole/ServerSwap.h"
#include "backupkeeper/jobs/whole/WholeDatabaseJobs.h"
#include "core/archives/OutsideArchive.h"
#include "core/records/UnseenRecords.h"
#include "core/records/UserAccess.h"
#include "core/site/Marks.h"
#include "core/site/TDataModule1.h"
#include "core/work/transfers/LostTimedCommands.h"
#include "database/CreateDatabase.h"
#include "database/DatabaseVersion.h"
#include "database/server/Attachments.h"
#include "database/server/ServerTools.h"
#include "machine/ServerPlace.h"
#include "support/BuiltFile.h"
#include "support/BuiltProgram.h"
#include "support/OtherClient.h"
#include "support/ToldShell.h"
#include "support/Unzip.h"

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;

const char* const kStartAgain = "Morva must be started again";

// The site of "Harbour", with a map, a help file and a layout, in the midst of an upload.
struct WholeDatabase : KeptSite {
  explicit WholeDatabase(DatabaseAlias::Engine engine = DatabaseAlias::Engine::SQLite) : KeptSite(engine) {
    const auto database = open();
    addEvents(*database, 3);
    for (int panel = 1; panel <= 2; ++panel)
      database->insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", panel}, {"UNSEEN", panel == 1 ? "|1|" : ""}});
    database->insert("MAPS", {{"SYSTEMNO", 1}, {"MAPID", 1}, {"IMAGENAME", "plän.bmp"}});
    database->insert("DEPARTMENT", {{"SYSTEMNO", 1}, {"DEVICENO", 1}, {"CARDFRONT", "staff.QR"}});
    database->insert("INPUTS",
                     {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"DEVICENO", 1}, {"HELPFNAME", "fire"}, {"TAG", true}});
    for (const auto& [user, name] : {std::pair(7, "Smith"), {8, "Jones"}})
      database->insert("USERS", {{"SYSTEMNO", 1}, {"DEVICENO", user}, {"LAST_NAME", name}, {"STATUS", "1"}});
    database->insert("CMDQUE", {{"SYSTEMNO", 1}, {"COMMANDID", 1}});
    database->insert("USERCMDS", {{"SYSTEMNO", 1}, {"DROVANO", 1}, {"DEVICENO", 1}});
    for (const QString& file : loose) putFile(data.filePath(file), file.toUtf8());
  }

  const QStringList loose{"Images/plän.bmp", "CardFormat/staff.QR", "InputHelp/fire.txt"};
  const QString archive = archives.filePath("full.zip");
  const TJob backup = job(JobKind::FullBackup, "full"), restore = job(JobKind::Restore, "full.zip");

  static QString nameIn(TMyDatabase&& database) { return database.find("ALRMSYS", {1}).value().text("DESCRIPTION"); }
  QString name() const { return nameIn(TMyDatabase(alias)); }
  void rename(const QString& name) const { open()->update("ALRMSYS", {1}, {{"DESCRIPTION", name}}); }

  QStringList kept(const QString& name) const {
    QStringList files;
    for (QDirIterator file(archives.filePath("OldDBBackup"), {name}, QDir::Files, QDirIterator::Subdirectories);
         file.hasNext();)
      files += file.next();
    return files;
  }
  // Beside the live one, or put away.
  QStringList oldDatabases() const {
    const QFileInfo live(alias.database);
    QStringList files = kept(live.fileName());
    for (const QFileInfo& file : live.dir().entryInfoList({live.fileName() + ".2*[0-9]"})) files += file.filePath();
    return files;
  }
  QString nameIn(const QString& file) const {
    DatabaseAlias other = alias;
    other.database = file;
    return nameIn(TMyDatabase(other));
  }

  // An archive as another would have made it.
  void forge(const QMap<QString, QByteArray>& entries) const {
    QTemporaryDir folder;
    QStringList files;
    for (const auto& [name, content] : entries.asKeyValueRange())
      putFile(files.emplace_back(folder.filePath(name)), content);
    zipFiles(archive, files, 1);
  }
  JobResult perform(const std::function<void(JobRun&)>& work) const {
    JobResult result;
    const auto outcome = runJob(alias, [&](LongJob::Worker& worker) {
      JobRun run(worker, alias);
      const auto keep = qScopeGuard([&] { result = run.result(); });
      work(run);
    });
    if (outcome.error) result.error = outcome.error->message();
    return result;
  }
};

struct WholeDatabaseTest : WholeDatabase, testing::WithParamInterface<DatabaseAlias::Engine> {
  WholeDatabaseTest() : WholeDatabase(GetParam()) {}
};
struct SingleUserTest : WholeDatabase {};
struct MultiUserTest : WholeDatabase {
  MultiUserTest() : WholeDatabase(DatabaseAlias::Engine::Firebird) {}
};

TEST_P(WholeDatabaseTest, TheSiteComesBackAndWhatItReplacesIsKept) {
  open()->insert("ALARMAC", {{"SYSTEMNO", 1}, {"ALARMNUMBER", -3}, {"ALARMDETAILS", "Mains Fail"}});
  for (const auto& [number, name] : {std::pair(1, "ANN"), {2, "BOB"}, {3, "EVE"}, {4, "FAY"}})
    open()->insert("ALUSER", {{"USERID", number}, {"NAME", name}, {"PASSWD", "first"}});
  open()->insert("USERS", {{"SYSTEMNO", 1}, {"DEVICENO", 9}, {"LAST_NAME", "Young"}, {"STATUS", "1"}});
  open()->insert("USERSCARDS", {{"SYSTEMNO", 1}, {"DEVICENO", 9}, {"RECTYPE", 0}, {"DROVANTEERNO", 1}, {"STATUS", 1}});
  EXPECT_EQ(run(backup).written, archive);
  EXPECT_THAT(OutsideArchive(archive).lines("FullBackup.cfg").value(),
              ElementsAre(Says(QDate::currentDate().toString("/yyyy ")), "System Maintanence Operator",
                          "dbversion (" + versionText(neededDatabaseVersion()) + ')'));
  EXPECT_TRUE(open()->exists("CMDQUE", {})) << "the live queue stays";
  rename("Later");
  putFile(data.filePath(loose[0]), "later");
  QFile::remove(data.filePath(loose[1]));
  QFile::remove(data.filePath(loose[2]));
  open()->insert("ALARMAC", {{"SYSTEMNO", 1}, {"ALARMNUMBER", -4}, {"ALARMDETAILS", "Vault Holdup"}});
  open()->remove("USERS", {1, 8});
  open()->update("USERSCARDS", {1, 9, 0, 1}, {{"STATUS", int(CardStatus::Lost)}});
  open()->update("USERS", {1, 7}, {{"END_DATE", QDate(2050, 1, 1)}});
  open()->update("ALRMSYS", {1}, {{"LIVESYSTEM", true}});
  for (const int system : {1, 2})  // the second isn't active, so nobody has watched its panel
    open()->insert("DROVA", {{"SYSTEMNO", system}, {"DROVANTEERNO", 4}, {"MODE", 1}});
  open()->remove("ALUSER", {2});
  open()->update("ALUSER", {3}, {{"PASSWD", "second"}});
  open()->insert("ALUMENU", {{"USERID", 4}, {"CMD", 1}, {"NAME", "&File"}, {"ENABLED", false}});

  const JobResult result = run(restore);
  EXPECT_THAT(result.logged, Says("let in again: Jones (system 1, user 8), Young (system 1, user 9)."))
      << "a download would let him in";
  EXPECT_THAT(result.logged, Says("shut them out: Smith (system 1, user 7)."));
  EXPECT_THAT(result.logged, Says("until you add them again: Drovanteer 4 (system 1)."));
  EXPECT_THAT(result.logged, Says("have those of then again: BOB, EVE, FAY."));
  EXPECT_THAT(result.logged, Says("Vault Holdup")) << "the backup doesn't have it, and nobody has answered it";
  EXPECT_THAT(result.logged, Not(Says("Mains Fail"))) << "Morva still lists it";
  EXPECT_THAT(result.told, Contains(Says("stands in the Job Log")));
  EXPECT_THAT(result.told, Contains(Says("is now as it was on")));
  EXPECT_THAT(result.told.value(0), Says("If Morva isn't running, start it")) << "nobody reads on for it";
  EXPECT_THAT(result.told, Not(Contains(Says(kStartAgain)))) << "it hadn't run";
  EXPECT_EQ(name(), "Harbour");
  EXPECT_THAT(events(), ElementsAre(3, 2, 1));
  for (const QString& file : loose) EXPECT_EQ(fileContent(data.filePath(file)), file.toUtf8());
  EXPECT_EQ(fileContent(kept("plän.bmp").value(0)), "later");
  ASSERT_EQ(oldDatabases().size(), 1);
  EXPECT_EQ(nameIn(oldDatabases().first()), "Later");
  {
    const auto database = open();
    EXPECT_FALSE(database->exists("CMDQUE", {}) || database->exists("USERCMDS", {}));
    EXPECT_FALSE(database->find("INPUTS", {1, 1, 1}).value().boolean("TAG"));
    EXPECT_TRUE(timedCommandsLostSince(*database, 1));
    EXPECT_TRUE(isJustRestored(*database)) << "who took the wrong backup may be no operator in it";
    for (const Row& panel : database->rows("DROVA", {1}))
      EXPECT_TRUE(isUnseen(panel, RecordType::User)) << "its users may have changed since the backup";
    EXPECT_TRUE(isUnseen(database->find("DROVA", {1, 1}).value(), RecordType::Area));
  }

  open()->remove("USERS", {});
  open()->remove("ALUSER", {2});
  EXPECT_THAT(run(restore).logged, Not(Says("again:"))) << "as into a new database";
  EXPECT_EQ(oldDatabases().size(), 2);
}

TEST_P(WholeDatabaseTest, WhoHasComeSinceTheBackupStaysOnTheMusterList) {
  run(backup);
  const Row inside{{"LSTDR_REGION", 5}, {"LSTDR_HEARD", QDateTime::currentDateTime()}};
  open()->update("USERS", {1, 7}, inside);
  open()->insert("USERS", Row(inside).set("SYSTEMNO", 1).set("DEVICENO", 9));
  EXPECT_THAT(run(restore).logged, Not(Says("muster list")));
  EXPECT_EQ(open()->find("USERS", {1, 7}).value().integer("LSTDR_REGION"), 5);
  EXPECT_EQ(open()->find("PASSAGES", {1, 9}).value().integer("LSTDR_REGION"), 5) << "no upload has brought him yet";

  open()->update("USERS", {1, 7}, inside);
  rename("Another site");
  EXPECT_THAT(run(restore).logged, Says("muster list"));
  EXPECT_TRUE(open()->find("USERS", {1, 7}).value().isNothing("LSTDR_REGION"));
}

// What they were told since the backup would come a second time, with the dates of then.
TEST_P(WholeDatabaseTest, EachPanelIsToldOnlyWhatItHasMissed) {
  const auto ago = [](int days) { return QDate::currentDate().addDays(-days).startOfDay(); };
  const int inContact = 3, away = 5;
  for (const auto& [system, panel] : {std::pair(1, inContact), {1, away}, {2, inContact}}) {
    open()->upsert("ALRMSYS", {{"SYSTEMNO", system}});
    open()->insert("DROVA", {{"SYSTEMNO", system},
                             {"DROVANTEERNO", panel},
                             {"DESCRIPTION", QString("Of system %1").arg(system)},
                             {"NODETYPE", 1},
                             {"MODE", 1}});
  }
  for (const int system : {1, 2})
    for (const auto& [user, field, date] :
         {std::tuple(11, "END_DATE", 9), {12, "END_DATE", 3}, {13, "START_DATE", 3}, {14, "END_DATE", 1}})
      open()->insert("USERS", {{"SYSTEMNO", system},
                               {"DEVICENO", user},
                               {"STATUS", "1"},
                               {"GROUPS", QByteArray(1, 5)},
                               {field, ago(date).date()}});
  run(backup);
  QTemporaryDir folder;
  const QString entry = server ? "morva.gbk" : "morva.db";
  unzipFiles(archive, folder.path());
  const QString made = ago(12).toString("dd/MM/yyyy HH:mm:ss");
  forge({{"FullBackup.cfg", made.toUtf8()}, {entry, fileContent(folder.filePath(entry))}});

  const auto queuedAgain = [&] {
    const auto database = open();
    ToldShell shell;
    TDataModule1 site(*database, shell);
    QStringList commands;
    for (const int system : {1, 2}) {
      site.session.GlobalSystemNo = system;
      renewLostTimedCommands(site);
      EXPECT_TRUE(comesTrue([&] { return !timedCommandsLostSince(*database, system); }));
      for (const Row& timed : database->rows("USERCMDS", {system}))
        commands += QString("%1.%2 %3").arg(system).arg(timed.integer("DROVANO")).arg(timed.integer("DEVICENO"));
    }
    return commands;
  };
  for (const auto& [system, days] : {std::pair(1, 0), {2, 7}})  // the second wasn't active in this week
    Marks(*open()).set(kMarkOfClock, QString::number(system), ago(days).toUTC().toString(Qt::ISODate));
  open()->insert("CMDQUE", {{"SYSTEMNO", 1}, {"COMMANDID", 500'000}, {"DROVANO", away}, {"SENDDATETIME", ago(4)}});
  open()->insert("CMDQUE", {{"SYSTEMNO", 1},
                            {"COMMANDID", 500'001},
                            {"DROVANO", inContact},
                            {"SENDDATETIME", ago(2)},
                            {"DATASTR", kAhead}});  // takes a card from somebody
  run(restore);
  run(restore);  // Morva hasn't run since the first
  EXPECT_THAT(queuedAgain(), ElementsAre("1.5 12", "1.5 13", "1.5 14", "2.3 12", "2.3 13", "2.3 14"));

  for (const int system : {1, 2}) markRun(*open(), system);
  open()->remove("CMDQUE", {});
  const Row deleted = open()->find("DROVA", {1, away}).value();
  for (const bool isAddedAnew : {false, true}) {
    open()->remove("DROVA", {1, away});  // by mistake, and soon after the backup
    if (isAddedAnew) open()->insert("DROVA", Row(deleted).set("UNSEEN", unseenAtFirst()));
    run(restore);
    EXPECT_THAT(queuedAgain(), ElementsAre("1.5 11", "1.5 12", "1.5 13", "1.5 14")) << isAddedAnew;
    for (const int system : {1, 2}) markRun(*open(), system);
    open()->remove("CMDQUE", {});
  }

  putFile(alias.database, "ruined");
  run(restore);
  EXPECT_EQ(queuedAgain().size(), 12) << "all that has come since the backup";
}

TEST_P(WholeDatabaseTest, ARuinedOrMissingDatabaseIsRestored) {
  run(backup);
  const QByteArray ruin(50'000, 'x');
  putFile(alias.database, ruin);
  EXPECT_THAT(run(restore).logged, Says("isn't known"));  // who is let in again
  EXPECT_EQ(name(), "Harbour");
  EXPECT_EQ(fileContent(oldDatabases().value(0)), ruin);

  ASSERT_TRUE(QFile::remove(alias.database));
  run(restore);
  EXPECT_EQ(name(), "Harbour");

  rename("Half a site");
  open()->execute("PASSAGES", R"(DROP TABLE "PASSAGES")");
  run(restore);
  EXPECT_EQ(name(), "Harbour");
}

TEST_P(WholeDatabaseTest, AlarmsAreStoredDuringABackup) {
  const auto database = open();
  ToldShell shell;
  TDataModule1 site(*database, shell);
  int stored = 0;
  QTimer alarms;
  QObject::connect(&alarms, &QTimer::timeout, [&] {
    EXPECT_NO_THROW(site.events.append({{"ALARMDETAILS", "Gate forced"}}, true));
    ++stored;
  });
  alarms.start(5);
  run(backup);
  EXPECT_GT(stored, 0);
}

TEST_P(WholeDatabaseTest, ABackupNamesTheFilesThatItLacks) {
  for (const QString& file : {loose[0], loose[2]}) QFile::remove(data.filePath(file));
  const JobResult result = run(backup);
  EXPECT_THAT(result.told, ElementsAre(Says("data folder: Images/plän.bmp, InputHelp/fire.")));
  EXPECT_EQ(result.logged, result.told.value(0));
}

TEST_P(WholeDatabaseTest, ABackupWithoutATableFails) {
  open()->execute("VAULT", R"(DROP TABLE "VAULT")");
  EXPECT_THAT(run(backup, JobStatus::Failed).error,
              testing::AllOf(Says("files are missing from"), Says("\r\nVAULT; ")));
  EXPECT_THAT(filesIn(archives.path()), IsEmpty());
}

TEST_P(WholeDatabaseTest, NothingIsSwappedUnderAnotherProgram) {
  run(backup);
  rename("Later");
  const auto other = open();
  other->exists("ALARM", {});
  const JobResult refused = run(restore, JobStatus::Failed);
  EXPECT_THAT(refused.told, Not(Contains(Says(kStartAgain)))) << "it hadn't run";
  if (server) {
    // Only the shutdown notices a second connection of this very program.
    EXPECT_THAT(refused.error, Says("still have applications connected"));
    EXPECT_THAT(perform([](JobRun& run) { tidyAfterDeleting({.ReduceSize = true}, run); }).told,
                ElementsAre(Says("still have applications connected")));
  } else {
    EXPECT_THAT(refused.error, Says("Another program has the database"));
    EXPECT_THAT(perform([](JobRun& run) { tidyAfterDeleting({.ReduceSize = true}, run); }).told,
                ElementsAre(Says("Another program has the database")));
  }
  other->update("ALRMSYS", {1}, {{"DESCRIPTION", "Still here"}});
  EXPECT_EQ(name(), "Still here");
  EXPECT_THAT(oldDatabases(), IsEmpty());
}

// Making a database of a backup takes the server's tool seconds, and the same one is made at every step.
WatchedTool gbakThatCreatesOnce() {
  return {"gbak", R"(if [ "$1" = -create ]; then
  for place; do :; done
  [ -e "$here/made" ] && exec cp "$here/made" "${place#*:}"
  "$tool" "$@" && exec cp "${place#*:}" "$here/made"
  exit 1
fi)"};
}

TEST_P(WholeDatabaseTest, WhateverBefallsABackupAnArchiveIsThere) {
  const WatchedTool gbak = gbakThatCreatesOnce();
  putFile(archive, "older");
  for (const Mishap mishap : {Mishap::Kill, Mishap::FullDisk})
    atEveryStep(mishap, backup, [&](bool saidOk) {
      if (!saidOk && fileContent(archive) == "older") return;
      EXPECT_NO_THROW(unzipFiles(archive, QTemporaryDir().path()));
      putFile(archive, "older");
    });
}

TEST_P(WholeDatabaseTest, WhateverBefallsARestoreTheOldDatabaseIsLiveOrKept) {
  const WatchedTool gbak = gbakThatCreatesOnce();
  run(backup);
  for (const Mishap mishap : {Mishap::Kill, Mishap::FullDisk}) {
    if (server && mishap == Mishap::FullDisk) return;  // the server does the writing
    rename("Later");
    atEveryStep(mishap, restore, [&](bool saidOk) {
      finishInterruptedSwap(alias);
      if (saidOk) {
        EXPECT_EQ(name(), "Harbour");
      }
      if (name() == "Harbour") {
        ASSERT_THAT(oldDatabases(), Not(IsEmpty()));
        EXPECT_EQ(nameIn(oldDatabases().last()), "Later");
        const bool isPutAway = !kept(QFileInfo(alias.database).fileName()).isEmpty();
        for (const QString& file : isPutAway ? loose : QStringList())
          EXPECT_EQ(fileContent(data.filePath(file)), file.toUtf8());
      } else {
        EXPECT_EQ(name(), "Later");
      }
      for (const QString& file : oldDatabases()) QFile::remove(file);
      for (const QString& file : loose) putFile(data.filePath(file), "later");
      rename("Later");
    });
  }
}

struct UnseenProgram : BuiltProgram {
  explicit UnseenProgram(const QString& name) {
    auto environment = QProcessEnvironment::systemEnvironment();
    environment.insert("QT_QPA_PLATFORM", "offscreen");
    setProcessEnvironment(environment);
    start(name);
  }
};

TEST_P(WholeDatabaseTest, TheMainProgramIsAskedToEndButNeverKilled) {
  run(backup);
  UnseenProgram main("Zeltlite");
  const auto isConnected = [&] {
    return server ? !otherAttachments(*open()).empty() : QFile::exists(alias.database + "-wal");
  };
  ASSERT_TRUE(comesTrue(isConnected));

  ::kill(pid_t(main.processId()), SIGSTOP);
  const JobResult result = perform([](JobRun& run) { MainProgramKeptOut(run, std::chrono::seconds(1)); });
  EXPECT_THAT(result.error, Says("has not ended"));
  EXPECT_THAT(result.told, ElementsAre(Says(kStartAgain)));
  ::kill(pid_t(main.processId()), SIGCONT);
  ASSERT_NE(main.awaitExitCode(), -1);

  UnseenProgram again("Zeltlite");
  ASSERT_TRUE(comesTrue(isConnected));
  EXPECT_THAT(run(restore).told.value(0), Says(kStartAgain));
  ASSERT_NE(again.awaitExitCode(), -1);
}

INSTANTIATE_TEST_SUITE_P(Engines, WholeDatabaseTest, kEngines, engineName);

TEST_F(SingleUserTest, BadArchivesChangeNothing) {
  const auto changed = [&](const QString& statement) {
    TestDatabase other(DatabaseAlias::Engine::SQLite);
    other->execute("CONFIG", statement);
    other.close();
    return fileContent(other.alias().database);
  };
  const QByteArray sound = changed(R"(DELETE FROM "ALARM")");
  const struct {
    const char* entry;
    QByteArray content;
    const char* reason;
  } cases[] = {
      {"morva.db", changed(R"(CREATE TRIGGER quiet AFTER INSERT ON "ALARMAC" BEGIN DELETE FROM "ALARMAC"; END)"),
       "trigger quiet"},
      {"morva.db", changed("CREATE VIEW seen AS SELECT 1"), "view seen"},
      {"morva.db", changed(R"(UPDATE "CONFIG" SET "DATA" = '99' WHERE "ID" = -1)"), "newer than this program"},
      {"morva.db", changed(R"(DROP TABLE "AREA")"), "AREA is missing"},
      {"morva.db", sound.left(sound.size() / 2), "damaged"},
      {"morva.db", QByteArray(sound).replace(sound.size() - 8192, 4096, QByteArray(4096, 'x')), "damaged"},
      {"morva.db", "no database", "damaged"},
      {"morva.db", "", "damaged"},
      {"morva.gbk", "theirs", "multi-user"},
      {"INPUTS.DB", "table", "no database in a format"},
  };
  for (const auto& [entry, content, reason] : cases) {
    SCOPED_TRACE(reason);
    forge({{"FullBackup.cfg", "x"}, {entry, content}});
    const JobResult result = run(restore, JobStatus::Failed);
    EXPECT_THAT(result.error, Says(reason));
    EXPECT_THAT(result.told, IsEmpty()) << "the main program is left alone";
  }
  forge({{"morva.db", sound}});
  EXPECT_THAT(run(restore, JobStatus::Failed).error, Says("Invalid Restore Zip File"));
  EXPECT_EQ(name(), "Harbour");
  EXPECT_FALSE(QFile::exists(archives.filePath("OldDBBackup")));
}

// It is done again then, and finds only the restored database.
TEST_F(SingleUserTest, AKilledRestoreLosesNeitherTheMusterListNorWhoIsLetInAgain) {
  run(backup);
  const QString report = data.filePath(kRestoreReport);
  const auto letTimePass = [&] {
    open()->update("USERS", {1, 7}, {{"LSTDR_REGION", 5}, {"LSTDR_HEARD", QDateTime::currentDateTime()}});
    open()->remove("USERS", {1, 8});
    QFile::remove(report);
  };
  letTimePass();
  atEveryStep(Mishap::Kill, restore, [&](bool) {
    if (!open()->exists("USERS", {1, 8})) return;
    EXPECT_EQ(open()->find("USERS", {1, 7}).value().integer("LSTDR_REGION"), 5);
    EXPECT_THAT(QString(fileContent(report)), Says("let in again: Jones"));
    letTimePass();
  });
}

TEST_F(SingleUserTest, TheBlockSizeComesBack) {
  alias.blockSize = 32768;
  QFile::remove(alias.database);
  createDatabase(alias);
  alias.blockSize = DatabaseAlias().blockSize;
  run(backup);
  run(restore);
  EXPECT_EQ(open()->select("CONFIG", "PRAGMA page_size").front().begin()->second.toInt(), 32768);
}

TEST_F(SingleUserTest, VolumesAreRestoredUnlessOneIsMissing) {
  TJob split = backup;
  split.VolumeSize = 0.1;
  addEvents(*open(), 3000, 2);
  run(split);
  run(restore);
  ASSERT_TRUE(QFile::remove(archives.filePath("full.z02")));
  EXPECT_THAT(run(restore, JobStatus::Failed).error, Says("full.z02"));
}

TEST_F(SingleUserTest, AnOlderDatabaseNeedOnlyBeUndamaged) {
  TestDatabase older(DatabaseAlias::Engine::SQLite);
  older->update("CONFIG", {kVersionRow}, {{"DATA", "1.5"}});
  older->insert("ALRMSYS", {{"SYSTEMNO", 1}});
  older->insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}});
  for (const char* table : {"USERCMDS", "MAPS", "VAULT"}) older->execute(table, QString("DROP TABLE %1").arg(table));
  older.close();
  forge({{"FULLBACKUP.CFG", "24/12/2020 18:00:05\r\nx\r\ndbversion (99)"},
         {"morva.db", fileContent(older.alias().database)}});

  EXPECT_THAT(run(restore).told, Contains(Says("24/12/2020 18:00:05")));
  EXPECT_EQ(checkDatabaseVersion(alias).stored, 1.5);
  EXPECT_TRUE(timedCommandsLostSince(*open(), 1));
  EXPECT_TRUE(isUnseen(open()->find("DROVA", {1, 1}).value(), RecordType::User));
}

TEST_F(SingleUserTest, WithoutAnArchiveOnlyCommandsAndPastEventsGo) {
  open()->insert("ALARMAC", {{"SYSTEMNO", 1}, {"ALARMNUMBER", -2}});
  const JobResult result = perform(renewWithoutArchive);
  EXPECT_EQ(result.error, "");
  EXPECT_THAT(result.told, Contains(Says(oldDatabases().value(0, "the old file"))));
  EXPECT_EQ(name(), "Harbour");
  EXPECT_THAT(events(), ElementsAre(2));
  EXPECT_FALSE(open()->exists("CMDQUE", {}));
  EXPECT_TRUE(timedCommandsLostSince(*open(), 1));

  putFile(alias.database, QByteArray(50'000, 'x'));
  EXPECT_THAT(perform(renewWithoutArchive).error, Says("Nothing can be read"));
}

TEST_F(MultiUserTest, NobodyTalksToThePanelsOfARestoredSite) {
  Marks(*open()).set("claim");
  run(backup);
  run(restore);
  EXPECT_FALSE(Marks(*open()).find("claim"));
}

TEST_F(MultiUserTest, ARestoreNamesWhoIsConnectedBeforeItChecksTheBackup) {
  forge({{"FullBackup.cfg", "x"}, {"morva.gbk", "damaged"}});
  OtherClient other(alias);
  ASSERT_TRUE(comesTrue([&] { return !otherAttachments(*open()).empty(); }));
  const JobResult result = run(restore, JobStatus::Failed);
  EXPECT_THAT(result.error, Says(" - isql-fb"));
  EXPECT_THAT(result.told, IsEmpty()) << "the main program is left alone";
}

TEST_F(MultiUserTest, BadArchivesChangeNothing) {
  run(backup);
  QTemporaryDir sound;
  unzipFiles(archive, sound.path());
  const QByteArray whole = fileContent(sound.filePath("morva.gbk"));
  const auto expectRefusal = [&](const char* reason) {
    const JobResult result = run(restore, JobStatus::Failed);
    EXPECT_THAT(result.error, Says(reason));
    EXPECT_THAT(result.told, IsEmpty()) << "the main program is left alone";
  };
  forge({{"FullBackup.cfg", "x"}, {"morva.gbk", whole.left(whole.size() / 2)}});
  expectRefusal("damaged");
  forge({{"FullBackup.cfg", "x"}, {"morva.db", "theirs"}});
  expectRefusal("single-user");

  open()->execute("ALARMAC", R"(CREATE TRIGGER QUIET FOR "ALARMAC" AFTER INSERT AS BEGIN DELETE FROM "ALARMAC"; END)");
  open()->execute("ALARMAC", R"(CREATE VIEW SEEN AS SELECT "ID" FROM "CONFIG")");
  runGbakBackup(alias, sound.filePath("foreign.gbk"));
  forge({{"FullBackup.cfg", "x"}, {"morva.gbk", fileContent(sound.filePath("foreign.gbk"))}});
  expectRefusal("trigger QUIET");
  expectRefusal("view SEEN");
  EXPECT_THAT(oldDatabases(), IsEmpty());
}

TEST_F(MultiUserTest, AnOlderBackupIsRestoredWhateverItLacks) {
  open()->update("CONFIG", {kVersionRow}, {{"DATA", "1.5"}});
  for (const char* table : {"USERCMDS", "MAPS"}) open()->execute(table, QString("DROP TABLE %1").arg(table));
  open()->execute("DROVA", R"(ALTER TABLE "DROVA" DROP "UNSEEN")");
  runGbakBackup(alias, data.filePath("older.gbk"));
  forge({{"FullBackup.cfg", "x"}, {"morva.gbk", fileContent(data.filePath("older.gbk"))}});
  rename("Later");

  run(restore);
  EXPECT_EQ(name(), "Harbour");
  EXPECT_FALSE(open()->exists("CMDQUE", {}));
  EXPECT_TRUE(timedCommandsLostSince(*open(), 1));
}

TEST_F(MultiUserTest, WhatWasWrittenSinceTheCopyKeepsTheOldFileLive) {
  const JobResult result = perform([&](JobRun& run) {
    ServerSwap swap(run.worker(), alias);
    runGbakBackup(alias, run.folder().file("copy"));
    swap.create(run.folder().file("copy"));
    rename("Meanwhile");
    swap.replaceUnchanged();
  });
  EXPECT_THAT(result.error, Says("has written"));
  EXPECT_EQ(name(), "Meanwhile");
  EXPECT_THAT(filesIn(QFileInfo(alias.database).path()), ElementsAre(QFileInfo(alias.database).fileName()));
}

// It connects just before the live file is shut down, and others can come after it.
TEST_F(MultiUserTest, AWorkplaceThatComesDuringReduceSizeCanStay) {
  const WatchedTool gfix("gfix", QString(R"(case "$*" in "-shut full"*"%1")
  { echo "SHELL touch $here/came;"; while [ -e "$here" ]; do sleep 0.1; done; } 2>&1 | isql-fb '%1' >"$here/said" 2>&1 &
  until [ -e "$here/came" ]; do sleep 0.1; done
esac
)")
                                     .arg(placeOf(alias)));
  EXPECT_THAT(perform([](JobRun& run) { Edition::of(run)->reduceSize(); }).error, Says("still have applications"));
  EXPECT_EQ(name(), "Harbour");
}

// A workplace comes, writes and goes just before the live file is shut down for good.
struct LateWriterTest : MultiUserTest {
  QString lateWriter() const {
    return QString(R"(case "$*" in "-shut full"*"%1") isql-fb -quiet '%1' <<END
UPDATE WRITERS SET TURN = TURN + 1; UPDATE ALRMSYS SET DESCRIPTION = 'Late'; COMMIT;
END
esac
)")
        .arg(placeOf(alias));
  }
};

TEST_F(LateWriterTest, ReduceSizeLosesNothing) {
  const WatchedTool gfix("gfix", lateWriter());
  EXPECT_THAT(perform([](JobRun& run) { Edition::of(run)->reduceSize(); }).error, Says("has written"));
  EXPECT_EQ(name(), "Late");
  EXPECT_THAT(filesIn(QFileInfo(alias.database).path()), ElementsAre(QFileInfo(alias.database).fileName()));
}

TEST_F(LateWriterTest, NorDoesAKillBehindTheRenameOnceTheKeeperHasStartedAgain) {
  {
    const WatchedTool gfix("gfix", lateWriter() + R"([ "$1" = -online ] && exec kill -9 $PPID)");
    TJob purge = job(JobKind::Purge, "all");
    purge.ReduceSize = true;
    QProcess::execute(builtFile("unluckyjob"), {"kill", "1000000", SaveToString(purge)});
  }
  EXPECT_THAT([&] { name(); }, testing::ThrowsMessage<DatabaseError>(testing::HasSubstr("start backupkeeper")))
      << "nobody gets at a file that may lack something";
  UnseenProgram keeper("backupkeeper");
  ASSERT_TRUE(comesTrue([&] { return !QFile::exists(alias.database + ".swapping"); }));
  EXPECT_EQ(name(), "Late");
  keeper.terminate();
  keeper.waitForFinished();
}

TEST_F(MultiUserTest, ARestoreIsDoneAlsoWhenTheServerDiesDuringTheExchange) {
  run(backup);
  rename("Later");
  {
    const WatchedTool gfix(
        "gfix", QString(R"([ "$1" = -shut ] && { "$tool" "$@"; kill -9 %1; exit 0; })").arg(server->processId()));
    const JobResult result = run(restore);
    EXPECT_THAT(result.told, Contains(Says("the database server has failed")));
    EXPECT_THAT(result.told, Contains(Says("is now as it was on")));
  }
  server->stop();
  server->start();
  EXPECT_EQ(name(), "Harbour");
  finishInterruptedSwap(alias);  // as the next start does
  EXPECT_EQ(nameIn(oldDatabases().value(0)), "Later");
}

TEST_F(MultiUserTest, ASwapNeedsTheServersOwnComputer) {
  alias.host = "203.0.113.7";
  EXPECT_THAT(perform([&](JobRun& run) { ServerSwap(run.worker(), alias); }).error, Says("203.0.113.7"));
}

}  // namespace
