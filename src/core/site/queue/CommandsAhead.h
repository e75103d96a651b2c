#pragma once

#include <QHash>
#include <QSet>
#include <optional>

#include "core/site/queue/CommandQueue.h"

// The data of a user's download that goes ahead of the transfers, among the status requests. It sends the user as he is
// then, or deletes him if he is gone. It is only ever a second command: the first keeps its place in the queue, so the
// panel ends up as it would have without.
inline const QString kAhead = "Ahead";

inline bool goesAhead(const Command& command) {
  return command.record == RecordType::User && command.data == kAhead;
}

// Ids for such commands. Those for a panel that is away wait for it, so the gaps between them are used again.
class IdsAhead {
 public:
  IdsAhead(TMyDatabase& database, int system, int first, int last);

  std::optional<int> take(int panel);  // the lowest free one behind the panel's others

 private:
  int firstFree_;
  const int last_;
  QSet<int> taken_;
  QHash<int, int> lastOfPanel_;
};
