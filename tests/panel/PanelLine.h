#pragma once

#include <QHostAddress>
#include <QTimer>
#include <QUdpSocket>
#include <memory>
#include <vector>

#include "panel/SimulatedPanel.h"

namespace sim {

// What panels hang on: all of them hear the computer, and each answers to its own address.
class PanelLine : public QObject {
 public:
  SimulatedPanel& add(const PanelSettings& settings = {});
  const std::vector<std::unique_ptr<SimulatedPanel>>& panels() const { return panels_; }

 protected:
  explicit PanelLine(Wire wire) : wire_(wire), reader_(wire) {}

  void receive(QByteArrayView bytes);
  virtual void write(const QByteArray& bytes) = 0;
  virtual void joined(SimulatedPanel& /*panel*/) {}

 private:
  const Wire wire_;
  HostFrameReader reader_;
  std::vector<std::unique_ptr<SimulatedPanel>> panels_;
};

// A UDP port that this program has to itself on every address of this machine.
quint16 freePort();

// A network address of its own: 127.0.0.2, 127.0.0.3 and so on leave 127.0.0.1 to the computer. Events go to where the
// computer was heard last.
class UdpLine : public PanelLine {
 public:
  explicit UdpLine(const QString& address = "127.0.0.2", quint16 port = freePort());

  const QHostAddress& computer() const { return computer_; }  // that was heard last
  void repeatEventsEvery(std::chrono::milliseconds interval) { repeat_.setInterval(interval); }

 protected:
  void write(const QByteArray& bytes) override;
  void joined(SimulatedPanel& panel) override;

 private:
  void readDatagrams();
  void sendEvent(SimulatedPanel& panel);

  QUdpSocket socket_;
  QHostAddress computer_;
  quint16 computerPort_ = 0;
  QTimer repeat_;
};

}  // namespace sim
