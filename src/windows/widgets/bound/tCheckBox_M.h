#pragma once

#include <QCheckBox>

#include "windows/widgets/Locked.h"
#include "windows/widgets/bound/BoundControl.h"

// A box for a field that is true, false or nothing; nothing shows as false.
class tCheckBox_M : public QCheckBox, public BoundControl {
 public:
  explicit tCheckBox_M(const QString& text) : QCheckBox(text) {
    connect(this, &QCheckBox::toggled, this, [this] { tellChange(); });
  }

  void setValue(const QVariant& value) override { setChecked(value.toBool()); }
  QVariant value() const override { return isChecked(); }
  void setReadOnlyState(bool readOnly) override { setLocked(this, readOnly); }
};
