/*
 * Adds the users and the first and last day of the journal report to the base dialog, and on Print
 * refuses days in the wrong order.
 */
#include "reportlib/dialogs/TJrnlRptSelDlg.h"

#include <QCheckBox>
#include <QLabel>

#include "windows/widgets/bound/TED_DateTime.h"

TJrnlRptSelDlg::TJrnlRptSelDlg(Workspace& workspace, const ReportRun& preset)
    : SelectionDialog(workspace, "User Journal Report", preset) {
  setWindowTitle("Report");
  addRange().all->setChecked(preset.last == 0);  // the journal's window shows all users
  auto *FDate = new TED_DateTime(DF_Date), *TDate = new TED_DateTime(DF_Date);
  FDate->setObjectName("FDate");
  TDate->setObjectName("TDate");
  TDate->setValue(QDate::currentDate());
  addRow("&From Date", {FDate, new QLabel("To"), TDate});
  onPrint([=, this](ReportRun& run) {
    for (TED_DateTime* edit : {FDate, TDate})
      if (!edit->isValid()) return refuse(edit, QString("\"%1\" is not a date.").arg(edit->text()));
    run.from = FDate->value().toDate().startOfDay();
    // The last day counts to its end: 5 March in both edits runs from 00:00 to 23:59:59.999 and
    // passes the check below.
    run.to = TDate->value().toDate().endOfDay();
    // A limit without a date is invalid and skips the comparison.
    return !run.from.isValid() || !run.to.isValid() || run.from <= run.to ||
           refuse(FDate, "The first day is after the last one.");
  });
}
