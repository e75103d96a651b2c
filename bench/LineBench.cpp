/*
 * Measures how soon an alarm from a simulated panel on a shared serial line is stored, and how
 * long one round of questions to the panels takes. The alarm runs start the engine, wait until its
 * panels are on line, then let one panel after another report and time each wait by hand. The
 * round runs leave the engine out and write frames to the port themselves. Both turn the Qt event
 * loop while they wait, because the delayed bytes arrive through it.
 */
#include <benchmark/benchmark.h>

#include <QElapsedTimer>
#include <QRandomGenerator>

#include "core/work/transfers/Requests.h"
#include "engine/RunningEngine.h"

// Panels that share a serial line tell their events only when they are asked.

namespace {

// The panels take their time to answer, and so do the bytes at 9600 baud.
struct RealLine : sim::SerialLine {
  explicit RealLine(int panels) {
    for (int panel = 1; panel <= panels; ++panel) add({.address = panel});
  }
  // The bytes are captured by value, since the caller's array may be gone 20 ms later. With the
  // line as context, a pending write is dropped when the line is destroyed.
  void write(const QByteArray& bytes) override {
    QTimer::singleShot(20ms, Qt::PreciseTimer, this, [this, bytes] { SerialLine::write(bytes); });
  }
};

// From a panel's alarm until it is stored, while nothing else happens, or while another one gets a download.
void alarmOnALine(benchmark::State& state, int panels, int areas = 0) {
  RealLine line(panels);
  RunningEngine engine{Timings()};
  engine.database->update("ALRMSYS", {1}, {{"POLLRATE", 200}});
  engine.addSerialPort(1, line);
  for (int panel = 1; panel <= panels; ++panel) engine.addPanel(panel, 1, DialStyle::Direct);
  engine.communications.start(1);
  const auto isKnown = [](const PanelState& panel) { return panel.onLine; };
  // Start-up commands would lengthen the first waits, so the measuring begins with an empty queue.
  while (!std::ranges::all_of(engine.communications.SaveState(), isKnown) || engine.site.queue.count(1) != 0)
    QTest::qWait(20);

  for (int area = 1; area <= areas; ++area)
    engine.database->insert("AREA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"DEVICENO", area}});
  if (areas > 0) TCommand(engine.site, RecordType::Area).DownloadAll(1);
  int commands = 0;
  QObject::connect(line.panels().front().get(), &sim::SimulatedPanel::heard,
                   [&](const sim::HostFrame& request) { commands += request.kind == sim::HostFrame::Command; });
  QElapsedTimer downloading;
  downloading.start();

  bool isStored = false;
  // Or-ed, so that another event stored right after the alarm doesn't take the flag back.
  QObject::connect(&engine.site.events, &EventLog::stored, [&](int, int, bool isAlarm) { isStored |= isAlarm; });
  QList<double> waits;
  for (auto _ : state) {
    // Puts the alarm at a random point of the polling, up to 999 ms on, outside the measured time.
    QTest::qWait(QRandomGenerator::global()->bounded(1000));
    isStored = false;
    QElapsedTimer waited;
    waited.start();
    // Steps through the panels after the first, whose commands are counted: of 16 panels the
    // indexes are 1, 8, 15, 7 and so on. There must be at least two panels, or the remainder would
    // be by zero.
    line.panels()[1 + size_t(waits.size()) * 7 % size_t(panels - 1)]->report(0, QByteArray::fromHex("01000100"));
    while (!isStored) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    waits += double(waited.nsecsElapsed()) / 1e9;
    state.SetIterationTime(waits.last());
  }
  if (areas > 0) state.counters["command_ms"] = double(downloading.elapsed()) / std::max(1, commands);
  std::ranges::sort(waits);
  // Of 30 sorted waits this is the sixteenth.
  state.counters["median_ms"] = waits[waits.size() / 2] * 1000;
  state.counters["longest_ms"] = waits.last() * 1000;
}

// Each panel is asked once, as fast as the line and the pause that it needs allow.
void roundOfALine(benchmark::State& state, int panels) {
  RealLine line(panels);
  TSerialPort port({}, line.path(), 9600);
  if (!port.open()) return state.SkipWithError("the line can't be opened");
  bool hasAnswered = false;
  QObject::connect(&port, &Transport::received, [&] { hasAnswered = true; });
  for (auto _ : state)
    for (int panel = 1; panel <= panels; ++panel) {
      // Cleared before the write, so that the previous answer can't end this wait.
      hasAnswered = false;
      port.write(HostFrame{.panel = panel}.toWire({}));
      while (!hasAnswered) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
      QTest::qWait(int(Timings().betweenPolls.count()));
    }
}

void alarmRuns(benchmark::internal::Benchmark* runs) {
  runs->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(30);
}
void roundRuns(benchmark::internal::Benchmark* runs) {
  // The thread mostly waits here, so its processor time would say little about the round.
  runs->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(5);
}
BENCHMARK_CAPTURE(alarmOnALine, Of4, 4)->Apply(alarmRuns);
BENCHMARK_CAPTURE(alarmOnALine, Of16, 16)->Apply(alarmRuns);
BENCHMARK_CAPTURE(alarmOnALine, Of16BesideADownload, 16, 250)->Apply(alarmRuns);
BENCHMARK_CAPTURE(roundOfALine, Of4, 4)->Apply(roundRuns);
BENCHMARK_CAPTURE(roundOfALine, Of16, 16)->Apply(roundRuns);

}  // namespace
