#include "zeltlite/editors/EditorEntry.h"
#include "zeltlite/editors/Followers.h"

using namespace fields;

// Panels know regions only by the numbers that their doors name. A record gives such a number a name.
const EditorSpec TE_regionFrm{
    .caption = "Region",
    .help = 52,
    .recordType = RecordType::Region,
    .table = "REGION",
    .transfers = false,
    .list = &TRegionSrchlst,
    .report = "DoRegions_Report",
    .numberLabel = "Region No",
    .number = VFT_REGION,
    .numberMissing = "Region Number must be entered",
    .allUsed = "All regions are currently used!\nPlease delete one or more entries if required.",
    .followers =
        [](const Shown& region) {
          return std::vector{followersBy(region, "Doors", "DOOR", {"REGIONIN", "REGIONOUT"})};
        },
    .pages = {{"", {{"", {text("DESCRIPTION", "Description")}}}}},
    .checks = {legalText("DESCRIPTION")},
};

extern const WindowSpec kRegionEditor = editor("TE_regionFrm", TE_regionFrm);
