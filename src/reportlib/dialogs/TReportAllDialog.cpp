/*
 * Lists the reports that can be printed in a batch, all ticked at first, and prints those left
 * ticked. Print is a chain of callbacks: find the printer, confirm, ask for the paper, then build
 * one job for each report and hand them over together. From the click on, the button and the list
 * are locked, and only a missing printer unlocks them. The list's rows and reports_ have the same
 * order, and reading the ticks depends on that.
 */
#include "reportlib/dialogs/TReportAllDialog.h"

#include <QAction>
#include <QDialogButtonBox>
#include <QListWidget>
#include <QPushButton>
#include <QVBoxLayout>

#include "base/Export.h"
#include "reportlib/Library.h"
#include "reports/windows/PageWindows.h"
#include "windows/Workspace.h"
#include "windows/program/Box.h"
#include "windows/program/Help.h"

namespace {

QString listOf(const QList<const ReportSpec*>& reports) {
  QStringList captions;
  for (const ReportSpec* report : reports) captions += report->batch.caption;
  return captions.join(", ");
}

}  // namespace

TReportAllDialog::TReportAllDialog(QWidget* parent, int system)
    : QDialog(parent), system_(system), ListView1(new QListWidget) {
  setWindowTitle("Print Reports");
  fillList();
  auto* buttons = new QDialogButtonBox;
  QPushButton* setup = buttons->addButton("&Setup", QDialogButtonBox::ResetRole);
  QPushButton* OKBtn = buttons->addButton("&Print", QDialogButtonBox::AcceptRole);
  buttons->addButton("&Close", QDialogButtonBox::RejectRole);
  auto* layout = new QVBoxLayout(this);
  layout->addWidget(ListView1);
  layout->addWidget(buttons);
  OKBtn->setDefault(true);
  OKBtn->setEnabled(!reports_.isEmpty());
  ListView1->setFocus();

  connect(setup, &QPushButton::clicked, this, [this] { pageWindows().setUp(this); });
  connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
  connect(ListView1, &QListWidget::itemChanged, this, [=, this] { OKBtn->setEnabled(!ticked().isEmpty()); });
  offerHelp(this, 1102);
  connect(OKBtn, &QPushButton::clicked, this, [=, this] {
    // The print server may take seconds to answer, and a second click would print everything twice.
    OKBtn->setEnabled(false);
    ListView1->setEnabled(false);
    pageWindows().withPrinter(this, [=, this](const std::optional<PrinterSetup>& printer) {
      // The dialog may have been closed while the printer was being looked up; then nothing more
      // is asked.
      if (!isVisible()) return;
      // The list stays locked from here on, because print() reads the ticks again and has to find
      // those that were confirmed.
      if (printer) return confirmprinting(*printer);
      OKBtn->setEnabled(true);
      ListView1->setEnabled(true);
      showBox(this, QMessageBox::Critical, "There is no default printer currently selected");
    });
  });
}

// Only what the operator could print one by one.
void TReportAllDialog::fillList() {
  // A negative place keeps a report out of the batch.
  for (const ReportSpec* report : allReports())
    if (report->batch.place >= 0 && hostWorkspace().allowed(report->entry)) reports_ += report;
  std::ranges::sort(reports_, {}, [](const ReportSpec* report) { return report->batch.place; });
  // The items have to be added in the order of reports_, after sorting, since ticked() takes row 3
  // of the list for reports_[3].
  for (const ReportSpec* report : std::as_const(reports_))
    (new QListWidgetItem(report->batch.caption, ListView1))->setCheckState(Qt::Checked);

  constexpr int kRows = 14, kColumns = 3;
  const QSize cell(ListView1->sizeHintForColumn(0) + 12, ListView1->sizeHintForRow(0) + 4);
  ListView1->setWrapping(true);
  ListView1->setResizeMode(QListView::Adjust);
  ListView1->setGridSize(cell);
  // The height is one pixel short of a fifteenth row, so the list wraps into the next column after
  // 14. With cells 20 high it is 299, where 15 rows would need 300.
  ListView1->setMinimumSize(cell.width() * kColumns + 24, cell.height() * kRows + cell.height() - 1);
  connect(ListView1, &QListWidget::itemDoubleClicked, this, [](QListWidgetItem* item) {
    item->setCheckState(item->checkState() == Qt::Checked ? Qt::Unchecked : Qt::Checked);
  });
  // The list's own actions become its context menu, so adding an action is enough to show it
  // there.
  ListView1->setContextMenuPolicy(Qt::ActionsContextMenu);
  ListView1->addAction("Select All", this, [this] { tickAll(Qt::Checked); });
  ListView1->addAction(QString())->setSeparator(true);
  ListView1->addAction("Select None", this, [this] { tickAll(Qt::Unchecked); });
}

void TReportAllDialog::tickAll(Qt::CheckState state) {
  for (int row = 0; row < ListView1->count(); ++row) ListView1->item(row)->setCheckState(state);
}

QList<const ReportSpec*> TReportAllDialog::ticked() const {
  QList<const ReportSpec*> reports;
  for (int row = 0; row < ListView1->count(); ++row)
    if (ListView1->item(row)->checkState() == Qt::Checked) reports += reports_[row];
  return reports;
}

void TReportAllDialog::confirmprinting(const PrinterSetup& printer) {
  const QString text = "Print the following reports: \n\n" + listOf(ticked()) + "\n\nat printer:\n" + printer.name();
  auto* box = new Box(QMessageBox::Question, "Confirm", text, QMessageBox::Ok | QMessageBox::Cancel, this);
  // Otherwise Qt would guess the format, and a caption that looks like markup wouldn't be shown as
  // it is written.
  box->setTextFormat(Qt::PlainText);
  box->setAttribute(Qt::WA_DeleteOnClose);
  // Cancel gives up the whole dialog and not only the question.
  connect(box, &QDialog::rejected, this, &QDialog::accept);
  connect(box, &QDialog::accepted, this, [this, printer] {
    // Without a printer name there is no printer whose paper could be asked for, so it is A4.
    if (printer.printer.isEmpty()) return print(printer, Paper::A4);
    askPaper(this, printer.printer, [this, printer](QSizeF paper) { print(printer, paper); });
  });
  box->open();
}

void TReportAllDialog::print(const PrinterSetup& printer, QSizeF paper) {
  // This hides the dialog before the jobs are built; its list can still be read below.
  accept();
  guarded("okbtnclick", {}, [&] {
    QList<PageJob> jobs;
    for (const ReportSpec* report : ticked()) {
      // A copy, since the report's declaration is shared and must keep its own batch settings for
      // the next time.
      ReportRun run = report->batch.run;
      run.system = system_;
      run.paper = paper;
      run.leavesOutEmpty = true;
      jobs += pageJob(*report, run);
      jobs.last().title = report->batch.caption;
    }
    pageWindows().print(jobs, printer);
  });
}

MORVA_EXPORT void DoAll_Reports(int SystemNo) {
  guarded("doall_reports", {}, [SystemNo] {
    // open() returns at once, so the dialog has to outlive this function and can't be a local
    // object.
    auto* dialog = new TReportAllDialog(pageWindows().mainWindow(), SystemNo);
    pageWindows().adopt(dialog);
    dialog->open();
  });
}
