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
  const QStringList loose{"Images/plan.bmp", "CardFormat/staff.QR"};
  BuiltProgram morva, keeper;

  void SetUp() override {
    open()->insert("MAPS", {{"SYSTEMNO", 1}, {"MAPID", 1}, {"IMAGENAME", "plan.bmp"}});
    open()->insert("DEPARTMENT", {{"SYSTEMNO", 1}, {"DEVICENO", 1}, {"CARDFRONT", "staff.QR"}});
    for (const QString& file : loose) putFile(data.filePath(file), file.toUtf8());
  }
  void TearDown() override {
    if (const auto left = InstanceLock::holderOf(kKeeperRuns); left > 0) ::kill(pid_t(*left), SIGKILL);
  }

  static bool isKeeperRunning() { return InstanceLock::isTaken(kKeeperRuns); }

  void ruinAndSayYes(const QByteArray& ruin) {
    putFile(alias.database, ruin);
    for (const QString& file : loose) QFile::remove(data.filePath(file));
    morva.start("Zeltlite");
    ASSERT_NO_FATAL_FAILURE(pressUntilGone("Warning", "alt+y"));
    ASSERT_NO_FATAL_FAILURE(pressUntilGone("Information", "Return"));
    ASSERT_NE(morva.awaitExitCode(), -1);

    EXPECT_EQ(open()->find("ALRMSYS", {1}).value_or(Row()).text("DESCRIPTION"), "Harbour");
    for (const QString& file : loose) EXPECT_EQ(fileContent(data.filePath(file)), file.toUtf8());
    const QFileInfo live(alias.database);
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
  ASSERT_TRUE(comesTrue([&] { return fileContent(data.filePath("JobHistory.txt")).contains(";Ok;"); }));
  ASSERT_NO_FATAL_FAILURE(ruinAndSayYes(fileContent(alias.database).left(65'536)));
  ASSERT_TRUE(comesTrue([] { return !hasKeyboard("Information"); }));
  EXPECT_EQ(InstanceLock::holderOf(kKeeperRuns), keeper.processId());
}

INSTANTIATE_TEST_SUITE_P(Engines, RuinedSiteTest, kEngines, engineName);

struct LateServerTest : KeptSite {
  LateServerTest() : KeptSite(DatabaseAlias::Engine::Firebird) {}
};

// As after a restart of the computer that they share. Nobody may be there to start the keeper again.
TEST_F(LateServerTest, TheSchedulesGoOnWhenItHasCome) {
  putFile(data.filePath("JobQueue.txt"), QString("6;DB Backup;night;%1;45352;Y;1;0;0;").arg(archives.path()).toUtf8());
  server->stop();
  BuiltProgram keeper("backupkeeper", {"hide"});
  ASSERT_NO_FATAL_FAILURE(pressUntilGone("Error", "Return"));
  server->start();
  const BuiltProgram again("backupkeeper");  // has the first look at once
  EXPECT_TRUE(comesTrue([&] { return fileContent(data.filePath("JobHistory.txt")).contains(";Ok;"); }));
  EXPECT_FALSE(keeper.hasEnded());
}

}  // namespace
