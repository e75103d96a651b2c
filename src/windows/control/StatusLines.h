#pragma once

#include <QAbstractTableModel>
#include <QTime>
#include <functional>
#include <map>
#include <span>
#include <vector>

#include "windows/control/ControlKind.h"

// The devices of the last status request, and others that have answered since, each with its newest answer. It takes a
// line for every state; the first one names the device.
class StatusLines : public QAbstractTableModel {
  Q_OBJECT

 public:
  using Name = std::function<QStringList(const ControlTarget&)>;  // a device's number and description

  StatusLines(const QString& deviceTitle, Name name, QObject* parent)
      : QAbstractTableModel(parent), deviceTitle_(deviceTitle), name_(std::move(name)) {}

  void expect(std::span<const ControlTarget> asked);
  // An answer is shown whatever the filter says, so that none goes unseen.
  void add(const ControlTarget& target, const TStatusRespType& status, const QStringList& states);
  // Devices were given a command, whatever it makes of their state.
  void outdate(const std::function<bool(const ControlTarget&)>& isMeant, const QString& command);
  void clear();
  void filter(const std::function<bool(const TStatusRespType&)>& passes);  // unknown states always do

  const ControlTarget& target(int line) const { return devices_[lines_[size_t(line)].device].target; }

  int rowCount(const QModelIndex& parent = {}) const override { return parent.isValid() ? 0 : int(lines_.size()); }
  int columnCount(const QModelIndex& = {}) const override { return 3; }
  QVariant data(const QModelIndex& index, int role) const override;
  QVariant headerData(int section, Qt::Orientation orientation, int role) const override;

 private:
  struct Device {
    ControlTarget target;
    std::optional<TStatusRespType> status;  // nothing while it isn't known
    QStringList states;
    QStringList name = {};  // once it was on the screen: a request may be for thousands
  };
  struct Line {
    size_t device;
    int state;
  };

  QString deviceTitle_;
  Name name_;
  mutable std::vector<Device> devices_;
  std::map<ControlTarget, size_t> places_;  // among them
  QTime firstAnswer_;
  std::vector<Line> lines_;  // in the order of the devices
};
