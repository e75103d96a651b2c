#pragma once

#include <functional>
#include <map>

#include "core/archives/EventWalk.h"

// Which events name which user, from one walk over the log. Only their numbers are kept, since there may be millions.
class UserEvents {
 public:
  // The selection's condition must keep to the kinds of events that hold a user's number; its fields are those that
  // read() gives.
  UserEvents(TMyDatabase& database, const EventSelection& selection, int firstUser, int lastUser,
             std::function<void()> stopIfCancelled);

  QList<int> users() const;  // who have events, by number
  // Oldest first. An event that was purged meanwhile is passed over.
  void read(int user, const std::function<void(Row)>& each) const;

 private:
  TMyDatabase& database_;
  const EventSelection selection_;
  const std::function<void()> stopIfCancelled_;
  std::map<int, std::vector<int>> numbers_;
};
