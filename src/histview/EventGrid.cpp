/*
 * Gives the table view only the rows that fit its viewport and lets a separate scroll bar run over
 * all events. Scrolling, resizing and added rows lead to showRows(), which moves the window of
 * rows and sets the selection again. Keys and a model reset go through goTo(), which moves the
 * current row first. current_ counts among all events but the view's indexes count from the first
 * row in sight, so first() is added or taken away between the two.
 */
#include "histview/EventGrid.h"

#include <QApplication>
#include <QClipboard>
#include <QHeaderView>
#include <QKeyEvent>
#include <QScrollBar>

class EventGrid::RowsInSight : public QAbstractTableModel {
 public:
  RowsInSight(const QAbstractItemModel& all, QObject* parent) : QAbstractTableModel(parent), all_(all) {}

  int first() const { return first_; }
  // An unchanged window returns early, so events that are appended below it don't reset the view,
  // which would drop its selection.
  void show(int first, int count) {
    if (first == first_ && count == count_) return;
    beginResetModel();
    first_ = first;
    count_ = count;
    endResetModel();
  }

  int rowCount(const QModelIndex& parent) const override { return parent.isValid() ? 0 : count_; }
  int columnCount(const QModelIndex& parent) const override { return parent.isValid() ? 0 : all_.columnCount(); }
  QVariant data(const QModelIndex& index, int role) const override {
    // With first_ at 100, row 3 of the view is row 103 of all events.
    return all_.index(first_ + index.row(), index.column()).data(role);
  }
  QVariant headerData(int section, Qt::Orientation orientation, int role) const override {
    return all_.headerData(section, orientation, role);
  }

 private:
  const QAbstractItemModel& all_;
  int first_ = 0, count_ = 0;
};

EventGrid::EventGrid(const QAbstractItemModel& events)
    : events_(events), inSight_(new RowsInSight(events, this)), bar_(new QScrollBar(this)) {
  setModel(inSight_);
  setSelectionBehavior(SelectRows);
  setSelectionMode(SingleSelection);
  setTabKeyNavigation(false);
  setWordWrap(false);
  setShowGrid(false);
  setAutoScroll(false);
  setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
  verticalHeader()->hide();
  verticalHeader()->setDefaultSectionSize(fontMetrics().height() + 6);
  horizontalHeader()->setHighlightSections(false);
  horizontalHeader()->setSectionsClickable(false);
  horizontalHeader()->setStretchLastSection(true);
  setColumnWidth(0, fontMetrics().horizontalAdvance("System") + 20);
  setColumnWidth(1, fontMetrics().horizontalAdvance("00/00/0000 00:00:00") + 20);

  connect(bar_, &QScrollBar::valueChanged, this, &EventGrid::showRows);
  connect(&events, &QAbstractItemModel::rowsInserted, this, &EventGrid::showRows);
  connect(&events, &QAbstractItemModel::modelReset, this, [this] { goTo(0); });
}

void EventGrid::showRows() {
  // A viewport lower than one row still counts as one, so the page step never falls to 0.
  const int room = std::max(viewport()->height() / verticalHeader()->defaultSectionSize(), 1);
  bar_->setPageStep(room);
  // With 1000 events and room for 30 the range is 0 to 970, and at 970 the last row in sight is
  // event 999.
  bar_->setRange(0, std::max(events_.rowCount() - room, 0));
  bar_->setVisible(bar_->maximum() > 0);
  inSight_->show(bar_->value(), std::min(events_.rowCount(), room));
  // When the current event is out of sight this index is invalid and the selection is cleared.
  // current_ survives that, because selectionChanged() passes over an empty selection.
  const QModelIndex shown = inSight_->index(current_ - inSight_->first(), 0);
  selectionModel()->setCurrentIndex(shown, QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
}

void EventGrid::goTo(int row) {
  // Set before the bar moves, since a new value of the bar calls showRows(), which selects by
  // current_. Without events it becomes 0.
  current_ = std::max(std::min(row, events_.rowCount() - 1), 0);
  // Scrolls no further than needed: from value 0 with a page of 30, row 40 gives 11, so it becomes
  // the last row in sight.
  bar_->setValue(std::clamp(bar_->value(), current_ - bar_->pageStep() + 1, current_));
  showRows();
}

void EventGrid::selectionChanged(const QItemSelection& selected, const QItemSelection& deselected) {
  QTableView::selectionChanged(selected, deselected);
  if (!selected.isEmpty()) current_ = inSight_->first() + selected.first().top();
}

void EventGrid::resizeEvent(QResizeEvent* event) {
  QTableView::resizeEvent(event);
  showRows();
}

void EventGrid::copyRow() const {
  QStringList texts;
  for (int column = 0; column < events_.columnCount(); ++column)
    texts += events_.index(current(), column).data().toString();
  QGuiApplication::clipboard()->setText(texts.join('\t'));
}

void EventGrid::keyPressEvent(QKeyEvent* event) {
  if (event->matches(QKeySequence::Copy) && current() >= 0) return copyRow();
  const int page = bar_->pageStep(), all = events_.rowCount();
  // Home and End step by the count of all events, and goTo() cuts that to the first or last one.
  const QHash<int, int> steps{{Qt::Key_Up, -1},         {Qt::Key_Down, 1},    {Qt::Key_PageUp, -page},
                              {Qt::Key_PageDown, page}, {Qt::Key_Home, -all}, {Qt::Key_End, all}};
  steps.contains(event->key()) ? goTo(current_ + steps[event->key()]) : QTableView::keyPressEvent(event);
}

void EventGrid::wheelEvent(QWheelEvent* event) {
  // The view itself has nothing to scroll vertically, so the bar gets such turns of the wheel.
  event->angleDelta().y() != 0 ? void(QApplication::sendEvent(bar_, event)) : QTableView::wheelEvent(event);
  event->accept();
}
