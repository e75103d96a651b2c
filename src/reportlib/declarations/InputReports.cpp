#include "reportlib/ReportSpec.h"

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
            {0, "Camara Event"}, {1, "Event 2 Secure Alarm"}, {2, "Event 3 Secure Alarm"}, {3, "Event 4 Secure Alarm"},
            {4, "Event 5 Secure Alarm"}, {5, "Event 6 Access Alarm"}, {6, "Event 7 Access Alarm"},
            {7, "Event 8 24 Hr Alarm"}, {8, "Event 9 Secure Alarm"}, {9, "Event 10 Secure Alarm"},
            {10, "Event 11 Secure Alarm"}, {11, "Select Event Act on Unseal"}, {12, "Event 13 Access Alarm"},
            {13, "Console Warning"}, {14, "Siren Event"}, {15, "Make all Events 24 Hrs"}}),
        block({{"Print input when UnSealed", TQRLed("PRINTINPUTWHENUNSEALED")}}),
        block({{"2nd Evnt Flg for Unseal", TQRBitLed("SECONDEVENTFLAGS", 4).when(Models::Newest)},
               {"2nd Evnt Flg for Isolate", TQRBitLed("SECONDEVENTFLAGS", 5).when(Models::Newest)},
               {"2nd Evnt Flg for Alarm", TQRBitLed("SECONDEVENTFLAGS", 6).when(Models::Newest)}})
            .when(Models::Drovanteer10),
        rule()}}};
// clang-format on
