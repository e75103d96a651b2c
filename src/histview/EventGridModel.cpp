/*
 * Serves the found events to the grid, reading a row from the database when one of its cells is
 * first asked for. data() gets the row from shown(), which looks in a cache before it calls
 * read(). Since the cache goes by row number, it has to be emptied whenever the list of events is
 * replaced.
 */
#include "histview/EventGridModel.h"

#include "windows/widgets/PlainTip.h"

namespace {

struct Column {
  const char* field;
  const char* title;
  Qt::AlignmentFlag alignment = Qt::AlignLeft;
  bool mayNotFit = false;
};
constexpr Column kColumns[] = {{"SYSTEMNO", "System", Qt::AlignHCenter},
                               {"ALARMDATE", "Alarm Date"},
                               {"ALARMDETAILS", "Alarm Details", Qt::AlignLeft, true}};

QVariant alignmentOf(const Column& column) {
  return int(column.alignment | Qt::AlignVCenter);
}

}  // namespace

EventGridModel::EventGridModel(const EventSource& source) {
  setSource(source);
}

void EventGridModel::setSource(const EventSource& source) {
  // Opened first because this may throw, while nothing has been changed yet. Below, the old
  // connection is closed before source_ lets go of the folder that may hold its file.
  auto database = std::make_unique<TMyDatabase>(source.database);
  clear();
  database_ = std::move(database);
  source_ = source;
}

// A report that is still being made keeps the old events.
void EventGridModel::clear() {
  beginResetModel();
  events_ = std::make_shared<FoundEvents>();
  inSight_.clear();
  nextTry_.reset();
  endResetModel();
}

void EventGridModel::append(int system, const QList<int>& numbers) {
  // Qt wants the last new row, not a count: 50 numbers after 100 rows are rows 100 to 149. The
  // list must not be empty, or the last would lie before the first.
  beginInsertRows({}, rowCount(), rowCount() + int(numbers.size()) - 1);
  events_->append(system, numbers);
  endInsertRows();
}

int EventGridModel::columnCount(const QModelIndex& parent) const {
  return parent.isValid() ? 0 : int(std::size(kColumns));
}

// Called while the grid is painted, which no exception may leave.
const Row* EventGridModel::shown(int row) const {
  // A cached row is returned even after a failure. For one that isn't cached the result is null
  // until the deadline has passed, so painting doesn't try the database for each cell.
  if (inSight_.contains(row) || (nextTry_ && !nextTry_->hasExpired())) return inSight_[row];
  try {
    QStringList fields;
    for (const Column& column : kColumns) fields += column.field;
    inSight_.insert(row, new Row(read(row, fields)));
    nextTry_.reset();
  } catch (const DatabaseError& error) {
    // Each failure starts a new second of waiting, but only the first is reported, as nextTry_ was
    // still empty then. A successful read empties it again.
    if (!std::exchange(nextTry_, QDeadlineTimer(std::chrono::seconds(1)))) emit failed(error.message());
  }
  return inSight_[row];
}

QVariant EventGridModel::data(const QModelIndex& index, int role) const {
  if (!index.isValid()) return {};
  const Column& column = kColumns[index.column()];
  if (role == Qt::TextAlignmentRole) return alignmentOf(column);
  if (role == Qt::ToolTipRole && column.mayNotFit) return plainTip(data(index, Qt::DisplayRole).toString(), "normal");
  if (role != Qt::DisplayRole) return {};
  const Row* event = shown(index.row());
  if (!event) return "?";
  const QVariant& value = event->value(column.field);
  // simplified() turns line breaks into spaces, so that an event fits in one line of the grid.
  return value.typeId() == QMetaType::QDateTime ? value.toDateTime().toString("dd/MM/yyyy HH:mm:ss")
                                                : value.toString().simplified();
}

QVariant EventGridModel::headerData(int section, Qt::Orientation orientation, int role) const {
  if (orientation != Qt::Horizontal) return {};
  if (role == Qt::TextAlignmentRole) return alignmentOf(kColumns[section]);
  return role == Qt::DisplayRole ? kColumns[section].title : QVariant();
}
