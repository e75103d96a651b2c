/*
 * Describes the editor for input shunts: which input is shunted, by which relay, for how long, and
 * which event flags go with it. There is no form class, as the spec covers the whole behaviour.
 */
#include "zeltlite/editors/EditorEntry.h"

using namespace fields;

// Numbers given as a pair have a second kind for V10 numbering, and the RAS door is offered on
// Drovanteer10 only. The number beside each option is its bit in SHUNTFLAGS, so "Door Shunt In
// Access" (1) with "Entry/Exit Shunt" (5) is stored as 2 + 32 = 34. Changing one of these numbers
// would give stored records another meaning.
const EditorSpec TE_InputShuntfrm{
    .caption = "Input Shunt",
    .help = 34,
    .recordType = RecordType::InputShunt,
    .list = &TInputShuntSrchLst,
    .report = "DoInputShunt_Report",
    .numberLabel = "Shunt No",
    .number = {VFT_INPSHUNTNO, VFT_INPSHUNTNO_V10},
    .allUsed = "All shunts are currently used!\nPlease delete one or more entries if required.",
    .pages =
        {{"&Input Shunt",
          {{"", {text("DESCRIPTION", "Description").neverSent()}},
           {"",
            {reference("INPUTNOTOSHUNT", "Input number to Shunt", {VFT_INPSHUNT_INPUT, VFT_INPUT_V10}, TInputSrchlst),
             reference("RELAYNO", "Relay Number", {VFT_RELAY, VFT_RELAY_V10}, TRelaySrchlst),
             number("SHUNTTIME", "Shunt Time", VFT_TIMESEC).unit("s"),
             number("SHUNTWARNINGTIME", "Shunt Warning Time", VFT_TIMESEC).unit("s"),
             eventFlag("SHUNTEVENTNO", "Shunt Event Number"),
             eventFlag("SHUNTWARNINGNO", "Shunt Warning Number")
                 .when({}, {.kind = VFT_INPSHUNT_WARNING, .list = &TEventSrchlst, .isEventFlag = true}),
             reference("RASDOORNO", "RAS Door Number", {VFT_RAS, VFT_RAS_V10}, TRASSrchlst).on(Models::Drovanteer10)},
            2},
           {"Options",
            {boxes("SHUNTFLAGS", "",
                   {{"Door Open Command", 0},
                    {"Door Shunt In Access", 1},
                    {"Door Shunt in Secure", 2},
                    {"Cancel Door Event", 3},
                    {"Input Hold Event", 4},
                    {"Entry/Exit Shunt", 5},
                    {"Report Door Open/Close", 6}},
                   2)}}}}},
    .checks = {legalText("DESCRIPTION")},
};

extern const WindowSpec kInputShuntEditor = editor("TE_InputShuntfrm", TE_InputShuntfrm);
