/*
 * Exercises TMyDatabase on real databases: what it stores and returns, how transactions nest,
 * which kind of error a failure gets, and how one connection learns of another's writes. Tests
 * with a parameter run on the engines of the list, while the others depend on the behaviour of one
 * engine or of the system. Where two connections are needed, the second opens the same alias as
 * the first and lives in the same thread, so a lock held by one can only be released by the test
 * itself.
 */
#include "database/TMyDatabase.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <QEventLoop>
#include <QThread>
#include <QTimer>
#include <csignal>

#include "database/engines/Dialect.h"
#include "support/Engines.h"
#include "support/InTimeZone.h"

namespace {

class TMyDatabaseTest : public testing::TestWithParam<DatabaseAlias::Engine> {};
INSTANTIATE_TEST_SUITE_P(Engines, TMyDatabaseTest, kEngines, engineName);

TEST_P(TMyDatabaseTest, KeepsNothingApartFromZeroAndCutsTexts) {
  TestDatabase database(GetParam());
  // The old file name in mixed case leads to the same table as AREA below.
  database->insert("Area.db", {{"SYSTEMNO", 1},
                               {"DROVANTEERNO", 2},
                               {"DEVICENO", 3},
                               {"TAG", false},
                               {"EXITTIME", 0},
                               {"DESCRIPTION", QString(50, 'x')}});
  const Row area = *database->find("AREA", {1, 2, 3});
  EXPECT_EQ(area.value("EXITTIME"), 0);
  // ENTRYTIME was not given, so it holds nothing, while the EXITTIME of 0 stays a value.
  EXPECT_TRUE(area.isNothing("ENTRYTIME"));
  EXPECT_EQ(area.value("TAG"), false);
  EXPECT_EQ(area.text("DESCRIPTION").size(), 40);
  // 3,000,000,000 is more than the 2,147,483,647 of a signed 32-bit number; it has to be refused,
  // not cut as a text is.
  EXPECT_THROW(database->update("AREA", {1, 2, 3}, {{"EXITTIME", 3'000'000'000LL}}), DatabaseError);
}

TEST_P(TMyDatabaseTest, RollsBackOnlyItsOwnWork) {
  TestDatabase database(GetParam());
  Transaction outer(*database);
  database->insert("REGION", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"DEVICENO", 1}});
  {
    // Ends without a commit, which takes region 2 back but leaves the outer transaction able to
    // store region 1.
    Transaction inner(*database);
    database->insert("REGION", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"DEVICENO", 2}});
  }
  outer.commit();
  EXPECT_EQ(database->rows("REGION", {1}).size(), 1u);
}

TEST_P(TMyDatabaseTest, AStepThatIsDoneGoesOnlyWithTheOneAroundIt) {
  TestDatabase database(GetParam());
  // Inserts one region in a transaction of its own, runs the inner steps within it, and then
  // commits or lets it roll back.
  const auto step = [&](
                        int region, bool isKept, const std::function<void()>& inside = [] {}) {
    Transaction transaction(*database);
    database->insert("REGION", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"DEVICENO", region}});
    inside();
    if (isKept) transaction.commit();
  };
  // Step 4 is undone and takes 5 with it, although 5 was committed. Step 6 stays although 7 inside
  // it is undone, and 8 goes alone. That leaves 1, 2, 3 and 6.
  step(1, true, [&] {
    step(2, true, [&] { step(3, true); });
    step(4, false, [&] { step(5, true); });
    step(6, true, [&] { step(7, false); });
    step(8, false);
  });
  QList<int> kept;
  for (const Row& region : database->rows("REGION", {1})) kept += region.integer("DEVICENO");
  EXPECT_EQ(kept, (QList<int>{1, 2, 3, 6}));
}

const Row kRegion{{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"DEVICENO", 1}};

// Returns the kind of the DatabaseError that the work throws. Without an error the test is marked
// as failed, and the kind returned then means nothing.
DatabaseError::Kind kindOf(const std::function<void()>& work) {
  try {
    work();
  } catch (const DatabaseError& error) {
    return error.kind();
  }
  ADD_FAILURE() << "no error";
  return {};
}

TEST_P(TMyDatabaseTest, StoresEveryTypeAsItIs) {
  TestDatabase database(GetParam());
  // Values at the edges of their types: a number too large for signed 16 bits, letters outside of
  // ASCII, bytes with a zero among them, and 5000 euro signs, which take 15,000 bytes in UTF-8.
  // END_DATE is written as nothing and must come back so.
  const Row user{{"SYSTEMNO", 1},
                 {"DEVICENO", 65535},
                 {"LAST_NAME", "Grün-Œuvre"},
                 {"LONGACCESS", true},
                 {"PICTURE", QByteArray("\0\xFF\1", 3)},
                 {"COMMENTS", QString(5000, QChar(0x20AC))},
                 {"START_DATE", QDate(2026, 2, 28)},
                 {"START_TIME", QTime(23, 59, 59)},
                 {"LSTDR_TIME", QDateTime(QDate(2026, 3, 1), QTime(0, 0, 1))},
                 {"END_DATE", QVariant()}};
  database->insert("USERS", user);
  const Row stored = *database->find("USERS", {1, 65535});
  for (const auto& [field, value] : user) EXPECT_EQ(stored.value(field), value) << field.toStdString();
}

TEST_P(TMyDatabaseTest, ATimeThatTheClockSkipsIsShownToo) {
  const InTimeZone santiago("America/Santiago");
  TestDatabase database(GetParam());
  // On this day the clocks in Santiago went from 00:00 straight to 01:00, so local midnight
  // doesn't exist. It is given as UTC to have such a time at all, and must be shown with the same
  // digits.
  database->insert("USERS",
                   {{"SYSTEMNO", 1}, {"DEVICENO", 7}, {"LSTDR_TIME", QDateTime({2024, 9, 8}, {0, 0}, Qt::UTC)}});
  const QDateTime time = database->find("USERS", {1, 7})->dateTime("LSTDR_TIME");
  EXPECT_EQ(time.toString("dd/MM/yyyy HH:mm"), "08/09/2024 00:00");
}

TEST_P(TMyDatabaseTest, TellsWhyItFailed) {
  TestDatabase database(GetParam());
  database->insert("REGION", kRegion);
  EXPECT_EQ(kindOf([&] { database->insert("REGION", kRegion); }), DatabaseError::Kind::KeyViolation);

  TMyDatabase other(database.alias());
  // Keeps the write lock until the commit below, so the other connection's update fails as busy
  // while its reading still works.
  Transaction writing(*database);
  database->update("REGION", {1, 1, 1}, {{"DESCRIPTION", "Hall"}});
  EXPECT_EQ(kindOf([&] { other.update("REGION", {1, 1, 1}, {{"DESCRIPTION", "Yard"}}); }), DatabaseError::Kind::Busy);
  EXPECT_TRUE(other.find("REGION", {1, 1, 1})->isNothing("DESCRIPTION")) << "readers never wait";
  writing.commit();
  // The row has no DESCRIPTION, so the upsert must leave the one that is stored alone.
  other.upsert("REGION", kRegion);
  EXPECT_EQ(database->find("REGION", {1, 1, 1})->text("DESCRIPTION"), "Hall");
}

TEST(ReadOnlyDatabaseTest, SaysWhoCanHelp) {
  TestDatabase database;
  // Makes SQLite refuse writes on this connection, without touching the rights of the file.
  database->execute("REGION", "PRAGMA query_only = ON");
  try {
    database->insert("REGION", kRegion);
    FAIL();
  } catch (const DatabaseError& error) {
    EXPECT_TRUE(error.message().contains("Let their owner run permsetter")) << error.what();
  }
}

TEST(BusyDatabaseTest, AfterOneBusyWritersAreRefusedForAMomentWithoutAsking) {
  TestDatabase database;
  TMyDatabase other(database.alias());
  other.dialect().begin(other.connection());  // as another program does it, unknown to this one
  const auto write = [&] { database->upsert("REGION", kRegion); };
  EXPECT_EQ(kindOf(write), DatabaseError::Kind::Busy);
  // Started after the refusal, so once these 500 ms are over the pause for writers has surely
  // ended, too.
  const QDeadlineTimer surelyResting(500);
  other.dialect().rollback(other.connection());
  int refusals = 0;
  // The lock is free by now, so any refusal here comes from the pause alone. The loop ends when a
  // write has got through.
  for (; !database->exists("REGION", {1}); QThread::msleep(20)) try {
      write();
    } catch (const DatabaseError& error) {
      ASSERT_EQ(error.kind(), DatabaseError::Kind::Busy);
      ++refusals;
    }
  // On a slow computer the pause may be over before the first attempt; then no refusal is needed.
  EXPECT_TRUE(refusals > 0 || surelyResting.hasExpired());
}

TEST_P(TMyDatabaseTest, ShowsWhatOthersWrite) {
  TestDatabase database(GetParam());
  TMyDatabase other(database.alias());
  database->insert("REGION", kRegion);
  const auto name = [](TMyDatabase& asked) { return asked.find("REGION", {1, 1, 1})->text("DESCRIPTION"); };
  const auto rename = [](TMyDatabase& by, const QString& text) {
    by.update("REGION", {1, 1, 1}, {{"DESCRIPTION", text}});
  };
  // The second round shows that a row which was read and changed before is still read anew.
  for (const QString round : {"1", "2"}) {
    rename(*database, "Own " + round);
    EXPECT_EQ(name(*database), "Own " + round);
    EXPECT_EQ(name(other), "Own " + round);
    rename(other, "Other's " + round);
    EXPECT_EQ(name(*database), "Other's " + round);
    rename(other, "Unseen " + round);
    // Is never committed, so the renaming to "Undone" is taken back at the end of the round and
    // the other's text shows again.
    Transaction undone(*database);
    EXPECT_EQ(name(*database), "Unseen " + round);
    rename(*database, "Undone " + round);
  }
  EXPECT_EQ(name(*database), "Unseen 2");
}

TEST_P(TMyDatabaseTest, NoticesWhatOthersWrite) {
  TestDatabase database(GetParam());
  TMyDatabase other(database.alias());
  int own = 0, foreign = 0;
  QObject::connect(&*database, &TMyDatabase::changedElsewhere, [&] { ++own; });
  QEventLoop loop;
  QObject::connect(&other, &TMyDatabase::changedElsewhere, &loop, [&] {
    ++foreign;
    // Waits on after the first notice, so that a second one for the same write would be counted.
    QTimer::singleShot(1500, &loop, &QEventLoop::quit);
  });
  database->insert("REGION", kRegion);
  // Ends the test if no notice comes at all.
  QTimer::singleShot(20000, &loop, &QEventLoop::quit);
  loop.exec();
  EXPECT_EQ(foreign, 1);
  EXPECT_EQ(own, 0);
}

TEST(TMyDatabase, ASignOfLifeOnAServerIsSeenAndDisturbsNobody) {
  TestDatabase database(DatabaseAlias::Engine::Firebird);
  TMyDatabase other(database.alias());
  int told = 0;
  for (TMyDatabase* each : {&*database, &other})
    QObject::connect(each, &TMyDatabase::changedElsewhere, [&] { ++told; });
  // Lets both connections look at once instead of waiting for their timers, and returns how many
  // notices came, setting the count back to 0 for the next look.
  const auto look = [&] {
    for (TMyDatabase* each : {&*database, &other}) each->lookForOtherWriters();
    return std::exchange(told, 0);
  };
  for (int beat = 1; beat <= 3; ++beat) {
    Transaction sign(*database);
    database->upsert("MAINTENANCE", {{"KIND", "claim"}, {"SUBJECT", "-"}, {"BEAT", beat}});
    // This commit must not count as a change for others, yet the row has to be readable by them at
    // once.
    sign.commitUntold();
    EXPECT_EQ(look(), 0);
    EXPECT_EQ(other.find("MAINTENANCE", {"claim", "-"})->integer("BEAT"), beat);
    database->upsert("REGION", kRegion);
    // An ordinary write after it is still noticed, by the other connection alone.
    EXPECT_EQ(look(), 1);
  }
}

// The engine undoes everything after an input/output error too; here a trigger makes it do so.
TEST(TMyDatabase, NothingIsStoredOfATransactionThatTheEngineHasUndoneInAStep) {
  TestDatabase database(DatabaseAlias::Engine::SQLite);
  // RAISE(ROLLBACK) ends the whole transaction in SQLite, not just the statement, so the nested
  // levels in the program outlive the one in the engine.
  database->execute("USERS",
                    R"(CREATE TRIGGER FAILS BEFORE INSERT ON "USERS" BEGIN SELECT RAISE(ROLLBACK, 'I/O'); END)");
  const auto step = [&](const QString& table, const Row& row) {
    Transaction transaction(*database);
    database->insert(table, row);
    transaction.commit();
  };
  {
    Transaction transaction(*database);
    EXPECT_THROW(step("USERS", {{"SYSTEMNO", 1}, {"DEVICENO", 1}}), DatabaseError);
    // Without the engine's transaction this insert would be stored at once and alone, so it has to
    // be refused, as does the outer commit.
    EXPECT_THROW(step("REGION", kRegion), DatabaseError);
    EXPECT_THROW(transaction.commit(), DatabaseError);
  }
  EXPECT_FALSE(database->exists("REGION", {1}));
}

TEST(TMyDatabase, NothingIsStoredOfATransactionThatMetAFullDisk) {
  TestDatabase database;
  const int pages = database->select("TABLES", "PRAGMA page_count").front().begin()->second.toInt();
  // Leaves room for 20 more pages, which the pictures of 4000 bytes fill long before the loop
  // ends.
  database->select("TABLES", "PRAGMA max_page_count = " + QString::number(pages + 20));
  {
    Transaction transaction(*database);
    database->insert("REGION", kRegion);
    EXPECT_EQ(kindOf([&] {
                for (int user = 1; user < 1000; ++user)
                  database->insert("USERS", {{"SYSTEMNO", 1}, {"DEVICENO", user}, {"PICTURE", QByteArray(4000, 'x')}});
              }),
              DatabaseError::Kind::DiskFull);
    EXPECT_THROW(database->insert("REGION", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"DEVICENO", 2}}), DatabaseError);
    // Even a nested transaction without any work must not report success now.
    EXPECT_THROW(Transaction(*database).commit(), DatabaseError);
    EXPECT_TRUE(database->InTransaction()) << "what follows would be stored by itself";
    EXPECT_THROW(transaction.commit(), DatabaseError);
  }
  // Reads the file afresh, so the check doesn't rest on what the failed connection remembers.
  database.reopen();
  EXPECT_FALSE(database->exists("REGION", {1}));
}

TEST(TMyDatabase, TellsAtTheOpeningThatTheDiskIsFull) {
  TestDatabase database;
  database.close();
  // Writing beyond the size limit raises this signal, which would end the process. Ignored, it
  // lets the write fail with an error instead.
  const auto signalled = std::signal(SIGXFSZ, SIG_IGN);
  rlimit usual{};
  getrlimit(RLIMIT_FSIZE, &usual);
  // Only the soft limit is lowered; the hard one stays, as an ordinary process could not raise it
  // again.
  const rlimit full{.rlim_cur = 4096, .rlim_max = usual.rlim_max};
  setrlimit(RLIMIT_FSIZE, &full);
  const auto kind = kindOf([&] { TMyDatabase{database.alias()}; });
  // The limit holds for the whole process, so it is lifted before anything else may write.
  setrlimit(RLIMIT_FSIZE, &usual);
  std::signal(SIGXFSZ, signalled);
  EXPECT_EQ(kind, DatabaseError::Kind::DiskFull);
}

}  // namespace
