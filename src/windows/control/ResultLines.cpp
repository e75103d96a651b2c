/*
 * Keeps the lines of a table model in a deque and brackets each change with the model's begin and
 * end calls, so attached views follow.
 */
#include "windows/control/ResultLines.h"

#include <QSize>
#include <algorithm>

#include "windows/lists/LineHeight.h"

void ResultLines::prepend(const QStringList& cells) {
  beginInsertRows({}, 0, 0);
  lines_.push_front(cells);
  endInsertRows();
}

void ResultLines::replace(const QStringList& cells) {
  // The first cell is the key, so cells must not be empty. No match simply means nothing is
  // removed.
  const auto earlier = std::ranges::find(lines_, cells.front(), [](const QStringList& line) { return line.front(); });
  if (earlier != lines_.end()) {
    const int row = int(earlier - lines_.begin());
    beginRemoveRows({}, row, row);
    lines_.erase(earlier);
    endRemoveRows();
  }
  // rowCount() is read after the removal, so the new row number fits the shortened deque.
  beginInsertRows({}, rowCount(), rowCount());
  lines_.push_back(cells);
  endInsertRows();
}

void ResultLines::clear() {
  beginResetModel();
  lines_.clear();
  endResetModel();
}

QVariant ResultLines::data(const QModelIndex& index, int role) const {
  if (role == Qt::SizeHintRole) return QSize(0, lineHeight());
  // A line with fewer cells than titles shows blanks, since value() gives an empty text beyond the
  // end.
  return index.isValid() && role == Qt::DisplayRole ? lines_[size_t(index.row())].value(index.column()) : QVariant();
}

QVariant ResultLines::headerData(int section, Qt::Orientation orientation, int role) const {
  if (orientation != Qt::Horizontal) return {};
  if (role == Qt::TextAlignmentRole) return int(Qt::AlignLeft | Qt::AlignVCenter);
  return role == Qt::DisplayRole ? titles_[section] : QVariant();
}
