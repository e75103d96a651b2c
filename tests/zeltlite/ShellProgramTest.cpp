/*
 * Checks what happens before the program can be used and while another copy of it is running. The
 * first tests run the database check, the repair and the engine settings inside the test process;
 * the later ones start the built program as a process of its own and watch it from outside,
 * through the instance lock, its exit code and its process id. Because both run side by side, the
 * tests wait for a sign of one step before they take the next.
 */
#include <unistd.h>

#include <QSignalSpy>

#include "database/DatabaseVersion.h"
#include "database/repair/RenewDatabase.h"
#include "machine/Settings.h"
#include "machine/programs/InstanceLock.h"
#include "support/BuiltProgram.h"
#include "support/Desktop.h"
#include "zeltlite/ShellFixture.h"
#include "zeltlite/shell/EngineSettings.h"
#include "zeltlite/shell/dialogs/TCheckIndicies_Form.h"

namespace {

using Check = TCheckIndicies_Form;

// The result arrives by signal, so this waits for it after RunCheck. If none comes the expectation
// fails, and Usable is returned only to have a value.
Check::Result check(const DatabaseAlias& alias) {
  Check form(alias);
  std::optional<Check::Result> result;
  QObject::connect(&form, &Check::finished, [&](Check::Result found) { result = found; });
  form.show();
  form.RunCheck();
  EXPECT_TRUE(comesTrue([&] { return result.has_value(); }));
  return result.value_or(Check::Result::Usable);
}

TEST(ShellProgramTest, DamagedDatabaseIsFoundBeforeItIsUsed) {
  TestDatabase database;
  EXPECT_EQ(check(database.alias()), Check::Result::Usable);
  database->execute("AREA", R"(DROP TABLE "AREA")");
  EXPECT_EQ(check(database.alias()), Check::Result::Corrupt);

  DatabaseAlias missing = database.alias();
  missing.database = "/no/such/folder/site.db";
  EXPECT_EQ(check(missing), Check::Result::Unreachable);
}

TEST(ShellProgramTest, AVersionThatIsNoNumberIsDamageWhichTheRepairMends) {
  TestDatabase database(DatabaseAlias::Engine::SQLite);
  database->update("CONFIG", {kVersionRow}, {{"DATA", "two"}});
  database.close();
  EXPECT_EQ(check(database.alias()), Check::Result::Corrupt);
  renewDatabase(database.alias());
  EXPECT_EQ(checkDatabaseVersion(database.alias()).age, DatabaseVersion::Age::Same);
}

TEST(ShellProgramTest, EngineSettingsAreCorrectedButNotTheFirstTime) {
  // VerifyBdeSettings answers true when it has corrected a stored value. Filling in new settings
  // therefore gives false, the spoilt LOCAL SHARE gives true, and the call after that gives false
  // again.
  EXPECT_TRUE(isVeryFirstStart());
  EXPECT_FALSE(VerifyBdeSettings()) << "new settings get the right values";
  EXPECT_FALSE(isVeryFirstStart()) << "from now on a missing database is asked about";
  EXPECT_EQ(GetBdeConfigEntry(R"(\SYSTEM\INIT\;MAXBUFSIZE)"), "4096");
  SetBdeConfigEntry(R"(\SYSTEM\INIT\;LOCAL SHARE)", "False");
  EXPECT_TRUE(VerifyBdeSettings());
  EXPECT_EQ(GetBdeConfigEntry(R"(\SYSTEM\INIT\;LOCAL SHARE)"), "TRUE");
  EXPECT_FALSE(VerifyBdeSettings());
  EXPECT_THROW(SetBdeConfigEntry(R"(\SYSTEM\INIT\;OTHER)", "1"), DatabaseError);
  EXPECT_THROW(SetBdeConfigEntry("MAXBUFSIZE", "1"), DatabaseError);
}

// The program itself, with settings and a database of its own.
TEST(ShellProgramTest, SecondStartLeavesTheFirstRunning) {
  BuiltProgram first("Zeltlite");
  // Without this wait the second program could take the lock first and stay running.
  ASSERT_TRUE(comesTrue([] { return InstanceLock::isTaken("MorvaMainApp"); }));
  EXPECT_EQ(BuiltProgram("Zeltlite").awaitExitCode(), 0);
  EXPECT_EQ(first.state(), QProcess::Running);
  first.terminate();
  EXPECT_EQ(first.awaitExitCode(), 0);
}

TEST(ShellProgramTest, WhoFindsItRunningUnderAnotherAccountIsTold) {
  if (::seteuid(65534) != 0) GTEST_SKIP() << "Only root can be somebody else";
  // Taken between the two seteuid calls, the lock belongs to another account, while the program
  // below is started as root again.
  const InstanceLock first("MorvaMainApp");
  ASSERT_EQ(::seteuid(0), 0);
  BuiltProgram second("Zeltlite");
  pressUntilGone("Information", "Return");
  EXPECT_EQ(second.awaitExitCode(), 0);
}

TEST(ShellProgramTest, AStartWhileTheLastOneEndsIsAStart) {
  auto last = std::make_unique<InstanceLock>("MorvaMainApp");
  // The spy has to listen before the program starts, or the signal could be missed. The lock is
  // released only after the signal, when the new program has already met it.
  const QSignalSpy again(last.get(), &InstanceLock::startedAgain);
  BuiltProgram next("Zeltlite");
  ASSERT_TRUE(comesTrue([&] { return !again.isEmpty(); }));
  last.reset();
  EXPECT_TRUE(comesTrue([&] { return InstanceLock::holderOf("MorvaMainApp") == next.processId(); }));
  next.terminate();
  EXPECT_EQ(next.awaitExitCode(), 0);
}

}  // namespace
