#include <benchmark/benchmark.h>
#include <malloc.h>

#include "core/archives/Backup.h"
#include "core/site/TDataModule1.h"
#include "database/SqliteDialect.h"
#include "support/Backups.h"
#include "support/TestDatabase.h"
#include "support/ToldShell.h"

namespace {

struct MillionEvents {
  TestDatabase database{DatabaseAlias::Engine::SQLite};
  QTemporaryDir folder;

  MillionEvents() {
    database->execute("ALARM", R"(INSERT INTO "ALARM" ("SYSTEMNO", "ALARMNUMBER", "DROVANTEERNO", "ALARMDATE", "DATA1",
        "DATA2", "DATA3", "DATA4", "DATA5", "DATA6", "DATA7", "DATA8", "DROVANAME", "DEVNO", "DEVTYPE", "ACTION", "COLOR",
        "ALARMDETAILS", "DEVNAME", "USERNAME", "INTERNAL") WITH RECURSIVE "N"("I") AS
        (SELECT 1 UNION ALL SELECT "I" + 1 FROM "N" WHERE "I" < 1000000)
        SELECT 1, -"I", 1 + "I" % 50, STRFTIME('%Y-%m-%d %H:%M:%f', 1600000000 + 30 * "I", 'unixepoch'),
               130, 0, 3, 0, "I" % 256, 0, 0, 0, 'Harbour office', 3, 4, NULL, 0,
               'Access granted at door 3 (Back door) to user ' || ("I" % 5000), 'Back door', 'ANN MILLER', 0 FROM "N")");
  }
};

double heapMegabytes() {
  const auto heap = mallinfo2();
  return double(heap.uordblks + heap.hblkhd) / 1e6;
}

// Until the file is on disk, read back and named.
void BackUpAMillion(benchmark::State& state) {
  MillionEvents log;
  const double before = heapMegabytes();
  double most = before;
  QTimer look;
  QObject::connect(&look, &QTimer::timeout, [&] { most = std::max(most, heapMegabytes()); });
  look.start(20);
  for (auto _ : state) {
    const LongJob::Outcome outcome = runJob(log.database.alias(), [&](LongJob::Worker& worker) {
      Backup backup(worker, {.folder = log.folder.path(), .name = "log"});
      backup.copy({.from = kBeforeTheEvents, .to = kBeforeTheEvents.addYears(9)});
      backup.write();
    });
    if (outcome.error) state.SkipWithError(outcome.error->what());
  }
  state.counters["more MB"] = most - before;
}

void BackUpAMillionBare(benchmark::State& state) {
  MillionEvents log;
  QSqlQuery query(log.database->connection());
  const QString create = SqliteDialect().createTable(Schema::instance().table("ALARM")).first();
  for (int run = 0; auto _ : state)
    for (const QString& statement : {QString("ATTACH '%1' AS bare").arg(log.folder.filePath(QString::number(++run))),
                                     QString(create).replace("TABLE ", "TABLE bare."),
                                     QString(R"(INSERT INTO bare."ALARM" SELECT * FROM main."ALARM" WHERE "SYSTEMNO" = 1
                     AND "ALARMDATE" BETWEEN '2020' AND '2029')"),
                                     QString("DETACH bare")})
      if (!query.exec(statement)) state.SkipWithError(qPrintable(query.lastError().text()));
}

// The thread that polls stores an event ten times a second meanwhile.
void RemoveAMillionBesideEvents(benchmark::State& state) {
  MillionEvents log;
  ToldShell shell;
  TDataModule1 site(*log.database, shell);
  qint64 longest = 0;
  int refused = 0;
  QTimer events;
  QObject::connect(&events, &QTimer::timeout, [&] {
    QElapsedTimer clock;
    clock.start();
    try {
      site.events.append({{"ALARMDETAILS", "Gate forced"}}, true);
    } catch (const DatabaseError&) {
      ++refused;
    }
    longest = std::max(longest, clock.elapsed());
  });
  events.start(100);
  for (auto _ : state)
    runJob(log.database.alias(),
           [&](LongJob::Worker& worker) { state.counters["removed"] = double(HistorySelection().remove(worker)); });
  state.SetLabel(
      QString("longest wait of an event %1 ms (at most 250); %2 refused").arg(longest).arg(refused).toStdString());
}

BENCHMARK(BackUpAMillion)->Unit(benchmark::kMillisecond)->Iterations(3)->UseRealTime();
BENCHMARK(BackUpAMillionBare)->Unit(benchmark::kMillisecond)->Iterations(3)->UseRealTime();
BENCHMARK(RemoveAMillionBesideEvents)->Unit(benchmark::kSecond)->Iterations(1)->UseRealTime();

}  // namespace
