#pragma once

#include <QTableView>
#include <functional>
#include <optional>
#include <vector>

#include "database/TFlushTable.h"
#include "windows/lists/LineHeight.h"
#include "windows/lists/PagedRows.h"

struct RowColumn {
  QString title;
  QString field;
  int width = 0;                                 // pixels
  bool grows = false;                            // takes what the others leave
  std::function<QString(const Row&)> text = {};  // instead of the field's value
};

// The rows of one table, by pages. Rows with a COLOR are written in it.
class RowPages : public PagedRows<Row> {
 public:
  RowPages(const TFlushTable& rows, std::vector<RowColumn> columns, QObject* parent);

  void setRows(const TFlushTable& rows);  // another range or order, from its first row
  void loadFirst();
  void loadLast();
  int loadAround(const QVariantList& place);  // answers which is the first row at or after these values
  void reload();                              // the same place, as it is now

  QVariantList key(int index) const;

  int columnCount(const QModelIndex& = {}) const override { return int(columns_.size()); }
  QVariant data(const QModelIndex& index, int role) const override;
  QVariant headerData(int section, Qt::Orientation orientation, int role) const override;
  // With a function that stores one changed field, the rows can be edited.
  using Store = std::function<void(const Row& row, const QString& field, const QVariant& value)>;
  void setStore(Store store) { store_ = std::move(store); }
  Qt::ItemFlags flags(const QModelIndex& index) const override;
  bool setData(const QModelIndex& index, const QVariant& value, int role) override;

 private:
  Rows readAbove(int count) override;
  Rows readBelow(int count) override;
  void load(int count, bool atFirst);

  std::optional<TFlushTable> source_;
  std::optional<TFlushTable> top_;     // stands on the first row shown
  std::optional<TFlushTable> bottom_;  // on the last
  std::vector<RowColumn> columns_;
  Store store_;
};

// A read-only list of such rows. Double click and Enter choose one; letters and spaces look for a text.
class RowTable : public QTableView {
  Q_OBJECT

 public:
  RowTable(const TFlushTable& rows, std::vector<RowColumn> columns, QWidget* parent = nullptr);

  void setRows(const TFlushTable& rows);
  void refresh();    // keeps the place and the current row
  void followNew();  // rows were added at the top: goes there, unless the operator is looking at others
  bool isAtTop() const;

  void goToFirst();
  void goToPrevious() { step(-1); }
  void goToNext() { step(1); }
  void goToLast();
  void goTo(const QVariantList& place);
  void select(const QVariantList& key);  // while its row is among those held, the list moves no further than it must
  void setStore(RowPages::Store store);
  std::optional<Row> currentRow() const;
  void chooseCurrent();

 signals:
  void chosen(const Row& row);
  void currentRowChanged();
  void currentRecordChanged();  // not when the list was only read anew

 protected:
  void keyPressEvent(QKeyEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;
  void currentChanged(const QModelIndex& current, const QModelIndex& previous) override;

 private:
  void step(int rows);

  RowPages* pages_;
  QVariantList currentKey_;
  int growing_ = -1;  // column
  int growingWidth_ = 0;
};
