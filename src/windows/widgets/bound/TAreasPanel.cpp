/*
 * Lays out check boxes that each show one bit of a number column, and writes only those bits back.
 * Loading keeps a copy of the panel's columns in loaded_; the ticks are drawn from it, and store
 * falls back on it where the target record lacks a column. A box's state decides how it looks,
 * whether it takes up a cell and whether its bit is the panel's to change. Columns must be bound
 * before records are loaded or stored.
 */
#include "windows/widgets/bound/TAreasPanel.h"

#include <QContextMenuEvent>
#include <algorithm>

#include "windows/widgets/PlainTip.h"

// These columns are the boxes in a row of the grid, not the record's fields, which bind sets.
TAreasPanel::TAreasPanel(std::vector<Box> boxes, int columns) : columns_(columns) {
  auto* grid = new QGridLayout(this);
  grid->setContentsMargins(0, 0, 0, 0);
  // Long rows of numbers must fit a small screen; a sentence mustn't run into the next box.
  const bool hasWords = std::ranges::any_of(boxes, [](const Box& box) { return box.caption.size() > 2; });
  grid->setHorizontalSpacing(hasWords ? 16 : 8);
  grid->setVerticalSpacing(4);
  const int numberWidth = QCheckBox("99").sizeHint().width();
  for (const Box& box : boxes) {
    auto* widget = new QCheckBox(box.caption, this);
    // Rows of numbers stand below each other, also those of several panels.
    if (box.caption.toInt() > 0 && boxes.size() == 16) widget->setMinimumWidth(numberWidth);
    widget->installEventFilter(this);
    connect(widget, &QCheckBox::toggled, this, [this] { tellChange(); });
    places_.push_back({box, widget});
  }
  arrange();
}

QCheckBox* TAreasPanel::box(int bit, const QString& column) const {
  for (const Place& place : places_)
    if (place.bit == bit && (column.isEmpty() || columnOf(place) == column)) return place.widget;
  return nullptr;
}

// --- how they look

// Hidden boxes leave no gaps.
void TAreasPanel::arrange() {
  auto* grid = static_cast<QGridLayout*>(layout());
  for (const Place& place : places_) grid->removeWidget(place.widget);
  int cell = 0;
  for (const Place& place : places_) {
    const bool visible = place.state != State::Hidden;
    // A hidden box is put into the cell of the next visible one, since it doesn't advance the
    // count. With three to a row, visible, hidden, visible take cells 0, 1 and 1; cell 4 is row 1,
    // column 1.
    grid->addWidget(place.widget, cell / columns_, cell % columns_);
    place.widget->setVisible(visible);
    cell += visible;
  }
}

void TAreasPanel::setState(size_t index, State state, const QString& caption) {
  Place& place = places_[index];
  place.widget->setText(caption);
  if (place.state == state) return;
  const bool hadBit = place.hasBit();
  // The new state must be in place first, as showState and showBit read it.
  const State before = std::exchange(place.state, state);
  showState(place);
  // Between Usable and Locked the operator's tick stays. A box that comes back from Absent or
  // Hidden takes its loaded bit again, not the tick it had before.
  if (place.hasBit() != hadBit) showBit(place);
  if (state == State::Hidden || before == State::Hidden) arrange();
}

void TAreasPanel::showState(const Place& place) {
  if (place.state == State::Locked) return setLocked(place.widget, true);
  setApplies(place.widget, place.state == State::Usable);
  // Grey goes on last and only on usable boxes whose bit isn't live.
  if (place.state == State::Usable && !(live_ >> place.bit & 1)) setGrey(place.widget);
}

void TAreasPanel::SetHints(const QHash<int, QString>& byBit) {
  for (const Place& place : places_) place.widget->setToolTip(plainTip(byBit.value(place.bit)));
}

void TAreasPanel::SetLive(quint32 bits) {
  if (std::exchange(live_, bits) == bits) return;
  for (const Place& place : places_) showState(place);
}

// --- their bits

void TAreasPanel::showBit(const Place& place) {
  // Before the first load the test ends at the empty row, so no column is asked for while none may
  // be bound.
  place.widget->setChecked(place.hasBit() && !loaded_.isEmpty() &&
                           quint32(loaded_.integer(columnOf(place))) >> place.bit & 1);
}

void TAreasPanel::load(const Row& record) {
  loaded_ = {};
  for (const QString& column : columns()) loaded_.set(column, record.value(column));
  for (const Place& place : places_) showBit(place);
}

void TAreasPanel::store(Row& record) const {
  for (const QString& column : columns()) {
    // The record's own number wins, so panels that share a column can store one after the other
    // without undoing each other's bits.
    const QVariant others = record.has(column) ? record.value(column) : loaded_.value(column);
    quint32 bits = quint32(others.toInt());
    // From 12, with bit 2 unticked and bit 0 ticked, 12 becomes 8 and then 9; bit 3, which has no
    // box here, stays. Boxes that are absent or hidden are passed over as well.
    for (const Place& place : places_)
      if (place.hasBit() && columnOf(place) == column)
        bits = place.widget->isChecked() ? bits | 1u << place.bit : bits & ~(1u << place.bit);
    // An empty field with nothing ticked stays null instead of turning into 0, which would look
    // like a change.
    record.set(column, bits == 0 && others.isNull() ? QVariant() : QVariant(int(bits)));
  }
}

void TAreasPanel::clearValue() {
  // The base class would load an empty record and so forget loaded_, and with it the bits that
  // have no usable box.
  for (const Place& place : places_) place.widget->setChecked(false);
}

QVariant TAreasPanel::value() const {
  Row record;
  store(record);
  return record.value(columns().front());
}

bool TAreasPanel::eventFilter(QObject* object, QEvent* event) {
  if (event->type() != QEvent::ContextMenu) return false;
  for (const Place& place : places_)
    if (place.widget == object) emit rightClicked(place.bit);
  // No context menu event goes on to the box, whether or not anybody listens to the signal.
  return true;
}
