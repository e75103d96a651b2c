#include "panel/engine/links/UdpTransport.h"

#include <QDeadlineTimer>
#include <QTimer>
#include <array>

namespace {

// Then the sockets and the rest of the program have their turn.
constexpr std::chrono::milliseconds kTurnOfAnswers{10};
constexpr std::chrono::milliseconds kTurnOfReading{20};
constexpr int kEventsGetMore = 3;  // times as long
constexpr int kLeastAtOnce = 5;    // events: on a distant server a commit for each would take longer than they do
constexpr size_t kMostWaiting = 10'000;
constexpr int kMostOfOnePanel = 50;       // events
constexpr int kMostOfOneAddress = 2'000;  // events, one of each panel at least
constexpr size_t kLongestDatagram = 65'535;
constexpr int kSocketHolds = 4 << 20;  // bytes, as far as the computer grants them

QString whyUnbound(const QUdpSocket& socket, quint16 port) {
  const QString setting = R"("OwnAddress" in the group "Communications" of the settings)";
  if (socket.error() == QUdpSocket::AddressInUseError)
    return QString(
               "UDP port %1 is already in use on this computer. End the program that has it, or name an address "
               "on which it is free as %2 and start Morva again.")
        .arg(port)
        .arg(setting);
  if (socket.error() == QUdpSocket::SocketAddressNotAvailableError)
    return QString("UDP port %1 can't be opened: %2 is no address of this computer.").arg(port).arg(setting);
  return QString("UDP port %1: %2").arg(port).arg(socket.errorString());
}

}  // namespace

QString UdpSockets::join(UdpTransport& transport) {
  Socket& shared = sockets_[transport.port];
  if (!shared.socket) {
    auto socket = std::make_unique<QUdpSocket>();
    if (!socket->bind(own_, transport.port, QUdpSocket::DontShareAddress)) return whyUnbound(*socket, transport.port);
    socket->setSocketOption(QAbstractSocket::ReceiveBufferSizeSocketOption, kSocketHolds);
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

void UdpSockets::send(UdpTransport& transport, const QByteArray& datagram) {
  QUdpSocket& socket = *sockets_.at(transport.port).socket;
  if (socket.writeDatagram(datagram, transport.address, transport.port) < 0)
    emit transport.unsent(socket.errorString());
}

void UdpSockets::afterAnswers(UdpTransport& transport, std::function<void()> then) {
  read(transport.port);
  answers_.push_back({&transport, {}, std::move(then)});
  deliverSoon();
}

// Storing an event takes longer than receiving it. So all that waits is taken before any of it is stored: the socket
// holds little, and what doesn't fit is gone until the panel repeats it.
//
// It reads without asking first: Qt stops listening when an announced datagram isn't fetched, and one with a wrong
// checksum is announced and then gone.
void UdpSockets::read(quint16 port) {
  QUdpSocket& socket = *sockets_.at(port).socket;
  std::array<char, kLongestDatagram> datagram;
  QHostAddress sender;
  const QDeadlineTimer turn(kTurnOfReading);  // what is left in a flood is announced again
  for (qint64 size;
       !turn.hasExpired() && (size = socket.readDatagram(datagram.data(), datagram.size(), &sender)) >= 0;) {
    for (UdpTransport* transport : transports_.values({port, sender}))
      if (const auto frame = transport->frameIn({datagram.data(), size})) {
        auto& waiting = isEvent(*frame) ? events_ : answers_;
        const bool hasRoom = waiting.size() < kMostWaiting && (!isEvent(*frame) || transport->takePlace(*frame));
        if (hasRoom) waiting.push_back({transport, *frame});  // what doesn't fit comes again
      }
  }
  deliverSoon();
}

void UdpSockets::holdAnswers(bool isHeld) {
  areAnswersHeld_ = isHeld;
  deliverSoon();
}

void UdpSockets::deliverSoon() {
  if (events_.empty() && (answers_.empty() || areAnswersHeld_)) return;
  if (!std::exchange(isDelivering_, true)) QTimer::singleShot(0, this, &UdpSockets::deliver);
}

// Events and answers have a turn each: no transfer holds up an alarm, and no storm of events a command.
void UdpSockets::deliver() {
  isDelivering_ = false;
  const auto turn = std::max(kTurnOfAnswers, shortestTurn_);
  deliverSome(events_, kEventsGetMore * turn, kLeastAtOnce);
  if (!areAnswersHeld_) deliverSome(answers_, turn);
  deliverSoon();
}

void UdpSockets::deliverSome(std::deque<Arrived>& waiting, std::chrono::milliseconds time, int least) {
  emit turnBegins();
  const QDeadlineTimer turn(time);
  for (int count = 0; !waiting.empty() && (count < least || !turn.hasExpired()); ++count) {
    const Arrived next = std::move(waiting.front());
    waiting.pop_front();
    if (next.transport) next.transport->leavePlace(next.frame);
    if (!next.transport || !next.transport->isOpen()) continue;  // another system may be current by now
    next.instead ? next.instead() : emit next.transport->received(next.frame);
  }
  emit turnEnds();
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

std::optional<PanelFrame> UdpTransport::frameIn(QByteArrayView datagram) {
  parser_.reset();
  for (const char byte : datagram)
    if (auto frame = parser_.ReceiveByte(quint8(byte))) return frame;
  return std::nullopt;
}

// A panel repeats its event until it is confirmed, and a loop in the network does so without end. So what waits already
// takes no second place, and a panel that floods leaves the others theirs.
bool UdpTransport::takePlace(const PanelFrame& event) {
  if (waiting_.contains(event.panel, event.bytes) || waiting_.count(event.panel) >= kMostOfOnePanel ||
      waiting_.size() >= kMostOfOneAddress)
    return false;
  waiting_.insert(event.panel, event.bytes);
  return true;
}
