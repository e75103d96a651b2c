/*
 * Runs the uninstall library in a separate host process and checks what becomes of a service unit
 * and of Samba shares. A shell script placed first in PATH answers for systemctl and notes its
 * calls, while a temporary settings file and the test's own Samba stand for the machine's. A test
 * sets up unit, settings and shares before calling uninstall, whose text ends with the function's
 * answer.
 */
#include <unistd.h>

#include "libraries/Hosted.h"
#include "machine/Settings.h"
#include "machine/files/Shares.h"
#include "support/OwnSamba.h"

namespace {

class Uninsthelper : public testing::Test {
 protected:
  Uninsthelper() {
    qputenv("MORVA_SETTINGS", folder.filePath("settings.json").toUtf8());
    standInForSystemctl("exit 1");  // as where systemd doesn't run
  }
  ~Uninsthelper() override { qunsetenv("MORVA_SETTINGS"); }

  // It notes its calls without the general switches.
  void standInForSystemctl(const QString& script) {
    const QString file = folder.filePath("bin/systemctl");
    putFile(file, QString("#!/bin/sh\nshift 2\necho \"$@\" >>%1\n%2\n").arg(calls, script).toUtf8());
    QFile::setPermissions(file, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
  }
  // The script tells the unit's path on show and exits with 4 on the failing subcommand; the
  // default matches no subcommand used here.
  void makeUnit(const QString& failing = "nothing") {
    putFile(unit, "[Service]\n");
    standInForSystemctl(QString("case $1 in show) echo %1;; %2) echo Access denied; exit 4;; esac").arg(unit, failing));
  }
  void share(const QStringList& names) {
    for (const QString& name : names) addShare(name, folder.path(), ::getgid());
  }
  QString uninstall(const QString& otherTools = qEnvironmentVariable("PATH")) {
    return hosted("uninsthelper.so", {"UninstInitialize"},
                  {.environment = {{"PATH", folder.filePath("bin:") + otherTools}}});
  }

  QTemporaryDir folder;
  OwnSamba samba;
  // Both start from folder, which has to be declared before them.
  const QString unit = folder.filePath("MorvaLauncher.service"), calls = folder.filePath("calls");
};

TEST_F(Uninsthelper, ShowsItsFunctionsAndNothingElse) {
  EXPECT_EQ(exportsOf("uninsthelper.so"), (QStringList{"UninstInitialize", "UninstUnInitialize"}));
  EXPECT_EQ(hosted("uninsthelper.so", {"UninstUnInitialize"}), "0");
}

TEST_F(Uninsthelper, RemovesTheServiceAndItsOwnShares) {
  makeUnit();
  TRegistryKey().Write("NetDirShareName", "Layouts");
  share({"MORVAdb", "TmNetDir", "Layouts", "Holidays"});
  const QByteArray settings = fileContent(Settings::file());

  EXPECT_EQ(uninstall(), "0");
  // The list gives the name in lower case; the share named in the settings went with the other
  // two.
  EXPECT_EQ(samba.names(), QStringList{"holidays"});
  EXPECT_FALSE(QFile::exists(unit));
  EXPECT_TRUE(fileContent(calls).endsWith("\nstop MorvaLauncher\ndisable MorvaLauncher\ndaemon-reload\n"));
  EXPECT_EQ(fileContent(Settings::file()), settings);
}

TEST_F(Uninsthelper, AServiceThatWontStopIsToldAndTheSharesStillGo) {
  makeUnit("stop");
  share({"MORVAdb"});
  // The error carries the script's exit code and output; the last 0 is the function's answer.
  EXPECT_EQ(uninstall(), "ERROR: In ControlService - ErrorCode = 4\nAccess denied\n0");
  EXPECT_TRUE(QFile::exists(unit));
  EXPECT_EQ(samba.names(), QStringList());
}

TEST_F(Uninsthelper, WithNothingToRemoveItSaysAndMakesNothing) {
  EXPECT_EQ(uninstall(), "0") << "no systemd";
  // The query succeeds here but names no unit.
  standInForSystemctl("echo");
  EXPECT_EQ(uninstall(), "0") << "no unit";
  EXPECT_FALSE(fileContent(calls).contains("stop"));
  QFile::remove(folder.filePath("bin/systemctl"));
  EXPECT_EQ(uninstall(folder.path()), "0") << "no tools at all";
  EXPECT_FALSE(QFile::exists(Settings::file()));
}

}  // namespace
