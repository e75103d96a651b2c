/*
 * Links pending alarms in ALARMAC with the device icons in MAPLIST, in both directions: which
 * devices on a map have an alarm, which alarm of a device comes first, and which icon shows a
 * given alarm. The current system is used throughout. An arming station and the door of the same
 * number belong together here, so a door's alarm also shows on the station's icon, and each lookup
 * has to allow for that.
 */
#include "core/site/events/AlarmedDevices.h"

#include "core/records/ArmingStationNumbers.h"
#include "core/site/TDataModule1.h"

namespace {

constexpr int kDoor = int(RecordType::Door);
constexpr int kArmingStation = int(RecordType::ArmingStation);

// The type asked for is the side one starts from: the station when coming from an icon, the door
// when coming from an alarm.
bool hasStationAndDoor(const AlarmDevice& device, int type) {
  return device.type == type && isArmingStation(device.number);
}

// An icon can outlive its map, and must not hide another one.
std::optional<Row> firstIconOf(TDataModule1& site, const AlarmDevice& device) {
  const Rows icons = site.database.select("MAPLIST", R"(SELECT * FROM "MAPLIST" "I" WHERE "SYSTEMNO" = ?
                    AND "DROVANTEERNO" = ? AND "DEVICENO" = ? AND "DEVTYPE" = ? AND EXISTS
                    (SELECT 1 FROM "MAPS" "M" WHERE "M"."SYSTEMNO" = "I"."SYSTEMNO" AND "M"."MAPID" = "I"."MAPID"))",
                                          {site.system(), device.panel, device.number, device.type});
  if (icons.empty()) return std::nullopt;
  // The icon on the map with the lowest number wins. The minimum needs at least one element, hence
  // the check before it.
  return std::ranges::min(icons, {}, [](const Row& icon) { return icon.integer("MAPID"); });
}

}  // namespace

AlarmDevice deviceOfIcon(const Row& icon) {
  // The fallback of -1 keeps a missing type from being read as 0, which counts as a device type.
  return {icon.integer("DROVANTEERNO"), icon.integer("DEVICENO"), icon.integer("DEVTYPE", -1)};
}

std::set<AlarmDevice> pendingDevices(TDataModule1& site, int map) {
  static const QString pending = R"(EXISTS (SELECT 1 FROM "ALARMAC" "A" WHERE "A"."SYSTEMNO" = "I"."SYSTEMNO" AND
      "A"."DROVANTEERNO" = "I"."DROVANTEERNO" AND "A"."DEVNO" = "I"."DEVICENO" AND "A"."DEVTYPE" = %1))";
  // Links have a negative type, as have alarms that are about no device.
  enum Pending { None, Own, Door };
  // A device's own alarm is tested first and gives 1. A station without one gives 2 if a door of
  // the same number has an alarm, and everything else gives 0.
  static const QString sql =
      QString(R"(SELECT "DROVANTEERNO", "DEVICENO", "DEVTYPE",
                 CASE WHEN %1 THEN 1 WHEN "I"."DEVTYPE" = %2 AND %3 THEN 2 ELSE 0 END AS "PENDING"
                 FROM "MAPLIST" "I" WHERE "SYSTEMNO" = ? AND "MAPID" = ? AND "DEVTYPE" >= 0)")
          .arg(pending.arg(R"("I"."DEVTYPE")"), QString::number(kArmingStation), pending.arg(kDoor));
  std::set<AlarmDevice> devices;
  for (const Row& icon : site.database.select("MAPLIST", sql, {site.system(), map})) {
    const AlarmDevice device = deviceOfIcon(icon);
    const int whose = icon.integer("PENDING");
    // SQL compared only type and number, so a 2 still has to pass the check that the number is an
    // arming station's. The set merges several icons of one device.
    if (whose == Own || (whose == Door && hasStationAndDoor(device, kArmingStation))) devices.insert(device);
  }
  return devices;
}

int firstAlarmOf(TDataModule1& site, const AlarmDevice& device) {
  // The second type is Door for a station, so that the lower number of both wins: alarms 8 on the
  // station and 5 on its door give 5. For other devices the same type is simply passed twice.
  const Rows rows =
      site.database.select("ALARMAC", R"(SELECT MIN("ALARMNUMBER") AS "ALARMNUMBER" FROM "ALARMAC" WHERE "SYSTEMNO" = ?
                    AND "DROVANTEERNO" = ? AND "DEVNO" = ? AND "DEVTYPE" IN (?, ?))",
                           {site.system(), device.panel, device.number, device.type,
                            hasStationAndDoor(device, kArmingStation) ? kDoor : device.type});
  // MIN without GROUP BY returns one row even when nothing matches, so front() has a row to read;
  // its value is then null.
  return rows.front().integer("ALARMNUMBER");
}

std::optional<Row> iconOfAlarm(TDataModule1& site, int number) {
  const auto alarm = site.alarms.find(number);
  if (!alarm) return std::nullopt;
  const AlarmDevice device{alarm->integer("DROVANTEERNO"), alarm->integer("DEVNO"), alarm->integer("DEVTYPE", -1)};
  if (device.type < 0) return std::nullopt;
  // The station's icon is preferred for a door's alarm. If no existing map has one, the search
  // goes on to the door's own icon.
  if (hasStationAndDoor(device, kDoor))
    if (const auto station = firstIconOf(site, {device.panel, device.number, kArmingStation})) return station;
  return firstIconOf(site, device);
}
