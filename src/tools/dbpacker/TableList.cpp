/*
 * Keeps the tables as rows of one item model, which a tree view shows as the report and a list
 * view in the three other layouts. As both share the model, checks and sizes outlast a change of
 * view. Filling builds the rows anew, while new sizes go into the rows that are there. Names and
 * sums of the checked tables are read back from the model.
 */
#include "tools/dbpacker/TableList.h"

#include <QHeaderView>
#include <QListView>
#include <QTreeView>

namespace {

enum Column { Name, Size, Path };

// A hidden file that its owner can't write gives "HRA", an ordinary one an empty text.
QString attributesOf(const QFileInfo& file) {
  return QString(file.isHidden() ? "H" : "") + (file.permission(QFile::WriteOwner) ? "" : "RA");
}

}  // namespace

TableList::TableList() : report_(new QTreeView), icons_(new QListView) {
  tables_.setHorizontalHeaderLabels({"Tables", "Size", "Path", "Attributes"});
  for (QAbstractItemView* view : std::initializer_list<QAbstractItemView*>{report_, icons_}) {
    view->setModel(&tables_);
    view->setEditTriggers(QAbstractItemView::NoEditTriggers);
    addWidget(view);
  }
  report_->setRootIsDecorated(false);
  report_->setUniformRowHeights(true);
  report_->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
  report_->header()->setSectionResizeMode(Path, QHeaderView::Stretch);
  report_->header()->setStretchLastSection(false);
  setContextMenuPolicy(Qt::ActionsContextMenu);
  addAction("Select All", this, [this] { checkAll(Qt::Checked); });
  addAction("Select None", this, [this] { checkAll(Qt::Unchecked); });
  // New sizes change items too, but only the name column carries checks. Rows are complete before
  // they join the model and so don't signal here, which is why fill emits the signal itself, once.
  connect(&tables_, &QStandardItemModel::itemChanged, this, [this](const QStandardItem* item) {
    if (item->column() == Name) emit checksChanged();
  });
}

void TableList::fill(const QString& file, const TPack::Sizes& sizes) {
  tables_.setRowCount(0);
  const QFileInfo info(file);
  const QIcon picture = style()->standardIcon(QStyle::SP_FileIcon);
  for (const QString& table : sizes.keys()) {
    auto *name = new QStandardItem(picture, table), *size = new QStandardItem;
    name->setCheckable(true);
    name->setCheckState(Qt::Checked);
    // Stored as a number, which checkedBytes adds up.
    size->setData(sizes[table], Qt::DisplayRole);
    size->setTextAlignment(Qt::AlignRight | Qt::AlignVCenter);
    tables_.appendRow({name, size, new QStandardItem(info.absolutePath()), new QStandardItem(attributesOf(info))});
  }
  emit checksChanged();
}

// Rows and checks stay as they are. A table that `sizes` lacks gets 0, and one without a row is
// passed over.
void TableList::setSizes(const TPack::Sizes& sizes) {
  for (int row = 0; row < tables_.rowCount(); ++row)
    tables_.item(row, Size)->setData(sizes.value(tables_.item(row, Name)->text()), Qt::DisplayRole);
}

void TableList::setView(View view) {
  if (view == View::Report) return setCurrentWidget(report_);
  const int side = style()->pixelMetric(view == View::Icon ? QStyle::PM_LargeIconSize : QStyle::PM_SmallIconSize);
  // With a line spacing of 16 and an icon of 32, a cell of the Icon view is 64 high; a SmallIcon
  // cell is 24.
  const int width = fontMetrics().horizontalAdvance('M') * 22, line = fontMetrics().lineSpacing();
  icons_->setViewMode(view == View::Icon ? QListView::IconMode : QListView::ListMode);
  icons_->setFlow(view == View::List ? QListView::TopToBottom : QListView::LeftToRight);
  icons_->setMovement(QListView::Static);
  icons_->setResizeMode(QListView::Adjust);
  icons_->setWrapping(true);
  icons_->setIconSize({side, side});
  // The columns of a list are as wide as their names.
  icons_->setGridSize(view == View::List ? QSize() : QSize(width, view == View::Icon ? side + 2 * line : line * 3 / 2));
  setCurrentWidget(icons_);
}

QStringList TableList::checked() const {
  QStringList names;
  for (int row = 0; row < tables_.rowCount(); ++row)
    if (const QStandardItem* name = tables_.item(row, Name); name->checkState() == Qt::Checked) names += name->text();
  return names;
}

qint64 TableList::checkedBytes() const {
  qint64 bytes = 0;
  for (int row = 0; row < tables_.rowCount(); ++row)
    if (tables_.item(row, Name)->checkState() == Qt::Checked)
      bytes += tables_.item(row, Size)->data(Qt::DisplayRole).toLongLong();
  return bytes;
}

// Each name whose state really changes signals for itself, so three unchecked tables give three
// signals on "Select All".
void TableList::checkAll(Qt::CheckState state) {
  for (int row = 0; row < tables_.rowCount(); ++row) tables_.item(row, Name)->setCheckState(state);
}
