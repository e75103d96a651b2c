#include "panel/engine/commands/TimedUsers.h"

#include "core/records/UserAccess.h"
#include "core/site/TDataModule1.h"
#include "core/work/transfers/LostTimedCommands.h"
#include "core/work/transfers/UserDownloads.h"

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

// Timed commands wait until nothing else does. But an expiry takes a right away, so it also goes ahead of all others,
// once; of very many that end together, the first ones.
constexpr int kMostExpiriesAhead = 5000;

std::vector<Command> expiriesAhead(TMyDatabase& database, int system, const QDateTime& from, const QDateTime& until) {
  const QString due = R"(SELECT "DEVSTRTNO", "DROVANO" FROM "CMDQUE" "C" WHERE "SYSTEMNO" = ?
                         AND "SENDDATETIME" BETWEEN ? AND ? AND "REQTYPE" IN (?, ?)
                         AND EXISTS (SELECT 1 FROM "DROVA" "P" WHERE "P"."SYSTEMNO" = "C"."SYSTEMNO"
                                     AND "P"."DROVANTEERNO" = "C"."DROVANO" AND "P"."MODE" > 0)
                         AND NOT EXISTS (SELECT 1 FROM "CMDQUE" "A" WHERE "A"."SYSTEMNO" = "C"."SYSTEMNO"
                                         AND "A"."DROVANO" = "C"."DROVANO" AND "A"."DEVSTRTNO" = "C"."DEVSTRTNO"
                                         AND "A"."DEVTYPE" = "C"."DEVTYPE" AND "A"."DATASTR" = ?))";
  std::vector<Command> commands;
  for (const Row& row : database.select("CMDQUE", database.limited(due, kMostExpiriesAhead),
                                        {system, from, until, int(kExpiry.request), int(kExpiry.requestKvz), kAhead}))
    commands.push_back(urgentDownload(row.integer("DEVSTRTNO"), row.integer("DROVANO")));
  return commands;
}

}  // namespace

bool TimedUsers::isChange(const Command& command) {
  return std::ranges::any_of(kChanges, [&](const Change& change) { return change.isMadeBy(command); });
}

// After a failure the look begins anew.
void TimedUsers::changeStatus(const QDateTime& now) {
  std::optional<Look> look = unfinished_ ? std::move(unfinished_) : lookUntil(now);
  unfinished_.reset();
  if (!look) return;
  Transaction transaction(site_.database);
  const QDeadlineTimer end(kStep);
  bool hasMore = true;
  do {
    changeStatusBy(look->due.row().integer("COMMANDID"), now);
    hasMore = look->due.next();
  } while (hasMore && !end.hasExpired());
  if (!hasMore && site_.system() == system_)
    site_.queue.AddCommands(expiriesAhead(site_.database, system_, doneUntil_, look->until));
  transaction.commit();
  if (hasMore) return void(unfinished_.emplace(std::move(*look)));
  doneUntil_ = look->until;
  site_.queue.showProgress();
  site_.refresh.Send();
}

void TimedUsers::markHour(const QDateTime& now) {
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
  site_.database.execute("USERS",
                         R"(UPDATE "USERS" SET "STATUS" = ? WHERE "SYSTEMNO" = ? AND "DEVICENO" = ?
                            AND COALESCE("STATUS", '1') NOT IN ('2', '3', ?))",  // void and lost users stay so
                         {change->status, system_, command->first, change->status});
}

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
