/*
 * Declares three reports on a panel's inputs: full details, a one-line summary and the input
 * shunts. There is no procedure here, only data: each declaration joins the names it is started
 * by, the table it reads and the layout of one record. Values that are stored as codes are shown
 * through named lists, and flag fields are spread out into labelled bits. Conditions on the panel
 * model or on another field decide what is shown, and they add up when nested: a second event flag
 * needs both its own model condition and that of the block around it.
 */
#include "reportlib/declarations/RecordKeys.h"
#include "reportlib/declarations/UserParts.h"

using namespace report;

// clang-format off
extern const ReportSpec TInputRptFrm{
    .entry = "DoInputs_Report", .runner = "inputs_report", .caption = "Input Report", .asks = kAsksPanelAndRange,
    .title = "Input Report", .batch = {24, "Inputs"}, .table = "INPUTS",
    .layout = {.heading = "Input Details", .margin = 12.7, .printedOn = "Printed on ", .record = {
        block({{"System No.", "SYSTEMNO"}, {"Drova No.", "DROVANTEERNO"}, {"Input No. ", "DEVICENO"},
               item("Name.", "DESCRIPTION").span(3),
               item("Help File.", "HELPFNAME").span(3),
               item("Type", listed("TYPEDESC", "INTYPDES")).span(3)}),
        areaSet("AREA"),
        block({{"Alarm Grp", "ALARMGROUP"}, {"Prog Event", "PROGEVENT"},
               {"2nd Prog Event", "SECONDPROGEVENT", Models::Newest},
               item("Contact ID", listed("CONTACTID", "CONTACT")).span(3),
               item("Test Type", listed("TESTTYPE", "TESTTYP")).span(2),
               {"Test Input Within No. of Days", "TESTEDWITHINDAYS", Models::Drovanteer10}}),
        namedBits("EVENTS", {
            {0, "Camera Event"}, {1, "Event 2 Secure Alarm"}, {2, "Event 3 Secure Alarm"}, {3, "Event 4 Secure Alarm"},
            {4, "Event 5 Secure Alarm"}, {5, "Event 6 Access Alarm"}, {6, "Event 7 Access Alarm"},
            {7, "Event 8 24 Hr Alarm"}, {8, "Event 9 Secure Alarm"}, {9, "Event 10 Secure Alarm"},
            {10, "Event 11 Secure Alarm"}, {11, "Select Event Act on Unseal"}, {12, "Event 13 Access Alarm"},
            {13, "Console Warning"}, {14, "Siren Event"}, {15, "Make all Events 24 Hrs"}}),
        block({{"Print Input When Unsealed", TQRLed("PRINTINPUTWHENUNSEALED")}}),
        block({{"2nd Event Flag for Unseal", TQRBitLed("SECONDEVENTFLAGS", 4).when(Models::Newest)},
               {"2nd Event Flag for Isolate", TQRBitLed("SECONDEVENTFLAGS", 5).when(Models::Newest)},
               {"2nd Event Flag for Alarm", TQRBitLed("SECONDEVENTFLAGS", 6).when(Models::Newest)}})
            .when(Models::Drovanteer10),
        rule()}}};

extern const ReportSpec TInputSumRpt{
    .entry = "DoInputSummary_Report", .runner = "inputsummary_report", .caption = "Input Summary Report",
    .asks = kAsksPanelAndRange, .title = "Input Summary Report", .batch = {41, "Input Summary"}, .table = "INPUTS",
    .layout = {.heading = "Input Summary Report", .paper = Paper::Letter, .margin = 12.7, .printedOn = "Printed on ",
               .title = {block({{"System No:", systemOfRun()}})}, .record = {
        lines({item("Drova #", "DROVANTEERNO").width(16), item("Input #", "DEVICENO").width(15),
               item("Description", "DESCRIPTION").width(56), item("Type", listed("TYPEDESC", "INTYPDES")).width(47),
               item("Area", either(Models::V8, numberedLamps("AREA", 16),
                                   Value("AREAV10").when(is("AREAGROUPTYPE", 0)))).width(33),
               item("Area Group", "AREAV10").when(Models::Drovanteer10).when(!is("AREAGROUPTYPE", 0)).width(23)})}}};

// The rows come from INPTSHNT, so the number in the heading is that of the shunt, while the input
// it acts on is the separate field INPUTNOTOSHUNT. In SHUNTFLAGS the number of each pair belongs
// to its label: moving a line is harmless, but renumbering it would put the label on another flag.
extern const ReportSpec TInputShuntRpt{
    .entry = "DoInputShunt_Report", .runner = "inputshunt_report", .caption = "Shunt Inputs Report",
    .asks = kAsksPanelAndRange, .title = "Input Shunt Report", .batch = {25, "Input Shunts"}, .table = "INPTSHNT",
    .layout = {.heading = "Input Shunt Details", .legend = true, .record = {
        deviceHead("Input Shunt No"),
        block({{"Input No. to Shunt", "INPUTNOTOSHUNT"}, {"Shunt Warning Time", "SHUNTWARNINGTIME"},
               {"Relay Number", "RELAYNO"}, {"Shunt Event Number", "SHUNTEVENTNO"}, {"Shunt Time", "SHUNTTIME"},
               {"Shunt Warning Number", "SHUNTWARNINGNO"}, {"RAS Door No", "RASDOORNO"}}),
        namedBits("SHUNTFLAGS", {
            {0, "Door Open Command"}, {1, "Door Shunt In Access"}, {2, "Door Shunt in Secure"},
            {3, "Cancel Door Event"}, {4, "Input Holds Event"}, {5, "Entry/Exit Shunting"},
            {6, "Report Door open/Close"}}),
        rule()}}};
// clang-format on
