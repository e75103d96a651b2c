#include "zeltlite/editors/EditorEntry.h"

using namespace fields;

namespace {

FieldSpec summary(const QString& column, const QString& label) {
  FieldSpec field = eventFlag(column, label);
  field.look.kind = VFT_EVENT_FLAG;
  return field;
}

FieldSpec areaSearch(const QString& column, const QString& label) {
  return reference(column, label, VFT_EVENT_FLAG, TEventSrchlst).on(Models::Drovanteer10);
}

}  // namespace

const EditorSpec TE_EventFlagsFrm{
    .caption = "Event Flags",
    .help = 38,
    .recordType = RecordType::EventFlags,
    .list = &TDrovaSrchlst,
    .report = "DoEventFlags_Report",
    // clang-format off
    .pages = {{"&Event Flags",
               {{"",
                 {summary("MAINFAILEVENTFLAG", "Mains Fail Event Flag"),
                  summary("LOWBATTERYEVENT", "Low battery Event Flag"),
                  summary("FUSEFAILEVENT", "Fuse fail Event Flag"),
                  summary("TAMPEREVENTFLAG", "Tamper Event Flag"),
                  summary("SIRENEVENTFLAG", "Siren Event Flag"),
                  summary("DGPISOLATEEVENT", "DGP Isolate Event Flag"),
                  summary("DGPOFFLINEEVENT", "DGP Offline Event Flag"),
                  summary("RASOFFLINEEVENT", "RAS Offline Event Flag"),
                  summary("DURESSEVENT", "Duress Event Flag"),
                  summary("FILMOUTEVENT", "Film Out Event Flag"),
                  summary("REPORTFAILEVENT", "Report Fail Event Flag"),
                  summary("TESTMODEEVENT", "Test Mode Event Flag"),
                  summary("ALLSECUREDEVENT", "All Secured Event Flag"),
                  summary("CONSOLETRIGGEREVENT", "Console trigger Event Flag"),
                  areaSearch("AREASEARCHSTARTEVENT", "Area Search Running Event Flag"),
                  areaSearch("AREASEARCHENDEVENT", "Area Search Done Event Flag")},
                 2}}}},
    // clang-format on
};

extern const WindowSpec kEventFlagsEditor = editor("TE_EventFlagsFrm", TE_EventFlagsFrm);
