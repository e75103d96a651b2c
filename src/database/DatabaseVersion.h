#pragma once

#include <QString>
#include <optional>

#include "machine/DatabaseAlias.h"

class TMyDatabase;

// A database's version is its CONFIG row -1. The programs need the one that this row has in data/rows.json.
inline constexpr int kVersionRow = -1;
double neededDatabaseVersion();

// A version as it is stored: read with "." or ",", written with ".".
std::optional<double> versionFromText(const QString& text);
QString versionText(double version);
std::optional<QString> storedVersionText(TMyDatabase& database);  // nothing: it has no such row

// How a database stands to these programs. Only at the same version does a differing table mean damage.
struct DatabaseVersion {
  enum class Age {
    Same,
    Older,       // or without the row. Only the update, the repair and a restore may go on.
    Newer,       // nothing may touch it, not even a repair or a restore
    Unreadable,  // left to the integrity check, or to the first statement that fails
  };

  Age age = Age::Unreadable;
  std::optional<double> stored;

  bool isRefused() const { return age == Age::Older || age == Age::Newer; }
  QString refusal() const;  // for the operator, with both versions; empty unless it is refused
};

DatabaseVersion databaseVersionOf(const QString& stored);  // the text of the row

// What every program asks before it works on a database. It changes nothing, and no failure is thrown.
DatabaseVersion checkDatabaseVersion(TMyDatabase& database);
DatabaseVersion checkDatabaseVersion(const DatabaseAlias& alias);  // closes it again
