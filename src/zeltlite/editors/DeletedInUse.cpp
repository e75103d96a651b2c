#include "zeltlite/editors/DeletedInUse.h"

#include "base/Texts.h"
#include "core/site/TDataModule1.h"

void confirmDeleteInUse(EditorWindow& editor, int panel, const std::vector<Followers>& followers) {
  constexpr int kNamed = 10;
  QString question;
  for (const Followers& kind : followers) {
    QList<int> numbers;
    for (const Row& record : editor.database().rows(kind.table, {editor.site().system(), panel}))
      if (const int number = record.integer("DEVICENO"); kind.follow(record) && !numbers.contains(number))
        numbers += number;
    if (!numbers.isEmpty()) question += kind.name + ' ' + listedAtMost(kNamed, numbers) + '\n';
  }
  if (!question.isEmpty()) question = QString("Drovanteer %1 still uses it for:\n").arg(panel) + question + "\n";
  if (!editor.confirm(question + "Confirm Delete", Buttons::NoByDefault)) throw Stopped();
}
