#include "zeltlite/editors/EditorEntry.h"
#include "zeltlite/editors/Expanders.h"
#include "zeltlite/editors/Followers.h"

using namespace fields;

namespace {

constexpr int kStandard = 0;  // DGPTYP
constexpr int kExpanderChanged = 6002;

// Panels have others than are offered here. Such an expander keeps its type.
QString faultOfType(const Row& expander, TDataModule1& site) {
  const QVariantList key{site.system(), expander.value("DROVANTEERNO"), expander.value("DEVICENO")};
  const Row stored = site.database.find("DGP", key).value_or(Row());
  return expander.isNothing("DGPTYP") && stored.isNothing("DGPTYP") ? "DGP must have a type selected." : "";
}

QString faultOfControllerNumber(const Row& expander, TDataModule1& site) {
  const bool isV8 = site.isV8(expander.integer("DROVANTEERNO"));
  const ValueKind controllers = isV8 ? VFT_DOORCONTROLLER : VFT_DOORCONTROLLER_V10;
  if (expander.integer("DGPTYP") == kStandard || check(controllers, expander.text("DEVICENO")).isEmpty()) return {};
  return QString("DGP number for Door or Lift Controllers\nhas to be between %1").arg(isV8 ? "1-12" : "1-12 or 17-28");
}

const EditorSpec kExpanders{
    .caption = "Data Gathering Panel",
    .help = 22,
    .recordType = RecordType::Dgp,
    .list = &TDGPSrchlst,
    .report = "DoDGP_Report",
    .numberLabel = "DGP No",
    .number = {VFT_DGP, VFT_DGP_V10},
    .numberMissing = "DGP must be entered",
    .allUsed = "All DGPs are currently used!\nPlease delete one or more entries if required.",
    .notice = {5000, kExpanderChanged},
    .followers = devicesOfExpander,
    .pages = {{"",
               {{"",
                 {description("Description").initially(nameIn("CONTRLR")), check("POLLDGP", "Poll DGP"),
                  note(noteAboutInputs)}},
                {"", {radio("DGPTYP", "DGP Type", numbered({"Standard", "Door Controller", "Lift Controller"}), 3)}}}}},
    .checks = {legalText("DESCRIPTION"), {"DGPTYP", faultOfType}, {"DGPTYP", faultOfControllerNumber}},
};

// Expanders. One that is a controller shares its name with that record.
class TE_DGPFrm : public TZeltForm {
 public:
  using TZeltForm::TZeltForm;

 protected:
  void WriteRecord(const Row& changes) override {
    TZeltForm::WriteRecord(changes);
    copyName(database(), "DGP", "CONTRLR", key());
  }
};

}  // namespace

extern const WindowSpec kExpanderEditor = editor<TE_DGPFrm>("TE_DGPFrm", kExpanders);
