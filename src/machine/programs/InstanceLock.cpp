/*
 * Uses an abstract local socket as a lock: the program that listens on a name holds it. The
 * constructor tries to listen, and if it can't, sends "again" to the holder, which emits
 * startedAgain(). The static functions connect anew each time through call() and learn the
 * holder's process and user from the kernel. ask() sends a wish on the same way, for the holder to
 * emit as asked().
 */
#include "machine/programs/InstanceLock.h"

#include <pwd.h>
#include <sys/socket.h>
#include <unistd.h>

#include <QCryptographicHash>
#include <QLocalSocket>

#include "machine/Settings.h"

namespace {

// A socket without a file: the system gives a name to one program at a time and takes it back by itself.
constexpr auto kSocketKind = QLocalSocket::AbstractNamespaceOption;

const QByteArray kAgain = "again";

// The program at the other end, as the system knows it.
std::optional<ucred> peerOf(const QLocalSocket& socket) {
  ucred peer{};
  socklen_t size = sizeof peer;
  if (getsockopt(int(socket.socketDescriptor()), SOL_SOCKET, SO_PEERCRED, &peer, &size) != 0) return std::nullopt;
  return peer;
}

bool isSameUser(const std::optional<ucred>& peer) {
  return peer && peer->uid == geteuid();
}

// Gives who has the name, if anybody.
std::optional<ucred> call(const QString& name, const QByteArray& message = {}) {
  QLocalSocket socket;
  socket.setSocketOptions(kSocketKind);
  socket.connectToServer(onThisSite(name));
  if (socket.state() != QLocalSocket::ConnectedState) return std::nullopt;
  // A name is taken even when its holder can't be identified. Process 0 and user -1 stand in then,
  // and isSameUser() is false for them.
  const ucred holder = peerOf(socket).value_or(ucred{0, uid_t(-1), gid_t(-1)});
  // Queries pass an empty message. Nothing is sent for it, so the holder emits no signal.
  socket.write(message);
  socket.flush();
  return holder;
}

}  // namespace

QString onThisSite(const QString& name) {
  // The path of the settings file tells sites apart. Its hash is cut to 16 digits, since Linux
  // limits the length of a socket name.
  const QByteArray site = QCryptographicHash::hash(Settings::file().toUtf8(), QCryptographicHash::Sha256);
  return name + '-' + site.toHex().left(16);
}

bool isOfOwnUser(const QLocalSocket& socket) {
  return isSameUser(peerOf(socket));
}

InstanceLock::InstanceLock(const QString& name, QObject* parent) : QObject(parent) {
  server_.setSocketOptions(QLocalServer::AbstractNamespaceOption);
  connect(&server_, &QLocalServer::newConnection, this, [this] {
    QLocalSocket* caller = server_.nextPendingConnection();
    connect(caller, &QLocalSocket::disconnected, caller, &QObject::deleteLater);
    // The user is looked up now and kept, as a caller that has hung up may leave no descriptor to
    // ask. What strangers send is never passed on; it counts as another start.
    connect(caller, &QLocalSocket::readyRead, this, [this, caller, isTrusted = isOfOwnUser(*caller)] {
      if (const QByteArray message = caller->readAll(); isTrusted && message != kAgain)
        emit asked(message);
      else
        emit startedAgain();
    });
  });
  held_ = server_.listen(onThisSite(name));
  if (!held_) call(name, kAgain);
}

bool InstanceLock::isTaken(const QString& name) {
  return call(name).has_value();
}

std::optional<qint64> InstanceLock::holderOf(const QString& name) {
  const auto holder = call(name);
  return holder ? std::optional<qint64>(holder->pid) : std::nullopt;
}

bool InstanceLock::isOthers(const QString& name) {
  const auto holder = call(name);
  return holder && !isSameUser(holder);
}

QString InstanceLock::accountOf(const QString& name) {
  const auto holder = call(name);
  if (!holder) return {};
  // An account may have no entry on this system; its number is given instead.
  const passwd* account = getpwuid(holder->uid);
  return account ? QString::fromLocal8Bit(account->pw_name) : QString::number(holder->uid);
}

bool InstanceLock::ask(const QString& name, const QByteArray& wish) {
  return isSameUser(call(name, wish));
}
