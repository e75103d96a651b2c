#include "panel/engine/firmware/FirmwareLine.h"

namespace {

BorrowedLine::Kind kindOf(const TDrova& panel) {
  using Kind = BorrowedLine::Kind;
  return panel.isOnModem() ? Kind::Modem : panel.style == DialStyle::Usb ? Kind::Usb : Kind::Steady;
}

}  // namespace

FirmwareLine::FirmwareLine(Engine& engine, TPort& port, TDrova& panel)
    : engine_(engine), port_(&port), panel_(panel), kind_(kindOf(panel)) {
  port.lend(panel, [this](const PanelFrame& frame, bool isLate) {
    const auto tell = answered;  // the transfer may give the line back meanwhile
    if (tell) tell(frame.code, frame.command, frame.data, isLate);
  });
}

FirmwareLine::~FirmwareLine() {
  if (port_) port_->takeBack();
}

void FirmwareLine::logIn() {
  if (port_) write(Exchange::Kind::Login, engine_.contact.login(panel_));
}

void FirmwareLine::send(const QByteArray& payload) {
  write(Exchange::Kind::Firmware, payload);
}

void FirmwareLine::write(Exchange::Kind kind, const QByteArray& payload) {
  if (!port_) return;
  lastKind_ = kind;
  last_ = payload;
  port_->sendLent({.kind = kind,
                   .panel = &panel_,
                   .frame = {.type = MessageType::Data, .panel = panel_.address, .payload = payload}});
}

void FirmwareLine::sendAgain() {
  if (port_)
    port_->sendLent({.kind = lastKind_,
                     .panel = &panel_,
                     .frame = {.type = MessageType::Data, .panel = panel_.address, .payload = last_},
                     .isRepetition = true});
}

void FirmwareLine::firmwareChanged() {
  if (port_) engine_.contact.firmwareChanged(panel_);
}
