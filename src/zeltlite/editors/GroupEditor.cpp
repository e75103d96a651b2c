#include "zeltlite/editors/GroupEditor.h"

#include "base/Texts.h"
#include "core/users/UserGroups.h"

QStringList GroupEditor::doubts(const std::set<int>& panels) {
  return TZeltForm::doubts(panels) << doubtAboutUsers(panels);
}

// On panels that have the group already its users stay as they are.
QString GroupEditor::doubtAboutUsers(std::set<int> panels) const {
  constexpr int kNamed = 10;
  const int group = recordNumber();
  std::erase_if(panels, [&](int panel) { return database().exists(table(), {system(), panel, group}); });
  if (panels.empty()) return {};
  const GroupKind kind =
      *std::ranges::find_if(kGroupKinds, [this](GroupKind each) { return groupKind(each).table == table(); });
  const QList<int> users = usersInGroup(database(), system(), panels, kind, group, kNamed + 1);
  if (users.isEmpty()) return {};
  return QString("These users have %1 %2 of Drovanteer %3 already, and get what it allows now: %4")
      .arg(groupKind(kind).name, QString::number(group), listed(panels), listedAtMost(kNamed, users));
}
