#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "database/TMyDatabase.h"

// Waiting for the disk takes longer than all else that an event or a command needs. So what the ports write in one turn
// of a few milliseconds is one transaction, and whatever relies on the disk follows it: the confirmation of an event,
// the sending of a command, a word to the windows. Outside of a turn nothing is shared, and nothing waits.
class SharedCommit {
 public:
  using Attempt = std::function<void(const std::function<void()>& work)>;
  using Undo = std::function<void(const DatabaseError& error)>;

  explicit SharedCommit(
      TMyDatabase& database, Attempt attempt = [](const auto& work) { work(); })
      : database_(database), attempt_(std::move(attempt)) {}

  void beginTurn() { isInTurn_ = true; }
  void endTurn();  // may come early, and again

  TMyDatabase& join();  // for a Transaction. A turn in which nobody writes takes no lock

  // One of both is done at the end of the turn; either may be empty.
  void afterwards(std::function<void()> stored, Undo undone = {});

 private:
  struct Sequel {
    std::function<void()> stored;
    Undo undone;
  };

  std::optional<DatabaseError> commit();

  TMyDatabase& database_;
  const Attempt attempt_;  // so that one sequel's failure doesn't stop the others
  bool isInTurn_ = false;
  std::unique_ptr<Transaction> transaction_;
  std::vector<Sequel> sequels_;
};
