/*
 * Lets the operator choose which records and fields the shown record is applied to, then runs that
 * work in steps and shows how far it is. apply() checks the options, hands them to work_.start()
 * and takes the returned count as the length of the progress bar; goOn() then calls work_.step()
 * through steps_ until that count is reached. A run that isn't cancelled ends in accept(), a
 * cancelled one in reject(), and failure_ keeps the error, if there was one, for the caller.
 */
#include "windows/editor/bulk/TBulkSaveOptionsForm.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QRadioButton>
#include <QVBoxLayout>

#include "core/site/TDataModule1.h"
#include "windows/dialogs/Questions.h"
#include "windows/widgets/TypeAnew.h"
#include "windows/widgets/bound/TVEdit.h"

TBulkSaveOptionsForm::TBulkSaveOptionsForm(TDataModule1& site, const EditorSpec& spec, int panel, Work work,
                                           QWidget* from)
    : QDialog(from->window()),
      site_(site),
      spec_(spec),
      work_(std::move(work)),
      all_(new QRadioButton("All records in current &set")),
      range_(new QRadioButton("&Range of records")),
      panel_(new TVEdit(VFT_DROVANTEER, ValueUse::Key)),
      first_(new TVEdit(spec.number.drovanteer10, ValueUse::Key)),
      last_(new TVEdit(spec.number.drovanteer10, ValueUse::Key)),
      createNew_(new QCheckBox("Create &new records")),
      onlyModified_(new QRadioButton("Only &modified field values")),
      progress_(new QProgressBar),
      count_(new QLabel),
      steps_(site.database) {
  setWindowTitle(spec.bulkSave);
  auto* target = new QGroupBox("Apply to");
  auto* rows = new QFormLayout(target);
  rows->addRow(all_);
  rows->addRow(range_);
  rows->addRow("&Drovanteer", panel_);
  rows->addRow("&From", first_);
  rows->addRow("&To", last_);
  rows->addRow("", createNew_);
  // With panel 0 the row stays hidden, and ValidateOptions() then neither asks for the number nor
  // looks it up.
  rows->setRowVisible(panel_, panel > 0);
  auto* fields = new QGroupBox("Save");
  auto* choice = new QVBoxLayout(fields);
  choice->addWidget(onlyModified_);
  choice->addWidget(new QRadioButton("All standard field &values"));
  auto* buttons = new QDialogButtonBox(QDialogButtonBox::Close | QDialogButtonBox::Cancel);
  close_ = buttons->button(QDialogButtonBox::Close);
  cancel_ = buttons->button(QDialogButtonBox::Cancel);
  cancel_->setEnabled(false);
  apply_ = buttons->addButton("&Apply", QDialogButtonBox::AcceptRole);
  auto* all = new QVBoxLayout(this);
  for (QWidget* widget :
       {static_cast<QWidget*>(target), static_cast<QWidget*>(fields), static_cast<QWidget*>(progress_),
        static_cast<QWidget*>(count_), static_cast<QWidget*>(buttons)})
    all->addWidget(widget);
  progress_->hide();
  all_->setChecked(true);
  onlyModified_->setChecked(true);
  if (panel > 0) panel_->setNumber(panel);
  // The signals are connected further down, so the first state of the edits has to be set by hand
  // here.
  panelChanged();
  enableRange();

  connect(range_, &QRadioButton::toggled, this, &TBulkSaveOptionsForm::enableRange);
  connect(panel_, &QLineEdit::textChanged, this, &TBulkSaveOptionsForm::panelChanged);
  connect(buttons, &QDialogButtonBox::accepted, this, &TBulkSaveOptionsForm::apply);
  connect(buttons, &QDialogButtonBox::rejected, this, &TBulkSaveOptionsForm::reject);
  // finished is emitted after accept() as well as reject(), so steps_ is told to stop whichever
  // way the dialog ends.
  connect(this, &QDialog::finished, &steps_, &Steps::cancel);
  connect(&steps_, &Steps::progressed, this, [this](const LongJob::Progress& progress) {
    progress_->setValue(int(progress.done));
    count_->setText(QString("%1 of %2").arg(progress.done).arg(progress.total));
  });
  // The error is stored before accept(), so the caller finds it as soon as the dialog closes. A
  // cancelled run doesn't close the dialog here: reject() does that, or resumes the run.
  connect(&steps_, &Steps::finished, this, [this](const LongJob::Outcome& outcome) {
    failure_ = outcome.error;
    if (!outcome.cancelled) accept();
  });
}

void TBulkSaveOptionsForm::panelChanged() {
  const ValueKind& kind = spec_.number.of(site_.model(panel_->number().value_or(0)));
  first_->SetValidateNo(kind);
  last_->SetValidateNo(kind);
}

void TBulkSaveOptionsForm::enableRange() {
  for (QWidget* widget : {static_cast<QWidget*>(panel_), static_cast<QWidget*>(first_), static_cast<QWidget*>(last_),
                          static_cast<QWidget*>(createNew_)})
    widget->setEnabled(range_->isChecked());
}

BulkSaveOptions TBulkSaveOptionsForm::ReadOptions() const {
  // The numbers are filled in even without a range, so isRange has to be looked at first.
  // createNew_ keeps its tick while it is disabled, hence the second test: ticked, then switched
  // to all records, it gives false.
  return {.OnlyModified = onlyModified_->isChecked(),
          .isRange = range_->isChecked(),
          .PanelNo = panel_->number().value_or(0),
          .FirstNo = first_->number().value_or(0),
          .LastNo = last_->number().value_or(0),
          .CreateNew = range_->isChecked() && createNew_->isChecked()};
}

bool TBulkSaveOptionsForm::ValidateOptions() {
  if (!range_->isChecked()) return true;
  const struct {
    TVEdit* edit;
    const char* name;
  } edits[] = {{last_, "'To'"}, {first_, "'From'"}, {panel_, "'Drovanteer'"}};
  for (const auto& [edit, name] : edits)
    if (!edit->isHidden() && edit->text().isEmpty()) {
      showError(this, QString("Range cannot be blank: ") + name);
      typeAnew(edit);
      return false;
    }
  // Both numbers are optionals, and an empty one is less than any number. Without the first test,
  // a From of 5 beside an unreadable To would be reported as From > To. From 20 to 10 is refused,
  // 10 to 10 passes.
  if (last_->number() && first_->number() > last_->number()) {
    showError(this, "Invalid range specified: From > To");
    typeAnew(first_);
    return false;
  }
  return (panel_->isHidden() || validatePanel()) && first_->ValidateValue() && last_->ValidateValue();
}

bool TBulkSaveOptionsForm::validatePanel() {
  if (!panel_->ValidateValue()) return false;
  if (site_.database.exists("DROVA", {site_.system(), *panel_->number()})) return true;
  showError(this, QString("Drovanteer %1 does not exist").arg(*panel_->number()));
  typeAnew(panel_);
  return false;
}

void TBulkSaveOptionsForm::apply() {
  if (!ValidateOptions()) return;
  const auto count = work_.start(ReadOptions());
  // Nothing has been started yet, so reject() closes the dialog without its question.
  if (!count) return reject();
  for (QGroupBox* group : findChildren<QGroupBox*>()) group->setEnabled(false);
  for (QPushButton* button : {apply_, close_}) button->setEnabled(false);
  cancel_->setEnabled(true);
  // The bar's maximum is also the total that goOn() counts against. With a total of 0 the first
  // step already ends the run.
  progress_->setMaximum(*count);
  progress_->show();
  goOn();
}

void TBulkSaveOptionsForm::goOn() {
  if (!isVisible()) return;  // ended from outside: the editor may be gone
  // Returns true while there is more to do. For 250 records at 100 a step, done is 100, 200, then
  // 250, which returns false; min() keeps a step that counts too far from passing the total.
  steps_.write([this] {
    const int done = std::min(work_.step(), progress_->maximum());
    steps_.report(done, progress_->maximum());
    return done < progress_->maximum();
  });
}

void TBulkSaveOptionsForm::reject() {
  // The run is stopped before the question, so that it doesn't go on behind it. On a No, goOn()
  // starts steps_ again and work_.step() continues with the next records, since apply() and
  // start() aren't repeated.
  if (steps_.isRunning()) {
    steps_.cancel();
    if (!confirmed(this, "Cancel saving. Are you sure?", Buttons::NoByDefault)) return goOn();
  }
  QDialog::reject();
}
