#pragma once

#include <QString>
#include <variant>
#include <vector>

class TMyDatabase;

// What operators have set for the whole program; rows of CONFIG.
struct TMorvaPreferences {
  // On an alarm.
  bool AlarmRespCheck = false;
  bool MaximizeCheck = false;
  bool ShowMapOnAlarmCheck = false;
  bool BeepContinuousCheck = false;
  bool BeepCheck = false;
  bool AllowAlarmAck = false;

  // At the start.
  int DefaultSystem = 0;  // 0: the live system, else the default one, else the first
  bool ViewAllWindows = false;
  bool ShowMap = false;
  bool SizeMapToWindow = false;
  bool LogoutAtStartup = false;

  bool PrintPreviewOn = false;
  double DiskFree = 0;   // per cent of the drive, below which the event log warns
  int CmdThreshold = 0;  // ceiling of the ids of non-timed commands; counts from the next start
  int MouseMoveLogout = 0;
  bool ActivateTimer = false;

  bool diskFullTold = false;  // the warning is given once after each Load()

  void Load(TMyDatabase& database);        // a key without a row keeps its value
  void Save(TMyDatabase& database) const;  // all of them; a key without a row gets one
};

// How each is kept and edited. The order is that of the dialog.
struct Preference {
  enum Page { OnAlarm, AtStartUp, Miscellaneous, Hidden };

  const char* key;
  std::variant<bool TMorvaPreferences::*, int TMorvaPreferences::*, double TMorvaPreferences::*> value;
  Page page;
  const char* caption = "";

  QString text(const TMorvaPreferences& from) const;
  void setText(TMorvaPreferences& to, const QString& text) const;
};
const std::vector<Preference>& preferenceList();
