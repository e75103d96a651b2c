/*
 * Holds devices with their latest answer and, apart from them, the lines on show, each a pair of
 * device index and state index. expect() and add() create devices, outdate() makes their states
 * unknown, and filter() rebuilds the lines from them. places_ maps a target to its index in
 * devices_, so devices are appended but not moved or removed singly.
 */
#include "windows/control/StatusLines.h"

#include <QSize>
#include <algorithm>

#include "windows/lists/LineHeight.h"

constexpr int kState = 2;  // column

void StatusLines::expect(std::span<const ControlTarget> asked) {
  // try_emplace leaves a known target alone, so asking twice neither doubles a device nor wipes
  // its answer.
  for (const ControlTarget& target : asked)
    if (places_.try_emplace(target, devices_.size()).second) devices_.push_back({target, {}, {"No answer yet"}});
  filter({});
}

// A device keeps its place, also when it answers again.
void StatusLines::add(const ControlTarget& target, const TStatusRespType& status, const QStringList& states) {
  if (firstAnswer_.isNull()) firstAnswer_ = QTime::currentTime();
  const auto [place, isNew] = places_.try_emplace(target, devices_.size());
  if (isNew) devices_.push_back({target});
  const size_t its = place->second;
  devices_[its].status = status;
  devices_[its].states = states;

  // The binary search relies on lines_ ascending by device. For a device the filter hid, the range
  // is empty but still marks where its lines belong, so they are inserted there.
  const auto shown = std::ranges::equal_range(lines_, its, {}, &Line::device);
  const int first = int(shown.begin() - lines_.begin());
  const int before = int(shown.size());
  const int now = int(states.size());
  if (now > before) {
    // Just the difference is inserted: going from 1 state to 3 with first at row 10 adds rows 11
    // and 12, and row 10 is reused.
    beginInsertRows({}, first + before, first + now - 1);
    for (int state = before; state < now; ++state) lines_.insert(lines_.begin() + first + state, {its, state});
    endInsertRows();
  } else if (now < before) {
    beginRemoveRows({}, first + now, first + before - 1);
    lines_.erase(lines_.begin() + first + now, lines_.begin() + first + before);
    endRemoveRows();
  }
  emit dataChanged(index(first, 0), index(first + now - 1, kState));
  emit headerDataChanged(Qt::Horizontal, kState, kState);
}

void StatusLines::outdate(const std::function<bool(const ControlTarget&)>& isMeant, const QString& command) {
  beginResetModel();
  for (Device& device : devices_) {
    if (!isMeant(device.target)) continue;
    device.status.reset();
    device.states = {QString("Not known since \"%1\"").arg(command)};
  }
  // One state is left per outdated device, so its lines from state 1 on would point past the end.
  // Hidden devices stay hidden.
  std::erase_if(lines_, [this](const Line& line) { return line.state >= devices_[line.device].states.size(); });
  endResetModel();
}

void StatusLines::clear() {
  beginResetModel();
  devices_.clear();
  places_.clear();
  firstAnswer_ = {};
  lines_.clear();
  endResetModel();
}

void StatusLines::filter(const std::function<bool(const TStatusRespType&)>& passes) {
  beginResetModel();
  lines_.clear();
  for (size_t its = 0; its < devices_.size(); ++its) {
    const Device& device = devices_[its];
    if (passes && device.status && !passes(*device.status)) continue;
    for (int state = 0; state < device.states.size(); ++state) lines_.push_back({its, state});
  }
  endResetModel();
}

QVariant StatusLines::data(const QModelIndex& index, int role) const {
  if (role == Qt::SizeHintRole) return QSize(0, lineHeight());
  if (!index.isValid() || role != Qt::DisplayRole) return {};
  const Line& line = lines_[size_t(index.row())];
  Device& device = devices_[line.device];
  if (index.column() == kState) return device.states.value(line.state);
  if (line.state > 0) return {};
  // The name is looked up when first drawn and then kept, which is why devices_ is mutable.
  if (device.name.isEmpty()) device.name = name_(device.target);
  return device.name.value(index.column());
}

QVariant StatusLines::headerData(int section, Qt::Orientation orientation, int role) const {
  if (orientation != Qt::Horizontal) return {};
  if (role == Qt::TextAlignmentRole) return int(Qt::AlignLeft | Qt::AlignVCenter);
  if (role != Qt::DisplayRole) return {};
  if (section != kState) return section == 0 ? deviceTitle_ : "Description";
  // Much may have happened since, and the window may have been open all night.
  return firstAnswer_.isNull() ? "State" : firstAnswer_.toString("'State at' hh:mm");
}
