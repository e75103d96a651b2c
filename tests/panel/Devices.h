#pragma once

#include <QObject>
#include <map>
#include <optional>

#include "core/records/PanelModel.h"
#include "panel/Wire.h"

class QDataStream;

namespace sim {

enum class Device { Input, Area, Station, Door, Relay, Expander, Lift, Zone };

// Something that happens to a device: bits of its state change, and if they do, the panel reports it. Without bits it
// is reported in any case.
struct Change {
  Device device = Device::Input;
  int byte = 0;  // of the device's state
  quint8 clear = 0;
  quint8 set = 0;
  int event = -1;  // type of event; -1: isn't reported
};

// The devices of a panel as they are now. They obey control requests and tell their state.
class Devices : public QObject {
  Q_OBJECT

 public:
  explicit Devices(PanelModel model) : isV8_(model == PanelModel::V8) {}

  // Nothing when the command isn't one of theirs.
  std::optional<PanelFrame> answer(quint8 command, const QByteArray& data);

  void happen(const Change& change, int number, int user = 0);
  QByteArray state(Device device, int number) const;

  void save(QDataStream& out) const;
  void load(QDataStream& in);
  void place(int input, int area) { areas_[input] = area; }

 signals:
  void reported(quint8 type, const QByteArray& data);

 private:
  PanelFrame tell(quint8 reply, Device device, int numberBytes, const QByteArray& range) const;
  bool hasIsolatedInputs(int area) const;
  PanelFrame control(quint8 command, const QByteArray& data);
  PanelFrame controlZone(const QByteArray& data);
  QByteArray eventData(Device device, int number, int part, int user) const;

  const bool isV8_;
  std::map<int, int> areas_;                             // of inputs; 1 if it isn't said
  std::map<std::pair<Device, int>, QByteArray> states_;  // of those that have changed
};

}  // namespace sim
