#include "panel/engine/UdpTransport.h"

#include <QElapsedTimer>
#include <QTimer>

namespace {

constexpr int kDeliverAtOnce = 50;  // milliseconds; then the rest of the program has its turn

}  // namespace

QString UdpSockets::join(UdpTransport& transport) {
  Socket& shared = sockets_[transport.port];
  if (!shared.socket) {
    auto socket = std::make_unique<QUdpSocket>();
    if (!socket->bind(own_, transport.port, QUdpSocket::DontShareAddress)) return socket->errorString();
    connect(socket.get(), &QUdpSocket::readyRead, this, [this, port = transport.port] { read(port); });
    shared.socket = std::move(socket);
  }
  ++shared.users;
  transports_.insert({transport.port, transport.address}, &transport);
  return {};
}

void UdpSockets::leave(UdpTransport& transport) {
  transports_.remove({transport.port, transport.address}, &transport);
  if (--sockets_.at(transport.port).users == 0) sockets_.erase(transport.port);
}

void UdpSockets::send(const UdpTransport& transport, const QByteArray& datagram) {
  sockets_.at(transport.port).socket->writeDatagram(datagram, transport.address, transport.port);
}

// Storing an event takes longer than receiving it. So all that waits is taken before any of it is stored: the socket
// holds little, and what doesn't fit is gone until the panel repeats it.
void UdpSockets::read(quint16 port) {
  const bool isFirst = arrived_.empty();
  QUdpSocket& socket = *sockets_.at(port).socket;
  while (socket.hasPendingDatagrams()) arrived_.push_back({port, socket.receiveDatagram()});
  if (isFirst && !arrived_.empty()) QTimer::singleShot(0, this, &UdpSockets::deliver);
}

void UdpSockets::deliver() {
  QElapsedTimer elapsed;
  elapsed.start();
  while (!arrived_.empty() && elapsed.elapsed() < kDeliverAtOnce) {
    const Arrived next = std::move(arrived_.front());
    arrived_.pop_front();
    for (UdpTransport* transport : transports_.values({next.port, next.datagram.senderAddress()}))
      transport->arrived(next.datagram.data());
  }
  if (!arrived_.empty()) QTimer::singleShot(0, this, &UdpSockets::deliver);
}

bool UdpTransport::open() {
  if (address.isNull() || port == 0)
    error_ = "no network address";
  else if (!isOpen_)
    error_ = sockets_.join(*this);
  isOpen_ = error_.isEmpty();
  return isOpen_;
}

void UdpTransport::close() {
  if (std::exchange(isOpen_, false)) sockets_.leave(*this);
}

// Each datagram is one frame.
void UdpTransport::arrived(QByteArrayView datagram) {
  parser_.reset();
  parse(datagram);
}
