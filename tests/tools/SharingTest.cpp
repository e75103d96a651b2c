/*
 * Tests the two tools that open a site to a group of users: one sets modes on files and folders,
 * the other makes Samba shares. Some tests run the program and press its keys, others call
 * setPermissions or makeShares directly and read the log. The settings steer both tools, so a test
 * writes there what it needs before the run; the fixture has already named the account's own
 * group.
 */
#include <grp.h>
#include <unistd.h>

#include "machine/Settings.h"
#include "support/OwnSamba.h"
#include "tools/ToolTest.h"
#include "tools/accountsetter/MakeShares.h"
#include "tools/common/SiteAccess.h"
#include "tools/permsetter/Permissions.h"

using testing::HasSubstr;

namespace {

const QString kAccountWindow = "MORVA Server Account Manager";

class SharingTest : public ToolTest {
 protected:
  SharingTest() {
    TRegistryKey().Write("ShareGroup", group);
    // A temporary folder starts as 0700, which would keep the group from everything in it.
    setMode(folder.path(), 0750);
  }

  static void setMode(const QString& path, mode_t mode) { ::chmod(qPrintable(path), mode); }
  static mode_t modeOf(const QString& path) {
    struct stat status {};
    ::stat(qPrintable(path), &status);
    return status.st_mode & ALLPERMS;
  }
  static std::string failedLog() {
    const PermissionLog log = setPermissions();
    // Empty when nothing failed, so a test that looks for a reason fails then too.
    return log.hasFailed ? log.lines.join('\n').toStdString() : "";
  }
  std::string logFile(const QString& name) const { return fileContent(data + '/' + name).toStdString(); }

  const QString group = ::getgrgid(::getgid())->gr_name;
  OwnSamba samba;
};

TEST_F(SharingTest, PermsetterOpensTheSiteAndFollowsNoLink) {
  const QString photo = data + "/Images/old/.photo.jpg", outside = folder.filePath("outside/secret");
  for (const QString& each : {photo, outside, file}) {
    // The database is already there and must keep its content.
    if (each != file) putFile(each, "x");
    setMode(each, 0600);
    setMode(QFileInfo(each).path(), 0700);
  }
  // One link takes the place of the tool's own log, the other that of a folder; both lead out of
  // the site.
  QFile::link(outside, data + "/MorvaPerm.log");
  QFile::link(QFileInfo(outside).path(), data + "/folder");

  program.start("permsetter");
  ASSERT_EQ(program.awaitExitCode(), 0);
  for (const QString& each : {Settings::file(), file, photo}) {
    EXPECT_EQ(modeOf(each), 0660) << each.toStdString();
    // The leading 2 is setgid, by which new files take the folder's group; bits for others are
    // masked out.
    EXPECT_EQ(modeOf(QFileInfo(each).path()) & 07770, 02770) << each.toStdString();
  }
  EXPECT_EQ(modeOf(file + "-wal") & 060, 060);
  EXPECT_EQ(modeOf(outside), 0600);
  EXPECT_EQ(modeOf(QFileInfo(outside).path()), 0700);
  // Had the log been written through its link, this content would have changed.
  EXPECT_EQ(fileContent(outside), "x");
  for (const QString& target : {Settings::file(), file, data})
    EXPECT_THAT(logFile("MorvaPerm.log"), HasSubstr(target.toStdString() + " -- OK\n"));
}

TEST_F(SharingTest, PermsetterStaysAndFailsWhenTheGroupCantGetThere) {
  setMode(folder.path(), 0700);
  program.start("permsetter");
  // The program keeps its window open after a failure; a finished line in the log tells that it is
  // time to press Escape.
  ASSERT_TRUE(comesTrue([&] { return logFile("MorvaPerm.log").ends_with('\n'); }));
  pressUntilGone("Set Permissions", "Escape");
  EXPECT_EQ(program.awaitExitCode(), 1);
  EXPECT_THAT(logFile("MorvaPerm.log"), HasSubstr("can't enter the folder " + folder.path().toStdString() + '\n'));
}

TEST_F(SharingTest, PermsetterRefusesWhatIsMoreThanASite) {
  putFile(data + "/diary", "x");
  setMode(data + "/diary", 0600);
  const QByteArray home = qgetenv("HOME");
  qputenv("HOME", data.toUtf8());
  EXPECT_THAT(failedLog(), HasSubstr("is a home folder"));
  qputenv("HOME", home);
  EXPECT_EQ(modeOf(data + "/diary"), 0600);
  EXPECT_EQ(modeOf(data) & S_ISGID, 0);
  for (const char* whole : {"/", "/etc", "/home"}) EXPECT_NE(folderRefusal(whole), "") << whole;

  QFile::link(data, folder.filePath("link"));
  TRegistryKey().Write("DatabasePath", folder.filePath("link"));
  EXPECT_THAT(failedLog(), HasSubstr("links aren't followed"));
  TRegistryKey().Write("ShareGroup", "no such group");
  EXPECT_THAT(failedLog(), HasSubstr("has no group no such group"));
}

TEST_F(SharingTest, PermsetterSaysWhenItsAccountIsNotInTheGroup) {
  // Root may give a file to any group, other accounts only to their own.
  if (::geteuid() == 0) GTEST_SKIP() << "An administrator needs no group.";
  TRegistryKey().Write("ShareGroup", "root");
  EXPECT_THAT(failedLog(), HasSubstr("This account isn't in that group"));
}

TEST_F(SharingTest, AccountsetterMakesBothSharesAndReplacesThem) {
  // The second round finds the shares of the first and must replace the path, not add a third
  // share.
  for (const QString& netDir : {folder.filePath("first"), folder.filePath("second")}) {
    TRegistryKey().Write("NetDirPath", netDir);
    program.start("accountsetter");
    pressUntilGone(kAccountWindow, "alt+a");
    ASSERT_EQ(program.awaitExitCode(), 0);
    EXPECT_EQ(samba.names(), (QStringList{"morvadb", "tmnetdir"}));
    EXPECT_TRUE(samba.definition("tmnetdir").contains("path=" + netDir + '\n'));
  }
  // Samba writes a Unix group as S-1-22-2- and its id: 1000 gives S-1-22-2-1000, here with F for
  // full access.
  EXPECT_THAT(samba.definition("morvadb").toStdString(),
              HasSubstr("usershare_acl=S-1-22-2-" + std::to_string(::getgid()) + ":F\nguest_ok=n\n"));
  EXPECT_THAT(logFile("accountsetter.log"), HasSubstr(" - SetShareDir Name = MORVAdb Dir = " + data.toStdString()));
}

TEST_F(SharingTest, AccountsetterSharesNoLiveDatabaseAndSaysSo) {
  putFile(data + "/live/morva.db", "x");
  storeAlias(kSingleUserAlias, {.database = data + "/live/morva.db"});
  program.start("accountsetter");
  pressUntilGone(kAccountWindow, "alt+a");
  // The error box comes first and has to go before the main window takes Escape.
  pressUntilGone("Error", "Return");
  press(kAccountWindow, "Escape");
  EXPECT_EQ(program.awaitExitCode(), 1);
  EXPECT_EQ(samba.names(), QStringList());
  EXPECT_THAT(logFile("accountsetter.log"), HasSubstr("holds a live database"));
}

TEST_F(SharingTest, EveryShareThatFailsIsTold) {
  TRegistryKey().Write("DbShareName", "no/name");
  // The parent folder two doesn't exist, so this one can't be made: the second failure, beside the
  // share name with its slash.
  TRegistryKey().Write("NetDirPath", folder.filePath("two/levels"));
  const ShareLog log = makeShares();
  EXPECT_EQ(log.failures.size(), 2);
  EXPECT_TRUE(log.lines.first().endsWith("Group = " + group + " -- FAILED"));
  EXPECT_TRUE(log.lines.contains("CreateDir failed - " + folder.filePath("two/levels")));
}

}  // namespace
