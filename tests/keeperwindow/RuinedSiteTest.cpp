/*
 * Plays through the rescue of a damaged site with the real programs, whose windows are worked by
 * keys. The first group runs for each engine: it ruins the database file, starts the main program,
 * says Yes, and compares the data, the loose files and the ruined copy that was kept. The second
 * group needs a Firebird server, with two workplaces on one damaged database and a keeper that
 * starts while the server is down. Since the programs share no memory with the test, it waits for
 * windows, locks and the job history between its steps.
 */
#include <QDirIterator>
#include <csignal>

#include "backupkeeper/KeptSite.h"
#include "backupkeeper/jobs/queue/RecentBackups.h"
#include "keeperwindow/KeeperFixture.h"
#include "machine/programs/InstanceLock.h"
#include "support/BuiltProgram.h"

namespace {

// The real programs, worked by keys, from the main program's start on a ruined file.
struct RuinedSiteTest : KeptSiteOnEngine {
  // The rows written in SetUp name these files, which lie outside the database. Each has its own
  // path as content, so a mix-up would show.
  const QStringList loose{"Images/plan.bmp", "CardFormat/staff.QR"};
  BuiltProgram morva, keeper;

  void SetUp() override {
    open()->insert("MAPS", {{"SYSTEMNO", 1}, {"MAPID", 1}, {"IMAGENAME", "plan.bmp"}});
    open()->insert("DEPARTMENT", {{"SYSTEMNO", 1}, {"DEVICENO", 1}, {"CARDFRONT", "staff.QR"}});
    for (const QString& file : loose) putFile(data.filePath(file), file.toUtf8());
  }
  void TearDown() override {
    // Ends a keeper that is still there after the test. An empty optional compares as less than 0,
    // so without a holder nothing is killed.
    if (const auto left = InstanceLock::holderOf(kKeeperRuns); left > 0) ::kill(pid_t(*left), SIGKILL);
  }

  static bool isKeeperRunning() { return InstanceLock::isTaken(kKeeperRuns); }

  void ruinAndSayYes(const QByteArray& ruin) {
    putFile(alias.database, ruin);
    for (const QString& file : loose) QFile::remove(data.filePath(file));
    morva.start("Zeltlite");
    // A fatal failure in a helper leaves only that helper; the macro makes it end this function as
    // well.
    ASSERT_NO_FATAL_FAILURE(pressUntilGone("Warning", "alt+y"));
    ASSERT_NO_FATAL_FAILURE(pressUntilGone("Information", "Return"));
    ASSERT_NE(morva.awaitExitCode(), -1);

    EXPECT_EQ(open()->find("ALRMSYS", {1}).value_or(Row()).text("DESCRIPTION"), "Harbour");
    for (const QString& file : loose) EXPECT_EQ(fileContent(data.filePath(file)), file.toUtf8());
    const QFileInfo live(alias.database);
    // The ruined file has to be kept unchanged: on a server beside the live one, with an ending
    // that begins with ".2", otherwise somewhere below OldDBBackup under its own name.
    QDirIterator kept(server ? live.path() : archives.filePath("OldDBBackup"),
                      {live.fileName() + (server ? ".2*" : "")}, QDir::Files, QDirIterator::Subdirectories);
    EXPECT_TRUE(fileContent(kept.next()) == ruin);
  }
};

TEST_P(RuinedSiteTest, YesBringsItBackAndTheKeeperThatWasStartedForItEnds) {
  addRecentFullBackup(run(job(JobKind::FullBackup, "full")).written);
  ASSERT_NO_FATAL_FAILURE(ruinAndSayYes(QByteArray(100'000, 'x')));
  EXPECT_TRUE(comesTrue([] { return !isKeeperRunning(); }));
}

TEST_P(RuinedSiteTest, YesBringsItBackAndTheKeeperThatWasPutAwayStays) {
  putFile(data.filePath("JobQueue.txt"), QString("6;DB Backup;night;%1;45352;Y;1;0;0;").arg(archives.path()).toUtf8());
  keeper.start("backupkeeper", {"hide"});
  // No archive is noted as recent in this test. The one that Yes brings back is made by this
  // keeper, so its Ok has to come before the ruin.
  ASSERT_TRUE(comesTrue([&] { return fileContent(data.filePath("JobHistory.txt")).contains(";Ok;"); }));
  // Unlike the x's above, what is left still begins like a database, but ends after 65,536 bytes.
  ASSERT_NO_FATAL_FAILURE(ruinAndSayYes(fileContent(alias.database).left(65'536)));
  ASSERT_TRUE(comesTrue([] { return !hasKeyboard("Information"); }));
  // The same process as before, not one that took its place.
  EXPECT_EQ(InstanceLock::holderOf(kKeeperRuns), keeper.processId());
}

INSTANTIATE_TEST_SUITE_P(Engines, RuinedSiteTest, kEngines, engineName);

struct ServerSiteTest : KeptSite {
  ServerSiteTest() : KeptSite(DatabaseAlias::Engine::Firebird) {}

  // The server can still open the database, but nobody can read its systems.
  void ruinSystems() {
    constexpr int kPageSize = 16'384, kPointerPage = 4;
    // Has to be asked while the server still runs, because only the database itself knows where
    // the page lies.
    const Rows pages = open()->select("CONFIG", QString(R"(
        SELECT P.RDB$PAGE_NUMBER AS "PAGE" FROM RDB$PAGES P JOIN RDB$RELATIONS R ON R.RDB$RELATION_ID = P.RDB$RELATION_ID
        WHERE R.RDB$RELATION_NAME = 'ALRMSYS' AND P.RDB$PAGE_TYPE = %1)")
                                                    .arg(kPointerPage));
    // The server must not use the file while it is changed underneath.
    server->stop();
    QFile file(alias.database);
    // Pages lie one after the other, so page 200 would begin at 200 * 16,384 = 3,276,800.
    ASSERT_TRUE(file.open(QFile::ReadWrite) && file.seek(kPageSize * pages.at(0).integer("PAGE")));
    file.write(QByteArray(kPageSize, '\xFF'));
    // Writes out what QFile still buffers, before the server opens the file again.
    file.close();
    server->start();
  }
};

// Each workplace has found the damage, and asks.
TEST_F(ServerSiteTest, AfterAYesAllWorkplacesWatchAgain) {
  addRecentFullBackup(run(job(JobKind::FullBackup, "full")).written);
  BuiltProgram other, morva;
  auto environment = QProcessEnvironment::systemEnvironment();
  // A settings file of its own, copied from this test's, makes the second program another
  // workplace on the same site.
  environment.insert("MORVA_SETTINGS", archives.filePath("other.json"));
  ASSERT_TRUE(QFile::copy(Settings::file(), environment.value("MORVA_SETTINGS")));
  other.setProcessEnvironment(environment);
  other.start("Zeltlite");
  // This one has to be up before the damage, so that it finds it while running; morva meets it at
  // its start.
  ASSERT_TRUE(comesTrue([] { return hasKeyboard("Morva"); }));
  ASSERT_NO_FATAL_FAILURE(ruinSystems());
  ASSERT_TRUE(comesTrue([] { return hasKeyboard("Warning"); }));

  morva.start("Zeltlite");
  // Both programs show a box with the same title, so only the process number tells whose box would
  // get the keys.
  const QString question = QString("%1\nWarning").arg(morva.processId());
  ASSERT_TRUE(comesTrue([&] {
    return RunCaptured("xdotool", {"getactivewindow", "getwindowpid", "getwindowname"}).output.trimmed() == question;
  }));
  ASSERT_NO_FATAL_FAILURE(pressUntilGone("Warning", "alt+y"));
  EXPECT_EQ(morva.awaitExitCode(), 0);
  ASSERT_NO_FATAL_FAILURE(pressUntilGone("Information", "Return"));
  EXPECT_TRUE(comesTrue([] { return hasKeyboard("Morva"); }));
  // Only the program in which Yes was chosen ends. The other has to live through the restore.
  EXPECT_FALSE(other.hasEnded());
  EXPECT_EQ(open()->find("ALRMSYS", {1}).value().text("DESCRIPTION"), "Harbour");
}

// As after a restart of the computer that they share. Nobody may be there to start the keeper again.
TEST_F(ServerSiteTest, TheSchedulesGoOnWhenTheServerHasCome) {
  putFile(data.filePath("JobQueue.txt"), QString("6;DB Backup;night;%1;45352;Y;1;0;0;").arg(archives.path()).toUtf8());
  server->stop();
  BuiltProgram keeper("backupkeeper", {"hide"});
  ASSERT_NO_FATAL_FAILURE(pressUntilGone("Error", "Return"));
  server->start();
  const BuiltProgram again("backupkeeper");  // has the first look at once
  EXPECT_TRUE(comesTrue([&] { return fileContent(data.filePath("JobHistory.txt")).contains(";Ok;"); }));
  // The first keeper itself has to survive the error; a later start is no substitute for it.
  EXPECT_FALSE(keeper.hasEnded());
}

}  // namespace
