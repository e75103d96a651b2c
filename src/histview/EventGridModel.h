#pragma once

#include <QAbstractTableModel>
#include <QCache>

#include "database/TMyDatabase.h"
#include "histview/EventSource.h"
#include "histview/FoundEvents.h"

// The events that a query has found. Those in sight are read by their keys.
class EventGridModel : public QAbstractTableModel {
  Q_OBJECT

 public:
  explicit EventGridModel(const EventSource& source);

  const EventSource& source() const { return source_; }
  void setSource(const EventSource& source);  // without events; when it throws, all is as it was

  std::shared_ptr<const FoundEvents> events() const { return events_; }
  void clear();
  void append(int system, const QList<int>& numbers);
  Row read(int row, const QStringList& fields) const { return events_->read(*database_, row, fields); }

  int rowCount(const QModelIndex& parent = {}) const override { return parent.isValid() ? 0 : events_->count(); }
  int columnCount(const QModelIndex& parent = {}) const override;
  QVariant data(const QModelIndex& index, int role) const override;
  QVariant headerData(int section, Qt::Orientation orientation, int role) const override;

 signals:
  void failed(const QString& error) const;  // once, until rows can be read again

 private:
  const Row* shown(int row) const;  // none when it can't be read

  EventSource source_;
  std::unique_ptr<TMyDatabase> database_;
  std::shared_ptr<FoundEvents> events_ = std::make_shared<FoundEvents>();
  mutable QCache<int, Row> inSight_{500};
  mutable std::optional<QDeadlineTimer> nextTry_;  // after a failure
};
