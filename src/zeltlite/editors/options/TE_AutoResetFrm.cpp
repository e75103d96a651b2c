#include "zeltlite/editors/EditorEntry.h"
#include "zeltlite/editors/options/SharedOptionsForm.h"

using namespace fields;

const EditorSpec TE_AutoResetFrm{
    .caption = "Auto Reset",
    .help = 21,
    .recordType = RecordType::AutoReset,
    .table = "SYSOPT",
    .list = &TDrovaSrchlst,
    .report = "DoSystemOptions_Report",
    .without = {EditorCommand::New, EditorCommand::Delete},
    .describedInCaption = false,
    .pages = {{"&Auto Reset",
               {{"",
                 {number("TIMEBEFOREALARMISRESET", "Time Before Alarm is Reset", VFT_TIMESEC).unit("(Min)"),
                  reference("ALARMGROUPRESET", "Alarm Group To Use When Resetting", range("Alarm Group No.", 1, 255, 0),
                            TAlarmGrpSrchlst)}}}}},
};

extern const WindowSpec kAutoResetEditor = editor<SharedOptionsForm>("TE_AutoResetFrm", TE_AutoResetFrm);
