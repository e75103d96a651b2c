/*
 * Declares four reports on panel links, each a constant that names its table, its dialog questions
 * and the layout of one record. No row is read here: the helpers from RecordKeys.h and the report
 * namespace describe which fields to fetch and how to print them. A grid pairs a list of column
 * captions with rows of as many values, so the two counts have to change together.
 */
#include "reportlib/declarations/RecordKeys.h"

using namespace report;

namespace {

// Captions count from 0 but fields from 1: "Panel 0" reads COMMONAREALINK1 and "Panel 15" reads
// COMMONAREALINK16. The 16 bits of each row fill the columns numbers(1, 16) of the grid that takes
// them.
QList<GridRow> commonAreaLinks() {
  QList<GridRow> rows;
  for (int panel = 0; panel < 16; ++panel)
    rows += GridRow{QString("Panel %1").arg(panel), bitsOf(QString("COMMONAREALINK%1").arg(panel + 1), 16)};
  return rows;
}

}  // namespace

// clang-format off
extern const ReportSpec TPanelLink_Rpt{
    .entry = "DoPanelLink_Report", .runner = "panellink_report", .caption = "Panel Link Report", .asks = kAsksPanel,
    .title = "Panel Link Report", .batch = {37, "Panel Link"}, .table = "PANELLNK",
    .layout = {.heading = "Panel Link Details", .record = {
        block(panelKey() + Items{item("Common Area", "COMMONAREA").onNewRow(), {"Link Address", "LINKADDRESS"}}),
        subheading("Options"),
        namedBits("OPTIONS", {{0, "Redirect Printer"}, {1, "Use Port B For Computer"}, {2, "Enable System Flags"}}),
        grid(numbers(0, 15), {{"Report Priorities", fieldsOf("RPTPRIORITY%1", 1, 16)},
                              {"Mapped Panels Linked", bitsOf("MAPPEDPNLLNK", 16)}}),
        subheading("Common Area Links"),
        grid(numbers(1, 16), commonAreaLinks(), "Area"),
        rule()}}};

extern const ReportSpec TPLEventMap_Rpt{
    .entry = "DoPLEventMap_Report", .runner = "pleventmap_report", .caption = "Panel Link Event Map Report",
    .asks = kAsksPanelAndRange, .title = "Panel Link Event Map Report", .batch = {38, "Panel Link - Event Map"},
    .table = "EVENTMAP",
    .layout = {.heading = "Panel Link Event Map", .record = {
        block(panelKey("Sys No") + Items{
            {"Record Number", "DEVICENO"}, item("Description", "EM_DESCRIPTION").span(3), {"Panel", "EM_ADDRESS"},
            {"Type", coded("EM_TYPE", {{0, "None"}, {1, "Access"}, {2, "Secure"}, {3, "Alarm"}, {4, "Relay"}})},
            {"Area/Relay", "EM_AREA"}, {"Event Flag", "EM_EVENTFLAG"}}),
        rule()}}};

// RASLEDS gives just the numbers; the description comes from the RAS row with the same system,
// panel and DEVICENO. Under LED 5 the grid prints PANEL5 and, below it, AREA5.
extern const ReportSpec TPLRasLed_Rpt{
    .entry = "DoPLRasLeds_Report", .runner = "plrasleds_report", .caption = "Panel Link RAS LEDS Report",
    .asks = kAsksPanelAndRange, .title = "Panel Link RAS LEDS Report", .batch = {39, "Panel Link - RAS LED"},
    .table = "RASLEDS",
    .layout = {.heading = "Panel Link RAS LEDS", .record = {
        block(panelKey("Sys No") + Items{{"Arming Station No.", "DEVICENO"},
                                         item("Description", nameOf("RAS", "DEVICENO")).span(3)}),
        grid(numbers(1, 16), {{"Panel", fieldsOf("PANEL%1", 1, 16)}, {"Area", fieldsOf("AREA%1", 1, 16)}}, "LED"),
        rule()}}};

// The last three numbers are printed with their names, as in "17 : Main Entrance", so panelKey()
// doesn't fit here. The names lie in other tables: DROVA by system and panel, RELAYMAP by DEVICENO
// as well, EVNTDSC by EVENTNO.
extern const ReportSpec TPLRelayMap_Rpt{
    .entry = "DoPLRelayMap_Report", .runner = "plrelaymap_report", .caption = "Panel Link Relay Map Report",
    .asks = kAsksPanelAndRange, .title = "Panel Link Relay Map Report", .batch = {40, "Panel Link - Relay Map"},
    .table = "PLRLYMAP",
    .layout = {.heading = "Panel Link Relay Map", .record = {
        block({{"Sys No", "SYSTEMNO"}, {"Drova No", numbered("DROVANTEERNO", ofPanel("DROVA").value("DESCRIPTION"))},
               {"Relay Number", numbered("DEVICENO", nameOf("RELAYMAP", "DEVICENO"))},
               {"Event Number", numbered("EVENTNO", nameOf("EVNTDSC", "EVENTNO"))}}, 1),
        rule()}}};
// clang-format on
