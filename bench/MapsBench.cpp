/*
 * Times what a map window with 500 icons does when alarms are marked on it and when a refresh is
 * signalled, and beside that the mere loading of its picture. Each run first builds the plan, the
 * icons and the alarms and opens the window, all outside the measured loop.
 */
#include <benchmark/benchmark.h>

#include "machine/files/Folders.h"
#include "windows/TestWorkspace.h"
#include "zeltlite/maps/MapsViewFrm.h"

namespace {

constexpr int kIcons = 500;

// A large plan full of inputs. The alarms are theirs, in turn.
struct FullMap : TestWorkspace {
  MapsViewFrm* window;

  explicit FullMap(int alarms) {
    QImage plan(4000, 3000, QImage::Format_RGB32);
    plan.fill(Qt::white);
    plan.save(dataFile(DataFolder::Images, "plan.bmp"));
    Transaction transaction(*database);
    SiteMaps maps(data);
    const int map = maps.store({.imageName = "plan.bmp"});
    // Rows of 30 icons, 20 apart: number 31 lands at x 20, y 20.
    for (int i = 0; i < kIcons; ++i)
      maps.add({iconKind(1), map, {1, i + 1, 0}, {i % 30 * 20, i / 30 * 20, kIconSize, kIconSize}});
    // The device numbers start again after 500, so ten thousand alarms give each icon twenty, and
    // ten alarms leave 490 icons without one.
    for (int i = 0; i < alarms; ++i)
      data.events.append({{"DROVANTEERNO", 1}, {"DEVNO", i % kIcons + 1}, {"DEVTYPE", 0}}, true);
    transaction.commit();
    window = show(new MapsViewFrm(*this));
  }
};

void markMap(benchmark::State& state, int alarms) {
  FullMap desk(alarms);
  for (auto _ : state) desk.window->MarkAlarmedDevices();
}
BENCHMARK_CAPTURE(markMap, WithTenThousandAlarms, 10'000)->Unit(benchmark::kMillisecond)->Iterations(200);
BENCHMARK_CAPTURE(markMap, WithTenAlarms, 10)->Unit(benchmark::kMillisecond)->Iterations(200);

void RefreshMap(benchmark::State& state) {
  FullMap desk(10);
  for (auto _ : state) emit desk.data.refresh.refresh(nullptr, 0, 0);
}
// The lower bound for work that has to load the plan: the file is read and decoded anew in each
// pass.
void ReadMapPictureBare(benchmark::State& state) {
  FullMap desk(0);
  for (auto _ : state) benchmark::DoNotOptimize(QImage(dataFile(DataFolder::Images, "plan.bmp")).width());
}
BENCHMARK(RefreshMap)->Unit(benchmark::kMillisecond)->Iterations(50);
BENCHMARK(ReadMapPictureBare)->Unit(benchmark::kMillisecond)->Iterations(10);

}  // namespace
