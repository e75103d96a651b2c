/*
 * Gathers what is written in a turn into one transaction, which the first join opens, and holds
 * the sequels back until it is committed or refused.
 */
#include "panel/engine/SharedCommit.h"

TMyDatabase& SharedCommit::join() {
  if (isInTurn_ && !database_.InTransaction()) transaction_ = std::make_unique<Transaction>(database_);
  return database_;
}

void SharedCommit::afterwards(std::function<void()> stored, Undo undone) {
  if (isInTurn_)
    sequels_.push_back({std::move(stored), std::move(undone)});
  else if (stored)
    stored();
}

// Those who hear of the commit may fail too, but that undoes nothing.
std::optional<DatabaseError> SharedCommit::commit() {
  std::optional<DatabaseError> refusal;
  attempt_([&] {
    const auto transaction = std::move(transaction_);
    try {
      transaction->commit();
    } catch (const DatabaseError& error) {
      // Only an error that leaves the transaction open counts as a refusal; after any other the
      // data is stored, and the sequels go on as stored.
      if (database_.InTransaction()) refusal = error;
      throw;
    }
  });
  return refusal;
}

void SharedCommit::endTurn() {
  isInTurn_ = false;
  // Taken out first, so that a sequel may end the turn again without running any twice.
  const std::vector<Sequel> sequels = std::exchange(sequels_, {});
  const auto refusal = transaction_ ? commit() : std::nullopt;
  for (const Sequel& sequel : sequels)
    attempt_([&] {
      if (refusal && sequel.undone) sequel.undone(*refusal);
      if (!refusal && sequel.stored) sequel.stored();
    });
}
