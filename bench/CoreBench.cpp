/*
 * Times two uses of a site's command queue: filling it with the download of 2000 users to 10
 * panels, and looking for work while it is empty. Each case builds its own site in a test
 * database.
 */
#include <benchmark/benchmark.h>

#include "core/site/TDataModule1.h"
#include "core/work/transfers/Requests.h"
#include "support/TestDatabase.h"
#include "support/ToldShell.h"

namespace {

struct Site {
  // The order matters: site is built on the other two, so they must exist before it and outlive
  // it.
  TestDatabase database;
  ToldShell shell;
  TDataModule1 site{*database, shell};
};

// Each of them expires one day, so each panel gets a timed command for each.
void DownloadAllUsers(benchmark::State& state) {
  Site at;
  {
    Transaction transaction(*at.database);
    for (int panel = 1; panel <= 10; ++panel)
      at.database->insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", panel}, {"MODE", 1}});
    for (int user = 1; user <= 2000; ++user)
      at.database->insert("USERS", {{"SYSTEMNO", 1},
                                    {"DEVICENO", user},
                                    {"GROUPS", QByteArray(3072, 1)},
                                    {"END_DATE", QDate::currentDate().addDays(99)}});
    transaction.commit();
  }
  for (auto _ : state) {
    TCommand(at.site, RecordType::User).DownloadAll(0);
    state.PauseTiming();
    // Emptied with the clock stopped, so that each iteration fills an empty queue.
    at.site.queue.removeAll(1);
    state.ResumeTiming();
  }
}

// What every port does several times a second.
void LookForWorkInAnEmptyQueue(benchmark::State& state) {
  Site at;
  const std::vector<int> panels{1, 2, 3};
  const QDateTime now = QDateTime::currentDateTime();
  // DoNotOptimize keeps the compiler from dropping a result that nobody reads.
  for (auto _ : state) benchmark::DoNotOptimize(at.site.queue.next(1, panels, now));
}

BENCHMARK(DownloadAllUsers)->Unit(benchmark::kMillisecond);
BENCHMARK(LookForWorkInAnEmptyQueue);

}  // namespace
