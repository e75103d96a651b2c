#include <QTime>

#include "zeltlite/editors/EditorEntry.h"

using namespace fields;

namespace {

constexpr int kNoTest = 0;
const QTime kMidnight(0, 0);

Condition isTested() {
  return isNot("FREQUENCY", {kNoTest, -1});
}

Condition hasNoStart() {
  return {"STARTTIME", [](const Shown& test) { return test.value("STARTTIME").isNull(); }};
}

// To a panel 0 means no test, whatever the frequency.
QString faultOfRunTime(const Row& test, TDataModule1&) {
  const bool isTested = test.integer("FREQUENCY") != kNoTest;
  return isTested && test.integer("RUNTIME") == 0 ? "Run Time must be entered, with 0 no battery is tested" : "";
}

}  // namespace

// A panel takes no record without a start time, even when it is to test nothing.
const EditorSpec TE_BatTstForm{
    .caption = "Battery Test",
    .help = 37,
    .recordType = RecordType::BatteryTest,
    .list = &TDrovaSrchlst,
    .report = "DoBatterytest_Report",
    .pages = {{"&Battery Test",
               {{"",
                 {lookup("FREQUENCY", "Frequency", "FREQUCY"),
                  hourMinute("STARTTIME", "Start Time")
                      .enabledWhen({isTested()})
                      .whenEmpty(kMidnight)
                      .computed(kMidnight, {!isTested(), hasNoStart()}),
                  number("RUNTIME", "Run Time", VFT_TIMESEC).enabledWhen({isTested()}).initially(0)}}}}},
    .checks = {notEmpty("STARTTIME", "Start Time must be entered"), {"RUNTIME", faultOfRunTime}},
};

extern const WindowSpec kBatteryTestEditor = editor("TE_BatTstForm", TE_BatTstForm);
