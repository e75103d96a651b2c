/*
 * Declares the reports on doors, door controllers, lifts, floors, regions and the groups of doors
 * and floors. The helpers do the arithmetic that turns a number into its place: an input into its
 * column head, an area into a word and bit, a floor into a row, field and bit. The column counts
 * of a grid and the number of values in its rows are given separately, so they must be changed
 * together. Both group reports share one section for their members and differ in where the
 * members' names come from.
 */
#include "core/records/AreaWords.h"
#include "core/records/ExpanderNumbers.h"
#include "reportlib/declarations/RecordKeys.h"

using namespace report;

namespace {

// A V8 panel numbers the inputs of all controllers through: the first one, with the doors 17 to 20, has 17 to 32.
GridColumns controllerInputs() {
  // The lambda below can use this without capturing it because it is a constexpr value. It must
  // equal the 16 bits that the door report takes from SHUNTINPUT and INTERLOCKINPUTS.
  constexpr int kInputs = 16;
  GridColumns columns;
  for (int input = 1; input <= kInputs; ++input)
    columns += GridColumn{computed({"DEVICENO"}, [input](const Record& door) {
      // The lower bound of 1 gives a door for which expanderOf() yields 0 or less the numbers of
      // the first controller.
      const int controller = std::max(expanderOf(door.integer("DEVICENO")), 1);
      // On a V8 panel, input 3 of controller 2 is 2 * 16 + 3 = 35. On other models it is plain 3,
      // whatever the controller.
      return QString::number(door.model == PanelModel::V8 ? controller * kInputs + input : input);
    })};
  return columns;
}

// Lists the areas beyond the first word as one line of numbers, since they would need too many
// columns for a grid. mid(1) leaves the first word out of the declared fields, and the loop starts
// past it, so the two agree.
Value moreAreas() {
  return computed(kAreaWords.mid(1), [](const Record& record) {
    QStringList areas;
    // Area kAreasOfWord + 1 falls on word 1, bit 0, because counting starts at 1 for areas and at
    // 0 for words and bits. kLastArea must not reach past the last of kAreaWords, as the index is
    // not checked here.
    for (int area = kAreasOfWord + 1; area <= kLastArea; ++area)
      if (record.bit(kAreaWords[(area - 1) / kAreasOfWord], (area - 1) % kAreasOfWord)) areas += QString::number(area);
    // With no bit set the list is empty and the join gives an empty text.
    return areas.join(' ');
  });
}

// Both readers of a door keep their options in INOUTFLAGS: the In Reader starts at bit 0 and takes
// 0 to 4, the Out Reader starts at 5 and takes 5 to 9.
Sections reader(const Label& name, int firstBit) {
  QList<NamedBit> bits;
  // The order of the options is the order of the bits. A sixth option would run from the In
  // Reader's range into bit 5, where the Out Reader begins.
  for (const char* option : {"Card & Pin Reader", "Dual Custody Reader", "Inhibit Door if Area Secure",
                             "Inhibit Egress if Area Secure", "Disable Reader Pin"})
    bits += NamedBit{firstBit++, option};
  return {subheading(name), namedBits("INOUTFLAGS", bits, 1)};
}

// Used for the station columns and for the "In" and "Out" heads above them: each head is 8 * 9 =
// 72 wide and so covers exactly eight columns.
constexpr double kStationWidth = 9;

GridColumns stations(int count) {
  GridColumns columns = numbers(1, count);
  // The loop variable has to be a reference; with a copy the widths in the list would stay
  // unchanged.
  for (GridColumn& column : columns) column.width = kStationWidth;
  return columns;
}

// Floors 1 to 64, eight in a field and ten in a row, so that row 10 has floor 12 under 2.
QList<GridRow> landings() {
  // There is no floor 0, so an empty cell holds its place and floor 1 lands under the column
  // headed 1.
  QList<GridRow> rows{{"00", {fixed({})}}};
  for (int floor = 1; floor <= 64; ++floor) {
    // The row is opened before the floor is added, so floor 10 becomes the first cell of row "10".
    // The last row, "60", has five cells, 60 to 64.
    if (floor % 10 == 0) rows += GridRow{QString::number(floor), {}};
    // Floor 8 is LANDING1 bit 7, floor 9 is LANDING2 bit 0 and floor 12 is LANDING2 bit 3. Taking
    // 1 off the floor before dividing is what keeps 8 in the first field.
    rows.last().values += TQRBitLed(QString("LANDING%1").arg((floor - 1) / 8 + 1), (floor - 1) % 8);
  }
  return rows;
}

// The rows of the given table are the members of the group in hand. SUBDEVNO is the member's
// number, and the caller supplies the value that looks up its name.
Section members(const QString& table, const Label& heading, const Value& name) {
  // The number may belong to either of two tables of time zones, so the name is looked up in both.
  const Value timeZone = joined({nameOf("TIMEZONE", "TIMEZONE"), nameOf("SOFTTZ", "TIMEZONE")}, " / ");
  return details(table,
                 {lines({{heading, numbered("SUBDEVNO", name)}, {"Timezone", duringTimeZone("TIMEZONE", timeZone)}})});
}

// Doors and arming stations share their numbers.
Value doorOrStation() {
  // The arming station is tried first: if RAS has a record with this number its name is used, and
  // DOOR is asked only otherwise.
  return either(ofDevice("RAS", "SUBDEVNO").exists(), nameOf("RAS", "SUBDEVNO"), nameOf("DOOR", "SUBDEVNO"));
}

}  // namespace

// clang-format off
extern const ReportSpec TDoor_Rpt{
    .entry = "DoDoor_Report", .runner = "door_report", .caption = "Door Report", .asks = kAsksPanelAndRange,
    .title = "Door Report", .batch = {16, "Door - Door"}, .table = "DOOR",
    .layout = {.heading = "Door Details", .legend = true, .record = {
        deviceHead("Door No.", "Door Name"),
        block({{"Alarm Group", "ALARMGRP"}, {"Access Time", "ACCESSTIME"}, {"Shunt Time", "SHUNTTIME"},
               {"Override TZ", duringTimeZone("OVERRIDETZ")}, {"Egress TZ", duringTimeZone("EGRESSTZ")}, {"Region In", "REGIONIN"},
               {"Region Out", "REGIONOUT"}, {"Auth. RAS", "AUTHRAS"}, {"Low Security", "LOWSECURITY"},
               {"Anti Passback Time", "ANTIPASSBACKTIME"}, {"Random Event %", "RANDOMEVENT"}}),
        block({{"Card Format", listed("CARDFORMAT", "CARDTYPE")}, {"Shunt Option", listed("SHUNTOPTION", "SHUNTTYP")},
               {"Egress", listed("EGRESS", "EGRESTYP")}, {"Passback", listed("PASSBACK", "ANTIPB")},
               {"Alarm", listed("ALARM", "ALRMTYPE")}, {"Led", listed("LED", "LEDTYPE")},
               {"Access options", listed("ACCESSOPTION", "ACCTYPE")}}, 2),
        block({{"Lock Relay No", "LOCKRELAYNO"}, {"Door Input No.", "DOORINPUTNO"}, {"Forced Relay", "FORCEDRELAY"},
               {"Fault Relay", "FAULTRELAY"}, {"Warning Time", "WARNINGTIME"}, {"Ext. Shunt Time", "EXTSHUNTTIME"},
               {"DOTL Input No.", "DOTLINPUTNO"}, {"Egress Input No.", "EGRESSINPUTNO"}, {"DOTL Relay", "DOTLRELAY"},
               {"Warning Relay", "WARNINGRELAY"}, {"Ext. Access Time", "EXTACCESSTIME"},
               {"Door Event Flag", "DOOREVENTFLAG2", Models::Newest},
               {"Time to Trigger", "ACTIVETIME", Models::Newest}}),
        namedBits("FLAGS", {
            {0, "Door Report Open/Close"}, {1, "Report DOTL"}, {2, "Door Report Egress"}, {3, "Inhibit Override"},
            {4, "Hold Door Unlocked"}, {5, "Report Forced Door"}, {6, "Time & Attendance"},
            {7, "Pulsed Lock/Unlock Relay"}}),
        beside(reader("In Reader", 0), reader("Out Reader", 5), 190.0 * 2 / 3),
        namedBits("V7FLAGS", {
            {0, "Enable Egress RAS A"}, {1, "Enable Egress RAS B"}, {2, "LCD Fitted RAS A"}, {3, "LCD Fitted RAS B"}}),
        grid(controllerInputs(), {{"Shunt Inputs", bitsOf("SHUNTINPUT", 16)},
                                  {"Interlock Inputs", bitsOf("INTERLOCKINPUTS", 16)}}),
        grid(numbers(1, 16), {{"Areas", bitsOf("AREAS", 16)}}),
        block({{"More Areas", moreAreas(), Models::Drovanteer10}}, 1),
        rule()}}};

// The grid with "In" and "Out" has no rows; it serves as a second head for the station grid and
// must stay directly above it. The DGP grid uses stations() too, so its four columns line up with
// the first four above.
extern const ReportSpec TDoorControllerRpt{
    .entry = "DoDoorController_Report", .runner = "doorcontroller_report", .caption = "Door Controller Report",
    .asks = kAsksPanelAndRange, .title = "Door Cntrl Report", .batch = {17, "Door - Controllers - Controller"},
    .table = "CONTRLR",
    .layout = {.heading = "Door Controller", .legend = true, .record = {
        deviceHead("Controller No.", "Name"),
        block({{"Relay Controller", "RELAYCONTROLLER"}, {"Region Count Limit", "REGIONCOUNTLIMIT"},
               item("Site No. One", "SITENUMBERONE").span(2), {"Offset", "SITENUMBERONEOFFSET"},
               item("Site No. Two", "SITENUMBERTWO").span(2), {"Offset", "SITENUMBERTWOOFFSET"}}),
        grid({{"In", 8 * kStationWidth}, {"Out", 8 * kStationWidth}}, {}),
        grid(stations(16), {{"Polled Arming Stations", bitsOf("POLLARMINGSTATION", 16)},
                            {"RAS LCD Fitted", bitsOf("RASLCDFITTED", 16)},
                            {"RAS Egress Input", bitsOf("RASEGRESSINPUT", 16)}}),
        grid(stations(4), {{"Polled DGP's", bitsOf("POLLDGPS", 4)}}),
        block({{"Fault Monitoring", TQRLed("FAULTMONITORING")}, {"RS422 Indala", TQRLed("RS422INDALA")}}),
        block({{"Card to Pin Time", "CARDPINTIME"}, {"Dual Custody Time", "DUALCUSTODY"},
               {"Tamper Relay", "TAMPERRELAY"}, {"Low Battery Relay", "LOWBATTERYRELAY"}, {"Mode Time", "MODETIME"},
               {"Lock Release Time", "LOCKRELEASETIME"}, {"Mains Fail Relay", "MAINFAILRELAY"},
               {"Alarm Prefix Digits", "ALARMPREFIXDIGITS"}}),
        rule()}}};

// The columns 0 to 9 are the last digit of a floor and the rows from landings() its tens: floor 37
// is found in row "30" under 7.
extern const ReportSpec TLift_Rpt{
    .entry = "DoLifts_Report", .runner = "lifts_report", .caption = "Lift Report", .asks = kAsksPanelAndRange,
    .title = "Lift Report", .batch = {19, "Door - Lifts"}, .table = "LIFTS",
    .layout = {.heading = "Lift Details", .legend = true, .record = {
        deviceHead("Lift No. ", "Lift Name"),
        block({{"Lift Override Group", "LIFTOVERRIDEGRP"}, {"Lift Security Group", "LIFTSECURITYGRP"},
               {"Security Input", "SECURITYINPUT"}}),
        namedBits("LIFTFLAGS", {
            {0, "Input Monitor Floor"}, {1, "Monitor High Level Floor Landings"}, {2, "Wait For Floor Selection"}}),
        block({{"Starting Floor", "STARTFLOOR"}, {"Last Floor", "LASTFLOOR"}, {"Starting Relay", "STARTRELAY"},
               {"Starting Input", "STARTINPUT"}, {"Lift Bank No", "LIFT_BANK"}, {"Lift Car No", "LIFT_CAR"},
               {"Total Floors", "TOTALFLOORS"}}),
        grid(numbers(0, 9), landings(), "Landings"),
        rule()}}};

extern const ReportSpec TFloor_Rpt{
    .entry = "DoFloor_Report", .runner = "floor_report", .caption = "Floor Report", .asks = kAsksRange,
    .title = "Floor Report", .batch = {20, "Door - Floor"}, .table = "FLOOR",
    .layout = {.heading = "Floor Details", .record = {
        lines({{"Sys No.", "SYSTEMNO"}, {"Drova No", "DROVANTEERNO"}, {"Floor No. ", "DEVICENO"},
               item("Floor Name", "DESCRIPTION").width(4)})}}};

extern const ReportSpec TRegionRptFrm{
    .entry = "DoRegions_Report", .runner = "regions_report", .caption = "Region Report", .asks = kAsksRange,
    .title = "Region Report", .batch = {21, "Door - Regions"}, .table = "REGION",
    .layout = {.heading = "Region Details", .paper = Paper::Letter, .printedOn = "Printed on ", .record = {
        deviceHead("Region No", "Description", panelKey("System", "Drovanteer")), rule()}}};

// The members come from DOORGRPI and may be doors or arming stations, hence doorOrStation() where
// the floor groups can name theirs from one table.
extern const ReportSpec TDoorGroupRptFrm{
    .entry = "DoDoorGrp_Report", .runner = "doorgrp_report", .caption = "Door Groups Report",
    .asks = kAsksPanelAndRange, .title = "Door Group Report", .batch = {2, "Door Groups"},
    .table = "DOORGRP", .order = {"DEVICENO"},
    .layout = {.heading = "Door Group Details", .record = {
        deviceHead("Door Group No", "Description", panelKey("System", "Drovanteer No")),
        members("DOORGRPI", "Door", doorOrStation()),
        rule()}}};

// Here SUBDEVNO is a floor's number, so its name comes straight from FLOOR. A change to members()
// shows in this report and in that of the door groups.
extern const ReportSpec TFloorGroupRptForm{
    .entry = "DoFloorGrp_Report", .runner = "floorgrp_report", .caption = "Floor Groups Report",
    .asks = kAsksPanelAndRange, .title = "Floor Group Report", .batch = {3, "Floor Groups"}, .table = "FLOORGRP",
    .layout = {.heading = "Floor Group Details", .paper = Paper::Letter, .record = {
        deviceHead("Floor Group No", "Description", panelKey("System", "Drovanteer No")),
        members("FLRGRPI", "Floor", nameOf("FLOOR", "SUBDEVNO")),
        rule()}}};
// clang-format on
