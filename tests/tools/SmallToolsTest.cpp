/*
 * Works two small tools as a user would, by keys sent to the started program or by a click in a
 * window made in the test. Afterwards it looks at what they left: the LIVESYSTEM flag in ALRMSYS,
 * the log text or the clipboard. The ToolTest fixture supplies settings, database and program,
 * while rows and aliases have to be in place before a tool starts.
 */
#include <QClipboard>

#include "base/CardFormats.h"
#include "database/server/ServerTools.h"
#include "machine/programs/InstanceLock.h"
#include "support/TestServer.h"
#include "tools/ToolTest.h"
#include "tools/sysdeactivator/DeactivatorWindow.h"

using testing::HasSubstr;

namespace {

void addSystems(TMyDatabase& database) {
  for (const int system : {2, 5}) database.insert("ALRMSYS", {{"SYSTEMNO", system}, {"LIVESYSTEM", system == 5}});
}

bool isLive(TMyDatabase& database) {
  return database.find("ALRMSYS", {5})->boolean("LIVESYSTEM");
}

const std::string kDeactivated = "System 2 is deactivated.\nSystem 5 is deactivated.";

class DeactivatorTest : public ToolTest {
 protected:
  static std::string logOfRun() {
    const DeactivatorWindow window;
    work(window, "Run");
    return logOf(window);
  }
  // A window that is just coming up can miss a key.
  static bool turnsOff(TMyDatabase& database) {
    // The key press is a part of the condition, so a lost one is made up for by the next try.
    return comesTrue([&] {
      press("System Deactivator", "alt+r");
      return !isLive(database);
    });
  }
};

TEST_F(DeactivatorTest, TheProgramTurnsTheLiveSystemOff) {
  addSystems(*database);
  program.start("sysdeactivator");
  EXPECT_TRUE(turnsOff(*database));
  press("System Deactivator", "Escape");
  EXPECT_EQ(program.awaitExitCode(), 0);
}

TEST_F(DeactivatorTest, APasswordOutsideAsciiLogsInAlsoWithoutALocale) {
  WriteMasterPassword("sésame");
  const TestServer server;
  storeAlias(kMultiUserAlias, server.alias());
  TMyDatabase site(server.alias());
  addSystems(site);
  // Set before the start, so that gfix and the tool both inherit it.
  qputenv("LC_ALL", "C");
  const auto asBefore = qScopeGuard([] { qunsetenv("LC_ALL"); });
  EXPECT_TRUE(runGfix(server.alias(), {"-sweep"}).succeeded());
  program.start("sysdeactivator");
  EXPECT_TRUE(turnsOff(site));
}

TEST_F(DeactivatorTest, WorksOnTheOtherEngineAndTellsWhatARunningMorvaMisses) {
  TestDatabase made(DatabaseAlias::Engine::Firebird);
  addSystems(*made);
  made.close();
  const DatabaseAlias alias{.engine = DatabaseAlias::Engine::Firebird, .database = folder.filePath("site.fdb")};
  QFile::copy(made.alias().database, alias.database);
  storeAlias(kMultiUserAlias, alias);
  EXPECT_EQ(logOfRun(), kDeactivated);
  const InstanceLock running("MorvaMainApp");
  EXPECT_EQ(logOfRun(), kDeactivated + "\nMorva is running, and sees no more alarms until a system is activated.");
  TMyDatabase site(alias);
  EXPECT_FALSE(isLive(site));
}

TEST_F(DeactivatorTest, TellsNoSuccessThatItDidntHave) {
  EXPECT_EQ(logOfRun(), "");
  addSystems(*database);
  {
    // Held open during the run, it keeps the tool from writing: nothing is logged and system 5
    // stays live.
    const Transaction writing(*database);
    EXPECT_EQ(logOfRun(), "");
    EXPECT_TRUE(isLive(*database));
  }
  setVersion("99");
  EXPECT_THAT(logOfRun(), HasSubstr("is newer"));
  EXPECT_TRUE(isLive(*database));
  database.close();
  QFile::remove(file);
  EXPECT_EQ(logOfRun(),
            "Error Opening System Table. Unable to run\n"
            "Check the zeltlite_lku alias is set. Check the alrmsys table exists");
  // Opening a missing SQLite file can create it, so the file has to be still absent after the run.
  EXPECT_FALSE(QFile::exists(file));
  putFile(file, QByteArray(8192, 'x'));
  EXPECT_THAT(logOfRun(), HasSubstr("table exists\nThe database is damaged."));
}

using CardBitBuilderTest = ToolTest;

TEST_F(CardBitBuilderTest, BuildsTheDataAndKeepsItWhenANumberIsMissing) {
  const QString caption = "34Bit Card data";
  program.start("cardbitbuilder");
  QGuiApplication::clipboard()->setText("345\n");           // as a spreadsheet copies it
  // The space takes up one of the six places: "65 537" fills them, the 9 is refused, and the
  // digits alone give 65537. In the next field the x and the pasted line break are dropped, which
  // leaves 345.
  press(caption, "6 5 space 5 3 7 9 Tab x ctrl+v Return");  // six places, and digits alone
  press(caption, "ctrl+a Delete Return");
  pressUntilGone("Error", "Return");
  // The copy replaces the 345 on the clipboard, so the comparison sees the data that outlived the
  // error.
  press(caption, "Tab ctrl+a ctrl+c");
  EXPECT_TRUE(comesTrue([] { return QGuiApplication::clipboard()->text() == BuildRawCard34({65537, 345}); }));
  press(caption, "Escape");
  EXPECT_EQ(program.awaitExitCode(), 0);
}

}  // namespace
