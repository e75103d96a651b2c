#include <QDate>

#include "core/work/defaults/DefaultRecords.h"
#include "zeltlite/editors/EditorEntry.h"

using namespace fields;

namespace {

// An editor of a few fields in the row of a panel's system options. A row that it has to make gets the default options:
// empty ones would switch tamper monitoring off with the next download.
class SharedOptionsForm : public TZeltForm {
 public:
  using TZeltForm::TZeltForm;

 protected:
  // The row may have been made for the other options, while the panel's own of these were never uploaded.
  bool replacesUnseen(int panel, const Row& row) override {
    const auto isUnknown = [&](const RecordField& field) { return row.isNothing(field.spec->name()); };
    return std::ranges::all_of(pages().fields(), isUnknown) && TZeltForm::replacesUnseen(panel, {});
  }

  void WriteRecord(const Row& changes) override {
    Row row = database().exists(table(), key()) ? Row() : defaultSystemOptions(model());
    row.merge(changes);
    TZeltForm::WriteRecord(row);
  }
};

EditorSpec sharedOptions(const char* caption, int help, RecordType recordType, std::vector<PageSpec> pages,
                         std::vector<SaveCheck> checks = {}) {
  return {
      .caption = caption,
      .help = help,
      .recordType = recordType,
      .table = "SYSOPT",
      .list = &TDrovaSrchlst,
      .report = "DoSystemOptions_Report",
      .without = {EditorCommand::New, EditorCommand::Delete},
      .describedInCaption = false,
      .pages = std::move(pages),
      .checks = std::move(checks),
  };
}

const EditorSpec kAutoReset =
    sharedOptions("Auto Reset", 21, RecordType::AutoReset,
                  {{"&Auto Reset",
                    {{"",
                      {number("TIMEBEFOREALARMISRESET", "Time Before Alarm is Reset", VFT_TIMESEC).unit("(Min)"),
                       reference("ALARMGROUPRESET", "Alarm Group To Use When Resetting",
                                 range("Alarm Group No.", 1, 255, 0), TAlarmGrpSrchlst)}}}}});

const EditorSpec kCustomRas =
    sharedOptions("Custom RAS Display", 28, RecordType::CustomRas,
                  {{"&Custom RAS Display", {{"", {text("CUSTOMRASTEXT", "Text", 32)}}}}}, {legalText("CUSTOMRASTEXT")});

const EditorSpec kNextService =
    sharedOptions("Next Service Call", 31, RecordType::NextService,
                  {{"&Next Service Call",
                    {{"",
                      {date("SERVICEDATE", "Date").unit("(dd/mm/yyyy)").years(1991, 2090).whenEmpty([](const Shown&) {
                         return QDate::currentDate();
                       }),
                       text("DESCRIPTION", "Text", 32)}}}}},
                  {notEmpty("SERVICEDATE", "Date must be entered"), legalText("DESCRIPTION")});

}  // namespace

extern const WindowSpec kAutoResetEditor = editor<SharedOptionsForm>("TE_AutoResetFrm", kAutoReset);
extern const WindowSpec kCustomRasEditor = editor<SharedOptionsForm>("TE_CustRasFrm", kCustomRas);
extern const WindowSpec kNextServiceEditor = editor<SharedOptionsForm>("TE_NextSrvCallFrm", kNextService);
