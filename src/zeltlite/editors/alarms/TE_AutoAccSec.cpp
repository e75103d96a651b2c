/*
 * Describes the editor for programs that disarm an alarm group's areas during a time zone and arm
 * them outside it. The spec is all the editor needs, and it adds one doubt about programs that
 * would never arm.
 */
#include "zeltlite/editors/EditorEntry.h"

using namespace fields;

// An empty time zone travels as number 0, which is always: the areas would never be armed.
static QString doubtAboutTimeZone(const Row& program, TDataModule1&) {
  // Without an alarm group the program touches no areas, so there is nothing to doubt. Program 5
  // with group 3 and no time zone is doubted; with time zone 2 it isn't.
  if (program.integer("TIMEZONENO") != 0 || program.integer("ALARMGRPNO") == 0) return {};
  return QString("With time zone 0, or none, program %1 gives access day and night.").arg(program.integer("DEVICENO"));
}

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
                  reference("ALARMGRPNO", "Alarm Group Number", VFT_ALARMGROUP, TAlarmGrpSrchlst),
                  note("The group's areas are disarmed during the time zone, and armed outside it.")}}}}},
    .checks = {legalText("DESCRIPTION")},
    .doubts = {doubtAboutTimeZone},
};

extern const WindowSpec kAutoAccessEditor = editor("TE_AutoAccSec", TE_AutoAccSec);
