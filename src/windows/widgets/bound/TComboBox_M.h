#pragma once

#include <QComboBox>

#include "windows/widgets/Locked.h"
#include "windows/widgets/bound/BoundControl.h"
#include "windows/widgets/bound/ListItem.h"

// A drop-down list that shows texts and stores the value behind them. A stored value that isn't in the list shows as
// nothing, and stays as it is until another item is chosen.
class TComboBox_M : public QComboBox, public BoundControl {
 public:
  explicit TComboBox_M(const ListItems& items = {}) {
    setItems(items);
    setMaxVisibleItems(20);
    setSizeAdjustPolicy(AdjustToContents);
    connect(this, &QComboBox::currentIndexChanged, this, [this] { tellChange(); });
  }

  void setItems(const ListItems& items) {
    clear();
    for (const ListItem& item : items) addItem(item.text, item.value);
    setCurrentIndex(-1);
  }

  // The chosen value stays if it is among them.
  void replaceItems(const ListItems& items) {
    const QVariant chosen = value();
    setItems(items);
    setValue(chosen);
  }

  void setValue(const QVariant& value) override { setCurrentIndex(value.isNull() ? -1 : findData(value)); }
  QVariant value() const override { return currentData(); }
  void setReadOnlyState(bool readOnly) override { setLocked(this, readOnly); }
};
