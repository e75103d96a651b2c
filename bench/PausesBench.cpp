/*
 * Fills a site with up to a million rows, starts one long piece of work and records the longest
 * time for which the thread was held up. The measuring loop alternates between processing events
 * and a test whether the work goes on, so work that is cut into pieces shows its longest piece and
 * not its sum. The rows are written by SQL directly, past the objects that would normally queue or
 * store them. The result stands in the label of each run, since the time of the iteration is that
 * of the whole work.
 */
#include <benchmark/benchmark.h>

#include <QLineEdit>
#include <QTabWidget>
#include <QTest>
#include <ctime>

#include "ManyRows.h"
#include "core/work/transfers/Transfers.h"
#include "windows/TestWorkspace.h"
#include "windows/lists/PickList.h"
#include "zeltlite/control/ControlKinds.h"
#include "zeltlite/shell/PanelTransfers.h"

// For how long the thread that polls stands still during long work on the largest site.

namespace {

constexpr int kPanels = 1023;
constexpr int kInputs = 1008;

struct LargestSite : TestWorkspace {
  LargestSite() {
    // Well above 1023 * 1008 = 1,031,184, the number of inputs of this site.
    data.session.NonTimedCommandThreshold = 3'000'000;
    // Makes room for the panels added next, whose numbers start at 1.
    database->remove("DROVA", {1});
    addRows(*database, "DROVA", R"("DROVANTEERNO", "MODE", "NODETYPE")", R"(1 + "I", 1, 2)", kPanels);
  }

  // I = 1007 is input 1008 of panel 1 and I = 1008 is input 1 of panel 2. The 1008 in the SQL has
  // to agree with kInputs, or the last panel isn't reached exactly.
  void addInputs() {
    addRows(*database, "INPUTS", R"("DROVANTEERNO", "DEVICENO", "DESCRIPTION")",
            R"(1 + "I" / 1008, 1 + "I" % 1008, 'Back door, ground floor')", kPanels * kInputs);
  }
  // The random groups alone come to 65,535 * 3072 bytes, about 201 MB, so reading the users in one
  // go would be felt.
  void addUsers() {
    addRows(*database, "USERS", R"("DEVICENO", "GROUPS", "END_DATE", "TAG")",
            R"(1 + "I", RANDOMBLOB(3072), '2999-01-01', 'F')", 65'535);
  }
  // One waiting command for each input, with the same device as start and end.
  void addCommands() {
    addRows(
        *database, "CMDQUE", R"("COMMANDID", "DROVANO", "DEVSTRTNO", "DEVFNSHNO", "DEVTYPE", "REQTYPE", "DESCRIPTION")",
        R"(140000 + "I", 1 + "I" / 1008, 1 + "I" % 1008, 1 + "I" % 1008, 0, 1, 'DownLoad Input ')", kPanels * kInputs);
  }
};

// Counts the calling thread alone: what other threads compute, and the time that this one sleeps
// or waits, is left out.
double processorMilliseconds() {
  timespec time{};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
}

// The processor's share of a pause tells the work from a machine that is loaded.
void watchPauses(benchmark::State& state, const std::function<void()>& begin, const std::function<bool()>& goesOn,
                 int allowed = 250) {
  // The two maxima are kept apart and may stem from different turns: one of 300 ms that computes
  // for 10 and one of 40 ms that computes throughout give 300 and 40.
  double longest = 0, longestComputing = 0;
  const auto turn = [&](const std::function<void()>& work) {
    const double before = processorMilliseconds();
    QElapsedTimer clock;
    clock.start();
    work();
    longest = std::max(longest, double(clock.elapsed()));
    longestComputing = std::max(longestComputing, processorMilliseconds() - before);
  };
  // Starting the work is a turn too, so whatever it does before it returns is measured. The test
  // and the sleep between the turns are not.
  for (auto _ : state)
    for (turn(begin); goesOn(); QThread::msleep(1)) turn([] { QCoreApplication::processEvents(); });
  // The allowed time is printed beside the result and doesn't make the run fail.
  state.SetLabel(
      QString::asprintf("longest pause %.0f ms (at most %d); computing %.0f ms", longest, allowed, longestComputing)
          .toStdString());
}

// The menu item must be one of those in panelTransfers(), as the entry found is used at once.
void watchTransfer(benchmark::State& state, LargestSite& site, const QString& menuItem) {
  const auto transfer = std::ranges::find(panelTransfers(), menuItem, &PanelTransfer::menuItem);
  watchPauses(
      state, [&] { transfer->queue(site.data); }, [&] { return isQueuingTransfer(site.data); });
  state.counters["commands"] = site.data.queue.count(1) + site.data.queue.timedCount(1);
}

void PauseQueuingADownload(benchmark::State& state) {
  LargestSite site;
  site.addInputs();
  watchTransfer(state, site, "Installer3");
}

void PauseQueuingAnUpload(benchmark::State& state) {
  LargestSite site;
  site.addInputs();
  watchTransfer(state, site, "Installer2");
}

// A longer list of panels would only repeat the same pieces.
void PauseDownloadingAllUsers(benchmark::State& state) {
  LargestSite site;
  site.database->execute("DROVA", R"(DELETE FROM "DROVA" WHERE "DROVANTEERNO" > 2)");
  site.addUsers();
  watchTransfer(state, site, "Users4");
}

void PauseUploadingAllUsers(benchmark::State& state) {
  LargestSite site;
  site.addUsers();
  watchTransfer(state, site, "Users3");
}

void PauseClearingTheQueue(benchmark::State& state) {
  LargestSite site;
  site.addCommands();
  CommandQueue& queue = site.data.queue;
  // The commands were written past the queue. It is told so and counts them here, before the clock
  // runs, so that the pause is that of clearing.
  emit site.database->changedElsewhere();
  queue.count(1);
  watchPauses(
      state, [&] { queue.clear(1, CommandQueue::Which::All); }, [&] { return queue.isClearing(); });
}

// After another program has written, the queue has to be counted anew: a long one only now and then.
void PauseCountingTheQueue(benchmark::State& state) {
  LargestSite site;
  site.addCommands();
  // Signal and count share the one measured turn. Nothing goes on after it, so the loop ends
  // without processing events.
  watchPauses(
      state,
      [&] {
        emit site.database->rolledBack();
        site.data.queue.count(1);
      },
      [] { return false; });
}

void PauseFindingNothing(benchmark::State& state) {
  LargestSite site;
  site.addInputs();
  // No description of an input contains an x, so the search can't end early with a match.
  TGenSrchLstobjFrm list(site, TInputSrchlst, 0, nullptr);
  watchPauses(
      state, [&] { QTest::keyClick(list.findChild<QLineEdit*>("Find"), 'x'); }, [&] { return list.isSearching(); });
}

// Selects all devices of a kind, then asks for their state and commands them.
void controlAll(benchmark::State& state, const QString& key, const QString& table, int ofAPanel) {
  LargestSite site;
  site.windows.add(controlWindows());
  site.data.session.GlobalSystemLive = true;  // else each command asks whether it may wait
  // No engine polls here, so the panels are entered as active and on line by hand.
  for (int panel = 1; panel <= kPanels; ++panel)
    site.panels.states.push_back({.panel = panel, .active = true, .onLine = true});
  addRows(*site.database, table, R"("DROVANTEERNO", "DEVICENO")",
          QString(R"(1 + "I" / %1, 1 + "I" % %1)").arg(ofAPanel), kPanels * ofAPanel);
  const QWidget* window = site.open(key);
  const auto* pages = window->findChild<QTabWidget*>();
  // The buttons of the first page are clicked in the order in which they are found. At least one
  // must remain, because the first click takes it without asking.
  QList<QAbstractButton*> buttons = pages->widget(0)->findChildren<QAbstractButton*>();
  buttons.removeIf([](const QAbstractButton* button) {
    return !QStringList{"All", "Status", "Isolate", "Set", "Lock"}.contains(button->text().remove('&'));
  });
  const auto clickNext = [&] { buttons.takeFirst()->click(); };
  // The next click waits until the page is enabled and the queue has no steps left. It is posted
  // instead of made here, because this test runs outside the measured turns: the posted click runs
  // in the next one and counts.
  watchPauses(state, clickNext, [&] {
    const bool isBusy = !pages->isEnabled() || site.data.queue.findChild<Steps*>();
    if (!isBusy && !buttons.isEmpty()) QTimer::singleShot(0, clickNext);
    return isBusy || !buttons.isEmpty();
  });
  state.counters["commands"] = site.data.queue.count(1);
}
BENCHMARK_CAPTURE(controlAll, Inputs, "TCommand_Input", "INPUTS", kInputs)->Unit(benchmark::kSecond)->Iterations(1);
BENCHMARK_CAPTURE(controlAll, Relays, "TCommand_Relay", "RELAYMAP", 512)->Unit(benchmark::kSecond)->Iterations(1);
// Nearly as many as commands can wait.
BENCHMARK_CAPTURE(controlAll, Doors, "TCommand_Door", "DOOR", 95)->Unit(benchmark::kSecond)->Iterations(1);
BENCHMARK_CAPTURE(controlAll, DGPs, "TCommand_DGP", "DGP", 31)->Unit(benchmark::kSecond)->Iterations(1);

// For five seconds, in which twenty events want to be stored ten times a second.
void PauseWhileAnotherProgramWrites(benchmark::State& state) {
  LargestSite site;
  TMyDatabase other(site.database->alias());
  // Stays open until the function returns, so the other writer is there for the whole five
  // seconds.
  const Transaction writing(other);
  QTimer events;
  QObject::connect(&events, &QTimer::timeout, [&] {
    // The exception is caught inside the loop, so one event that can't be stored doesn't keep the
    // rest of the twenty from being tried.
    for (int i = 0; i < 20; ++i) try {
        site.data.events.append({{"ALARMDETAILS", "Gate forced"}}, true);
      } catch (const DatabaseError&) {
      }
  });
  const QDeadlineTimer end(5000);
  watchPauses(
      state, [&] { events.start(100); }, [&] { return !end.hasExpired(); }, 550);
}

BENCHMARK(PauseQueuingADownload)->Unit(benchmark::kSecond)->Iterations(1);
BENCHMARK(PauseQueuingAnUpload)->Unit(benchmark::kSecond)->Iterations(1);
BENCHMARK(PauseDownloadingAllUsers)->Unit(benchmark::kSecond)->Iterations(1);
BENCHMARK(PauseUploadingAllUsers)->Unit(benchmark::kSecond)->Iterations(1);
BENCHMARK(PauseClearingTheQueue)->Unit(benchmark::kSecond)->Iterations(1);
BENCHMARK(PauseCountingTheQueue)->Unit(benchmark::kSecond)->Iterations(1);
BENCHMARK(PauseFindingNothing)->Unit(benchmark::kSecond)->Iterations(1);
BENCHMARK(PauseWhileAnotherProgramWrites)->Unit(benchmark::kSecond)->Iterations(1);

}  // namespace
