#include "core/users/UserGroups.h"

#include <algorithm>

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

QList<int> usersInGroup(TMyDatabase& database, int system, int panel, GroupKind kind, int group, int atMost) {
  const bool isServer = database.alias().engine == DatabaseAlias::Engine::Firebird;
  const QString byte = isServer ? R"(SUBSTRING("GROUPS" FROM %1 FOR 1))" : R"(SUBSTR("GROUPS", %1, 1))";
  const QString sql = R"(SELECT "DEVICENO" FROM "USERS" WHERE "SYSTEMNO" = ? AND )" +
                      byte.arg(UserGroups::place(panel, kind) + 1) + QString(" = x'%1'").arg(group, 2, 16, QChar('0')) +
                      R"( ORDER BY "SYSTEMNO", "DEVICENO")";
  QList<int> users;
  for (const Row& user : database.select("USERS", database.limited(sql, atMost), {system}))
    users += user.integer("DEVICENO");
  return users;
}

std::optional<QByteArray> groupsWithout(const QByteArray& stored, int panel) {
  UserGroups groups(stored);
  if (panel < 1 || panel > UserGroups::kPanels || !groups.hasAnyOn(panel)) return std::nullopt;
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
