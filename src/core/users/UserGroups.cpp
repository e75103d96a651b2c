#include "core/users/UserGroups.h"

#include <algorithm>

#include "database/TFlushTable.h"
#include "database/TMyDatabase.h"

const GroupKindInfo& groupKind(GroupKind kind) {
  static const GroupKindInfo kinds[] = {{"Alarm Group", "ALRMGRP", &TUserAlarmGrpSrchlst},
                                        {"Floor Group", "FLOORGRP", &TFloorGrpSrchlst},
                                        {"Door Group", "DOORGRP", &TDoorGrpSrchlst}};
  return kinds[int(kind)];
}

bool UserGroups::hasAnyOn(int panel) const {
  return std::ranges::any_of(kGroupKinds, [&](GroupKind kind) { return at(panel, kind) != 0; });
}

namespace {

QString partOfGroups(const TMyDatabase& database, qsizetype first, int count) {
  const bool isServer = database.alias().engine == DatabaseAlias::Engine::Firebird;
  return QString(isServer ? R"(SUBSTRING("GROUPS" FROM %1 FOR %2))" : R"(SUBSTR("GROUPS", %1, %2))")
      .arg(first + 1)
      .arg(count);
}

// Few of the others leave the database: from a server each list of groups takes a way of its own.
QString mayBeInGroup(const TMyDatabase& database, const std::set<int>& panels, GroupKind kind, int group) {
  const bool isServer = database.alias().engine == DatabaseAlias::Engine::Firebird;
  const QString number = QString("x'%1'").arg(group, 2, 16, QChar('0'));
  if (panels.size() > 1)
    return QString(isServer ? R"(POSITION(%1 IN "GROUPS") > 0)" : R"(INSTR("GROUPS", %1) > 0)").arg(number);
  return partOfGroups(database, UserGroups::place(*panels.begin(), kind), 1) + " = " + number;
}

}  // namespace

std::set<int> panelsLosingGroups(const UserGroups& before, const UserGroups& after) {
  std::set<int> losing;
  for (int panel = 1; panel <= UserGroups::kPanels; ++panel)
    for (const GroupKind kind : kGroupKinds)
      if (before.at(panel, kind) != 0 && after.at(panel, kind) != before.at(panel, kind)) losing.insert(panel);
  return losing;
}

bool isAnyGroupTaken(const UserGroups& before, const UserGroups& after) {
  return std::ranges::any_of(panelsLosingGroups(before, after), [&](int panel) {
    return std::ranges::any_of(
        kGroupKinds, [&](GroupKind kind) { return before.at(panel, kind) != 0 && after.at(panel, kind) == 0; });
  });
}

// A stored value may end before this panel.
QString hasGroupsOn(const TMyDatabase& database, int panel) {
  return partOfGroups(database, UserGroups::place(panel, GroupKind::Alarm), 3) + " > x'000000'";
}

QList<int> usersInGroup(TMyDatabase& database, int system, const std::set<int>& panels, GroupKind kind, int group,
                        int atMost) {
  TFlushTable users(database, "USERS");
  users.setRange({system});
  users.setFields({"GROUPS"});
  users.setFilter(mayBeInGroup(database, panels, kind, group));
  QList<int> found;
  while (found.size() < atMost && users.next()) {
    const UserGroups groups(users.row().bytes("GROUPS"));
    if (std::ranges::any_of(panels, [&](int panel) { return groups.at(panel, kind) == group; }))
      found += users.row().integer("DEVICENO");
  }
  return found;
}

std::optional<QByteArray> groupsWithout(const QByteArray& stored, int panel) {
  UserGroups groups(stored);
  if (!groups.hasAnyOn(panel)) return std::nullopt;
  for (const GroupKind kind : kGroupKinds) groups.set(panel, kind, 0);
  return groups.bytes().left(stored.size());
}

UserGroups MergeUserGroups(UserGroups target, const UserGroups& before, const UserGroups& after) {
  for (int panel = 1; panel <= UserGroups::kPanels; ++panel)
    for (const GroupKind kind : kGroupKinds) {
      const int was = before.at(panel, kind), is = after.at(panel, kind);
      if (is != was && (is != 0 || target.at(panel, kind) == was)) target.set(panel, kind, is);
    }
  return target;
}
