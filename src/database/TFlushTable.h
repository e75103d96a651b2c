#pragma once

#include <QStringList>
#include <optional>

#include "database/Row.h"

class TMyDatabase;
struct TableSchema;

// A cursor over one table, private to its owner. It knows its place by the values of the order's fields, so it fetches
// a few rows at a time, never loads a table, and keeps its place when rows come and go, its own among them.
//
//   TFlushTable events(database, "ALARM", {"SYSTEMNO", "ALARMDATE"});
//   events.setRange({system});
//   while (events.next()) show(events.row());
//
// A new cursor, and one with a new range or filter, stands on no row: next() then goes to the first one, prior() to the
// last. Every move answers whether there was such a row; when there was none, the cursor stays where it is.
class TFlushTable {
 public:
  // Without an order it has the key's; one that isn't unique is completed by the key.
  TFlushTable(TMyDatabase& database, const QString& table, const QStringList& order = {});

  const TableSchema& table() const { return table_; }

  void setRange(const QVariantList& equal);  // only rows with these values in the first fields of the order
  void setRange(const QVariantList& equal, const QVariant& from, const QVariant& to);  // and the next field within
  void setFilter(const QString& condition, const QVariantList& values = {});           // SQL, as in TMyDatabase::select
  void setFields(const QStringList& fields);  // reads only these and the order's: lists need no photos

  bool first();
  bool prior();
  bool next();
  bool last();
  bool find(const QVariantList& values);         // the first row with these values in the first fields of the order
  bool findNearest(const QVariantList& values);  // the first row at or after them, else the last one

  // Moves over up to so many rows at once and returns them: one question, where single steps take several.
  Rows next(int count) { return move(Direction::Forward, count); }
  Rows prior(int count) { return move(Direction::Backward, count); }

  bool isEmpty() const { return !row_; }  // stands on no row
  const Row& row() const;                 // with what was set and isn't posted yet

  // The next rows in either direction, for a window that shows a page of them. The cursor doesn't move.
  Rows following(int count) { return past(Direction::Forward, count); }
  Rows preceding(int count) { return past(Direction::Backward, count); }  // the nearest one first

  // A change is kept here until post() writes it. Only fields that differ are written, so that what others changed in
  // the same row meanwhile stays. A move drops what isn't posted.
  void edit();
  void insert(const Row& values = {});
  void set(const QString& field, const QVariant& value);
  void post();
  void cancel();
  void remove();  // then stands on the row that followed, else on the last one

  void refresh();             // reads the row anew; when it is gone, goes on as remove() does
  bool isChangedElsewhere();  // whether the stored row is no longer as it was loaded

 private:
  enum class Mode { Browse, Edit, Insert };
  enum class Direction { Forward, Backward };
  struct Condition;
  using Interval = std::pair<QVariant, QVariant>;  // nothing: no limit on that side

  Rows read(const Condition& condition, Direction direction, int count);
  Rows beyond(const QVariantList& place, Direction direction, int count);
  Condition range(const std::optional<Interval>& interval) const;
  bool isWithinInterval(const QVariant& value) const;
  bool move(Direction direction);
  Rows move(Direction direction, int count);
  Rows past(Direction direction, int count);
  bool take(const Rows& rows);
  void standOn(const Row& row);
  void leave();     // stands on no row
  void closeGap();  // the row stood on is gone
  std::optional<Row> stored(const QVariantList& key);
  QVariantList fitted(const QVariantList& values) const;

  TMyDatabase& database_;
  const TableSchema& table_;
  QStringList order_;
  QStringList fields_;
  QVariantList equal_;
  std::optional<Interval> interval_;
  QString filter_;
  QVariantList filterValues_;

  QVariantList place_;      // values of the order's fields; empty: on no row
  std::optional<Row> row_;  // as shown
  Row loaded_;              // as stored
  Mode mode_ = Mode::Browse;

  // A walk fetches more rows with every page.
  Rows page_;
  size_t taken_ = 0;
  int pageSize_ = 1;
  Direction pageDirection_ = Direction::Forward;
  quint64 pageVersion_ = 0;
};
