#include "zeltlite/editors/EditorEntry.h"

using namespace fields;

namespace {

const EditorSpec kAutoAccess{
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
};

class TE_AutoAccSec : public TZeltForm {
 public:
  using TZeltForm::TZeltForm;

 protected:
  // The panel takes none for the 24 hour time zone, and would never secure its areas. Whoever wants that has 0 then. An
  // unused program comes from the panel with 0, which nobody has chosen.
  void ValidateRecord(const Row& program) override {
    if (program.integer("TIMEZONENO") != 0 || program.integer("ALARMGRPNO") == 0) return;
    const bool isChosen = !program.isNothing("TIMEZONENO") &&
                          (pages().changes().has("TIMEZONENO") || stored().integer("ALARMGRPNO") != 0);
    if (isChosen) return;
    if (!confirm("With time zone 0, or none, this program gives access day and night.\nSave it all the same?",
                 Buttons::NoByDefault))
      throw Stopped();
    pages().setValue("TIMEZONENO", 0);
  }
};

}  // namespace

extern const WindowSpec kAutoAccessEditor = editor<TE_AutoAccSec>("TE_AutoAccSec", kAutoAccess);
