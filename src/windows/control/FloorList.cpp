#include "windows/control/FloorList.h"

#include <QKeyEvent>

#include "core/site/TDataModule1.h"
#include "windows/lists/LineHeight.h"

namespace {

constexpr int kFloors = 64;

QString FormatSubDeviceKey(int system, const ControlTarget& floor) {
  return FormatDeviceKey(system, floor, 4) + QString(".%1").arg(floor.floor, 3, 10, QChar('0'));
}

}  // namespace

FloorList::FloorList(TDataModule1& site) : site_(site) {
  setHeaderLabel("Floor Description");
  setRootIsDecorated(false);
  setUniformRowHeights(true);
  setToolTip("Double Click to Select");
  connect(this, &QTreeWidget::doubleClicked, this, &FloorList::chooseCurrent);
}

QSize FloorList::sizeHint() const {
  return {QTreeWidget::sizeHint().width(), 14 * lineHeight()};
}

// The lines are written anew but stay, and so does the operator's place among them.
void FloorList::showLift(const std::optional<ControlTarget>& lift) {
  lift_ = lift;
  if (!lift) return clear();
  while (topLevelItemCount() < kFloors) (new QTreeWidgetItem(this))->setSizeHint(0, {0, lineHeight()});
  for (const ControlTarget& floor : floors()) {
    const QString key = QString("%1.%2.%3.%4").arg(site_.system()).arg(floor.panel).arg(floor.device).arg(floor.floor);
    topLevelItem(floor.floor - 1)->setText(0, key + " - " + nameOf(floor));
  }
  if (!currentItem()) setCurrentItem(topLevelItem(0));
}

std::vector<ControlTarget> FloorList::floors() const {
  std::vector<ControlTarget> floors;
  for (int floor = 1; lift_ && floor <= kFloors; ++floor) floors.push_back({lift_->panel, lift_->device, floor});
  return floors;
}

std::optional<ControlTarget> FloorList::current() const {
  if (!lift_ || !currentItem()) return std::nullopt;
  return ControlTarget{lift_->panel, lift_->device, currentIndex().row() + 1};
}

void FloorList::chooseCurrent() {
  if (const auto floor = current()) emit chosen(*floor);
}

QString FloorList::describe(const ControlTarget& floor) const {
  return FormatSubDeviceKey(site_.system(), floor) + " - " + nameOf(floor);
}

// All lifts of a panel have the same floors.
QString FloorList::nameOf(const ControlTarget& floor) const {
  const auto record = site_.database.find("FLOOR", {site_.system(), floor.panel, floor.floor});
  if (!record) return "Not Programmed";
  return record->text("DESCRIPTION").isEmpty() ? "Unnamed " : record->text("DESCRIPTION");
}

void FloorList::keyPressEvent(QKeyEvent* event) {
  const bool chooses = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
  chooses ? chooseCurrent() : QTreeWidget::keyPressEvent(event);
}
