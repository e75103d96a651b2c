/*
 * Rebuilds the raw data of active cards, at most one user per call. The constructor keeps the
 * panels to look at; updateNextUser() takes the next number above user_, sends his cards through
 * rebuilt() and has storeUser() save those whose raw data came out different.
 */
#include "core/users/RawCardUpdate.h"

#include "core/records/Panels.h"
#include "core/records/UserAccess.h"
#include "core/site/TDataModule1.h"
#include "core/users/Cards.h"
#include "core/users/StoreUser.h"
#include "core/users/UserFunctions.h"
#include "database/TFlushTable.h"

namespace {

TFlushTable userNumbers(TDataModule1& site, int first) {
  TFlushTable users(site.database, "USERS");
  users.setFields({"DEVICENO"});
  users.setRange({site.system()}, first, INT_MAX);
  return users;
}

}  // namespace

RawCardUpdate::RawCardUpdate(TDataModule1& site, int panel) : site_(site) {
  for (const Row& row : panels(site.database, site.system(), panel))
    if (row.boolean("KVZINSTALLED")) panels_[row.integer("DROVANTEERNO")] = row;
  if (TFlushTable users = userNumbers(site, 1); users.last()) lastUser_ = users.row().integer("DEVICENO");
}

bool RawCardUpdate::updateNextUser() {
  // user_ stays as it is here, so the next call tries the same user again.
  if (site_.queue.makeRoom()) return true;
  TFlushTable users = userNumbers(site_, user_ + 1);
  if (!users.first()) return false;
  if (!site_.queue.hasRoomForMany(RecordType::User))
    throw UserRefusal("Too many commands are waiting. Update the rest when there are fewer.");
  UserChange change{.number = users.row().integer("DEVICENO"), .isOneOfMany = true};
  int left = 0;
  for (const Row& card : site_.database.rows("USERSCARDS", {site_.system(), change.number, kActiveCard})) {
    const int panel = card.integer("DROVANTEERNO");
    // A row with neither raw data nor numbers holds no card, so it doesn't count as left either.
    if (!panels_.contains(panel) || (rawDataOf(card).isEmpty() && !numbersOf(card))) continue;
    const auto anew = rebuilt(card);
    if (!anew)
      ++left;
    else if (rawDataOf(*anew) != rawDataOf(card))
      change.cards[panel] = *anew;
  }
  if (!change.cards.empty()) storeUser(site_, change);
  // The place and the counts move on after the save, so a refusal thrown by storeUser() leaves
  // them at the user before.
  user_ = change.number;
  changed_ += int(change.cards.size());
  left_ += left;
  return true;
}

std::optional<Row> RawCardUpdate::rebuilt(const Row& card) const try {
  const int panel = card.integer("DROVANTEERNO");
  if (!numbersOf(card)) return std::nullopt;
  const Row anew = cardOfNumbers(panels_.at(panel), card.text("SITECODE"), card.text("CARDNO"));
  // His own number is passed along so that his present card isn't taken for another's.
  const int other =
      FindUserByRawCardData(site_.database, site_.system(), rawDataOf(anew), card.integer("DEVICENO"), panel);
  return other == kNobody ? std::optional(anew) : std::nullopt;
} catch (const UserRefusal&) {
  return std::nullopt;
}
