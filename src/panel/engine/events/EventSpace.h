#pragma once

#include <QDeadlineTimer>
#include <QObject>

struct TDataModule1;

// Keeps the event log within its size, and the disk from filling up: near a limit each new event takes the place of the
// oldest one.
class EventSpace {
 public:
  EventSpace(TDataModule1& site, qint64 limit);

  void makeRoom();  // for one more; part of the transaction that stores it

 private:
  static constexpr int kEventBytes = 340;

  bool isLogFull();
  void countEvents();
  bool isDiskFull();
  bool isDatabaseHere();
  bool isOldestAFreshAlarm();
  void DeleteOldestEvent();

  TDataModule1& site_;
  const qint64 mostEvents_;
  qint64 events_ = 0;
  int untilCounted_ = 0;
  qint64 gaps_ = 0;  // numbers that no event has any more
  QDeadlineTimer nextLookForGaps_{0};
  int oldestToPurge_ = 0;  // is gone when others have made room
  QDeadlineTimer nextLookAtDisk_{0};
  bool isDiskFull_ = false;
  bool isToldOnTrust_ = false;  // its transaction may still be undone
  QObject asker_;
  bool isDatabaseHere_ = false;
};
