/*
 * Runs the registered benchmarks and then prints how many times as long the chosen ones took as
 * their counterparts. main sets up the environment and a Qt application, lets the library read its
 * options and hands it a Ratios reporter. This keeps the usual console output, collects one time
 * per benchmark name as the runs come in, and at the end goes through kRatios. A limit is printed
 * beside its ratio and has no effect on the exit status.
 */
#include <benchmark/benchmark.h>

#include <QApplication>
#include <cstdio>
#include <map>

#include "support/OwnHome.h"

namespace {

// What is compared, and how many times as long it may take; 0: no limit is set.
const struct {
  // Both names must equal the reported function name, which is the one set by Name(), or the
  // function and the captured case with a slash between them. Arguments and iteration counts don't
  // belong to it. A name that no run has reported drops its line silently.
  const char* work;
  const char* bare;
  double allowed;
} kRatios[] = {
    {"firstPageOfReport/OfAMillionInputs", "firstPageOfReport/OfAHundredInputs", 1.5},
    {"firstPageOfReport/OfAllUsers", "firstPageOfReport/OfAHundredUsers", 1.5},
    {"firstPageOfReport/OfAllInShort", "firstPageOfReport/OfAThousandInShort", 1.5},
    {"searchOfEvents/InSlices", "searchOfEvents/Bare", 2},
    {"firstRowsOfHistory/FiveMillion", "firstRowsOfHistory/Fifty", 2},
    {"firstRowsOfHistory/ManyOnFirebird", "firstRowsOfHistory/FiftyOnFirebird", 2},
    {"textInHistory/Searched", "textInHistory/Bare", 2},
    {"textInHistory/SearchedOnFirebird", "textInHistory/BareOnFirebird", 2},
    {"markMap/WithTenThousandAlarms", "markMap/WithTenAlarms", 0},
    {"RefreshMap", "ReadMapPictureBare", 0},
    {"QueueCommands", "QueueCommandsBare", 2},
    {"RowByKey", "RowByKeyBare", 2},
    {"AppendEvent", "AppendEventBare", 1.5},
    {"AppendEventOnAServer", "AppendEventOnAServerBare", 3},
    {"firstPage/OfAMillion", "firstPage/OfAThousand", 2},
    {"nextPage/OfAMillion", "nextPage/OfAThousand", 2},
    {"lastPage/OfAMillion", "lastPage/OfAThousand", 2},
    {"BackUpAMillion", "BackUpAMillionBare", 3},
    {"FullBackup", "FullBackupBare", 2},
    {"updateAMillionEvents/LogStays", "updateBare/LogStays", 2},
    {"updateAMillionEvents/LogAnew", "updateBare/LogAnew", 2},
    {"MigrateEvents", "MigrateEventsBare", 1.5},
    {"addMissingCards/OfALargeSystem", "addMissingCards/OfEightSmallOnes", 2},
    {"openLog/OfFiveMillion", "openLog/OfFifty", 2},
    {"CopyASystem", "InsertASystemBare", 5},
    {"ImportASystem", "InsertASystemBare", 5},
    // On a server whoever writes events has most of the time.
    {"CopyASystemOnAServer", "InsertASystemBareOnAServer", 8},
    {"ImportASystemOnAServer", "InsertASystemBareOnAServer", 8},
    {"CopyUsersOfManyPanels", "CopyUsersOfThreePanels", 2},
    {"UserEditorOfAllUsers", "UserEditorOfTen", 1.5},
    {"NextOfAllUsers", "NextOfTenUsers", 1.5},
    {"SaveOneOfAllUsers", "SaveOneOfTenUsers", 1.5},
    {"saveUsers/OfManyPanels", "saveUsers/OfThreePanels", 1.5},
    {"saveUsers/BehindTwoHundred", "saveUsers/TheFirst", 0},
    {"JournalOfAMillion", "JournalOfFifty", 2},
    {"FillAreaGroups", "BareAreaGroups", 0},
    {"ShowAreaGroup", "ShowArea", 0},
    {"showAlarms/AThousand", "showAlarms/One", 2},
    {"selectInputs/AMillion", "selectInputs/AThousandTimesAThousand", 2},
    {"EventsFromAFullSite", "EventsBare", 0},
    {"alarmOnALine/Of4", "roundOfALine/Of4", 1.5},
    {"alarmOnALine/Of16", "roundOfALine/Of16", 1.5},
    {"BytesToRecords", "BytesToRecordsBare", 0},
};

class Ratios : public benchmark::ConsoleReporter {
 public:
  void ReportRuns(const std::vector<Run>& runs) override {
    ConsoleReporter::ReportRuns(runs);
    // The time is that of one iteration in the benchmark's own unit, so a ratio is right only if
    // both of its benchmarks use the same Unit. Runs with errors are not kept.
    for (const Run& run : runs)
      if (!run.error_occurred) times_[run.run_name.function_name] = run.GetAdjustedRealTime();
  }

  void Finalize() override {
    // A pair is printed only if both halves have run, so a filtered run prints fewer lines. 30 ms
    // against 20 ms gives 1.50.
    for (const auto& [work, bare, allowed] : kRatios)
      if (times_.contains(work) && times_.contains(bare)) {
        std::printf("%-34s %5.2f times %s", work, times_[work] / times_[bare], bare);
        allowed > 0 ? std::printf(" (at most %.1f)\n", allowed) : std::printf("\n");
      }
  }

 private:
  std::map<std::string, double> times_;
};

}  // namespace

int main(int argc, char** argv) {
  static const OwnHome home;
  // Qt reads this when the application object is made, so it must be set before. No display is
  // needed then.
  qputenv("QT_QPA_PLATFORM", "offscreen");
  // Qt takes its own options out of the arguments first, and the benchmark library then looks at
  // the rest.
  const QApplication application(argc, argv);
  benchmark::Initialize(&argc, argv);
  Ratios ratios;
  benchmark::RunSpecifiedBenchmarks(&ratios);
}
