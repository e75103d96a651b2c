/*
 * Finds users without a card ahead of time and builds their cards in small pieces. lookAhead only
 * reads, and queues ranges of users in lacking_; buildSome writes one range per call and asks for
 * more preparing once the queue is empty but users remain.
 */
#include "core/systems/LackingCards.h"

#include "core/records/Panels.h"
#include "database/TMyDatabase.h"

namespace {

constexpr int kLookingAhead = 200;  // milliseconds at most
constexpr size_t kPiecesAhead = 200;
constexpr int kUsersOfLook = 50;
constexpr int kFilledInAtOnce = 10;

}  // namespace

std::optional<int> LackingCards::nextUser() const {
  const QString sql = R"(SELECT "DEVICENO" FROM "USERS" WHERE "SYSTEMNO" = ? AND "DEVICENO" > ?
                         ORDER BY "SYSTEMNO", "DEVICENO")";
  const Rows found = database_.select("USERS", database_.limited(sql, 1), {place_.system, lookedTo_});
  return found.empty() ? std::nullopt : std::optional(found.front().integer("DEVICENO"));
}

void LackingCards::lookAhead() {
  if (panels_.empty())
    panels_ = panelsWithCards(database_, place_.isPanel() ? Rows{ownRow_} : panels(database_, place_.system));
  for (const QDeadlineTimer end(kLookingAhead); !isAllSeen_ && lacking_.size() < kPiecesAhead && !end.hasExpired();) {
    const std::optional<int> first = panels_.empty() ? std::nullopt : nextUser();
    isAllSeen_ = !first;
    if (isAllSeen_) return;
    // Both ends count, so a first user 120 gives 120 to 170, and nextUser goes on above 170. Gaps
    // in the numbering are jumped over. The min keeps the sum from overflowing.
    lookedTo_ = std::min(*first, INT_MAX - kUsersOfLook) + kUsersOfLook;
    // With 23 users lacking a card on a panel, the pieces hold 10, 10 and 3.
    for (const auto& [panel, users] : usersLackingCards(database_, panels_, *first, lookedTo_))
      for (qsizetype i = 0; i < users.size(); i += kFilledInAtOnce)
        lacking_.push_back({panel, users[i], users.mid(i, kFilledInAtOnce).last()});
  }
}

AfterPiece LackingCards::buildSome() {
  if (lacking_.empty()) return isAllSeen_ ? AfterPiece::Done : AfterPiece::NeedsPreparing;
  const auto [panel, first, last] = lacking_.front();
  BuildUserCards(database_, panels_.at(panel).record, first, last);
  lacking_.pop_front();
  return AfterPiece::More;
}
