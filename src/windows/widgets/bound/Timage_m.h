#pragma once

#include <QLabel>

#include "windows/widgets/bound/BoundControl.h"

// A picture that is stored as JPEG. A double click chooses another one, Delete takes it away.
class Timage_m : public QLabel, public BoundControl {
  Q_OBJECT

 public:
  explicit Timage_m(QSize size);

  void setValue(const QVariant& value) override;
  QVariant value() const override { return jpeg_.isEmpty() ? QVariant() : QVariant(jpeg_); }
  void setReadOnlyState(bool readOnly) override { readOnly_ = readOnly; }

 protected:
  void mouseDoubleClickEvent(QMouseEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;

 private:
  QByteArray jpeg_;
  bool readOnly_ = false;
};
