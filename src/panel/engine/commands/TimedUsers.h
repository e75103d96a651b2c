#pragma once

#include <QDateTime>
#include <QDeadlineTimer>

#include "core/site/queue/CommandQueue.h"
#include "database/TFlushTable.h"

struct TDataModule1;

// Changes of a user's rights that were planned for a certain time. The user's status changes when the time has come,
// whether his panels can be told or not; their commands wait until they can.
class TimedUsers {
 public:
  TimedUsers(TDataModule1& site, int system) : site_(site), system_(system) {}

  static bool isChange(const Command& command);

  // For a moment at most: when the term of thousands ends at once, the next calls go on with it.
  void changeStatus(const QDateTime& now);

  void markHour(const QDateTime& now);  // for whoever must know later what was carried out

  // An activation that has waited until the user has expired as well.
  bool isOverdue(const QueuedCommand& command, const QDateTime& now) const;

 private:
  struct Look {
    QDateTime until;
    TFlushTable due;  // stands on the next command
  };

  std::optional<Look> lookUntil(const QDateTime& now);
  void changeStatusBy(int commandId, const QDateTime& now);

  TDataModule1& site_;
  const int system_;
  QDateTime doneUntil_{QDate(1900, 1, 1), QTime(0, 0)};
  QDeadlineTimer nextLook_{0};
  std::optional<Look> unfinished_;
  QDateTime marked_;
};
