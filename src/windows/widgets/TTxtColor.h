#pragma once

#include <QColor>
#include <QPushButton>

#include "windows/widgets/Locked.h"
#include "windows/widgets/bound/BoundControl.h"

// Stored colours have red in the low byte.
inline QColor colorOfStored(int stored) {
  return QColor(stored & 0xFF, stored >> 8 & 0xFF, stored >> 16 & 0xFF);
}
inline int storedColor(const QColor& color) {
  return color.red() | color.green() << 8 | color.blue() << 16;
}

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
