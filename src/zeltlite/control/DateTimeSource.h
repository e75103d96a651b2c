#pragma once

#include <QDateTime>
#include <QGroupBox>
#include <optional>

class QDateEdit;
class QRadioButton;
class QTimeEdit;

// What the panels' clocks are set to: the computer's time, or one that the operator picks.
class DateTimeSource : public QGroupBox {
 public:
  DateTimeSource();

  std::optional<QDateTime> chosen();  // nothing: the computer's

 private:
  QRadioButton* isChosen_;
  QDateEdit* DrovaDate;
  QTimeEdit* DrovaTime;
};
