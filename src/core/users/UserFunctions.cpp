/*
 * Finds out who holds a card or a PIN on a panel, and makes, completes or retires rows of
 * USERSCARDS. What a row lacks is worked out by completed(), which builds raw data for a panel
 * with KVZINSTALLED and a plain user number for the others. BuildUserCards() stores its result,
 * usersLackingCards() merely compares with it, and AddMissingUserCards() applies it to new rows.
 * RECTYPE tells a row in force, kActiveCard, from one of a removed panel.
 */
#include "core/users/UserFunctions.h"

#include <algorithm>

#include "core/records/UnfinishedPlaces.h"
#include "core/records/UserAccess.h"
#include "core/records/UserRefusal.h"
#include "core/users/Cards.h"
#include "core/users/UserGroups.h"
#include "database/TMyDatabase.h"
#include "machine/secrets/layoututil.h"

namespace {

constexpr int kCardOfRemovedPanel = 1;  // RECTYPE

bool hasSiteCode(const Row& card) {
  // Empty text, "0" and what is no number all give 0 and count as no site code.
  return card.text("SITECODE").toUInt() != 0;
}

// A stored row without numbers: he has no card there, and it may have been taken away from him.
bool isWithoutCard(const Row& card) {
  // The rows of newCard() have no CARDNO field at all, so they go on to be built.
  return card.has("CARDNO") && !numbersOf(card);
}

// A card that the format can't hold, or that is another's, isn't made.
void buildRawCard(TMyDatabase& database, const Row& panel, const QString& siteCode, Row& card) {
  // A row that already holds a site code or raw data is left alone, so a card that was typed isn't
  // overwritten.
  if (hasSiteCode(card) || !rawDataOf(card).isEmpty() || isWithoutCard(card)) return;
  const int user = card.integer("DEVICENO");
  try {
    // The card number is the user's number: user 123 gets card 123 under the panel's site code.
    const Row built = cardOfNumbers(panel, siteCode, QString::number(user));
    if (FindUserByRawCardData(database, panel.integer("SYSTEMNO"), rawDataOf(built), user,
                              panel.integer("DROVANTEERNO")) == kNobody)
      card.merge(built);
  } catch (const UserRefusal&) {
  }
}

void buildPlainCard(const QString& siteCode, Row& card) {
  const int user = card.integer("DEVICENO");
  // A site code of the card's own is kept, but CARDNO is set to the user's number in any case.
  if (!hasSiteCode(card)) card.set("SITECODE", siteCode);
  card.set("CARDNO", QString::number(user));
  // Above kLastUserWithPin the user's own PIN doesn't reach such a panel, so a number made from
  // his user number takes its place.
  if (user > kLastUserWithPin && card.text("PINCARDNO").isEmpty())
    card.set("PINCARDNO", EncodeOperatorPassword(PinCardNumber(user)));
}

// Takes the row by value, so callers can compare the result with the row they passed in.
Row completed(TMyDatabase& database, const Row& panel, const QString& siteCode, Row card) {
  panel.boolean("KVZINSTALLED") ? buildRawCard(database, panel, siteCode, card) : buildPlainCard(siteCode, card);
  return card;
}

// A row for each user who has a card or a group on the panel; without RECTYPE when he has no card.
Rows cardsOfUsers(TMyDatabase& database, const Row& panel, int first, int last) {
  // The conditions on the card stand in the join: in WHERE they would drop the users who have a
  // group but no card.
  const QString ofUsers = R"(SELECT "U"."DEVICENO", "C"."RECTYPE", "C"."SITECODE", "C"."CARDNO", "C"."RAWCARDDATA",
                             "C"."PINCARDNO" FROM "USERS" "U" LEFT JOIN "USERSCARDS" "C"
                             ON "C"."SYSTEMNO" = "U"."SYSTEMNO" AND "C"."DEVICENO" = "U"."DEVICENO"
                             AND "C"."RECTYPE" = ? AND "C"."DROVANTEERNO" = ?
                             WHERE "U"."SYSTEMNO" = ? AND "U"."DEVICENO" BETWEEN ? AND ?
                             AND ("C"."RECTYPE" IS NOT NULL OR %1) ORDER BY "U"."SYSTEMNO", "U"."DEVICENO")";
  const int number = panel.integer("DROVANTEERNO");
  return database.select("USERSCARDS", ofUsers.arg(hasGroupsOn(database, number)),
                         {kActiveCard, number, panel.value("SYSTEMNO"), first, last});
}

// Two users may have the same PIN on different panels. On this one it stays with him who has it.
Row newCard(TMyDatabase& database, const Row& panel, const Row& user, int cardId) {
  const bool isTaken = isPinTaken(database, panel, user.text("PINCARDNO"), user.integer("DEVICENO"));
  return {{"DEVICENO", user.value("DEVICENO")},
          {"PINCARDNO", isTaken ? QVariant() : user.value("PINCARDNO")},
          {"RECTYPE", kActiveCard},
          {"CARDID", cardId},
          {"STATUS", int(CardStatus::Active)}};
}

// Calls `work` for each of these panels where one of the users first to last has a card or a group; nullptr: no card.
void forEachPlace(TMyDatabase& database, const std::map<int, PanelWithCards>& panels, int first, int last,
                  const std::function<void(const Row& user, const PanelWithCards& panel, const Row* card)>& work) {
  // `panels` must not be empty, and all must belong to one system, which is taken from the first.
  const int lowest = panels.begin()->first, highest = panels.rbegin()->first;
  const int system = panels.begin()->second.record.integer("SYSTEMNO");
  std::map<int, std::map<int, Row>> cards;  // by user and panel
  // With the plus SQLite goes by the users. By the panels it would read all cards of the system.
  for (Row& card : database.select("USERSCARDS", R"(SELECT "DEVICENO", "DROVANTEERNO", "RECTYPE", "SITECODE", "CARDNO",
                                                    "RAWCARDDATA", "PINCARDNO" FROM "USERSCARDS" WHERE "SYSTEMNO" = ?
                                                    AND "DEVICENO" BETWEEN ? AND ? AND "RECTYPE" = ?
                                                    AND +"DROVANTEERNO" BETWEEN ? AND ?)",
                                   {system, first, last, kActiveCard, lowest, highest})) {
    const int panel = card.integer("DROVANTEERNO");
    cards[card.integer("DEVICENO")][panel] = std::move(card);
  }
  for (const Row& user : database.select("USERS", R"(SELECT "DEVICENO", "PINCARDNO", "GROUPS" FROM "USERS"
                                                     WHERE "SYSTEMNO" = ? AND "DEVICENO" BETWEEN ? AND ?
                                                     ORDER BY "SYSTEMNO", "DEVICENO")",
                                         {system, first, last})) {
    const UserGroups groups(user.bytes("GROUPS"));
    const std::map<int, Row>& stored = cards[user.integer("DEVICENO")];
    // Goes by the asked panels, so cards read from others between lowest and highest are not used.
    for (const auto& [number, panel] : panels) {
      const auto card = stored.find(number);
      if (card != stored.end() || groups.hasAnyOn(number))
        work(user, panel, card == stored.end() ? nullptr : &card->second);
    }
  }
}

Row numberAndPinOf(TMyDatabase& database, int system, int user) {
  const QString question = R"(SELECT "DEVICENO", "PINCARDNO" FROM "USERS" WHERE "SYSTEMNO" = ? AND "DEVICENO" = ?)";
  // The user must exist, as front() needs a row; BuildUserCards() has just got his number from
  // USERS.
  return database.select("USERS", question, {system, user}).front();
}

}  // namespace

int FindUserByRawCardData(TMyDatabase& database, int system, const QString& rawCardData, int user, int panel) {
  int found = kNobody;
  for (const Row& card : database.select("USERSCARDS",
                                         R"(SELECT "DEVICENO", "STATUS" FROM "USERSCARDS" WHERE "SYSTEMNO" = ?
                                            AND "DROVANTEERNO" = ? AND "RAWCARDDATA" = ? AND "RECTYPE" = ?)",
                                         {system, panel, rawCardData, kActiveCard})) {
    const int owner = card.integer("DEVICENO");
    // ReAssigned cards don't count as owned. Of several owners the lowest is given: 12 and then 7
    // give 7.
    if (owner != user && CardStatus(card.integer("STATUS")) != CardStatus::ReAssigned)
      found = found == kNobody ? owner : std::min(found, owner);
  }
  return found;
}

QString ownerOfCard(TMyDatabase& database, int system, int owner, int panel) {
  const QString name = fullNameOf(database.find("USERS", {system, owner}).value_or(Row()));
  return QString("On Drovanteer %1 this card belongs to user %2").arg(panel).arg(owner) +
         (name.isEmpty() ? name : " (" + name + ')');
}

QString otherOwnerOfCard(TMyDatabase& database, int system, const QString& rawCardData, int user) {
  // By the panels: else SQLite would begin with all cards of the system.
  const QString sql = R"(SELECT "C"."DEVICENO", "C"."DROVANTEERNO" FROM "DROVA" "P" CROSS JOIN "USERSCARDS" "C"
                         WHERE "C"."SYSTEMNO" = "P"."SYSTEMNO" AND "C"."DROVANTEERNO" = "P"."DROVANTEERNO"
                         AND "P"."SYSTEMNO" = ? AND "RAWCARDDATA" = ? AND "RECTYPE" = ? AND "STATUS" = ?
                         AND "C"."DEVICENO" <> ?)";
  const Rows others = database.select("USERSCARDS", database.limited(sql, 1),
                                      {system, rawCardData, kActiveCard, int(CardStatus::Active), user});
  return others.empty() ? QString()
                        : ownerOfCard(database, system, others.front().integer("DEVICENO"),
                                      others.front().integer("DROVANTEERNO"));
}

// The index ignores case, which scrambled texts must not: it only finds the candidates.
bool isPinTaken(TMyDatabase& database, const Row& panel, const QString& storedPin, int user) {
  if (storedPin.isEmpty() || !doesPinReach(panel, user)) return false;
  const QString pin = DecodeOperatorPassword(storedPin);
  const auto isAnothers = [&](const Row& card) {
    const int owner = card.integer("DEVICENO");
    // The query doesn't ask for RECTYPE, so rows of removed panels are sorted out here. The
    // decoded texts decide, since the search may also find one that differs in case.
    return owner != user && card.integer("RECTYPE") == kActiveCard && doesPinReach(panel, owner) &&
           DecodeOperatorPassword(card.text("PINCARDNO")) == pin;
  };
  // Decoding and scrambling anew gives the search the present form, even when storedPin has the
  // older one.
  const QString scrambled = EncodeOperatorPassword(pin);
  QStringList forms{scrambled};
  if (scrambled.endsWith(" +sp")) forms += scrambled.chopped(1);  // as earlier versions stored it
  return std::ranges::any_of(forms, [&](const QString& form) {
    return std::ranges::any_of(database.select("USERSCARDS",
                                               R"(SELECT "DEVICENO", "RECTYPE", "PINCARDNO" FROM "USERSCARDS"
                                                  WHERE "SYSTEMNO" = ? AND "DROVANTEERNO" = ? AND "PINCARDNO" = ?)",
                                               {panel.value("SYSTEMNO"), panel.value("DROVANTEERNO"), form}),
                               isAnothers);
  });
}

bool doesPinReach(const Row& panel, int user) {
  return panel.boolean("KVZINSTALLED") || user <= kLastUserWithPin;
}

// Adapts the stored cards once a panel has a module. The newcomers are the users above
// kLastUserWithPin, whose PINs didn't reach it before. `panel` must already have KVZINSTALLED set:
// otherwise isPinTaken() answers false for each of them and no shared PIN is cleared. The users
// returned are left without a PIN.
QList<int> takeCardsIntoModule(TMyDatabase& database, const Row& panel) {
  // The order matters: the first three values serve the site code update too, and 0 and 1 are
  // picked out for the key below.
  const QVariantList newcomers{panel.value("SYSTEMNO"), panel.value("DROVANTEERNO"), kActiveCard, kLastUserWithPin};
  const QString ofNewcomers = R"( WHERE "SYSTEMNO" = ? AND "DROVANTEERNO" = ? AND "RECTYPE" = ? AND "DEVICENO" > ?)";
  const QString ownPins = R"(UPDATE "USERSCARDS" SET "PINCARDNO" =
                             (SELECT "U"."PINCARDNO" FROM "USERS" "U" WHERE "U"."SYSTEMNO" = "USERSCARDS"."SYSTEMNO"
                              AND "U"."DEVICENO" = "USERSCARDS"."DEVICENO"))";
  // Picks the candidates, each with a lower number beside him that has the same PIN; so of two
  // newcomers the lower keeps it. isPinTaken() then decides with its exact comparison.
  const QString isShared = R"( AND "PINCARDNO" <> '' AND EXISTS
                              (SELECT 1 FROM "USERSCARDS" "OTHER" WHERE "OTHER"."SYSTEMNO" = "USERSCARDS"."SYSTEMNO"
                               AND "OTHER"."DROVANTEERNO" = "USERSCARDS"."DROVANTEERNO"
                               AND "OTHER"."PINCARDNO" = "USERSCARDS"."PINCARDNO"
                               AND "OTHER"."DEVICENO" < "USERSCARDS"."DEVICENO") ORDER BY "DEVICENO")";
  Transaction transaction(database);
  if (const QString siteCode = siteCodeOfCards(database, panel); siteCode != "0")
    database.execute("USERSCARDS",
                     R"(UPDATE "USERSCARDS" SET "SITECODE" = ? WHERE "SYSTEMNO" = ? AND "DROVANTEERNO" = ?
                        AND "RECTYPE" = ? AND "CARDNO" <> '' AND ("RAWCARDDATA" IS NULL OR "RAWCARDDATA" = ''))",
                     QVariantList{siteCode} + newcomers.first(3));
  // Puts the users' own PINs in place of those that buildPlainCard() made from their numbers.
  database.execute("USERSCARDS", ownPins + ofNewcomers, newcomers);
  QList<int> without;
  for (const Row& card : database.select(
           "USERSCARDS", R"(SELECT "DEVICENO", "PINCARDNO" FROM "USERSCARDS")" + ofNewcomers + isShared, newcomers)) {
    const int user = card.integer("DEVICENO");
    if (!isPinTaken(database, panel, card.text("PINCARDNO"), user)) continue;
    database.update("USERSCARDS", {newcomers[0], user, kActiveCard, newcomers[1]}, {{"PINCARDNO", QVariant()}});
    without += user;
  }
  transaction.commit();
  return without;
}

// Per user, over rows of each RECTYPE. Gaps aren't filled: 1, 2 and 5 give 6, and no rows give 1.
int GetNextCardId(TMyDatabase& database, int system, int user) {
  int highest = 0;
  for (const Row& card :
       database.select("USERSCARDS", R"(SELECT "CARDID" FROM "USERSCARDS" WHERE "SYSTEMNO" = ? AND "DEVICENO" = ?)",
                       {system, user}))
    highest = std::max(highest, card.integer("CARDID"));
  return highest + 1;
}

QString GetPanelSiteCode(TMyDatabase& database, int system, int panel) {
  const QString code = database.find("SYSOPT", {system, panel}).value_or(Row()).text("SITECODEA");
  // "0" stands for a panel without a row in SYSOPT as well as for an empty code.
  return code.isEmpty() ? "0" : code;
}

QString siteCodeOfCards(TMyDatabase& database, const Row& panel) {
  // The way through a number evens out the writing: "007" becomes "7", and what is no number
  // becomes "0".
  return QString::number(GetPanelSiteCode(database, panel.integer("SYSTEMNO"), panel.integer("DROVANTEERNO")).toUInt());
}

void MarkCardsOfRemovedPanels(TMyDatabase& database, int system, int firstUser, int lastUser) {
  Transaction transaction(database);
  QString ofRemovedPanel = R"("SYSTEMNO" = ? AND "RECTYPE" = ? AND "DEVICENO" BETWEEN ? AND ? AND NOT EXISTS
                              (SELECT 1 FROM "DROVA" WHERE "DROVA"."SYSTEMNO" = "USERSCARDS"."SYSTEMNO"
                               AND "DROVA"."DROVANTEERNO" = "USERSCARDS"."DROVANTEERNO"))";
  // A place that is unfinished but not deleted keeps its cards, even while DROVA has no row for
  // it.
  for (const UnfinishedPlace& unfinished : unfinishedPlaces(database))
    if (unfinished.place.system == system && !unfinished.isDeleted)
      ofRemovedPanel += QString(R"( AND "DROVANTEERNO" <> %1)").arg(unfinished.place.panel);
  // Must come before the update, which gives the newer row the same RECTYPE: two rows for one user
  // and panel would then have the same key.
  database.execute("USERSCARDS", R"(DELETE FROM "USERSCARDS" WHERE )" + ofRemovedPanel + R"( AND EXISTS
                                    (SELECT 1 FROM "USERSCARDS" "NEWER" WHERE "NEWER"."RECTYPE" = ?
                                     AND "NEWER"."SYSTEMNO" = "USERSCARDS"."SYSTEMNO"
                                     AND "NEWER"."DEVICENO" = "USERSCARDS"."DEVICENO"
                                     AND "NEWER"."DROVANTEERNO" = "USERSCARDS"."DROVANTEERNO"))",
                   {system, kCardOfRemovedPanel, firstUser, lastUser, kActiveCard});
  database.execute("USERSCARDS", R"(UPDATE "USERSCARDS" SET "STATUS" = ?, "RECTYPE" = ? WHERE )" + ofRemovedPanel,
                   {int(CardStatus::Void), kCardOfRemovedPanel, system, kActiveCard, firstUser, lastUser});
  transaction.commit();
}

void BuildUserCards(TMyDatabase& database, const Row& panel, int first, int last) {
  const int system = panel.integer("SYSTEMNO");
  const QString siteCode = siteCodeOfCards(database, panel);
  Transaction transaction(database);
  for (const Row& stored : cardsOfUsers(database, panel, first, last)) {
    const int user = stored.integer("DEVICENO");
    // Without RECTYPE the join found no card, so a row is begun from the user's PIN and a new id.
    Row card = stored.isNothing("RECTYPE") ? newCard(database, panel, numberAndPinOf(database, system, user),
                                                     GetNextCardId(database, system, user))
                                           : stored;
    card = completed(database, panel, siteCode, card);
    if (card != stored)
      database.upsert("USERSCARDS", card.set("SYSTEMNO", system).set("DROVANTEERNO", panel.value("DROVANTEERNO")));
  }
  transaction.commit();
}

std::map<int, PanelWithCards> panelsWithCards(TMyDatabase& database, const Rows& panels) {
  std::map<int, PanelWithCards> found;
  // The site code is read once for each panel here, so completing many users' cards needs no
  // further query for it.
  for (const Row& panel : panels) found[panel.integer("DROVANTEERNO")] = {panel, siteCodeOfCards(database, panel)};
  return found;
}

std::map<int, QList<int>> usersLackingCards(TMyDatabase& database, const std::map<int, PanelWithCards>& panels,
                                            int first, int last) {
  std::map<int, QList<int>> lacking;
  forEachPlace(database, panels, first, last, [&](const Row& user, const PanelWithCards& panel, const Row* card) {
    // Does the work of BuildUserCards() without storing it: a place lacks its card when there is
    // no row or completing would change it.
    if (!card || completed(database, panel.record, panel.siteCode, *card) != *card)
      lacking[panel.record.integer("DROVANTEERNO")] += user.integer("DEVICENO");
  });
  return lacking;
}

void AddMissingUserCards(TMyDatabase& database, int system, const std::function<void(int done, int total)>& progress) {
  constexpr int kUsersAtOnce = 50;
  const auto highest = [&](const QString& table, const QString& field) {
    const QString question = R"(SELECT MAX("%1") AS "%1" FROM "%2" WHERE "SYSTEMNO" = ?)";
    return database.select(table, question.arg(field, table), {system}).front().integer(field);
  };
  const std::map<int, PanelWithCards> panels = panelsWithCards(database, database.rows("DROVA", {system}));
  // Without panels the count is 0 and the loop doesn't run, which keeps an empty map from
  // forEachPlace().
  const int users = panels.empty() ? 0 : std::min(highest("USERS", "DEVICENO"), kLastUser);
  // Ids go on from the highest in the system and are counted in memory, so no query is needed for
  // each new row.
  int cardId = highest("USERSCARDS", "CARDID");
  // With 120 users the blocks begin at 1, 51 and 101, and progress gets 0, 50 and 100. Each block
  // has its own transaction, so finished ones stay if a later one fails.
  for (int first = 1; first <= users; first += kUsersAtOnce) {
    progress(first - 1, users);
    Transaction transaction(database);
    forEachPlace(database, panels, first, first + kUsersAtOnce - 1,
                 [&](const Row& user, const PanelWithCards& panel, const Row* card) {
                   // Existing rows aren't touched, even when something is missing in them.
                   if (card) return;
                   Row added = completed(database, panel.record, panel.siteCode,
                                         newCard(database, panel.record, user, ++cardId));
                   added.set("SYSTEMNO", system).set("DROVANTEERNO", panel.record.value("DROVANTEERNO"));
                   database.insert("USERSCARDS", added);
                 });
    transaction.commit();
  }
}

// The steps go through all 16-bit numbers, so one of four digits does come. Four equal digits are too easily guessed.
QString PinCardNumber(int user) {
  // User 5: 5 * 25173 + 13849 = 139714, which as 16 bits is 8642, and that is his number. A value
  // like 39022 for user 1 is over 9999 and goes through the step again. The same user gets the
  // same number each time.
  quint16 value = quint16(user);
  do value = quint16(value * 25'173u + 13'849u);
  while (value > 9999 || value % 1111 == 0);
  // Filled up with zeros, so 57 becomes "0057".
  return QString("%1").arg(value, 4, 10, QChar('0'));
}
