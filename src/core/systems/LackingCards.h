#pragma once

#include <deque>

#include "core/records/UnfinishedPlaces.h"
#include "core/users/UserFunctions.h"
#include "database/longwork/PreparedSteps.h"

// Gives every user of the system a card on every panel of a new place. Most have come with theirs, so those who lack
// one are looked for ahead, without the write lock.
class LackingCards {
 public:
  // A new panel is known by its own row, which isn't stored yet.
  LackingCards(TMyDatabase& database, const Place& place, const Row& ownRow)
      : database_(database), place_(place), ownRow_(ownRow) {}

  void lookAhead();
  AfterPiece buildSome();

 private:
  struct Users {
    int panel;
    int first, last;
  };

  std::optional<int> nextUser() const;

  TMyDatabase& database_;
  const Place place_;
  const Row ownRow_;
  std::map<int, PanelWithCards> panels_;
  int lookedTo_ = 0;  // user
  bool isAllSeen_ = false;
  std::deque<Users> lacking_;
};
