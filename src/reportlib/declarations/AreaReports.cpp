#include "reportlib/ReportSpec.h"

using namespace report;

namespace {

// The panel link has a bit for each of the first 32 areas.
Condition isGlobalArea() {
  const Related link{"PANELLNK", {"SYSTEMNO", "DROVANTEERNO"}};
  Condition global({"DEVICENO"}, [link](const Record& record) {
    const int area = record.integer("DEVICENO");
    return area >= 1 && area <= 32 && record.with(link.of(record)).bit("GLOBALAREAS", area - 1);
  });
  global.fields += link.needing(uses({"GLOBALAREAS"}));
  return global;
}

}  // namespace

// clang-format off
extern const ReportSpec TArea_Rpt{
    .entry = "DoAreas_Report", .runner = "areas_report", .caption = "Area Report", .asks = kAsksPanelAndRange,
    .title = "Area Report", .batch = {10, "Areas"}, .table = "AREA",
    .layout = {.heading = "Area Details", .record = {
        block({{"System No:", "SYSTEMNO"}, {"Drova No", "DROVANTEERNO"}, {"Area No", "DEVICENO"},
               item("Name", "DESCRIPTION").span(3),
               {"Entry Time", "ENTRYTIME"}, {"Exit Time", "EXITTIME"}, {"Siren Event", "SIRENEVENTFLAG"},
               {"Access Event", "ACCESSEVENTFLAG"}, {"Unsealed Event", "UNSEALEDEVENTFLAG"},
               {"Isolate Event Flag", "ISOLATEEVENTNO"}, {"Secure Alarm", "SECUREALARMEVENTFLAG"},
               {"Access Alarm", "ACCESSALARMEVENTFLAG"}, {"Entry Timer Event", "ENTRYTIMEREVENTFLAG"},
               {"Exit Timer Event", "EXITTIMEREVENFLAG"}, {"Local Alarm Event", "LOCALALARMEVENTFLAG"},
               {"Warning Timer Event", "WARNINGTIMEREVENTFLAG"}, {"Camara Event", "CAMERAEVENTFLAG"},
               {"Pre Alarm Timer :", "PREALARMTIMEREVENTFLAG"}, {"Out of Hours TZ", "OUTOFHOURSTZ"},
               {"Disarm Time", "TIMERACCESSTIME"}, {"Handover Area", "HANDOVERAREA"},
               {"Global Area", lit(isGlobalArea())}}),
        rule()}}};
// clang-format on
