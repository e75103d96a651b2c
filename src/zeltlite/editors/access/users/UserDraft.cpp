/*
 * Works out what an operator has changed, by comparing the draft as loaded with the draft as
 * shown. Free fields and cards yield just the columns that differ, while groups are laid over
 * those stored now.
 */
#include "zeltlite/editors/access/users/UserDraft.h"

namespace {

// Values are compared as text, so null and an empty string count as equal. A column that is
// missing from after isn't reported.
Row differences(const Row& before, const Row& after) {
  Row changed;
  for (const auto& [column, value] : after)
    if (value.toString() != before.text(column)) changed.append(column, value);
  return changed;
}

// Its numbers and its raw data are one card.
Row changeOfCard(const Row& before, const Row& after) {
  // If one of the three card columns differs, all three are set: a new CARDNO alone takes SITECODE
  // and RAWCARDDATA along.
  Row changed = differences(before, after);
  const QStringList card{"SITECODE", "CARDNO", "RAWCARDDATA"};
  if (std::ranges::any_of(card, [&](const QString& column) { return changed.has(column); }))
    for (const QString& column : card) changed.set(column, after.value(column));
  return changed;
}

}  // namespace

UserChange changeOf(const UserDraft& loaded, const UserDraft& shown, UserGroups stored) {
  UserChange change{.freeFields = differences(loaded.freeFields, shown.freeFields)};
  // If 3 was loaded and is still shown, a 5 stored meanwhile stays. If 4 is shown, 4 replaces it.
  for (int panel = 1; panel <= UserGroups::kPanels; ++panel)
    for (const GroupKind kind : kGroupKinds)
      if (const int group = shown.groups.at(panel, kind); group != loaded.groups.at(panel, kind))
        stored.set(panel, kind, group);
  if (shown.groups != loaded.groups) change.fields.set("GROUPS", stored.bytes());
  // Goes by the cards shown, so a panel that is only in loaded gives no change. A card on a new
  // panel is compared with an empty row.
  for (const auto& [panel, card] : shown.cards) {
    const auto before = loaded.cards.find(panel);
    const Row changed = changeOfCard(before == loaded.cards.end() ? Row() : before->second, card);
    if (!changed.isEmpty()) change.cards[panel] = changed;
  }
  return change;
}
