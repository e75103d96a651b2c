/*
 * Deletes rows while a snapshot is being read and expects the snapshot to go on showing them as
 * they were. The shared check fills a table, takes the snapshot, and then deletes through the
 * original connection, so reader and writer meet in one thread. It runs on the engines of the list
 * and on a test server.
 */
#include "database/longwork/Snapshot.h"

#include <QFileInfo>

#include "support/Engines.h"
#include "support/TestServer.h"

namespace {

constexpr int kRegions = 250;  // more than a page

void addRegions(TMyDatabase& database) {
  Transaction transaction(database);
  // Numbers go in from 250 down to 1, so the ascending order that is expected below can't come
  // from the order of insertion.
  for (int panel : {1, 2})
    for (int number = kRegions; number > 0; --number)
      database.insert("REGION", {{"SYSTEMNO", 1}, {"DROVANTEERNO", panel}, {"DEVICENO", number}});
  transaction.commit();
}

void expectOneState(TMyDatabase& database) {
  addRegions(database);
  Snapshot snapshot(database.alias());
  database.remove("REGION", {1, 2, 7});
  int seen = 0;
  snapshot.forEach("REGION", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 2}}, [&](const Row& region) {
    EXPECT_EQ(region.integer("DEVICENO"), ++seen);
    // Empties the table at the first row, while later pages are still to be read.
    if (seen == 1) database.remove("REGION", {});
    EXPECT_TRUE(snapshot.find("REGION", {1, 1, seen}));
  });
  EXPECT_EQ(seen, kRegions);
  EXPECT_EQ(snapshot.rows("REGION").size(), size_t(2 * kRegions));
  EXPECT_FALSE(snapshot.exists("REGION", {1, 3}));
  // A snapshot made now sees the empty table.
  EXPECT_FALSE(Snapshot(database.alias()).exists("REGION", {}));
}

struct SnapshotTest : testing::TestWithParam<DatabaseAlias::Engine> {};

TEST_P(SnapshotTest, ShowsOneStateAndHindersNoWriter) {
  TestDatabase database(GetParam());
  expectOneState(*database);
}

TEST_P(SnapshotTest, MakesNoDatabase) {
  const QTemporaryDir folder;
  const DatabaseAlias missing{.engine = GetParam(), .database = folder.filePath("missing")};
  EXPECT_THROW(Snapshot{missing}, DatabaseError);
  EXPECT_FALSE(QFileInfo::exists(missing.database));
}

INSTANTIATE_TEST_SUITE_P(Engines, SnapshotTest, kEngines, engineName);

TEST(SnapshotOnAServerTest, ShowsOneStateAndHindersNoWriter) {
  TestServer server;
  TMyDatabase database(server.alias());
  expectOneState(database);
}

}  // namespace
