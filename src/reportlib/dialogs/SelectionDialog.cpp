/*
 * Builds the dialog that asks for a report's panel, numbers, sorting and department, and turns the
 * answers into a ReportRun. Each add function for such a question puts its controls in the form
 * and registers a reader that later copies their state into a run. On Print, accept() lets the
 * readers work on a copy, and one that refuses its input keeps the dialog open. The first and last
 * numbers can come from a query on another thread, which fills the edits while the dialog is
 * already in use.
 */
#include "reportlib/dialogs/SelectionDialog.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QShortcut>

#include "core/site/TDataModule1.h"
#include "reportlib/Library.h"
#include "reportlib/Logger.h"
#include "windows/Workspace.h"
#include "windows/lists/PickList.h"
#include "windows/program/Box.h"
#include "windows/program/Help.h"
#include "windows/widgets/Labels.h"
#include "windows/widgets/OneLine.h"
#include "windows/widgets/TypeAnew.h"
#include "windows/widgets/bound/TVEdit.h"

namespace {

constexpr int kReportsHelp = 1101;

// Blanks around the number are allowed; an empty text, "1a" and "-3" give nothing.
std::optional<int> numberIn(const QLineEdit& edit) {
  bool isNumber = false;
  const int number = edit.text().trimmed().toInt(&isNumber);
  return isNumber && number >= 0 ? std::optional(number) : std::nullopt;
}

QLineEdit* numberEdit(const QString& name) {
  auto* edit = new TVEdit;
  edit->setObjectName(name);
  edit->setFixedWidth(edit->fontMetrics().horizontalAdvance("000000000000"));
  return edit;
}

}  // namespace

SelectionDialog::SelectionDialog(Workspace& workspace, const QString& heading, const ReportRun& preset)
    : QDialog(dynamic_cast<QWidget*>(&workspace)),
      workspace_(workspace),
      run_(preset),
      form_(new QFormLayout),
      helpTopic_(kReportsHelp) {
  const Trace trace("rptsel - selectiondialog:create");
  setWindowTitle(heading);
  auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel | QDialogButtonBox::Help, this);
  buttons->button(QDialogButtonBox::Ok)->setText("&Print");
  buttons->button(QDialogButtonBox::Ok)->setDefault(true);
  // A click on it doesn't take the keyboard from an edit, which would then complain of its text.
  buttons->button(QDialogButtonBox::Cancel)->setFocusPolicy(Qt::TabFocus);
  auto* layout = new QVBoxLayout(this);
  layout->setSpacing(12);
  form_->setSpacing(6);
  layout->addWidget(boldLabel(heading, 1.3));
  layout->addLayout(form_, 1);
  layout->addWidget(buttons);

  const auto help = [this] { showHelp(this, helpTopic_); };
  connect(buttons, &QDialogButtonBox::accepted, this, &SelectionDialog::accept);
  connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
  connect(buttons, &QDialogButtonBox::helpRequested, this, help);
  connect(new QShortcut(Qt::Key_F1, this), &QShortcut::activated, this, help);
}

// run_ is replaced only once each reader has agreed, so a refused attempt leaves it as it was. The
// order of the readers decides which input is complained of first.
void SelectionDialog::accept() {
  const Trace trace(QString("rptsel - %1:formclosequery").arg(QString(metaObject()->className()).toLower()));
  ReportRun run = run_;
  for (const auto& read : std::as_const(readers_))
    if (!read(run)) return;
  run_ = run;
  QDialog::accept();
}

// Returns false so that a reader can end with the call itself, as in `return refuse(edit, ...)`.
bool SelectionDialog::refuse(QWidget* control, const QString& message) {
  typeAnew(control);
  showBox(this, QMessageBox::Warning, message);
  return false;
}

void SelectionDialog::addRow(const QString& label, QWidget* control) {
  form_->addRow(label, control);
  offerKeyboard({control});
}

void SelectionDialog::addRow(const QString& label, const QList<QWidget*>& controls) {
  auto* row = new QHBoxLayout;
  for (QWidget* control : controls) row->addWidget(control);
  row->addStretch();
  auto* caption = new QLabel(label);
  form_->addRow(caption, row);
  // QFormLayout ties a caption to a widget but not to a nested layout, so the caption's shortcut
  // key needs its buddy set here. For first() to work, `controls` mustn't be empty.
  caption->setBuddy(controls.first());
  offerKeyboard(controls);
}

void SelectionDialog::addRow(QWidget* wide) {
  form_->addRow(wide);
  offerKeyboard({wide});
}

// The first control gets it; Tab then goes through the others to the buttons.
void SelectionDialog::offerKeyboard(const QList<QWidget*>& controls) {
  // As soon as some control has the focus, focusWidget() is set and the rest is skipped. Children
  // are tried as well, because a composite control may not take the focus itself.
  for (QWidget* control : controls)
    for (QWidget* part : QList{control} + control->findChildren<QWidget*>())
      if (!focusWidget() && part->focusPolicy() & Qt::TabFocus && part->isEnabled()) part->setFocus(Qt::TabFocusReason);
}

void SelectionDialog::addPanel(bool onePanel) {
  auto* Ed_DrovaNo = new TVEdit(onePanel ? VFT_DROVANTEER : VFT_REPORT_DROVANTEERNO);
  const int least = onePanel ? 1 : 0;
  constexpr int kLastPanel = 1024;
  Ed_DrovaNo->setObjectName("Ed_DrovaNo");
  // A preset of 0 becomes 1 where a single panel is needed.
  Ed_DrovaNo->setValue(std::max(run_.panel, least));
  Ed_DrovaNo->setPick([this, Ed_DrovaNo] {
    // The edit may be gone by the time the pick list closes, so the pointer is checked before use.
    const QPointer<TVEdit> edit(Ed_DrovaNo);
    const auto picked = pickFixed(workspace_, TDrovaSrchlst, 0, this);
    if (picked && edit) edit->setValue(picked->panel);
  });
  Ed_DrovaNo->setToolTip(
      QString("Click Right Mouse Button or Double Click to Select a Drovanteer : Range %1 to 1024").arg(least));
  addRow("&Drovanteer", {Ed_DrovaNo, new QLabel(onePanel ? "" : "0 = all")});
  onPrint([=, this](ReportRun& run) {
    // Text that isn't a number becomes -1, which lies below either lower limit and is refused just
    // as 1025 is.
    run.panel = numberIn(*Ed_DrovaNo).value_or(-1);
    return (run.panel >= least && run.panel <= kLastPanel) ||
           refuse(Ed_DrovaNo, QString("The Drovanteer must be a number from %1 to %2.").arg(least).arg(kLastPanel));
  });
}

SelectionDialog::RangeControls SelectionDialog::addRange(const QString& table, const QString& label) {
  QLineEdit *from = numberEdit("ED_DevStrt"), *to = numberEdit("ED_DevFnsh");
  auto* all = new QCheckBox("&All");
  all->setObjectName("DevAll");
  // Without a table the numbers come from the preset run; with one, they are looked up in the
  // background.
  if (table.isEmpty()) {
    from->setText(QString::number(run_.first));
    to->setText(QString::number(run_.last));
  } else {
    setreportdialogminmax(table, from, to);
  }
  addRow(label, {from, new QLabel("to"), to, all});
  for (QLineEdit* edit : {from, to}) connect(all, &QCheckBox::toggled, edit, &QWidget::setDisabled);
  onPrint([=, this](ReportRun& run) {
    // The widest range is set first, so it stands when All is ticked or an edit is skipped below.
    run.first = 0;
    run.last = ReportRun::kLastNumber;
    if (all->isChecked()) return true;
    for (const auto& [edit, number] : {std::pair(from, &run.first), std::pair(to, &run.last)}) {
      // This holds only while the lookup runs; afterwards an empty edit is refused by the next
      // check.
      if (edit->text().isEmpty() && presetting_.isRunning()) continue;  // it would be the first or last one
      if (!numberIn(*edit)) return refuse(edit, QString("\"%1\" is not a whole number.").arg(edit->text()));
      *number = *numberIn(*edit);
    }
    return run.first <= run.last || refuse(from, "The first number is higher than the last one.");
  });
  return {from, to, all};
}

void SelectionDialog::RangeControls::takeOnlyDigits() const {
  for (QLineEdit* edit : {from, to}) edit->setValidator(new OneLine(QRegularExpression("[0-9]*"), edit));
}

void SelectionDialog::beforePrint(std::function<void()> fillIn) {
  // Goes before the readers registered so far, so that controls filled in here are read
  // afterwards. Of two calls, the later one runs first.
  readers_.prepend([fillIn](ReportRun&) {
    fillIn();
    return true;
  });
}

// On a thread of its own: there may be a million inputs, and no index begins with their number.
void SelectionDialog::setreportdialogminmax(const QString& table, QLineEdit* from, QLineEdit* to) {
  const auto show = [from, to](int first, int last) {
    for (const auto& [edit, number] : {std::pair(from, first), std::pair(to, last)}) {
      // setText() clears the modified flag, so only what the user has typed counts as modified and
      // is left alone.
      if (edit->isModified()) continue;
      edit->setText(QString::number(number));
      if (edit == edit->window()->focusWidget()) edit->selectAll();  // also before the dialog is active
    }
  };
  // If the lookup fails, edits that the user hasn't changed get 0 and 10000, and the error is
  // reported.
  connect(&presetting_, &LongJob::finished, this, [show](const LongJob::Outcome& outcome) {
    if (!outcome.error) return;
    show(0, 10000);
    tellError("setreportdialogminmax", {}, *outcome.error);
  });
  // The system number is captured by value, and the worker's own code touches no control: it posts
  // the call of show() with the results.
  presetting_.start(workspace_.site().database.alias(), [table, show, system = run_.system](LongJob::Worker& worker) {
    const Trace trace("rprintfd - :setreportdialogminmax");
    const QString sql = R"(SELECT MIN("DEVICENO") "LOWEST", MAX("DEVICENO") "HIGHEST" FROM "%1" WHERE "SYSTEMNO" = ?)";
    // An aggregate without GROUP BY yields one row even if nothing matches, so front() has a row
    // to return.
    const Row ends = worker.database().select(table, sql.arg(table), {system}).front();
    worker.post([=] { show(ends.integer("LOWEST"), ends.integer("HIGHEST")); });
  });
}

void SelectionDialog::addSort(bool checked) {
  auto* cbSortAlpha = new QCheckBox("&Sort Alphabetically");
  cbSortAlpha->setObjectName("cbSortAlpha");
  cbSortAlpha->setChecked(checked);
  addRow("", cbSortAlpha);
  onPrint([cbSortAlpha](ReportRun& run) {
    run.sortByName = cbSortAlpha->isChecked();
    return true;
  });
}

void SelectionDialog::addDepartments(bool withSorting, const QString& all) {
  auto* departments = new QComboBox;
  departments->setObjectName("CB_Deparment");
  // This entry has no data, so choosing it gives an empty run.department, while the others carry
  // their name.
  departments->addItem(all);
  addRow("D&epartment", departments);
  guarded("loaddepartments", {}, [&] {
    for (const Row& department : workspace_.site().database.rows("DEPARTMENT", {run_.system}))
      if (const QString name = department.text("DESCRIPTION"); !name.isEmpty()) departments->addItem(name, name);
  });
  onPrint([departments](ReportRun& run) {
    run.department = departments->currentData().toString();
    return true;
  });
  // Without these two boxes the run keeps the sorting flags it was preset with.
  if (!withSorting) return;
  auto *sort = new QCheckBox("Sort &By Department"), *newPage = new QCheckBox("&New Page");
  sort->setObjectName("CBoxDepartmentSort");
  newPage->setObjectName("CBoxNewPage");
  addRow("", {sort, newPage});
  onPrint([sort, newPage](ReportRun& run) {
    run.sortByDepartment = sort->isChecked();
    run.newPagePerDepartment = newPage->isChecked();
    return true;
  });
}
