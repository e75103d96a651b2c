#pragma once

#include <QWidget>
#include <vector>

#include "windows/widgets/BoundControl.h"
#include "windows/widgets/Locked.h"

class TVEdit;

// Small numbers side by side: an IP address, whose four parts are fields of their own, or the bytes of a key, which are
// one.
class OctetsEdit : public QWidget, public BoundControl {
 public:
  enum Kind { Address, SubnetMask, Key };

  explicit OctetsEdit(Kind kind);

  void load(const Row& record) override;
  void store(Row& record) const override;
  void setValue(const QVariant& value) override;
  QVariant value() const override;  // the dotted text of an address, the bytes of a key
  void setReadOnlyState(bool readOnly) override { setLocked(this, readOnly); }

 private:
  const Kind kind_;
  std::vector<TVEdit*> edits_;
};
