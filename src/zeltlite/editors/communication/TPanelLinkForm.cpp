#include <QLabel>

#include "core/site/TDataModule1.h"
#include "windows/widgets/bound/TVEdit.h"
#include "zeltlite/editors/EditorEntry.h"

using namespace fields;

namespace {

constexpr int kLinkedPanels = 16;
constexpr int kAreas = 16;
constexpr int kNoPriority = 255;
constexpr const char* kLinkAddress = "_LINKADDRESS";

// Panels on the link count from 0, their columns from 1.
QString priorityOf(int linked) {
  return QString("RPTPRIORITY%1").arg(linked + 1);
}

std::vector<FieldSpec> priorities() {
  std::vector<FieldSpec> all;
  for (int linked = 0; linked < kLinkedPanels; ++linked)
    all.push_back(number(priorityOf(linked), QString("Report Priority %1").arg(linked), VFT_PL_REPORT_PRIORITY)
                      .hint("Report Priority Allowed Range 0 to 15"));
  return all;
}

std::vector<FieldSpec> commonAreaLinks() {
  std::vector<FieldSpec> rows;
  for (int linked = 0; linked < kLinkedPanels; ++linked)
    rows.push_back(boxes(QString("COMMONAREALINK%1").arg(linked + 1), QString("Panel %1").arg(linked),
                         numberedBits(1, kAreas), kAreas)
                       .initially(0));
  return rows;
}

const EditorSpec kPanelLink{
    .caption = "Panel Link",
    .help = 62,
    .recordType = RecordType::PanelLink,
    .list = &TDrovaSrchlst,
    .report = "DoPanelLink_Report",
    .models = Models::V8,
    .pages = {{"Program",
               {{"",
                 {recordName("Description", TDrovaSrchlst, "DROVANTEERNO"), label(kLinkAddress, "Link Address"),
                  reference("COMMONAREA", "Common Area", VFT_PL_AREA, TAreaSrchlst)}},
                {"Report Priorities (empty: disabled)", priorities(), 4},
                {"Options",
                 {boxes("OPTIONS", "",
                        {{"Redirect printer", 0}, {"Use Port B for computer", 1}, {"Enable system flags", 2}}, 3)}},
                {"Mapped Panels Linked", {boxes("MAPPEDPNLLNK", "", numberedBits(0, kLinkedPanels), 8)}}}},
              {"Common Area Links", {{"Area", commonAreaLinks()}}}},
};

// The link of a V8 panel to others. Its address there comes from the panel alone, so no field holds it.
class TPanelLinkForm : public TZeltForm {
 public:
  TPanelLinkForm(Workspace& workspace, const EditorSpec& spec);

 protected:
  void loaded() override { emptyDisabledPriorities(); }
  void panelShown() override;
  void complete(Row& changes) override;
  QString warningBeforeDelete() override;
  QVariantList newKey() const override;

 private:
  QVariant linkAddress() const;  // nothing before the first upload
  void emptyDisabledPriorities();
};

}  // namespace

extern const WindowSpec kPanelLinkEditor = editor<TPanelLinkForm>("TPanelLinkForm", kPanelLink);

TPanelLinkForm::TPanelLinkForm(Workspace& workspace, const EditorSpec& spec) : TZeltForm(workspace, spec) {
  for (int linked = 0; linked < kLinkedPanels; ++linked)
    connect(pages().control<TVEdit>(priorityOf(linked)), &TVEdit::left, this, [this] { emptyDisabledPriorities(); });
}

QVariant TPanelLinkForm::linkAddress() const {
  return database().find(table(), key()).value_or(Row()).value("LINKADDRESS");
}

void TPanelLinkForm::panelShown() {
  const QVariant address = linkAddress();
  pages().control<QLabel>(kLinkAddress)->setText(address.isNull() ? "not uploaded" : address.toString());
}

// The record can't travel without an address.
void TPanelLinkForm::complete(Row& changes) {
  if (linkAddress().isNull()) changes.set("LINKADDRESS", 0);
}

QString TPanelLinkForm::warningBeforeDelete() {
  return model() == PanelModel::V8 ? "The Drovanteer gets the link address 0 and leaves the panel link." : "";
}

QVariantList TPanelLinkForm::newKey() const {
  if (!TFlushTable(database(), "DROVA").find({system()})) throw Refusal{"No drovanteers available."};
  return TZeltForm::newKey();
}

void TPanelLinkForm::emptyDisabledPriorities() {
  for (int linked = 0; linked < kLinkedPanels; ++linked)
    if (pages().number(priorityOf(linked)) == kNoPriority) pages().setValue(priorityOf(linked), {});
}
