#include "machine/InstanceLock.h"

#include <sys/socket.h>

#include <QCryptographicHash>
#include <QLocalSocket>

#include "machine/Settings.h"

namespace {

// A socket without a file: the system gives a name to one program at a time and takes it back by itself.
constexpr auto kSocketKind = QLocalSocket::AbstractNamespaceOption;

QString onThisSite(const QString& name) {
  const QByteArray site = QCryptographicHash::hash(Settings::file().toUtf8(), QCryptographicHash::Sha256);
  return name + '-' + site.toHex().left(16);
}

bool call(const QString& name, const QByteArray& message) {
  QLocalSocket socket;
  socket.setSocketOptions(kSocketKind);
  socket.connectToServer(onThisSite(name));
  if (socket.state() != QLocalSocket::ConnectedState) return false;
  socket.write(message);
  socket.flush();
  return true;
}

}  // namespace

InstanceLock::InstanceLock(const QString& name, QObject* parent) : QObject(parent) {
  server_.setSocketOptions(QLocalServer::AbstractNamespaceOption);
  connect(&server_, &QLocalServer::newConnection, this, [this] {
    QLocalSocket* caller = server_.nextPendingConnection();
    connect(caller, &QLocalSocket::disconnected, caller, &QObject::deleteLater);
    connect(caller, &QLocalSocket::readyRead, this, &InstanceLock::startedAgain);
  });
  held_ = server_.listen(onThisSite(name));
  if (!held_) call(name, "again");
}

bool InstanceLock::isTaken(const QString& name) {
  return call(name, {});
}

std::optional<qint64> InstanceLock::holderOf(const QString& name) {
  QLocalSocket socket;
  socket.setSocketOptions(kSocketKind);
  socket.connectToServer(onThisSite(name));
  if (socket.state() != QLocalSocket::ConnectedState) return std::nullopt;
  ucred holder{};
  socklen_t size = sizeof holder;
  getsockopt(int(socket.socketDescriptor()), SOL_SOCKET, SO_PEERCRED, &holder, &size);
  return holder.pid;
}
