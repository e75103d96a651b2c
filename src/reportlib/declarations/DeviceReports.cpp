/*
 * Declares the reports on arming stations, DGPs, mapped relays and automation zones. Nearly all of
 * it is data: each spec ties captions to fields of its table, and bits within a field are picked
 * by number. The one function builds the row of areas that the arming station report prints for
 * its LEDs.
 */
#include "reportlib/declarations/RecordKeys.h"

using namespace report;

namespace {

// Gives one value for each LED, in LED order. The grid sets them under its columns by position, so
// the first value must be that of LED 1.
Values areasOfLeds() {
  Values areas;
  // The bound has to agree with numbers(1, 16) in the arming station's grid, or the values and the
  // column heads no longer match.
  for (int led = 1; led <= 16; ++led) {
    const QString field = QString("LED%1AREA").arg(led);
    // The field is used twice, as the test and as the value shown: with LED3AREA at 0 the third
    // column prints "--", with 12 it prints 12.
    areas += either(is(field, 0), fixed("--"), field);
  }
  return areas;
}

}  // namespace

// clang-format off
extern const ReportSpec TArmingStationRpt{
    .entry = "DoArmingStation_Report", .runner = "armingstation_report", .caption = "RAS Report",
    .asks = kAsksPanelAndRange, .title = "RAS Report", .batch = {11, "Arming Stations"}, .table = "RAS",
    .layout = {.heading = "Arming Station Details", .legend = true, .record = {
        deviceHead("RAS No", "Name"),
        block({{"Area Alarm Group", "AREAGROUP"}, {"Menu Alarm Group", "MENUALARMGROUP"},
               {"Door Event", "DOOREVENTFLAG"},
               {either(Models::V8, fixed("Relay Control Group"), fixed("Relay No")), "RELAYCONTROLGROUP"},
               {"Poll RAS", TQRBitLed("SPECIALFLAGS", 7)}}),
        namedBits("RASFLAGS", {
            {0, "LCD Arming Station"}, {1, "Restrict to local Drovanteer"}, {2, "Reset without Code"},
            {4, "Door Event On Alarm Codes"}, {5, "Toggle Keyboard Control"}, {7, "Enter Key Opens Door Only"},
            {8, "Card Arms after 3 Badges"}, {9, "Restrict if Areas Secured"}, {10, "Code and Card"},
            {11, "Restrict User Category"}, {12, "Display Shunt on RAS"}, {13, "Arm/Disarm using one Key"},
            {14, "Card Auto Disarm"}, {15, "Card Always Arm/Disarm"}}),
        grid(numbers(1, 16), {{"LED to Area Mapping:", areasOfLeds()}}).when(Models::Drovanteer10),
        rule()}}};

// Polling has a field of its own here, so TQRLed takes it whole. The arming station keeps the same
// kind of switch in bit 7 of SPECIALFLAGS and needs TQRBitLed.
extern const ReportSpec TDgp_Rpt{
    .entry = "DoDGP_Report", .runner = "dgp_report", .caption = "DGP Report", .asks = kAsksPanelAndRange,
    .title = "DGP Report", .batch = {15, "DGP"}, .table = "DGP",
    .layout = {.heading = "DGP Details", .legend = true, .record = {
        deviceHead("DGP No", "Name"),
        block({{"Poll DGP", TQRLed("POLLDGP")},
               item("Type", coded("DGPTYP", {{0, "Standard"}, {1, "Door Controller"}, {2, "Lift Controller"}}))
                   .span(2)}),
        rule()}}};

// deviceHead gets one caption here, for the number alone. onNewRow() makes the "Relay Inverted"
// lamp begin a row instead of filling up the one with the event flag and the time zone.
extern const ReportSpec TmaprelaysRpt{
    .entry = "DoMapRelays_Report", .runner = "maprelays_report", .caption = "Mapped Relays Report",
    .asks = kAsksPanelAndRange, .title = "Map Relay Report", .batch = {26, "Map Relays"}, .table = "RELAYMAP",
    .layout = {.heading = "Map Relays Details", .legend = true, .record = {
        deviceHead("Relay No."),
        block({{"Mapped to Event Flag No.", "MAPTOEVENTFLAGNO"}, {"Time Zone", duringTimeZone("TIMEZONE")},
               item("Relay Inverted", TQRLed("RELAYINVERTED")).onNewRow(),
               {"Inactive During TimeZone", TQRLed("INACTIVEDURINGTZ")},
               item("Set Relay Text", "SETRELAYTEXT").span(3), item("Reset Relay Text", "RESETRELAYTEXT").span(3)}),
        rule()}}};

// CONTROLFLAGS has no caption for bit 4, and the explicit numbers keep "Enable Logging" at bit 5
// all the same. RAMPRATE and PROTOCOLTYPE hold codes whose words come from lists; the other fields
// of the last block are printed as they are stored. The spec sets no batch entry, unlike the
// others here.
extern const ReportSpec TAutomationZoneRptFrm{
    .entry = "DoAutomationZone_Report", .runner = "AutomationZone_report", .trace = "doAutomationZone_report",
    .caption = "Automation Zone Report", .asks = kAsksPanelAndRange, .title = "Input Report", .table = "AUTOMATIONZONE",
    .layout = {.heading = "Automation Zone Details", .margin = 12.7, .record = {
        deviceHead("Zone No", "Name", panelKey("System No", "Drova No.")),
        block({{"Event Flag to Trigger Zone", "TRIGGEREVENTFLAG"}}, 2),
        namedBits("CONTROLFLAGS", {
            {0, "Enable Zone"}, {1, "Invert Trigger"}, {2, "Enable Quick Control"}, {3, "Enable Manual Control"},
            {5, "Enable Logging"}, {6, "Manual Off Control"}, {7, "Manual On Control"}}),
        block({{"Ramp Rate", listed("RAMPRATE", "AUTOMATIONRAMPRATE")},
               {"When Zone Reset set level to (%)", "RAMPDOWNTOLEVEL"},
               {"When Zone Triggered set level to (%)", "RAMPUPTOLEVEL"},
               {"When Triggered Zone on for (s)", "STAYONFOR"},
               {"Time Zone to Disable Trigger", "TZTODISABLETRIGGER"},
               {"Time Zone to Activate Zone", "TZTOACTIVATEZONE"}, {"Zone Output Event Flag", "OUTPUTEVENTFLAG"},
               {"Reset Output at Level (%)", "RESETEVENTFLAGATLEVEL"},
               {"Set Output at Level (%)", "SETEVENTFLAGATLEVEL"},
               item("Type", listed("PROTOCOLTYPE", "AUTOMATIONPROTOCOLTYPE")).span(2),
               {"Network No", "BUSNO"}, {"Group No", "GROUPNO"}, {"App No", "APPNO"}, {"RAS No", "RASNO"}}, 2),
        rule()}}};
// clang-format on
