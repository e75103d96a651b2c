#include "machine/ServerPlace.h"

#include <QHostInfo>
#include <QNetworkInterface>
#include <QRegularExpression>
#include <algorithm>

#include "machine/Settings.h"
#include "machine/TRegistryKey.h"
#include "machine/secrets/MasterPwd.h"

QString placeOf(const DatabaseAlias& alias) {
  return alias.isEmbedded() ? alias.database : QString("%1/%2:").arg(alias.host).arg(alias.port) + alias.database;
}

DatabaseAlias onServerOfSettings(const QString& file) {
  static const QRegularExpression form(R"(^(\w[\w.-]*)?(?:/(\d{1,5}))?$)");
  const QString name = TRegistryKey().Value("ServerName").trimmed().toLower();
  const auto parts = form.match(name);
  DatabaseAlias alias{.engine = DatabaseAlias::Engine::Firebird,
                      .database = file,
                      .host = parts.hasCaptured(1) ? parts.captured(1) : "localhost",
                      .password = ReadMasterPassword()};
  if (parts.hasCaptured(2)) alias.port = parts.captured(2).toInt();
  if (!parts.hasMatch() || alias.port < 1 || alias.port > 65'535)
    throw SettingsError(
        QString(R"(The setting ServerName must read "host" or "host/port", not "%1".)").arg(name).toStdString());
  return alias;
}

QString computerName() {
  return QSysInfo::machineHostName().toLower();
}

static bool isOwn(const QList<QHostAddress>& addresses) {
  const QList<QHostAddress> own = QNetworkInterface::allAddresses();
  return std::ranges::any_of(
      addresses, [&](const QHostAddress& address) { return address.isLoopback() || own.contains(address); });
}

// What can be told without the network. Of an address, a look-up would ask there for the name.
static std::optional<bool> isKnownHere(const QString& host) {
  const QString name = host.toLower();
  if (name.isEmpty() || name == "localhost" || name == computerName()) return true;
  const QHostAddress address(name);
  return address.isNull() ? std::nullopt : std::optional(isOwn({address}));
}

bool isThisComputer(const QString& host) {
  const std::optional<bool> isHere = isKnownHere(host);
  return isHere ? *isHere : isOwn(QHostInfo::fromName(host).addresses());
}

void askIfThisComputer(const QString& host, QObject* asker, std::function<void(bool)> then) {
  if (const auto isHere = isKnownHere(host)) return then(*isHere);
  QHostInfo::lookupHost(host, asker,
                        [then = std::move(then)](const QHostInfo& found) { then(isOwn(found.addresses())); });
}
