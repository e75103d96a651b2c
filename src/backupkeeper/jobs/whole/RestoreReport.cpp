/*
 * Compares a site's database before a restore with the restored one, and puts what the restore
 * takes back into sentences. The constructor reads the open alarms and a snapshot of the old
 * database, and text() later reads the same from the restored one and lists the differences. A
 * database that can't be read gives no alarms and no snapshot instead of an error, and text() then
 * falls back on general warnings. The object must therefore be built while the old database is
 * still in its place.
 */
#include "backupkeeper/jobs/whole/RestoreReport.h"

#include "backupkeeper/jobs/JobTexts.h"
#include "core/records/UserAccess.h"
#include "database/DatabaseVersion.h"

namespace {

using SiteState = RestoreReport::SiteState;
using User = RestoreReport::User;

// Of 100 entries all are listed, of 101 the first 100 and then "...". An empty list gives an empty
// text, by which the callers leave out the whole sentence.
QString firstOf(const QStringList& all) {
  constexpr int kMostListed = 100;
  return (all.size() > kMostListed ? all.first(kMostListed) + QStringList("...") : all).join(", ");
}

// The time and the details together are the only mark by which alarmsOnlyIn knows an alarm again.
// Newest come first, so that a cut in firstOf drops the oldest.
QStringList openAlarms(const DatabaseAlias& alias) try {
  if (!checkDatabaseVersion(alias).stored) return {};
  QStringList alarms;
  for (const Row& alarm : TMyDatabase(alias).select(
           "ALARMAC", R"(SELECT "ALARMDATE", "ALARMDETAILS" FROM "ALARMAC" ORDER BY "ALARMDATE" DESC)"))
    alarms += alarm.dateTime("ALARMDATE").toString(kDateAndTime) + ' ' + alarm.text("ALARMDETAILS");
  return alarms;
} catch (const DatabaseError&) {
  return {};  // it may be ruined
}

// The backup lacks those that came after it, and nobody would hear of them again.
QString alarmsOnlyIn(QStringList before, const QStringList& restored) {
  const QSet<QString> listed(restored.begin(), restored.end());
  before.removeIf([&](const QString& alarm) { return listed.contains(alarm); });
  return firstOf(before);
}

// A query that fails gives nothing at all, not the part that was read: a user missing from a
// half-read state would look like a deleted one.
std::optional<SiteState> stateOf(const DatabaseAlias& alias) try {
  if (!checkDatabaseVersion(alias).stored) return std::nullopt;
  TMyDatabase database(alias);
  SiteState state;
  // Stays 0 when no system is marked as live.
  for (const Row& system : database.select("ALRMSYS", R"(SELECT "SYSTEMNO", "LIVESYSTEM" FROM "ALRMSYS")"))
    if (system.boolean("LIVESYSTEM")) state.activeSystem = system.integer("SYSTEMNO");
  for (const Row& panel :
       database.select("DROVA", R"(SELECT "SYSTEMNO", "DROVANTEERNO" FROM "DROVA" WHERE "MODE" > 0)"))
    state.panelsInUse.emplace(panel.integer("SYSTEMNO"), panel.integer("DROVANTEERNO"));
  // The whole row is kept, since the name, status, term and last region are read from it when the
  // two states are compared.
  for (const Row& user : database.select("USERS", R"(SELECT "SYSTEMNO", "DEVICENO", "FIRST_NAME", "LAST_NAME", "STATUS",
                                                     "START_DATE", "START_TIME", "END_DATE", "END_TIME", "LSTDR_REGION"
                                                     FROM "USERS")"))
    state.users[{user.integer("SYSTEMNO"), user.integer("DEVICENO")}] = User{user};
  // Needs the users from the query above: a card whose user isn't there is passed over.
  for (const Row& card : database.select("USERSCARDS", R"(SELECT DISTINCT "SYSTEMNO", "DEVICENO", "RAWCARDDATA"
                                                          FROM "USERSCARDS" WHERE "RECTYPE" = ? AND "STATUS" = ?)",
                                         {kActiveCard, int(CardStatus::Active)}))
    if (const auto user = state.users.find({card.integer("SYSTEMNO"), card.integer("DEVICENO")});
        user != state.users.end())
      user->second.cards += card.text("RAWCARDDATA");
  // Collected by number first, because the operators are kept by name. The number only joins the
  // two tables of this one database. An operator without such rows gets an empty set, which means
  // that nothing is forbidden.
  QHash<int, QSet<QString>> forbidden;
  for (const Row& right : database.select("ALUMENU", R"(SELECT "USERID", "NAME" FROM "ALUMENU" WHERE "ENABLED" = 'F')"))
    forbidden[right.integer("USERID")] += right.text("NAME").remove('&');  // another letter may be marked
  for (const Row& row : database.select("ALUSER", R"(SELECT "USERID", "NAME", "PASSWD" FROM "ALUSER")"))
    state.operators[row.text("NAME")] = {row.text("PASSWD"), forbidden.value(row.integer("USERID"))};
  const QString waiting = R"(SELECT "COMMANDID" FROM "CMDQUE" WHERE "SENDDATETIME" IS NULL)";
  state.hasCommands = !database.select("CMDQUE", database.limited(waiting, 1)).empty();
  return state;
} catch (const DatabaseError&) {
  return std::nullopt;
}

// A panel counts as lost when the restored database lacks it or has it with mode 0. Those of
// systems other than the one that was live are left out.
QString watchedOnlyIn(const SiteState& before, const SiteState& restored) {
  QStringList panels;
  for (const auto& panel : before.panelsInUse)
    if (panel.first == before.activeSystem && !restored.panelsInUse.contains(panel))
      panels += QString("Drovanteer %1 (system %2)").arg(panel.second).arg(panel.first);
  return firstOf(panels);
}

// The next download would let them in, also where an upload can't tell that they are gone. A number may have been given
// to somebody else since.
bool isActiveAgain(const User& before, const User& restored) {
  const QDateTime end = endOf(restored);
  // Every card of then must still have been active. With cards A and B then, and only A before the
  // restore, B was lost meanwhile, so the user counts as let in again. A user without cards passes
  // this test.
  const bool wasActive = statusOf(before) == UserStatus::Active && fullNameOf(before) == fullNameOf(restored) &&
                         before.cards.contains(restored.cards);
  // Without a valid end the term is open. One whose restored end has passed isn't let in, and so
  // isn't listed.
  return statusOf(restored) == UserStatus::Active && !wasActive &&
         !(end.isValid() && end <= QDateTime::currentDateTime());
}

// Their dates of then may shut them out, and most panels can't tell those of now.
bool hasOldTerm(const User& before, const User& restored) {
  // Leaves out whoever isActiveAgain names, so that nobody stands in both lists.
  return statusOf(before) == UserStatus::Active && !isActiveAgain(before, restored) &&
         (statusOf(restored) != UserStatus::Active || startOf(before) != startOf(restored) ||
          endOf(before) != endOf(restored));
}

// Nobody when there were no users before: on a new computer the database was only made for the restore.
QString usersWho(const SiteState& before, const SiteState& restored,
                 bool (*isMeant)(const User& before, const User& restored)) {
  QStringList users;
  if (before.users.empty()) return {};
  for (const auto& [user, row] : restored.users) {
    // Whoever is only in the restored database is compared with an empty User, which has no fields
    // and no cards.
    const auto known = before.users.find(user);
    if (!isMeant(known == before.users.end() ? User() : known->second, row)) continue;
    // The three texts are filled in at once, so a name that holds "%2" stays as it is. Trimming
    // takes off the space that an empty name leaves in front.
    users += QString("%1 (system %2, user %3)")
                 .arg(fullNameOf(row), QString::number(user.first), QString::number(user.second))
                 .trimmed();
  }
  return firstOf(users);
}

QString operatorsWhoCanMore(const SiteState& before, const SiteState& restored) {
  QStringList names;
  if (before.users.empty()) return {};
  for (const auto& [name, now] : restored.operators) {
    const auto known = before.operators.find(name);
    // Fewer rights are those with more forbidden. If A and B were forbidden before the restore and
    // only A is again, the operator can do more and is listed; the other way round not.
    if (known == before.operators.end() || known->second.password != now.password ||
        !now.forbidden.contains(known->second.forbidden))
      names += name;
  }
  return firstOf(names);
}

// A user whom the restored database lacks counts as being in region 0: one last seen in region 4
// has moved, one in region 0 hasn't.
bool hasMovedSince(const SiteState& before, const SiteState& restored) {
  return std::ranges::any_of(before.users, [&](const auto& user) {
    const auto then = restored.users.find(user.first);
    return user.second.integer("LSTDR_REGION") !=
           (then == restored.users.end() ? 0 : then->second.integer("LSTDR_REGION"));
  });
}

QStringList whatIsTakenBack(const SiteState& before, const SiteState& restored) {
  const std::pair<const char*, QString> lists[] = {
      {"These Drovanteers were added since then. Nobody watches them until you add them again:",
       watchedOnlyIn(before, restored)},
      {"These users were deleted, shut out or renamed since then, or lost a card, and are let in again:",
       usersWho(before, restored, isActiveAgain)},
      {"These have their status, start and end of then again, which may shut them out:",
       usersWho(before, restored, hasOldTerm)},
      {"These operators were deleted since then, or got another password or fewer rights. They have those of then "
       "again:",
       operatorsWhoCanMore(before, restored)}};
  QStringList lines;
  for (const auto& [text, list] : lists)
    if (!list.isEmpty()) lines += QString(text) + ' ' + list + '.';
  return lines;
}

}  // namespace

// Both open the database by themselves, so the alarms can still be known when the snapshot fails
// for want of another table or field.
RestoreReport::RestoreReport(const DatabaseAlias& alias) : openAlarms_(openAlarms(alias)), before_(stateOf(alias)) {}

QString RestoreReport::text(const DatabaseAlias& alias, bool isMusterKept) const {
  const std::optional<SiteState> restored = stateOf(alias);
  const QString lostAlarms = alarmsOnlyIn(openAlarms_, openAlarms(alias));
  // False also when the old database had no users, as on a new computer: there is then nothing to
  // compare with, and the general warnings are given.
  const bool isKnown = before_ && restored && !before_->users.empty();
  QStringList lines;
  // The snapshots are only looked into once isKnown has shown that both are there.
  if (!isMusterKept && (!isKnown || hasMovedSince(*before_, *restored)))
    lines += "The muster list has people where they were then, until they pass another door.";
  if (!isKnown || before_->hasCommands)
    lines += "Commands that were waiting for the Drovanteers are not part of a backup.";
  if (!isKnown) lines += "Nor are repeating jobs: on a new computer set up the nightly backup again.";
  if (!lostAlarms.isEmpty())
    lines += QString("These open alarms came since then, and are no longer listed: %1.").arg(lostAlarms);
  if (!isKnown) lines += "Who was deleted or shut out since then isn't known: they are let in again.";
  // Asks for the snapshots and not for isKnown: without users before, the lists of users and
  // operators stay empty, but panels can still be named.
  if (before_ && restored) lines += whatIsTakenBack(*before_, *restored);
  return lines.join(' ');
}
