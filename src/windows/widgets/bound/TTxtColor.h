#pragma once

#include <QPushButton>

#include "windows/widgets/Locked.h"
#include "windows/widgets/bound/BoundControl.h"

// Shows the colour of a record's events and lets the operator choose another one.
class TTxtColor : public QPushButton, public BoundControl {
  Q_OBJECT

 public:
  TTxtColor();

  void setValue(const QVariant& value) override;
  QVariant value() const override { return stored_; }
  void setReadOnlyState(bool readOnly) override { setLocked(this, readOnly); }

 private:
  void choose();

  int stored_ = 0;
};
