/*
 * Declares the reports on a panel's dialler, mobile data, IP settings, communication devices and
 * communication paths. Both reports on the COMMS table begin with the same dialler section and
 * then switch to another record of the panel, MOBDAT or IPCFG, for the rest. Small helpers build
 * repeated groups of fields from a prefix or suffix, and others turn stored codes into words, with
 * "Unknown" for a code that has none. PINs, passwords, the pass phrase and the encryption key go
 * through masked(), and a new field of that kind belongs there too.
 */
#include "reportlib/declarations/RecordKeys.h"

using namespace report;

namespace {

// Tells two kinds of empty text apart. A field that holds nothing stays blank, while a field that
// holds a code the list has no text for prints "Unknown".
Value listedOrUnknown(const QString& field, const QString& list) {
  const Value text = listed(field, list);
  // Capturing by value copies field as well, although it is a reference parameter; the lambda is
  // run after the caller's string may be gone. The field list of the inner value is enough,
  // because isNothing asks about the same field.
  return {text.fields, [=](const Record& record) {
            const Shown shown = text.show(record);
            return shown.text.isEmpty() && !record.isNothing(field) ? Shown{.text = "Unknown"} : shown;
          }};
}

// The board and the expanders number their ports each in its own way.
Value interfaceOfPath() {
  // Looks up in two steps: LOCATION picks a list of ports and LOCATIONSLOT an entry of it. Both
  // fields are declared because the lambda reads both. Without a value in LOCATIONSLOT the lookup
  // is not shown at all.
  return computed({"LOCATION", "LOCATIONSLOT"},
                  [](const Record& record) {
                    // The position in a list is the slot number, so entries must not be reordered.
                    // Slot 3 is "Modem" on the board but "WiFi" on an expander.
                    const QStringList board{"None", "RS232 - STU", "Ethernet", "Modem", "USB"};
                    const QStringList expander{"None", "RS232", "Ethernet", "WiFi", "GSM SIM 1", "GSM SIM 2"};
                    // Indexed by LOCATION: 0 has no ports, 1 is the board, and 2 to 4 are the
                    // expanders. The last one gets just the first four names, so slot 3 there is
                    // "WiFi" and slot 4 is already "Unknown".
                    const QList<QStringList> ports{{}, board, expander, expander, expander.first(4)};
                    // QList::value() never fails on an index outside the list. Location 9 yields
                    // an empty list, and any slot of an empty list yields "Unknown".
                    return ports.value(record.integer("LOCATION")).value(record.integer("LOCATIONSLOT"), "Unknown");
                  })
      .when(hasValue("LOCATIONSLOT"));
}

// clang-format off
Section dialler() {
  // Shared by TComms_Rpt and TSuComms_Rpt, so a change here shows in both. It prints the panel key
  // itself, and the callers add none. "Dial Acc." takes each column from a field of its own,
  // DIALACC1 to DIALACC16, whereas "Area O/C" spreads the bits of the one field AREA over its
  // columns. COMMSFLAGS has no caption for bits 9 and 10; since each caption carries its bit
  // number, the gap shifts nothing.
  return together({
      block(panelKey() + Items{
          {"PABX Phone No", "PABXPHONE"}, {"Service Ph. No.", "SERVICEPHONE"}, {"First Ph. No.", "FIRSTPHONE"},
          {"Callback Ph. No.", "CALLBACKPHONE"}, {"Second Ph. No.", "SECONDPHONE"},
          {"Computer Ph. No.", "COMPUTERPHONE"}, {"System", "SYSTEM"}, {"Network", "NETWORK"},
          {"Computer", "COMPUTER"}, {"STU", "STU"}}, 2),
      grid(numbers(1, 16), {{"Dial Acc.", fieldsOf("DIALACC%1", 1, 16)}}),
      block({item("Test Call", listed("TESTCALL", "COMSTST")).span(2),
             {"Time", formatted("TESTCALLTIME", "hh:mm:ss AP")}, {"Encryption Key", masked("ENCRYPTIONKEY")},
             {"No. Rings", "NORINGS"}, {"No. Calls", "NOCALLS"}, {"Buffer Size", "BUFFERSIZE"},
             item("Format", listed("FORMAT", "COMSFMT")).span(2)}, 2),
      grid(numbers(1, 16), {{"Area O/C", bitsOf("AREA", 16)}}),
      namedBits("COMMSFLAGS", {
          {0, "Multi Break Alarms"}, {1, "Multi Break Rest."}, {2, "Terminate Direct Line"}, {3, "Network Command"},
          {4, "Comp. Via Modem"}, {5, "Common Open/Close"}, {6, "Tone Dialing"}, {7, "Disable Isolate Trigger Dialer"},
          {8, "Defeat Answering Machine"}, {11, "Line Fault Monitoring"}, {12, "Dial Comp. Alarms Instant."},
          {13, "Dial Comp. Access Instant."}, {14, "Dial Events via Comp. Port"}, {15, "Dial Events via Modem"}})});
}

// An empty prefix gives IP, GATEWAY_IP and NETMASK_IP; "WIFI_" gives WIFI_IP and so on. It returns
// items rather than a section so that a caller can join them to others in one block, as the WiFi
// part does with the network name.
Items addresses(const QString& prefix) {
  return {{"IP Address:", ipAddress(prefix + "IP")}, {"Gateway IP:", ipAddress(prefix + "GATEWAY_IP")},
          {"Subnet Mask:", ipAddress(prefix + "NETMASK_IP")}};
}

// The suffix goes at the very end of each field name: "2" gives SIM_PIN2 and SIM_APN_USERNAME2.
// The captions are the same for both cards, so the paragraph with the name is what tells them
// apart.
Section sim(const Label& name, const QString& suffix) {
  return together({paragraph(name),
                   block({{"SIM PIN:", masked("SIM_PIN" + suffix)}, {"SIM APN:", "SIM_APN" + suffix},
                          {"APN Username:", "SIM_APN_USERNAME" + suffix},
                          {"APN Password:", masked("SIM_APN_PASSWORD" + suffix)}}, 1)});
}
// clang-format on

constexpr int kMobileDataModule = 4;

}  // namespace

// clang-format off
extern const ReportSpec TComms_Rpt{
    .entry = "DoCommunications_Report", .runner = "communications_report", .caption = "Communications Report",
    .asks = kAsksPanel, .title = "Comms\\Mobile Data Report", .table = "COMMS",
    .layout = {.heading = "Communications & Mobile Data Details", .legend = true, .generatedBy = false, .record = {
        dialler(),
        from(ofPanel("MOBDAT"), {
            block({{"Session ID", "SESSIONID"}, {"Radio ID", "RADIOID"}, {"System Acc.", "SYSTEMACC"},
                   {"Report Loss", "REPORTLOSS"}}, 2),
            grid(numbers(1, 16), {{"Accounts", fieldsOf("ACCOUNTS%1", 1, 16)}}),
            subheading("Radio Options"),
            block({{"Enable Radio", TQRLed("ENABLERADIO")}, {"Use Computer Events", TQRLed("USECOMPEVENTS")}}),
            subheading("Panel Link Radio"),
            block({{"Report via Local Radio", lit(hasValue("PANELLINKRADIO") && is("PANELLINKRADIO", 0))},
                   {"Report via Panel Link Radio", lit(!is("PANELLINKRADIO", 0))}})}),
        rule()}}};

// Fields inside from() belong to the panel's IPCFG record and those outside it to COMMS. Moving an
// item across that border changes the table it is read from, even if the field name stays the
// same.
extern const ReportSpec TSuComms_Rpt{
    .entry = "DoSuCommunications_Report", .runner = "Sucommunications_report", .trace = "doSucommunications_report",
    .prefix = "Communications_Report: ", .caption = "Communications Report", .asks = kAsksPanel,
    .title = "Communications Report", .batch = {14, "Communications"}, .table = "COMMS",
    .layout = {.heading = "Communications Details", .legend = true, .record = {
        dialler(),
        subheading("IP Configuration"),
        from(ofPanel("IPCFG"), {
            block({{"Drovanteer", ipAddress("DROVANTEER_IP")}, {"Mgmt SW", ipAddress("MGR_SW1_IP")},
                   {"Gateway", ipAddress("GATEWAY_IP")}, {"CID CS1", ipAddress("CID_CS1_IP")},
                   {"CID CS2", ipAddress("CID_CS2_IP")}, {"CID-CS3", ipAddress("CID_CS3_IP")}, {"Netmask", "NETMASK"},
                   {"Port", "PORTNUMBER"}, {"Ethernet TimeOut", "ETHERNET_TIMEOUT"},
                   {"Event Reply TimeOut", "EVENT_REPLY_TIMEOUT"}, {"Link Fail", "LINK_FAIL"},
                   {"Heartbeat Fail", "HEARTBEAT_FAIL"}, {"Hardware Fail", "HARDWARE_FAIL"},
                   {"CID Site Fail", "CID_SITE_FAIL"}}, 2)}),
        rule()}}};

// DEVICENO doubles as the place of the device: 1 is the board, 2 to 4 are expanders 1 to 3, and
// other numbers print "None". BAUDRATE holds a code and not a speed, so 5 prints "9600".
// kMobileDataModule serves both the name of expander type 4 and the condition of the GSM part,
// which keeps the two in step. That part also needs one of the newest models.
extern const ReportSpec TCommDevices_Rpt{
    .entry = "DoCommDevices_Report", .runner = "CommDevices_Report", .trace = "DoCommDevices_Report",
    .caption = "Comm Devices Report", .asks = kAsksPanel, .title = "Drovanteer Report", .table = "COMMDEVICE",
    .layout = {.heading = "Communication Devices Details", .record = {
        block(panelKey(), 2),
        block({{"Description:", "DESCRIPTION"},
               {"Location:", joined({coded("DEVICENO", {{1, "On Board"}, {2, "Expander 1"}, {3, "Expander 2"},
                                                        {4, "Expander 3"}}, "None"), "BOARDDESCRIPTION"}, "  ")},
               {"Expander type:", coded("EXPANDERTYPE", {
                   {0, "None"}, {1, "QM4468 RS232"}, {2, "QM4475 RS232 & Ethernet"},
                   {3, "QMxxxx WiFi, RS232 & Ethernet"}, {kMobileDataModule, "QM4417 Mobile Data Module"}})},
               {"Ethernet/NETBIOS Name:", "ETHERNETNAME"}}, 1),
        subheading("Modem Flags:"),
        namedBits("MODEMFLAGS", {{0, "Monitor Ring"}, {1, "Enable Blind Dial"}, {2, "Line Fault Monitoring"}}),
        subheading("Ethernet Flags:"),
        namedBits("ETHERNETFLAGS", {{0, "Enable Ethernet"}, {2, "Enable Ping"}}),
        block(addresses(""), 2),
        subheading("WiFi Flags:"),
        namedBits("WIFIETHERNETFLAGS", {{0, "Enable WiFi"}, {2, "Enable Ping"}}),
        block(Items{item("Network Name (SSID):", "WIFINETWORKNAME").span(2),
                    item("Pass Phrase:", masked("WIFIPASSPHRASE")).span(2)} + addresses("WIFI_"), 2),
        subheading("Serial"),
        block({{"Baud Rate:", coded("BAUDRATE", {{1, "300"}, {2, "1200"}, {3, "2400"}, {4, "4800"}, {5, "9600"},
                                                 {6, "19200"}, {7, "38400"}, {8, "57600"}}, "Unknown")},
               {"Parity:", listedOrUnknown("PARITY", "PARITY")},
               {"Data Bits:", listedOrUnknown("DATABITS", "DATABITS")},
               {"Stop Bits:", listedOrUnknown("STOPBITS", "STOPBITS")}}, 2),
        oneOf("USB", "USBFLAGS", {{0, "Host"}, {1, "Slave"}}),
        together({subheading("GSM"), sim("SIM 1", ""), sim("SIM 2", "2")})
            .when(Models::Newest && is("EXPANDERTYPE", kMobileDataModule)),
        rule()}}};

// The location's name comes from the list COMMBOARDLOCATION, but the interface comes from the
// fixed lists in interfaceOfPath. A location 5 added to the former would print "Unknown" as its
// interface until the latter has ports for it.
extern const ReportSpec TCommPaths_Rpt{
    .entry = "DoCommPaths_Report", .runner = "CommPaths_Report", .trace = "DoCommPaths_Report",
    .caption = "Comm Paths Report", .asks = kAsksPanel, .title = "Drovanteer Report", .table = "COMMPATH",
    .layout = {.heading = "Communication Paths Details", .record = {
        deviceHead("Device No:", "Description:", panelKey("System No:", "Drova No:")),
        block({{"Location:", listedOrUnknown("LOCATION", "COMMBOARDLOCATION")}, {"Priority:", "PRIORITYNO"},
               {"Interface:", interfaceOfPath()}}),
        rule()}}};
// clang-format on
