/*
 * Carries frames between the computer and simulated panels. Bytes that come in are cut into
 * requests, each request goes to the panels it calls, and their answers leave through the write()
 * of the line. On UDP, a panel is also asked for its event when it reports one and again on a
 * timer, and the event goes to the sender of the last datagram.
 */
#include "panel/PanelLine.h"

#include <QNetworkDatagram>
#include <stdexcept>

namespace sim {

using namespace std::chrono_literals;

SimulatedPanel& PanelLine::add(const PanelSettings& settings) {
  panels_.push_back(std::make_unique<SimulatedPanel>(settings));
  joined(*panels_.back());
  return *panels_.back();
}

void PanelLine::receive(QByteArrayView bytes) {
  for (const HostFrame& request : reader_.read(bytes)) {
    for (const auto& panel : panels_) {
      // Address 0 without a route reaches a panel that is alone on its line; with several, all
      // would answer at once.
      const bool isOnlyOne = request.route.isEmpty() && request.address == 0 && panels_.size() == 1;
      if (!panel->isCalled(request) && !isOnlyOne) continue;
      std::chrono::milliseconds delay = 0ms;
      for (const QByteArray& piece : panel->answer(request, wire_)) {
        if (delay == 0ms)
          write(piece);
        else
          QTimer::singleShot(delay, this, [this, piece] { write(piece); });
        // Pieces of one answer leave 0, 20, 40 ms and so on after the request.
        delay += 20ms;
      }
    }
  }
}

// All programs hold theirs on the same address, so that each has another.
quint16 freePort() {
  static const QUdpSocket* const held = [] {
    auto* socket = new QUdpSocket;
    // Without a port in the call the system chooses one, and as the socket is never deleted, the
    // number stays taken while the program runs.
    socket->bind(QHostAddress("127.255.255.254"));
    return socket;
  }();
  return held->localPort();
}

UdpLine::UdpLine(const QString& address, quint16 port) : PanelLine(Wire::Udp) {
  if (!socket_.bind(QHostAddress(address), port, QUdpSocket::DontShareAddress))
    throw std::runtime_error(QString("%1:%2: %3").arg(address).arg(port).arg(socket_.errorString()).toStdString());
  connect(&socket_, &QUdpSocket::readyRead, this, &UdpLine::readDatagrams);
  repeat_.setInterval(2s);
  connect(&repeat_, &QTimer::timeout, this, [this] {
    for (const auto& panel : panels()) sendEvent(*panel);
  });
  repeat_.start();
}

void UdpLine::joined(SimulatedPanel& panel) {
  connect(&panel, &SimulatedPanel::reported, this, [this, &panel] { sendEvent(panel); });
}

void UdpLine::readDatagrams() {
  while (socket_.hasPendingDatagrams()) {
    const QNetworkDatagram datagram = socket_.receiveDatagram();
    // Set before receive(), whose answers are already written to this address.
    computer_ = datagram.senderAddress();
    computerPort_ = quint16(datagram.senderPort());
    receive(datagram.data());
  }
}

void UdpLine::write(const QByteArray& bytes) {
  socket_.writeDatagram(bytes, computer_, computerPort_);
}

void UdpLine::sendEvent(SimulatedPanel& panel) {
  if (computer_.isNull()) return;
  if (const auto frame = panel.eventFrame()) write(*frame);
}

}  // namespace sim
