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

bool isThisComputer(const QString& host) {
  const QString name = host.toLower();
  if (name.isEmpty() || name == "localhost" || name == computerName()) return true;
  const QHostAddress address(name);
  const QList<QHostAddress> own = QNetworkInterface::allAddresses();
  return std::ranges::any_of(address.isNull() ? QHostInfo::fromName(name).addresses() : QList{address},
                             [&](const QHostAddress& found) { return found.isLoopback() || own.contains(found); });
}
