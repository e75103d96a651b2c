#include <benchmark/benchmark.h>

#include <QCoreApplication>

#include "support/OwnHome.h"

int main(int argc, char** argv) {
  static const OwnHome home;
  const QCoreApplication application(argc, argv);
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();
}
