/*
 * Times the history window on logs of 50 to 5,000,000 events, in SQLite or Firebird. logOf makes
 * each log once and keeps it for later cases; Window stores an alias for the log, opens on it and
 * runs the event loop until a condition holds. The cases cover the wait for the first rows, a text
 * search beside the same condition as a bare query, and reading a whole log while new events are
 * stored.
 */
#include <benchmark/benchmark.h>

#include <QElapsedTimer>
#include <QEventLoop>
#include <QLabel>

#include "Memory.h"
#include "histview/THistQryFrm.h"
#include "machine/DatabaseAliases.h"
#include "support/TestDatabase.h"

// The history program shows its first rows at once, searches nearly as fast as the engine scans, and keeps only
// numbers.

namespace {

using Engine = DatabaseAlias::Engine;

// An event a second; one in a thousand is of the roof. Each size is made once.
TestDatabase& logOf(Engine engine, int count) {
  static std::map<std::pair<Engine, int>, std::unique_ptr<TestDatabase>> logs;
  auto& log = logs[{engine, count}];
  // The lookup above has already added an empty entry, so a size of 1 without a log means the very
  // first call. The clean-up is thus registered once. It runs when the application object is
  // destroyed, while Qt can still close the databases.
  if (logs.size() == 1 && !log) qAddPostRoutine([] { logs.clear(); });
  if (log) return *log;
  log = std::make_unique<TestDatabase>(engine);
  const QString insert = R"(INSERT INTO "ALARM" ("SYSTEMNO", "ALARMNUMBER", "ALARMDATE", "ALARMDETAILS"))";
  // Integer division picks every thousandth event: 2000 / 1000 * 1000 is 2000 again, but 2001
  // gives 2000 and is of the gate. Five million events hold 5000 of the roof.
  const QString text = R"('Drova 1 (Head Office) Input Alarm: Input 12 ' || CASE WHEN I / 1000 * 1000 = I
                          THEN '(Roof)' ELSE '(Gate)' END)";
  const QString sqlite = R"(%1 WITH RECURSIVE N(I) AS (SELECT 1 UNION ALL SELECT I + 1 FROM N WHERE I < %3)
                            SELECT 1, -I, strftime('%Y-%m-%d %H:%M:%f', 1700000000 + I, 'unixepoch'), %2 FROM N)";
  // A loop instead of a recursive query, because Firebird limits the depth of recursion to far
  // less than these counts.
  const QString firebird = R"(EXECUTE BLOCK AS DECLARE I INTEGER = 0; DECLARE T VARCHAR(252);
                              DECLARE D TIMESTAMP = '2023-11-14'; BEGIN WHILE (I < %3) DO BEGIN I = I + 1; T = %2;
                              %1 SELECT 1, -:I, DATEADD(:I SECOND TO :D), :T FROM RDB$DATABASE; END END)";
  (*log)->execute("ALARM", (engine == Engine::SQLite ? sqlite : firebird).arg(insert, text, QString::number(count)));
  log->reopen();
  return *log;
}

struct Window : THistQryFrm {
  explicit Window(const TestDatabase& log) : THistQryFrm(argumentsFor(log)) { show(); }
  // Static, because it runs before the base class is constructed.
  static QStringList argumentsFor(const TestDatabase& log) {
    DatabaseAlias alias = log.alias();
    // The settings tell the engine by the name.
    if (alias.engine == Engine::Firebird) QFile::link(log.alias().database, alias.database += ".fdb");
    storeAlias("bench", alias);
    return {"bench", "1", "1756", "true", "0", "0"};
  }

  // Takes the fourth word of the label: "a b c 120 d" would give 120. Fewer words, or one that is
  // no number, give 0, which callers read as nothing found yet.
  int found() const { return count->text().section(' ', 3, 3).toInt(); }
  // Sleeps until events arrive and looks at the condition after each batch, so the condition must
  // be one that an event brings about.
  void runUntil(const std::function<bool()>& holds) {
    while (!holds()) QEventLoop().processEvents(QEventLoop::WaitForMoreEvents);
  }
  void finish() {
    runUntil([&] { return !isBusy(); });
  }

  // Found after the base class has been constructed, since the label is one of its children.
  const QLabel* count = findChild<QLabel*>("InfoLabel");
};

void firstRowsOfHistory(benchmark::State& state, Engine engine, int count) {
  Window window(logOf(engine, count));
  for (auto _ : state) {
    window.SetAndExecuteQuery({});
    window.runUntil([&] { return window.found() > 0; });
    // Draws at once, so that the time includes showing the rows and not just counting them.
    window.repaint();
    // The rest of the query is not timed. It is broken off and waited for, so that the next
    // iteration starts with an idle window.
    state.PauseTiming();
    if (window.isBusy()) window.findChild<QPushButton*>("bClose")->click();
    window.finish();
    state.ResumeTiming();
  }
}
// Counts the processor time of the whole process, worker threads included, and reports real time
// beside it.
#define HISTORY(...) \
  BENCHMARK_CAPTURE(__VA_ARGS__)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime()
HISTORY(firstRowsOfHistory, Fifty, Engine::SQLite, 50)->Iterations(30);
HISTORY(firstRowsOfHistory, FiveMillion, Engine::SQLite, 5'000'000)->Iterations(30);
HISTORY(firstRowsOfHistory, FiftyOnFirebird, Engine::Firebird, 50)->Iterations(30);
HISTORY(firstRowsOfHistory, ManyOnFirebird, Engine::Firebird, 500'000)->Iterations(30);

void textInHistory(benchmark::State& state, Engine engine, int count, bool isBare) {
  TestDatabase& log = logOf(engine, count);
  Window window(log);
  const QueryValues values{.rows = {{{.text = "roof"}}}};
  const EventSelection selection = selectionOf(values, 1);
  // Fetches only the event numbers, under the condition made from the same values that the window
  // gets.
  const QString bare = R"(SELECT "ALARMNUMBER" FROM "ALARM" WHERE )" + selection.condition;
  for (auto _ : state) {
    if (!isBare) window.SetAndExecuteQuery(values);
    // Returns at once in the bare case, as no query was started in the window.
    window.finish();
    state.counters["found"] = isBare ? double(log->select("ALARM", bare, selection.values).size()) : window.found();
  }
}
HISTORY(textInHistory, Searched, Engine::SQLite, 5'000'000, false)->Iterations(2);
HISTORY(textInHistory, Bare, Engine::SQLite, 5'000'000, true)->Iterations(2);
HISTORY(textInHistory, SearchedOnFirebird, Engine::Firebird, 500'000, false)->Iterations(3);
HISTORY(textInHistory, BareOnFirebird, Engine::Firebird, 500'000, true)->Iterations(3);

// All events go into the grid while the site stores 3000 new ones.
void wholeHistory(benchmark::State& state, bool withQuery) {
  TestDatabase& log = logOf(Engine::SQLite, 5'000'000);
  log.reopen();  // which empties the write-ahead log
  Window window(log);
  for (auto _ : state) {
    const double before = heapMegabytes();
    int stored = 0;
    qint64 longest = 0;
    QElapsedTimer pause;
    QTimer site;
    // The timer shares the thread with the window. pause runs from the end of one tick to the
    // start of the next, so a gap far above the 2 ms interval shows how long the window held up
    // the event loop.
    site.callOnTimeout([&] {
      longest = std::max(longest, pause.elapsed());
      // The new events belong to system 2, numbered -1 to -3000. They stay apart from the rows of
      // system 1 and can be removed together at the end of the iteration.
      if (stored < 3000) log->insert("ALARM", {{"SYSTEMNO", 2}, {"ALARMNUMBER", -++stored}});
      pause.start();
    });
    pause.start();
    site.start(2);
    if (withQuery) window.SetAndExecuteQuery({});
    // Waits for both, as either the storing or the query may end last.
    window.runUntil([&] { return stored == 3000 && !window.isBusy(); });
    // SQLite can't start its write-ahead log afresh while a reader still needs it, so a long read
    // beside the inserts shows as a larger file.
    state.counters["write-ahead MB"] = double(QFileInfo(log.alias().database + "-wal").size()) / 1e6;
    state.counters["longest pause ms"] = double(longest);
    // Heap growth divided by the events found: 40 MB for 5,000,000 events would be 8 bytes each.
    // Without a query nothing is found, so there is nothing to divide by.
    if (withQuery) state.counters["bytes an event"] = 1e6 * (heapMegabytes() - before) / window.found();
    log->remove("ALARM", {2});
  }
}
HISTORY(wholeHistory, WithQuery, true)->Iterations(1);
HISTORY(wholeHistory, WithoutQuery, false)->Iterations(1);

}  // namespace
