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
  int length = 0;           // of a text; 0: as the table allows
};

// An editable table of records of any number: it reads the rows around those in sight. One row at a time is pending
// from its first change until it is posted, which leaving the row does too. No other can be edited meanwhile.
class RecordGrid : public QTableView {
  Q_OBJECT

 public:
  RecordGrid(TMyDatabase& database, const QString& table, std::vector<GridColumn> columns, const QVariantList& range);
  ~RecordGrid() override;

  // What posting a row does. It may change the row, and throws when that can't be stored; then it stays pending and
  // is the current one again. The first row is as stored, empty for a new one.
  std::function<void(const Row& stored, Row& row)> store;

  void reload();
  bool isEmpty() const;
  bool isPending() const;
  bool isTypedInto() const { return isPending() || state() == EditingState; }
  Row current() const;  // with what was typed
  Row loaded() const;   // the same row as it is stored; empty for a new one
  void editCell(const QModelIndex& cell);
  void finishCell();
  void insert(const Row& values, const QString& editColumn);
  void post();
  void cancel();
  QSize sizeHint() const override;
  void goTo(const QVariantList& key);
  void first();
  void prior();
  void next();
  void last();

 signals:
  void refused(const QString& text, const QPersistentModelIndex& cell);  // a typed number; the old one is back
  void rowLeft();                                                        // with a pending row behind

 protected:
  void currentChanged(const QModelIndex& current, const QModelIndex& previous) override;

 private:
  class Page;
  class Cells;
  void showRow(int row);

  Page* page_;
};
