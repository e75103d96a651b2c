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

// Each panel that was asked has a completion. Whichever comes first does the work for all, and they stay until it is
// done: they tell which panels have users.
struct Upload {
  Upload(TMyDatabase& database, int system);

  int lastUser = 0;         // that has been looked at
  bool hasUsers = false;    // from any panel
  QList<int> silentPanels;  // they weren't asked, or know nobody, as after they were added or replaced
  QList<int> madeVoid;      // users
};

Upload::Upload(TMyDatabase& database, int system) {
  QSet<int> found;
  for (const Row& row : database.select(
           "CMDQUE", R"(SELECT "DROVANO", "MASTERDEVNO", "DATASTR" FROM "CMDQUE" )" + userCompletions(system))) {
    lastUser = std::max(lastUser, row.integer("MASTERDEVNO"));
    if (row.text("DATASTR") == kUsersFound) found += row.integer("DROVANO");
  }
  hasUsers = !found.isEmpty();
  for (const Row& panel : panels(database, system))
    if (const int number = panel.integer("DROVANTEERNO"); !found.contains(number)) silentPanels += number;
}

// Alarm group 1 is what panels tell for none.
bool isLetInBy(const UserGroups& groups, int panel) {
  return groups.at(panel, GroupKind::Door) || groups.at(panel, GroupKind::Floor) ||
         groups.at(panel, GroupKind::Alarm) > 1;
}

bool isGone(const Row& user, const Upload& upload) {
  if (!user.boolean("TAG") || isShutOut(user)) return false;
  const UserGroups groups(user.bytes("GROUPS"));
  return std::ranges::none_of(upload.silentPanels, [&](int panel) { return isLetInBy(groups, panel); });
}

// Whether there are more.
bool voidNextUsers(TMyDatabase& database, int system, Upload& upload) {
  const Rows users = database.select("USERS",
                                     database.limited(R"(SELECT "DEVICENO", "STATUS", "TAG", "GROUPS" FROM "USERS"
                                                         WHERE "SYSTEMNO" = ? AND "DEVICENO" > ?
                                                         ORDER BY "SYSTEMNO", "DEVICENO")",
                                                      kUsersOfPiece),
                                     {system, upload.lastUser});
  for (const Row& user : users) {
    upload.lastUser = user.integer("DEVICENO");
    if (!isGone(user, upload)) continue;
    database.update("USERS", {system, upload.lastUser}, {{"STATUS", statusText(UserStatus::Void)}});
    upload.madeVoid += upload.lastUser;
  }
  return int(users.size()) == kUsersOfPiece;
}

bool voidUsersOfStep(TMyDatabase& database, int system, Upload& upload) {
  const QDeadlineTimer end(kTimeOfStep);
  for (int piece = 0; piece < kPiecesOfStep && !end.hasExpired(); ++piece)
    if (!voidNextUsers(database, system, upload)) return false;
  return true;
}

}  // namespace

QList<int> completeUserUpload(TDataModule1& site, const QueuedCommand& completion) {
  Transaction transaction(site.database);
  const int id = site.queue.idNow(completion);
  if (id == 0) return {};  // another workplace may just have marked all users for an upload of its own
  Upload upload(site.database, completion.system);
  site.queue.remove(completion.system, id);
  if (completion.data == kGivenUpUpload) {
    transaction.commit();
    renewLostTimedCommands(site);
    return {};
  }
  bool goesOn = upload.hasUsers && voidUsersOfStep(site.database, completion.system, upload);
  if (goesOn) {
    Command rest = completion;
    rest.master = upload.lastUser;
    goesOn = site.queue.AddCommand(rest);
  }
  if (!goesOn) site.queue.removeUserCompletions(completion.system);
  transaction.commit();
  if (!goesOn) {
    renewLostTimedCommands(site);
    site.refresh.Send();
  }
  return upload.madeVoid;
}
