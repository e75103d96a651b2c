/*
 * Times backing up and removing a million stored events. The cases share a fixture that fills a
 * new SQLite database and owns a temporary folder. One backup runs as a worker job while a timer
 * samples the heap; its bare counterpart copies the rows with plain SQL into an attached file. The
 * removal runs while events are being stored beside it, so its label also tells how long those had
 * to wait.
 */
#include <benchmark/benchmark.h>

#include "BesideEvents.h"
#include "ManyRows.h"
#include "Memory.h"
#include "core/archives/Backup.h"
#include "core/site/TDataModule1.h"
#include "database/engines/SqliteDialect.h"
#include "support/Backups.h"
#include "support/TestDatabase.h"

namespace {

struct MillionEvents {
  TestDatabase database{DatabaseAlias::Engine::SQLite};
  QTemporaryDir folder;

  MillionEvents() {
    // The events lie 30 seconds apart, so a million of them span 30,000,000 seconds, about 347
    // days from September 2020. All of them thus fall in the range '2020' to '2029' that the bare
    // copy asks for.
    addRows(*database, "ALARM",
            R"("ALARMNUMBER", "DROVANTEERNO", "ALARMDATE", "DATA1", "DATA2", "DATA3", "DATA4", "DATA5",
                "DATA6", "DATA7", "DATA8", "DROVANAME", "DEVNO", "DEVTYPE", "ACTION", "COLOR", "ALARMDETAILS", "DEVNAME",
                "USERNAME", "INTERNAL")",
            R"(-1 - "I", 1 + "I" % 50, STRFTIME('%Y-%m-%d %H:%M:%f', 1600000000 + 30 * "I", 'unixepoch'),
               130, 0, 3, 0, "I" % 256, 0, 0, 0, 'Harbour office', 3, 4, NULL, 0,
               'Access granted at door 3 (Back door) to user ' || ("I" % 5000), 'Back door', 'ANN MILLER', 0)",
            1'000'000);
  }
};

// Until the file is on disk, read back and named.
void BackUpAMillion(benchmark::State& state) {
  MillionEvents log;
  // Taken after the fixture is filled, so the counter shows only what the backup adds.
  const double before = heapMegabytes();
  double most = before;
  QTimer look;
  QObject::connect(&look, &QTimer::timeout, [&] { most = std::max(most, heapMegabytes()); });
  // The peak is sampled every 20 ms, and only while the job lets this thread's event loop run.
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
  // The replace below turns this statement into one that creates the table in the attached file.
  const QString create = SqliteDialect().createTable(Schema::instance().table("ALARM")).first();
  // Each run attaches a file of its own, named 1, 2, 3, so CREATE TABLE never meets the table of
  // an earlier run. DETACH frees the name "bare" for the next ATTACH.
  for (int run = 0; auto _ : state)
    for (const QString& statement : {QString("ATTACH '%1' AS bare").arg(log.folder.filePath(QString::number(++run))),
                                     QString(create).replace("TABLE ", "TABLE bare."),
                                     QString(R"(INSERT INTO bare."ALARM" SELECT * FROM main."ALARM" WHERE "SYSTEMNO" = 1
                     AND "ALARMDATE" BETWEEN '2020' AND '2029')"),
                                     QString("DETACH bare")})
      if (!query.exec(statement)) state.SkipWithError(qPrintable(query.lastError().text()));
}

void RemoveAMillionBesideEvents(benchmark::State& state) {
  MillionEvents log;
  timeBesideEvents(state, *log.database, [&] {
    runJob(log.database.alias(),
           [&](LongJob::Worker& worker) { state.counters["removed"] = double(HistorySelection().remove(worker)); });
  });
}

BENCHMARK(BackUpAMillion)->Unit(benchmark::kMillisecond)->Iterations(3)->UseRealTime();
BENCHMARK(BackUpAMillionBare)->Unit(benchmark::kMillisecond)->Iterations(3)->UseRealTime();
// One iteration, because the log is filled once before the loop and the removed rows are not put
// back.
BENCHMARK(RemoveAMillionBesideEvents)->Unit(benchmark::kSecond)->Iterations(1)->UseRealTime();

}  // namespace
