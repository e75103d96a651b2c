#pragma once

#include <QAbstractTableModel>
#include <deque>

// What panels answered in a panel dialog: lines of texts under titles.
class ResultLines : public QAbstractTableModel {
  Q_OBJECT

 public:
  ResultLines(const QStringList& titles, QObject* parent) : QAbstractTableModel(parent), titles_(titles) {}

  void prepend(const QStringList& cells);
  void replace(const QStringList& cells);  // at the end; an earlier line with the same first cell goes
  void clear();

  int rowCount(const QModelIndex& parent = {}) const override { return parent.isValid() ? 0 : int(lines_.size()); }
  int columnCount(const QModelIndex& = {}) const override { return int(titles_.size()); }
  QVariant data(const QModelIndex& index, int role) const override;
  QVariant headerData(int section, Qt::Orientation orientation, int role) const override;

 private:
  QStringList titles_;
  std::deque<QStringList> lines_;
};
