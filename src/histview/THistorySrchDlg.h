#pragma once

#include <QDialog>

#include "histview/Conditions.h"

class QCheckBox;
class QComboBox;
class QGridLayout;
class QLineEdit;
class QRadioButton;
class TVEdit;

inline constexpr int kHistoryHelp = 90;

// The conditions of a query. It is accepted only with values that make one, and keeps them for the next time.
class THistorySrchDlg : public QDialog {
  Q_OBJECT

 public:
  THistorySrchDlg(TMyDatabase& site, QWidget* parent);  // the site's records are in the pick lists

  void setSystem(int system) { system_ = system; }
  void setValues(const QueryValues& values);
  QueryValues values() const;

  void accept() override;

 private:
  struct RowControls {
    QComboBox* type = nullptr;
    TVEdit *from = nullptr, *to = nullptr;
    QLineEdit* text = nullptr;
    QRadioButton *isAnd = nullptr, *isOr = nullptr;  // not in the first row
    QCheckBox* isNot = nullptr;
  };

  QWidget* dateRange();
  QWidget* filters();
  QWidget* connector(RowControls& row, int number);
  void addRow(QGridLayout* grid, int number);
  void typeChanged(const RowControls& row);
  void RangeClick(TVEdit* edit, const SearchListInfo& list);
  void setToday();
  void showEvent(QShowEvent* event) override;

  TMyDatabase& site_;
  int system_ = 0;
  QString today_;  // when the dates were looked at last
  QLineEdit *EFromDate, *EFromTime, *EToDate, *EToTime;
  std::array<RowControls, 3> rows_;
};
