/*
 * Declares the editor for soft time zones as plain data, from which the general editor gets its
 * one page, its checks and its texts, so no class is needed here. A zone holds just a description
 * and the relay that it follows.
 */
#include "core/work/defaults/DefaultRecords.h"
#include "zeltlite/editors/EditorEntry.h"
#include "zeltlite/editors/Followers.h"

using namespace fields;

// Number 25 is every panel's own "Service".
const EditorSpec TE_SoftTzFrm{
    .caption = "Soft Time Zone",
    .help = 53,
    .recordType = RecordType::SoftTimeZone,
    .list = &TSoftTzSrchlst,
    .report = "DoTZtoFollowRelays_Report",
    .numberLabel = "Soft Time Zone No",
    .number = VFT_SOFTTZ,
    .allUsed = "All soft time zones are currently used!\nPlease delete one or more entries if required.",
    .fill = CreateDefaultServiceTimeZone,
    .fixed = FixedRecords{{25, 25},
                          FixedRecords::Changing,
                          "Soft Time Zone 25 can not be deleted.",
                          "Soft Time Zone 25 is read-only."},
    .followers = followersOfTimeZone,
    .leaves = whateverNamesTimeZone,
    .pages = {{"",
               {{"",
                 {description("Description"),
                  reference("RELAYTOEFFECTTZ", "Follows Relay No", {VFT_RELAY, VFT_RELAY_V10}, TRelaySrchlst)}}}}},
    .checks = {legalText("DESCRIPTION")},
};

// A const at namespace scope is private to its file unless it is declared extern.
extern const WindowSpec kSoftTimeZoneEditor = editor("TE_SoftTzFrm", TE_SoftTzFrm);
