#include "zeltlite/editors/access/UsersOfGroup.h"

#include "base/Texts.h"
#include "core/site/TDataModule1.h"

QString doubtAboutUsers(TDataModule1& site, GroupKind kind, const std::vector<QVariantList>& keys) {
  constexpr int kNamed = 10;
  std::set<int> panels;
  for (const QVariantList& key : keys)
    if (!site.database.exists(groupKind(kind).table, key)) panels.insert(key[1].toInt());
  if (panels.empty()) return {};
  const int group = keys.front().back().toInt();
  const QList<int> users = usersInGroup(site.database, site.system(), panels, kind, group, kNamed + 1);
  if (users.isEmpty()) return {};
  return QString("These users have %1 %2 of Drovanteer %3 already, and get what it allows now: %4")
      .arg(groupKind(kind).name, QString::number(group), listed(panels), listedAtMost(kNamed, users));
}
