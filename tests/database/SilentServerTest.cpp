/*
 * Lets a Firebird server fall silent, crash or refuse, and checks that calls come back with the
 * right kind of error and leave no lock behind. TestServer's pause and resume make the silence,
 * stop and start the crash. The fixture's database records each change of answeringChanged, and
 * writesAgain shows that the way is free for writers. A replaced getaddrinfo can also take the
 * name service away from the whole process.
 */
#include <dlfcn.h>
#include <gtest/gtest.h>
#include <netdb.h>

#include <QSignalSpy>
#include <QTest>
#include <atomic>
#include <csignal>
#include <thread>

#include "database/TMyDatabase.h"
#include "database/engines/ServerLine.h"
#include "machine/programs/SessionEnd.h"
#include "support/TestServer.h"
#include "support/Waiting.h"

// Atomic because names may be looked up on other threads than the test's.
static std::atomic<bool> isNameServiceAway = false;

// In place of the C library's.
extern "C" int getaddrinfo(const char* name, const char* service, const addrinfo* hints, addrinfo** found) {
  if (isNameServiceAway) return EAI_AGAIN;
  // RTLD_NEXT finds the definition after this one; a plain call by name would end up here again.
  static const auto own = decltype(&getaddrinfo)(dlsym(RTLD_NEXT, "getaddrinfo"));
  return own(name, service, hints, found);
}

namespace {

using Kind = DatabaseError::Kind;

Row region(int number) {
  return {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"DEVICENO", number}};
}

// Gives the kind of a DatabaseError, or nothing if the work went well. Other exceptions pass
// through and fail the test.
std::optional<Kind> failureOf(const std::function<void()>& work) try {
  work();
  return std::nullopt;
} catch (const DatabaseError& error) {
  return error.kind();
}

TEST(ServerConnection, LeavesTheSessionsEndToTheProgram) {
  const auto handlerOf = [](int signal) {
    struct sigaction action {};
    // Without a new action sigaction only reads the present one.
    sigaction(signal, nullptr, &action);
    return action.sa_handler;
  };
  SessionEnd sessionEnd;
  // Read after SessionEnd was made and before connecting, so a handler put in place by the
  // connection would show as a difference.
  const auto own = handlerOf(SIGTERM);
  TestServer server;
  TMyDatabase database(server.alias());
  ASSERT_TRUE(handlerOf(SIGTERM) == own && handlerOf(SIGINT) == own);
  QSignalSpy asked(&sessionEnd, &SessionEnd::asked);
  raise(SIGTERM);
  ASSERT_TRUE(asked.wait(kPatience));
  EXPECT_EQ(failureOf([&] { database.insert("REGION", region(1)); }), std::nullopt);
}

// A call without a deadline would keep these tests from ever ending.
struct SilentServerTest : testing::Test {
  TestServer server;
  // Declared after the server and so closed before it goes; optional so that a test can close it
  // earlier.
  std::optional<TMyDatabase> database{server.alias()};
  std::vector<bool> told;

  SilentServerTest() {
    QObject::connect(&*database, &TMyDatabase::answeringChanged, [this](bool answers) { told.push_back(answers); });
  }
  bool writesAgain() {
    // Repeats until the write succeeds. An upsert may meet its own row from an earlier try, where
    // an insert would violate the key.
    return comesTrue([this] { return !failureOf([this] { database->upsert("REGION", region(9)); }); });
  }
};

TEST_F(SilentServerTest, WorkThatMetTheSilenceIsUndoneAndHoldsNoLock) {
  {
    Transaction transaction(*database);
    database->insert("REGION", region(1));
    server.pause();
    EXPECT_EQ(failureOf([&] { database->insert("REGION", region(2)); }), Kind::NoAnswer);
    server.resume();
    // The server answers again, but the first insert is undone. A commit that succeeded now would
    // claim a transaction of which a part is lost.
    EXPECT_EQ(failureOf([&] { transaction.commit(); }), Kind::NoAnswer);
  }
  ASSERT_TRUE(writesAgain());
  // Only the row of writesAgain is there, neither region 1 nor region 2.
  EXPECT_EQ(database->rows("REGION", {1}).size(), 1u);
  EXPECT_EQ(told, (std::vector{false, true}));
}

TEST_F(SilentServerTest, ACallThatNeverReturnsHoldsNoLock) {
  ServerLine line(server.alias());
  line.call(&Connection::begin);
  std::promise<void> end;
  const auto hang = [held = end.get_future().share()](Connection&) { held.wait(); };
  // With a deadline of 0 the caller gives up at once, while the call itself still hangs inside an
  // open transaction.
  EXPECT_EQ(failureOf([&] { line.call(hang, QDeadlineTimer(0)); }), Kind::NoAnswer);
  EXPECT_TRUE(writesAgain());
  // Lets the hanging call return before the line is destroyed.
  end.set_value();
}

TEST_F(SilentServerTest, AComputerThatDiesWhileItWritesHoldsNoLock) {
  Connection dead(server.alias());
  dead.open();
  dead.begin();
  // The dead connection is still in scope, so its destructor can't have been what released the
  // lock.
  EXPECT_TRUE(writesAgain());
}

TEST_F(SilentServerTest, AWriterWhoseTimeIsUpBeforeHeAsksIsRefusedAsWell) {
  const Transaction writing(*database);
  ServerLine line(server.alias());
  const auto begin = [](Connection& connection) { FirebirdDialect().begin(connection.driver(), QDeadlineTimer(0)); };
  // Busy and not NoAnswer, since the server does answer. Ten rounds on one line also show that a
  // refusal leaves it usable.
  for (int i = 0; i < 10; ++i) ASSERT_EQ(failureOf([&] { line.call(begin); }), Kind::Busy);
}

TEST_F(SilentServerTest, AMomentInWhichItStandsStillIsOverWithIt) {
  for (int i = 1; i <= 5; ++i) {
    ASSERT_FALSE(database->exists("REGION", {1, 1, i}));
    server.pause();
    std::thread soon([this] {
      // Shorter than the time after which a server counts as silent, so the insert has to wait and
      // then succeed. It needs a second thread because the insert blocks this one.
      std::this_thread::sleep_for(std::chrono::milliseconds(700));
      server.resume();
    });
    EXPECT_EQ(failureOf([&] { database->insert("REGION", region(i)); }), std::nullopt);
    soon.join();
  }
}

TEST_F(SilentServerTest, AWaitForAnotherWriterNeedsNoNameService) {
  DatabaseAlias byName = server.alias();
  byName.host = "localhost";
  TMyDatabase named(byName);
  const Transaction writing(*database);
  // Set after both connections are made, so only a lookup during the wait could fail and turn Busy
  // into another kind.
  isNameServiceAway = true;
  EXPECT_EQ(failureOf([&] { named.insert("REGION", region(1)); }), Kind::Busy);
  // The flag holds for the whole process and would spoil later tests.
  isNameServiceAway = false;
}

TEST_F(SilentServerTest, ACommitWithoutAnswerIsUnconfirmedAndNoticedWhenItHappens) {
  bool isNoticed = false;
  QObject::connect(&*database, &TMyDatabase::changedElsewhere, [&] { isNoticed = true; });
  {
    Transaction transaction(*database);
    database->insert("REGION", region(1));
    server.pause();
    // The request may have reached the server, so neither success nor failure can be claimed. The
    // row does appear after the pause, and changedElsewhere tells of it.
    EXPECT_EQ(failureOf([&] { transaction.commit(); }), Kind::Unconfirmed);
  }
  server.resume();
  ASSERT_TRUE(comesTrue([&] { return isNoticed; }));
  EXPECT_TRUE(database->exists("REGION", {1, 1, 1}));
}

TEST_F(SilentServerTest, ACrashAndTheReturnAreToldWithoutAnybodyAsking) {
  server.stop();
  // Asks only for the state and sends no statement, so the loss must be noticed without one.
  ASSERT_TRUE(comesTrue([&] { return !database->isAnswering(); }));
  server.start();
  ASSERT_TRUE(comesTrue([&] { return database->isAnswering(); }));
  EXPECT_TRUE(writesAgain());
}

TEST_F(SilentServerTest, ARuinedFileIsNoSilence) {
  server.stop();
  ASSERT_TRUE(comesTrue([&] { return !database->isAnswering(); }));
  constexpr int kPage = 16'384;
  QFile file(server.alias().database);
  // Spares the first 3 * 16384 = 49152 bytes and overwrites the rest. The server is stopped, so it
  // can't write over the damage.
  ASSERT_TRUE(file.open(QFile::ReadWrite) && file.seek(3 * kPage));
  file.write(QByteArray(file.size() - file.pos(), '\xFF'));  // to the server such pages look encrypted
  file.close();
  server.start();
  EXPECT_TRUE(comesTrue([&] { return failureOf([&] { database->exists("REGION", {}); }) == Kind::Damaged; }));
}

TEST_F(SilentServerTest, AChangedPasswordIsToldAsSuch) {
  // The alias keeps the old password, which fails at the next login, after the restart.
  database->execute("REGION", "ALTER USER SYSDBA PASSWORD 'another'");
  server.stop();
  ASSERT_TRUE(comesTrue([&] { return !database->isAnswering(); }));
  server.start();
  EXPECT_TRUE(comesTrue([&] {
    try {
      database->exists("REGION", {});
      return false;
    } catch (const DatabaseError& error) {
      // The kind is the same as for a silent server; the message makes the difference.
      return error.kind() == Kind::NoAnswer && error.message().contains("refuses the login");
    }
  }));
}

TEST_F(SilentServerTest, OpeningAndClosingEndToo) {
  server.pause();
  EXPECT_EQ(failureOf([&] { TMyDatabase other(server.alias()); }), Kind::NoAnswer);
  // The server is still paused, so closing has to come back without its answer.
  database.reset();
}

TEST_F(SilentServerTest, ASlowStatementIsNoSilence) {
  // Keeps the server busy for three seconds within one statement. That must not be taken for a
  // silence, so no change is told.
  database->execute("REGION", R"(EXECUTE BLOCK AS DECLARE "END" TIMESTAMP; BEGIN
                                   "END" = DATEADD(3 SECOND TO CAST('NOW' AS TIMESTAMP));
                                   WHILE (CAST('NOW' AS TIMESTAMP) < "END") DO BEGIN END
                                 END)");
  EXPECT_TRUE(told.empty());
}

}  // namespace
