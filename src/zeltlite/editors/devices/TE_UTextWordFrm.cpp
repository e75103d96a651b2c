#include "zeltlite/editors/EditorEntry.h"

using namespace fields;

const EditorSpec TE_UTextWordFrm{
    .caption = "User Defined Text Words",
    .help = 58,
    .recordType = RecordType::TextWord,
    .list = &TUsrTxtWordsSrchlst,
    .report = "DoTextWords_Report",
    .numberLabel = "Text No",
    .number = {VFT_TEXTWORD_PROG, VFT_TEXTWORD_PROG_V10},
    .allUsed = "All text numbers are currently used!\nPlease delete one or more entries if required.",
    .models = kPanelsWithWords,
    .wrongModel = "Text Words programmimg is not required for Drovanteer10 panel which supports descriptions.",
    .notice = {5000, 0},
    .pages = {{"", {{"", {text("DESCRIPTION", "Text Word")}}}}},
    .checks = {legalText("DESCRIPTION")},
};

extern const WindowSpec kTextWordEditor = editor("TE_UTextWordFrm", TE_UTextWordFrm);
