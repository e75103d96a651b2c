#include "windows/lists/RowTable.h"

#include <QApplication>
#include <QHeaderView>
#include <QKeyEvent>
#include <QScrollBar>

#include "database/Schema.h"

namespace {

constexpr size_t kPage = 200;

QString display(const QVariant& value) {
  switch (value.typeId()) {
    case QMetaType::QDateTime:
      return value.toDateTime().toString("dd/MM/yyyy HH:mm:ss");
    case QMetaType::QDate:
      return value.toDate().toString("dd/MM/yyyy");
    default:
      return value.toString();
  }
}

// Colours are stored with blue in the highest byte.
QColor colorOf(int stored) {
  return {stored & 0xFF, stored >> 8 & 0xFF, stored >> 16 & 0xFF};
}

}  // namespace

int lineHeight() {
  return QFontMetrics(QApplication::font()).height() + 6;
}

RowPages::RowPages(const TFlushTable& rows, std::vector<RowColumn> columns, QObject* parent)
    : QAbstractTableModel(parent), columns_(std::move(columns)) {
  setRows(rows);
}

void RowPages::setRows(const TFlushTable& rows) {
  source_.emplace(rows);
  loadFirst();
}

void RowPages::loadFirst() {
  beginResetModel();
  top_.emplace(*source_);
  atFirst_ = true;
  const bool any = top_->next();
  load(any ? kPage : 0);
  endResetModel();
}

void RowPages::loadLast() {
  beginResetModel();
  top_.emplace(*source_);
  const bool any = top_->last();
  size_t above = 1;
  while (any && above < kPage && top_->prior()) ++above;
  atFirst_ = above < kPage;
  load(any ? kPage : 0);
  endResetModel();
}

void RowPages::loadFrom(const QVariantList& place) {
  beginResetModel();
  top_.emplace(*source_);
  const bool any = top_->findNearest(place);
  atFirst_ = false;
  load(any ? kPage : 0);
  endResetModel();
}

void RowPages::reload() {
  const size_t count = std::max(kPage, rows_.size());
  beginResetModel();
  if (atFirst_) {
    top_.emplace(*source_);
    top_->next();
  } else {
    top_->refresh();
  }
  load(top_->isEmpty() ? 0 : count);
  endResetModel();
}

// Fills the list from the row that top_ stands on.
void RowPages::load(size_t atLeast) {
  rows_.clear();
  atLast_ = true;
  bottom_.emplace(*top_);
  if (atLeast == 0) return;
  rows_.push_back(bottom_->row());
  for (Row& row : below(atLeast - 1)) rows_.push_back(std::move(row));
}

Rows RowPages::below(size_t count) {
  Rows more;
  while (more.size() < count && bottom_->next()) more.push_back(bottom_->row());
  atLast_ = more.size() < count;
  return more;
}

void RowPages::fetchMore(const QModelIndex& parent) {
  if (!canFetchMore(parent)) return;
  const Rows more = below(kPage);
  if (more.empty()) return;
  beginInsertRows({}, rowCount(), rowCount() + int(more.size()) - 1);
  rows_.insert(rows_.end(), more.begin(), more.end());
  endInsertRows();
}

int RowPages::fetchAbove() {
  if (rows_.empty()) return 0;
  Rows more;
  while (more.size() < kPage && top_->prior()) more.push_back(top_->row());
  atFirst_ = more.size() < kPage;
  if (more.empty()) return 0;
  beginInsertRows({}, 0, int(more.size()) - 1);
  for (Row& row : more) rows_.push_front(std::move(row));
  endInsertRows();
  return int(more.size());
}

QVariantList RowPages::key(int index) const {
  QVariantList key;
  for (const QString& field : source_->table().key) key.append(row(index).value(field));
  return key;
}

QVariant RowPages::data(const QModelIndex& index, int role) const {
  const Row& row = this->row(index.row());
  const RowColumn& column = columns_[size_t(index.column())];
  if (role == Qt::EditRole) return row.value(column.field);
  if (role == Qt::DisplayRole) return column.text ? column.text(row) : display(row.value(column.field));
  if (role == Qt::ForegroundRole && row.integer("COLOR") != 0) return colorOf(row.integer("COLOR"));
  return {};
}

Qt::ItemFlags RowPages::flags(const QModelIndex& index) const {
  return QAbstractTableModel::flags(index) | (store_ ? Qt::ItemIsEditable : Qt::NoItemFlags);
}

bool RowPages::setData(const QModelIndex& index, const QVariant& value, int role) {
  if (role != Qt::EditRole || !store_) return false;
  Row& row = rows_[size_t(index.row())];
  const QString field = columns_[size_t(index.column())].field;
  store_(row, field, value);
  row.set(field, value);
  emit dataChanged(index, index);
  return true;
}

QVariant RowPages::headerData(int section, Qt::Orientation orientation, int role) const {
  if (orientation != Qt::Horizontal) return {};
  if (role == Qt::DisplayRole) return columns_[size_t(section)].title;
  if (role == Qt::TextAlignmentRole) return int(Qt::AlignLeft | Qt::AlignVCenter);
  return {};
}

RowTable::RowTable(const TFlushTable& rows, std::vector<RowColumn> columns, QWidget* parent)
    : QTableView(parent), pages_(new RowPages(rows, columns, this)) {
  setModel(pages_);
  setSelectionBehavior(SelectRows);
  setSelectionMode(SingleSelection);
  setEditTriggers(NoEditTriggers);
  setTabKeyNavigation(false);
  setShowGrid(false);
  setWordWrap(false);
  setVerticalScrollMode(ScrollPerItem);
  verticalHeader()->hide();
  verticalHeader()->setSectionResizeMode(QHeaderView::Fixed);
  verticalHeader()->setDefaultSectionSize(lineHeight());
  horizontalHeader()->setHighlightSections(false);

  // The selected row stands on silver, so that its own colour stays readable.
  QPalette colors = palette();
  colors.setColor(QPalette::Highlight, QColor(0xC0, 0xC0, 0xC0));
  colors.setColor(QPalette::HighlightedText, colors.color(QPalette::Text));
  setPalette(colors);

  bool titles = false;
  for (int i = 0; i < int(columns.size()); ++i) {
    const RowColumn& column = columns[size_t(i)];
    titles = titles || !column.title.isEmpty();
    setColumnWidth(i, column.width);
    if (!column.grows) continue;
    growing_ = i;
    growingWidth_ = column.width;
  }
  horizontalHeader()->setVisible(titles);

  connect(this, &QTableView::doubleClicked, this,
          [this](const QModelIndex& index) { emit chosen(pages_->row(index.row())); });
  connect(verticalScrollBar(), &QScrollBar::valueChanged, this, &RowTable::scrolled);
  goToFirst();
}

void RowTable::setRows(const TFlushTable& rows) {
  pages_->setRows(rows);
  goToFirst();
}

void RowTable::scrolled(int value) {
  if (value > verticalScrollBar()->minimum() || fetching_ || pages_->isAtFirst()) return;
  fetching_ = true;
  const int above = pages_->fetchAbove();
  verticalScrollBar()->setValue(value + above);
  fetching_ = false;
}

void RowTable::refresh() {
  const int current = currentIndex().row();
  const QVariantList key = current >= 0 ? pages_->key(current) : QVariantList();
  int place = verticalScrollBar()->value();
  fetching_ = true;
  pages_->reload();
  int found = std::min(current, pages_->rowCount() - 1);
  for (int i = 0; i < pages_->rowCount() && !key.isEmpty(); ++i)
    if (pages_->key(i) == key) found = i;
  if (place > 0) place += found - current;
  if (found >= 0) setCurrentIndex(pages_->index(found, 0));
  verticalScrollBar()->setValue(place);
  fetching_ = false;
}

void RowTable::followNew() {
  if (pages_->rowCount() == 0 ||
      (pages_->isAtFirst() && verticalScrollBar()->value() == verticalScrollBar()->minimum())) {
    goToFirst();
    return;
  }
  pages_->markNewAbove();
}

void RowTable::goToFirst() {
  pages_->loadFirst();
  if (pages_->rowCount() > 0) setCurrentIndex(pages_->index(0, 0));
}

void RowTable::goToLast() {
  fetching_ = true;
  pages_->loadLast();
  if (pages_->rowCount() > 0) setCurrentIndex(pages_->index(pages_->rowCount() - 1, 0));
  fetching_ = false;
}

void RowTable::goTo(const QVariantList& place) {
  pages_->loadFrom(place);
  if (pages_->rowCount() > 0) setCurrentIndex(pages_->index(0, 0));
}

void RowTable::setStore(RowPages::Store store) {
  pages_->setStore(std::move(store));
  setEditTriggers(EditKeyPressed | AnyKeyPressed | DoubleClicked);
}

void RowTable::step(int rows) {
  const int row = currentIndex().row() + rows;
  if (row >= 0 && row < pages_->rowCount()) setCurrentIndex(pages_->index(row, 0));
}

std::optional<Row> RowTable::currentRow() const {
  if (!currentIndex().isValid()) return std::nullopt;
  return pages_->row(currentIndex().row());
}

void RowTable::currentChanged(const QModelIndex& current, const QModelIndex& previous) {
  QTableView::currentChanged(current, previous);
  emit currentRowChanged();
}

void RowTable::resizeEvent(QResizeEvent* event) {
  QTableView::resizeEvent(event);
  if (growing_ < 0) return;
  const int others = horizontalHeader()->length() - columnWidth(growing_);
  setColumnWidth(growing_, std::max(growingWidth_, viewport()->width() - others));
}

void RowTable::keyPressEvent(QKeyEvent* event) {
  const bool chooses = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter || event->key() == Qt::Key_Space;
  if (chooses && event->modifiers().testFlag(Qt::ControlModifier) == false && currentIndex().isValid())
    emit chosen(pages_->row(currentIndex().row()));
  else if (event->matches(QKeySequence::MoveToStartOfLine) || event->matches(QKeySequence::MoveToStartOfDocument))
    goToFirst();
  else if (event->matches(QKeySequence::MoveToEndOfLine) || event->matches(QKeySequence::MoveToEndOfDocument))
    goToLast();
  else
    QTableView::keyPressEvent(event);
}
