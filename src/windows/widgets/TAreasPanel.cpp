/*
 * Shows single bits of number columns as check boxes. boxes_ and widgets_ run side by side, so an
 * index means the same box in both. load() keeps the numbers in loaded_ and ticks the boxes;
 * store() starts from loaded_ and replaces the bits that have a box. The record must therefore be
 * loaded before it is stored, or its other bits are lost.
 */
#include "windows/widgets/TAreasPanel.h"

#include <QContextMenuEvent>

TAreasPanel::TAreasPanel(std::vector<BitBox> boxes, int columns) : boxes_(std::move(boxes)), columns_(columns) {
  auto* grid = new QGridLayout(this);
  grid->setContentsMargins(0, 0, 0, 0);
  grid->setHorizontalSpacing(10);
  grid->setVerticalSpacing(4);
  for (const BitBox& box : boxes_) {
    auto* widget = new QCheckBox(box.caption);
    widget->installEventFilter(this);
    connect(widget, &QCheckBox::toggled, this, [this] { tellChange(); });
    widgets_.push_back(widget);
  }
  SetVisibleBits(~0u);
}

QCheckBox* TAreasPanel::box(int bit) const {
  for (size_t i = 0; i < boxes_.size(); ++i)
    if (boxes_[i].bit == bit) return widgets_[i];
  return nullptr;
}

void TAreasPanel::SetHints(const QHash<int, QString>& byBit) {
  for (size_t i = 0; i < boxes_.size(); ++i) widgets_[i]->setToolTip(byBit.value(boxes_[i].bit));
}

void TAreasPanel::SetVisibleBits(quint32 bits) {
  auto* grid = static_cast<QGridLayout*>(layout());
  for (QCheckBox* widget : widgets_) grid->removeWidget(widget);
  int place = 0;
  for (size_t i = 0; i < boxes_.size(); ++i) {
    const bool visible = bits >> boxes_[i].bit & 1;
    // A hidden box shares the cell of the next visible one, as only visible ones move the place
    // on. With three boxes in two columns and the second hidden, the third lands in row 0, column
    // 1.
    grid->addWidget(widgets_[i], place / columns_, place % columns_);
    widgets_[i]->setVisible(visible);
    place += visible;
  }
}

void TAreasPanel::setEnabledBits(quint32 bits) {
  for (size_t i = 0; i < boxes_.size(); ++i) setApplies(widgets_[i], bits >> boxes_[i].bit & 1);
}

void TAreasPanel::load(const Row& record) {
  loaded_ = {};
  for (const QString& column : columns()) loaded_.set(column, record.value(column));
  for (size_t i = 0; i < boxes_.size(); ++i)
    widgets_[i]->setChecked(quint32(record.integer(columnOf(boxes_[i]))) >> boxes_[i].bit & 1);
}

void TAreasPanel::store(Row& record) const {
  for (const QString& column : columns()) {
    // Loaded as 10, with boxes for bits 0 and 1, of which only bit 0 is now ticked, the number
    // becomes 9: bit 3 has no box and stays.
    quint32 bits = quint32(loaded_.integer(column));
    for (size_t i = 0; i < boxes_.size(); ++i)
      if (columnOf(boxes_[i]) == column)
        bits = widgets_[i]->isChecked() ? bits | 1u << boxes_[i].bit : bits & ~(1u << boxes_[i].bit);
    // A field that held nothing stays so while no bit is set, instead of turning into 0.
    record.set(column, bits == 0 && loaded_.isNothing(column) ? QVariant() : QVariant(int(bits)));
  }
}

QVariant TAreasPanel::value() const {
  Row record;
  store(record);
  return record.value(columns().front());
}

bool TAreasPanel::eventFilter(QObject* object, QEvent* event) {
  if (event->type() != QEvent::ContextMenu) return false;
  for (size_t i = 0; i < boxes_.size(); ++i)
    if (widgets_[i] == object) emit rightClicked(boxes_[i].bit);
  return true;
}
