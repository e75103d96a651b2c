/*
 * Creates card records from the users, system by system. For each system the panels are read once
 * with their site codes, then each user is combined with each panel, and the record is updated,
 * left alone or inserted as the operator's choice says. Without a choice, or with a format whose
 * layout isn't known, nothing is written and a status line tells so.
 */
#include "dbupgrader/operations/UserCardData.h"

#include "core/records/UserAccess.h"
#include "core/users/Cards.h"
#include "core/users/UserFunctions.h"
#include "database/TMyDatabase.h"
#include "dbupgrader/run/UpdateContext.h"

namespace {

struct PanelSite {
  int panel = 0;
  quint32 siteCode = 0;  // 0 also for "<undefined>"
};

std::vector<PanelSite> panelsOf(TMyDatabase& database, int system) {
  std::vector<PanelSite> panels;
  for (const Row& row :
       database.select("DROVA", R"(SELECT "DROVANTEERNO" FROM "DROVA" WHERE "SYSTEMNO" = ?)", {system})) {
    const int panel = row.integer("DROVANTEERNO");
    panels.push_back({panel, GetPanelSiteCode(database, system, panel).toUInt()});
  }
  return panels;
}

// Only 27PELAR shows site code and number in fields of their own: site 12 and user 345 give "12"
// and "345". Other formats carry them in RAWCARDDATA alone. Any status but Active disables the
// card.
Row cardFields(const Row& user, quint32 siteCode, const QString& format) {
  const quint32 number = quint32(user.integer("DEVICENO"));
  const bool showsNumbers = format == "27PELAR";
  const bool isActive = UserStatus(user.text("STATUS").toInt()) == UserStatus::Active;
  return {{"STATUS", int(isActive ? CardStatus::Active : CardStatus::Disabled)},
          {"RAWCARDDATA", SetKVZFormat(format, {siteCode, number})},
          {"SITECODE", showsNumbers ? QString::number(siteCode) : kUndefinedNumber},
          {"CARDNO", showsNumbers ? QString::number(number) : kUndefinedNumber},
          {"PINCARDNO", user.value("PINCARDNO")}};
}

void WriteUserCardRecord(TMyDatabase& database, const Row& user, PanelSite site, const CardChoice& choice,
                         int& nextCardId) {
  const QVariantList key{user.value("SYSTEMNO"), user.value("DEVICENO"), kActiveCard, site.panel};
  Row card = cardFields(user, site.siteCode, choice.format);
  // With overwriting, the update itself tells whether the card was there; without it, a card that
  // exists stays untouched. Either way only a missing card goes on to the insert, and only then is
  // a card id used up.
  if (choice.overwrites ? database.update("USERSCARDS", key, card) : database.exists("USERSCARDS", key)) return;
  card.merge({{"SYSTEMNO", key[0]}, {"DEVICENO", key[1]}, {"RECTYPE", key[2]}, {"DROVANTEERNO", key[3]}});
  database.insert("USERSCARDS", card.set("CARDID", nextCardId++));
}

void createCardsOfSystem(const GroupWork& work, int system) {
  const auto panels = panelsOf(work.database, system);
  const Rows users = work.database.select(
      "USERS", R"(SELECT "SYSTEMNO", "DEVICENO", "PINCARDNO", "STATUS" FROM "USERS" WHERE "SYSTEMNO" = ?)", {system});
  for (qint64 done = 0; const Row& user : users) {
    // Asked once per user and then counted on across the panels: if the next id is 7 and three
    // cards are missing, they get 7, 8 and 9.
    int nextCardId = GetNextCardId(work.database, system, user.integer("DEVICENO"));
    for (const PanelSite site : panels)
      WriteUserCardRecord(work.database, user, site, *work.context.cardChoice, nextCardId);
    work.context.showStep(++done, qint64(users.size()));
  }
}

}  // namespace

void CreateUserCardData(const GroupWork& work) {
  work.context.ShowStatus("Creating User Card Data.");
  if (work.table().name != "USERSCARDS") throw UpdateError(work.table().name + " holds no cards.");
  const auto& choice = work.context.cardChoice;
  if (!choice) return work.context.ShowStatus("Skipped: no card data was written.");
  // An empty result for a site code and number of zero is the sign that the format has no known
  // layout. Checked before the first record is touched.
  if (SetKVZFormat(choice->format, {}).isEmpty())
    return work.context.ShowStatus(
        QString("The layout of the card format %1 isn't known: no card data was written.").arg(choice->format));
  for (const Row& row : work.database.select("USERS", R"(SELECT DISTINCT "SYSTEMNO" FROM "USERS")"))
    createCardsOfSystem(work, row.integer("SYSTEMNO"));
}
