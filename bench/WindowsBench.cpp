/*
 * Times opening the event log, showing new alarms, and selecting and isolating inputs. Desk is a
 * test workspace that remembers its windows by key, so that asking for an open one returns the
 * same widget. ManyInputs adds a thousand panels and the command window, whose buttons it clicks,
 * and then runs the event loop until the work they started is over.
 */
#include <benchmark/benchmark.h>

#include <QPushButton>
#include <QTabWidget>

#include "ManyRows.h"
#include "windows/TestWorkspace.h"
#include "windows/lists/RowTable.h"
#include "zeltlite/control/ControlKinds.h"
#include "zeltlite/monitoring/MonitoringWindows.h"

// What operators wait for.

namespace {

struct Desk : TestWorkspace {
  QHash<QString, QPointer<QWidget>> windowOf;

  Desk() {
    windows.add(controlWindows());
    windows.add(monitoringWindows());
  }

  QWidget* open(const QString& key, Opening opening = Opening::WithKeyboard) override {
    // The QPointer becomes null when its widget is deleted. That is why openLog, which deletes the
    // log's parent after each iteration, gets a new window each time and not a dangling pointer.
    QPointer<QWidget>& window = windowOf[key];
    if (!window) window = TestWorkspace::open(key, opening);
    return window;
  }

  void addEvents(int count) {
    addRows(*database, "ALARM", R"("ALARMNUMBER", "ALARMDATE", "ALARMDETAILS", "COLOR")",
            R"(-1 - "I", '2026-03-09 07:05:00.000', 'Door Opened: Door 17', 0)", count);
  }
};

void openLog(benchmark::State& state, int events) {
  Desk desk;
  desk.addEvents(events);
  for (auto _ : state) {
    QWidget* log = desk.open("TEventLogDlg");
    state.PauseTiming();
    delete log->parentWidget();
    state.ResumeTiming();
  }
}
BENCHMARK_CAPTURE(openLog, OfFiveMillion, 5'000'000)->Unit(benchmark::kMillisecond)->Iterations(100);
BENCHMARK_CAPTURE(openLog, OfFifty, 50)->Unit(benchmark::kMillisecond)->Iterations(100);

// From stored alarms to lists that show them.
void showAlarms(benchmark::State& state, int alarms) {
  Desk desk;
  desk.addEvents(10'000);
  auto* log = static_cast<RowTable*>(desk.open("TEventLogDlg"));
  desk.open("TAlarmDlg");
  for (auto _ : state) {
    state.PauseTiming();
    // Storing the events is not timed, and they are committed before the lists are asked to
    // refresh. The time covers reading the alarms, following the log and handling the events that
    // this posts.
    Transaction transaction(*desk.database);
    for (int i = 0; i < alarms; ++i) desk.data.events.append({{"ALARMDETAILS", "Gate forced"}}, true);
    transaction.commit();
    state.ResumeTiming();
    desk.data.alarms.refresh();
    log->followNew();
    QApplication::processEvents();
  }
}
BENCHMARK_CAPTURE(showAlarms, AThousand, 1000)->Unit(benchmark::kMillisecond)->Iterations(50);
BENCHMARK_CAPTURE(showAlarms, One, 1)->Unit(benchmark::kMillisecond)->Iterations(500);

struct ManyInputs : Desk {
  QWidget* window;

  explicit ManyInputs(int inputs) {
    data.session.GlobalSystemLive = true;  // else each command asks whether it may wait
    for (int panel = 1; panel <= 1000; ++panel)
      panels.states.push_back({.panel = panel, .active = true, .onLine = true});
    // An "I" of 2500 gives panel 3 and input 501, so no panel has more than 1000 inputs.
    addRows(*database, "INPUTS", R"("DROVANTEERNO", "DEVICENO", "DESCRIPTION")",
            R"(1 + "I" / 1000, 1 + "I" % 1000, 'Back door, ground floor')", inputs);
    window = open("TCommand_Input");
  }
  void click(const QString& caption) {
    // The caption must match exactly, with its "&" if it has one. Hidden buttons of that caption
    // are passed over.
    for (auto* button : window->findChildren<QPushButton*>())
      if (button->text() == caption && button->isVisible()) button->click();
    // Events are handled at least once, and then until the tabs are enabled again and the queue
    // has no Steps left. Work that never ended would keep this loop running.
    do QApplication::processEvents();
    while (!window->findChild<QTabWidget*>()->isEnabled() || data.queue.findChild<Steps*>());
  }
};

void selectInputs(benchmark::State& state, int inputs, int times) {
  ManyInputs desk(inputs);
  // Both variants select a million inputs in all: one click on a million, or a thousand clicks on
  // a thousand.
  for (auto _ : state)
    for (int i = 0; i < times; ++i) desk.click("All");
}
BENCHMARK_CAPTURE(selectInputs, AMillion, 1'000'000, 1)->Unit(benchmark::kMillisecond)->Iterations(5);
BENCHMARK_CAPTURE(selectInputs, AThousandTimesAThousand, 1000, 1000)->Unit(benchmark::kMillisecond)->Iterations(1);

void IsolateNinetyThousandInputs(benchmark::State& state) {
  ManyInputs desk(90'000);
  // Selecting is done once, before the timing, which covers just the command itself.
  desk.click("All");
  for (auto _ : state) {
    desk.click("&Isolate");
    state.PauseTiming();
    desk.data.queue.removeAll(1);
    state.ResumeTiming();
  }
}
BENCHMARK(IsolateNinetyThousandInputs)->Unit(benchmark::kMillisecond)->Iterations(5);

}  // namespace
