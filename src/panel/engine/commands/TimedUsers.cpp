/*
 * Carries planned changes of user rights into the USERS table when their time comes, by walking
 * the queued commands of one system. changeStatus drives the work: lookUntil opens a range of
 * CMDQUE from doneUntil_ to now, and changeStatusBy handles one command of it. A walk that
 * outlasts its time slice is kept in unfinished_ and taken up by the next call. doneUntil_ moves
 * forward only when a range is through, so no part of it is passed over.
 */
#include "panel/engine/commands/TimedUsers.h"

#include "core/records/UserAccess.h"
#include "core/site/TDataModule1.h"
#include "core/work/transfers/LostTimedCommands.h"

namespace {

constexpr std::chrono::seconds kLookEvery{1};
constexpr std::chrono::milliseconds kStep{30};
constexpr int kHour = 3600;

struct Change {
  RequestType request;
  RequestType requestKvz;
  const char* status;

  bool isMadeBy(const Command& command) const { return command.request == request || command.request == requestKvz; }
};
constexpr Change kActivation{RequestType::ActivateUser, RequestType::ActivateUserKvz, "1"};
constexpr Change kVoiding{RequestType::VoidUser, RequestType::VoidUserKvz, "2"};
constexpr Change kExpiry{RequestType::DownloadUserExpiry, RequestType::DownloadUserExpiryKvz, "4"};
constexpr Change kChanges[] = {kActivation, kVoiding, kExpiry};

}  // namespace

bool TimedUsers::isChange(const Command& command) {
  return std::ranges::any_of(kChanges, [&](const Change& change) { return change.isMadeBy(command); });
}

// After a failure the look begins anew.
void TimedUsers::changeStatus(const QDateTime& now) {
  std::optional<Look> look = unfinished_ ? std::move(unfinished_) : lookUntil(now);
  // A moved-from optional still counts as filled, so it has to be emptied by hand.
  unfinished_.reset();
  if (!look) return;
  Transaction transaction(site_.database);
  const QDeadlineTimer end(kStep);
  bool hasMore = true;
  // lookUntil has already placed the table on a row, and testing the time last gets at least one
  // command done per call.
  do {
    changeStatusBy(look->due.row().integer("COMMANDID"), now);
    hasMore = look->due.next();
  } while (hasMore && !end.hasExpired());
  transaction.commit();
  if (hasMore) return void(unfinished_.emplace(std::move(*look)));
  // A resumed look ends at the time it began with; taking the present now would pass over commands
  // that fell due in between.
  doneUntil_ = look->until;
  site_.queue.showProgress();
  site_.refresh.Send();
}

void TimedUsers::markHour(const QDateTime& now) {
  // The absolute difference also marks anew when the clock was set back by an hour or more.
  if (marked_.isValid() && std::abs(marked_.secsTo(now)) < kHour) return;
  markRun(site_.database, system_);
  marked_ = now;
}

std::optional<TimedUsers::Look> TimedUsers::lookUntil(const QDateTime& now) {
  if (!nextLook_.hasExpired()) return std::nullopt;
  nextLook_.setRemainingTime(kLookEvery);
  TFlushTable due(site_.database, "CMDQUE", {"SYSTEMNO", "SENDDATETIME"});
  due.setRange({system_}, doneUntil_, now);
  if (due.first()) return Look{now, std::move(due)};
  doneUntil_ = now;
  return std::nullopt;
}

// The command may be gone by now: sent, which sets the status too, or moved with the user's dates.
void TimedUsers::changeStatusBy(int commandId, const QDateTime& now) {
  const auto command = site_.queue.find(system_, commandId);
  if (!command || !command->due.isValid() || command->due > now || isOverdue(*command, now)) return;
  const auto change = std::ranges::find_if(kChanges, [&](const Change& each) { return each.isMadeBy(*command); });
  if (change == std::end(kChanges)) return;
  // A missing status counts as '1': an activation then writes nothing, while an expiry turns it
  // into '4'.
  site_.database.execute("USERS",
                         R"(UPDATE "USERS" SET "STATUS" = ? WHERE "SYSTEMNO" = ? AND "DEVICENO" = ?
                            AND COALESCE("STATUS", '1') NOT IN ('2', '3', ?))",  // void and lost users stay so
                         {change->status, system_, command->first, change->status});
}

// By his own dates: an end goes ahead of the transfers, and so leaves the queue before a start that is older.
bool TimedUsers::isOverdue(const QueuedCommand& command, const QDateTime& now) const {
  if (!kActivation.isMadeBy(command) || !command.due.isValid()) return false;
  const Rows user = site_.database.select(
      "USERS", R"(SELECT "END_DATE", "END_TIME" FROM "USERS" WHERE "SYSTEMNO" = ? AND "DEVICENO" = ?)",
      {system_, command.first});
  const QDateTime end = user.empty() ? QDateTime() : endOf(user.front());
  // Due on the 1st, end on the 10th, now the 12th: overdue. An activation due after the end is a
  // new start and stays valid.
  return end.isValid() && command.due <= end && end <= now;
}
