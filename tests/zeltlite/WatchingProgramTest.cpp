/*
 * Runs the built program as a process of its own and judges it from outside: by its windows, the
 * rows it stores, the locks it holds and its exit code. Each test prepares the database, settings,
 * job file or server first and starts the program afterwards. The program works at its own pace,
 * so results are polled with comesTrue. ASSERT stands where the next step would otherwise act on a
 * window or process that isn't there.
 */
#include <gmock/gmock.h>
#include <signal.h>

#include "core/site/rights/Rights.h"
#include "database/DatabaseVersion.h"
#include "database/server/Attachments.h"
#include "engine/RunningEngine.h"
#include "machine/Settings.h"
#include "machine/programs/InstanceLock.h"
#include "machine/secrets/OperatorPassword.h"
#include "panel/Demonstration.h"
#include "support/OwnSoundServer.h"
#include "support/TestServer.h"
#include "tools/ToolTest.h"

namespace {

// The delivered program, with nothing of the test inside it.
using WatchingProgram = ToolTest;

TEST_F(WatchingProgram, StoresAPanelsAlarmAndBeepsOnceSomebodyHasLoggedIn) {
  OwnSoundServer loudspeaker;
  sim::UdpLine line;
  sim::SimulatedPanel& panel = line.add({.address = 1});
  sim::Demonstration office(panel, 0);
  Settings().setText("Communications", "OwnAddress", "127.0.0.1");
  database->insert("ALRMSYS", {{"SYSTEMNO", 1}, {"LIVESYSTEM", true}, {"POLLRATE", 50}});
  database->insert("PORTS", udpPort());
  database->insert("DROVA",
                   {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"PORT", 1}, {"MODE", int(DialStyle::Udp)}, {"NODETYPE", 2}});
  database->insert("ALUSER", {{"USERID", 1}, {"NAME", "ANN"}, {"PASSWD", HashOperatorPassword("KEY")}, {"OPTIONS", 0}});
  Rights(*database).RebuildMenuRights();
  TMorvaPreferences preferences;
  preferences.BeepCheck = true;
  preferences.Save(*database);

  program.start("Zeltlite");
  // Name and password are stored as ANN and KEY but typed in lower case, so the login has to
  // accept either case.
  press("Morva", "a n n Tab k e y Return");
  ASSERT_TRUE(comesTrue([&] { return panel.isLoggedIn(); }));
  office.raiseAlarm(1);
  // The stored row alone isn't enough: the panel must also have no event left waiting.
  EXPECT_TRUE(comesTrue([&] { return database->exists("ALARMAC", {1}) && panel.waitingEvents() == 0; }));
  EXPECT_TRUE(!OwnSoundServer::isInstalled() || loudspeaker.isHeard());
  program.terminate();
  EXPECT_EQ(program.awaitExitCode(), 0);

  // This run stays at the login window, as no key is pressed. The row of the first run is still
  // there, so two rows mean that the second alarm was stored without a login.
  preferences.LogoutAtStartup = true;
  preferences.Save(*database);
  program.start("Zeltlite");
  ASSERT_TRUE(comesTrue([] { return hasKeyboard("Morva"); }));
  office.raiseAlarm(2);
  EXPECT_TRUE(comesTrue([&] { return database->rows("ALARMAC", {1}).size() == 2; })) << "with Poll before login";
}

TEST_F(WatchingProgram, WaitsForAServerThatComesLater) {
  TestServer server;
  storeAlias(kMultiUserAlias, server.alias());
  server.stop();
  program.start("Zeltlite");
  ASSERT_TRUE(comesTrue([] { return hasKeyboard("Warning"); }));
  server.start();
  EXPECT_TRUE(comesTrue([] { return hasKeyboard("Morva"); }));
}

TEST_F(WatchingProgram, StartsTheSchedulesOfBackups) {
  putFile(data + "/JobQueue.txt", "6;DB Backup;night;" + data.toUtf8() + ";99999;Y;5;0;1;");
  program.start("Zeltlite");
  // A missing holder counts as 0. The test must stop here without a positive process number,
  // because kill with 0 would signal the test's own process group.
  ASSERT_TRUE(comesTrue([] { return InstanceLock::holderOf(kKeeperRuns).value_or(0) > 0; }));
  ::kill(pid_t(*InstanceLock::holderOf(kKeeperRuns)), SIGKILL);
}

TEST_F(WatchingProgram, AsksForTheServersPasswordAndKeepsIt) {
  const TestServer server("sesame");
  storeAlias(kMultiUserAlias, server.alias());
  program.start("Zeltlite");
  // The wrong password has to bring the same window up again, or the second round would find
  // nothing to type into.
  for (const QString keys : {"w r o n g", "s e s a m e"}) {
    press("Interbase Master Password", keys);
    pressUntilGone("Interbase Master Password", "Return");
  }
  EXPECT_TRUE(comesTrue([] { return hasKeyboard("Morva"); }));
  EXPECT_EQ(ReadMasterPassword(), "sesame");
}

TEST_F(WatchingProgram, LeavesADatabaseThatWasUpdatedWhileItWasCutOff) {
  TestServer server;
  storeAlias(kMultiUserAlias, server.alias());
  program.start("Zeltlite");
  ASSERT_TRUE(comesTrue([] { return hasKeyboard("Morva"); }));
  server.stop();
  // The server is down, so the file is opened directly through the engine, with only the path
  // taken from the server's alias.
  TMyDatabase({.engine = DatabaseAlias::Engine::Firebird, .database = server.alias().database})
      .update("CONFIG", {kVersionRow}, {{"DATA", "99"}});
  server.start();
  ASSERT_TRUE(comesTrue([] { return hasKeyboard("Error"); }));
  TMyDatabase site(server.alias());
  // Checked while the error box is still open: the program must have let go of the database before
  // anybody answers.
  EXPECT_THAT(otherAttachmentTexts(site), testing::IsEmpty()) << "it would keep the others from the next update";
  pressUntilGone("Error", "Return");
  EXPECT_EQ(program.awaitExitCode(), 1);
}

}  // namespace
