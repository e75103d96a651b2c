/*
 * Times backup and purge jobs on a site with a stored history, in an SQLite file or on a Firebird
 * server. The backup jobs go through one helper, which builds the site, describes the job and
 * times it while new events are stored beside it. The bare counterpart copies the database file
 * and compresses the copy, and the purge runs with nothing beside it.
 */
#include <benchmark/benchmark.h>

#include "BesideEvents.h"
#include "support/Backups.h"
#include "support/TestServer.h"

namespace {

using Engine = DatabaseAlias::Engine;

struct SiteWithHistory {
  explicit SiteWithHistory(Engine engine, int events) {
    const DatabaseAlias alias = engine == Engine::SQLite ? embedded.emplace(engine).alias() : server.emplace().alias();
    // The row of system 1, the one that jobFor names in its SystemNo.
    database.emplace(alias).upsert("ALRMSYS", {{"SYSTEMNO", 1}});
    addEvents(*database, events);
  }

  // Just one of embedded and server is filled, depending on the engine. Both are declared before
  // database so that the connection is closed before the file or server under it goes away.
  std::optional<TestDatabase> embedded;
  std::optional<TestServer> server;
  std::optional<TMyDatabase> database;
  QTemporaryDir folder;
};

TJob jobFor(const SiteWithHistory& history, JobKind kind) {
  return {.kind = kind,
          .SystemNo = 1,
          .AllHistory = true,
          .BackupFirst = true,
          .Folder = history.folder.path(),
          .ArchiveName = "backup"};
}

void runBesideEvents(benchmark::State& state, JobKind kind, Engine engine, int events) {
  SiteWithHistory history(engine, events);
  timeBesideEvents(state, *history.database, jobFor(history, kind));
}

constexpr int kEvents = 200'000;

void FullBackup(benchmark::State& state) {
  runBesideEvents(state, JobKind::FullBackup, Engine::SQLite, kEvents);
}

void FullBackupBare(benchmark::State& state) {
  SiteWithHistory history(Engine::SQLite, kEvents);
  // Moves the content of the write-ahead log into the database file. A plain file copy would
  // otherwise miss rows that are still only in the log.
  history.database->select("CONFIG", "PRAGMA wal_checkpoint(TRUNCATE)");
  for (int run = 0; auto _ : state) {
    // QFile::copy does not overwrite, so each run needs a new name. The copy is then read in
    // pieces of 1 << 20 bytes, each compressed by itself, which keeps memory use independent of
    // the size of the database.
    QFile copy(history.folder.filePath(QString::number(++run))), packed(copy.fileName() + ".z");
    QFile::copy(history.database->alias().database, copy.fileName());
    if (!copy.open(QFile::ReadOnly) || !packed.open(QFile::WriteOnly)) state.SkipWithError("No copy was made");
    while (!copy.atEnd()) packed.write(qCompress(copy.read(1 << 20), TJob().PackLevel));
  }
}

void FullBackupOnAServer(benchmark::State& state) {
  // A tenth of the events, 20,000, for the case on a server.
  runBesideEvents(state, JobKind::FullBackup, Engine::Firebird, kEvents / 10);
}

void EventBackup(benchmark::State& state) {
  runBesideEvents(state, JobKind::Backup, Engine::SQLite, kEvents);
}

// The main program is closed meanwhile, so there are no events beside it.
void PurgeAfterBackup(benchmark::State& state) {
  const SiteWithHistory history(Engine::SQLite, kEvents / 4);
  for (auto _ : state)
    if (runJob(jobFor(history, JobKind::Purge), history.database->alias()).status != JobStatus::Ok)
      state.SkipWithError("Nothing was purged");
}

BENCHMARK(FullBackup)->Unit(benchmark::kMillisecond)->Iterations(2)->UseRealTime();
BENCHMARK(FullBackupBare)->Unit(benchmark::kMillisecond)->Iterations(2)->UseRealTime();
BENCHMARK(FullBackupOnAServer)->Unit(benchmark::kMillisecond)->Iterations(1)->UseRealTime();
BENCHMARK(EventBackup)->Unit(benchmark::kMillisecond)->Iterations(1)->UseRealTime();
BENCHMARK(PurgeAfterBackup)->Unit(benchmark::kMillisecond)->Iterations(1)->UseRealTime();

}  // namespace
