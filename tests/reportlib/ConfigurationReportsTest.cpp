/*
 * Checks what the configuration reports print for each panel model, by comparing pieces of their
 * text. Most tests hand a table of cases to expectPrinted(), which stores the rows of each case
 * under a system number of its own, prints the report for that system and looks for the texts that
 * must and must not be there. Two tests go further: one compares positions on the page, the other
 * uploads from a simulated panel through a running engine and prints what arrived.
 */
#include "core/work/transfers/Requests.h"
#include "engine/RunningEngine.h"
#include "panel/Demonstration.h"
#include "reportlib/Printed.h"

using testing::AllOf;
using testing::Not;

namespace {

// Stored as they are in NODETYPE of the panel's row, which tells the reports the model.
enum NodeType { Before06 = 0, V8 = 1, Newest = 2 };

struct Case {
  NodeType model;
  Row record;  // number 1 of panel 1, unless it says otherwise
  // Pieces of the printed text, line breaks included: a "\n" right after a label demands that its
  // value is blank.
  QStringList says;
  QStringList omits = {};
  // Rows of other tables, such as those that hold names, with the same defaults for their keys.
  std::vector<std::pair<QString, Row>> others = {};
};

// Every case has a system of its own.
void expectPrinted(const QString& entry, const std::vector<Case>& cases) {
  TestDatabase database;
  for (int system = 1; const Case& each : cases) {
    SCOPED_TRACE(QString("%1, case %2").arg(entry).arg(system).toStdString());
    const auto store = [&](const QString& table, const Row& fields) {
      Row row;
      // Each key field starts as 1 and the case's own fields go on top, so a case names only the
      // keys that differ, such as {"DEVICENO", 2}.
      for (const QString& field : Schema::instance().table(table).key) row.set(field, field == "SYSTEMNO" ? system : 1);
      row.merge(fields);
      database->upsert(table, row);
    };
    store("DROVA", {{"NODETYPE", int(each.model)}});
    store(findReport(entry)->table, each.record);
    for (const auto& [table, row] : each.others) store(table, row);

    // The number goes up only here, after the rows were stored under it. The time of printing is
    // removed up to the end of its line, as it differs from run to run.
    const QString text = printed(*database, entry, {.system = system++}).remove(QRegularExpression("Printed on.*"));
    for (const QString& part : each.says) EXPECT_TRUE(text.contains(part)) << qPrintable(part + "\nis not in\n" + text);
    for (const QString& part : each.omits) EXPECT_FALSE(text.contains(part)) << qPrintable(part + "\nis in\n" + text);
  }
}

// clang-format off
TEST(ConfigurationReports, TheInputSummaryHasLampsOrANumber) {
  // 0x8001 has bits 0 and 15: the first lamp of the first eight and the last of the second. A V8
  // panel prints these and ignores AREAV10; the newest does the reverse.
  const Row input{{"DESCRIPTION", "Hall"}, {"TYPEDESC", 9999}, {"AREA", 0x8001}, {"AREAV10", 77}};
  expectPrinted("DoInputSummary_Report", {
      {V8, input, {"System No: 1", "Hall", "● ○ ○ ○ ○ ○ ○ ○\n", "○ ○ ○ ○ ○ ○ ○ ●\n"}, {"77"}},
      {Newest, input, {"1 1 Hall 77\n"}, {"●"}}});
}

TEST(ConfigurationReports, TheFirstTenAlarmGroupsHaveTheShippedAreas) {
  // AREA 2 is bit 1, the second lamp. AREAFLAGS 5 is bits 0 and 2, so Arm and Reset are lit and
  // Disarm is not.
  const Row own{{"AREA", 2}, {"AREAV10", 44}, {"AREAGROUPTYPE", 0}, {"AREAFLAGS", 5}, {"ALRMGRPFLAGS", 0x200}};
  // The stored 44 must not show for groups 1, 2 and 10 and has to from 11 on, so both sides of the
  // limit are tried. AREAGROUPTYPE 1 turns the same number into an area group.
  expectPrinted("DoAlarmGroups_Report", {
      {V8, own, {"Areas ○ ● ○", "Usr Cat ○ ● ○"}, {"44", "Area to Time"}},
      {Newest, Row(own).set("DEVICENO", 2), {"Area Group 1\n"}, {"44", "Area to Time"}},
      {Newest, Row(own).set("DEVICENO", 10), {}, {"44"}},
      {Newest, Row(own).set("DEVICENO", 11), {"Area 44\n", "● Arm ○ Disarm ● Reset ○ Area to Time"}},
      {Before06, Row(own).set("DEVICENO", 11).set("AREAGROUPTYPE", 1), {"Area Group 44\n"}, {"Area to Time"}}});
  // Where a V8 panel has restrictions, an upload from a newer one leaves what may be done with the area.
  const Row uploaded{{"DEVICENO", 11}, {"AREAFLAGS", 7}, {"ALRMGRPFLAGS", 0x8000C}, {"MENUFLAGS", 1 << 23}};
  const QStringList restrictions{"Alarm Reset only", "Arm & Reset Only", "Disarm Only"};
  // The V8 prints the restrictions in words, while Before06 turns AREAFLAGS 7 into three lit
  // lamps. Bit 23 is menu 24, which has another name on the newest model.
  expectPrinted("DoAlarmGroups_Report", {
      {V8, uploaded, restrictions + QStringList{"● 24. Print History"}, {"Automation"}},
      {Before06, uploaded, {"● Arm ● Disarm ● Reset", "● 24. Print History"}, restrictions},
      {Newest, uploaded, {"● 24. Automation Control"}, restrictions + QStringList{"Print History"}}});
}

TEST(ConfigurationReports, AreaListsAndCategoriesDependOnTheModel) {
  // The second row belongs to group 2, so its area 8 must not turn up under group 1. The name of
  // area 7 comes from the AREA table.
  const std::vector<std::pair<QString, Row>> areas{
      {"AREAGROUPAREAS", {{"AREANO", 7}, {"ARM", true}, {"DISARM", false}, {"RESET", false}, {"TIME", true}}},
      {"AREAGROUPAREAS", {{"DEVICENO", 2}, {"AREANO", 8}}},
      {"AREA", {{"DEVICENO", 7}, {"DESCRIPTION", "Vault"}}}};
  // The four words follow the order arm, disarm, reset, time. A V8 panel gets the group's heading
  // without the list, though the same rows are stored.
  expectPrinted("DoAreaGroups_Report", {{Newest, {}, {"7 : Vault True False False True"}, {"8 :"}, areas},
                                        {V8, {}, {"Area Group No 1"}, {"Vault", "Disarm"}, areas}});
  expectPrinted("DoUserCategory_Report", {{V8, {{"ALT2TIME", 2}}, {"Alt.2 Time ○ ● ○"}},
                                          {Newest, {{"ALT2TIME", 2}}, {"Cat No. 1"}, {"Alt.2"}}});
}

TEST(ConfigurationReports, DevicesTurnTheirCodesIntoWords) {
  // An area of 0 and one that isn't stored both print as two dashes.
  expectPrinted("DoArmingStation_Report", {
      {Before06, {{"LED1AREA", 0}, {"LED3AREA", 5}}, {"Relay No", "Mapping: -- -- 5 --"}},
      {V8, {}, {"Relay Control Group"}, {"Mapping"}}});
  // The second DGP has a type too, but it isn't polled, so nothing may follow its label.
  expectPrinted("DoDGP_Report", {
      {V8, {{"POLLDGP", true}, {"DGPTYP", 2}}, {"● Poll DGP Type Lift Controller", "○ Poll DGP Type\n"}, {},
       {{"DGP", {{"DEVICENO", 2}, {"POLLDGP", false}, {"DGPTYP", 3}}}}}});
  // 0x91 lights Enable Zone and Manual On and leaves Enable Logging dark. RAMPRATE 16 puts no
  // words between its label and the next one.
  expectPrinted("DoAutomationZone_Report", {
      {Newest, {{"CONTROLFLAGS", 0x91}, {"RAMPRATE", 16}, {"PROTOCOLTYPE", 2}},
       {"● Enable Zone ○", "○ Enable Logging", "● Manual On", "Ramp Rate When", "Pelar with Feedback"}}});
}

TEST(ConfigurationReports, SystemOptionsNameTheZoneAndLeaveOutWhatTheModelLacks) {
  // The number in front of a zone's name needn't be the stored one: 22 prints as 2 and 15 as 5,
  // and both 21 and 7 print as 7 with different names. A value without a name, here 6, leaves the
  // label alone, as does EOL resistor 11.
  expectPrinted("DoSystemOptions_Report", {
      {V8, {{"TIMEZONE_VALUE", 22}, {"EOL_RESISTOR", 10}, {"TOTAREADISARM", 1}},
       {"2 - Hobart", "2K2/6K8", "Total Area Disarm ● ○", "LEDs that don't"}, {"Exit Fault", "Total Disarm:"}},
      {Before06, {{"TIMEZONE_VALUE", 15}, {"EOL_RESISTOR", 11}, {"AREAGROUPTYPE", 1}, {"AREAV10", 9}},
       {"5 - Broken_Hill", "EOL Resistor\n", "Area Group 9", "Exit Fault"}, {"Multibreak", "LEDs that don't"}},
      {Newest, {{"TIMEZONE_VALUE", 21}, {"FLAGS", 0x80}}, {"7 - Adelaide", "● Enable V8 Multibreak"}},
      {Newest, {{"TIMEZONE_VALUE", 7}}, {"7 - Adelaide South Australia- UTC+09:30"}},
      {Newest, {{"TIMEZONE_VALUE", 6}}, {"Time Zone\n"}}});
}

TEST(ConfigurationReports, APanelTellsHowItIsReached) {
  const QDateTime called(QDate(2025, 3, 4), QTime(17, 6, 7));
  // 30 December 1899 is day zero of Delphi and OLE dates; it has to print as no date at all.
  expectPrinted("DoSuDrovanteer_Report", {
      {V8, {{"MODE", 2}, {"DIALTIME", called}}, {"Type V8", "● Multi-Ring ○", "Date 04/03/2025 Time 17:06:07"}},
      {Before06, {{"MODE", 4}, {"DIALTIME", QDate(1899, 12, 30).startOfDay()}},
       {"Type V10", "● UDP/IP ○ USB", "Connect Date Time\n"}}});
}

TEST(ConfigurationReports, DaylightSavingAndLockout) {
  // A start day of 0 switches the correction off, and the month then reads N/A although 3 is
  // stored. With no start day at all, both stay blank. Numbers beyond the lists, day 6 and month
  // 13, print as undefined.
  expectPrinted("DoClockCorrection_Report", {
      {V8, {{"SDAY", 0}, {"SMONTH", 3}, {"EDAY", 6}, {"EMONTH", 10}},
       {"Disabled Start Month : N/A", "<undefined> End Month : October"}},
      {V8, {{"SMONTH", 3}, {"EDAY", 2}, {"EMONTH", 13}},
       {"Start Day : Start Month :\n", "Last Sunday End Month : <undefined>"}}});
  // 0 and 255 each have a lamp of their own; 254 lies next to the limit and lights neither.
  expectPrinted("DoSecurityPwd_Report", {{V8, {{"ATTEMPTS", 0}}, {"● Lockout: ○ Disable"}},
                                         {V8, {{"ATTEMPTS", 254}}, {"○ Lockout: ○ Disable"}},
                                         {V8, {{"ATTEMPTS", 255}}, {"○ Lockout: ● Disable"}}});
}

TEST(ConfigurationReports, CommunicationsHideTheirSecrets) {
  // The asterisks tell only that a key is stored; without one the label stands alone. The parts of
  // the gateway are stored backwards: GATEWAY_IP3 is printed first and GATEWAY_IP0 last.
  expectPrinted("DoSuCommunications_Report", {
      {V8, {{"ENCRYPTIONKEY", "abc"}, {"TESTCALLTIME", QTime(13, 5, 9)}, {"FORMAT", 9999}},
       {"Time 01:05:09 PM Encryption Key ********\n", "Format\n"}, {"abc"}},
      {V8, {}, {"Time Encryption Key\n", "Gateway 10.20.30.40"}, {},
       {{"IPCFG", {{"GATEWAY_IP3", 10}, {"GATEWAY_IP2", 20}, {"GATEWAY_IP1", 30}, {"GATEWAY_IP0", 40}}}}}});
  expectPrinted("DoCommunications_Report", {
      {V8, {{"ENCRYPTIONKEY", "abc"}}, {"Encryption Key ********\n", "Radio ID 77\n", "○ Report via Panel Link Radio"},
       {"abc", "IP Configuration"}, {{"MOBDAT", {{"RADIOID", 77}}}}}});
  // Device 2 prints as expander 1. Only its second SIM has a PIN, so the asterisks must appear
  // there and not at the first.
  const Row mobile{{"DEVICENO", 2}, {"EXPANDERTYPE", 4}, {"SIM_PIN2", "97531"}};
  // The codes are places in lists: data bits 2 means 8, stop bits 0 means 1 and 1 means 2. Parity
  // 3 is past the known ones, and USBFLAGS 2 lights neither lamp.
  expectPrinted("DoCommDevices_Report", {
      {Newest, mobile, {"Expander 1", "SIM 1\nSIM PIN:\n", "SIM 2\nSIM PIN: ********\n"}, {"97531"}},
      {Before06, mobile, {"QM4417 Mobile Data Module"}, {"GSM"}},
      {Newest, {{"BAUDRATE", 0}, {"PARITY", 0}, {"STOPBITS", 0}, {"DATABITS", 2}, {"USBFLAGS", 0}},
       {"Baud Rate: Unknown Parity: None", "Data Bits: 8 Stop Bits: 1", "● Host ○ Slave"}, {"GSM", "DHCP"}},
      {Newest, {{"PARITY", 3}, {"STOPBITS", 1}, {"USBFLAGS", 2}},
       {"Parity: Unknown", "Stop Bits: 2", "○ Host ○ Slave"}}});
}

TEST(ConfigurationReports, APathsInterfaceDependsOnItsLocation) {
  // Location 1 is the board itself, and 2 and 4 are expanders 1 and 3. The slot's meaning depends
  // on it: slot 3 is a modem on the board but WiFi on an expander.
  const auto path = [](int location, int slot) {
    return Row{{"LOCATION", location}, {"LOCATIONSLOT", slot}, {"PRIORITYNO", 4}};
  };
  expectPrinted("DoCommPaths_Report", {{Newest, path(1, 3), {"On Board Priority: 4 Interface: Modem"}},
                                       {Newest, path(2, 3), {"Expander 1 Priority: 4 Interface: WiFi"}},
                                       {Newest, path(3, 5), {"GSM SIM 2"}},
                                       {Newest, path(4, 4), {"Expander 3 Priority: 4 Interface: Unknown"}},
                                       {Newest, path(0, 1), {"Location: Unknown"}}});
}

TEST(ConfigurationReports, APortIsSerialOrOfTheNetwork) {
  const Row port{{"COMMSPORT", 2}, {"BAUDRATE", 0}, {"IP_ADDRESS", "10.0.0.9"}};
  // Ports count from 0, so 2 prints as 3. Baud rate 0 is 300 here, where the report on devices
  // calls it unknown. The mode decides which half is printed, though both are stored.
  expectPrinted("DoSuPorts_Report", {
      {V8, Row(port).set("COMMSMODE", 1), {"Comms Port 3", "● 300 ○ 600", "● Direct"}, {"10.0.0.9"}},
      {V8, Row(port).set("COMMSMODE", 4), {"● UDP/IP", "IP Address 10.0.0.9"}, {"Comms Port", "Baud"}}});
}

TEST(ConfigurationReports, PanelLinksFindTheNamesOfTheirOwnPanel) {
  // COMMONAREALINK16 belongs to the line of panel 15, and its value 2 lights the second lamp
  // there; panel 14 stays dark.
  expectPrinted("DoPanelLink_Report", {
      {V8, {{"COMMONAREA", 6}, {"COMMONAREALINK16", 2}}, {"Common Area 6", "Panel 14 ○ ○", "Panel 15 ○ ● ○"}}});
  // Both stations have number 1, but the second is on panel 2, so its name must not be taken.
  expectPrinted("DoPLRasLeds_Report", {
      {V8, {}, {"Description Lobby"}, {"Elsewhere"},
       {{"RAS", {{"DESCRIPTION", "Lobby"}}}, {"RAS", {{"DROVANTEERNO", 2}, {"DESCRIPTION", "Elsewhere"}}}}}});
  // The relay takes its name by its own number, 1 by default, and the event by EVENTNO.
  expectPrinted("DoPLRelayMap_Report", {
      {V8, {{"EVENTNO", 9}}, {"Relay Number 1 : Siren", "Event Number 9 : Fire"}, {},
       {{"RELAYMAP", {{"DESCRIPTION", "Siren"}}}, {"EVNTDSC", {{"DEVICENO", 9}, {"DESCRIPTION", "Fire"}}}}}});
}

TEST(ConfigurationReports, DoorsLiftsAndTheirGroups) {
  // Each field starts at the area in its name: 5 gives 17 and 19, 0x8000 gives 48, and 0xC gives
  // 99. Bit 3 of the last would be area 100 and must not print.
  const Row door{{"AREASPANEL_17_32", 5}, {"AREASPANEL_33_48", 0x8000}, {"AREASPANEL_97_99", 0xC}};
  // A V8 panel ends its lamps at 32 for door 1 and at 48 for door 21, and has no list of more
  // areas. Before06 ends them at 16 and lists the rest by number.
  expectPrinted("DoDoor_Report", {
      {V8, door, {"31 32\nShunt Inputs"}, {"More Areas", "Door Event Flag"}},
      {V8, {{"DEVICENO", 21}}, {"47 48\nShunt Inputs"}},
      {Before06, door, {"15 16\nShunt Inputs", "More Areas 17 19 48 99\n"}, {"Door Event Flag"}},
      {Newest, {{"INOUTFLAGS", 0x20}}, {"More Areas\n", "Door Event Flag", "○ Card & Pin Reader ● Card & Pin"}}});
  // Each field holds eight landings: bit 0 of LANDING2 is landing 9, at the end of row 00, and bit
  // 7 of LANDING8 is landing 64, the fifth in row 60.
  expectPrinted("DoLifts_Report", {
      {V8, {{"LANDING2", 1}, {"LANDING8", 0x80}}, {"00 ○ ○ ○ ○ ○ ○ ○ ○ ●\n", "60 ○ ○ ○ ○ ●\n"}}});
  // Device 1 is named from RAS, though DOOR has a row with that number too, and device 17 from
  // DOOR. Time zone 2 comes from TIMEZONE, 26 from SOFTTZ, and 0 reads Always. Device 18 has no
  // name and prints its number only.
  expectPrinted("DoDoorGrp_Report", {
      {V8, {}, {"1 : Keypad 2 : Days\n17 : Gate 26 : Soft\n18 Always\n"}, {"Hidden"},
       {{"DOORGRPI", {{"TIMEZONE", 2}}}, {"DOORGRPI", {{"SUBDEVNO", 17}, {"TIMEZONE", 26}}},
        {"DOORGRPI", {{"SUBDEVNO", 18}, {"TIMEZONE", 0}}}, {"RAS", {{"DESCRIPTION", "Keypad"}}},
        {"DOOR", {{"DESCRIPTION", "Hidden"}}}, {"DOOR", {{"DEVICENO", 17}, {"DESCRIPTION", "Gate"}}},
        {"TIMEZONE", {{"DEVICENO", 2}, {"DESCRIPTION", "Days"}}},
        {"SOFTTZ", {{"DEVICENO", 26}, {"DESCRIPTION", "Soft"}}}}}});
}

TEST(ConfigurationReports, MacrosNameTheirRules) {
  // The same kind, 1, is a relay in rule 1 but an input in rule 5, which is the Activate line.
  // ANDOR 0 lights the first lamp of the pair and 2 the second.
  expectPrinted("DoMacroLogic_Report", {
      {V8, {{"RULE1_NOT", true}, {"RULE1_EVNTRLY", 1}, {"RULE1_NUMBER", 8}, {"RULE1_ANDOR", 0}, {"RULE2_ANDOR", 2},
            {"RULE5_EVNTRLY", 1}, {"RULE5_NUMBER", 9}},
       {"1 ● Relay 8 ● ○\n2 ○ ○ ●\n", "4 ○\nActivate ○ Input 9\n"}}});
  const Row macro{{"DEVICENO", 2}, {"RULE1_CALCVAL", 513}, {"RULE2_CALCVAL", 4190}, {"RULE3_CALCVAL", 616},
                  {"RULE4_CALCVAL", 0}, {"RULE5_CALCVAL", 616}};
  // The words depend on the model and the rule: 616 is Door Open as a condition and Open Door as
  // the action, and 513 has words on a V8 panel but none on Before06. A value without words prints
  // as its number.
  expectPrinted("DoCtrlMacroLogic_Report", {
      {V8, macro, {"Area Secure 513", "Door Open 616", "4 ○ 0\n", "Activate ○ Open Door 616"}},
      {Before06, macro, {"1 ○ 513", "Area in Alarm 4190"}},
      {Newest, {{"RULE1_CALCVAL", 2000}}, {"1 ○ 2000"}}});
}

TEST(ConfigurationReports, SchedulesAreShorterOnAV8Panel) {
  // 0x4082 has bits 1, 7 and 14. A V8 panel prints eight lamps and so ends with bit 7; Before06
  // goes on to bit 14.
  const Row zone{{"STARTTIME1", QTime(0, 0)}, {"ENDTIME1", QTime(13, 5)}, {"DAYS1", 0x4082}};
  // The V8 stops after four periods and Before06 after eight. A period that isn't stored has no
  // times but keeps its lamps.
  expectPrinted("DoTimeZone_Report", {
      {V8, zone, {"1 12:00 AM - 01:05 PM ○ ● ○ ○ ○ ○ ○ ●\n2 - ○", "\n4 -"}, {"H2", "\n5 -"}},
      {Before06, zone, {"● ○ ○ ○ ○ ○ ○ ●\n2 - ○", "H8", "\n8 -"}}});
  const Row holiday{{"HOLIDAYDATE", QDate(2025, 12, 24)}, {"RECURRING", true}, {"HOLIDAYTYPE", 2}};
  // A V8 panel prints the date only, though the other fields are stored; the newest leaves the end
  // date blank and lights the second lamp for type 2.
  expectPrinted("DoHolidays_Report", {{V8, holiday, {"Date 24/12/2025\n"}, {"Recurring", "Holiday Type"}},
                                      {Newest, holiday, {"End Date ● Recurring", "Holiday Type ○ ● ○"}}});
}
// clang-format on

TEST(ConfigurationReports, TheInputSummaryPutsANumberUnderAreaOrAreaGroup) {
  TestDatabase database;
  // Input 1 gets area 70 and input 2 area group 71, so each number tells which column it belongs
  // in.
  for (const int type : {0, 1})
    database->insert("INPUTS", {{"SYSTEMNO", 1},
                                {"DROVANTEERNO", 1},
                                {"DEVICENO", 1 + type},
                                {"AREAGROUPTYPE", type},
                                {"AREAV10", 70 + type}});
  database->insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"NODETYPE", int(Newest)}});
  ReportData data(*database, {.system = 1});
  PageFile pages;
  // Run into a page instead of text, since only the marks on a page have positions.
  runReport(*findReport("DoInputSummary_Report"), data, pages);
  std::map<QString, QList<double>> lefts;
  for (const Page page = pages.page(0); const auto& mark : page.marks) lefts[mark.text] += mark.place.left();
  // The whole lists are compared: number and heading must occur equally often and begin at the
  // same left edge.
  EXPECT_EQ(lefts.at("70"), lefts.at("Area"));
  EXPECT_EQ(lefts.at("71"), lefts.at("Area Group"));
}

TEST(ConfigurationReports, SayWhatAnUploadedPanelHolds) {
  RunningEngine engine;
  engine.addUdpPort(1);
  engine.addPanel(3, 1, DialStyle::Udp);
  // The panel is on the line and furnished by the demonstration before communications start, so
  // the engine finds it at its first call. Its address, 3, is the number it was added with.
  sim::UdpLine line;
  const sim::Demonstration office(line.add({.address = 3, .model = PanelModel::Drovanteer10}), 0);
  engine.communications.start(1);
  ASSERT_TRUE(engine.isSettled(3));
  using enum RecordType;
  for (const RecordType type : {Dgp, ArmingStation, Door, Lift, DoorGroup}) {
    // Records are uploaded first and their descriptions after. Each step waits until the engine is
    // settled, and a failure ends the test there.
    TCommand(engine.site, type).UploadAll(3);
    ASSERT_TRUE(engine.isSettled(3));
    TCommand(engine.site, type).all(TransferDirection::UploadDescriptions, 3).queue(engine.site);
    ASSERT_TRUE(engine.isSettled(3));
  }
  EXPECT_THAT(printed(*engine.database, "DoDGP_Report"), Says("● Poll DGP Type Lift Controller"));
  // First and last are both 18, so door 19, the Server Room of the group report below, must stay
  // out.
  EXPECT_THAT(printed(*engine.database, "DoDoor_Report", {.system = 1, .first = 18, .last = 18}),
              AllOf(Says("Door Name Staff Entrance"), Says("Access Time 5 Shunt Time 30"), Not(Says("Server Room"))));
  EXPECT_THAT(printed(*engine.database, "DoLifts_Report"), AllOf(Says("Lift No. 21"), Says("Total Floors 12")));
  EXPECT_THAT(printed(*engine.database, "DoDoorGrp_Report"),
              AllOf(Says("2 : Staff Keypad Always"), Says("19 : Server Room Always")));
}

}  // namespace
