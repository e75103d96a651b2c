#include "zeltlite/editors/EditorEntry.h"
#include "zeltlite/editors/Followers.h"

using namespace fields;

static std::vector<FieldSpec> leds() {
  std::vector<FieldSpec> all;
  for (int led = 1; led <= 16; ++led)
    all.push_back(reference(QString("LED%1AREA").arg(led), QString("LED %1 Area").arg(led), VFT_AREA_V10, TAreaSrchlst)
                      .on(Models::Drovanteer10)
                      .initially({}, led));
  return all;
}

static std::vector<Followers> followersOfStation(const Shown& station) {
  std::vector<Followers> all = groupsOfDoor(station);
  all.insert(all.end(), {followersBy(station, "Doors", "DOOR", {"AUTHRAS"}),
                         followersBy(station, "Input Shunts", "INPTSHNT", {"RASDOORNO"})});
  return all;
}

const EditorSpec TE_RasForm{
    .caption = "Arming Station",
    .help = 40,
    .recordType = RecordType::ArmingStation,
    .list = &TRASSrchlst,
    .report = "DoArmingStation_Report",
    .numberLabel = "Arming Station No",
    .number = {VFT_RAS, VFT_RAS_V10},
    .allUsed = "All arming stations are currently used!\nPlease delete one or more entries if required.",
    .dependents = {{"DOORGRPI", "SUBDEVNO", RecordType::DoorGroup}},
    .followers = followersOfStation,
    .pages = {{"Arming &Station",
               {{"", {description("Arming Station Location")}},
                {"",
                 {reference("AREAGROUP", "Area Alarm Group", VFT_ALARMGROUP, TAlarmGrpSrchlst),
                  reference("MENUALARMGROUP", "Menu Alarm Group", VFT_ALARMGROUP, TAlarmGrpSrchlst),
                  number("RELAYCONTROLGROUP", "Relay Control Group", VFT_RELAY_CONTROL_GROUP)
                      .when({isModel(Models::Drovanteer10)},
                            {.label = "Relay No", .kind = VFT_RELAY_V10, .list = &TRelaySrchlst}),
                  eventFlag("DOOREVENTFLAG", "Door Event Flag"),
                  eventFlag("DOOREVENTFLAG2", "Door Event Flag 2").on(Models::Newest),
                  number("ACTIVETIME", "Time to Trigger (s)", VFT_GENERAL_0TO65535).on(Models::Newest)},
                 2},
                {"Options",
                 {boxes("SPECIALFLAGS", "", {{"Poll Ras", 7}}, 1),
                  boxes("RASFLAGS", "",
                        {{"LCD Arming Station", 0},
                         {"Toggle Keyboard Control", 5},
                         {"Enter Key open Door Only", 7},
                         {"Door Event On Alarm Codes", 4},
                         {"Display Shunt On RAS", 12},
                         {"Arm/Disarm using one key", 13},
                         {"Card Auto Disarm", 14},
                         {"Card Always Arms/Disarms", 15},
                         {"Reset From RAS without Code", 2},
                         {"Restrict user Category on Disarm", 11},
                         {"Card Arms after 3 Badges", 8},
                         bit("Restrict if Areas Secured", 9).locked(),
                         {"Code And Card", 10},
                         bit("Restrict to Local Drovanteer", 1).locked()},
                        2)}}}},
              {"RAS &LED Mapping", {{"", leds(), 2}}}},
    .checks = {legalText("DESCRIPTION"), notEmpty("AREAGROUP", "\"Area Alarm Group\" must be set."),
               notEmpty("MENUALARMGROUP", "\"Menu Alarm Group\" must be set.")},
};

extern const WindowSpec kArmingStationEditor = editor("TE_RasForm", TE_RasForm);
