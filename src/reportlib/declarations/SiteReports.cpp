/*
 * Declares the reports on systems, panels and ports, and two exported functions that start the
 * panel and port reports under older names. Many settings are stored as numbers; small helpers
 * turn them into text or into a row of choices whose codes are list positions. For ports, one
 * condition on COMMSMODE decides between the serial fields and the TCP/IP ones.
 */
#include "base/Export.h"
#include "core/records/CommsModes.h"
#include "core/records/Panels.h"
#include "reportlib/Library.h"
#include "reportlib/declarations/RecordKeys.h"

using namespace report;

namespace {

// Of the last call. The start of the stored calendar stands for none.
Value lastCall(const QString& format) {
  // The test is strictly later, so a DIALTIME of exactly midnight on 30 December 1899 prints
  // nothing. The panel report calls this twice, once for the date and once for the time.
  return formatted("DIALTIME", format).when({{"DIALTIME"}, [](const Record& panel) {
                                               return panel.value("DIALTIME").toDateTime() >
                                                      QDate(1899, 12, 30).startOfDay();
                                             }});
}

Value commsPort() {
  return computed({"COMMSPORT"}, [](const Record& record) { return QString::number(comNumber(record.row)); })
      .when(hasValue("COMMSPORT"));
}

Section setbaudrate() {
  Codes rates;
  // BAUDRATE holds a position in kBaudRates, not a rate: the first one gets code 0, the next 1.
  // Reordering that list would change what stored rows print.
  for (const int rate : kBaudRates) rates.emplace_back(int(rates.size()), QString::number(rate));
  return oneOf("Baud Rate", "BAUDRATE", rates);
}

// Code n is the nth name counted from 0, so in {"None", "Direct", "Via Modem"} a stored 2 is "Via
// Modem". A new name has to go at the end, or it shifts those behind it.
Codes lamps(const QStringList& names) {
  Codes codes;
  for (const QString& name : names) codes.emplace_back(int(codes.size()), name);
  return codes;
}

// Stands above the spec that uses it, since constants of one file are initialised in the order in
// which they are defined.
const Condition kIsNetworkPort = is("COMMSMODE", int(CommsMode::Udp));

}  // namespace

// clang-format off
extern const ReportSpec TSystemRpt{
    .entry = "DoSystem_Report", .runner = "System_Report", .title = "System Report", .batch = {5, "System"},
    .table = "ALRMSYS",
    .layout = {.heading = "System Details", .paper = Paper::Letter, .record = {
        block({{"System Number", "SYSTEMNO"}, item("Description", "DESCRIPTION").span(2),
               {"Ignore Events", "IGNOREEVENTS"}, {"Poll Rate", "POLLRATE"}, {"Poll Timeout", "DIRECTPOLLTIMEOUT"}}, 2),
        rule()}}};

// A panel of any model other than V8 prints "V10" as its type.
extern const ReportSpec TSuDrova_Rpt{
    .entry = "DoSuDrovanteer_Report", .runner = "Sudrovanteer_report", .trace = "doSudrovanteer_report",
    .caption = "Drovanteer Report", .asks = kAsksPanel, .title = "Drovanteer Report", .batch = {6, "Drovanteer"},
    .table = "DROVA",
    .layout = {.heading = "Drovanteer Details", .record = {
        block(panelKey() + Items{
            {"Type", either(Models::V8, fixed("V8"), fixed("V10"))}, item("Description", "DESCRIPTION").span(3),
            item("Location", "LOCATION").span(3), item("Phone No:", "PHONENO").span(3),
            {"Route", "ROUTE"}, {"Port", "PORT"}, {"Address", "ADDRESS"}}),
        oneOf("Mode", "MODE", lamps({"None", "Direct", "Multi-Ring", "Call Back", "UDP/IP", "USB"}), 6),
        block({{"Connect Date", lastCall("dd/MM/yyyy")}, {"Time", lastCall("HH:mm:ss")}}),
        rule()}}};

extern const ReportSpec TSuPortsRptFrm{
    .entry = "DoSuPorts_Report", .runner = "Suports_report", .caption = "Ports Report", .asks = kAsksRange,
    .title = "Port Report", .batch = {7, "Ports"}, .table = "PORTS",
    .layout = {.heading = "Port Details", .paper = Paper::Letter, .record = {
        block({{"System No", "SYSTEMNO"}, {"Port No", "DEVICENO"}, {"Comms Port", commsPort(), !kIsNetworkPort},
               item("Description", "DESCRIPTION").span(3)}),
        setbaudrate().when(!kIsNetworkPort),
        oneOf("Comms Mode", "COMMSMODE", lamps({"None", "Direct", "Via Modem", "Card Programmer", "UDP/IP", "USB"}), 4),
        together({subheading("TCP/IP"), block({{"IP Address", "IP_ADDRESS"}, {"IP Port", "IP_PORT"}}, 1)})
            .when(kIsNetworkPort),
        rule()}}};
// clang-format on

// Older names of the same reports.
MORVA_EXPORT void DoDrovanteer_Report(int SystemNo) {
  // Only the system is given; the other members of the run keep their defaults.
  startReport(TSuDrova_Rpt, {.system = SystemNo});
}

MORVA_EXPORT void DoPorts_Report(int SystemNo) {
  startReport(TSuPortsRptFrm, {.system = SystemNo});
}
