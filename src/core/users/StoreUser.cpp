/*
 * Saves or deletes one user inside a transaction that is committed as the last step, so a
 * UserRefusal on the way skips the commit. Save works out the rows as they should be, compares
 * them with the stored ones and writes the differences. before_ keeps the user as he was, cards_
 * collects what is wanted for each panel, and panelsWithLosses_ gathers where something was taken
 * from him. After the writing he is queued for download and, unless he is one of many, sent
 * urgently to the panels with losses.
 */
#include "core/users/StoreUser.h"

#include <algorithm>
#include <set>

#include "core/records/Panels.h"
#include "core/records/UserAccess.h"
#include "core/site/TDataModule1.h"
#include "core/users/Cards.h"
#include "core/users/UserDescription.h"
#include "core/users/UserFunctions.h"
#include "core/users/UserGroups.h"
#include "core/users/UserJournal.h"
#include "core/work/defaults/DefaultRecords.h"
#include "core/work/transfers/UserDownloads.h"

namespace {

const char* const kQueueIsFull = "The command queue has no room for this user, so nothing was changed.";

// Null and an empty text count as the same, so clearing a field that was null is no change. Null
// and 0 do differ.
bool isNothingOrEmpty(const QVariant& value) {
  return value.isNull() || (value.typeId() == QMetaType::QString && value.toString().isEmpty());
}

Row differences(const Row& stored, const Row& wanted) {
  Row changed;
  // Fields that `wanted` doesn't name are left out, whatever is stored in them.
  for (const auto& [field, value] : wanted)
    if (const QVariant& old = stored.value(field); value != old && !(isNothingOrEmpty(value) && isNothingOrEmpty(old)))
      changed.append(field, value);
  return changed;
}

// Panels take user 0 for all of them.
void checkNumber(int number) {
  if (number < 1) throw UserRefusal("User numbers begin at 1.");
}

// A shut-out user has none that count.
UserGroups groupsInForce(const Row& user) {
  // run() compares two of these, so whoever is shut out by the save counts as having lost his
  // groups.
  return UserGroups(getsGroups(user, {}, false, QDateTime::currentDateTime()) ? user.bytes("GROUPS") : QByteArray());
}

// A lost card must not open doors for the hour that a transfer may take.
void sendAhead(TDataModule1& site, int user, const std::set<int>& panelsWithLosses) {
  std::vector<Command> commands;
  for (const Row& panel : panels(site.database, site.system(), 0, PanelUse::InUse))
    if (const int number = panel.integer("DROVANTEERNO"); panelsWithLosses.contains(number))
      commands.push_back(urgentDownload(user, number));
  site.queue.AddCommands(commands);
}

class Save {
 public:
  Save(TDataModule1& site, const UserChange& change)
      : site_(site),
        database_(site.database),
        change_(change),
        key_{site.system(), change.number},
        before_(database_.find("USERS", key_).value_or(Row())),
        cards_(change.cards) {}

  void run();

 private:
  Row withKey(Row row) const { return row.set("SYSTEMNO", key_[0]).set("DEVICENO", key_[1]); }
  Row wantedFields() const;
  std::set<int> panelsWithNewGroups(const UserGroups& groups) const;
  void replaceCards();
  void replaceCard(int panel, const Row& old, const Row& next);
  std::optional<Row> cardOn(int panel, const QString& rawCardData) const;
  bool storeCards(const Row& user, std::set<int> panels, bool hasNewPin);
  bool storeCard(const Row& panel, const Row& user, bool hasNewPin);
  Row newCard(const Row& panel) const;
  void checkCard(const Row& panel, const Row& stored, const Row& changed) const;
  bool storeFreeFields();
  bool download() const;

  TDataModule1& site_;
  TMyDatabase& database_;
  const UserChange& change_;
  // Must stay declared before before_, which is read with it during construction. With RECTYPE and
  // the panel behind it, it also leads to a row of USERSCARDS.
  const QVariantList key_;
  const Row before_;  // empty: he is new
  // Starts as the operator's cards; replaceCards() adds other panels. With isOneOfMany it stays
  // equal to change_.cards, which is why download() can go by those.
  std::map<int, Row> cards_;
  std::set<int> panelsWithLosses_;
};

void Save::run() {
  // Fills cards_ before storeCards() reads it.
  if (!before_.isEmpty() && !change_.cards.empty() && !change_.isOneOfMany) replaceCards();
  const Row changed = differences(before_, wantedFields());
  Row user = withKey(before_);
  user.merge(changed);
  // Throws for a missing group before anything is written.
  const std::set<int> panels = panelsWithNewGroups(UserGroups(user.bytes("GROUPS")));
  if (!changed.isEmpty()) database_.upsert("USERS", withKey(changed));
  // wantedFields() has already taken this row over into the new user.
  if (before_.isEmpty()) database_.remove("PASSAGES", key_);
  // He is sent to panels now, so an upload that is under way must not take him for gone, nor for found there.
  if (before_.boolean("TAG")) database_.update("USERS", key_, {{"TAG", {}}});
  // Each result has its own variable, since inside the || below the second call would be left out
  // once the first had changed something.
  const bool hasOtherCards = storeCards(user, panels, changed.has("PINCARDNO"));
  const bool hasOtherFreeFields = storeFreeFields();
  if (!changed.isEmpty() || hasOtherCards || hasOtherFreeFields)
    writeJournal(database_, site_.session, user, changed.has("PICTURE"));
  // The download is queued even when nothing differed, so saving an unchanged user sends him
  // again.
  if (!download()) throw UserRefusal(kQueueIsFull);
  if (change_.isOneOfMany) return;
  panelsWithLosses_.merge(panelsLosingGroups(groupsInForce(before_), groupsInForce(user)));
  sendAhead(site_, change_.number, panelsWithLosses_);
}

// GROUPS is always whole: a user without it is never downloaded.
Row Save::wantedFields() const {
  Row wanted;
  if (before_.isEmpty()) wanted = {{"STATUS", statusText(UserStatus::Active)}, {"LAYOUTCODE", "1"}};
  wanted.merge(change_.fields);
  if (before_.isEmpty()) wanted.merge(database_.find("PASSAGES", key_).value_or(Row()));
  // The user as he will be: when one name is changed, DESCRIPTION needs the stored other one, and
  // the end is judged with the new fields.
  Row user = before_;
  user.merge(wanted);
  wanted.set("GROUPS", UserGroups(user.bytes("GROUPS")).bytes());
  // Who has expired at his end is let in by a later one. Before it, an operator has made him Expired.
  const bool hasLaterEnd = hasEnded(before_, UserStatus::Expired) && !hasEnded(user, UserStatus::Expired);
  // A status that the change names itself wins over this.
  if (hasLaterEnd && !change_.fields.has("STATUS")) wanted.set("STATUS", statusText(UserStatus::Active));
  if (wanted.has("FIRST_NAME") || wanted.has("LAST_NAME"))
    wanted.set("DESCRIPTION", BuildUserDescription(user.text("LAST_NAME"), user.text("FIRST_NAME")));
  return wanted;
}

std::set<int> Save::panelsWithNewGroups(const UserGroups& groups) const {
  const UserGroups before(before_.bytes("GROUPS"));
  std::set<int> panels;
  if (groups == before) return panels;
  for (int panel = 1; panel <= UserGroups::kPanels; ++panel)
    for (const GroupKind kind : kGroupKinds) {
      const int group = groups.at(panel, kind);
      // Door group 4 changed to 7 needs a row 7 for that panel; 4 to 4 and 4 to 0 need none. What
      // is taken away is dealt with in panelsLosingGroups().
      if (group == 0 || group == before.at(panel, kind)) continue;
      if (!database_.exists(groupKind(kind).table, {key_[0], panel, group}))
        throw UserRefusal(QString("Drovanteer %1 has no %2 %3.").arg(panel).arg(groupKind(kind).name).arg(group), panel,
                          groupKind(kind).table);
      panels.insert(panel);
    }
  return panels;
}

// Another card takes the place of the one before on every panel that had it, or the old one would go on opening there.
// Whoever was Lost himself has lost all that he had.
void Save::replaceCards() {
  std::map<int, Row> others;
  for (Row& card : database_.rows("USERSCARDS", key_ + QVariantList{kActiveCard}))
    others[card.integer("DROVANTEERNO")] = std::move(card);
  std::vector<std::pair<Row, Row>> replaced;  // with the next
  for (const auto& [panel, typed] : change_.cards) {
    // A change of STATUS alone leaves the panel among the others, where the next card can still
    // reach it.
    if (!typed.has("RAWCARDDATA")) continue;
    const Row old = std::exchange(others[panel], {});
    const auto numbers = numbersOf(typed);  // the same ones only correct the format
    const bool isAnother = rawDataOf(typed) != rawDataOf(old) && (!numbers || numbers != numbersOf(old));
    // A card typed empty is taken away on its own panel and replaces nothing elsewhere.
    if (isAnother && !rawDataOf(typed).isEmpty()) replaced.emplace_back(old, typed);
  }
  // For a Lost user the card is compared with itself, so it needn't resemble the one replaced. A
  // panel that already holds the next card counts too and can become Active again.
  const bool wasLost = statusOf(before_) == UserStatus::Lost;
  for (const auto& [panel, card] : others)
    for (const auto& [old, next] : replaced)
      if (isSameCard(card, wasLost ? card : old) || isSameCard(card, next)) replaceCard(panel, card, next);
}

// Where the panel can't take the next one, the old one is lost. Whoever is shut out there for another reason stays so.
void Save::replaceCard(int panel, const Row& old, const Row& next) {
  const auto card = cardOn(panel, rawDataOf(next));
  // Makes the entry if there is none, so storeCards() will visit the panel.
  Row& wanted = cards_[panel];
  const auto status = CardStatus((wanted.has("STATUS") ? wanted : old).integer("STATUS"));
  if (card) wanted.merge(*card);
  if (status == CardStatus::Active || status == CardStatus::Lost)
    wanted.set("STATUS", int(card || isSameCard(old, next) ? CardStatus::Active : CardStatus::Lost));
}

// Nothing where the panel has no module or another card format, or it is somebody else's there.
std::optional<Row> Save::cardOn(int panel, const QString& raw) const try {
  const Row record = database_.find("DROVA", {key_[0], panel}).value_or(Row());
  const bool isFree = FindUserByRawCardData(database_, site_.system(), raw, change_.number, panel) == kNobody;
  return record.boolean("KVZINSTALLED") && isFree ? std::optional(cardOfRawData(record, raw)) : std::nullopt;
} catch (const UserRefusal&) {
  return std::nullopt;
}

bool Save::storeCards(const Row& user, std::set<int> panels, bool hasNewPin) {
  // The panels visited are those with a new group, those with a wanted card and, for a new PIN,
  // those where he already has a row.
  for (const auto& [panel, fields] : cards_) panels.insert(panel);
  if (hasNewPin)
    for (const Row& card : database_.rows("USERSCARDS", key_ + QVariantList{kActiveCard}))
      panels.insert(card.integer("DROVANTEERNO"));
  bool isChanged = false;
  // The |= calls storeCard() for each panel, also after one has changed. A panel that no longer
  // exists is passed over.
  for (const int number : panels)
    if (const auto panel = database_.find("DROVA", {key_[0], number})) isChanged |= storeCard(*panel, user, hasNewPin);
  return isChanged;
}

bool Save::storeCard(const Row& panel, const Row& user, bool hasNewPin) {
  const int number = panel.integer("DROVANTEERNO");
  const Row stored = database_.find("USERSCARDS", key_ + QVariantList{kActiveCard, number}).value_or(Row());
  Row wanted = stored.isEmpty() ? newCard(panel) : Row();
  if (const auto typed = cards_.find(number); typed != cards_.end()) wanted.merge(typed->second);
  // An upload leaves a row without a PIN for every panel where the user had nothing yet.
  const bool hadNothing = stored.text("PINCARDNO").isEmpty() && rawDataOf(stored).isEmpty() &&
                          !UserGroups(before_.bytes("GROUPS")).hasAnyOn(number);
  // Otherwise the row keeps its PIN, so a change of card or group alone doesn't touch it.
  if (hasNewPin || hadNothing || stored.isEmpty()) wanted.set("PINCARDNO", user.value("PINCARDNO"));

  Row changed = differences(stored, wanted);
  if (changed.isEmpty()) return false;
  checkCard(panel, stored, changed);
  // Only what was there can be lost: a first PIN or first raw data is no loss, another or an empty
  // one in its place is.
  if ((changed.has("RAWCARDDATA") && !rawDataOf(stored).isEmpty()) ||
      (changed.has("PINCARDNO") && !stored.text("PINCARDNO").isEmpty()) ||
      (changed.has("STATUS") && CardStatus(stored.integer("STATUS")) == CardStatus::Active))
    panelsWithLosses_.insert(number);
  // Set after the comparison, or the time alone would make each save a change.
  if (changed.has("STATUS")) changed.set("STATUSCHANGE", QDateTime::currentDateTime());
  database_.upsert("USERSCARDS", withKey(changed).set("RECTYPE", kActiveCard).set("DROVANTEERNO", number));
  return true;
}

// Without a memory module the card is the user's number, under the panel's site code.
Row Save::newCard(const Row& panel) const {
  // Has no raw data. On a panel with a module the row stands without a card until one is typed or
  // built.
  Row card{{"CARDID", NextCardId(database_)}, {"STATUS", int(CardStatus::Active)}};
  if (!panel.boolean("KVZINSTALLED"))
    card.set("SITECODE", GetPanelSiteCode(database_, site_.system(), panel.integer("DROVANTEERNO")))
        .set("CARDNO", QString::number(change_.number));
  return card;
}

// Whose the PIN is stays untold, or it would open doors in his name.
void Save::checkCard(const Row& panel, const Row& stored, const Row& changed) const {
  const int number = panel.integer("DROVANTEERNO");
  // Fields that didn't change read as empty here, and an empty PIN is taken by nobody.
  if (isPinTaken(database_, panel, changed.text("PINCARDNO"), change_.number))
    throw UserRefusal(QString("This PIN can't be used on Drovanteer %1. Choose another one.").arg(number), number,
                      "PINCARDNO");

  // FindUserByRawCardData() passes over ReAssigned cards, so somebody else may have got this one
  // meanwhile. When the status changes, the stored raw data has to be asked about too.
  const bool isTakenBack = changed.has("STATUS") && CardStatus(stored.integer("STATUS")) == CardStatus::ReAssigned;
  const QString raw = rawDataOf(isTakenBack && !changed.has("RAWCARDDATA") ? stored : changed);
  const int other =
      raw.isEmpty() ? kNobody : FindUserByRawCardData(database_, site_.system(), raw, change_.number, number);
  if (other == kNobody) return;
  throw UserRefusal(ownerOfCard(database_, site_.system(), other, number) + '.', number,
                    takesNumbers(panel) ? "CARDNO" : "RAWCARDDATA");
}

bool Save::storeFreeFields() {
  if (change_.freeFields.isEmpty()) return false;
  const Row changed = differences(database_.find("USRDEINF", key_).value_or(Row()), change_.freeFields);
  if (!changed.isEmpty()) database_.upsert("USRDEINF", withKey(changed));
  return !changed.isEmpty();
}

bool Save::download() const {
  const auto to = [&](int panel) { return DownloadUsers(site_, panel, change_.number, change_.number); };
  const bool areOnlyCards = change_.fields.isEmpty() && !change_.cards.empty();
  if (!change_.isOneOfMany || !areOnlyCards) return to(0);
  // Stops at the first panel whose download can't be queued; run() then throws.
  return std::ranges::all_of(change_.cards, [&](const auto& card) { return to(card.first); });
}

}  // namespace

void storeUser(TDataModule1& site, const UserChange& change) {
  checkNumber(change.number);
  Transaction transaction(site.database);
  Save(site, change).run();
  transaction.commit();
}

void deleteUser(TDataModule1& site, int number) {
  checkNumber(number);
  const QVariantList key{site.system(), number};
  Transaction transaction(site.database);
  // Read before the removal, since the journal and the groups below need it. A number that has no
  // user is still deleted on the panels.
  auto user = site.database.find("USERS", key);
  if (user) writeJournal(site.database, site.session, user->set("STATUS", statusText(UserStatus::Void)), false);
  // For USERSCARDS this is the front part of the key, which goes on with RECTYPE and panel.
  for (const char* table : {"USERS", "USERSCARDS", "USRDEINF"}) site.database.remove(table, key);
  removeTimedCommands(site, number);
  std::vector<Command> commands;
  for (const Row& panel : panels(site.database, site.system(), 0, PanelUse::InUse))
    commands.push_back({.request = RequestType::Delete,
                        .record = RecordType::User,
                        .panel = panel.integer("DROVANTEERNO"),
                        .first = number,
                        .last = number});
  if (!site.queue.AddCommands(commands)) throw UserRefusal(kQueueIsFull);
  sendAhead(site, number, panelsLosingGroups(UserGroups(user.value_or(Row()).bytes("GROUPS")), UserGroups()));
  transaction.commit();
}
