#include "zeltlite/editors/access/UsersOfGroup.h"

#include "core/site/TDataModule1.h"
#include "windows/editor/EditorWindow.h"

void confirmUsersOfNewGroup(EditorWindow& editor, int panel, GroupKind kind, int group) {
  constexpr int kNamed = 10;
  QStringList users;
  for (const int user : usersInGroup(editor.database(), editor.site().system(), panel, kind, group, kNamed + 1))
    users += QString::number(user);
  if (users.isEmpty()) return;
  if (users.size() > kNamed) users.last() = "...";
  const QString question =
      QString("These users have %1 %2 of Drovanteer %3 already, and get what it allows now: %4\nSave it all the same?")
          .arg(groupKind(kind).name, QString::number(group), QString::number(panel), users.join(", "));
  if (!editor.confirm(question, Buttons::NoByDefault)) throw Stopped();
}
