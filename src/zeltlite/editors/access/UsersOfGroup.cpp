/*
 * Tells which users already hold the number of a group, looking only at panels where that group
 * does not exist yet.
 */
#include "zeltlite/editors/access/UsersOfGroup.h"

#include "base/Texts.h"
#include "core/site/TDataModule1.h"

QString doubtAboutUsers(TDataModule1& site, GroupKind kind, int group, std::set<int> panels) {
  constexpr int kNamed = 10;
  std::erase_if(panels, [&](int panel) {
    return site.database.exists(groupKind(kind).table, {site.system(), panel, group});
  });
  if (panels.empty()) return {};
  // One user more than can be named is asked for, so that eleven found show the list of ten to be
  // incomplete.
  const QList<int> users = usersInGroup(site.database, site.system(), panels, kind, group, kNamed + 1);
  if (users.isEmpty()) return {};
  return QString("These users have %1 %2 of Drovanteer %3 already, and get what it allows now: %4")
      .arg(groupKind(kind).name, QString::number(group), listed(panels), listedAtMost(kNamed, users));
}
