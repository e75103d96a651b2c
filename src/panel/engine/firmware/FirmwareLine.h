#pragma once

#include <QPointer>

#include "core/site/PanelCommunications.h"
#include "panel/engine/Engine.h"

// A port that is lent to a firmware transfer for one of its panels. The port may go before this does.
class FirmwareLine : public BorrowedLine {
 public:
  FirmwareLine(Engine& engine, TPort& port, TDrova& panel);
  ~FirmwareLine() override;

  Kind kind() const override { return kind_; }
  bool isOpen() const override { return port_ && port_->isOpen(); }
  void logIn() override;
  void send(const QByteArray& payload) override;
  void sendAgain() override;
  void firmwareChanged() override;

 private:
  void write(Exchange::Kind kind, const QByteArray& payload);

  Engine& engine_;  // lives as long as the port
  const QPointer<TPort> port_;
  TDrova& panel_;
  const Kind kind_;
  Exchange::Kind lastKind_ = Exchange::Kind::Login;
  QByteArray last_;
};
