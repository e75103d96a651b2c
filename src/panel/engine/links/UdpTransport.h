#pragma once

#include <QHash>
#include <QHostAddress>
#include <QPointer>
#include <QUdpSocket>
#include <deque>
#include <map>
#include <memory>

#include "panel/engine/links/Transport.h"

class UdpTransport;

// The engine's sockets: one for each local port, open as long as a panel is reached through it, and never shared with
// another program. A datagram belongs to the ports whose panels have its sender's address.
class UdpSockets : public QObject {
  Q_OBJECT

 public:
  explicit UdpSockets(const QHostAddress& own, std::chrono::milliseconds shortestTurn = {})
      : own_(own), shortestTurn_(shortestTurn) {}

  QString join(UdpTransport& transport);  // why the socket can't be opened; empty: it is open
  void leave(UdpTransport& transport);
  void send(UdpTransport& transport, const QByteArray& datagram);
  void afterAnswers(UdpTransport& transport, std::function<void()> then);  // that have arrived by now
  void holdAnswers(bool isHeld);                                           // for a moment; events go on

 signals:
  // Around what is handed to the ports in one go.
  void turnBegins();
  void turnEnds();

 private:
  struct Socket {
    std::unique_ptr<QUdpSocket> socket;
    int users = 0;
  };
  struct Arrived {
    QPointer<UdpTransport> transport;
    PanelFrame frame;
    std::function<void()> instead = {};
  };

  void read(quint16 port);
  void deliverSoon();
  void deliver();
  void deliverSome(std::deque<Arrived>& waiting, std::chrono::milliseconds time, int least = 0);

  const QHostAddress own_;
  const std::chrono::milliseconds shortestTurn_;
  std::map<quint16, Socket> sockets_;
  QMultiHash<std::pair<quint16, QHostAddress>, UdpTransport*> transports_;
  std::deque<Arrived> answers_;
  std::deque<Arrived> events_;
  bool isDelivering_ = false;
  bool areAnswersHeld_ = false;
};

// One panel, or several behind one address, on the network.
class UdpTransport : public Transport {
 public:
  UdpTransport(const FrameFormat& format, UdpSockets& sockets, const QString& address, const QString& port)
      : Transport(format), sockets_(sockets), address(address), port(port.toUShort()) {}
  ~UdpTransport() override { close(); }

  bool open() override;
  void close() override;
  bool isOpen() const override { return isOpen_; }
  QString error() const override { return error_; }
  void write(const QByteArray& bytes) override {
    if (isOpen_) sockets_.send(*this, bytes);
  }
  void afterReceiving(std::function<void()> then) override {
    isOpen_ ? sockets_.afterAnswers(*this, std::move(then)) : then();
  }
  std::optional<PanelFrame> frameIn(QByteArrayView datagram);  // each datagram is one

  // Among the events that wait to be handed over.
  bool takePlace(const PanelFrame& event);
  void leavePlace(const PanelFrame& event) { waiting_.remove(event.panel, event.bytes); }

 private:
  UdpSockets& sockets_;
  bool isOpen_ = false;
  QString error_;
  QMultiHash<int, QByteArray> waiting_;  // the events of each panel

 public:
  const QHostAddress address;
  const quint16 port;  // of both ends
};
