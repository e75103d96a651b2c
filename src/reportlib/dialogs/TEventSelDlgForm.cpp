#include "reportlib/dialogs/TEventSelDlgForm.h"

#include <QCheckBox>
#include <QDateTimeEdit>
#include <QLineEdit>

TEventSelDlgForm::TEventSelDlgForm(Workspace& workspace, int system)
    : SelectionDialog(workspace, "History by Department Report", {.system = system, .last = 0}) {
  setWindowTitle("History Select Dialog");
  setHelpTopic(1002);
  const RangeControls users = addRange({}, "&User No");
  users.takeOnlyDigits();
  beforePrint([users] {
    for (QLineEdit* edit : {users.from, users.to})
      if (edit->text().isEmpty()) edit->setText("0");
  });

  QWidget* start = addLimit("&Start Date/Time", "START", QTime(0, 0), &ReportRun::from);
  addLimit("E&nd Date/Time", "END", QTime(23, 59, 59), &ReportRun::to);
  onPrint([this, start](ReportRun& run) {
    if (!run.to.isValid()) return true;
    run.to = run.to.addMSecs(999);  // the whole of that second
    return !run.from.isValid() || run.from <= run.to || refuse(start, "The start is after the end.");
  });
  addDepartments(false, "All");
}

// A date and a time that count only while their box is ticked. It answers the date's edit.
QWidget* TEventSelDlgForm::addLimit(const QString& label, const QString& name, QTime timeOfDay,
                                    QDateTime ReportRun::*limit) {
  auto* isSet = new QCheckBox;
  auto* date = new QDateEdit(QDate::currentDate());
  auto* time = new QTimeEdit(timeOfDay);
  isSet->setObjectName(name);
  isSet->setAccessibleName(QString(label).remove('&'));
  date->setObjectName(name + "_DATE");
  date->setDisplayFormat("dd/MM/yyyy");
  date->setCalendarPopup(true);
  time->setObjectName(name + "_TIME");
  time->setDisplayFormat("HH:mm:ss");
  for (QWidget* edit : QList<QWidget*>{date, time}) {
    edit->setEnabled(false);
    connect(isSet, &QCheckBox::toggled, edit, &QWidget::setEnabled);
  }
  addRow(label, {isSet, date, time});
  onPrint([=](ReportRun& run) {
    // As the events' times it has no zone, where no hour is left out.
    run.*limit = isSet->isChecked() ? QDateTime(date->date(), time->time(), Qt::UTC) : QDateTime();
    return true;
  });
  return date;
}
