#include "zeltlite/editors/access/UsersOfGroup.h"

#include "base/Texts.h"
#include "core/site/TDataModule1.h"
#include "windows/editor/EditorWindow.h"

void confirmUsersOfNewGroups(EditorWindow& editor, GroupKind kind, const std::vector<QVariantList>& keys) {
  constexpr int kNamed = 10;
  std::set<int> panels;
  for (const QVariantList& key : keys)
    if (!editor.database().exists(groupKind(kind).table, key)) panels.insert(key[1].toInt());
  if (panels.empty()) return;
  const int group = keys.front().back().toInt();
  const QList<int> users = usersInGroup(editor.database(), editor.site().system(), panels, kind, group, kNamed + 1);
  if (users.isEmpty()) return;
  const QString question =
      QString("These users have %1 %2 of Drovanteer %3 already, and get what it allows now: %4\nSave it all the same?")
          .arg(groupKind(kind).name, QString::number(group), listed(panels), listedAtMost(kNamed, users));
  if (!editor.confirm(question, Buttons::NoByDefault)) throw Stopped();
}
