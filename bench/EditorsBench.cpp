/*
 * Times filling in the default records for 1024 panels, and moving between records in an open
 * editor. The first fillings share a helper that builds a new site for each iteration off the
 * clock, times the filler and checks that the table got rows. One of them has a plain SQL
 * counterpart. The remaining cases keep a single site: one repeats a filler whose records are
 * already there, the others switch an editor between two panels.
 */
#include <benchmark/benchmark.h>

#include "core/work/defaults/DefaultRecords.h"
#include "windows/TestWorkspace.h"
#include "windows/editor/TZeltForm.h"
#include "zeltlite/editors/Editors.h"

// What opening an editor costs: the records that panels start with, and showing one of them.

namespace {

constexpr int kPanels = 1024;

struct LargeSite : TestWorkspace {
  LargeSite() {
    windows.add(editorWindows());
    // One transaction for all the panels, so that building a site doesn't cost 1024 commits.
    Transaction transaction(*database);
    for (int panel = 1; panel <= kPanels; ++panel)
      database->insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", panel}, {"NODETYPE", 2}});
    transaction.commit();
  }

  // Within a transaction a filler does all its steps at once.
  void fillAtOnce(void (*fill)(TDataModule1&)) {
    Transaction transaction(*database);
    fill(data);
    transaction.commit();
  }
};

void firstFilling(benchmark::State& state, const QStringList& tables, const std::function<void(LargeSite&)>& fill) {
  for (auto _ : state) {
    state.PauseTiming();
    // Held by a pointer so that both building and destroying the site happen while the clock is
    // stopped. A new site is needed each time, since a filler finds its tables empty only once.
    auto site = std::make_unique<LargeSite>();
    state.ResumeTiming();
    fill(*site);
    state.PauseTiming();
    // Guards against timing a filler that did nothing: a table without a row for system 1 fails
    // the benchmark.
    for (const QString& table : tables)
      if (!site->database->exists(table, {1})) state.SkipWithError("Nothing was filled in");
    site.reset();
    state.ResumeTiming();
  }
}

void FillAreaGroups(benchmark::State& state) {
  firstFilling(state, {"AREAGROUPAREAS"}, [](LargeSite& site) { site.fillAtOnce(CreateDefaultAreaGroups); });
}
void BareAreaGroups(benchmark::State& state) {
  firstFilling(state, {"AREAGROUPAREAS"}, [](LargeSite& site) {
    // The recursive query counts the areas 1 to 99, and the cross join repeats them for each
    // panel: 1024 * 99 = 101,376 rows from one statement.
    site.database->execute("AREAGROUPAREAS", R"(
        INSERT INTO "AREAGROUPAREAS" ("SYSTEMNO", "DROVANTEERNO", "DEVICENO", "AREANO", "ARM", "DISARM", "RESET", "TIME")
        WITH RECURSIVE "N"("I") AS (SELECT 1 UNION ALL SELECT "I" + 1 FROM "N" WHERE "I" < 99)
        SELECT "SYSTEMNO", "DROVANTEERNO", 1, "I", 'T', 'T', 'T', 'T' FROM "DROVA" CROSS JOIN "N")");
  });
}
// Calls the filler outside a transaction, where it need not do all its steps at once, so this
// times a single call.
void StepOfAreaGroups(benchmark::State& state) {
  firstFilling(state, {"AREAGROUPAREAS"}, [](LargeSite& site) { CreateDefaultAreaGroups(site.data); });
}
void FillCommPaths(benchmark::State& state) {
  firstFilling(state, {"COMMPATH"}, [](LargeSite& site) { site.fillAtOnce(CreateDefaultCommPaths); });
}
void FillAlarmGroups(benchmark::State& state) {
  firstFilling(state, {"ALRMGRP"}, [](LargeSite& site) { CreateDefaultAlarmGroups(site.data); });
}
BENCHMARK(FillAreaGroups)->Unit(benchmark::kMillisecond)->Iterations(5);
BENCHMARK(BareAreaGroups)->Unit(benchmark::kMillisecond)->Iterations(5);
BENCHMARK(StepOfAreaGroups)->Unit(benchmark::kMillisecond)->Iterations(5);
BENCHMARK(FillCommPaths)->Unit(benchmark::kMillisecond)->Iterations(5);
BENCHMARK(FillAlarmGroups)->Unit(benchmark::kMillisecond)->Iterations(5);

void AlarmGroupsInPlace(benchmark::State& state) {
  LargeSite site;
  // Fills the records before the clock starts; the loop then times calls that find them in place.
  CreateDefaultAlarmGroups(site.data);
  for (auto _ : state) CreateDefaultAlarmGroups(site.data);
}
BENCHMARK(AlarmGroupsInPlace)->Unit(benchmark::kMillisecond)->Iterations(20);

// From one panel's first record to the next panel's.
void showFirstRecords(benchmark::State& state, const QString& table) {
  LargeSite site;
  site.fillAtOnce(CreateDefaultAreaGroups);
  // Only panels 1 and 2 get areas, as the loop below shows no others.
  for (int panel : {1, 2})
    for (int area = 1; area <= 99; ++area)
      site.database->insert("AREA",
                            {{"SYSTEMNO", 1}, {"DROVANTEERNO", panel}, {"DEVICENO", area}, {"DESCRIPTION", "Hall"}});
  // The cast gives null if the window is not a TZeltForm, and the case then ends before its loop.
  auto* form = dynamic_cast<TZeltForm*>(site.open(site.editorOf(table)));
  if (!form) return state.SkipWithError("There is no such editor");
  int panel = 1;
  for (auto _ : state) {
    // 3 - panel swaps 1 and 2, starting with 2. Each iteration therefore asks for another record
    // than the one on show.
    form->FindRecord(panel = 3 - panel, 1);
    // Handles the events that the change has queued, so that drawing the record counts too.
    QApplication::processEvents();
  }
}
void ShowAreaGroup(benchmark::State& state) {
  showFirstRecords(state, "AREAGROUP");
}
void ShowArea(benchmark::State& state) {
  showFirstRecords(state, "AREA");
}
BENCHMARK(ShowAreaGroup)->Unit(benchmark::kMillisecond)->Iterations(50);
BENCHMARK(ShowArea)->Unit(benchmark::kMillisecond)->Iterations(50);

}  // namespace
