#pragma once

#include <QStringList>

#include <QHash>
#include <optional>

#include "machine/DatabaseAlias.h"

// The names under which the suite knows its databases, each with a place in the settings:
//
//   "/srv/morva/morva.db"                an embedded file
//   "server:/srv/morva/morva.fdb"        Firebird on a server; "server/3051:..." on another port than 3050
//   "/srv/morva/morva.fdb"               Firebird's own engine on a local file
//
// A password is never part of a place: everybody logs in to a server with the master password.

inline const QString kSingleUserAlias = "zeltlite_lku";  // also known as DIVEVIZORE
inline const QString kMultiUserAlias = "mu_morvadb";

// The database that all programs work on: the one that the setting DbAlias names, else the multi-user one, else the
// embedded file morva.db in the database folder.
QString siteAlias();
DatabaseAlias siteDatabase();

QStringList aliasNames();  // all that findAlias() knows
std::optional<DatabaseAlias> findAlias(const QString& name);
void storeAlias(const QString& name, const DatabaseAlias& alias);

// Makes this the site's database in place of the embedded one, in one write of the settings that takes these values of
// the system's key along. Throws SettingsError when that fails, and then nothing has changed.
void switchSiteTo(const DatabaseAlias& server, const QHash<QString, QString>& further = {});
