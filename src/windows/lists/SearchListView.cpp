#include "windows/lists/SearchListView.h"

#include <QAbstractListModel>
#include <QScrollBar>
#include <algorithm>

namespace {
constexpr int kPage = 100;
}

class SearchListView::Page : public QAbstractListModel {
 public:
  Page(const TSearchList& list, QObject* parent) : QAbstractListModel(parent), list_(list) {}

  int rowCount(const QModelIndex& parent = {}) const override { return parent.isValid() ? 0 : int(rows.size()); }
  QVariant data(const QModelIndex& index, int role) const override {
    return role == Qt::DisplayRole ? rows[size_t(index.row())].description : QVariant();
  }

  bool canFetchMore(const QModelIndex&) const override { return !atEnd_; }
  void fetchMore(const QModelIndex&) override {
    const SearchRows more = list_.after(rows.back(), kPage);
    atEnd_ = int(more.size()) < kPage;
    if (more.empty()) return;
    beginInsertRows({}, rowCount(), rowCount() + int(more.size()) - 1);
    rows.insert(rows.end(), more.begin(), more.end());
    endInsertRows();
  }
  int fetchBefore() {
    if (atStart_ || rows.empty()) return 0;
    const SearchRows more = list_.before(rows.front(), kPage);
    atStart_ = int(more.size()) < kPage;
    if (more.empty()) return 0;
    beginInsertRows({}, 0, int(more.size()) - 1);
    rows.insert(rows.begin(), more.begin(), more.end());
    endInsertRows();
    return int(more.size());
  }

  void replace(SearchRows with, bool atStart, bool atEnd) {
    beginResetModel();
    rows = std::move(with);
    atStart_ = atStart;
    atEnd_ = atEnd || rows.empty();
    endResetModel();
  }
  int find(const SearchRow& row) const {
    const auto same = [&](const SearchRow& other) { return other.position == row.position; };
    const auto found = std::find_if(rows.begin(), rows.end(), same);
    return found == rows.end() ? -1 : int(found - rows.begin());
  }

  SearchRows rows;

 private:
  const TSearchList& list_;
  bool atStart_ = true;
  bool atEnd_ = true;
};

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
  connect(verticalScrollBar(), &QScrollBar::valueChanged, this, &SearchListView::readBackAtTheTop);
}

void SearchListView::reload() {
  SearchRows rows = list_.first(kPage);
  const bool atEnd = int(rows.size()) < kPage;
  page_->replace(std::move(rows), true, atEnd);
  if (page_->rowCount() > 0) setCurrentIndex(page_->index(0));
}

const SearchRow& SearchListView::row(const QModelIndex& index) const {
  return page_->rows[size_t(index.row())];
}

std::optional<SearchRow> SearchListView::current() const {
  const QModelIndex index = currentIndex();
  return index.isValid() ? std::optional(row(index)) : std::nullopt;
}

std::vector<SearchRow> SearchListView::selected() const {
  QModelIndexList indexes = selectionModel()->selectedIndexes();
  std::sort(indexes.begin(), indexes.end());
  std::vector<SearchRow> rows;
  for (const QModelIndex& index : indexes) rows.push_back(row(index));
  return rows;
}

void SearchListView::goTo(const SearchRow& row) {
  int place = page_->find(row);
  if (place < 0) {
    SearchRows rows = list_.before(row, kPage);
    const SearchRows after = list_.after(row, kPage);
    const bool atStart = int(rows.size()) < kPage;
    place = int(rows.size());
    rows.push_back(row);
    rows.insert(rows.end(), after.begin(), after.end());
    page_->replace(std::move(rows), atStart, int(after.size()) < kPage);
  }
  setCurrentIndex(page_->index(place));
  scrollTo(page_->index(place), PositionAtCenter);
}

void SearchListView::goToLast() {
  const SearchRows last = list_.last(1);
  if (!last.empty()) goTo(last.front());
}

void SearchListView::readBackAtTheTop() {
  if (verticalScrollBar()->value() > 0) return;
  if (const int added = page_->fetchBefore()) verticalScrollBar()->setValue(added);
}
