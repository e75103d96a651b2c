/*
 * Times the update of an SQLite database whose log holds a million events, and beside it the plain
 * statements that do comparable work. Both benchmarks fill a test database through fillLog, close
 * it and then work on the file by its alias. Their flag chooses whether the log is copied as it is
 * or goes into a new table. Filling lies outside the timed loop.
 */
#include <benchmark/benchmark.h>

#include "ManyRows.h"
#include "database/DatabaseVersion.h"
#include "database/engines/SqliteDialect.h"
#include "dbupgrader/ScriptedOperator.h"
#include "dbupgrader/embedded/UpdateEmbedded.h"
#include "dbupgrader/run/UpdateContext.h"
#include "support/TestDatabase.h"

namespace {

constexpr double kOldVersion = 2.5;

void fillLog(TMyDatabase& database) {
  // An "I" of 7 gives number -8, panel 8 and user 7. The times lie 30 seconds apart, so a million
  // rows span about 347 days.
  addRows(
      database, "ALARM", R"("ALARMNUMBER", "DROVANTEERNO", "ALARMDATE", "DROVANAME", "DEVNO", "DEVTYPE", "ALARMDETAILS",
              "DEVNAME", "USERNAME")",
      R"(-1 - "I", 1 + "I" % 50, STRFTIME('%Y-%m-%d %H:%M:%f', 1600000000 + 30 * "I", 'unixepoch'), 'Harbour office',
             3, 4, 'Access granted at door 3 (Back door) to user ' || ("I" % 5000), 'Back door', 'ANN MILLER')",
      1'000'000);
}

void updateAMillionEvents(benchmark::State& state, bool logDiffers) {
  TestDatabase site(DatabaseAlias::Engine::SQLite);
  fillLog(*site);
  site->execute("MAINTENANCE", R"(DROP TABLE "MAINTENANCE")");
  if (logDiffers) site->execute("ALARM", R"(ALTER TABLE "ALARM" ADD COLUMN "GONE" TEXT)");
  site->update("CONFIG", {kVersionRow}, {{"DATA", versionText(kOldVersion)}});
  // The update gets only the alias, so the test's own connection is closed before it.
  site.close();

  ScriptedOperator watcher;
  UpdateContext context(watcher, {});
  context.currentVersion = kOldVersion;
  context.updates.target = neededDatabaseVersion();
  for (auto _ : state) updateEmbeddedDatabase(context, site.alias());
  // A failed update has no meaningful time. The run is marked as an error, and Ratios in main.cpp
  // then leaves its pair out.
  if (context.hasErrors()) state.SkipWithError(qPrintable(context.errorList().last()));
}

// The database is checked, copied with the log in a new table or as it is, and the copy is checked.
void updateBare(benchmark::State& state, bool logDiffers) {
  TestDatabase site(DatabaseAlias::Engine::SQLite);
  fillLog(*site);
  site.close();
  site.reopen();
  const DatabaseAlias fresh{.database = site.alias().database + ".copy"};
  QStringList statements{R"(ALTER TABLE "ALARM" RENAME TO "OLD")"};
  statements += SqliteDialect().createTable(Schema::instance().table("ALARM"));
  // Copying comes right after the first statement of createTable and dropping right after that, so
  // whatever else createTable returned runs on the filled table, when the names of the old table's
  // indexes are free again. SELECT * matches columns by position, so both tables need the same
  // ones.
  statements.insert(2, R"(INSERT INTO "ALARM" SELECT * FROM "OLD")");
  statements.insert(3, R"(DROP TABLE "OLD")");
  for (auto _ : state) {
    SqliteDialect::ask(site->connection(), "PRAGMA integrity_check");
    // VACUUM INTO refuses a file that already has content, so a second iteration would fail here.
    SqliteDialect::ask(site->connection(), "VACUUM INTO ?", {fresh.database});
    TMyDatabase copy(fresh);
    for (const QString& statement : logDiffers ? statements : QStringList())
      SqliteDialect::ask(copy.connection(), statement);
    SqliteDialect::ask(copy.connection(), "PRAGMA integrity_check");
  }
}

BENCHMARK_CAPTURE(updateAMillionEvents, LogStays, false)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(updateAMillionEvents, LogAnew, true)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(updateBare, LogStays, false)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(updateBare, LogAnew, true)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
