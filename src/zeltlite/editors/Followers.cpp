#include "zeltlite/editors/Followers.h"

#include <algorithm>

#include "core/records/TMacroData.h"
#include "database/TMyDatabase.h"
#include "zeltlite/editors/Expanders.h"

Followers followersIn(const Shown& record, const QString& name, const char* table,
                      const std::function<bool(const Row&)>& follows) {
  Followers found{name};
  for (const Row& row : record.database.rows(table, {record.number("SYSTEMNO"), record.number("DROVANTEERNO")}))
    if (const int number = row.integer("DEVICENO"); follows(row) && !found.numbers.contains(number))
      found.numbers += number;
  return found;
}

Followers followersBy(const Shown& record, const QString& name, const char* table, const QStringList& columns) {
  return followersIn(record, name, table, [&, number = record.number("DEVICENO")](const Row& row) {
    return std::ranges::any_of(columns, [&](const QString& column) { return row.integer(column) == number; });
  });
}

Followers usersOfGroup(const Shown& group, GroupKind kind) {
  constexpr int kEnough = 11;  // one more than are named
  return {"Users", usersInGroup(group.database, group.number("SYSTEMNO"), {group.number("DROVANTEERNO")}, kind,
                                group.number("DEVICENO"), kEnough)};
}

std::vector<Followers> followersOfTimeZone(const Shown& timeZone) {
  return {followersBy(timeZone, "Door Groups", "DOORGRPI", {"TIMEZONE"}),
          followersBy(timeZone, "Floor Groups", "FLRGRPI", {"TIMEZONE"}),
          followersBy(timeZone, "Alarm Groups", "ALRMGRP", {"TIMEZONE"}),
          followersBy(timeZone, "Auto Access/Secure", "AUTACC", {"TIMEZONENO"}),
          followersBy(timeZone, "Doors", "DOOR", {"OVERRIDETZ", "EGRESSTZ", "LOWSECURITY"}),
          followersBy(timeZone, "Relays", "RELAYMAP", {"TIMEZONE"}),
          followersBy(timeZone, "Areas", "AREA", {"OUTOFHOURSTZ"}),
          followersBy(timeZone, "Comm Paths", "COMMPATH", {"TIMEZONE"}),
          followersBy(timeZone, "Automation Zones", "AUTOMATIONZONE", {"TZTOACTIVATEZONE", "TZTODISABLETRIGGER"}),
          followersBy(timeZone, "V8 Printer", "ALRMPRN", {"PRINTDURINGTZ"}),
          followersBy(timeZone, "System Options", "SYSOPT", {"AREASEARCHTIMEZONE", "DECREMENTTESTDAYSDURINGTZ"})};
}

std::vector<Followers> whateverNamesTimeZone(const Shown& timeZone) {
  const int value = MacroValue::TimeZone + timeZone.number("DEVICENO") - 1;
  const auto namesIt = [value](const Row& macro) {
    for (int rule = 1; rule < MacroKinds::kActivate; ++rule)
      if (macro.integer(ruleField(rule, "CALCVAL")) == value) return true;
    return false;
  };
  std::vector<Followers> all = followersOfTimeZone(timeZone);
  all.push_back(followersIn(timeZone, "Macros of Door Controllers", "CONTRLRM", namesIt));
  return all;
}

std::vector<Followers> groupsOfDoor(const Shown& door) {
  return {followersBy(door, "Door Groups", "DOORGRPI", {"SUBDEVNO"})};
}

std::vector<Followers> devicesOfExpander(const Shown& expander) {
  const auto isConnected = [number = expander.number("DEVICENO")](const Row& device) {
    return expanderOf(device.integer("DEVICENO")) == number;
  };
  return {followersIn(expander, "Doors", "DOOR", isConnected), followersIn(expander, "Lifts", "LIFTS", isConnected)};
}
