/*
 * Brings the STATUS of users in the database in line with timed commands from the queue, and keeps
 * user changes that a panel missed. changeStatus applies those whose time fell between its last
 * look and now, with doneUntil_ marking how far it has got. keepIfMissed queues a download of the
 * user in place of the missed command, marked with kMissedChange, by which isChange and a second
 * miss recognise it. isOverdue tells whether an expiry has meanwhile overtaken an activation.
 */
#include "panel/engine/TimedUsers.h"

#include "core/records/UserAccess.h"
#include "core/site/TDataModule1.h"

namespace {

constexpr std::chrono::seconds kLookEvery{1};
// A user without a status counts as '1': NOT IN on a bare NULL is neither true nor false, and the
// update would pass over that user.
const QString kNotShutOut = R"( AND COALESCE("STATUS", '1') NOT IN ('2', '3'))";  // void and lost users stay so

struct Change {
  RequestType request;
  RequestType requestKvz;
  const char* status;

  bool isMadeBy(const Command& command) const { return command.request == request || command.request == requestKvz; }
};
constexpr Change kActivation{RequestType::ActivateUser, RequestType::ActivateUserKvz, "1"};
constexpr Change kVoiding{RequestType::VoidUser, RequestType::VoidUserKvz, "2"};
constexpr Change kExpiry{RequestType::DownloadUserExpiry, RequestType::DownloadUserExpiryKvz, "4"};
constexpr Change kChanges[] = {kActivation, kVoiding, kExpiry};  // of several that are due, the last one holds

}  // namespace

bool TimedUsers::isChange(const Command& command) {
  return command.data == kMissedChange ||
         std::ranges::any_of(kChanges, [&](const Change& change) { return change.isMadeBy(command); });
}

bool TimedUsers::keepIfMissed(const QueuedCommand& command) {
  const bool isSaveOrDelete = command.request == RequestType::Download || command.request == RequestType::Delete;
  if (command.record != RecordType::User || command.first == 0 || !(isSaveOrDelete || isChange(command))) return false;
  // This one waits while its panel is away. So the panel is there, and would never answer it.
  if (command.data == kMissedChange && command.due.isValid()) return false;
  site_.queue.AddTimedCommand({.request = RequestType::Download,
                               .record = RecordType::User,
                               .panel = command.panel,
                               .first = command.first,
                               .last = command.first,
                               .data = kMissedChange,
                               .description = "Missed Change of User"},
                              QDateTime::currentDateTime());
  return true;
}

void TimedUsers::changeStatus(const QDateTime& now) {
  if (!nextLook_.hasExpired()) return;
  nextLook_.setRemainingTime(kLookEvery);
  TMyDatabase& database = site_.database;
  const QString due = R"(SELECT "DEVSTRTNO" FROM "CMDQUE" WHERE "SYSTEMNO" = ? AND "SENDDATETIME" BETWEEN ? AND ?)";
  // One row is enough to tell whether the updates and the refresh are needed at all.
  if (!database.select("CMDQUE", database.limited(due, 1), {system_, doneUntil_, now}).empty()) {
    // The updates run in the order of kChanges: with an activation and an expiry both due for a
    // user, STATUS becomes 1 and then 4.
    Transaction transaction(database);
    for (const Change& change : kChanges)
      database.execute("USERS",
                       R"(UPDATE "USERS" SET "STATUS" = ? WHERE "SYSTEMNO" = ? AND "DEVICENO" IN ()" + due +
                           R"( AND "REQTYPE" IN (?, ?)))" + kNotShutOut,
                       {change.status, system_, system_, doneUntil_, now, int(change.request), int(change.requestKvz)});
    transaction.commit();
    site_.refresh.Send();
  }
  // Moved on only after the updates: if one of them throws, the next look covers the same span
  // again.
  doneUntil_ = now;
}

// An activation due at 08:00, with an expiry at 17:00 for the same panel and users, is overdue at
// 18:00 but not at 12:00.
bool TimedUsers::isOverdue(const QueuedCommand& command, const QDateTime& now) const {
  return kActivation.isMadeBy(command) && command.due.isValid() &&
         !site_.database
              .select("CMDQUE",
                      R"(SELECT "COMMANDID" FROM "CMDQUE" WHERE "SYSTEMNO" = ? AND "DROVANO" = ? AND "DEVSTRTNO" = ?
                         AND "DEVFNSHNO" = ? AND "REQTYPE" IN (?, ?) AND "SENDDATETIME" BETWEEN ? AND ?)",
                      {system_, command.panel, command.first, command.last, int(kExpiry.request),
                       int(kExpiry.requestKvz), command.due, now})
              .empty();
}
