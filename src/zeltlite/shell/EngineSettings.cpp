/*
 * Reads, writes and corrects the database engine's entries, which are kept in Settings under a
 * group and a name. Every path goes through placeOf(), which splits it into these two. The table
 * kSettings shows whether the settings are new, gives reading its fallback values, and holds what
 * VerifyBdeSettings() enforces.
 */
#include "zeltlite/shell/EngineSettings.h"

#include "database/DatabaseError.h"
#include "machine/Settings.h"

namespace {

struct EngineSetting {
  const char* entry;
  const char* required;
  bool onlyInsteadOfFalse = false;  // anything but "false" is left alone
};

constexpr EngineSetting kSettings[] = {
    {R"(\DRIVERS\PARADOX\TABLE CREATE\;BLOCK SIZE)", "32768"},
    {R"(\SYSTEM\INIT\;LOCAL SHARE)", "TRUE", true},
    {R"(\SYSTEM\FORMATS\DATE\;MODE)", "1"},
    {R"(\SYSTEM\FORMATS\DATE\;FOURDIGITYEAR)", "TRUE", true},
    {R"(\SYSTEM\INIT\;SHAREDMEMLOCATION)", "5bde"},
    {R"(\SYSTEM\INIT\;MAXBUFSIZE)", "4096"},
};

struct Place {
  QString group;
  QString name;
};

// "\SYSTEM\INIT\;LOCAL SHARE" becomes the group "SYSTEM/INIT" and the name "LOCAL SHARE": the
// outer backslashes leave empty parts, which are skipped.
Place placeOf(const QString& entry) {
  const qsizetype end = entry.indexOf(';');
  if (end < 0)
    throw DatabaseError(DatabaseError::Kind::Other,
                        "Invalid parameter passed to function.  There must be a semi-colon delimited sting passed");
  return {entry.left(end).split('\\', Qt::SkipEmptyParts).join('/'), entry.mid(end + 1)};
}

// A single name in one of these groups is enough to make the settings count as old.
bool areMissing(Settings& settings) {
  return std::ranges::all_of(
      kSettings, [&](const EngineSetting& setting) { return settings.names(placeOf(setting.entry).group).isEmpty(); });
}

}  // namespace

bool isVeryFirstStart() {
  Settings settings;
  return areMissing(settings) && settings.canBeChanged();
}

QString GetBdeConfigEntry(const QString& entry) {
  const Place place = placeOf(entry);
  const auto* known = std::ranges::find_if(kSettings, [&](const EngineSetting& one) { return entry == one.entry; });
  return Settings().text(place.group, place.name, known == std::end(kSettings) ? "" : known->required);
}

void SetBdeConfigEntry(const QString& entry, const QString& value) {
  const Place place = placeOf(entry);
  Settings settings;
  if (!settings.names(place.group).contains(place.name, Qt::CaseInsensitive))
    throw DatabaseError(DatabaseError::Kind::Other, entry + " entry was not found in configuration file");
  settings.setText(place.group, place.name, value);
}

bool VerifyBdeSettings() {
  Settings settings;
  const bool areNew = areMissing(settings);
  if (areNew && !settings.canBeChanged()) return false;
  bool changed = false;
  for (const auto& [entry, required, onlyInsteadOfFalse] : kSettings) {
    const Place place = placeOf(entry);
    // In lower case, so that "False" is found as well. A required value without the flag must
    // therefore stand in lower case in the table, or it would never match and be written again at
    // each start.
    const QString value = settings.text(place.group, place.name).toLower();
    if (!areNew && (onlyInsteadOfFalse ? value != "false" : value == required)) continue;
    settings.setText(place.group, place.name, required);
    changed = true;
  }
  return changed && !areNew;
}
