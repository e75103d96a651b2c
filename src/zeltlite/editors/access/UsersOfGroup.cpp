#include "zeltlite/editors/access/UsersOfGroup.h"

#include "base/Texts.h"
#include "core/site/TDataModule1.h"
#include "windows/editor/EditorWindow.h"

void confirmUsersOfNewGroup(EditorWindow& editor, int panel, GroupKind kind, int group) {
  constexpr int kNamed = 10;
  const QList<int> users = usersInGroup(editor.database(), editor.site().system(), panel, kind, group, kNamed + 1);
  if (users.isEmpty()) return;
  const QString question =
      QString("These users have %1 %2 of Drovanteer %3 already, and get what it allows now: %4\nSave it all the same?")
          .arg(groupKind(kind).name, QString::number(group), QString::number(panel), listedAtMost(kNamed, users));
  if (!editor.confirm(question, Buttons::NoByDefault)) throw Stopped();
}
