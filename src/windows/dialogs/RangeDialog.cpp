/*
 * Builds one form for several questions: the RangeQuestion decides which rows show, and the start
 * values fill them. A change of panel number passes through panelChanged(), which sets the kind of
 * value that From and To take. accept() checks the fields in turn and closes only if all pass;
 * range() then reads them, with a blank as 0. isRangeWanted() is what both use to tell a range
 * from all records.
 */
#include "windows/dialogs/RangeDialog.h"

#include <QCheckBox>
#include <QFormLayout>
#include <QLabel>
#include <QVBoxLayout>

#include "core/site/TDataModule1.h"
#include "windows/dialogs/Questions.h"
#include "windows/widgets/Buttons.h"
#include "windows/widgets/Labels.h"
#include "windows/widgets/TypeAnew.h"
#include "windows/widgets/bound/TVEdit.h"

RangeDialog::RangeDialog(TDataModule1& site, const RangeQuestion& question, const DeviceRange& start, QWidget* from)
    : QDialog(from ? from->window() : nullptr),
      site_(site),
      question_(question),
      panel_(new TVEdit(question.all ? VFT_REPORT_DROVANTEERNO : VFT_DROVANTEER, ValueUse::Key)),
      controller_(new TVEdit(VFT_GENERAL_0TO65535, ValueUse::Key)),
      first_(new TVEdit(question.drovanteer10, ValueUse::Key)),
      last_(new TVEdit(question.drovanteer10, ValueUse::Key)),
      all_(new QCheckBox("&All")) {
  setWindowTitle(question.caption);
  auto* all = new QVBoxLayout(this);
  all->addWidget(boldLabel(question.title));
  auto* form = new QFormLayout;
  all->addLayout(form);  // first, or each row would show as a window of its own
  const struct {
    const char* label;
    TVEdit* edit;
    bool asked;
    int start;
  } rows[] = {{"&Drovanteer", panel_, question.panel, start.panel},
              {"&Controller", controller_, question.controller, start.controller},
              {"F&rom", first_, question.devices, start.first},
              {"&To", last_, question.devices, start.last}};
  for (const auto& row : rows) {
    form->addRow(row.label, row.edit);
    form->setRowVisible(row.edit, row.asked);
    // A start of 0 leaves a field blank, so that accept() can ask for it. The controller is the
    // exception and shows its 0.
    if (row.start > 0 || row.edit == controller_) row.edit->setNumber(row.start);
  }
  form->addRow("", all_);
  form->setRowVisible(all_, question.all && question.devices);

  all->addStretch();
  all->addWidget(dialogButtons(this));
  setMinimumWidth(320);

  connect(panel_, &QLineEdit::textChanged, this, &RangeDialog::panelChanged);
  connect(all_, &QCheckBox::toggled, this, [this] {
    first_->setEnabled(isRangeWanted());
    last_->setEnabled(isRangeWanted());
  });
  // Comes after the connection, so that a tick set here also disables From and To.
  all_->setChecked(start.all);
  // The panel number was filled in before the signal was connected, so its model has to be applied
  // by hand.
  panelChanged();
  (question.devices && (start.panel > 0 || !question.panel) ? first_ : panel_)->setFocus();
}

void RangeDialog::panelChanged() {
  const auto panel = panel_->number();
  // Blank while typing, or 0 for every panel: there is no one model to go by, and the kinds stay
  // as they were.
  if (!panel || *panel == 0) return;
  const ValueKind& kind = site_.isV8(*panel) ? question_.v8 : question_.drovanteer10;
  first_->SetValidateNo(kind);
  last_->SetValidateNo(kind);
}

bool RangeDialog::isRangeWanted() const {
  return question_.devices && !all_->isChecked();
}

DeviceRange RangeDialog::range() const {
  // Also true when the question has no device fields at all, not just when the box is ticked.
  return {.panel = panel_->number().value_or(0),
          .controller = controller_->number().value_or(0),
          .first = first_->number().value_or(0),
          .last = last_->number().value_or(0),
          .all = !isRangeWanted()};
}

void RangeDialog::accept() {
  const auto refuse = [this](TVEdit* edit, const QString& text) {
    showInformation(this, text);
    typeAnew(edit);
  };
  // A blank panel passes only where all records are wanted and the question allows that; range()
  // then gives 0, which stands for every panel.
  if (question_.panel && !panel_->number() && (isRangeWanted() || !question_.all))
    return refuse(panel_, "Drovanteer Number cannot be blank.");
  if (isRangeWanted()) {
    // Where "All" is offered, 0 is a possible panel number, but a range such as 1 to 20 needs one
    // panel.
    if (question_.all && panel_->number() == 0)
      return refuse(panel_, "A range is for one Drovanteer: enter its number, or choose \"All\".");
    if (!first_->number()) return refuse(first_, "\"From\" Device cannot be blank.");
    if (!last_->number()) return refuse(last_, "\"To\" Device cannot be blank.");
    // Both have a number by now. Equal ones pass: 5 to 5 is one device, while 9 to 5 is refused.
    if (*first_->number() > *last_->number()) {
      showError(this, question_.wrongOrder);
      return typeAnew(first_);
    }
    if (!first_->ValidateValue() || !last_->ValidateValue()) return;
  }
  if (!panel_->ValidateValue()) return;
  QDialog::accept();
}

// A cancelled dialog gives nullopt, which a caller can tell from a range whose numbers are all 0.
std::optional<DeviceRange> askRange(TDataModule1& site, const RangeQuestion& question, const DeviceRange& start,
                                    QWidget* from) {
  RangeDialog dialog(site, question, start, from);
  return dialog.exec() == QDialog::Accepted ? std::optional(dialog.range()) : std::nullopt;
}
