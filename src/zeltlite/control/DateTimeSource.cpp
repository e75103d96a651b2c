#include "zeltlite/control/DateTimeSource.h"

#include <QDateTimeEdit>
#include <QHBoxLayout>
#include <QLabel>
#include <QRadioButton>

DateTimeSource::DateTimeSource() : QGroupBox("Date And Time Source") {
  auto* computer = new QRadioButton("Computer System Time", this);
  computer->setChecked(true);
  isChosen_ = new QRadioButton("User Defined Time", this);
  auto* pickers = new QWidget(this);
  pickers->setEnabled(false);
  connect(isChosen_, &QRadioButton::toggled, pickers, &QWidget::setEnabled);

  DrovaDate = new QDateEdit(QDate::currentDate());
  DrovaDate->setDisplayFormat("dd/MM/yyyy");
  DrovaDate->setDateRange({1990, 1, 1}, {2053, 12, 31});  // what a panel's time stamp holds
  DrovaDate->setCalendarPopup(true);
  DrovaTime = new QTimeEdit(QTime::currentTime());
  DrovaTime->setDisplayFormat("HH:mm:ss");

  auto* row = new QHBoxLayout(pickers);
  row->setContentsMargins({});
  row->addWidget(new QLabel("Date"));
  row->addWidget(DrovaDate);
  row->addWidget(new QLabel("Time"));
  row->addWidget(DrovaTime);
  auto* layout = new QHBoxLayout(this);
  layout->addWidget(computer);
  layout->addWidget(isChosen_);
  layout->addWidget(pickers);
  layout->addStretch();
}

// In no time zone: the panel may stand where an hour exists that this computer's summer time leaves out.
std::optional<QDateTime> DateTimeSource::chosen() {
  if (!isChosen_->isChecked()) return std::nullopt;
  DrovaDate->interpretText();
  DrovaTime->interpretText();
  return QDateTime(DrovaDate->date(), DrovaTime->time(), Qt::UTC);
}
