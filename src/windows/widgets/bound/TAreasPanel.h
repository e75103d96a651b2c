#pragma once

#include <QCheckBox>
#include <QGridLayout>
#include <QHash>
#include <QWidget>
#include <vector>

#include "windows/widgets/Locked.h"
#include "windows/widgets/bound/BoundControl.h"

// Boxes that each stand for a bit of a number field. The panel stores only their bits; the others stay as the record
// has them, else as they were loaded.
class TAreasPanel : public QWidget, public BoundControl {
  Q_OBJECT

 public:
  // Without a column of its own it belongs to the panel's first one.
  struct Box {
    QString caption;
    int bit = 0;
    QString column = {};
  };
  enum class State {
    Usable,
    Locked,    // shows its bit
    Disabled,  // likewise, but pale
    Absent,    // pale and unticked; its bit stays
    Hidden,    // its bit stays
  };

  TAreasPanel(std::vector<Box> boxes, int columns);

  QCheckBox* box(int bit, const QString& column = {}) const;  // without a column: the first of that bit
  void setState(size_t place, State state, const QString& caption);
  void SetHints(const QHash<int, QString>& byBit);
  void SetLive(quint32 bits);  // the others are grey, but can be ticked

  void load(const Row& record) override;
  void store(Row& record) const override;
  void clearValue() override;
  void setValue(const QVariant& value) override { load({{columns().front(), value}}); }
  QVariant value() const override;
  void setReadOnlyState(bool readOnly) override { setLocked(this, readOnly); }

 signals:
  void rightClicked(int bit);

 protected:
  bool eventFilter(QObject* object, QEvent* event) override;

 private:
  struct Place : Box {
    QCheckBox* widget = nullptr;
    State state = State::Usable;

    bool hasBit() const { return state != State::Absent && state != State::Hidden; }
  };

  const QString& columnOf(const Box& box) const { return box.column.isEmpty() ? columns().front() : box.column; }
  void showBit(const Place& place);
  void showState(const Place& place);
  void arrange();

  std::vector<Place> places_;
  int columns_;
  quint32 live_ = ~0u;
  Row loaded_;
};
