#pragma once

#include "windows/widgets/bound/TVEdit.h"

enum DateFormatType { DF_Date, DF_Time, DF_DateTime, DF_HourMinute };

// An edit for a date, a time of day or both, as text. The last second of a day reads as 24:00:00.
class TED_DateTime : public TVEdit {
 public:
  explicit TED_DateTime(DateFormatType format, NumberRange years = {1, 9999});

  void setValue(const QVariant& value) override;
  QVariant value() const override;  // nothing when empty, or when it is no date
  bool isValid() const { return text().isEmpty() || !value().isNull(); }

  bool finish() override;
  bool ValidateValue() override;
  QSize sizeHint() const override;

 private:
  QString shown(const QVariant& value) const;

  DateFormatType format_;
  NumberRange years_;
};
