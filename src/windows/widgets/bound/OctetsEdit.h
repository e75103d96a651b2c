#pragma once

#include <QWidget>
#include <vector>

#include "windows/widgets/Locked.h"
#include "windows/widgets/bound/BoundControl.h"

class TVEdit;

// An IP address, whose four parts are fields of their own.
class OctetsEdit : public QWidget, public BoundControl {
 public:
  enum Kind { Address, SubnetMask };

  explicit OctetsEdit(Kind kind);

  void load(const Row& record) override;
  void store(Row& record) const override;
  void setValue(const QVariant& value) override;
  QVariant value() const override;  // the dotted text
  void setReadOnlyState(bool readOnly) override { setLocked(this, readOnly); }

 private:
  bool eventFilter(QObject* part, QEvent* event) override;

  std::vector<TVEdit*> edits_;
};
