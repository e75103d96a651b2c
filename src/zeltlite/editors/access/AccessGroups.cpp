#include "core/records/ArmingStationNumbers.h"
#include "zeltlite/editors/EditorEntry.h"
#include "zeltlite/editors/Followers.h"
#include "zeltlite/editors/GroupEditor.h"

// Door groups and floor groups: where their users may go, each place in its time zone.

using namespace fields;

namespace {

// The readers of arming stations open doors too.
constexpr SearchListInfo kDoorsAndStations{
    .table = "Door",
    .caption = "Door List",
    .source = R"((SELECT "DEVICENO", "DESCRIPTION" FROM (SELECT "SYSTEMNO", "DROVANTEERNO", "DEVICENO", "DESCRIPTION"
                  FROM "DOOR" UNION ALL SELECT "SYSTEMNO", "DROVANTEERNO", "DEVICENO", "DESCRIPTION" FROM "RAS") "D"
                  WHERE ("SYSTEMNO" = ? OR CAST(? AS INTEGER) = 0) AND ("DROVANTEERNO" = ? OR CAST(? AS INTEGER) = 0)))"};

PageSpec groupPage(const QString& table, const QString& places, const FieldSpec& place) {
  const FieldSpec timeZone =
      reference("TIMEZONE", "Timezone", {VFT_TIMEZONE, VFT_TIMEZONE_V10}, TTimeZoneSrchlst).initially(0);
  return {"", {{"", {description("Description")}}, {"", {detail(table, places, {place, timeZone})}}}};
}

// A mistyped number would open no door. But a panel may have groups with doors that aren't stored here: these stay.
QString faultOfDoors(const Row& group, TDataModule1& site) {
  const QVariantList panel{site.system(), group.integer("DROVANTEERNO")};
  for (const QVariant& row : group.value("_DOORGRPI").toList()) {
    const int door = row.toList().front().toInt();
    if (!site.database.exists(isArmingStation(door) ? "RAS" : "DOOR", panel + QVariantList{door}) &&
        !site.database.exists("DOORGRPI", panel + QVariantList{group.integer("DEVICENO"), door}))
      return QString("Door %1 does not exist").arg(door);
  }
  return {};
}

// An empty one would travel as time zone 0, which is always.
SaveCheck haveTimeZones(const QString& rows, const QString& name) {
  return {rows, [=](const Row& group, TDataModule1&) {
            for (const QVariant& row : group.value(rows).toList())
              if (const QVariantList place = row.toList(); place[1].isNull())
                return QString("%1 %2 needs a time zone").arg(name).arg(place[0].toInt());
            return QString();
          }};
}

Followers liftsOfGroup(const Shown& group) {
  return followersBy(group, "Lifts", "LIFTS", {"LIFTOVERRIDEGRP", "LIFTSECURITYGRP"});
}

}  // namespace

const EditorSpec TInstall_DoorGroup{
    .caption = "Door Groups",
    .help = 46,
    .recordType = RecordType::DoorGroup,
    .list = &TDoorGrpSrchlst,
    .report = "DoDoorGrp_Report",
    .numberLabel = "Door Group No",
    .number = VFT_DOORGROUP_PROG,
    .allUsed = "All door groups are currently used!\nPlease delete one or more entries if required.",
    .keyInCaption = false,
    .cancelStaysNew = true,
    .followers = [](const Shown& group) { return std::vector{usersOfGroup(group, GroupKind::Door)}; },
    .pages = {groupPage(
        "DOORGRPI", "Doors",
        reference("SUBDEVNO", "Door", {range("Door No.", 1, 64), range("Door No.", 1, 128)}, kDoorsAndStations))},
    .checks = {legalText("DESCRIPTION"), {"_DOORGRPI", faultOfDoors}, haveTimeZones("_DOORGRPI", "Door")},
};

const EditorSpec TInstall_FloorGroup{
    .caption = "Floor Groups",
    .help = 49,
    .recordType = RecordType::FloorGroup,
    .list = &TFloorGrpSrchlst,
    .report = "DoFloorGrp_Report",
    .numberLabel = "Floor Group No",
    .number = VFT_FLOORGROUP,
    .allUsed = "All floor groups are currently used!\nPlease delete one or more entries if required.",
    .keyInCaption = false,
    .cancelStaysNew = true,
    .followers =
        [](const Shown& group) {
          return std::vector{usersOfGroup(group, GroupKind::Floor), liftsOfGroup(group)};
        },
    .leaves = [](const Shown& group) { return std::vector{liftsOfGroup(group)}; },
    .pages = {groupPage("FLRGRPI", "Floors", reference("SUBDEVNO", "Floor", VFT_FLOOR_NODISABLE, TFloorSrchlst))},
    .checks = {legalText("DESCRIPTION"), haveTimeZones("_FLRGRPI", "Floor")},
};

extern const WindowSpec kDoorGroupEditor = editor<GroupEditor>("TInstall_DoorGroup", TInstall_DoorGroup);
extern const WindowSpec kFloorGroupEditor = editor<GroupEditor>("TInstall_FloorGroup", TInstall_FloorGroup);
