/*
 * Shows a search list in a view while holding only some of its rows. Page fetches them from the
 * list, 100 at a time, and the view turns every jump into a call of its reach(), which finds the
 * row among those held or reads new pages around it. The view owns the list and Page refers to it,
 * so after a changed filter reload() must be called, or rows of the old one stay.
 */
#include "windows/lists/SearchListView.h"

#include <QKeyEvent>
#include <algorithm>

#include "windows/lists/LineHeight.h"
#include "windows/lists/PagedRows.h"

namespace {
constexpr int kPage = 100;
}

class SearchListView::Page : public PagedRows<SearchRow> {
 public:
  Page(const TSearchList& list, QObject* parent) : PagedRows(kPage, parent), list_(list) {}

  int columnCount(const QModelIndex& = {}) const override { return 1; }
  QVariant data(const QModelIndex& index, int role) const override {
    if (role == Qt::SizeHintRole) return QSize(0, lineHeight());
    return index.isValid() && role == Qt::DisplayRole ? row(index.row()).description : QVariant();
  }

  void loadFirst() {
    SearchRows rows = list_.first(kPage);
    // A short page is the end of the list: 40 rows mean that none follow, while a full 100 leave
    // it open.
    const bool atLast = int(rows.size()) < kPage;
    replace(std::move(rows), true, atLast);
  }
  // The row's index; where it isn't held, the pages around it are read.
  int reach(const SearchRow& wanted) {
    // Only the position counts, so a held row is found even if its description has changed since.
    for (int i = 0; i < rowCount(); ++i)
      if (row(i).position == wanted.position) return i;
    SearchRows rows = list_.before(wanted, kPage);
    const SearchRows after = list_.after(wanted, kPage);
    // The rows before it give its index: with 30 of them it is row 30, and as 30 is less than 100,
    // the list's beginning is held too.
    const int place = int(rows.size());
    // Goes in as the caller gave it; it isn't read again.
    rows.push_back(wanted);
    rows.insert(rows.end(), after.begin(), after.end());
    replace(std::move(rows), place < kPage, int(after.size()) < kPage);
    return place;
  }

 private:
  // Both go on from the outermost row held, so there must be at least one.
  SearchRows readAbove(int count) override { return list_.before(row(0), count); }
  SearchRows readBelow(int count) override { return list_.after(row(rowCount() - 1), count); }

  const TSearchList& list_;
};

// The list has to be there before the page, which keeps a reference to it; the order of the
// members in the class sees to that.
SearchListView::SearchListView(TSearchList list, QWidget* parent)
    : QListView(parent), list_(std::move(list)), page_(new Page(list_, this)) {
  setModel(page_);
  setUniformItemSizes(true);
  setVerticalScrollMode(ScrollPerItem);
  setAlternatingRowColors(true);
  setEditTriggers(NoEditTriggers);
  QFont digits = font();
  digits.setFamily("DejaVu Sans Mono");
  digits.setStyleHint(QFont::Monospace);
  setFont(digits);
  page_->fetchAboveAtTopOf(verticalScrollBar());
}

void SearchListView::reload() {
  page_->loadFirst();
  if (page_->rowCount() > 0) setCurrentIndex(page_->index(0, 0));
  scrollToTop();
}

const SearchRow& SearchListView::row(const QModelIndex& index) const {
  return page_->row(index.row());
}

std::optional<SearchRow> SearchListView::current() const {
  const QModelIndex index = currentIndex();
  return index.isValid() ? std::optional(row(index)) : std::nullopt;
}

std::vector<SearchRow> SearchListView::selected() const {
  QModelIndexList indexes = selectionModel()->selectedIndexes();
  // The selection model gives them by ranges, in the order they were selected. Indexes sort by
  // row.
  std::sort(indexes.begin(), indexes.end());
  std::vector<SearchRow> rows;
  for (const QModelIndex& index : indexes) rows.push_back(row(index));
  return rows;
}

void SearchListView::goTo(const SearchRow& row) {
  const int place = page_->reach(row);
  setCurrentIndex(page_->index(place, 0));
  scrollTo(page_->index(place, 0), PositionAtCenter);
}

void SearchListView::goToFirst() {
  // Row 0 of the page may lie in the middle of the list, so the list itself is asked.
  const SearchRows first = list_.first(1);
  if (!first.empty()) goTo(first.front());
}

// Qt knows only the rows that are held.
void SearchListView::keyPressEvent(QKeyEvent* event) {
  if (event->matches(QKeySequence::MoveToStartOfLine) || event->matches(QKeySequence::MoveToStartOfDocument))
    goToFirst();
  else if (event->matches(QKeySequence::MoveToEndOfLine) || event->matches(QKeySequence::MoveToEndOfDocument))
    goToLast();
  else
    QListView::keyPressEvent(event);
}

void SearchListView::keyboardSearch(const QString& text) {
  // Leaves the search to whoever listens to typed(); blanks alone are dropped.
  if (!text.trimmed().isEmpty()) emit typed(text);
}

void SearchListView::goToLast() {
  const SearchRows last = list_.last(1);
  if (!last.empty()) goTo(last.front());
}
