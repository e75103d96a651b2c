/*
 * Declares six reports as constant data: areas, area groups, alarm groups, vaults, area links and
 * user categories. Each spec names its table and a layout, and the layout's values read the record
 * in hand unless a helper sends them to a linked one. The helpers above the specs do that for
 * PANELLNK and ALARMDEF. A condition or value carries a list of the fields it reads beside the
 * function that reads them, so a helper that wraps a function must keep both in step. Conditions
 * on the panel model decide which sections of a layout are printed.
 */
#include "core/records/AlarmGroupOptions.h"
#include "reportlib/declarations/RecordKeys.h"

using namespace report;
using namespace AlarmGroupOption;

namespace {

// The panel link has a bit for each of the first 32 areas.
Condition isGlobalArea() {
  // The key fields name columns of the record in hand, so the link leads to the PANELLNK record of
  // that record's own system and panel.
  const Related link{"PANELLNK", {"SYSTEMNO", "DROVANTEERNO"}};
  // The lambda takes its own copy of the link, because it runs long after this function has
  // returned.
  Condition global({"DEVICENO"}, [link](const Record& record) {
    const int area = record.integer("DEVICENO");
    // The range is tested first, and && stops there, so the linked record is not consulted for
    // area 0 or for 33 and up. Area 1 is bit 0 and area 32 is bit 31, the last bit of a 32-bit
    // number.
    return area >= 1 && area <= 32 && record.with(link.of(record)).bit("GLOBALAREAS", area - 1);
  });
  // GLOBALAREAS is read through the link inside the lambda, and the list given to the constructor
  // does not name it. Adding it here makes the condition declare what it really reads.
  global.fields += link.needing(uses({"GLOBALAREAS"}));
  return global;
}

// Alarm groups 1 to 10 are the same in every panel: their area is that of the shipped ones.
Value ofAlarmGroup(const Value& value) {
  const Condition isFixed({"DEVICENO"}, [](const Record& record) { return record.integer("DEVICENO") <= 10; });
  // The key is 1, 1 and the record's own number: group 7 of panel 3 takes its value from ALARMDEF
  // 1, 1, 7, while group 11 takes it from its own record.
  return either(isFixed, Related{"ALARMDEF", {1, 1, "DEVICENO"}}.value(value), value);
}

Section areaOfAlarmGroup() {
  const Value type = ofAlarmGroup("AREAGROUPTYPE");
  // toInt() gives 0 for an empty text as well, so a group without a type counts as one with a
  // single area.
  Condition isOneArea({}, [type](const Record& record) { return type.show(record).text.toInt() == 0; });
  // The condition is built with an empty field list and takes over that of the value it shows, so
  // a change to the type's source needs no second edit here.
  isOneArea.fields = type.fields;
  // One condition drives both the caption and the flags: type 0 prints "Area" followed by the four
  // flags, while type 1 prints "Area Group" and leaves them out.
  return together(
      {block({{either(isOneArea, fixed("Area"), fixed("Area Group")), ofAlarmGroup("AREAV10")}}),
       namedBits("AREAFLAGS", {{0, "Arm"}, {1, "Disarm"}, {2, "Reset"}, {3, "Area to Time"}}, 6).when(isOneArea)});
}

}  // namespace

// clang-format off
extern const ReportSpec TArea_Rpt{
    .entry = "DoAreas_Report", .runner = "areas_report", .caption = "Area Report", .asks = kAsksPanelAndRange,
    .title = "Area Report", .batch = {10, "Areas"}, .table = "AREA",
    .layout = {.heading = "Area Details", .record = {
        block({{"System No:", "SYSTEMNO"}, {"Drova No", "DROVANTEERNO"}, {"Area No", "DEVICENO"},
               item("Name", "DESCRIPTION").span(3),
               {"Entry Time", "ENTRYTIME"}, {"Exit Time", "EXITTIME"}, {"Siren Event", "SIRENEVENTFLAG"},
               {"Access Event", "ACCESSEVENTFLAG"}, {"Unsealed Event", "UNSEALEDEVENTFLAG"},
               {"Isolate Event Flag", "ISOLATEEVENTNO"}, {"Secure Alarm", "SECUREALARMEVENTFLAG"},
               {"Access Alarm", "ACCESSALARMEVENTFLAG"}, {"Entry Timer Event", "ENTRYTIMEREVENTFLAG"},
               {"Exit Timer Event", "EXITTIMEREVENFLAG"}, {"Local Alarm Event", "LOCALALARMEVENTFLAG"},
               {"Warning Timer Event", "WARNINGTIMEREVENTFLAG"}, {"Camera Event", "CAMERAEVENTFLAG"},
               {"Pre-Alarm Timer", "PREALARMTIMEREVENTFLAG"}, {"Out of Hours TZ", "OUTOFHOURSTZ"},
               {"Disarm Time", "TIMERACCESSTIME"}, {"Perimeter Area", "HANDOVERAREA"},
               {"Global Area", lit(isGlobalArea())}}),
        rule()}}};

// A const object at namespace scope is local to its file unless it is declared extern, so the word
// must stay for other files to link to the spec. The member rows come from AREAGROUPAREAS, with
// the area's name looked up in AREA by AREANO. On models other than Drovanteer10 just the head and
// the rule remain.
extern const ReportSpec TAreaGroupRptForm{
    .entry = "DoAreaGroups_Report", .runner = "areagroups_report", .caption = "Area Group Report",
    .asks = kAsksPanelAndRange, .title = "Area Group Report", .batch = {1, "Area Groups"}, .table = "AREAGROUP",
    .layout = {.heading = "Area Group Details", .record = {
        deviceHead("Area Group No", "Description", panelKey("System", "Drovanteer No")),
        details("AREAGROUPAREAS", {
            lines({item("Area", numbered("AREANO", nameOf("AREA", "AREANO"))).width(5), {"Arm", "ARM"},
                   {"Disarm", "DISARM"}, {"Reset", "RESET"}, item("Area to Time", "TIME").width(1.3)})})
            .when(Models::Drovanteer10),
        rule()}}};

// ALRMGRPFLAGS is shown in two places: user categories 1 to 8 are bits 8 to 15 in the grid, and
// the named options use bits 0 to 7 and 16 to 21. Keep the two apart when adding an option. In
// MENUFLAGS the number in a caption is the bit plus one, so bit 9 is "10. Isolate". Bit 23 is
// listed twice under opposite conditions, so a given model prints one of its two captions.
extern const ReportSpec TAlarmGroupRpt{
    .entry = "DoAlarmGroups_Report", .runner = "alarmgroups_report", .caption = "Alarm Group Report",
    .asks = kAsksPanelAndRange, .title = "Alarm Group Report", .batch = {8, "Alarm Groups"}, .table = "ALRMGRP",
    .order = {"DEVICENO"},
    .layout = {.heading = "Alarm Group Details", .legend = true, .record = {
        deviceHead("Alarm Grp No", "Name"),
        block({{"Time Zone", duringTimeZone("TIMEZONE")}, {"Alternate Alarm Group", "ALTALARMGRP"}}),
        grid(numbers(1, 16), {{"Areas", bitsOf("AREA", 16)}}).when(Models::V8),
        areaOfAlarmGroup().when(Models::Drovanteer10),
        grid(numbers(1, 8), {{"Usr Cat", bitsOf("ALRMGRPFLAGS", 8, 8)}}),
        namedBits("ALRMGRPFLAGS", {
            {0, "Modem Access"}, {AlarmControl, "Alarm System Control"}, {ResetOnly, "Alarm Reset only", Models::V8},
            {ArmAndResetOnly, "Arm & Reset Only", Models::V8}, {4, "Reset System Alarms"}, {ForUsers, "User Alarm Group"},
            {6, "Prompt with list of Areas"}, {7, "Keyboard Duress"}, {16, "Auto Isolate"}, {17, "Force Arming"},
            {18, "Prevent Forced Disarming"}, {DisarmOnly, "Disarm Only", Models::V8}, {20, "Prevent Arming"},
            {21, "Disable Auto-Deisolate"}}),
        namedBits("MENUFLAGS", {
            {0, "1. Panel Status"}, {1, "2. Input Unsealed"}, {2, "3. Input in Alarm"}, {3, "4. Input Isolated"},
            {4, "5. History"}, {5, "6. Test Report"}, {6, "7. Dial For Service"}, {7, "8. Film Counters"},
            {8, "9. Input text"}, {9, "10. Isolate"}, {10, "11. De-Isolate"}, {11, "12. Test Input"},
            {12, "13. Start Auto Test"}, {13, "14. Program Users"}, {14, "15. Time & Date"},
            {15, "16. De/Isolate RAS/DGP"}, {16, "17. En/Disable Service"}, {17, "18. Reset Camera"},
            {18, "19. Installer Menu"}, {19, "20. Door & Lift Groups"}, {20, "21. Holidays"}, {21, "22. Open Door"},
            {22, "23. Unlock,Lock,Dis/Enable"}, {23, "24. Print History", !Condition(Models::Newest)},
            {23, "24. Automation Control", Models::Newest}}),
        rule()}}};

extern const ReportSpec TVault_Rpt{
    .entry = "DoVault_Report", .runner = "vault_report", .caption = "Vault Report", .asks = kAsksPanel,
    .title = "Vault Report", .batch = {35, "Vault"}, .table = "VAULT",
    .layout = {.heading = "Vault Details", .legend = true, .record = {
        block(panelKey()), areaSet("AREAS"), rule()}}};

// Items has to be written out before the braces, since a bare braced list cannot be an operand of
// +.
extern const ReportSpec TLinkAreasRpt{
    .entry = "DoLinkedAreas_Report", .runner = "linkedareas_report", .caption = "Linked Areas Report",
    .asks = kAsksPanelAndRange, .title = "Area Link Report", .batch = {9, "Area Links"}, .table = "AREALK",
    .layout = {.heading = "Link to Area Details", .legend = true, .record = {
        block(panelKey() + Items{{"Area No", "DEVICENO"}}), areaSet("AREAS"), rule()}}};

// The six rows share the columns 1 to 16, so a column stands for the same area in each of them.
// The grid is for V8; other models get the head and the rule.
extern const ReportSpec TUserCatRpt{
    .entry = "DoUserCategory_Report", .runner = "usercategory_report", .caption = "User Category Report",
    .asks = kAsksPanelAndRange, .title = "User Category Report", .batch = {34, "User Categories"}, .table = "USRCAT",
    .layout = {.heading = "User Category Details", .legend = true, .record = {
        deviceHead("Cat No."),
        grid(numbers(1, 16), {
            {"Area To Time", bitsOf("AREATOTIME", 16)}, {"Area To Arm / Reset", bitsOf("AREATOARMRST", 16)},
            {"Alt. 1 Time", bitsOf("ALT1TIME", 16)}, {"Alt.1 Arm/Reset", bitsOf("ALT1ARMRST", 16)},
            {"Alt.2 Time", bitsOf("ALT2TIME", 16)}, {"Alt.2 Arm/Reset", bitsOf("ALT2ARMRST", 16)}})
            .when(Models::V8),
        rule()}}};
// clang-format on
