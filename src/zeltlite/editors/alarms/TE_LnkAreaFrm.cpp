/*
 * Describes the editor that links an area to others. A V8 keeps the linked areas in AREAS, while a
 * Drovanteer10 keeps one area or group in AREAGROUPTYPE and AREAV10, so a record shows one of the
 * two fields.
 */
#include "zeltlite/editors/EditorEntry.h"

using namespace fields;

const EditorSpec TE_LnkAreaFrm{
    .caption = "Linked to Area",
    .help = 33,
    .recordType = RecordType::AreaLink,
    .list = &TAreaLinkSrchlst,
    .report = "DoLinkedAreas_Report",
    .numberLabel = "Area No",
    .number = {VFT_AREA, VFT_AREA_V10},
    .allUsed = "All areas are currently used!\nPlease delete one or more entries if required.",
    .pages = {{"",
               {{"",
                 {areas("AREAS", "Linked Areas").onlyOn(Models::V8).initially(1, {}),
                  areaOrGroup("AREAGROUPTYPE", "AREAV10", "Linked to").onlyOn(Models::Drovanteer10)}}}}},
};

extern const WindowSpec kAreaLinkEditor = editor("TE_LnkAreaFrm", TE_LnkAreaFrm);
