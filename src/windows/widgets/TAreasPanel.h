#pragma once

#include <QCheckBox>
#include <QGridLayout>
#include <QHash>
#include <QWidget>
#include <vector>

#include "windows/widgets/BoundControl.h"
#include "windows/widgets/Locked.h"

// A box for one bit. Without a column of its own it belongs to the panel's first one.
struct BitBox {
  QString caption;
  int bit = 0;
  QString column = {};
};

// Boxes that each stand for a bit of a number field. A disabled or hidden box keeps its bit as it was loaded.
class TAreasPanel : public QWidget, public BoundControl {
  Q_OBJECT

 public:
  TAreasPanel(std::vector<BitBox> boxes, int columns);

  QCheckBox* box(int bit) const;
  void SetHints(const QHash<int, QString>& byBit);
  void SetVisibleBits(quint32 bits);  // closes the gaps
  void setEnabledBits(quint32 bits);

  void load(const Row& record) override;
  void store(Row& record) const override;
  void setValue(const QVariant& value) override { load({{columns().front(), value}}); }
  QVariant value() const override;
  void setReadOnlyState(bool readOnly) override { setLocked(this, readOnly); }

 signals:
  void rightClicked(int bit);

 protected:
  bool eventFilter(QObject* object, QEvent* event) override;

 private:
  const QString& columnOf(const BitBox& box) const { return box.column.isEmpty() ? columns().front() : box.column; }

  std::vector<BitBox> boxes_;
  std::vector<QCheckBox*> widgets_;
  int columns_;
  Row loaded_;  // other bits of the same numbers stay
};
