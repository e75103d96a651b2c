#pragma once

#include <QTableView>

class QScrollBar;

// A table view keeps more for each row than an event's number takes, and goes through all rows whenever some are added
// or a letter is typed. So this one has only the rows in sight, and a scroll bar of its own for all.
class EventGrid : public QTableView {
 public:
  explicit EventGrid(const QAbstractItemModel& events);  // rows are only added at its end, or all taken away

  QScrollBar* scrollBar() const { return bar_; }  // to be placed beside it
  const QAbstractItemModel& events() const { return events_; }
  int current() const { return events_.rowCount() > 0 ? current_ : -1; }  // among all events

 protected:
  void resizeEvent(QResizeEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;
  void wheelEvent(QWheelEvent* event) override;
  void selectionChanged(const QItemSelection& selected, const QItemSelection& deselected) override;

 private:
  class RowsInSight;

  void showRows();
  void goTo(int row);
  void copyRow() const;

  const QAbstractItemModel& events_;
  RowsInSight* inSight_;
  QScrollBar* bar_;
  int current_ = 0;
};
