/*
 * Describes, as data alone, the editor that gives each panel link relay of a V8 panel its event
 * number.
 */
#include "zeltlite/editors/EditorEntry.h"

using namespace fields;

// The description is never sent to the panel, but legalText checks it all the same before it is
// saved.
const EditorSpec TE_PLRelayMapForm{
    .caption = "Panel Link Relay Map",
    .help = 64,
    .recordType = RecordType::PanelLinkRelayMap,
    .list = &TPanelLinkRelaySrchlst,
    .report = "DoPLRelayMap_Report",
    .numberLabel = "Panel Link Relay No",
    .number = VFT_PL_RELAY,
    .numberMissing = "Panel Link Relay Number must be entered",
    .allUsed = "All Panel Link Relays are currently used!\nPlease delete one or more entries as required.",
    .models = Models::V8,
    .pages = {{"", {{"", {eventFlag("EVENTNO", "Event Number"), text("DESCRIPTION", "Description").neverSent()}}}}},
    .checks = {legalText("DESCRIPTION")},
};

extern const WindowSpec kLinkRelayEditor = editor("TE_PLRelayMapForm", TE_PLRelayMapForm);
