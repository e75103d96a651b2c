#pragma once

#include <QTableView>
#include <functional>
#include <vector>

#include "core/records/ValueKinds.h"
#include "database/Row.h"

class TMyDatabase;

struct GridColumn {
  QString name;
  QString label;
  int width = 100;
  ValueKind kind = VFT_NONE;
  QString outOfRange = {};  // in place of the kind's own message
};

// An editable table of records of any number: it reads the rows around those in sight. One row at a time is pending
// from its first change until it is posted, which leaving the row does too.
class RecordGrid : public QTableView {
  Q_OBJECT

 public:
  RecordGrid(TMyDatabase& database, const QString& table, std::vector<GridColumn> columns, const QVariantList& range);
  ~RecordGrid() override;

  // What posting a row does. It may change the row, and throws when that can't be stored; then it stays pending. The
  // first row is as stored, empty for a new one.
  std::function<void(const Row& stored, Row& row)> store;

  void reload();
  bool isEmpty() const;
  bool isPending() const;
  Row current() const;  // with what was typed
  void editCell(const QModelIndex& cell);
  void finishCell();
  void insert(const Row& values, const QString& editColumn);
  void post();
  void cancel();
  void removeCurrent();  // from the grid; the record is the caller's
  QSize sizeHint() const override;
  void goTo(const QVariantList& key);
  void first();
  void prior();
  void next();
  void last();

 signals:
  void refused(const QString& text, const QModelIndex& cell);  // a typed number; the old one is back
  void rowLeft();                                              // with a pending row behind

 protected:
  void currentChanged(const QModelIndex& current, const QModelIndex& previous) override;

 private:
  class Page;
  void showRow(int row);

  Page* page_;
};
