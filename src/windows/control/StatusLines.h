#pragma once

#include <QAbstractTableModel>
#include <QHash>
#include <QTime>
#include <functional>
#include <vector>

#include "windows/control/ControlKind.h"

// The panels' answers since the last status request, of each device the newest. It takes a line for every state; the
// first one names the device.
class StatusLines : public QAbstractTableModel {
  Q_OBJECT

 public:
  struct Reply {
    TStatusRespType status;
    QString key;
    QString description;
    QStringList states;
  };

  StatusLines(const QString& deviceTitle, QObject* parent) : QAbstractTableModel(parent), deviceTitle_(deviceTitle) {}

  void add(const Reply& reply);  // shown whatever the filter says, so that no answer goes unseen
  // Devices were given a command, whatever it makes of their state.
  void outdate(const std::function<bool(const TStatusRespType&)>& isMeant, const QString& command);
  void clear();
  void filter(const std::function<bool(const TStatusRespType&)>& passes);

  const Reply& reply(int line) const { return replies_[lines_[size_t(line)].reply]; }

  int rowCount(const QModelIndex& parent = {}) const override { return parent.isValid() ? 0 : int(lines_.size()); }
  int columnCount(const QModelIndex& = {}) const override { return 3; }
  QVariant data(const QModelIndex& index, int role) const override;
  QVariant headerData(int section, Qt::Orientation orientation, int role) const override;

 private:
  struct Line {
    size_t reply;
    int state;
  };
  void append(size_t reply);

  QString deviceTitle_;
  std::vector<Reply> replies_;
  QHash<QString, size_t> numbers_;  // of the replies, by their keys
  QTime first_;                     // of them
  std::vector<Line> lines_;         // by the replies' numbers
};
