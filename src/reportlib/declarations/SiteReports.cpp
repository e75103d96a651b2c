#include "core/records/Panels.h"
#include "reportlib/declarations/RecordKeys.h"

using namespace report;

namespace {

enum Cycle { Once, Hourly, FourHourly, Daily, Weekly };

// The start of the stored calendar stands for no planned call.
Value plannedCall(const QList<int>& cycles, const QString& format) {
  return formatted("DIALTIME", format).when({{"DIALTIME", "CYCLE"}, [cycles](const Record& record) {
                                               return cycles.contains(record.integer("CYCLE")) &&
                                                      record.value("DIALTIME").toDateTime() >
                                                          QDate(1899, 12, 30).startOfDay();
                                             }});
}

Section panelAndItsLine() {
  return block(panelKey() + Items{{"Type", either(Models::V8, fixed("V8"), fixed("V10"))},
                                  item("Description", "DESCRIPTION").span(3),
                                  item("Location", "LOCATION").span(3),
                                  item("Phone No:", "PHONENO").span(3),
                                  {"Route", "ROUTE"},
                                  {"Port", "PORT"},
                                  {"Address", "ADDRESS"}});
}

Section connectTime() {
  return block({{"Connect Date", plannedCall({Once, Weekly}, "dd/MM/yyyy")},
                {"Time", plannedCall({Once, Hourly, FourHourly, Daily, Weekly}, "HH:mm:ss")},
                {"Duration", "CONNECTTIME"}});
}

Value commsPort() {
  return computed({"COMMSPORT"}, [](const Record& record) { return QString::number(comNumber(record.row)); })
      .when(hasValue("COMMSPORT"));
}

Section setbaudrate() {
  Codes rates;
  for (const int rate : kBaudRates) rates.emplace_back(int(rates.size()), QString::number(rate));
  return oneOf("Baud Rate", "BAUDRATE", rates);
}

constexpr int kNetworkPort = 4;

}  // namespace

// clang-format off
extern const ReportSpec TSystemRpt{
    .entry = "DoSystem_Report", .runner = "System_Report", .title = "System Report", .batch = {5, "System"},
    .table = "ALRMSYS",
    .layout = {.heading = "System Details", .paper = Paper::Letter, .record = {
        block({{"System Number", "SYSTEMNO"}, item("Description", "DESCRIPTION").span(2),
               {"Ignore Events", "IGNOREEVENTS"}, {"Poll Rate", "POLLRATE"},
               {"Direct Poll Time Out", "DIRECTPOLLTIMEOUT"}, {"Modem Poll Time Out", "MODEMPOLLTIMEOUT"}}, 2),
        rule()}}};

extern const ReportSpec TDrova_Rpt{
    .entry = "DoDrovanteer_Report", .runner = "drovanteer_report", .caption = "Drovanteer Report", .asks = kAsksPanel,
    .title = "Drovanteer Report", .batch = {6, "Drovanteer"}, .table = "DROVA",
    .layout = {.heading = "Drovanteer Details", .generatedBy = false, .record = {
        panelAndItsLine(),
        block({{"PABX Number", fixed({})}}),  // no longer stored
        oneOf("Mode", "MODE", {{0, "None"}, {1, "Direct"}, {2, "Dial"}, {3, "Call Back"}}),
        oneOf("Cycle", "CYCLE",
              {{Once, "Once"}, {Hourly, "Hourly"}, {FourHourly, "4 Hourly"}, {Daily, "Daily"}, {Weekly, "Weekly"}}),
        connectTime(),
        rule()}}};

extern const ReportSpec TSuDrova_Rpt{
    .entry = "DoSuDrovanteer_Report", .runner = "Sudrovanteer_report", .trace = "doSudrovanteer_report",
    .caption = "Drovanteer Report", .asks = kAsksPanel, .title = "Drovanteer Report", .table = "DROVA",
    .layout = {.heading = "Drovanteer Details", .record = {
        panelAndItsLine(),
        oneOf("Mode", "MODE", {{0, "None"}, {2, "Dial"}, {4, "TCP"}, {1, "Direct"}, {3, "Call Back"}}),
        connectTime(),
        rule()}}};

extern const ReportSpec TPortsRptFrm{
    .entry = "DoPorts_Report", .runner = "ports_report", .caption = "Ports Report", .asks = kAsksRange,
    .title = "Port Report", .batch = {7, "Ports"}, .table = "PORTS",
    .layout = {.heading = "Port Details", .paper = Paper::Letter, .record = {
        block({{"System No", "SYSTEMNO"}, {"Port No", "DEVICENO"}, {"Comms Port", commsPort()},
               item("Machine Name", "MACHINENAME").span(3), item("Description", "DESCRIPTION").span(3)}),
        setbaudrate(),
        oneOf("Comms Mode", "COMMSMODE", {{0, "None"}, {1, "Direct"}, {2, "Via Modem"}, {3, "Card Programmer"}}, 4),
        rule()}}};

extern const ReportSpec TSuPortsRptFrm{
    .entry = "DoSuPorts_Report", .runner = "Suports_report", .caption = "Ports Report", .asks = kAsksRange,
    .title = "Port Report", .table = "PORTS",
    .layout = {.heading = "Port Details", .paper = Paper::Letter, .record = {
        block({{"System No", "SYSTEMNO"}, {"Port No", "DEVICENO"},
               {"Comms Port", commsPort(), !is("COMMSMODE", kNetworkPort)},
               item("Description", "DESCRIPTION").span(3)}),
        setbaudrate().when(!is("COMMSMODE", kNetworkPort)),
        oneOf("Comms Mode", "COMMSMODE",
              {{0, "None"}, {1, "Direct"}, {2, "Via Modem"}, {3, "Card Programmer"}, {kNetworkPort, "TCP"}}, 4),
        together({subheading("TCP/IP"), block({{"IP Address", "IP_ADDRESS"}, {"IP Port", "IP_PORT"}}, 1)})
            .when(is("COMMSMODE", kNetworkPort)),
        rule()}}};
// clang-format on
