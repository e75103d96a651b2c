#pragma once

#include <QWidget>

#include "core/records/ValueKinds.h"
#include "windows/widgets/Locked.h"
#include "windows/widgets/bound/BoundControl.h"

class TComboBox_M;
class TVEdit;

// One area or one area group of a Drovanteer10 panel: a list that says which of the two, and its number. Its columns
// are those of the list and the number.
class AreaOrGroupEdit : public QWidget, public BoundControl {
 public:
  AreaOrGroupEdit();

  TVEdit* numberEdit() const { return number_; }
  bool isGroup() const;
  static ValueKind kindOf(int type);  // of the number, by the value of the first column

  void load(const Row& record) override;
  void store(Row& record) const override;
  void setValue(const QVariant& value) override;
  QVariant value() const override;
  void setReadOnlyState(bool readOnly) override { setLocked(this, readOnly); }

 private:
  TComboBox_M* type_;
  TVEdit* number_;
};
