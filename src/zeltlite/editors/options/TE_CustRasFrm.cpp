#include "zeltlite/editors/EditorEntry.h"
#include "zeltlite/editors/options/SharedOptionsForm.h"

using namespace fields;

const EditorSpec TE_CustRasFrm{
    .caption = "Custom RAS Display",
    .help = 28,
    .recordType = RecordType::CustomRas,
    .table = "SYSOPT",
    .list = &TDrovaSrchlst,
    .report = "DoSystemOptions_Report",
    .without = {EditorCommand::New, EditorCommand::Delete},
    .describedInCaption = false,
    .pages = {{"&Custom RAS Display", {{"", {text("CUSTOMRASTEXT", "Text", 32)}}}}},
    .checks = {legalText("CUSTOMRASTEXT")},
};

extern const WindowSpec kCustomRasEditor = editor<SharedOptionsForm>("TE_CustRasFrm", TE_CustRasFrm);
