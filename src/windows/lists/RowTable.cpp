/*
 * Shows the rows of a database table in a view that reads them page by page. RowPages holds a
 * stretch of rows between two cursors, top_ and bottom_, which move outward as the view asks for
 * more; its load methods place top_ and let load() fill the list from there. RowTable puts the
 * current row and the scroll bar back after each load, finding rows again by key, because indexes
 * change when rows come in above. Methods that rely on an index across a load keep the result of
 * holdTop() meanwhile.
 */
#include "windows/lists/RowTable.h"

#include <QApplication>
#include <QHeaderView>
#include <QKeyEvent>
#include <QScrollBar>
#include <QStyledItemDelegate>
#include <algorithm>
#include <utility>

#include "database/TableFields.h"
#include "windows/widgets/StoredColor.h"

namespace {

// A read that brings fewer rows than asked for is taken as the end of the table.
constexpr int kRowsOfPage = 200;

// Dates get a fixed format, whatever the desktop's locale; an invalid value gives an empty text.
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

// Shared by isReadable and the table's palette, so that colours are tested against the ground they
// really stand on.
constexpr QColor kSelected(0xC0, 0xC0, 0xC0);

// Both on an ordinary row and on the selected one.
bool isReadable(const QColor& text) {
  const auto standsOut = [&](const QColor& ground) {
    // The differences of red, green and blue are added up; a dark ground asks for more. On silver
    // (192 each, so 100 is enough) pure red gives 63 + 192 + 192 = 447 and passes, while a grey of
    // 220 gives 3 * 28 = 84 and fails.
    const int least = ground.lightness() < 128 ? 200 : 100;
    return std::abs(text.red() - ground.red()) + std::abs(text.green() - ground.green()) +
               std::abs(text.blue() - ground.blue()) >=
           least;
  };
  return standsOut(QApplication::palette().color(QPalette::Base)) && standsOut(kSelected);
}

// A selected row keeps the colour of its text, but for the white one of a dark desktop.
struct OwnColours : QStyledItemDelegate {
  using QStyledItemDelegate::QStyledItemDelegate;
  void initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const override {
    // The base class puts the row's own colour into the palette's Text, so it must run before that
    // is read.
    QStyledItemDelegate::initStyleOption(option, index);
    const QColor text = option->palette.color(QPalette::Text);
    option->palette.setColor(QPalette::HighlightedText, text.lightness() > 200 ? Qt::black : text);
  }
};

}  // namespace

RowPages::RowPages(const TFlushTable& rows, std::vector<RowColumn> columns, QObject* parent)
    : PagedRows(kRowsOfPage, parent), columns_(std::move(columns)) {
  setRows(rows);
}

void RowPages::setRows(const TFlushTable& rows) {
  source_.emplace(rows);
  loadFirst();
}

void RowPages::loadFirst() {
  // A new copy each time: source_ itself is never moved, and so can start any load.
  top_.emplace(*source_);
  top_->next();
  load(kRowsOfPage, true);
}

void RowPages::loadLast() {
  top_.emplace(*source_);
  // Going back a page from a fresh cursor gives the last rows, and leaves top_ on the uppermost of
  // them. Fewer than a page means that the table's first row is among them.
  const int count = int(top_->prior(kRowsOfPage).size());
  load(kRowsOfPage, count < kRowsOfPage);
}

// Loads up to a page above the place and a page from it on, and returns the index of the row
// nearest to it. With 30 rows above, 230 are asked for, the row has index 30, and the list is
// known to start at the table's first.
int RowPages::loadAround(const QVariantList& place) {
  top_.emplace(*source_);
  top_->findNearest(place);
  const int above = int(top_->prior(kRowsOfPage).size());
  load(above + kRowsOfPage, above < kRowsOfPage);
  return above;
}

void RowPages::reload() {
  // A list that shows the table's start begins there again, to take in rows that are new before
  // its first one. Any other keeps its top row.
  if (isAtFirst()) {
    top_.emplace(*source_);
    top_->next();
  } else {
    top_->refresh();
  }
  const int more = canFetchMore({}) ? 0 : kRowsOfPage;  // or new rows would push out the last ones
  // With 350 rows held and the end reached, up to 550 are read; with more still to come below, 350
  // again.
  load(std::max(kRowsOfPage, rowCount() + more), isAtFirst());
}

// Fills the list from the row that top_ stands on.
void RowPages::load(int count, bool atFirst) {
  // Both cursors start on the same row. readBelow then moves bottom_ to the last row held, from
  // where fetchMore goes on.
  bottom_.emplace(*top_);
  Rows rows;
  if (!top_->isEmpty()) {
    // One less, since the row under top_ is put in front of these.
    rows = readBelow(count - 1);
    rows.insert(rows.begin(), top_->row());
  }
  const bool atLast = int(rows.size()) < count;
  replace(std::move(rows), atFirst, atLast);
}

Rows RowPages::readAbove(int count) {
  Rows more = top_->prior(count);
  // The cursor gives the nearest row first, but the list needs them from top to bottom.
  std::reverse(more.begin(), more.end());
  return more;
}

Rows RowPages::readBelow(int count) {
  return bottom_->next(count);
}

QVariantList RowPages::key(int index) const {
  return keyOf(source_->table(), row(index));
}

QVariant RowPages::data(const QModelIndex& index, int role) const {
  if (!index.isValid()) return {};
  const Row& row = this->row(index.row());
  const RowColumn& column = columns_[size_t(index.column())];
  if (role == Qt::EditRole) return row.value(column.field);
  if (role == Qt::DisplayRole) return column.text ? column.text(row) : display(row.value(column.field));
  // A colour of 0, or one that is hard to read, leaves the row in the standard colour.
  if (const int color = row.integer("COLOR");
      role == Qt::ForegroundRole && color != 0 && isReadable(colorOfStored(color)))
    return colorOfStored(color);
  return {};
}

Qt::ItemFlags RowPages::flags(const QModelIndex& index) const {
  // Cells can be edited only once a store is set.
  return QAbstractTableModel::flags(index) | (store_ ? Qt::ItemIsEditable : Qt::NoItemFlags);
}

bool RowPages::setData(const QModelIndex& index, const QVariant& value, int role) {
  if (role != Qt::EditRole || !store_) return false;
  Row& row = rowToChange(index.row());
  const QString field = columns_[size_t(index.column())].field;
  // Stored before the row is changed, so that when this throws, the list goes on showing the old
  // value.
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
  // The bar must count rows: refresh() and fetchAboveAtTopOf add numbers of rows to its value.
  setVerticalScrollMode(ScrollPerItem);
  verticalHeader()->hide();
  verticalHeader()->setSectionResizeMode(QHeaderView::Fixed);
  verticalHeader()->setDefaultSectionSize(lineHeight());
  horizontalHeader()->setHighlightSections(false);

  // The selected row stands on silver, so that its own colour stays readable.
  QPalette colors = palette();
  colors.setColor(QPalette::Highlight, kSelected);
  colors.setColor(QPalette::HighlightedText, colors.color(QPalette::Text));
  setPalette(colors);
  setItemDelegate(new OwnColours(this));

  bool titles = false;
  for (int i = 0; i < int(columns.size()); ++i) {
    const RowColumn& column = columns[size_t(i)];
    // One column with a title is enough for the header to be shown.
    titles = titles || !column.title.isEmpty();
    setColumnWidth(i, column.width);
    if (!column.grows) continue;
    growing_ = i;
    // The width given is the least that resizeEvent leaves to this column.
    growingWidth_ = column.width;
  }
  horizontalHeader()->setVisible(titles);

  connect(this, &QTableView::doubleClicked, this,
          [this](const QModelIndex& index) { emit chosen(pages_->row(index.row())); });
  pages_->fetchAboveAtTopOf(verticalScrollBar());
  goToFirst();
}

void RowTable::setRows(const TFlushTable& rows) {
  pages_->setRows(rows);
  goToFirst();
}

// Reads the rows again and keeps both the current record and its height in the window. The record
// is looked up by key; if it is gone, the row now at its index becomes current, or the last one.
void RowTable::refresh() {
  const int current = currentIndex().row();
  const QVariantList key = current >= 0 ? pages_->key(current) : QVariantList();
  int place = verticalScrollBar()->value();
  // The reload can move the bar to the top, and a page fetched there would shift the indexes
  // worked out below.
  const auto held = pages_->holdTop();
  pages_->reload();
  int found = std::min(current, pages_->rowCount() - 1);
  for (int i = 0; i < pages_->rowCount() && !key.isEmpty(); ++i)
    if (pages_->key(i) == key) found = i;
  // With the bar at 3 and row 5 current, two new rows above make it row 7 and the bar 5. A bar at
  // 0 stays there, so that new rows come into sight.
  if (place > 0) place += found - current;
  if (found >= 0) setCurrentIndex(pages_->index(found, 0));
  // Comes last, as setting the current row may scroll too.
  verticalScrollBar()->setValue(place);
}

bool RowTable::isAtTop() const {
  // After markNewAbove the bar may be at its minimum, but the first row of the table is no longer
  // held.
  return pages_->isAtFirst() && verticalScrollBar()->value() == verticalScrollBar()->minimum();
}

// For rows that came in at the start of the table. A list at its top loads them at once; a
// scrolled one isn't disturbed, and only notes that there is more to fetch when the bar gets to
// the top.
void RowTable::followNew() {
  if (pages_->rowCount() == 0 || isAtTop()) {
    // The first row is left out on purpose: who stands on it moves on to the newest.
    const int current = currentIndex().row();
    const QVariantList key = current > 0 ? pages_->key(current) : QVariantList();
    goToFirst();
    // The operator's row stays his while it is in sight.
    for (int i = std::min(verticalScrollBar()->pageStep(), pages_->rowCount()) - 1; i > 0; --i)
      if (pages_->key(i) == key) setCurrentIndex(pages_->index(i, 0));
    return;
  }
  pages_->markNewAbove();
}

void RowTable::goToFirst() {
  // Needs no holdTop(), since loadFirst marks the start as reached and nothing more is fetched
  // above.
  pages_->loadFirst();
  if (pages_->rowCount() > 0) setCurrentIndex(pages_->index(0, 0));
  scrollToTop();
}

void RowTable::goToLast() {
  const auto held = pages_->holdTop();
  pages_->loadLast();
  if (pages_->rowCount() > 0) setCurrentIndex(pages_->index(pages_->rowCount() - 1, 0));
  scrollToBottom();
}

void RowTable::goTo(const QVariantList& place) {
  const auto held = pages_->holdTop();
  // The index holds only as long as no rows come in above. In an empty table it is 0, which gives
  // an invalid index and so no current row.
  const int row = pages_->loadAround(place);
  setCurrentIndex(pages_->index(row, 0));
  scrollTo(currentIndex(), PositionAtCenter);
}

// A row already held is selected without a reload. Otherwise goTo() loads around the key, and
// takes the nearest row if there is none with it.
void RowTable::select(const QVariantList& key) {
  for (int row = 0; row < pages_->rowCount(); ++row)
    if (pages_->key(row) == key) return setCurrentIndex(pages_->index(row, 0));
  goTo(key);
}

void RowTable::setStore(RowPages::Store store) {
  pages_->setStore(std::move(store));
  setEditTriggers(EditKeyPressed | AnyKeyPressed | DoubleClicked);
}

void RowTable::step(int rows) {
  // Without a current row this starts from -1, so a step of 1 gets to the first. A step beyond the
  // rows held does nothing.
  const int row = currentIndex().row() + rows;
  if (row >= 0 && row < pages_->rowCount()) setCurrentIndex(pages_->index(row, 0));
}

void RowTable::chooseCurrent() {
  if (const auto row = currentRow()) emit chosen(*row);
}

std::optional<Row> RowTable::currentRow() const {
  if (!currentIndex().isValid()) return std::nullopt;
  // Returns a copy, which stays valid when a reload replaces the rows.
  return pages_->row(currentIndex().row());
}

void RowTable::currentChanged(const QModelIndex& current, const QModelIndex& previous) {
  QTableView::currentChanged(current, previous);
  // Without a current row the last key is kept. A reload that comes back to the same record thus
  // emits currentRowChanged, but not currentRecordChanged.
  const QVariantList key = current.isValid() ? pages_->key(current.row()) : currentKey_;
  const bool isAnother = std::exchange(currentKey_, key) != key;
  emit currentRowChanged();
  if (isAnother) emit currentRecordChanged();
}

void RowTable::resizeEvent(QResizeEvent* event) {
  QTableView::resizeEvent(event);
  if (growing_ < 0) return;
  // The growing column takes what the others leave. If they need 250 of 400 pixels it gets 150; in
  // a window of 300 it keeps its least width, say 100, and the table scrolls sideways.
  const int others = horizontalHeader()->length() - columnWidth(growing_);
  setColumnWidth(growing_, std::max(growingWidth_, viewport()->width() - others));
}

// Home and End, with or without Ctrl, go to the ends of the whole table, where the view's own
// handling knows only the rows held. Ctrl+Enter, and Enter without a current row, are left to the
// base class.
void RowTable::keyPressEvent(QKeyEvent* event) {
  const bool chooses = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
  if (chooses && !event->modifiers().testFlag(Qt::ControlModifier) && currentIndex().isValid())
    chooseCurrent();
  else if (event->matches(QKeySequence::MoveToStartOfLine) || event->matches(QKeySequence::MoveToStartOfDocument))
    goToFirst();
  else if (event->matches(QKeySequence::MoveToEndOfLine) || event->matches(QKeySequence::MoveToEndOfDocument))
    goToLast();
  else
    QTableView::keyPressEvent(event);
}
