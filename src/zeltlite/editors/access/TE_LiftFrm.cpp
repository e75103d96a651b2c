/*
 * Describes the lift editor: one page of fields, and two checks on the record. landings() spreads
 * the boxes of 64 floors over eight columns of the record. faultOfFloors() compares the two floor
 * limits, while faultOfController() looks up the DGP that the lift's number belongs to. Both
 * return an empty text when there is nothing to object to.
 */
#include "zeltlite/editors/EditorEntry.h"
#include "zeltlite/editors/Expanders.h"

using namespace fields;

namespace {

constexpr const char* kOnController = "of the controller";

// Eight floors to a column.
FieldSpec landings() {
  std::vector<BitBox> floors;
  // The box captioned 10 has index 9, which gives bit 9 % 8 = 1 of LANDING2, since 9 / 8 + 1 = 2.
  // Each box names its own column, so sixteen boxes in a row on the page take in two columns.
  for (int floor = 0; floor < 64; ++floor)
    floors.push_back(bit(QString::number(floor + 1), floor % 8, QString("LANDING%1").arg(floor / 8 + 1)));
  return boxes("LANDING1", "", floors, 16);
}

QString faultOfFloors(const Row& lift, TDataModule1&) {
  // An empty last floor is not compared at all. Equal floors pass, so 5 and 5 are accepted, while
  // 6 and 5 are refused.
  const bool isAbove = !lift.isNothing("LASTFLOOR") && lift.integer("STARTFLOOR") > lift.integer("LASTFLOOR");
  return isAbove ? "The starting floor must not be above the last floor." : "";
}

// New offers the first free number, whose controller may have doors only.
QString faultOfController(const Row& lift, TDataModule1& site) {
  constexpr int kDoorsOnly = 1;
  const int expander = expanderOf(lift.integer("DEVICENO"));
  const Row stored = site.database.find("DGP", {site.system(), lift.value("DROVANTEERNO"), expander}).value_or(Row());
  // Only the low four bits of DGPTYP are compared, so 0x21 counts as doors only just like 0x01.
  if ((stored.integer("DGPTYP") & 0x0F) != kDoorsOnly) return {};
  return QString("DGP %1, which has this number, is a door controller. Lifts need a lift controller.").arg(expander);
}

}  // namespace

const EditorSpec TE_LiftFrm{
    .caption = "Lifts",
    .help = 44,
    .recordType = RecordType::Lift,
    .list = &TLiftsSrchLst,
    .report = "DoLifts_Report",
    .numberLabel = "Lift No",
    .number = {VFT_LIFT, VFT_LIFT_V10},
    .allUsed = "All lifts are currently used!\nPlease delete one or more entries if required.",
    .pages = {{"",
               {{"", {text("DESCRIPTION", "Lift Name").neverSent()}},
                {"",
                 {number("STARTFLOOR", "Starting Floor", VFT_FLOOR), number("LASTFLOOR", "Last Floor", VFT_FLOOR),
                  number("TOTALFLOORS", "Total Floors", VFT_FLOOR),
                  number("STARTRELAY", "Starting Relay", VFT_LIFT_RELAY).unit(kOnController),
                  number("STARTINPUT", "Starting Input", VFT_LIFT_INPUT).unit(kOnController),
                  reference("LIFTOVERRIDEGRP", "Lift Override Group", VFT_FLOORGROUP, TFloorGrpSrchlst),
                  reference("LIFTSECURITYGRP", "Lift Security Group", VFT_FLOORGROUP, TFloorGrpSrchlst),
                  number("SECURITYINPUT", "Security Input", VFT_GENERAL_0TO255).unit(kOnController),
                  number("LIFT_BANK", "Lift Bank No", VFT_LIFT_BANK), number("LIFT_CAR", "Lift Car No", VFT_LIFT_CAR)},
                 2},
                {"Options",
                 {boxes("LIFTFLAGS", "",
                        {{"Input Monitor Floor", 0},
                         {"Monitor High Level Floor Landings", 1},
                         {"Wait For Floor Selection", 2}},
                        3)}},
                {"Landings", {landings()}}}}},
    .checks = {{"DEVICENO", faultOfController}, {"STARTFLOOR", faultOfFloors}},
};

extern const WindowSpec kLiftEditor = editor("TE_LiftFrm", TE_LiftFrm);
