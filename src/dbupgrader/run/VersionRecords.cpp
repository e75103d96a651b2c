#include "dbupgrader/run/VersionRecords.h"

#include "database/CreateDatabase.h"
#include "database/DatabaseVersion.h"
#include "database/TMyDatabase.h"
#include "dbupgrader/run/UpdateContext.h"
#include "machine/ServerPlace.h"
#include "machine/TRegistryKey.h"

namespace {

const QString kEncryptionOn = "EncryptionOn";

double versionNumber(const QString& text) {
  if (const auto version = versionFromText(text)) return *version;
  throw UpdateError(QString("'%1' is not a version").arg(text));
}

QString storedText(double version) {
  return QString::number(version, 'f', 5);
}

double versionOfSettings() {
  for (const char* name : {"TSVersion", "Version"})
    if (const QString text = TRegistryKey().Value(name); !text.isEmpty() && versionNumber(text) != kUnknownVersion)
      return versionNumber(text);
  return kUnknownVersion;
}

}  // namespace

std::optional<double> ReadConfigVersion(TMyDatabase& database) {
  const auto text = storedVersionText(database);
  return text ? std::optional(versionNumber(*text)) : std::nullopt;
}

// The settings may have known another database, so they can't make this one newer than the programs.
double GetCurrentVersion(TMyDatabase& database) {
  const auto stored = ReadConfigVersion(database);
  return stored ? *stored : std::min(versionOfSettings(), neededDatabaseVersion());
}

void WriteConfigVersion(TMyDatabase& database, double version, const QString& machineName) {
  Row row{{"ID", kVersionRow}, {"DESCRIPTION", "dbVersion"}, {"DATA", storedText(version)}};
  if (isMultiUser(database.alias())) row.set("MACHINENAME", machineName);
  database.upsert("CONFIG", row);
}

void WriteRegistryVersion(double version) {
  const TRegistryKey key;
  key.Write("TSVersion", storedText(version));
  key.Write("Encryption", "1");
}

void WriteDefaultPreferences(TMyDatabase& database) {
  insertShippedRows(database, Schema::instance().table("CONFIG"));
}

TConfig::TConfig(TMyDatabase& database) : database_(database) {
  isEncrypted_ = GetItemAsBoolean(kEncryptionOn).value_or(true);
  if (!isEncrypted_ && !ReadConfigVersion(database) && versionOfSettings() != kUnknownVersion)
    isEncrypted_ = TRegistryKey().Value("Encryption") == "1";
}

void TConfig::SetEncryptionOn(bool isOn) {
  SetItemAsBoolean(kEncryptionOn, isOn);
  isEncrypted_ = isOn;
}

std::optional<bool> TConfig::GetItemAsBoolean(const QString& description) {
  const Rows rows =
      database_.select("CONFIG", R"(SELECT "DATA" FROM "CONFIG" WHERE "DESCRIPTION" = ? ORDER BY "ID")", {description});
  const QString text = rows.empty() ? QString() : rows.back().text("DATA").toUpper();
  if (text.isEmpty()) return std::nullopt;
  return text.startsWith('T') || text.startsWith('Y');
}

void TConfig::SetItemAsBoolean(const QString& description, bool value) {
  const QString text = value ? "T" : "F";
  if (database_.execute("CONFIG", R"(UPDATE "CONFIG" SET "DATA" = ? WHERE "DESCRIPTION" = ?)", {text, description}) > 0)
    return;
  const int last = database_.select("CONFIG", R"(SELECT MAX("ID") AS "ID" FROM "CONFIG")").front().integer("ID");
  database_.insert("CONFIG", {{"ID", std::max(last, 0) + 1}, {"DESCRIPTION", description}, {"DATA", text}});
}
