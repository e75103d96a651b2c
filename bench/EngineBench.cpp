/*
 * Times a running engine that serves 1023 simulated panels over UDP: an idle tick, an event from
 * every panel, a single alarm under various loads, and the memory in use after many events.
 * FullSite creates the ports and panels, starts communications and returns once all panels are on
 * line and the queue is empty, so each case begins with a settled site. The panels live in this
 * process or, for the memory case, in another program. Plain inserts serve as a comparison for the
 * events.
 */
#include <benchmark/benchmark.h>
#include <sys/resource.h>

#include <QElapsedTimer>
#include <QProcess>

#include "Memory.h"
#include "engine/RunningEngine.h"

// A site of as many panels as there are addresses, each on the network with a port of its own.

namespace {

constexpr int kPanels = 1023;

struct FullSite {
  enum class Panels { Here, InAnotherProgram };

  explicit FullSite(Panels place = Panels::Here) {
    // With a port for each panel, and the simulated lines beside them, the site needs more open
    // files than the usual soft limit allows. A process may raise that limit up to the hard one by
    // itself.
    rlimit files{};
    getrlimit(RLIMIT_NOFILE, &files);
    files.rlim_cur = files.rlim_max;
    setrlimit(RLIMIT_NOFILE, &files);
    engine.database->update("ALRMSYS", {1}, {{"POLLRATE", 50}});
    Transaction transaction(*engine.database);
    for (int panel = 1; panel <= kPanels; ++panel) {
      engine.addUdpPort(panel);
      engine.addPanel(panel, panel, DialStyle::Udp);
      // The panels are still set up in the database, but lines stays empty, so cases that use
      // lines need Panels::Here.
      if (place != Panels::Here) continue;
      lines.push_back(std::make_unique<sim::UdpLine>(loopback(1 + panel)));
      lines.back()->add({.address = panel});
    }
    // Commits before the engine starts, so that it finds all ports and panels in place.
    transaction.commit();
    engine.communications.start(1);
    const auto isKnown = [](const PanelState& panel) { return panel.onLine; };
    // qWait runs the event loop between two looks; without it no answer from a panel would be
    // handled.
    while (!std::ranges::all_of(engine.communications.SaveState(), isKnown) || engine.site.queue.count(1) != 0)
      QTest::qWait(20);
  }

  RunningEngine engine{Timings()};
  std::vector<std::unique_ptr<sim::UdpLine>> lines;
};

// One tick of the clock with nothing to do, for all ports together.
void TickOfAFullSite(benchmark::State& state) {
  FullSite site;
  const auto& ports = site.engine.communications.engine()->ports();
  for (auto _ : state) {
    // All ports get the same time, as they belong to one tick.
    const QDateTime now = QDateTime::currentDateTime();
    for (const auto& port : ports) port->beginRound(now);
  }
}
BENCHMARK(TickOfAFullSite)->Unit(benchmark::kMillisecond)->Iterations(200);

// An event from every panel at once, until the last one is stored and confirmed.
void EventsFromAFullSite(benchmark::State& state) {
  FullSite site;
  int confirmed = 0;
  for (auto _ : state) {
    for (size_t i = 0; i < site.lines.size(); ++i) {
      site.lines[i]->panels().front()->report(0, QByteArray::fromHex("0C000100"));
      if (i % 100 == 0) QCoreApplication::processEvents();  // more at once than a socket holds would come again later
    }
    // A running total, because the panels keep counting from one iteration to the next: the sums
    // to reach are 1023, 2046 and 3069.
    confirmed += kPanels;
    const auto areConfirmed = [&] {
      int sum = 0;
      for (const auto& line : site.lines) sum += line->panels().front()->confirmedEvents();
      return sum >= confirmed;
    };
    while (!areConfirmed()) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
  }
  state.SetItemsProcessed(state.iterations() * kPanels);
}
BENCHMARK(EventsFromAFullSite)->Unit(benchmark::kMillisecond)->Iterations(3);

// From a panel's alarm until it is stored, while every panel is busy with the request. At most a second.
void AlarmUntilStored(benchmark::State& state, std::optional<RequestType> request) {
  constexpr int kInputs = 4;
  FullSite site;
  TDataModule1& data = site.engine.site;
  const auto queueForAll = [&](RequestType what) {
    std::vector<Command> commands;
    for (int input = 1; input <= kInputs; ++input)
      for (int panel = 1; panel <= kPanels; ++panel)
        commands.push_back(
            {.request = what, .record = RecordType::Input, .panel = panel, .first = input, .last = input});
    // Adds one command for each input of each panel, 4 * 1023 = 4092 in all, ordered by input so
    // that the panels take turns.
    data.queue.AddCommands(commands);
  };
  // Gives every panel four inputs, so that the commands have records to work on.
  Transaction transaction(data.database);
  for (int panel = 1; panel <= kPanels; ++panel)
    for (int input = 1; input <= kInputs; ++input)
      data.database.insert("INPUTS", {{"SYSTEMNO", 1}, {"DROVANTEERNO", panel}, {"DEVICENO", input}, {"TYPEDESC", 1}});
  transaction.commit();
  if (request == RequestType::Upload) queueForAll(RequestType::Download);  // so that there is something to fetch
  while (data.queue.count(1) != 0) QTest::qWait(20);

  int stored = 0;
  // Counts alarms only; other events stored meanwhile must not end the wait below.
  QObject::connect(&data.events, &EventLog::stored, [&](int, int, bool isAlarm) { stored += isAlarm; });
  double longest = 0;
  // Before each alarm the queue is topped up to at least 2 * 4 * 1023 = 8184 commands, which takes
  // two rounds if it is empty. When idle, without a request, nothing is queued.
  for (auto _ : state) {
    while (request && data.queue.count(1) < 2 * kInputs * kPanels) queueForAll(*request);
    // Gives the engine time to get busy with the commands before the alarm comes.
    QTest::qWait(150);
    const int before = stored;
    QElapsedTimer waited;
    waited.start();
    // Picks another panel for each alarm, so that no place in the polling order is favoured:
    // indexes 0, 97, 194 and so on, and 1067 % 1023 = 44 for the twelfth.
    site.lines[size_t(before) * 97 % kPanels]->panels().front()->report(0, QByteArray::fromHex("01000100"));
    while (stored == before) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    const double seconds = double(waited.nsecsElapsed()) / 1e9;
    // Only the wait for the alarm counts, not the refilling or the 150 ms. This needs the
    // UseManualTime set in alarmRuns.
    state.SetIterationTime(seconds);
    longest = std::max(longest, seconds);
  }
  state.counters["longest_ms"] = longest * 1000;
  state.counters["failed_commands"] = double(site.engine.failed().size());
  if (longest > 1) state.SkipWithError("an alarm took more than a second");
}
void alarmRuns(benchmark::internal::Benchmark* runs) {
  runs->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(30);
}
BENCHMARK_CAPTURE(AlarmUntilStored, Idle, std::nullopt)->Apply(alarmRuns);
BENCHMARK_CAPTURE(AlarmUntilStored, DuringADownload, RequestType::Download)->Apply(alarmRuns);
BENCHMARK_CAPTURE(AlarmUntilStored, DuringAnUpload, RequestType::Upload)->Apply(alarmRuns);

// What the program occupies after the first hundred thousand events, and after a million.
void MemoryOverAMillionEvents(benchmark::State& state) {
  QProcess panels;
  // Left alone, QProcess would keep the output in this program's memory and so spoil the figures.
  panels.setStandardOutputFile(QProcess::nullDevice());
  // Must start before FullSite, whose constructor waits until the panels are on line.
  panels.start(QCoreApplication::applicationDirPath() + "/panelsimulator",
               {"--panels", QString::number(kPanels), "--port", QString::number(sim::freePort()), "--load", "5000"});
  FullSite site(FullSite::Panels::InAnotherProgram);
  int events = 0;
  QObject::connect(&site.engine.site.events, &EventLog::stored, [&] { ++events; });
  const auto waitFor = [&](int count) {
    while (events < count) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    return residentMegabytes();
  };
  for (auto _ : state) {
    state.counters["MB_100k"] = waitFor(100'000);
    // The count goes on from the first figure, so 900,000 more events lie between the two. Memory
    // that grows with each event shows as the difference.
    state.counters["MB_1M"] = waitFor(1'000'000);
  }
  panels.kill();
  // Waits for the end of the process, since a QProcess should not be destroyed while its program
  // runs.
  panels.waitForFinished();
}
BENCHMARK(MemoryOverAMillionEvents)->Unit(benchmark::kSecond)->Iterations(1);

// As many rows, each in a transaction of its own.
void EventsBare(benchmark::State& state) {
  TestDatabase database;
  QSqlQuery insert(database->connection());
  insert.prepare(R"(INSERT INTO "ALARM" ("SYSTEMNO", "ALARMNUMBER", "ALARMDETAILS") VALUES (1, ?, ?))");
  int number = 0;
  for (auto _ : state)
    for (int event = 0; event < kPanels; ++event) {
      // Keeps falling across iterations, so no number comes twice: the first uses -1 to -1023, the
      // second starts at -1024.
      insert.bindValue(0, --number);
      insert.bindValue(1, "Drova 3 (Depot) Input Alarm: Input 12 (Gate) Area 6");
      insert.exec();
    }
  state.SetItemsProcessed(state.iterations() * kPanels);
}
BENCHMARK(EventsBare)->Unit(benchmark::kMillisecond)->Iterations(3);

}  // namespace
