/*
 * Keeps the status bytes of the simulated panel's devices in a map keyed by kind and number, where
 * a missing entry means that the device is at rest. Requests of the computer come in through
 * answer(): tell() reads the map for status requests, control() turns control requests into a
 * Change, and controlZone() handles zones by itself. happen() applies a Change, also one that
 * starts in the building, and emits reported() with data laid out by eventData(). Timed controls
 * end through a timer that calls control() again, so they need a running event loop.
 */
#include "panel/Devices.h"

#include <QDataStream>
#include <QMap>
#include <QTimer>
#include <algorithm>
#include <iterator>

#include "base/ByteReader.h"
#include "base/ByteWriter.h"

namespace sim {
namespace {

constexpr struct {
  quint8 request, reply;
  Device device;
  int numberBytes;
  bool single;  // one device a reply
} kStatusRequests[] = {
    {0x09, 0x0A, Device::Input, 2, false},   {0x60, 0x61, Device::Area, 1, false},
    {0x62, 0x63, Device::Station, 1, false}, {0x64, 0x65, Device::Expander, 1, false},
    {0x66, 0x67, Device::Relay, 2, false},   {0x68, 0x69, Device::Door, 1, true},
    {0x6C, 0x6D, Device::Lift, 1, true},     {0x0B, 0x0C, Device::Zone, 1, true},
};

// What a control request does, and the control that ends it by itself when it names a time or has a usual one.
constexpr struct {
  quint8 command, code;
  // In order: the device, the byte of its state, the bits to clear, the bits to set and the type
  // of the event.
  Change change;
  // A code under the same command, 0 if the control lasts.
  quint8 endedBy = 0;
  // Counts when the request names no time or 0.
  int usualSeconds = 0;
} kControls[] = {
    {0x02, 1, {Device::Input, 0, 0x17, 0x00, 1}},            // reset
    {0x02, 2, {Device::Input, 0, 0x10, 0x00}},               // reset the acknowledged alarm
    {0x02, 3, {Device::Input, 0, 0x07, 0x07, 6}},            // isolate
    {0x02, 4, {Device::Input, 0, 0x07, 0x00, 7}},            //
    {0x02, 5, {Device::Area, 0, 0x81, 0x00, 12}},            // disarm
    {0x02, 6, {Device::Area, 0, 0x00, 0x80, 11}},            // arm
    {0x03, 1, {Device::Relay, 0, 0x01, 0x00, 133}},          // reset
    {0x03, 2, {Device::Relay, 0, 0x00, 0x01, 132}},          // set
    {0x03, 3, {Device::Relay, 0, 0x00, 0x01, 132}, 1, 1},    // for some seconds
    {0x04, 1, {Device::Door, 0, 0x06, 0x00, 135}},           // lock
    {0x04, 2, {Device::Door, 0, 0x04, 0x02, 134}},           // unlock
    {0x04, 3, {Device::Door, 0, 0x00, 0x04, 134}, 1, 5},     // for some seconds
    {0x04, 4, {Device::Door, 0, 0x00, 0x04, 134}, 1, 5},     // open
    {0x04, 5, {Device::Door, 0, 0x00, 0x01, 160}},           // disable
    {0x04, 6, {Device::Door, 0, 0x01, 0x00, 161}},           //
    {0x05, 1, {Device::Lift, 0, 0x00, 0x01, 128}},           // give access to a floor
    {0x05, 2, {Device::Lift, 0, 0x01, 0x00, 129}},           // secure it
    {0x07, 1, {Device::Expander, 0, 0x00, 0x04, 39}},        // isolate
    {0x07, 2, {Device::Expander, 0, 0x04, 0x00, 40}},        //
    {0x07, 3, {Device::Expander, 1, 0x00, 0x02, 41}, 6, 5},  // test the battery
    {0x07, 6, {Device::Expander, 1, 0x02, 0x00, 32}},        // the test's end; no request of the computer
    {0x07, 4, {Device::Station, 0, 0x00, 0x08, 53}},         // isolate
    {0x07, 5, {Device::Station, 0, 0x08, 0x00, 54}},         //
};

constexpr quint8 kZoneControl = 0x0D;
constexpr int kFloors = 12;

// Inputs are sealed, expanders and arming stations polled, the rest is at rest.
QByteArray atRest(Device device) {
  switch (device) {
    case Device::Input:
      return "\x60";
    case Device::Station:
      return "\x01";
    case Device::Expander:
      // From hex, because a string literal would end at its first zero byte.
      return QByteArray::fromHex("010000");
    case Device::Door:
      return QByteArray(2, '\0');
    case Device::Zone:
      return QByteArray(5, '\0');
    case Device::Lift:
      return QByteArray(kFloors, '\0');
    case Device::Area:
    case Device::Relay:
      break;
  }
  return QByteArray(1, '\0');
}

}  // namespace

// Any number has a state, even that of a device nobody programmed.
QByteArray Devices::state(Device device, int number) const {
  const auto found = states_.find({device, number});
  return found == states_.end() ? atRest(device) : found->second;
}

// Empty for a command that is neither a status nor a control request of devices, so the caller can
// tell it from a failed one.
std::optional<PanelFrame> Devices::answer(quint8 command, const QByteArray& data) {
  for (const auto& [request, reply, device, numberBytes, single] : kStatusRequests) {
    // A request for a single device carries one number; doubled, it becomes a range from that
    // device to itself.
    if (request == command) return tell(reply, device, numberBytes, single ? data.left(1) + data.left(1) : data);
  }
  if (command == kZoneControl) return controlZone(data);
  if (std::ranges::any_of(kControls, [=](const auto& entry) { return entry.command == command; }))
    return control(command, data);
  return std::nullopt;
}

// As many devices of the range as an answer holds: the computer asks for the rest.
PanelFrame Devices::tell(quint8 reply, Device device, int numberBytes, const QByteArray& range) const {
  ByteReader reader(range);
  const int first = int(reader.number(numberBytes).value_or(0));
  const int last = int(reader.number(numberBytes).value_or(0));
  ByteWriter answer;
  answer.low(first, numberBytes);
  for (int number = first; number <= last; ++number) {
    QByteArray itsState = state(device, number);
    // Worked out for each answer and never stored, so state() and saved states lack this bit.
    if (device == Device::Area && hasIsolatedInputs(number)) itsState[0] = char(itsState[0] | 0x04);
    // Inputs, for example, take 2 bytes for the first number and 1 each, so 253 of them fit.
    if (answer.size() + itsState.size() > 255) break;
    answer.bytes(itsState);
  }
  return {.code = PanelFrame::Data, .command = reply, .data = answer.data()};
}

// Knows only inputs that were given an area, and counts one as isolated when all three low bits
// are set.
bool Devices::hasIsolatedInputs(int area) const {
  return std::ranges::any_of(areas_, [&](const auto& input) {
    return input.second == area && (state(Device::Input, input.first)[0] & 0x07) == 0x07;
  });
}

PanelFrame Devices::control(quint8 command, const QByteArray& data) {
  ByteReader reader(data);
  const auto code = reader.byte();
  const auto found = std::ranges::find_if(
      kControls, [&](const auto& entry) { return entry.command == command && entry.code == code; });
  // Empty data ends here too, as a missing code equals none in the table.
  if (found == std::end(kControls)) return {.code = PanelFrame::Undefined};

  Change change = found->change;
  const bool isWide = change.device == Device::Input || (change.device == Device::Relay && !isV8_);
  const auto number = reader.number(isWide ? 2 : 1);
  if (!number) return {.code = PanelFrame::CommandFailed};
  const int extra = reader.byte().value_or(0);  // seconds, or the floor of a lift
  if (change.device == Device::Lift) {
    if (extra < 1 || extra > kFloors) return {.code = PanelFrame::CommandFailed};
    // Floors count from 1, bytes of the state from 0.
    change.byte = extra - 1;
  }
  // Bit 0x02 is a lasting unlock. A timed release would end with code 1, which clears 0x06 and so
  // would lock the door.
  const bool isOpen = change.device == Device::Door && state(change.device, int(*number))[0] & 0x02;
  if (found->endedBy != 0 && isOpen) return {};  // it stays unlocked
  happen(change, int(*number));
  if (found->endedBy != 0) {
    // The same device under the ending code, without a time. For door 17, 03 11 00 sets bit 0x04
    // and 5 s later 01 11 clears it. The ending codes have no endedBy themselves, so the chain
    // stops there.
    const QByteArray end = char(found->endedBy) + data.sliced(1, isWide ? 2 : 1);
    QTimer::singleShot(std::chrono::seconds(extra ? extra : found->usualSeconds), this,
                       [this, command, end] { control(command, end); });
  }
  return {};
}

// Zone, what to do (trigger, on, off, dim), level and time.
PanelFrame Devices::controlZone(const QByteArray& data) {
  ByteReader reader(data);
  const int zone = reader.byte().value_or(0);
  const int what = reader.byte().value_or(0);
  // Trigger and on both mean full level; only dim reads one from the request.
  const int level = what == 2 ? 0 : what == 3 ? reader.word().value_or(0) : 255;
  if (data.size() != 6 || what > 3) return {.code = PanelFrame::CommandFailed};
  const QByteArray seconds = data.last(2);
  // The same five bytes as at rest: time, level, flag. The time is only stored, no timer runs it
  // down.
  states_[{Device::Zone, zone}] = ByteWriter().bytes(seconds).word(level).byte(level > 0 ? 0x08 : 0).data();
  emit reported(level > 0 ? 209 : 210, ByteWriter().low(zone, 1).zeros(2).low(level, 1).data());
  return {};
}

// Clears first, then sets, so a bit in both ends up set: isolating takes an input from 0x60 to
// 0x67. The byte must lie within the state of that kind of device.
void Devices::happen(const Change& change, int number, int user) {
  QByteArray now = state(change.device, number);
  const quint8 before = quint8(now[change.byte]);
  const quint8 after = quint8((before & ~change.clear) | change.set);
  // Repeating a control reports nothing. A change without any bits, such as a wrong PIN, is a mere
  // event and goes on.
  if (after == before && (change.set | change.clear) != 0) return;
  now[change.byte] = char(after);
  states_[{change.device, number}] = now;
  if (change.event < 0) return;
  QByteArray data = eventData(change.device, number, change.byte + 1, user);
  constexpr int kGrantedIn = 147;
  if (change.event == kGrantedIn) data[isV8_ ? 2 : 1] = 1;  // every door leads into region 1
  emit reported(quint8(change.event), data);
}

void Devices::save(QDataStream& out) const {
  // QDataStream can write a QMap but not a std::map. The areas of inputs are not included.
  out << QMap(states_);
}

void Devices::load(QDataStream& in) {
  QMap<std::pair<Device, int>, QByteArray> states;
  in >> states;
  // Replaces all states without reporting any event.
  states_ = states.toStdMap();
}

// Where an event names its device, behind its type. The models differ.
QByteArray Devices::eventData(Device device, int number, int part, int user) const {
  // Seven bytes, with the user in the fourth and fifth, low byte first; 0 stands for nobody.
  QByteArray data = ByteWriter().zeros(3).low(user, 2).zeros(2).data();
  const int elsewhere = isV8_ ? 2 : 0;
  switch (device) {
    case Device::Input:
      data[0] = char(number);
      data[1] = char(number >> 8);
      // An input without a known area is reported in area 1.
      data[2] = char(areas_.contains(number) ? areas_.at(number) : 1);
      break;
    case Device::Relay:
      data[0] = char(number);
      if (!isV8_) data[1] = char(number >> 8);
      break;
    case Device::Area:
      data[2] = char(number);
      break;
    case Device::Station:
    case Device::Expander:
      data[elsewhere] = char(number);
      break;
    case Device::Lift:
      // The floor, counted from 1 again.
      data[0] = char(part);
      data[isV8_ ? 2 : 1] = char(number);
      break;
    case Device::Door:
    case Device::Zone:
      data[0] = char(number);
      break;
  }
  return data;
}

}  // namespace sim
