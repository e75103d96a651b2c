#include <benchmark/benchmark.h>

#include "BesideEvents.h"
#include "support/Backups.h"
#include "support/TestServer.h"

namespace {

using Engine = DatabaseAlias::Engine;

struct SiteWithHistory {
  explicit SiteWithHistory(Engine engine, int events) {
    const DatabaseAlias alias = engine == Engine::SQLite ? embedded.emplace(engine).alias() : server.emplace().alias();
    database.emplace(alias).upsert("ALRMSYS", {{"SYSTEMNO", 1}});
    addEvents(*database, events);
  }

  std::optional<TestDatabase> embedded;
  std::optional<TestServer> server;
  std::optional<TMyDatabase> database;
  QTemporaryDir folder;
};

void runBesideEvents(benchmark::State& state, JobKind kind, Engine engine, int events) {
  SiteWithHistory history(engine, events);
  const TJob job{.kind = kind,
                 .SystemNo = 1,
                 .AllHistory = true,
                 .BackupFirst = true,
                 .Folder = history.folder.path(),
                 .ArchiveName = "backup"};
  timeBesideEvents(state, *history.database, job);
}

constexpr int kEvents = 200'000;

void FullBackup(benchmark::State& state) {
  runBesideEvents(state, JobKind::FullBackup, Engine::SQLite, kEvents);
}

void FullBackupBare(benchmark::State& state) {
  SiteWithHistory history(Engine::SQLite, kEvents);
  history.database->select("CONFIG", "PRAGMA wal_checkpoint(TRUNCATE)");
  for (int run = 0; auto _ : state) {
    QFile copy(history.folder.filePath(QString::number(++run))), packed(copy.fileName() + ".z");
    QFile::copy(history.database->alias().database, copy.fileName());
    if (!copy.open(QFile::ReadOnly) || !packed.open(QFile::WriteOnly)) state.SkipWithError("No copy was made");
    while (!copy.atEnd()) packed.write(qCompress(copy.read(1 << 20), TJob().PackLevel));
  }
}

void FullBackupOnAServer(benchmark::State& state) {
  runBesideEvents(state, JobKind::FullBackup, Engine::Firebird, kEvents / 10);
}

void EventBackup(benchmark::State& state) {
  runBesideEvents(state, JobKind::Backup, Engine::SQLite, kEvents);
}

void PurgeAfterBackup(benchmark::State& state) {
  runBesideEvents(state, JobKind::Purge, Engine::SQLite, kEvents / 4);
}

BENCHMARK(FullBackup)->Unit(benchmark::kMillisecond)->Iterations(2)->UseRealTime();
BENCHMARK(FullBackupBare)->Unit(benchmark::kMillisecond)->Iterations(2)->UseRealTime();
BENCHMARK(FullBackupOnAServer)->Unit(benchmark::kMillisecond)->Iterations(1)->UseRealTime();
BENCHMARK(EventBackup)->Unit(benchmark::kMillisecond)->Iterations(1)->UseRealTime();
BENCHMARK(PurgeAfterBackup)->Unit(benchmark::kMillisecond)->Iterations(1)->UseRealTime();

}  // namespace
