/*
 * Answers a computer's requests as a panel would, and keeps the state behind the answers: login,
 * clock, records, devices and a queue of events. A request to answer() first meets the troubles
 * that were set, then reply() settles login and polls and carryOut() does the commands, and the
 * frame is encoded last and spoilt where the trouble asks for it. Events enter through report()
 * and stay in the queue until confirm() drops the oldest, which takes effect only after
 * oldestEvent() has handed it out.
 */
#include "panel/SimulatedPanel.h"

#include <QDateTime>
#include <QTimer>

#include "base/ByteReader.h"
#include "base/ByteWriter.h"
#include "base/PanelTime.h"

namespace sim {
namespace {

enum Command : quint8 {
  Connection = 0x01,
  Event = 0x0F,
  Clock = 0x18,
  Version = 0x23,
  Upload = 0x25,
  SecurityCode = 0x4A,
  Firmware = 0x51,
  NodeType = 0x7A,
  ToNode = 0x7E,
};

enum ConnectionControl : char { SecurityLogin = 0x01, HangUp = 0x04, UserLogin = 0x0A };

constexpr int kEventBytes = 12;

// Two digits a byte, the first in the low half.
QByteArray packedCode(const QByteArray& digits) {
  // Digits after the tenth are ignored and unused halves stay 0: "1234" becomes 21 43 00 00 00.
  QByteArray packed(5, '\0');
  for (int i = 0; i < digits.size() && i < 10; ++i)
    packed[i / 2] = char(packed[i / 2] | (digits[i] - '0') << i % 2 * 4);
  return packed;
}

QByteArray counted(const QByteArray& text) {
  return char(text.size()) + text;
}

PanelSettings complete(PanelSettings settings) {
  if (settings.version.isEmpty()) {
    // The space at the end brings the V8 text to the same 12 characters as the others.
    settings.version = settings.model == PanelModel::V8                     ? "V8-58.10422 "
                       : settings.model == PanelModel::Drovanteer10Before06 ? "V10-05.18023"
                                                                            : "V10-06.19251";
  }
  return settings;
}

}  // namespace

// settings_ is declared before the other members, so it is complete when records, devices and the
// packed code are made from it.
SimulatedPanel::SimulatedPanel(PanelSettings settings)
    : settings_(complete(std::move(settings))),
      records_(settings_.model),
      devices_(settings_.model),
      code_(packedCode(settings_.code)) {
  connect(&devices_, &Devices::reported, this, [this](quint8 type, const QByteArray& data) { report(type, data); });
}

// Made at first use with the panel's own version text; later calls find the same slots, and the
// reference stays good while other nodes are added.
FirmwareSlots& SimulatedPanel::firmware(quint8 node) {
  return firmware_.try_emplace(node, settings_.version).first->second;
}

// Login, clock, changed code and waiting events are not written. load() has to read the two parts
// in this order.
void SimulatedPanel::save(QDataStream& out) const {
  records_.save(out);
  devices_.save(out);
}

void SimulatedPanel::load(QDataStream& in) {
  records_.load(in);
  devices_.load(in);
}

bool SimulatedPanel::isCalled(const HostFrame& request) const {
  if (settings_.route.isEmpty()) return request.route.isEmpty() && request.address == settings_.address;
  // A route of "12" becomes "012FFF", the bytes 01 2F FF, so one to five digits fill the three
  // bytes of the frame.
  return request.route == QByteArray::fromHex(('0' + settings_.route).leftJustified(6, 'F'));
}

std::vector<QByteArray> SimulatedPanel::answer(const HostFrame& request, Wire wire) {
  if (!powered_) return {};
  emit heard(request);
  // Asked once for each request, because troubleWith() counts the trouble down.
  const auto trouble = troubleWith(request);
  const auto has = [&](Fault fault) { return trouble && trouble->fault == fault; };
  if (has(Fault::Deaf)) return {};
  // Has to come before the reply, or a poll that acknowledges one event would be given the same
  // event again.
  if (wire == Wire::Serial && request.acknowledges) confirm();

  std::optional<PanelFrame> frame;
  // Both of these bypass reply(), so the request has no effect. With no event waiting,
  // EventInstead falls through to the usual reply.
  if (has(Fault::Refusal))
    frame = PanelFrame{.code = trouble->code};
  else if (has(Fault::EventInstead) && !events_.empty())
    frame = oldestEvent();
  else
    frame = reply(request, wire);
  // Tested after reply(), so that a mute panel has still carried out the command.
  if (!frame || has(Fault::Mute)) return {};

  // has() counts as 0 or 1 here. A sequence of 0 becomes 255 for an old one. A routed frame
  // carries neither number, so there these two troubles don't show.
  frame->address = request.address + has(Fault::WrongAddress);
  frame->route = request.route;
  frame->sequence = quint8(request.sequence - has(Fault::OldSequence));
  QByteArray bytes = encode(*frame, wire);
  if (has(Fault::BadCheckSum)) bytes.back() = char(bytes.back() ^ 0x01);
  if (has(Fault::Twice)) return {bytes, bytes};
  if (has(Fault::AckFirst) && frame->code == PanelFrame::Data) {
    frame->code = PanelFrame::Ack;
    return {encode(*frame, wire), bytes};
  }
  if (has(Fault::Slow)) {
    std::vector<QByteArray> pieces(size_t(trouble->pauses));  // of nothing, each with its pause
    pieces.push_back(bytes);
    return pieces;
  }
  // The sync byte, two bytes, then the rest. The shortest frame has five bytes, so the cuts are in
  // range.
  if (has(Fault::InPieces)) return {bytes.first(1), bytes.sliced(1, 2), bytes.sliced(3)};
  // The noise contains 5E FF, which is a stuffed data byte and not the start of a frame.
  if (has(Fault::Noise)) return {QByteArray::fromHex("00FF5EFF13"), bytes};
  if (has(Fault::Echo)) return {request.raw, bytes};
  return {bytes};
}

std::optional<Trouble> SimulatedPanel::troubleWith(const HostFrame& request) {
  const auto found = std::ranges::find_if(troubles_, [&](const Trouble& trouble) {
    // A trouble without a command fits polls too, and empty data fit whatever follows the command.
    // The one set first wins.
    return !trouble.command || (request.kind == HostFrame::Command && request.command == *trouble.command &&
                                request.data.startsWith(trouble.data));
  });
  if (found == troubles_.end()) return std::nullopt;
  // Copied, because the erase below destroys the original.
  const Trouble trouble = *found;
  if (found->times > 0 && --found->times == 0) troubles_.erase(found);
  return trouble;
}

std::optional<PanelFrame> SimulatedPanel::reply(const HostFrame& request, Wire wire) {
  if (wire == Wire::Udp && request.kind == HostFrame::Poll) {  // is there the confirmation of an event
    // Only the number of the event now at the front confirms it, so a repeated confirmation can't
    // drop the next one.
    if (request.sequence == eventSequence_) confirm();
    return std::nullopt;
  }
  // Comes before the test of loggedIn_, since otherwise nobody could log in.
  if (request.kind == HostFrame::Command && request.command == Connection) return login(request.data);
  if (!loggedIn_) return PanelFrame{.code = PanelFrame::Reconnect};
  if (request.kind == HostFrame::Command) return carryOut(request.command, request.data);
  if (request.kind == HostFrame::Poll && !events_.empty()) return oldestEvent();
  // A default frame is an Ack: the answer to a heartbeat, or to a poll when no event waits.
  return PanelFrame{};
}

PanelFrame SimulatedPanel::login(const QByteArray& data) {
  if (data == QByteArray(1, HangUp)) {
    loggedIn_ = false;
    emit hungUp();
    return {};
  }
  const bool byCode = data == SecurityLogin + code_;
  const bool byName =
      !settings_.user.isEmpty() && data == UserLogin + counted(settings_.user) + counted(settings_.password);
  // A failed attempt also ends a login that was in force.
  loggedIn_ = byCode || byName;
  return {.code = loggedIn_ ? PanelFrame::Ack : PanelFrame::ImmediateRetry};
}

PanelFrame SimulatedPanel::carryOut(quint8 command, const QByteArray& data, quint8 node) {
  switch (command) {
    case NodeType:
      return {.code = PanelFrame::Data, .command = NodeType, .data = nodeType()};
    case Version:
      return firmware(node).version();
    case Firmware:
      return firmware(node).answer(data);
    case ToNode:
      return passOn(data);
    case Upload:
      return upload(data, node);
    case Clock:
      // Only the distance to this computer's clock is kept, so the panel's clock runs on by
      // itself.
      clockAheadBy_ = DecodePanelTime1990(ByteReader(data).number(4).value_or(0)).toSecsSinceEpoch() -
                      QDateTime::currentSecsSinceEpoch();
      return {};
    case SecurityCode:
      // Cut or filled to five bytes, as login() and upload() expect; the next login has to use the
      // new code.
      code_ = data.leftJustified(5, '\0', true);
      return {};
  }
  // Devices are asked before the records, and what neither takes is not supported.
  if (const auto answer = devices_.answer(command, data)) return *answer;
  if (Records::isRecordCode(command)) return records_.write(command, data, node);
  return {.code = PanelFrame::NotSupported};
}

// Node address, then 7C, a length and 0, then the node's own command with its length and data.
PanelFrame SimulatedPanel::passOn(const QByteArray& data) {
  // The length counts what follows it: with two bytes of data for the node the whole is 8 bytes
  // and the length 5.
  if (data.size() < 6 || quint8(data[1]) != 0x7C || quint8(data[2]) != data.size() - 3)
    return {.code = PanelFrame::CommandFailed};
  return carryOut(quint8(data[4]), data.sliced(6), quint8(data[0]));
}

PanelFrame SimulatedPanel::upload(const QByteArray& data, quint8 node) {
  // The first byte names what is wanted, with the command bytes for clock and code. Empty data
  // give 0, which fits no case and goes to the records.
  switch (data.isEmpty() ? 0 : data[0]) {
    case Clock:
      return {
          .code = PanelFrame::Data, .command = Clock, .data = ByteWriter().low(EncodePanelTime1990(now()), 4).data()};
    case SecurityCode:
      return {.code = PanelFrame::Data, .command = SecurityCode, .data = code_ + char(2 * code_.size())};
  }
  return records_.upload(data, node);
}

QDateTime SimulatedPanel::now() const {
  return QDateTime::currentDateTime().addSecs(clockAheadBy_);
}

// What it is, its memory expansion, and whether it keeps descriptions.
QByteArray SimulatedPanel::nodeType() const {
  switch (settings_.model) {
    case PanelModel::V8:
      return QByteArray::fromHex("0A00030100");
    case PanelModel::Drovanteer10Before06:
      return QByteArray::fromHex("100003010001");
    case PanelModel::Drovanteer10:
      break;
  }
  return QByteArray::fromHex("100003010007");
}

// Time and type take 5 of the 12 bytes, which leaves 7 for the data; more is cut off.
void SimulatedPanel::report(quint8 type, const QByteArray& data) {
  report(ByteWriter().low(EncodePanelTime1990(now()), 4).byte(type).bytes(data).data());
}

void SimulatedPanel::report(const QByteArray& record) {
  // Queued before the signal, so that a listener can fetch it at once.
  events_.push_back(record.leftJustified(kEventBytes, '\0', true));
  records_.remember(events_.back());
  emit reported();
}

// Needs a waiting event. It stays in the queue, so it is sent again until it is confirmed.
PanelFrame SimulatedPanel::oldestEvent() {
  eventSent_ = true;
  return {.code = PanelFrame::Data, .command = Event, .data = events_.front()};
}

std::optional<QByteArray> SimulatedPanel::eventFrame() {
  if (!powered_ || events_.empty()) return std::nullopt;
  PanelFrame frame = oldestEvent();
  frame.address = settings_.address;
  frame.sequence = eventSequence_;
  return encode(frame, Wire::Udp);
}

void SimulatedPanel::confirm() {
  // An acknowledgement with no event under way must not drop one that the computer hasn't seen.
  if (!eventSent_) return;
  eventSent_ = false;
  events_.pop_front();
  ++eventSequence_;
  ++confirmed_;
  if (!events_.empty()) emit reported();
}

void SimulatedPanel::vanish() {
  powered_ = false;
  loggedIn_ = false;
}

void SimulatedPanel::restart(std::chrono::milliseconds duration) {
  vanish();
  // The timer belongs to the panel, so nothing fires if the panel is destroyed first.
  QTimer::singleShot(duration, this, &SimulatedPanel::comeBack);
}

}  // namespace sim
