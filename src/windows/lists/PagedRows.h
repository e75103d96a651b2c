#pragma once

#include <QAbstractTableModel>
#include <QScopedValueRollback>
#include <QScrollBar>
#include <algorithm>
#include <deque>
#include <vector>

// The model of a list of any length. It holds a stretch of the rows, and reads a page more when the view reaches either
// end of that: a list of five million opens as fast as one of fifty. A subclass reads by key and says what a row shows.
template <class Item>
class PagedRows : public QAbstractTableModel {
 public:
  using Items = std::vector<Item>;

  const Item& row(int index) const { return rows_[size_t(index)]; }
  bool isAtFirst() const { return atFirst_; }
  void markNewAbove() { atFirst_ = false; }  // rows came in before the first one held

  // Views ask for the rows below by themselves, but never for those above. The bar must count rows, not pixels.
  void fetchAboveAtTopOf(QScrollBar* bar) {
    connect(bar, &QScrollBar::valueChanged, this, [this, bar](int value) {
      if (value > bar->minimum() || held_) return;
      const auto held = holdTop();
      if (const int added = fetchAbove()) bar->setValue(value + added);
    });
  }
  // While the result lives, nothing comes in above, so that rows keep their indexes.
  [[nodiscard]] QScopedValueRollback<bool> holdTop() { return QScopedValueRollback(held_, true); }

  int rowCount(const QModelIndex& parent = {}) const override { return parent.isValid() ? 0 : int(rows_.size()); }
  bool canFetchMore(const QModelIndex& parent) const override { return !parent.isValid() && !atLast_; }
  void fetchMore(const QModelIndex& parent) override {
    if (!canFetchMore(parent)) return;
    Items more = readBelow(pageSize_);
    atLast_ = int(more.size()) < pageSize_;
    insert(rowCount(), std::move(more));
  }

 protected:
  PagedRows(int pageSize, QObject* parent) : QAbstractTableModel(parent), pageSize_(pageSize) {}

  // The rows next to those held, in the list's order; fewer only where the list ends. Not asked while none is held.
  virtual Items readAbove(int count) = 0;
  virtual Items readBelow(int count) = 0;

  // Another stretch, and whether it is known to reach the list's ends.
  void replace(Items rows, bool atFirst, bool atLast) {
    atFirst_ = atFirst;
    atLast_ = atLast || rows.empty();
    // A reset would undo the first half of a double click. But columns may show more than the rows hold.
    if (!rows.empty() && std::ranges::equal(rows, rows_))
      return void(emit dataChanged(index(0, 0), index(rowCount() - 1, columnCount() - 1)));
    beginResetModel();
    rows_.assign(std::move_iterator(rows.begin()), std::move_iterator(rows.end()));
    endResetModel();
  }
  Item& rowToChange(int index) { return rows_[size_t(index)]; }

 private:
  int fetchAbove() {
    if (atFirst_ || rows_.empty()) return 0;
    Items more = readAbove(pageSize_);
    const int count = int(more.size());
    atFirst_ = count < pageSize_;
    insert(0, std::move(more));
    return count;
  }
  void insert(int place, Items more) {
    if (more.empty()) return;
    beginInsertRows({}, place, place + int(more.size()) - 1);
    rows_.insert(rows_.begin() + place, std::move_iterator(more.begin()), std::move_iterator(more.end()));
    endInsertRows();
  }

  const int pageSize_;
  std::deque<Item> rows_;
  bool atFirst_ = true;
  bool atLast_ = true;
  bool held_ = false;
};
