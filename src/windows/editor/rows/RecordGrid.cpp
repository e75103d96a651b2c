/*
 * Shows part of a table, loaded around a key, and lets one row at a time be changed before it is
 * stored. The model fetches further rows at the end in portions of 100. The first accepted change
 * makes a row pending and keeps its former state; post hands both states to store, while cancel
 * brings the old one back or drops a new row. Moving to another row while one is pending emits
 * rowLeft.
 */
#include "windows/editor/rows/RecordGrid.h"

#include <QAbstractTableModel>
#include <QHeaderView>
#include <QLineEdit>
#include <QPointer>
#include <QScrollBar>
#include <QStyledItemDelegate>
#include <algorithm>

#include "database/TFlushTable.h"
#include "database/TMyDatabase.h"
#include "database/TableFields.h"

namespace {
constexpr int kFetchedAtOnce = 100;
}

class RecordGrid::Page : public QAbstractTableModel {
 public:
  Page(TMyDatabase& database, const QString& table, std::vector<GridColumn> columns, const QVariantList& range,
       RecordGrid* grid)
      : QAbstractTableModel(grid), columns(std::move(columns)), grid_(*grid), table_(database, table) {
    table_.setRange(range);
  }

  int rowCount(const QModelIndex& parent = {}) const override { return parent.isValid() ? 0 : int(rows.size()); }
  int columnCount(const QModelIndex& = {}) const override { return int(columns.size()); }
  Qt::ItemFlags flags(const QModelIndex& index) const override {
    // While a row is pending the others can't be edited, since there is room for one former state.
    return QAbstractTableModel::flags(index).setFlag(Qt::ItemIsEditable, pending < 0 || pending == index.row());
  }
  QVariant headerData(int section, Qt::Orientation orientation, int role) const override {
    if (role != Qt::DisplayRole) return {};
    if (orientation == Qt::Horizontal) return columns[size_t(section)].label;
    return section == pending ? "*" : " ";
  }
  QVariant data(const QModelIndex& index, int role) const override {
    if (!index.isValid() || (role != Qt::DisplayRole && role != Qt::EditRole)) return {};
    return rows[size_t(index.row())].value(columns[size_t(index.column())].name).toString();
  }
  bool setData(const QModelIndex& index, const QVariant& value, int) override {
    const GridColumn& column = columns[size_t(index.column())];
    // Leaving a cell as it was must not make its row pending.
    if (value.toString() == data(index, Qt::EditRole).toString()) return true;
    if (!flags(index).testFlag(Qt::ItemIsEditable)) return false;
    const QString text = value.toString().left(longest(index));
    const QString fault = check(column.kind, text, ValueUse::Key);
    // A refused text changes nothing: the row keeps its value and doesn't become pending.
    if (!fault.isEmpty()) {
      emit grid_.refused(column.outOfRange.isEmpty() ? fault : column.outOfRange, index);
      return false;
    }
    // Later changes in the same row must not overwrite the copy, or cancel would bring back a
    // half-edited row.
    if (pending < 0) {
      pending = index.row();
      stored = rows[size_t(pending)];
    }
    const QVariant typed = column.kind.hasRange() ? QVariant(text.toInt()) : QVariant(text);
    // An empty text is kept as null, not as 0 or an empty string.
    rows[size_t(index.row())].set(column.name, text.isEmpty() ? QVariant() : typed);
    emit dataChanged(index, index);
    emit headerDataChanged(Qt::Vertical, pending, pending);
    return true;
  }

  int longest(const QModelIndex& cell) const {
    const GridColumn& column = columns[size_t(cell.column())];
    // A length given for the column comes before the width of the table's field. If neither is
    // above zero, SHRT_MAX serves as the limit.
    const int width = column.length > 0 ? column.length : table_.table().field(column.name)->width;
    return width > 0 ? width : SHRT_MAX;
  }

  // The pending row may be the last one, and its typed key would then be the wrong place to go on
  // from.
  bool canFetchMore(const QModelIndex&) const override { return !atEnd_ && pending < 0; }
  void fetchMore(const QModelIndex&) override {
    const Rows more = beside(rows.back(), true);
    // A short portion means that the end is reached. If exactly 100 rows were left, one more fetch
    // comes back empty and settles it.
    atEnd_ = int(more.size()) < kFetchedAtOnce;
    if (more.empty()) return;
    beginInsertRows({}, rowCount(), rowCount() + int(more.size()) - 1);
    rows.insert(rows.end(), more.begin(), more.end());
    endInsertRows();
  }

  // The rows around a key, or around the first one at or after it. Gives the place of that row.
  int show(const QVariantList& key) {
    beginResetModel();
    rows.clear();
    pending = -1;
    int place = 0;
    const bool found = key.isEmpty() ? table_.first() : table_.findNearest(key);
    if (found) {
      // The preceding rows come nearest first and are turned round to run in table order. Their
      // count is the place of the found row: with 3 rows before it, the place is 3.
      rows = table_.preceding(kFetchedAtOnce);
      std::reverse(rows.begin(), rows.end());
      place = int(rows.size());
      rows.push_back(table_.row());
      const Rows after = table_.following(kFetchedAtOnce);
      rows.insert(rows.end(), after.begin(), after.end());
      atEnd_ = int(after.size()) < kFetchedAtOnce;
    }
    endResetModel();
    return place;
  }
  int showLast() {
    if (!table_.last()) return 0;
    return show(keyOf(table_.row()));
  }

  QVariantList keyOf(const Row& row) const { return ::keyOf(table_.table(), row); }

  // The new row stands on top, whatever its key, until the rows are loaded again. An earlier
  // pending row has to be posted or cancelled before, as its place and former state are
  // overwritten.
  void insert(const Row& row) {
    beginInsertRows({}, 0, 0);
    rows.insert(rows.begin(), row);
    pending = 0;
    stored = {};
    endInsertRows();
  }
  void remove(int row) {
    beginRemoveRows({}, row, row);
    rows.erase(rows.begin() + row);
    pending = -1;
    endRemoveRows();
  }
  void settle(const Row& row) {
    rows[size_t(pending)] = row;
    // Cleared before the signals, so that a view that reads the header or the flags again finds
    // the row settled.
    const int settled = std::exchange(pending, -1);
    emit dataChanged(index(settled, 0), index(settled, columnCount() - 1));
    emit headerDataChanged(Qt::Vertical, settled, settled);
  }

  const std::vector<GridColumn> columns;
  Rows rows;
  // The place in rows of the changed row, or -1.
  int pending = -1;
  // The pending row before its first change; empty for an inserted one, by which cancel tells the
  // two apart.
  Row stored;

 private:
  Rows beside(const Row& row, bool after) {
    // Other calls move the table's position, so it is set to this row again.
    table_.findNearest(keyOf(row));
    return after ? table_.following(kFetchedAtOnce) : table_.preceding(kFetchedAtOnce);
  }

  RecordGrid& grid_;
  TFlushTable table_;
  bool atEnd_ = true;
};

// A cell takes no more than is stored. A longer text that is there already isn't cut by merely being entered.
class RecordGrid::Cells : public QStyledItemDelegate {
 public:
  explicit Cells(Page* page) : QStyledItemDelegate(page), page_(*page) {}

  QWidget* createEditor(QWidget* parent, const QStyleOptionViewItem& option, const QModelIndex& cell) const override {
    QWidget* editor = QStyledItemDelegate::createEditor(parent, option, cell);
    // With a limit of 16, a text of 20 characters may stay at 20 in the editor; setData cuts it to
    // 16 once it differs.
    if (auto* edit = qobject_cast<QLineEdit*>(editor))
      edit->setMaxLength(std::max(page_.longest(cell), int(cell.data().toString().size())));
    return editor;
  }

 private:
  const Page& page_;
};

RecordGrid::RecordGrid(TMyDatabase& database, const QString& table, std::vector<GridColumn> columns,
                       const QVariantList& range)
    : page_(new Page(database, table, std::move(columns), range, this)) {
  setModel(page_);
  setItemDelegate(new Cells(page_));
  setSelectionMode(SingleSelection);
  setTabKeyNavigation(true);
  setEditTriggers(DoubleClicked | AnyKeyPressed | SelectedClicked);
  verticalHeader()->setDefaultSectionSize(fontMetrics().height() + 8);
  verticalHeader()->setFixedWidth(18);
  for (int i = 0; i < page_->columnCount(); ++i) setColumnWidth(i, page_->columns[size_t(i)].width);
  horizontalHeader()->setStretchLastSection(true);
  horizontalHeader()->setHighlightSections(false);
  horizontalHeader()->setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
}

QSize RecordGrid::sizeHint() const {
  int width = verticalHeader()->width() + verticalScrollBar()->sizeHint().width() + 8;
  for (const GridColumn& column : page_->columns) width += column.width;
  return {width, 260};
}

RecordGrid::~RecordGrid() = default;

void RecordGrid::reload() {
  // Loads the rows around the current key again, which also drops a pending change. If that record
  // is gone, the nearest one after it becomes current.
  showRow(page_->show(isEmpty() ? QVariantList() : page_->keyOf(current())));
}

bool RecordGrid::isEmpty() const {
  return page_->rows.empty() || !currentIndex().isValid();
}

bool RecordGrid::isPending() const {
  return page_->pending >= 0;
}

Row RecordGrid::current() const {
  // The pending row comes first, since the cursor may have moved on when it is posted.
  const int row = isPending() ? page_->pending : currentIndex().row();
  return row < 0 ? Row() : page_->rows[size_t(row)];
}

Row RecordGrid::loaded() const {
  return isPending() ? page_->stored : current();
}

void RecordGrid::editCell(const QModelIndex& cell) {
  // The open editor has to hand over its text before the current cell changes.
  finishCell();
  setFocus();
  setCurrentIndex(cell);
  edit(cell);
}

// A cell's editor stores its text when it loses the focus.
void RecordGrid::finishCell() {
  if (state() == EditingState) setFocus();
}

void RecordGrid::insert(const Row& values, const QString& editColumn) {
  page_->insert(values);
  for (int i = 0; i < page_->columnCount(); ++i)
    if (page_->columns[size_t(i)].name == editColumn) editCell(page_->index(0, i));
}

void RecordGrid::post() {
  if (!isPending()) return;
  // A copy, because store may lead to a reload that replaces the rows.
  Row row = page_->rows[size_t(page_->pending)];
  const QPointer<RecordGrid> self(this);
  try {
    store(loaded(), row);
  } catch (...) {
    // Storing may fail after the cursor has left the row, so it goes back to the row that still
    // needs correcting. The handler skips this if the grid was deleted meanwhile.
    if (self && isPending()) showRow(page_->pending);
    throw;
  }
  // A reload within store has already cleared pending, and settling would then use -1 as an index.
  if (isPending()) page_->settle(row);
}

void RecordGrid::cancel() {
  if (!isPending()) return;
  if (page_->stored.isEmpty())
    page_->remove(page_->pending);
  else
    page_->settle(Row(page_->stored));
}

void RecordGrid::showRow(int row) {
  const int column = std::max(0, currentIndex().column());
  // A place beyond the rows is ignored, which is how next stops at the end and how an empty table
  // is handled.
  if (row < page_->rowCount()) setCurrentIndex(page_->index(row, column));
}

void RecordGrid::goTo(const QVariantList& key) {
  showRow(page_->show(key));
}
void RecordGrid::first() {
  showRow(page_->show({}));
}
void RecordGrid::last() {
  showRow(page_->showLast());
}

// At the first loaded row, the rows are loaded again around it. If 100 now precede it, its place
// is 100 and the cursor goes to 99; if none do, it stays at 0.
void RecordGrid::prior() {
  if (currentIndex().row() > 0)
    showRow(currentIndex().row() - 1);
  else if (!isEmpty())
    showRow(std::max(0, page_->show(page_->keyOf(current())) - 1));
}

void RecordGrid::next() {
  // The next row must be loaded before the cursor can go there.
  if (currentIndex().row() + 1 >= page_->rowCount() && page_->canFetchMore({})) page_->fetchMore({});
  showRow(currentIndex().row() + 1);
}

void RecordGrid::currentChanged(const QModelIndex& current, const QModelIndex& previous) {
  QTableView::currentChanged(current, previous);
  // Moving between cells of the pending row doesn't count as leaving it, nor does losing the
  // current cell, as in a reset of the model.
  if (isPending() && current.isValid() && current.row() != page_->pending) emit rowLeft();
}
