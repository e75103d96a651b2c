/*
 * Measures how soon a report has its first page, how an event search in slices compares with one
 * plain query, and how long a window's thread is held up while a preview is filled. The first kind
 * of run breaks the report off by an exception once a page exists. The last one lets a worker make
 * the report while a timer ticks on the window's thread, and the longest gap between two ticks is
 * the result. Small and large tables are run side by side to show whether the time grows with
 * them.
 */
#include <benchmark/benchmark.h>

#include <QElapsedTimer>
#include <QMainWindow>
#include <QTest>

#include "ManyRows.h"
#include "Memory.h"
#include "core/archives/EventWalk.h"
#include "reportlib/Runner.h"
#include "reports/windows/PageWindows.h"
#include "reportsamples/Samples.h"
#include "support/TestDatabase.h"

// A report shows its first page at once, and holds up nothing while it is made.

namespace {

// A thousand inputs to a panel: I = 999 is input 1000 of panel 1, I = 1000 is input 1 of panel 2.
void addInputs(TMyDatabase& database, int count) {
  addRows(database, "INPUTS", R"("DROVANTEERNO", "DEVICENO", "DESCRIPTION", "TYPEDESC")",
          R"("I" / 1000 + 1, "I" % 1000 + 1, 'Front door', 1)", count);
}

// The users share one photo, bound once. Its placeholder follows that of the row count in the
// statement, and the values are bound in this order.
void addUsers(TMyDatabase& database, int count) {
  addRows(database, "USERS", R"("DEVICENO", "LAST_NAME", "FIRST_NAME", "PICTURE")", R"("I" + 1, 'Okafor', 'Ada', ?)",
          count, {samplePhoto(150, 200)});
}

void addUsersWithCards(TMyDatabase& database, int count) {
  addUsers(database, count);
  addRows(database, "USERSCARDS", R"("RECTYPE", "DROVANTEERNO", "DEVICENO")", R"(1, 1, "I" + 1)", count);
}

void firstPageOfReport(benchmark::State& state, const char* entry, void (*fill)(TMyDatabase&, int), int count) {
  // Thrown through runReport to leave it in the middle. It is a type of its own, so that real
  // errors aren't swallowed with it.
  struct Enough {};
  const ReportSpec* spec = findReport(entry);
  if (!spec) return state.SkipWithError("There is no such report");
  TestDatabase database;
  fill(*database, count);
  for (auto _ : state) {
    // A new file for each pass, because pages of the pass before would end this one at its first
    // callback.
    PageFile pages;
    const ReportRun run{.system = 1, .panel = spec->table == "USERS" ? 1 : 0};
    ReportData data(*database, run, [&] { return pages.count() > 0 ? throw Enough() : void(); });
    try {
      runReport(*spec, data, pages);
    } catch (const Enough&) {
    }
  }
}

#define FIRST_PAGE(...) BENCHMARK_CAPTURE(firstPageOfReport, __VA_ARGS__)->Unit(benchmark::kMillisecond)
FIRST_PAGE(OfAMillionInputs, "DoInputs_Report", addInputs, 1'000'000)->Iterations(200);
FIRST_PAGE(OfAHundredInputs, "DoInputs_Report", addInputs, 100)->Iterations(200);
FIRST_PAGE(OfAllUsers, "DoUser_Report", addUsers, 65'535)->Iterations(200);
FIRST_PAGE(OfAHundredUsers, "DoUser_Report", addUsers, 100)->Iterations(200);
FIRST_PAGE(OfAllInShort, "DoUserSummary_Report", addUsersWithCards, 65'535)->Iterations(50);
FIRST_PAGE(OfAThousandInShort, "DoUserSummary_Report", addUsersWithCards, 1000)->Iterations(50);

// One event in a thousand matches.
void searchOfEvents(benchmark::State& state, bool inSlices) {
  TestDatabase database;
  // The events are a second apart and their numbers fall as the dates rise. DATA1 repeats after
  // 1000 rows, so 147 occurs 500 times in the 500,000.
  addRows(*database, "ALARM", R"("ALARMNUMBER", "ALARMDATE", "DATA1")",
          R"(-"I", strftime('%Y-%m-%d %H:%M:%f', 1700000000 + "I", 'unixepoch'), "I" % 1000)", 500'000);
  const EventSelection selection{.system = 1, .condition = R"("DATA1" = 147)"};
  const QString bare = R"(SELECT "ALARMNUMBER", "ALARMDATE" FROM "ALARM" WHERE "SYSTEMNO" = 1 AND "DATA1" = 147
                          ORDER BY "SYSTEMNO", "ALARMDATE")";
  // Both ways use the same condition, so their counts of found events can be checked against each
  // other.
  for (auto _ : state) {
    size_t found = inSlices ? 0 : database->select("ALARM", bare).size();
    if (inSlices)
      for (EventWalk walk(*database, selection); const auto events = walk.next();) found += events->size();
    state.counters["found"] = double(found);
  }
}
BENCHMARK_CAPTURE(searchOfEvents, InSlices, true)->Unit(benchmark::kMillisecond)->Iterations(3);
BENCHMARK_CAPTURE(searchOfEvents, Bare, false)->Unit(benchmark::kMillisecond)->Iterations(3);

// The longest time between two ticks of a timer on the window's thread, with a preview that is being filled and
// without.
void longestPause(benchmark::State& state, const char* entry, void (*fill)(TMyDatabase&, int), int count) {
  // Without an entry nothing is filled or previewed, and the run shows the gaps that the timer has
  // anyway.
  const ReportSpec* spec = entry ? findReport(entry) : nullptr;
  if (entry && !spec) return state.SkipWithError("There is no such report");
  TestDatabase database;
  if (spec) fill(*database, count);
  QMainWindow main;
  main.show();
  PageWindows windows(&main);
  // Written by the job and read by the window's thread, hence atomic.
  std::atomic<bool> isDone = false;
  std::atomic<double> early = 0, late = 0, made = 0;
  const auto make = [&](LongJob::Worker& worker, PageFile& pages) {
    ReportData data(worker.database(), {.system = 1}, [&] {
      // Taken once, at the first callback with 20 pages or more; zero means not yet taken.
      // Compared with the value at the end it shows whether memory grows with the pages.
      if (early == 0 && pages.count() >= 20) early = residentMegabytes();
    });
    runReport(*spec, data, pages);
    late = residentMegabytes();
    made = pages.count();
    // Set last, so that the page count and the memory are there when the window's thread sees it.
    isDone = true;
  };
  for (auto _ : state) {
    QEventLoop loop;
    QElapsedTimer pause;
    QTimer ticks;
    qint64 longest = 0;
    QObject::connect(&ticks, &QTimer::timeout, [&] {
      // Restarting returns the time since the tick before. If the thread is blocked for 80 ms, the
      // next tick comes late and shows about 80. The loop is left from a tick, so the final gap is
      // included.
      longest = std::max(longest, pause.restart());
      if (isDone) loop.quit();
    });
    pause.start();
    ticks.start(1);
    if (spec)
      windows.preview({.database = database.alias(), .make = make, .failed = [&](auto&) { isDone = true; }});
    else
      QTimer::singleShot(10'000, &loop, &QEventLoop::quit);
    loop.exec();
    state.counters["longest pause ms"] = double(longest);
  }
  if (spec)
    state.counters.insert({{"pages", made.load()}, {"MB at page 20", early.load()}, {"MB at the end", late.load()}});
  windows.closeAll();
  bool hasEnded = false;
  // The job holds references to variables of this function, so its end is awaited before they go
  // out of scope.
  LongJob::stopAll(&main, [&] { hasEnded = true; });
  static_cast<void>(QTest::qWaitFor([&] { return hasEnded; }));
}
BENCHMARK_CAPTURE(longestPause, WithoutAReport, nullptr, nullptr, 0)->Unit(benchmark::kSecond)->Iterations(1);
BENCHMARK_CAPTURE(longestPause, OfInputs, "DoInputs_Report", addInputs, 20'000)
    ->Unit(benchmark::kSecond)
    ->Iterations(1);
BENCHMARK_CAPTURE(longestPause, OfTheAlbum, "DoUserMug_Report", addUsers, 65'535)
    ->Unit(benchmark::kSecond)
    ->Iterations(1);

}  // namespace
