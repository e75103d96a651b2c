#include "panel/engine/TimedUsers.h"

#include "core/site/TDataModule1.h"

namespace {

constexpr std::chrono::seconds kLookEvery{1};

struct Change {
  RequestType request;
  RequestType requestKvz;
  const char* status;
  const char* condition = "";  // on the user

  bool isMadeBy(const Command& command) const { return command.request == request || command.request == requestKvz; }
};
constexpr Change kActivation{RequestType::ActivateUser, RequestType::ActivateUserKvz, "1",
                             R"( AND COALESCE("STATUS", '1') NOT IN ('2', '3'))"};  // void and lost users stay so
constexpr Change kVoiding{RequestType::VoidUser, RequestType::VoidUserKvz, "2"};
constexpr Change kExpiry{RequestType::DownloadUserExpiry, RequestType::DownloadUserExpiryKvz, "4"};
constexpr Change kChanges[] = {kActivation, kVoiding, kExpiry};  // of several that are due, the last one holds

}  // namespace

bool TimedUsers::isChange(const Command& command) {
  return std::ranges::any_of(kChanges, [&](const Change& change) { return change.isMadeBy(command); });
}

void TimedUsers::changeStatus(const QDateTime& now) {
  if (!nextLook_.hasExpired()) return;
  nextLook_.setRemainingTime(kLookEvery);
  TMyDatabase& database = site_.database;
  const QString due = R"(SELECT "DEVSTRTNO" FROM "CMDQUE" WHERE "SYSTEMNO" = ? AND "SENDDATETIME" BETWEEN ? AND ?)";
  if (!database.select("CMDQUE", database.limited(due, 1), {system_, doneUntil_, now}).empty()) {
    Transaction transaction(database);
    for (const Change& change : kChanges)
      database.execute("USERS",
                       R"(UPDATE "USERS" SET "STATUS" = ? WHERE "SYSTEMNO" = ? AND "DEVICENO" IN ()" + due +
                           R"( AND "REQTYPE" IN (?, ?)))" + change.condition,
                       {change.status, system_, system_, doneUntil_, now, int(change.request), int(change.requestKvz)});
    transaction.commit();
    site_.refresh.Send();
  }
  doneUntil_ = now;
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
