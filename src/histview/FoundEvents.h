#pragma once

#include <QStringList>
#include <deque>
#include <map>

#include "database/Row.h"

class TMyDatabase;

// SQL for an event's text as it is shown and searched: whoever has acknowledged an alarm stands before the response.
extern const QString kEventText;

// The result of a query, in the order in which it is shown. It may be millions of events, so only their numbers are
// kept.
class FoundEvents {
 public:
  int count() const { return int(numbers_.size()); }
  void append(int system, const QList<int>& numbers);

  // These fields of the event at a place. Empty when it has been purged meanwhile.
  Row read(TMyDatabase& database, int place, const QStringList& fields) const;

 private:
  std::deque<int> numbers_;
  std::map<int, int> systems_;  // by the place of their first event
};
