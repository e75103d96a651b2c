#include <benchmark/benchmark.h>

#include "backupkeeper/RunJob.h"
#include "core/site/TDataModule1.h"
#include "support/Backups.h"
#include "support/TestServer.h"
#include "support/ToldShell.h"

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

// The thread that polls stores an event ten times a second meanwhile.
void runBesideEvents(benchmark::State& state, JobKind kind, Engine engine, int events) {
  SiteWithHistory history(engine, events);
  ToldShell shell;
  TDataModule1 site(*history.database, shell);
  qint64 longest = 0;
  int refused = 0;
  QTimer alarms;
  QObject::connect(&alarms, &QTimer::timeout, [&] {
    QElapsedTimer clock;
    clock.start();
    try {
      site.events.append({{"ALARMDETAILS", "Gate forced"}}, true);
    } catch (const DatabaseError&) {
      ++refused;
    }
    longest = std::max(longest, clock.elapsed());
  });
  alarms.start(100);
  const TJob job{.kind = kind,
                 .SystemNo = 1,
                 .AllHistory = true,
                 .BackupFirst = true,
                 .Folder = history.folder.path(),
                 .ArchiveName = "backup"};
  for (auto _ : state)
    if (const JobResult result = runJob(job, history.database->alias()); result.status != JobStatus::Ok)
      state.SkipWithError(qPrintable(result.error));
  state.SetLabel(
      QString("longest wait of an event %1 ms (at most 250); %2 refused").arg(longest).arg(refused).toStdString());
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
