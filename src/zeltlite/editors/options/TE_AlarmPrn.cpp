#include "zeltlite/editors/EditorEntry.h"

using namespace fields;

namespace {

const EditorSpec kAlarmPrinter{
    .caption = "Alarm Printer",
    .help = 36,
    .recordType = RecordType::AlarmPrinter,
    .list = &TDrovaSrchlst,
    .report = "DoAlarmPrinter_Report",
    .models = Models::V8,
    .pages = {{"&Alarm Printer",
               {{"",
                 {lookup("PRINTERTYPE", "Printer Type", "PRNTYPES"),
                  reference("PRINTDURINGTZ", "Print During TZ", VFT_TZ_ASSIGNMENT, TTimeZoneSrchlst)}},
                {"Options",
                 {boxes("FLAGS", "",
                        {{"Real Time Printing", 0},
                         {"Alarm Events", 1},
                         {"Access Control Events", 2},
                         {"Dump Outside TZ", 3},
                         {"Printer Port connected to KORV", 4}},
                        2)}}}}},
};

// A V8 panel always has printer options. Only those that are left over on a converted panel can be deleted.
class TE_AlarmPrn : public TZeltForm {
 public:
  using TZeltForm::TZeltForm;

 protected:
  bool isAllowed(EditorCommand command) const override {
    const bool isLeftOver = !isNew() && model() != PanelModel::V8;
    return (command != EditorCommand::Delete || isLeftOver) && TZeltForm::isAllowed(command);
  }
};

}  // namespace

extern const WindowSpec kAlarmPrinterEditor = editor<TE_AlarmPrn>("TE_AlarmPrn", kAlarmPrinter);
