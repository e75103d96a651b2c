/*
 * Converts the preferences between typed fields and the text kept in CONFIG. One list ties each
 * key to a member pointer, and Load() and Save() both walk it, so a new preference needs a field
 * and a line in the list. Rows are matched by DESCRIPTION, while ID is only the number under which
 * a row is written back.
 */
#include "core/site/TMorvaPreferences.h"

#include <QHash>

#include "database/TMyDatabase.h"

const std::vector<Preference>& preferenceList() {
  using P = TMorvaPreferences;
  // The first text is the stored key: if it is changed, the old row is no longer found and its
  // value is not loaded. The caption can change freely.
  static const std::vector<Preference> list{
      {"AlarmRespCheck", &P::AlarmRespCheck, Preference::OnAlarm, "Automatically Display Alarm Response Dialog"},
      {"MaximizeCheck", &P::MaximizeCheck, Preference::OnAlarm, "Automatically Restore Application"},
      {"ShowMapOnAlarmCheck", &P::ShowMapOnAlarmCheck, Preference::OnAlarm, "Show Map"},
      {"BeepContinuousCheck", &P::BeepContinuousCheck, Preference::OnAlarm, "Beep Continuous"},
      {"BeepCheck", &P::BeepCheck, Preference::OnAlarm, "Beep"},
      {"AllowAlarmAck", &P::AllowAlarmAck, Preference::OnAlarm, "Send Alarm Ack to Drovanteer"},
      {"DefaultSystem", &P::DefaultSystem, Preference::AtStartUp, "Default System"},
      {"ViewAllWindows", &P::ViewAllWindows, Preference::AtStartUp, "View all Windows"},
      {"ShowMap", &P::ShowMap, Preference::AtStartUp, "Show Default Map"},
      {"SizeMapToWindow", &P::SizeMapToWindow, Preference::AtStartUp, "Size Map to Window"},
      {"LogoutAtStartup", &P::LogoutAtStartup, Preference::AtStartUp, "Poll before login"},
      {"PrintPreviewOn", &P::PrintPreviewOn, Preference::Miscellaneous, "Print Preview Reports"},
      {"DiskFree", &P::DiskFree, Preference::Miscellaneous, "Disk Free (%)"},
      {"CmdThreshold", &P::CmdThreshold, Preference::Miscellaneous, "(Commands)"},
      {"MouseMoveLogout", &P::MouseMoveLogout, Preference::Hidden, "Log off period (mins)"},
      {"ActivateTimer", &P::ActivateTimer, Preference::Hidden, "Activate"},
  };
  return list;
}

QString Preference::text(const TMorvaPreferences& from) const {
  if (const auto* flag = std::get_if<bool TMorvaPreferences::*>(&value)) return from.*(*flag) ? "T" : "F";
  if (const auto* number = std::get_if<int TMorvaPreferences::*>(&value)) return QString::number(from.*(*number));
  // QString::number() gives a double six significant digits, so 12.3456789 is kept as 12.3457.
  return QString::number(from.*std::get<double TMorvaPreferences::*>(value));
}

// Reading is lenient: "T", "t" and "True" are true and anything else is false. A number may have
// spaces around it, but text that can't be converted gives 0, as does "12.5" for an int.
void Preference::setText(TMorvaPreferences& to, const QString& text) const {
  if (const auto* flag = std::get_if<bool TMorvaPreferences::*>(&value))
    to.*(*flag) = text.startsWith('T', Qt::CaseInsensitive);
  else if (const auto* number = std::get_if<int TMorvaPreferences::*>(&value))
    to.*(*number) = text.trimmed().toInt();
  else
    to.*std::get<double TMorvaPreferences::*>(value) = text.trimmed().toDouble();
}

void TMorvaPreferences::Load(TMyDatabase& database) {
  diskFullTold = false;
  QHash<QString, QString> stored;
  // If several rows have the same DESCRIPTION, the last one read counts.
  for (const Row& row : database.rows("CONFIG")) stored.insert(row.text("DESCRIPTION"), row.text("DATA"));
  for (const Preference& preference : preferenceList())
    if (const auto row = stored.constFind(preference.key); row != stored.cend()) preference.setText(*this, *row);
  // An empty text has just been converted to 0, which would mean choosing the system
  // automatically. A row that exists but is empty means system 1 instead.
  if (stored.contains("DefaultSystem") && stored["DefaultSystem"].isEmpty()) DefaultSystem = 1;
}

void TMorvaPreferences::Save(TMyDatabase& database) const {
  // The ids are read and the new ones given out within one transaction, and an error on the way
  // leaves no half-saved set.
  Transaction transaction(database);
  int highest = 0;
  QHash<QString, int> ids;
  for (const Row& row : database.rows("CONFIG")) {
    ids.insert(row.text("DESCRIPTION"), row.integer("ID"));
    // Taken over all rows, including those whose key isn't in the list, so that a new id can't
    // overwrite one of them.
    highest = std::max(highest, row.integer("ID"));
  }
  for (const Preference& preference : preferenceList()) {
    // A known key keeps its id. With 14 as the highest, the first new key gets 15 and the next 16;
    // in an empty table they start at 1.
    const int id = ids.contains(preference.key) ? ids[preference.key] : ++highest;
    database.upsert("CONFIG", {{"ID", id}, {"DESCRIPTION", preference.key}, {"DATA", preference.text(*this)}});
  }
  transaction.commit();
}
