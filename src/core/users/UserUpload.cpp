#include "core/users/UserUpload.h"

#include <QDeadlineTimer>

#include "core/records/Panels.h"
#include "core/records/UserAccess.h"
#include "core/site/TDataModule1.h"
#include "core/site/queue/UploadMarks.h"
#include "core/users/UserGroups.h"
#include "core/work/transfers/LostTimedCommands.h"

namespace {

constexpr int kUsersOfPiece = 100;
constexpr int kPiecesOfStep = 20;
constexpr std::chrono::milliseconds kTimeOfStep{50};
const QString kNotOfAll = "One panel";  // the data of a completion: others weren't asked

// Alarm group 1 is what panels tell for none.
bool isLetInElsewhere(const UserGroups& groups, int asked) {
  for (int panel = 1; panel <= UserGroups::kPanels; ++panel)
    if (panel != asked && (groups.at(panel, GroupKind::Door) || groups.at(panel, GroupKind::Floor) ||
                           groups.at(panel, GroupKind::Alarm) > 1))
      return true;
  return false;
}

// A panel that was just added knows nobody. That says nothing about the users of the others.
bool isGone(const Row& user, const Command& completion) {
  return user.boolean("TAG") && !isShutOut(user) &&
         !(completion.data == kNotOfAll && isLetInElsewhere(UserGroups(user.bytes("GROUPS")), completion.panel));
}

// Each panel that was asked has a completion, and the first does the work of all.
Command takeOverOthers(TDataModule1& site, const QueuedCommand& completion) {
  Command all = completion;
  const QSet<int> asked = panelsAskedForUsers(site.database, completion.system) + QSet{completion.panel};
  const Rows inUse = panels(site.database, completion.system, 0, PanelUse::InUse);
  const auto isAsked = [&](const Row& panel) { return asked.contains(panel.integer("DROVANTEERNO")); };
  if (asked.size() == 1 || !std::ranges::all_of(inUse, isAsked)) all.data = kNotOfAll;
  site.queue.removeUserCompletions(completion.system);
  return all;
}

// The master of a completion is the last user that has been looked at. Whether there are more.
bool voidNextUsers(TMyDatabase& database, int system, Command& completion) {
  const Rows users = database.select("USERS",
                                     database.limited(R"(SELECT "DEVICENO", "STATUS", "TAG", "GROUPS" FROM "USERS"
                                                         WHERE "SYSTEMNO" = ? AND "DEVICENO" > ?
                                                         ORDER BY "SYSTEMNO", "DEVICENO")",
                                                      kUsersOfPiece),
                                     {system, completion.master});
  for (const Row& user : users) {
    completion.master = user.integer("DEVICENO");
    if (isGone(user, completion))
      database.update("USERS", {system, completion.master}, {{"STATUS", statusText(UserStatus::Void)}});
  }
  return int(users.size()) == kUsersOfPiece;
}

bool voidUsersOfStep(TMyDatabase& database, int system, Command& completion) {
  const QDeadlineTimer end(kTimeOfStep);
  for (int piece = 0; piece < kPiecesOfStep && !end.hasExpired(); ++piece)
    if (!voidNextUsers(database, system, completion)) return false;
  return true;
}

}  // namespace

void completeUserUpload(TDataModule1& site, const QueuedCommand& completion) {
  Transaction transaction(site.database);
  // Another workplace may just have marked all users for an upload of its own.
  const auto latest = site.queue.find(completion.system, completion.id);
  site.queue.remove(completion.system, completion.id);
  if (!latest) return transaction.commit();
  if (latest->data == kGivenUpUpload) {
    transaction.commit();
    return renewLostTimedCommands(site);
  }
  const bool isFirstStep = completion.master == 0;
  Command rest = isFirstStep ? takeOverOthers(site, completion) : Command(completion);
  const bool mayVoid = !isFirstStep || isAnyConfirmed(site.database, completion);
  const bool goesOn = mayVoid && voidUsersOfStep(site.database, completion.system, rest) && site.queue.AddCommand(rest);
  transaction.commit();
  if (goesOn) return;
  renewLostTimedCommands(site);
  site.refresh.Send();
}
