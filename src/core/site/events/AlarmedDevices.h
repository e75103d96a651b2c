#pragma once

#include <optional>
#include <set>

#include "database/Row.h"

struct TDataModule1;

// Where pending alarms and the icons of site maps meet, in the current system. The door beside an arming station has
// the station's icon.

// A device by the numbers that its alarms and its icons are stored under.
struct AlarmDevice {
  int panel = 0;
  int number = 0;
  int type = 0;  // record type

  auto operator<=>(const AlarmDevice&) const = default;
};

AlarmDevice deviceOfIcon(const Row& icon);  // a row of MAPLIST

// Those on this map whose icons stand for a pending alarm. It takes as long however many are pending.
std::set<AlarmDevice> pendingDevices(TDataModule1& site, int map);

// The newest of the alarms that the device's icon stands for; 0: there is none.
int firstAlarmOf(TDataModule1& site, const AlarmDevice& device);

// The row of MAPLIST that shows a pending alarm: of several, the one on the lowest map.
std::optional<Row> iconOfAlarm(TDataModule1& site, int number);
