#include "core/systems/LackingCards.h"

#include "core/users/UserFunctions.h"
#include "database/TMyDatabase.h"

namespace {

constexpr int kLookingAhead = 200;  // milliseconds at most
constexpr size_t kPiecesAhead = 200;
constexpr int kUsersOfLook = 500;
constexpr int kFilledInAtOnce = 10;

}  // namespace

Row LackingCards::nextPanel() const {
  if (place_.isPanel()) return panel_.isEmpty() ? ownRow_ : Row();
  const QString sql = R"(SELECT * FROM "DROVA" WHERE "SYSTEMNO" = ? AND "DROVANTEERNO" > ?
                         ORDER BY "SYSTEMNO", "DROVANTEERNO")";
  const Rows found =
      database_.select("DROVA", database_.limited(sql, 1), {place_.system, panel_.integer("DROVANTEERNO")});
  return found.empty() ? Row() : found.front();
}

std::optional<int> LackingCards::nextUser() const {
  const QString sql = R"(SELECT "DEVICENO" FROM "USERS" WHERE "SYSTEMNO" = ? AND "DEVICENO" > ?
                         ORDER BY "SYSTEMNO", "DEVICENO")";
  const Rows found = database_.select("USERS", database_.limited(sql, 1), {place_.system, lookedTo_});
  return found.empty() ? std::nullopt : std::optional(found.front().integer("DEVICENO"));
}

void LackingCards::lookAhead() {
  for (const QDeadlineTimer end(kLookingAhead); !isAllSeen_ && lacking_.size() < kPiecesAhead && !end.hasExpired();) {
    const std::optional<int> first = panel_.isEmpty() ? std::nullopt : nextUser();
    if (!first) {
      panel_ = nextPanel();
      lookedTo_ = 0;
      isAllSeen_ = panel_.isEmpty();
      continue;
    }
    lookedTo_ = std::min(*first, INT_MAX - kUsersOfLook) + kUsersOfLook;
    const QList<int> users = usersLackingCards(database_, panel_, *first, lookedTo_);
    for (qsizetype i = 0; i < users.size(); i += kFilledInAtOnce)
      lacking_.push_back({panel_, users[i], users.mid(i, kFilledInAtOnce).last()});
  }
}

AfterPiece LackingCards::buildSome() {
  if (lacking_.empty()) return isAllSeen_ ? AfterPiece::Done : AfterPiece::NeedsPreparing;
  BuildUserCards(database_, lacking_.front().panel, lacking_.front().first, lacking_.front().last);
  lacking_.pop_front();
  return AfterPiece::More;
}
