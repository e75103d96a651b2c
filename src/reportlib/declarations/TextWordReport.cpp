#include "reportlib/ReportSpec.h"

using namespace report;

// clang-format off
extern const ReportSpec TTextWordRpt{
    .entry = "DoTextWords_Report", .runner = "textwords_report", .caption = "Text Words Report",
    .asks = kAsksPanelAndRange, .title = "Text Word Report", .batch = {31, "Text Words"}, .table = "TXTWRD",
    .layout = {.heading = "Text Word Details", .record = {
        lines({{"Sys No", "SYSTEMNO"}, {"Drova No", "DROVANTEERNO"}, {"Word No.", "DEVICENO"},
               item("Text", "DESCRIPTION").width(4)})}}};
// clang-format on
