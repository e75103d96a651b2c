#include <QDate>

#include "zeltlite/editors/EditorEntry.h"
#include "zeltlite/editors/options/SharedOptionsForm.h"

using namespace fields;

const EditorSpec TE_NextSrvCallFrm{
    .caption = "Next Service Call",
    .help = 31,
    .recordType = RecordType::NextService,
    .table = "SYSOPT",
    .list = &TDrovaSrchlst,
    .report = "DoSystemOptions_Report",
    .without = {EditorCommand::New, EditorCommand::Delete},
    .describedInCaption = false,
    .pages = {{"&Next Service Call",
               {{"",
                 {date("SERVICEDATE", "Date").unit("(dd/mm/yyyy)").years(1991, 2090).whenEmpty([](const Shown&) {
                    return QDate::currentDate();
                  }),
                  text("DESCRIPTION", "Text", 32)}}}}},
    .checks = {notEmpty("SERVICEDATE", "Date must be entered"), legalText("DESCRIPTION")},
};

extern const WindowSpec kNextServiceEditor = editor<SharedOptionsForm>("TE_NextSrvCallFrm", TE_NextSrvCallFrm);
