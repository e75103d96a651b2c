#pragma once

#include <functional>

#include "machine/DatabaseAlias.h"

class QObject;

inline bool isMultiUser(const DatabaseAlias& alias) {
  return alias.engine == DatabaseAlias::Engine::Firebird;
}

// "server/3050:/srv/morva/morva.fdb", or the file alone: how the server's tools and the operator know a database.
QString placeOf(const DatabaseAlias& alias);

// A file on the server that the setting ServerName names, as "host" or "host/port"; empty is localhost. The login is
// the master password. Throws SettingsError for a text of another form.
DatabaseAlias onServerOfSettings(const QString& file);

QString computerName();  // this one's, in lower case

// By name or by address. It may ask the network for the name, which can take long: a thread that must not wait takes
// the second one, which tells it later, as long as the asker is there.
bool isThisComputer(const QString& host);
void askIfThisComputer(const QString& host, QObject* asker, std::function<void(bool)> then);
