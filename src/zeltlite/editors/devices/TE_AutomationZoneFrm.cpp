#include "zeltlite/editors/EditorEntry.h"

using namespace fields;

namespace {

FieldSpec level(const QString& column, const QString& label) {
  return number(column, label, VFT_GENERAL_0TO100);
}

}  // namespace

const EditorSpec TE_AutomationZoneFrm{
    .caption = "Automation Zones",
    .help = 2,
    .recordType = RecordType::AutomationZone,
    .list = &TAutomationZoneSrchlst,
    .numberLabel = "Automation Zone No",
    .number = VFT_AUTOMATION_ZONE,
    .numberMissing = "Automation Zone Number must be entered",
    .allUsed = "All automation zones are currently used!\nPlease delete one or more entries if required.",
    .models = Models::Newest,
    .wrongModel = "A Drovanteer10 (V10-06 or later) panel number must be entered.",
    .without = {EditorCommand::Print},
    .pages = {{"Automation &Zones",
               {{"", {description("Description")}},
                {"",
                 {lookup("PROTOCOLTYPE", "Type", "AUTOMATIONPROTOCOLTYPE").initially(0),
                  lookup("RAMPRATE", "Ramp Rate", "AUTOMATIONRAMPRATE").initially(0),
                  reference("RASNO", "RAS No", VFT_RAS_AUTOMATION, TRASSrchlst).initially(1),
                  number("BUSNO", "Network No", VFT_GENERAL_0TO255), number("GROUPNO", "Group No", VFT_GENERAL_0TO255),
                  number("APPNO", "App No", VFT_GENERAL_0TO255)},
                 2},
                {"Control Flags",
                 {boxes("CONTROLFLAGS", "",
                        {{"Enable Zone", 0},
                         {"Invert Trigger", 1},
                         {"Enable Quick Control", 2},
                         {"Enable Manual Control", 3},
                         {"Enable Logging", 5},
                         {"Manual Off Control", 6},
                         {"Manual On Control", 7}},
                        2)}},
                {"Switching",
                 {reference("TRIGGEREVENTFLAG", "Event Flag to Trigger Zone", VFT_EVENT, TEventSrchlst),
                  reference("TZTOACTIVATEZONE", "Time Zone to Trigger Zone", VFT_TZ_ASSIGNMENT, TTimeZoneSrchlst),
                  reference("TZTODISABLETRIGGER", "Time Zone to Disable Trigger", VFT_TZ_ASSIGNMENT, TTimeZoneSrchlst),
                  level("RAMPUPTOLEVEL", "When Zone Triggered set level to (%)"),
                  number("STAYONFOR", "When Triggered Zone on for (s)", VFT_GENERAL_0TO65535),
                  level("RAMPDOWNTOLEVEL", "When Zone Reset set level to (%)"),
                  reference("OUTPUTEVENTFLAG", "Zone Activates Event Flag", VFT_EVENT, TEventSrchlst),
                  level("SETEVENTFLAGATLEVEL", "Set Event Flag at Level (%)"),
                  level("RESETEVENTFLAGATLEVEL", "Reset Event Flag at Level (%)")},
                 2}}}},
    .checks = {legalText("DESCRIPTION")},
};

extern const WindowSpec kAutomationZoneEditor = editor("TE_AutomationZoneFrm", TE_AutomationZoneFrm);
