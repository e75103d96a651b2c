#pragma once

#include <QWidget>

#include "core/users/UserMovements.h"
#include "database/longwork/LongJob.h"
#include "reports/windows/PageWindows.h"

class QComboBox;
class QLabel;
class QLayout;
class QLineEdit;
class QPushButton;
class TED_DateTime;
class Workspace;

// Where users went according to the event log: door by door, as times in regions, or as visits to the site.
class TUserReportsDialog : public QWidget {
  Q_OBJECT

 public:
  explicit TUserReportsDialog(Workspace& workspace);

  QSize sizeHint() const override { return {900, 600}; }

 private:
  class Lines;

  QLayout* criteria();
  void endNow();
  QLineEdit* userEdit(const QString& name);
  MovementSearch readCriteria();  // throws what is wrong with them
  void search();
  void searchEnded(const LongJob::Outcome& outcome);
  void print();

  Workspace& workspace_;
  QComboBox* ReportTypeMenu;
  TED_DateTime *EFromDate, *EFromTime, *EToDate, *EToTime;
  QLineEdit *EUserFrom, *EUserTo, *EDepartment;
  QLabel* RecordCountLabel;
  QPushButton *SearchButton, *PrintButton;
  Lines *events_, *report_;
  QString ends_;           // the date and time that were filled in
  QDateTime start_, end_;  // of the last search
  std::optional<MovementReport> searched_;
  PageWindows pages_;
  LongJob job_;
};
