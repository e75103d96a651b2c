#pragma once

#include <QDateTime>

// A point in time as reports ask for it.
class TmDateTime {
 public:
  explicit TmDateTime(const QDateTime& value = QDateTime::currentDateTime()) : value_(value) {}

  const QDateTime& GetValue() const { return value_; }
  void SetValue(const QDateTime& value) { value_ = value; }
  QString AsText() const { return value_.toString("d/M/yyyy h:m:s"); }

 private:
  QDateTime value_;
};
