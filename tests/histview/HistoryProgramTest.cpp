/*
 * Runs the histview program itself on a database with events of two inputs, prints from its window
 * by keyboard and checks that the paper holds the events of the requested input alone.
 */
#include <gmock/gmock.h>

#include "reports/Tools.h"
#include "tools/ToolTest.h"

namespace {

using HistoryProgram = ToolTest;

TEST_F(HistoryProgram, FindsAndPrintsTheEventsOfAnInput) {
  const TestPrinters printers;
  for (const auto& [input, text] : {std::pair(12, "Gate forced"), {13, "Hatch opened"}})
    database->insert("ALARM", {{"SYSTEMNO", 1},
                               {"ALARMNUMBER", -input},
                               {"ALARMDATE", QDateTime::currentDateTime()},
                               {"ALARMDETAILS", text},
                               {"DEVTYPE", 0},
                               {"DROVANTEERNO", 2},
                               {"DEVNO", input}});
  program.start("histview", QStringList{kSingleUserAlias} + QString("1 1757 false 0 0 0 2 12").split(' '));
  // The condition acts as well as checks: on each poll it dismisses a warning or presses Alt+P
  // again, until a print job exists. A single key press could come before the search has found
  // anything.
  ASSERT_TRUE(comesTrue([&] {
    if (hasKeyboard("Warning")) press("Warning", "Return");  // it was asked before it had found anything
    if (hasKeyboard("History Custom Form")) RunCaptured("xdotool", {"key", "alt+p"});
    return !printers.jobs().isEmpty();
  }));
  EXPECT_THAT(printers.paper().toStdString(),
              AllOf(testing::HasSubstr("Gate forced"), Not(testing::HasSubstr("Hatch"))));
}

}  // namespace
