#include "windows/control/StatusLines.h"

#include <QSize>
#include <algorithm>

#include "windows/lists/RowTable.h"

constexpr int kState = 2;  // column

void StatusLines::append(size_t reply) {
  for (int state = 0; state < replies_[reply].states.size(); ++state) lines_.push_back({reply, state});
}

// A device that answers again, as when the operator asked twice, keeps its place.
void StatusLines::add(const Reply& reply) {
  if (replies_.empty()) first_ = QTime::currentTime();
  const size_t its = numbers_.value(reply.key, replies_.size());
  if (its == replies_.size()) {
    numbers_.insert(reply.key, its);
    replies_.push_back(reply);
  } else {
    replies_[its] = reply;
  }

  const auto shown = std::ranges::equal_range(lines_, its, {}, &Line::reply);
  const int first = int(shown.begin() - lines_.begin());
  const int before = int(shown.size());
  const int now = int(reply.states.size());
  if (now > before) {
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

void StatusLines::outdate(const std::function<bool(const TStatusRespType&)>& isMeant, const QString& command) {
  beginResetModel();
  for (Reply& reply : replies_)
    if (isMeant(reply.status)) reply.states = {QString("Not known since \"%1\"").arg(command)};
  std::erase_if(lines_, [this](const Line& line) { return line.state >= replies_[line.reply].states.size(); });
  endResetModel();
}

void StatusLines::clear() {
  beginResetModel();
  replies_.clear();
  numbers_.clear();
  lines_.clear();
  endResetModel();
}

void StatusLines::filter(const std::function<bool(const TStatusRespType&)>& passes) {
  beginResetModel();
  lines_.clear();
  for (size_t reply = 0; reply < replies_.size(); ++reply)
    if (!passes || passes(replies_[reply].status)) append(reply);
  endResetModel();
}

QVariant StatusLines::data(const QModelIndex& index, int role) const {
  if (role == Qt::SizeHintRole) return QSize(0, lineHeight());
  if (!index.isValid() || role != Qt::DisplayRole) return {};
  const Line& line = lines_[size_t(index.row())];
  const Reply& reply = replies_[line.reply];
  if (index.column() == kState) return reply.states.value(line.state);
  if (line.state > 0) return {};
  return index.column() == 0 ? reply.key : reply.description;
}

QVariant StatusLines::headerData(int section, Qt::Orientation orientation, int role) const {
  if (orientation != Qt::Horizontal) return {};
  if (role == Qt::TextAlignmentRole) return int(Qt::AlignLeft | Qt::AlignVCenter);
  if (role != Qt::DisplayRole) return {};
  if (section != kState) return section == 0 ? deviceTitle_ : "Description";
  // Much may have happened since, and the window may have been open all night.
  return replies_.empty() ? "State" : first_.toString("'State at' hh:mm");
}
