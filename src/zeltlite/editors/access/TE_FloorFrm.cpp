/*
 * Describes the editor for floors, whose records just give a number a description, stay in the
 * FLOOR table without transfer to panels, and are followed by the floor groups that name the floor
 * in SUBDEVNO.
 */
#include "zeltlite/editors/EditorEntry.h"
#include "zeltlite/editors/Followers.h"

const EditorSpec TE_FloorFrm{
    .caption = "Floor",
    .help = 45,
    .recordType = RecordType::Floor,
    .table = "FLOOR",
    .transfers = false,
    .list = &TFloorSrchlst,
    .report = "DoFloor_Report",
    .numberLabel = "Floor No",
    .number = VFT_FLOOR_NODISABLE,
    .allUsed = "All floors are currently used!\nPlease delete one or more entries if required.",
    .followers =
        [](const Shown& floor) { return std::vector{followersBy(floor, "Floor Groups", "FLRGRPI", {"SUBDEVNO"})}; },
    .pages = {{"", {{"", {fields::text("DESCRIPTION", "Description")}}}}},
};

extern const WindowSpec kFloorEditor = editor("TE_FloorFrm", TE_FloorFrm);
