/*
 * Carries three 64-bit numbers from process to process over local sockets named after the
 * receiver's handle. post() opens one connection per message, writes and leaves. The receiver
 * lines the connections up as they arrive and emits from the head of that line, which needs a
 * running event loop.
 */
#include "machine/programs/WindowMessages.h"

#include <unistd.h>

#include <QLocalSocket>
#include <array>

#include "machine/programs/InstanceLock.h"

namespace {

using Numbers = std::array<qint64, 3>;

QString socketOf(qint64 handle) {
  return onThisSite(QString("MorvaWindow_%1").arg(handle));
}

}  // namespace

WindowMessages::WindowMessages(QObject* parent) : QObject(parent) {
  server_.setSocketOptions(QLocalServer::AbstractNamespaceOption);
  connect(&server_, &QLocalServer::newConnection, this, &WindowMessages::admit);
  server_.listen(socketOf(ownHandle()));
}

qint64 WindowMessages::ownHandle() {
  return getpid();
}

void WindowMessages::post(qint64 handle, qint64 message, qint64 wParam, qint64 lParam) {
  if (handle == 0) return;
  QLocalSocket socket;
  socket.setSocketOptions(QLocalSocket::AbstractNamespaceOption);
  socket.connectToServer(socketOf(handle));
  // Asked at once, without waiting: a receiver that can't be reached now misses the message.
  if (socket.state() != QLocalSocket::ConnectedState) return;
  const Numbers numbers{message, wParam, lParam};
  socket.write(reinterpret_cast<const char*>(numbers.data()), sizeof numbers);
  socket.flush();
}

void WindowMessages::admit() {
  while (QLocalSocket* caller = server_.nextPendingConnection()) {
    if (!isOfOwnUser(*caller)) {
      caller->deleteLater();
      continue;
    }
    callers_ += caller;
    // The second signal is for a caller that leaves without having sent enough; it must not block
    // the line.
    for (const auto signal : {&QIODevice::readyRead, &QIODevice::readChannelFinished})
      connect(caller, signal, this, &WindowMessages::deliver, Qt::QueuedConnection);
  }
}

void WindowMessages::deliver() {
  while (!callers_.isEmpty()) {
    Numbers numbers{};
    // Whole means 24 bytes, three numbers of eight. A caller with fewer holds up those behind it
    // while it is connected, and is dropped once it has gone.
    const bool isWhole = callers_.first()->bytesAvailable() >= qint64(sizeof numbers);
    if (!isWhole && callers_.first()->state() == QLocalSocket::ConnectedState) return;
    // Off the list before the signal, so that a slot which runs an event loop, and so deliver()
    // again, doesn't meet it twice.
    QLocalSocket* caller = callers_.takeFirst();
    caller->deleteLater();
    if (isWhole && caller->read(reinterpret_cast<char*>(numbers.data()), sizeof numbers) == sizeof numbers)
      emit received(numbers[0], numbers[1], numbers[2]);
  }
}
