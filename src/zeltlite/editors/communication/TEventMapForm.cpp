/*
 * Describes the editor for the event map of a V8 panel, whose records join a panel address, a type
 * and an area or relay with an event flag. Conditions on the type govern the area field, so no
 * form class is needed.
 */
#include "zeltlite/editors/EditorEntry.h"

using namespace fields;

namespace {
// From None as 0 to Relay as 4 the values follow the EM_TYPE list, and the two must change
// together.
enum class Mapped { Unknown = -1, None, Access, Secure, Alarm, Relay };
}

// EM_AREA is locked until a type is chosen. Types 1 to 3 offer the list of areas; a relay gets
// none.
const EditorSpec TEventMapForm{
    .caption = "Event Mapper",
    .help = 63,
    .recordType = RecordType::PanelLinkEventMap,
    .list = &TEventMapSrchlst,
    .report = "DoPLEventMap_Report",
    .numberLabel = "Record Number",
    .number = VFT_PL_RECNO,
    .numberMissing = "Record number cannot be blank.",
    .allUsed = "All event map records are currently used!\nPlease delete one or more entries if required.",
    .models = Models::V8,
    .pages =
        {{"",
          {{"",
            {text("EM_DESCRIPTION", "Description").neverSent(),
             number("EM_ADDRESS", "Panel", range("Address", 0, 15)).refusal("Panel number must be between 0 and 15"),
             combo("EM_TYPE", "Type", numbered({"None", "Access", "Secure", "Alarm", "Relay"})),
             number("EM_AREA", "Area / Relay", VFT_PLEVNTMAP_AREA)
                 .refusal("Area/Relay number must be between 1 and 16")
                 .enabledWhen({isNot("EM_TYPE", {Mapped::Unknown, Mapped::None})})
                 .when({is("EM_TYPE", {Mapped::Access, Mapped::Secure, Mapped::Alarm})}, {.list = &TAreaSrchlst}),
             eventFlag("EM_EVENTFLAG", "Event Flag").refusal("Event Flag number must be between 0 and 255")}}}}},
    .checks = {legalText("EM_DESCRIPTION")},
};

extern const WindowSpec kEventMapEditor = editor("TEventMapForm", TEventMapForm);
