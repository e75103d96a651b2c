#include "windows/control/ControlSelection.h"

#include <QSize>
#include <algorithm>

#include "windows/lists/LineHeight.h"

std::vector<ControlSelection::Entry>::const_iterator ControlSelection::place(const ControlTarget& target) const {
  return std::ranges::lower_bound(entries_, target, {}, &Entry::target);
}

bool ControlSelection::contains(const ControlTarget& target) const {
  const auto found = place(target);
  return found != entries_.end() && found->target == target;
}

std::set<int> ControlSelection::panels() const {
  std::set<int> panels;
  for (const Entry& entry : entries_) panels.insert(entry.target.panel);
  return panels;
}

void ControlSelection::add(const Entry& entry) {
  if (contains(entry.target)) return;
  wasCommanded_ = false;
  const auto before = place(entry.target);
  const int row = int(before - entries_.begin());
  beginInsertRows({}, row, row);
  entries_.insert(before, entry);
  endInsertRows();
}

void ControlSelection::remove(const ControlTarget& target) {
  if (!contains(target)) return;
  wasCommanded_ = false;
  const auto found = place(target);
  const int row = int(found - entries_.begin());
  beginRemoveRows({}, row, row);
  entries_.erase(found);
  endRemoveRows();
}

void ControlSelection::dropCommanded() {
  if (wasCommanded_) clear();
}

void ControlSelection::toggle(const ControlTarget& target) {
  dropCommanded();
  contains(target) ? remove(target) : add({target});
}

void ControlSelection::assign(std::vector<Entry> sorted) {
  beginResetModel();
  wasCommanded_ = false;
  entries_ = std::move(sorted);
  endResetModel();
}

void ControlSelection::merge(const std::vector<Entry>& more) {
  dropCommanded();
  std::vector<Entry> all = entries_;
  for (const Entry& entry : more)
    if (!contains(entry.target)) all.push_back(entry);
  std::ranges::sort(all, {}, &Entry::target);
  assign(std::move(all));
}

QVariant ControlSelection::data(const QModelIndex& index, int role) const {
  if (role == Qt::SizeHintRole) return QSize(0, lineHeight());
  return index.isValid() && role == Qt::DisplayRole ? text_(entries_[size_t(index.row())]) : QVariant();
}
