/*
 * Decides whether a database fits this program, by comparing the version in its CONFIG table with
 * the one in the shipped rows. Both texts pass through versionFromText, so numbers are compared,
 * not spellings. A database without the version row counts as older, while a DatabaseError or a
 * text that is no number makes it unreadable.
 */
#include "database/DatabaseVersion.h"

#include <QFile>
#include <cmath>

#include "database/CreateDatabase.h"
#include "database/TMyDatabase.h"

using Age = DatabaseVersion::Age;

// New databases are filled from the same shipped row, so they compare as Same. It is worked out
// once, at the first call.
double neededDatabaseVersion() {
  static const double needed = [] {
    for (const Row& row : shippedRows("CONFIG"))
      if (row.integer("ID") == kVersionRow) return versionFromText(row.text("DATA")).value();
    qFatal("The shipped rows have no version");
  }();
  return needed;
}

std::optional<double> versionFromText(const QString& text) {
  bool isNumber = false;
  const double version = QString(text).replace(',', '.').toDouble(&isNumber);
  return isNumber && std::isfinite(version) ? std::optional(version) : std::nullopt;
}

QString versionText(double version) {
  return QString::number(version);
}

QString DatabaseVersion::refusal() const {
  if (!isRefused()) return {};
  // An older database may have no stored version at all, when its row is missing; it then reads
  // "none".
  const QString versions = QString("Version of the database: %1\nVersion that this program needs: %2")
                               .arg(stored ? versionText(*stored) : "none", versionText(neededDatabaseVersion()));
  if (age == Age::Older)
    return "The database is older than this program.\nIt must be updated before it can be used.\n\n" + versions;
  return "The database is newer than this program.\nInstall the newer Morva on this computer to use it.\n\n" + versions;
}

DatabaseVersion databaseVersionOf(const QString& text) {
  const auto stored = versionFromText(text);
  if (!stored) return {Age::Unreadable};
  const double needed = neededDatabaseVersion();
  return {*stored < needed ? Age::Older : *stored > needed ? Age::Newer : Age::Same, stored};
}

// Another version may have other fields, so only these two are named. Without the table's name before it, SQLite takes
// a field that is missing for a text.
std::optional<QString> storedVersionText(TMyDatabase& database) {
  const Rows rows = database.select(
      "CONFIG", R"(SELECT "CONFIG"."DATA" AS "DATA" FROM "CONFIG" WHERE "CONFIG"."ID" = ?)", {kVersionRow});
  return rows.empty() ? std::nullopt : std::optional(rows.front().text("DATA"));
}

DatabaseVersion checkDatabaseVersion(TMyDatabase& database) try {
  const auto text = storedVersionText(database);
  return text ? databaseVersionOf(*text) : DatabaseVersion{Age::Older};
} catch (const DatabaseError&) {
  return {Age::Unreadable};
}

// The try spans the whole body, so a failure to open the connection also ends as Unreadable.
DatabaseVersion checkDatabaseVersion(const DatabaseAlias& alias) try {
  if (alias.isEmbedded() && !QFile::exists(alias.database)) return {Age::Unreadable};  // opening would make the file
  TMyDatabase database(alias);
  return checkDatabaseVersion(database);
} catch (const DatabaseError&) {
  return {Age::Unreadable};
}
