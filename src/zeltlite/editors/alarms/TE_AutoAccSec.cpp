#include "zeltlite/editors/EditorEntry.h"

using namespace fields;

const EditorSpec TE_AutoAccSec{
    .caption = "Auto Access/Secure",
    .help = 24,
    .recordType = RecordType::AutoAccessSecure,
    .list = &TAutoAccSecSrchlst,
    .report = "DoAutoAccessSecure_Report",
    .numberLabel = "Program No",
    .number = VFT_AUTOACC_PROGNO,
    .allUsed = "All program numbers are currently used!\nPlease delete one or more entries if required.",
    .pages = {{"",
               {{"",
                 {text("DESCRIPTION", "Description").neverSent(),
                  reference("TIMEZONENO", "Timezone Number", VFT_TZ_ASSIGNMENT, TTimeZoneSrchlst),
                  reference("ALARMGRPNO", "Alarm Group Number", VFT_ALARMGROUP, TAlarmGrpSrchlst)}}}}},
    .checks = {legalText("DESCRIPTION")},
};

extern const WindowSpec kAutoAccessEditor = editor("TE_AutoAccSec", TE_AutoAccSec);
