#pragma once

#include <QStringList>
#include <functional>

#include "database/Row.h"

class QWidget;

// A control that shows fields of a record, mostly one. The record editor loads and stores records through it and sees
// by comparing what the operator has changed.
class BoundControl {
 public:
  virtual ~BoundControl() = default;

  const QStringList& columns() const { return columns_; }
  void bind(const QStringList& columns) { columns_ = columns; }
  void whenChanged(std::function<void()> tell) { tell_ = std::move(tell); }

  // Fields that the record doesn't hold show as empty.
  virtual void load(const Row& record) { setValue(record.value(columns_.front())); }
  virtual void store(Row& record) const { record.set(columns_.front(), value()); }
  virtual void clearValue() { load({}); }

  virtual void setValue(const QVariant& value) = 0;
  virtual QVariant value() const = 0;
  virtual void setReadOnlyState(bool readOnly) = 0;  // can be read and copied, not typed into

 protected:
  void tellChange() const {
    if (tell_) tell_();
  }

 private:
  QStringList columns_;
  std::function<void()> tell_;
};
